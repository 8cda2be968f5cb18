import { execFile, spawnSync } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { existsSync } from 'node:fs'
import { join, parse } from 'node:path'
import type { NotificationConstructorOptions, SaveDialogOptions, SaveDialogReturnValue } from 'electron'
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
    execFile(program as string, args, (error) => resolve(error ? error.message : ''))
  })
}

export const shell = {
  async openExternal(url: string): Promise<void> {
    const failure = await openWithSystem(url)
    if (failure) throw new Error(failure)
  },
  openPath: openWithSystem
}

/** There is no dialog here: a file goes where it was proposed, under a name that is free. */
export const dialog = {
  async showSaveDialog(...args: [SaveDialogOptions] | [unknown, SaveDialogOptions]): Promise<SaveDialogReturnValue> {
    const { defaultPath = '' } = args.at(-1) as SaveDialogOptions
    const { dir, name, ext } = parse(defaultPath)
    let filePath = defaultPath
    for (let number = 2; existsSync(filePath); number++) filePath = join(dir, `${name} (${number})${ext}`)
    return { canceled: false, filePath }
  }
}

export const clipboard = {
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
    const args = ['--app-name=Pelliwick', `--icon=${this.icon}`, '--action=default=Open', '--', this.title, this.body]
    execFile('notify-send', args, (_error, stdout) => {
      if (stdout.trim() === 'default') this.emit('click')
      this.emit('close')
    })
  }
}
