/** Text as searches compare it: without accents, letter case and width. */
export function fold(text: string): string {
  return text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .trim()
}

const letters = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => String.fromCharCode(first + index))

/** The Latin letters with an accent, by the letter below it. */
const ACCENTED = Map.groupBy([...letters(0xc0, 0x24f), ...letters(0x1e00, 0x1eff)], fold)

/** Finds a text whatever its accents and letter case, where folding all that is searched would take too long. */
export function foldedPattern(text: string): RegExp {
  const parts = Array.from(text.normalize('NFC'), (letter) => {
    const plain = fold(letter)
    const accented = ACCENTED.get(plain)
    // An accent is part of its letter on most systems, and a character of its own on a Mac.
    if (accented || /^[a-z]$/.test(plain)) return `[${plain}${accented?.join('') ?? ''}][\\u0300-\\u036f]*`
    return [...new Set([letter, letter.normalize('NFD')])].map(RegExp.escape).join('|')
  })
  return new RegExp(parts.map((part) => `(?:${part})`).join(''), 'iu')
}
