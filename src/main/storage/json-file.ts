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
import { isDeepStrictEqual } from 'node:util'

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
 *
 * Beside it stands a copy of the same, which takes its place when it is damaged. It is no older version: a
 * password that was removed is in neither.
 */
export class JsonFile {
  private readonly path: string
  private readonly copyPath: string
  private contents: JsonObject | null = null
  private warned = false

  constructor(path: string) {
    this.path = path
    this.copyPath = `${path}.copy`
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
    this.writeCopy(contents)
  }

  private load(): JsonObject | null {
    try {
      const contents = readJson(this.path)
      // The program may have ended between the two writes, or the user may have edited the file.
      if (!isDeepStrictEqual(contents, this.readCopy())) this.writeCopy(contents)
      return contents
    } catch (error) {
      if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return {}
      if (!this.warned) console.error(`[store] ignoring unreadable ${this.path}:`, error)
      this.warned = true
      return error instanceof SyntaxError ? this.restoreFromCopy() : null
    }
  }

  private restoreFromCopy(): JsonObject | null {
    const copy = this.readCopy()
    if (!copy) return null
    try {
      writeJsonAtomic(this.path, copy, () => this.moveAside())
    } catch (error) {
      console.error(`[store] could not restore ${this.path} from its copy:`, error)
    }
    return copy
  }

  private readCopy(): JsonObject | null {
    try {
      return readJson(this.copyPath)
    } catch {
      return null
    }
  }

  /** The file itself is what counts: no copy is no failure, and better than an old one. */
  private writeCopy(contents: JsonObject): void {
    try {
      rmSync(this.copyPath, { force: true })
      writeJsonAtomic(this.copyPath, contents)
    } catch (error) {
      console.error(`[store] could not write ${this.copyPath}:`, error)
    }
  }

  private moveAside(): void {
    const aside = freeName(`${this.path}.unreadable`)
    renameSync(this.path, aside)
    console.error(`[store] kept the unreadable ${this.path} as ${aside}.`)
  }
}

function readJson(file: string): JsonObject {
  const value: unknown = JSON.parse(readFileSync(file, 'utf8'))
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? { ...value } : {}
}

function freeName(wanted: string): string {
  for (let number = 1; ; number++) {
    const name = number === 1 ? wanted : `${wanted}-${number}`
    if (!existsSync(name)) return name
  }
}
