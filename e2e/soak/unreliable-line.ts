/*
 * Relays TCP connections from a local port to the target port on the same machine. They share one
 * switch for refusing and one count of bytes the server may still send, so a cut hits them all
 * together.
 */
import type { AddressInfo } from 'node:net'
import { connect, createServer, type Socket } from 'node:net'

/** The way to a server, which can break. */
export interface UnreliableLine {
  readonly port: number
  cut(): void
  /** Breaks every connection once so much more has come from the server. */
  cutAfter(bytes: number): void
  /** Refuses connections until it is mended. */
  break(): void
  mend(): void
  stop(): void
}

export async function startUnreliableLine(target: number): Promise<UnreliableLine> {
  const connections = new Set<Socket>()
  let broken = false
  let remaining = Number.POSITIVE_INFINITY

  const cut = () => {
    // Lifts the limit too, or the first bytes on a new connection would cut again.
    remaining = Number.POSITIVE_INFINITY
    for (const socket of connections) socket.destroy()
  }
  const server = createServer((near) => {
    if (broken) {
      near.destroy()
      return
    }
    const far = connect(target, '127.0.0.1')
    for (const [socket, other] of [
      [near, far],
      [far, near]
    ] as const) {
      connections.add(socket)
      // An error event without a listener would be thrown; the close that follows tidies up.
      socket.on('error', () => {})
      socket.on('close', () => {
        connections.delete(socket)
        other.destroy()
      })
    }
    near.pipe(far)
    far.on('data', (data) => {
      // After cutAfter(100), chunks of 60 and 40 bytes pass and leave 0; the next chunk is dropped
      // whole and cuts everything.
      remaining -= data.length
      if (remaining >= 0) near.write(data)
      else cut()
    })
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    port: (server.address() as AddressInfo).port,
    cut,
    cutAfter(bytes) {
      remaining = bytes
    },
    break() {
      broken = true
      cut()
    },
    mend() {
      broken = false
      remaining = Number.POSITIVE_INFINITY
    },
    stop() {
      cut()
      server.close()
    }
  }
}
