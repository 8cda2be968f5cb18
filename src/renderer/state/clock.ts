import { useEffect, useState } from 'react'

export const MINUTE_MS = 60_000

/** The time as a screen shows it: it moves on every minute, and when the user comes back to the window. */
export function useNow(): number {
  const [now, setNow] = useState(() => Date.now())
  useEffect(() => {
    const moveOn = () => setNow(Date.now())
    const timer = setInterval(moveOn, MINUTE_MS)
    window.addEventListener('focus', moveOn)
    return () => {
      clearInterval(timer)
      window.removeEventListener('focus', moveOn)
    }
  }, [])
  return now
}
