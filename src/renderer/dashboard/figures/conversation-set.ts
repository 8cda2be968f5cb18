/** Counts conversations by their numbers, each once. With tens of thousands a `Set` takes several times as long. */
export class ConversationSet {
  size = 0
  private marks = new Uint8Array(0)

  add(conversation: number): void {
    if (conversation >= this.marks.length) {
      const more = new Uint8Array(2 * (conversation + 1))
      more.set(this.marks)
      this.marks = more
    }
    if (this.marks[conversation] === 1) return
    this.marks[conversation] = 1
    this.size++
  }
}
