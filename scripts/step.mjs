import { spawn } from 'node:child_process'
import { dirname, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = resolve(dirname(fileURLToPath(import.meta.url)), '..')

const SIGN_OF_LIFE_MS = 3000

/** Runs a program that may take long, and shows every few seconds that it still does. Its output is kept for a failure. */
export function step(title, program, args, options = {}) {
  console.log(`${title} …`)
  const started = Date.now()
  const ticks = setInterval(
    () => console.log(`${title} … ${Math.round((Date.now() - started) / 1000)} s`),
    SIGN_OF_LIFE_MS
  )
  return new Promise((done) => {
    let output = ''
    const child = spawn(program, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'], ...options })
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (output += text))
    child.on('error', (error) => (output += error.message))
    child.on('close', (code) => {
      clearInterval(ticks)
      done({ ok: code === 0, output: output.trim() })
    })
  })
}

/** A step that nothing can do without. */
export async function vitalStep(title, program, args, options) {
  const { ok, output } = await step(title, program, args, options)
  if (ok) return
  console.error(`${output}\n${title} failed.`)
  process.exit(1)
}
