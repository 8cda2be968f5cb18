import { vi } from 'vitest'

/** Waits for something to become true, as long as a busy machine may need for it. */
export const until: typeof vi.waitUntil = (check) => vi.waitUntil(check, 12_000)
