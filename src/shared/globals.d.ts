/**
 * What Node and the page have in common beyond the language itself. Shared code may use these and
 * nothing else of either world.
 */

interface URL {
  hash: string
  readonly host: string
  readonly hostname: string
  readonly href: string
  readonly origin: string
  readonly password: string
  pathname: string
  readonly port: string
  readonly protocol: string
  readonly search: string
  readonly searchParams: { get(name: string): string | null }
  readonly username: string
}
declare var URL: {
  new (url: string, base?: string): URL
  canParse(url: string, base?: string): boolean
  parse(url: string, base?: string): URL | null
}

interface TextEncoder {
  encode(input?: string): Uint8Array<ArrayBuffer>
}
declare var TextEncoder: { new (): TextEncoder }

interface TextDecoder {
  decode(input?: Uint8Array): string
}
declare var TextDecoder: { new (label?: string, options?: { fatal?: boolean }): TextDecoder }

interface AbortSignal {
  readonly aborted: boolean
  readonly reason: unknown
}
