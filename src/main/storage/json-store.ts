import { JsonFile } from './json-file.ts'

/**
 * The settings of one service, in one file. Values come back as whatever the file holds: the service
 * checks their shape, as the user may have edited the file.
 */
export class JsonStore<Settings extends object> {
  private readonly file: JsonFile
  private readonly defaults: Partial<Settings>

  constructor(path: string, defaults: Partial<Settings>) {
    this.file = new JsonFile(path)
    this.defaults = defaults
  }

  get(key: keyof Settings & string): unknown {
    return this.all()[key]
  }

  /** False while the file can't be read and `get` knows no more than the defaults. */
  isReadable(): boolean {
    return this.file.isReadable()
  }

  set<Key extends keyof Settings & string>(key: Key, value: Settings[Key]): void {
    this.assign({ [key]: value } as unknown as Partial<Settings>)
  }

  /** Writes several keys at once; when that fails, none of them has changed. */
  assign(patch: Partial<Settings>): void {
    this.file.write({ ...this.all(), ...patch })
  }

  private all(): Readonly<Record<string, unknown>> {
    return { ...this.defaults, ...this.file.read() }
  }
}
