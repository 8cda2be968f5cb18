import { existsSync } from 'node:fs'
import { join, parse } from 'node:path'
import type { SaveDialogOptions, SaveDialogReturnValue } from 'electron'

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
