import { readFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { connect, createServer, type TLSSocket } from 'node:tls'
import { certificates } from './certificates.ts'

/** The server does another command instead, and what it ends with is replaced. */
interface Swap {
  readonly command: string
  readonly ending: string
}

/** Answers in the server's place, such as "NO Not now"; a "BYE …" also hangs up. Nothing lets the server answer. */
export type Interference = (command: string) => string | Swap | undefined | Promise<string | undefined>

export interface ImapProxy {
  readonly port: number
  /** Without their tags. */
  readonly commands: readonly string[]
  interfere: Interference
  /** Said in place of the greeting, before it hangs up. */
  turnAway?: string
  stop(): void
}

/** Makes a real server misbehave: it reads the commands on their way, and can answer them itself. */
export async function startImapProxy(serverPort: number): Promise<ImapProxy> {
  const sockets = new Set<TLSSocket>()
  const commands: string[] = []
  const keys = { cert: readFileSync(certificates.certificate), key: readFileSync(certificates.key) }
  const server = createServer(keys, (client) => {
    const upstream = connect(serverPort, 'localhost')
    for (const socket of [client, upstream]) {
      sockets.add(socket)
      // Being cut off is what this is for.
      socket.on('error', () => {})
    }
    client.on('close', () => upstream.destroy())
    if (proxy.turnAway) {
      client.end(`* BYE ${proxy.turnAway}\r\n`)
      return
    }
    let swapped: { readonly tag: string; readonly ending: string } | undefined
    upstream.on('end', () => client.end())
    upstream.on('data', (data: Buffer) => {
      const end = swapped ? data.lastIndexOf(`${swapped.tag} OK`) : -1
      client.write(end < 0 ? data : data.subarray(0, end))
      if (!swapped || end < 0) return
      client.write(`${swapped.tag} ${swapped.ending}\r\n`)
      swapped = undefined
    })
    // The client waits for each answer, so that a command comes as one piece.
    client.on('data', async (data: Buffer) => {
      const [, tag = '', command] = /^(\w+) (.*)\r\n$/.exec(data.toString()) ?? []
      if (command) commands.push(command)
      const answer = command && (await proxy.interfere(command))
      if (!answer) upstream.write(data)
      else if (typeof answer !== 'string') {
        swapped = { tag, ending: answer.ending }
        upstream.write(`${tag} ${answer.command}\r\n`)
      } else if (answer.startsWith('BYE')) client.end(`* ${answer}\r\n`)
      else client.write(`${tag} ${answer}\r\n`)
    })
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const proxy: ImapProxy = {
    port: (server.address() as AddressInfo).port,
    commands,
    interfere: () => undefined,
    stop() {
      for (const socket of sockets) socket.destroy()
      server.close()
    }
  }
  return proxy
}
