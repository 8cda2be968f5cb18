/** What JSON can't carry goes as an object with this key, as does an object that has the key itself. */
interface Packed {
  readonly $: 'undefined' | 'number' | 'bytes' | 'date' | 'object'
  readonly value?: unknown
}

export interface Base64 {
  readonly encode: (bytes: Uint8Array) => string
  readonly decode: (text: string) => Uint8Array
}

export interface Wire {
  encode(value: unknown): string
  decode(text: string): unknown
}

/**
 * Carries values between the processes as text with the results of a structured clone: a property that
 * is absent stays absent, one that is undefined stays undefined, bytes stay bytes. The function also runs
 * in the page, so it uses nothing from outside itself.
 */
export function createWire(base64: Base64): Wire {
  const pack = (value: unknown): unknown => {
    switch (typeof value) {
      case 'string':
      case 'boolean':
        return value
      case 'number':
        return Number.isFinite(value) ? value : { $: 'number', value: String(value) }
      case 'undefined':
        return { $: 'undefined' }
      case 'object':
        return value === null ? null : packObject(value)
      default:
        throw new Error('An object could not be cloned.')
    }
  }

  const packObject = (value: object): unknown => {
    if (Array.isArray(value)) return value.map(pack)
    if (value instanceof Date) return { $: 'date', value: value.getTime() }
    if (value instanceof ArrayBuffer) return { $: 'bytes', value: base64.encode(new Uint8Array(value)) }
    if (ArrayBuffer.isView(value)) {
      return { $: 'bytes', value: base64.encode(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)) }
    }
    if (value instanceof Map || value instanceof Set) throw new Error('The host carries no maps and sets.')
    const packed = Object.fromEntries(Object.entries(value).map(([key, each]) => [key, pack(each)]))
    return '$' in packed ? { $: 'object', value: packed } : packed
  }

  const unpack = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(unpack)
    if (typeof value !== 'object' || value === null) return value
    if (!('$' in value)) return unpackEntries(value)
    const packed = value as Packed
    switch (packed.$) {
      case 'undefined':
        return undefined
      case 'number':
        return Number(packed.value)
      case 'date':
        return new Date(packed.value as number)
      case 'bytes':
        return base64.decode(packed.value as string)
      case 'object':
        return unpackEntries(packed.value as object)
    }
  }

  const unpackEntries = (value: object): object =>
    Object.fromEntries(Object.entries(value).map(([key, each]) => [key, unpack(each)]))

  return {
    encode: (value) => JSON.stringify(pack(value)),
    decode: (text) => unpack(JSON.parse(text))
  }
}

export const nodeWire = createWire({
  encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64'))
})
