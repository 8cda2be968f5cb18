import { once } from 'node:events'
import { ReadableStream as WebStream } from 'node:stream/web'
import { setTimeout as pause } from 'node:timers/promises'

/** One request for a chat completion, as it arrived. */
export interface ModelCall {
  readonly body: Readonly<Record<string, unknown>>
  readonly system: string
  /** The content of the last message. */
  readonly user: string
  /** Aborts when the line is closed. */
  readonly signal: AbortSignal
}

/** Text is sent as the model's words, whole or as events, whichever was asked for. */
export type ModelAnswer = (call: ModelCall) => string | Response | Promise<string | Response>

/** The chat-completions endpoint that the AI service and a provider have in common. */
export class Model {
  readonly calls: ModelCall[] = []
  /** The most calls that waited for their answer at one time. */
  mostAtOnce = 0
  /** Replace it to say something else, to wait, or to answer with `refusal`, `events` or `silence`. */
  answer: ModelAnswer = ({ user }) => digestAnswer({ summary: [`Summary of ${/^Subject: (.*)/m.exec(user)?.[1]}`] })
  private waiting = 0

  async serve(body: Readonly<Record<string, unknown>>, signal: AbortSignal): Promise<Response> {
    const messages = body.messages as readonly { readonly role: string; readonly content: string }[]
    const system = messages.find(({ role }) => role === 'system')?.content ?? ''
    const call = { body, system, user: messages.at(-1)?.content ?? '', signal }
    this.calls.push(call)
    this.mostAtOnce = Math.max(this.mostAtOnce, ++this.waiting)
    try {
      const answer = await this.answer(call)
      if (typeof answer !== 'string') return answer
      return body.stream ? events(answer.split(/(?<=\s)/)) : completion(answer)
    } finally {
      this.waiting--
    }
  }
}

export function digestAnswer(fields: object = {}): string {
  return JSON.stringify({ summary: ['A summary.'], language: 'en', isSpam: false, category: 'important', ...fields })
}

export function completion(content: string, finishReason = 'stop'): Response {
  return Response.json({ choices: [{ message: { role: 'assistant', content }, finish_reason: finishReason }] })
}

export function refusal(
  status: number,
  error: { code?: string | number; message?: string; param?: string } = {}
): Response {
  return Response.json({ error }, { status })
}

/** Never answers. */
export async function silence({ signal }: ModelCall): Promise<Response> {
  if (!signal.aborted) await once(signal, 'abort')
  return new Response()
}

/** An event for each piece as it comes. When the pieces throw, the line is cut. */
export function events(pieces: Iterable<string> | AsyncIterable<string>, finishReason = 'stop'): Response {
  const event = (choice: object) => `data: ${JSON.stringify({ choices: [choice] })}\n\n`
  return eventStream(
    (async function* () {
      for await (const content of pieces) yield event({ delta: { content } })
      yield `${event({ delta: {}, finish_reason: finishReason })}data: [DONE]\n\n`
    })()
  )
}

/** Any bytes as an event stream, each chunk on its own. */
export function eventStream(chunks: Iterable<string | Uint8Array> | AsyncIterable<string | Uint8Array>): Response {
  async function* bytes() {
    for await (const chunk of chunks) {
      yield Buffer.from(chunk)
      // Or chunks would be joined on the line, and those before a cut be lost with it.
      await pause(2)
    }
  }
  return new Response(WebStream.from(bytes()) as ReadableStream, { headers: { 'Content-Type': 'text/event-stream' } })
}
