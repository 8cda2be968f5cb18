/** Letters that no accent can be taken from, and what is printed but seldom typed. */
const OTHERS: Readonly<Record<string, string>> = {
  ß: 'ss',
  æ: 'ae',
  œ: 'oe',
  ø: 'o',
  đ: 'd',
  ł: 'l',
  ı: 'i',
  ς: 'σ',
  ٱ: 'ا',
  ى: 'ي',
  ة: 'ه',
  '’': "'",
  ʼ: "'"
}

/** Parts of letters, as Macs write them. Few texts have any, and composing one takes longer than looking. */
const DECOMPOSED = /[\u0300-\u036f\u1100-\u11ff\u3099\u309a]/

/**
 * The accented Latin and Greek letters, the Russian "ё", the accents that stay apart from theirs when a text is
 * composed, the Arabic letters that are typed for one another with their marks, and the wide letters.
 */
const ACCENTED =
  /[\u0300-\u036f\u00c0-\u024f\u0390\u03ac-\u03b0\u03c2\u03ca-\u03ceё\u0622\u0623\u0625\u0629\u0640\u0649\u064b-\u0655\u0671\u1e00-\u1fff’ʼ\uff01-\uff5e]/g
const MARKS = /[\u0300-\u036f\u0640\u064b-\u0655]/g
/** Katakana as banks still print it. */
const NARROW = /[\uff61-\uff9f]+/g

const known = new Map<string, string>()

/**
 * Text as lookups compare it: in lower case, Latin and Greek letters without accents, which many leave out, and
 * without the width that Japanese may give them and digits. In other scripts a mark makes another letter, but for those
 * that Arabic mostly leaves out, and for the Russian "ё", which is mostly written "е".
 */
export function plainLetters(text: string): string {
  const lower = text.toLowerCase().replace(NARROW, (letters) => letters.normalize('NFKC'))
  return (DECOMPOSED.test(lower) ? lower.normalize('NFC') : lower).replace(ACCENTED, plainLetter)
}

function plainLetter(letter: string): string {
  const plain = known.get(letter) ?? OTHERS[letter] ?? letter.normalize('NFKD').replace(MARKS, '')
  known.set(letter, plain)
  return plain
}
