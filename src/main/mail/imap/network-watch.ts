import { networkInterfaces } from 'node:os'
import type { ImapFlow } from 'imapflow'
import { isAlive } from './imap-client.ts'

/** A connection that has been silent for longer is asked whether it still stands before it is used. */
const TRUSTED_SILENCE_MS = 2000
const WATCH_INTERVAL_MS = 3000

/**
 * After a change of network a connection is dead without a word, and a command on it would wait for the two
 * minutes that a slow server is given. This finds out within seconds.
 */
export class NetworkWatch {
  /** When each connection last did its work, and on which network. */
  private readonly heard = new WeakMap<ImapFlow, { readonly at: number; readonly network: string }>()
  private readonly network: () => string

  constructor(network: () => string = ownAddresses) {
    this.network = network
  }

  /** Whether a kept connection can be used again. */
  async stands(client: ImapFlow): Promise<boolean> {
    if (!client.usable) return false
    const heard = this.heard.get(client)
    const justHeard = heard && Math.abs(Date.now() - heard.at) < TRUSTED_SILENCE_MS && heard.network === this.network()
    return justHeard || isAlive(client)
  }

  /** Closes the connection when it has fallen silent and the computer's addresses have changed meanwhile. */
  async during<Result>(client: ImapFlow, task: () => Promise<Result>): Promise<Result> {
    const network = this.network()
    let { received } = client.stats()
    const timer = setInterval(() => {
      const before = received
      received = client.stats().received
      if (received === before && this.network() !== network) client.close()
    }, WATCH_INTERVAL_MS).unref()
    try {
      const result = await task()
      this.heard.set(client, { at: Date.now(), network })
      return result
    } finally {
      clearInterval(timer)
    }
  }
}

function ownAddresses(): string {
  try {
    return Object.values(networkInterfaces())
      .flatMap((addresses = []) => addresses.map(({ address }) => address))
      .sort()
      .join()
  } catch {
    // Some sandboxes don't tell.
    return ''
  }
}
