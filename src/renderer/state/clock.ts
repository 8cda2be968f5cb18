import { useSyncExternalStore } from 'react'

const MINUTE_MS = 60_000
/** While nobody follows the clock it stands still; the first who looks again gets a time no older than this. */
const STALE_MS = 1000

const followers = new Set<() => void>()
let now = Date.now()
let timer: ReturnType<typeof setTimeout> | undefined

/** The present time, renewed every minute and whenever the window gets the focus. One timer serves all. */
export function useNow(): number {
  return useSyncExternalStore(follow, read)
}

function read(): number {
  if (followers.size === 0 && Math.abs(Date.now() - now) > STALE_MS) now = Date.now()
  return now
}

function follow(follower: () => void): () => void {
  if (followers.size === 0) {
    // Whoever changes between views starts following anew each time, and must not put off the next minute.
    timer = setTimeout(renew, Math.min(now + MINUTE_MS - Date.now(), MINUTE_MS))
    window.addEventListener('focus', renew)
  }
  followers.add(follower)
  return () => {
    followers.delete(follower)
    if (followers.size > 0) return
    clearTimeout(timer)
    window.removeEventListener('focus', renew)
  }
}

function renew(): void {
  clearTimeout(timer)
  timer = setTimeout(renew, MINUTE_MS)
  now = Date.now()
  for (const follower of [...followers]) follower()
}
