/*
 * Stands in for Electron's desktop functions by starting the system's own command-line programs.
 * Links and files share one helper, whose text is empty on success; `openExternal` throws any
 * other text, and `openPath` hands it back except on Linux. Copying goes through the first open
 * window.
 */
import { execFile, spawnSync } from 'node:child_process'
import { EventEmitter } from 'node:events'
import type { NotificationConstructorOptions } from 'electron'
import { BrowserWindow } from './window.ts'

/** Opens a file or address with the desktop's own program; answers what went wrong, or nothing. */
function openWithSystem(target: string): Promise<string> {
  const [program, ...args] =
    process.platform === 'darwin'
      ? ['open', target]
      : process.platform === 'win32'
        ? ['rundll32', 'url.dll,FileProtocolHandler', target]
        : ['xdg-open', target]
  return new Promise((resolve) => {
    // Never rejects: a program that can't start and one that exits with an error both become a
    // message.
    execFile(program as string, args, (error) => resolve(error ? error.message : ''))
  })
}

export const shell = {
  async openExternal(url: string): Promise<void> {
    const failure = await openWithSystem(url)
    if (failure) throw new Error(failure)
  },
  openPath(path: string): Promise<string> {
    // Started before the platform is looked at, so Linux opens the file too.
    const opened = openWithSystem(path)
    // On Linux the platform opens the file and never answers.
    return process.platform === 'linux' ? new Promise(() => {}) : opened
  }
}

export const clipboard = {
  // With no window open nothing is copied, and the promise still resolves.
  writeText: async (text: string): Promise<void> => BrowserWindow.getAllWindows()[0]?.webContents.copyText(text)
}

/** Notices of a Linux desktop; elsewhere there are none. */
export class Notification extends EventEmitter {
  static isSupported(): boolean {
    return process.platform === 'linux' && spawnSync('notify-send', ['--version']).status === 0
  }

  readonly title: string
  readonly body: string
  private readonly icon: string

  constructor({ title = '', body = '', icon }: NotificationConstructorOptions) {
    super()
    this.title = title
    this.body = body
    this.icon = typeof icon === 'string' ? icon : ''
  }

  show(): void {
    // After `--` a title that begins with a dash is still text. The action makes the program wait
    // and print the chosen action's name.
    const args = ['--app-name=Pelliwick', `--icon=${this.icon}`, '--action=default=Open', '--', this.title, this.body]
    execFile('notify-send', args, (_error, stdout) => {
      // A failed start prints nothing, so it ends in `close` alone.
      if (stdout.trim() === 'default') this.emit('click')
      this.emit('close')
    })
  }
}
