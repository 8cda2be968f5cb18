interface Entry<Value> {
  readonly key: string
  readonly value: Value
}

/**
 * A map for very many texts as keys, in no order. The browser enters each text that a `Map` or `Set` is given, even in
 * a question, into a table which every full garbage collection walks through in one go: 40 ms for a large inbox.
 */
export class TextMap<Value> {
  size = 0
  /** Keys that have the same hash share an ordinary map. */
  private readonly byHash = new Map<number, Entry<Value> | Map<string, Value>>()

  get(key: string): Value | undefined {
    const found = this.byHash.get(hashOf(key))
    if (found instanceof Map) return found.get(key)
    return found?.key === key ? found.value : undefined
  }

  set(key: string, value: Value): void {
    const hash = hashOf(key)
    const found = this.byHash.get(hash)
    if (found instanceof Map ? !found.has(key) : found?.key !== key) this.size++
    if (found instanceof Map) found.set(key, value)
    else if (!found || found.key === key) this.byHash.set(hash, { key, value })
    else this.byHash.set(hash, new Map<string, Value>().set(found.key, found.value).set(key, value))
  }

  /** Answers whether it was there. */
  delete(key: string): boolean {
    const hash = hashOf(key)
    const found = this.byHash.get(hash)
    const deleted = found instanceof Map ? found.delete(key) : found?.key === key && this.byHash.delete(hash)
    if (deleted) this.size--
    return deleted
  }

  *values(): Generator<Value> {
    for (const found of this.byHash.values()) {
      if (found instanceof Map) yield* found.values()
      else yield found.value
    }
  }
}

/** FNV-1a, cut to what the engine holds as a small integer. */
function hashOf(text: string): number {
  let hash = 0x811c9dc5
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193)
  return hash >> 1
}
