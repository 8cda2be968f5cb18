/*
 * Splits a mailto link while it is still encoded and decodes the pieces afterwards, so an escaped
 * `&`, `?` or comma stays part of a value instead of separating. Addresses are gathered from the
 * path and from every field of that name, while subject and body take their first value that isn't
 * empty. Decoding tries a piece as a whole and falls back to one character at a time.
 */
import type { MailtoFields } from '../composer/open-mailto.ts'

/** What a mailto link asks for. */
export function parseMailto(address: string): MailtoFields {
  // Only the first `?` ends the addresses. Later ones are joined back in, so `?body=d?e` gives the
  // body `d?e`.
  const [path = '', ...rest] = address.replace(/^mailto:/i, '').split('?')
  const pairs = rest
    .join('?')
    .split('&')
    .filter((pair) => pair.includes('='))
    .map((pair) => {
      // The first `=` ends the name, so `body=c=d` keeps `c=d`. Pairs without one were dropped
      // above, hence this is never -1.
      const equals = pair.indexOf('=')
      return { name: pair.slice(0, equals).toLowerCase(), value: pair.slice(equals + 1) }
    })
  const valuesOf = (field: string) => pairs.filter(({ name }) => name === field).map(({ value }) => value)
  // Joins after decoding and trimming, so empty entries such as the one after a trailing comma
  // leave no stray separator.
  const list = (values: readonly string[]) => values.flatMap(addressesIn).join(', ')
  const text = (field: string) =>
    valuesOf(field)
      .map((value) => decodePart(value).replace(/\r\n?/g, '\n'))
      .find((value) => value !== '') ?? ''
  return {
    to: list([path, ...valuesOf('to')]),
    cc: list(valuesOf('cc')),
    bcc: list(valuesOf('bcc')),
    subject: text('subject').replaceAll('\n', ' '),
    body: text('body')
  }
}

/** A line end separates, too: the address field doesn't show it, and two addresses would look like one. */
function addressesIn(value: string): string[] {
  return value
    .split(',')
    .flatMap((part) => decodePart(part).split(/[\r\n]/))
    .map((address) => address.trim())
    .filter((address) => address !== '')
}

/** Decodes what can be decoded: one broken escape must not lose the rest. */
function decodePart(part: string): string {
  try {
    return decodeURIComponent(part)
  } catch {
    return part.replace(/(?:%[\da-f]{2})+/gi, decodeRun)
  }
}

/**
 * Goes through a run of `%XX` escapes, taking the length of each UTF-8 character from its first
 * byte: `%E4` is 228, so three bytes, or nine letters of the run. If those don't decode, only the
 * first escape is kept as text and the next one is tried as a new start, so whole characters
 * further on are still found.
 */
function decodeRun(run: string): string {
  const decoded: string[] = []
  let position = 0
  while (position < run.length) {
    const first = Number.parseInt(run.slice(position + 1, position + 3), 16)
    const bytes = first >= 240 ? 4 : first >= 224 ? 3 : first >= 192 ? 2 : 1
    const sequence = run.slice(position, position + bytes * 3)
    const character = decodeSequence(sequence)
    decoded.push(character ?? run.slice(position, position + 3))
    position += character === null ? 3 : sequence.length
  }
  return decoded.join('')
}

function decodeSequence(sequence: string): string | null {
  try {
    return decodeURIComponent(sequence)
  } catch {
    return null
  }
}
