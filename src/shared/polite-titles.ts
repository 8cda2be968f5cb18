/**
 * What polite people put before a name, by language: to teach the program another one, add a row. What could be a name
 * itself is a title only with its full stop.
 */
const TITLES: Readonly<Record<string, string>> = {
  en: 'mr mrs ms mx miss dr prof professor sir rev.',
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

/** A name without its titles, wherever they stand: "Ruiz, Dra. Carmen". Who gives nothing else keeps them. */
export function withoutTitles(name: string): string {
  const words = name.split(/\s+/)
  const rest = words.filter((word) => !isTitle(word.toLowerCase()))
  return rest.length > 0 ? rest.join(' ') : name
}

function isTitle(word: string): boolean {
  return KNOWN.has(word) || KNOWN.has(word.replace(/\.$/, ''))
}
