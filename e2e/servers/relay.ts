import { type AddressInfo, connect, createServer, type Socket } from 'node:net'

export interface Relay {
  readonly port: number
  /** How many connections went through it so far. */
  readonly connections: number
  /** How many bytes the server has sent. */
  readonly received: number
  /** Ends every connection, as a lost network does. */
  cut(): void
  /** Does so once, as soon as the server has sent so many bytes from now on. */
  cutAfter(bytes: number): void
  /** Lets no connection live for more than so many bytes, as on a train. */
  cutEvery(bytes: number): void
  /** The connections that are there pass nothing any more and never end, as after a change of network. */
  goSilent(): void
  /** Cuts, and lets nobody through until it is opened again. */
  close(): void
  /** Lets everyone through, and takes back a cut that was still to come. */
  open(): void
  stop(): void
}

/** Stands between a client and a server, and can part them. */
export async function startRelay(serverPort: number): Promise<Relay> {
  const sockets = new Set<Socket>()
  let connections = 0
  let received = 0
  let bytesLeft = Number.POSITIVE_INFINITY
  let bytesPerConnection = Number.POSITIVE_INFINITY
  let closed = false

  const cut = () => {
    for (const socket of sockets) socket.resetAndDestroy()
    sockets.clear()
  }
  const server = createServer((client) => {
    connections++
    if (closed) {
      client.resetAndDestroy()
      return
    }
    const upstream = connect(serverPort, '127.0.0.1')
    for (const socket of [client, upstream]) {
      sockets.add(socket)
      // Being cut off is what this is for.
      socket.on('error', () => {})
    }
    // Before the pipe gets it: what the server said last is lost.
    upstream.on('data', ({ length }) => {
      received += length
      bytesLeft -= length
      if (upstream.bytesRead > bytesPerConnection) cut()
      if (bytesLeft > 0) return
      bytesLeft = Number.POSITIVE_INFINITY
      cut()
    })
    client.pipe(upstream)
    upstream.pipe(client)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    port: (server.address() as AddressInfo).port,
    get connections() {
      return connections
    },
    get received() {
      return received
    },
    cut,
    cutAfter(bytes) {
      bytesLeft = bytes
    },
    cutEvery(bytes) {
      bytesPerConnection = bytes
    },
    goSilent() {
      for (const socket of sockets) socket.unpipe()
    },
    close() {
      closed = true
      cut()
    },
    open() {
      closed = false
      bytesLeft = Number.POSITIVE_INFINITY
    },
    stop() {
      cut()
      server.close()
    }
  }
}
