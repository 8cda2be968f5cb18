import type { SecretStore } from '../storage/secret-store.ts'
import { logAiError } from './errors.ts'
import { parseJson } from './json.ts'

interface RecordKind<Value> {
  readonly key: string
  /** Null for what can't be used. */
  readonly check: (value: unknown) => Value | null
  /** What the log says of a saved record that fails the check. */
  readonly unreadable: readonly [context: string, message: string]
  readonly refusal: string
}

/** One record in the secret store. It is read once, and `get` answers the very same object until it is replaced. */
export class SecretRecord<Value extends object> {
  private readonly secrets: SecretStore
  private readonly kind: RecordKind<Value>
  private value: Value | null | undefined

  constructor(secrets: SecretStore, kind: RecordKind<Value>) {
    this.secrets = secrets
    this.kind = kind
  }

  get(): Value | null {
    if (this.value === undefined) this.value = this.read()
    return this.value
  }

  set(record: Value): Value {
    const checked = this.kind.check(record)
    if (!checked) throw new Error(this.kind.refusal)
    this.secrets.set(this.kind.key, JSON.stringify(checked))
    this.value = Object.freeze(checked)
    return checked
  }

  clear(): void {
    this.secrets.delete(this.kind.key)
    this.value = null
  }

  private read(): Value | null {
    const text = this.secrets.get(this.kind.key)
    if (text === null) return null
    const checked = this.kind.check(parseJson(text))
    if (!checked) logAiError(...this.kind.unreadable)
    return checked && Object.freeze(checked)
  }
}
