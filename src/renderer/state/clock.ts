import { useEffect, useState } from 'react'

const MINUTE_MS = 60_000

/** The present time, renewed every minute and whenever the window gets the focus. */
export function useNow(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const renew = () => setNow(Date.now())
    const timer = setInterval(renew, MINUTE_MS)
    window.addEventListener('focus', renew)
    return () => {
      clearInterval(timer)
      window.removeEventListener('focus', renew)
    }
  }, [])
  return now
}
