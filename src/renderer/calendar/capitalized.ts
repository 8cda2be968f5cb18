/** Colours, views and priorities are shown by their own names. */
export function capitalized(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1)
}

export function optionsOf<Value extends string>(values: readonly Value[]) {
  return values.map((value) => ({ value, label: capitalized(value) }))
}
