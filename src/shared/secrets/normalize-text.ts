import { cutText } from '../text.ts'

const INVISIBLE = /\p{Default_Ignorable_Code_Point}+/gu

export function withoutInvisible(text: string): string {
  return text.replace(INVISIBLE, '')
}

/** Text as secrets are looked for in it: nothing invisible between a code's digits, and none of them full-width. */
export function normalizeText(text: string, max = text.length): string {
  // Cut first: normalising makes up to eighteen characters of one.
  return cutText(withoutInvisible(text), max).toWellFormed().normalize('NFKC')
}
