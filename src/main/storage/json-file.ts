import {
  closeSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync
} from 'node:fs'
import { dirname } from 'node:path'

export type JsonObject = Readonly<Record<string, unknown>>

const OWNER_ONLY = 0o600

/**
 * Replaces the file's contents in one step, or fails and leaves it as it was. The bytes are on the disk
 * before the new name points to them: a power cut leaves either the old file or the new one.
 * `beforeReplacing` runs once nothing but the renaming is left to do.
 */
function writeJsonAtomic(file: string, data: JsonObject, beforeReplacing = () => {}): void {
  mkdirSync(dirname(file), { recursive: true })
  const temporary = `${file}.tmp`
  rmSync(temporary, { force: true })
  const handle = openSync(temporary, 'w', OWNER_ONLY)
  try {
    // Not a plain write, which may stop half-way on a full disk and say so only by its answer.
    writeFileSync(handle, JSON.stringify(data, null, 2))
    fsyncSync(handle)
  } finally {
    closeSync(handle)
  }
  beforeReplacing()
  renameSync(temporary, file)
}

/**
 * One settings file. A file that exists but can't be read is tried again whenever it is wanted, and no
 * write replaces it: it is moved aside first, since it may hold every account or password there is.
 */
export class JsonFile {
  private readonly path: string
  private contents: JsonObject | null = null
  private warned = false

  constructor(path: string) {
    this.path = path
    this.read()
  }

  /** The object in the file; empty while there is none. */
  read(): JsonObject {
    this.contents ??= this.load()
    return this.contents ?? {}
  }

  /** False while there is a file that can't be read, whatever `read` answers. */
  isReadable(): boolean {
    this.read()
    return this.contents !== null
  }

  /** Changes file and memory together, or neither. */
  write(contents: JsonObject): void {
    const readable = this.isReadable()
    writeJsonAtomic(this.path, contents, () => {
      if (!readable) this.moveAside()
    })
    this.contents = contents
  }

  private load(): JsonObject | null {
    try {
      const value: unknown = JSON.parse(readFileSync(this.path, 'utf8'))
      return typeof value === 'object' && value !== null && !Array.isArray(value) ? { ...value } : {}
    } catch (error) {
      if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return {}
      if (!this.warned) console.error(`[store] ignoring unreadable ${this.path}:`, error)
      this.warned = true
      return null
    }
  }

  private moveAside(): void {
    const aside = freeName(`${this.path}.unreadable`)
    renameSync(this.path, aside)
    console.error(`[store] kept the unreadable ${this.path} as ${aside}.`)
  }
}

function freeName(wanted: string): string {
  for (let number = 1; ; number++) {
    const name = number === 1 ? wanted : `${wanted}-${number}`
    if (!existsSync(name)) return name
  }
}
