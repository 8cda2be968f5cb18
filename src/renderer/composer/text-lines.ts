/** Deeper lists and quotes add no further marks, or a hostile mail could make each line a page long. */
const MAX_MARKS = 12

/** They only steer line breaks, or pad the previews of newsletters. */
const INVISIBLE = /[\u00ad\u200b\ufeff]|\u034f/g
/** Between two visible characters a joiner is part of an emoji or a word. */
const LOOSE_JOINERS =
  /(?<![^\s\u200c\u200d])\u200c|(?<![^\s\u200c\u200d])\u200d|(?:\u200c|\u200d)(?![^\s\u200c\u200d])/g

/** What stands before the lines of a list item or a quote. */
interface Mark {
  readonly first: string
  readonly further: string
  used: boolean
}

/** Gathers text line by line, with never more than one empty line in a row and none at either end. */
export class TextLines {
  private readonly lines: string[] = []
  private readonly marks: Mark[] = []
  private line = ''
  private afterSpace = true
  private emptyLineDue = false

  /** White space counts as in HTML: a run of it is one space, and none begins a line. */
  words(text: string): void {
    const spaced = text.replace(/[ \t\n\r\f]+/g, ' ')
    this.verbatim(this.afterSpace && spaced.startsWith(' ') ? spaced.slice(1) : spaced)
  }

  verbatim(text: string): void {
    if (text === '') return
    this.line += text
    this.afterSpace = text.endsWith(' ')
  }

  /** Ends the line, even one with nothing on it. */
  lineBreak(): void {
    if (this.line === '') this.emptyLineDue = true
    else this.endLine()
  }

  endLine(): void {
    if (this.line === '') return
    const text = this.line.replace(INVISIBLE, '').replace(LOOSE_JOINERS, '').replaceAll('\u00a0', ' ').trimEnd()
    this.line = ''
    this.afterSpace = true
    if (text !== '') this.push(text)
    this.emptyLineDue = text === ''
  }

  endParagraph(): void {
    this.endLine()
    this.emptyLineDue = true
  }

  /** What `write` adds has `first` before its first line and `further` before the others. */
  marked(first: string, further: string, write: () => void): void {
    this.endLine()
    this.marks.push({ first, further, used: false })
    write()
    this.endLine()
    this.marks.pop()
  }

  finish(): readonly string[] {
    this.endLine()
    return this.lines
  }

  private push(text: string): void {
    const marks = this.marks.slice(0, MAX_MARKS)
    if (this.emptyLineDue && this.lines.length > 0) {
      const continued = marks.filter(({ used }) => used).map(({ further }) => further)
      this.lines.push(continued.join('').trimEnd())
    }
    this.lines.push(marks.map(({ first, further, used }) => (used ? further : first)).join('') + text)
    for (const mark of marks) mark.used = true
  }
}
