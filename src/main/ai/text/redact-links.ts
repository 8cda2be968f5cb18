const WEB_ADDRESS = /\b(?:https?:\/\/|www\.)[^\s<>"'()[\]{}]+/gi
/** Begins only where a run of its characters begins, or a long run without "@" would be read again from each. */
const EMAIL_ADDRESS = /(?<![\w.%+-])[\w.%+-]+@[a-z\d-]+(?:\.[a-z\d-]+)+/gi

/** For a model's words that are kept as the user's own, such as a to-do: a mail can't plant an address there. */
export function redactLinks(text: string): string {
  return text.replace(WEB_ADDRESS, '[link]').replace(EMAIL_ADDRESS, '[email]')
}
