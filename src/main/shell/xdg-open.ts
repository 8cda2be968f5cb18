import { spawn } from 'node:child_process'

/** By then `xdg-open` has given up if it is going to; on some desktops it stays for as long as the file is open. */
const PATIENCE_MS = 2000

/**
 * Opens a file with the Linux desktop's program for it; answers what went wrong, or nothing. The platform's own
 * `shell.openPath` opens it, too, but never answers there.
 */
export function xdgOpen(path: string): Promise<string> {
  return new Promise((resolve) => {
    // The variable keeps mailcap from choosing a program that needs a terminal.
    const child = spawn('xdg-open', [path], {
      detached: true,
      stdio: 'ignore',
      env: { ...process.env, MM_NOTTTY: '1' }
    })
    const timer = setTimeout(() => resolve(''), PATIENCE_MS)
    const answer = (failure: string) => {
      clearTimeout(timer)
      resolve(failure)
    }
    child.on('error', (error) => answer(error.message))
    child.on('exit', (code, signal) => answer(code === 0 ? '' : `xdg-open ended with ${code ?? signal}`))
    child.unref()
  })
}
