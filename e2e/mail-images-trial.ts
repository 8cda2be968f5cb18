import { createServer } from 'node:http'
import { launch } from './desktop.ts'

// Runs by itself in the network that `mail-images.test.ts` makes for it, and prints what came of it.

export interface ImageTrial {
  /** Whether each image showed. */
  readonly loaded: Readonly<Record<string, boolean>>
  /** The addresses on which the server was asked for something. */
  readonly asked: readonly string[]
  readonly proxied: readonly string[]
}

const DOT = Buffer.from('R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==', 'base64')
const REDIRECTS: Readonly<Record<string, string>> = {
  '/moved': '/dot.gif',
  '/inside': 'http://127.0.0.1/dot.gif'
}

const asked: string[] = []
const server = createServer(({ url = '', socket }, response) => {
  asked.push(socket.localAddress ?? '')
  const path = url.replace(/\?.*/, '')
  const location = REDIRECTS[path]
  if (location) response.writeHead(302, { Location: location }).end()
  else response.writeHead(200, { 'Content-Type': path === '/page' ? 'text/html' : 'image/gif' }).end(DOT)
})
await new Promise<void>((resolve) => server.listen(80, '0.0.0.0', resolve))

const program = await launch()
const shows = (address: string) =>
  program.page.evaluate(
    (url) =>
      new Promise<boolean>((resolve) => {
        const image = new Image()
        image.addEventListener('load', () => resolve(true))
        image.addEventListener('error', () => resolve(false))
        image.src = url
      }),
    `mail-media://image/${Buffer.from(address).toString('base64url')}`
  )

const loaded: Record<string, boolean> = {}
for (const address of [
  'http://pictures.example/dot.gif',
  'http://pictures.example/moved',
  'http://pictures.example/page',
  'http://private.example/dot.gif',
  'http://mixed.example/dot.gif',
  'http://pictures.example/inside',
  'http://127.0.0.1/dot.gif'
]) {
  loaded[address] = await shows(address)
}
await program.desktop.act('use-proxy')
const last = 'http://pictures.example/moved?through-the-proxy'
loaded[last] = await shows(last)
const { proxied } = program.desktop

await program.close()
server.close()
console.log(JSON.stringify({ loaded, asked, proxied } satisfies ImageTrial))
process.exit()
