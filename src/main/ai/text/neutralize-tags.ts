const ZERO_WIDTH = '\\u200b-\\u200d\\u2060\\ufeff'
const GAP = `[ \\t\\n\\r\\f\\v${ZERO_WIDTH}]*`
const FULL_WIDTH_OFFSET = 0xfee0

/**
 * Writes the tags of these names in square brackets, so that a text can't close the part of the prompt it stands
 * in. A model reads a tag in capitals, in full-width letters or with invisible characters inside as a tag, too.
 */
export function neutralizeTags(text: string, tags: readonly string[]): string {
  if (tags.length === 0) return text
  // A text that a model repeats could otherwise pass for its thoughts, which are dropped.
  const guarded = [...tags, 'think']
  const names = guarded.map((name) => `(${Array.from(name, eitherWidth).join(`[${ZERO_WIDTH}]*`)})`).join('|')
  const tag = new RegExp(`[<＜﹤]${GAP}([/／]${GAP})?(?:${names})(?![\\w０-９Ａ-Ｚａ-ｚ＿])(${GAP}[>＞﹥])?`, 'gi')
  return text.replace(tag, (_, slash: string | undefined, ...groups: unknown[]) => {
    const name = guarded.find((_name, index) => groups[index] !== undefined)
    return `[${slash ? '/' : ''}${name}${groups[guarded.length] ? ']' : ''}`
  })
}

const CHAT_MARK = /<\|[^\s<>|]{1,64}\|>|<<\/?SYS>>|\[\/?INST]|<\/?(?:s|think|(?:start|end)_of_turn|[be]os)>/gi

/**
 * Puts the marks by which models know who speaks in parentheses. Servers on one's own computer take them for real
 * wherever they stand, and a mail could bring a turn of its own.
 */
export function breakChatMarks(text: string): string {
  return text.replace(CHAT_MARK, (mark) => `(${mark.replace(/[<>[\]]/g, '')})`)
}

function eitherWidth(character: string): string {
  return `[${character}${String.fromCharCode(character.charCodeAt(0) + FULL_WIDTH_OFFSET)}]`
}
