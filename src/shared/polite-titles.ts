/**
 * What polite people put before a name or behind it, by language: to teach the program another one, add a row. What
 * could be a name itself is a title only with its full stop.
 */
const TITLES: Readonly<Record<string, string>> = {
  en: 'mr mrs ms mx miss dr prof professor sir rev. jr inc ltd esq msc bsc',
  de: 'herr frau dipl.-ing. dr.-ing. ing. mag. med. jur. phil. rer. nat. h.c.',
  fr: 'mme mlle madame monsieur pr. me.',
  es: 'sr sra srta dra lic. arq. profa',
  pt: 'sr.ª sr.a dr.ª dr.a eng.',
  it: 'sig sig.ra sig.na dott dott.ssa dr.ssa prof.ssa avv. arch. geom. rag.',
  da: 'hr fru frk onkel tante',
  nl: 'dhr mevr drs',
  pl: 'pani mgr inż',
  cs: 'bc. mgr. mudr judr phdr rndr paní',
  ru: 'г-н г-жа',
  uk: 'пан пані',
  el: 'κ. κος κα κύριος κυρία',
  tr: 'sayın sn. av. bey hanım hanim',
  ar: 'د د. السيد السيدة الدكتور الدكتورة الأستاذ الأستاذة'
}

const KNOWN = new Set(Object.values(TITLES).flatMap((titles) => titles.split(' ')))

/** Ends as "PhD", "M.D." and "LLC" do, or gives a choice as "she/her" does. */
const NO_NAME = /[\p{Lu}.]$|\//u

/**
 * In "García López, Ana" it stands behind the comma; in "Ann Lee, PhD" it doesn't. In "LEE, ANN" capitals tell nothing.
 * Who gives nothing but titles keeps them.
 */
export function givenName(name: string): string {
  const [first = name, behind = first] = name
    .replace(/\([^()]*\)/g, '')
    .split(',')
    .flatMap(firstWord)
  return NO_NAME.test(behind) && !NO_NAME.test(first) ? first : behind
}

function firstWord(part: string): string | [] {
  return part.split(/\s+/).find((word) => word !== '' && !isTitle(word.toLowerCase())) ?? []
}

function isTitle(word: string): boolean {
  return KNOWN.has(word) || KNOWN.has(word.replace(/\.$/, ''))
}
