const listeners = new Set<() => void>()

/** Hears of what was changed on this device: a draft or the settings. What the account sync brings is not told. */
export function onReplyQueueChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

export function announceReplyQueueChange(): void {
  for (const listener of [...listeners]) listener()
}
