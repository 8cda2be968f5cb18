const OPENING = '<think>'
const CLOSING = '</think>'

/** The answer without the thoughts that open it. Some servers send no opening tag: they have put it into the prompt. */
export function withoutThoughts(answer: string): string {
  const start = answer.indexOf(OPENING)
  const end = answer.indexOf(CLOSING)
  const opens = start !== -1 && answer.slice(0, start).trim() === ''
  if (end === -1) return opens ? '' : answer
  return opens || start === -1 || start > end ? answer.slice(end + CLOSING.length).trimStart() : answer
}

/** Lets a streamed answer through, but for the thoughts that open it. */
export class ThoughtFilter {
  private held = ''
  private state: 'opening' | 'thoughts' | 'answer' = 'opening'

  /** Answers what may be shown now. */
  push(piece: string): string {
    if (this.state === 'answer') return piece
    this.held += piece
    if (this.state === 'thoughts') {
      const end = this.held.indexOf(CLOSING)
      this.held = this.held.slice(end === -1 ? 1 - CLOSING.length : end + CLOSING.length)
      if (end === -1) return ''
      this.state = 'opening'
    }
    this.held = this.held.trimStart()
    if (OPENING.startsWith(this.held)) return ''
    this.state = this.held.startsWith(OPENING) ? 'thoughts' : 'answer'
    return this.state === 'answer' ? this.held : this.push('')
  }
}
