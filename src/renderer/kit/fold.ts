/** Text as searches compare it: without accents, letter case and width. The Turkish "ı" is the small "I". */
export function fold(text: string): string {
  return text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replaceAll('ı', 'i')
    .trim()
}
