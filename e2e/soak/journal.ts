import { closeSync, existsSync, fstatSync, openSync, readSync } from 'node:fs'

/** What the page asked of the main process, whether or not it lived to hear the answer. */
export interface Asked {
  readonly id: string
  readonly channel: string
  readonly args: readonly unknown[]
  readonly at: number
  readonly answer?: { readonly at: number; readonly result?: unknown; readonly error?: string }
}

interface Line {
  readonly id: string
  readonly at: number
  readonly channel?: string
  readonly args?: readonly unknown[]
  readonly result?: unknown
  readonly error?: string
}

/** Reads along in the file that `control.cjs` writes. */
export class Journal {
  private readonly file: string
  private readonly entries = new Map<string, Asked>()
  private position = 0

  constructor(file: string) {
    this.file = file
  }

  read(): readonly Asked[] {
    for (const line of this.newLines()) this.take(JSON.parse(line) as Line)
    return [...this.entries.values()]
  }

  private take({ id, at, channel, args = [], result, error }: Line): void {
    const asked = this.entries.get(id)
    if (channel !== undefined) this.entries.set(id, { id, channel, args, at })
    else if (asked) this.entries.set(id, { ...asked, answer: { at, result, ...(error !== undefined && { error }) } })
  }

  private newLines(): string[] {
    if (!existsSync(this.file)) return []
    const file = openSync(this.file, 'r')
    const text = Buffer.alloc(fstatSync(file).size - this.position)
    readSync(file, text, 0, text.length, this.position)
    closeSync(file)
    // The last line may still be being written.
    const end = text.lastIndexOf('\n') + 1
    this.position += end
    return text.toString('utf8', 0, end).split('\n').slice(0, -1)
  }
}
