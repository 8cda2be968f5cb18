import { createRequire } from 'node:module'
import { join, resolve } from 'node:path'
import { electron } from './electron.ts'
import { warnWithoutSecretTool } from './keyring.ts'

// Runs the built application on plain Node, with an installed Chromium as its window:
//   node host/start.ts [FOLDER] [--user-data-dir=FOLDER] [--require=MODULE] [--remote-debugging-port=PORT]

const require = createRequire(import.meta.url)
const path = require.resolve('electron')
require.cache[path] = { ...module(path), exports: electron }

for (const argument of process.argv.slice(2)) {
  if (argument.startsWith('--require=')) require(resolve(argument.slice('--require='.length)))
}

warnWithoutSecretTool()

const folder = resolve(process.argv.slice(2).find((each) => !each.startsWith('-')) ?? join(import.meta.dirname, '..'))
require(join(folder, require(join(folder, 'package.json')).main))

function module(id: string): NodeJS.Module {
  return {
    id,
    filename: id,
    loaded: true,
    children: [],
    paths: [],
    path: id,
    parent: null,
    require,
    exports: {},
    isPreloading: false
  }
}
