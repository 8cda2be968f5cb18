// npm run demo: the page in a plain browser, with made-up mail behind it.
import { buildIfChanged, installPackages } from './prepare.mjs'
import { root } from './step.mjs'

await installPackages()
await buildIfChanged()
const { preview } = await import('vite')
const server = await preview({ configFile: `${root}/vite.config.ts`, preview: { host: '127.0.0.1' } })
server.printUrls()
