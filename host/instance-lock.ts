import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * Whether this process is the first with its user-data folder. The first listens on a socket; a second one
 * rings there and is told so at once, since the application asks synchronously.
 */
export function createInstanceLock(userData: string, onSecondInstance: () => void): boolean {
  const name = `pelliwick-${createHash('sha256').update(userData).digest('hex').slice(0, 16)}`
  const address = process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), `${name}.sock`)

  if (ring(address)) return false
  // Nobody answered: a socket file that is still there was left by a killed process.
  if (process.platform !== 'win32') rmSync(address, { force: true })
  createServer((socket) => {
    socket.on('error', () => {})
    socket.end()
    onSecondInstance()
  })
    .listen(address)
    .unref()
  return true
}

function ring(address: string): boolean {
  const script = `require('node:net').connect(process.argv[1]).on('connect', () => process.exit(0)).on('error', () => process.exit(1))`
  return spawnSync(process.execPath, ['-e', script, address]).status === 0
}
