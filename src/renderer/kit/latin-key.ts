type Press = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey'>

/** What the window's keys go by: the same key types another letter in Arabic, Greek or Russian, and that has no command. */
export function latinKey({ key, code, shiftKey }: Press): string {
  if (key.length > 1 || /[\p{ASCII}\p{Script=Latin}]/u.test(key)) return key
  if (code === 'Slash') return shiftKey ? '?' : '/'
  const letter = /^Key([A-Z])$/.exec(code)?.[1]
  if (letter === undefined) return key
  return shiftKey ? letter : letter.toLowerCase()
}
