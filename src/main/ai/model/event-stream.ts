/** The data of each server-sent event in the body. Leaving the loop early cancels the rest of the body. */
export async function* readEvents(body: ReadableStream<Uint8Array>, onChunk: () => void): AsyncGenerator<string> {
  const text = new TextDecoder()
  const events = new SseDecoder()
  const reader = body.getReader()
  try {
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      onChunk()
      yield* events.push(text.decode(chunk.value, { stream: true }))
    }
    yield* events.push(text.decode())
    yield* events.flush()
  } finally {
    reader.cancel().catch(() => {})
  }
}

/** Splits text into events, wherever the network has cut it. Each character is looked at once. */
export class SseDecoder {
  private line = ''
  private afterCarriageReturn = false
  private data: string[] = []

  /** Answers the data of the events that this text completes. */
  push(text: string): string[] {
    if (text === '') return []
    const fresh = this.afterCarriageReturn && text.startsWith('\n') ? text.slice(1) : text
    this.afterCarriageReturn = text.endsWith('\r')
    const [first = '', ...others] = fresh.split(/\r\n|\r|\n/)
    const lines = [this.line + first, ...others]
    this.line = lines.pop() ?? ''
    return lines.flatMap((line) => this.take(line))
  }

  /** Some servers leave out the blank line behind their last event. */
  flush(): string[] {
    this.afterCarriageReturn = false
    return this.push('\n\n')
  }

  private take(line: string): string[] {
    if (line === '') return this.data.length === 0 ? [] : [this.data.splice(0).join('\n')]
    const field = /^data(?:: ?|$)/.exec(line)
    if (field) this.data.push(line.slice(field[0].length))
    return []
  }
}
