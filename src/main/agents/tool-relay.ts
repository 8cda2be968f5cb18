/*
 * Sends tool lookups to a page and resolves each with the page's answer or an error. `run` waits
 * for a page if none is serving, stores the lookup under a random id and sends it. An answer, a
 * timeout, a failed send, or a restart or stop of the same page then ends it through `settle`.
 * Failures resolve as `ok: false` instead of rejecting.
 */
import { randomUUID } from 'node:crypto'
import type { AgentTool, AgentToolAnswer, AgentToolRequest } from '../../bridge/agents.ts'
import { IPC } from '../../bridge/channels.ts'
import type { RequestSender } from '../shell/trusted-ipc.ts'
import type { JsonObject } from './json-rpc.ts'

/**
 * The two clocks run one after the other, so by default a lookup can take up to 35 seconds: 15
 * until a page serves, then 20 until it answers.
 */
const AGENT_WINDOW_TIMEOUT_MS = 15_000
const AGENT_ANSWER_TIMEOUT_MS = 20_000

export type AgentPage = Pick<RequestSender['sender'], 'id' | 'send' | 'isDestroyed'>

interface Lookup {
  /**
   * The page that was asked. It alone may answer, even if another one is serving by then.
   */
  readonly pageId: number
  readonly complete: (answer: AgentToolAnswer) => void
  readonly timer: NodeJS.Timeout
}

/** Carries lookups to the page, which alone has the mail, and its answers back. Every lookup ends, and only once. */
export class AgentToolRelay {
  private readonly windowMs: number
  private readonly answerMs: number
  private serving: AgentPage | null = null
  private readonly pending = new Map<string, Lookup>()
  /**
   * Lookups that still wait for a page. They have no request id yet, so `drop` doesn't touch them.
   */
  private readonly waiters = new Set<(page: AgentPage | null) => void>()

  constructor({ windowMs = AGENT_WINDOW_TIMEOUT_MS, answerMs = AGENT_ANSWER_TIMEOUT_MS } = {}) {
    this.windowMs = windowMs
    this.answerMs = answerMs
  }

  /** A page says so at each of its starts; what it was asked before, it has forgotten. */
  serve(page: AgentPage): void {
    this.drop(page, 'Pelliwick reloaded before it answered. Try again.')
    this.serving = page
    // Each waiter deletes itself from the set during this loop, which iterating over a `Set`
    // allows.
    for (const waiter of this.waiters) waiter(page)
  }

  stop(page: AgentPage): void {
    // Compared by id, so that a page that stops after another took over leaves the newer one
    // serving.
    if (this.serving?.id === page.id) this.serving = null
    this.drop(page, 'Pelliwick’s window closed before it answered. Open Pelliwick and try again.')
  }

  async run(tool: AgentTool, args: JsonObject): Promise<AgentToolAnswer> {
    const page = await this.ready()
    if (!page) return { ok: false, error: 'Pelliwick isn’t open. Open the Pelliwick app, then try again.' }
    return new Promise((complete) => {
      const request: AgentToolRequest = { requestId: randomUUID(), tool, arguments: args }
      const fail = (error: string) => this.settle(request.requestId, { ok: false, error })
      const timer = setTimeout(
        fail,
        this.answerMs,
        'Pelliwick took too long to answer. Try again, or narrow the search.'
      )
      // Stored before sending, since `settle` ignores an id that isn't in the map: a `send` that
      // throws could otherwise not end the lookup.
      this.pending.set(request.requestId, { pageId: page.id, complete, timer })
      try {
        page.send(IPC.agentsRequest, request)
      } catch {
        fail('Pelliwick’s window could not be reached. Try again.')
      }
    })
  }

  answer(page: AgentPage, requestId: string, answer: AgentToolAnswer): void {
    // For an unknown or already settled id the left side is undefined and equals no page id, so
    // late and repeated answers are dropped.
    if (this.pending.get(requestId)?.pageId === page.id) this.settle(requestId, answer)
  }

  private async ready(): Promise<AgentPage | null> {
    if (this.serving && !this.serving.isDestroyed()) return this.serving
    return new Promise((resolve) => {
      // Runs once, called either by `serve` with a page or by the timer with null; it clears the
      // timer and leaves the set, so the other can't call it again.
      const waiter = (page: AgentPage | null) => {
        clearTimeout(timer)
        this.waiters.delete(waiter)
        resolve(page)
      }
      const timer = setTimeout(waiter, this.windowMs, null)
      this.waiters.add(waiter)
    })
  }

  /**
   * Being in `pending` is what makes a lookup open. The first caller removes it; a later one finds
   * nothing and returns, so `complete` isn't called twice.
   */
  private settle(requestId: string, answer: AgentToolAnswer): void {
    const lookup = this.pending.get(requestId)
    if (!lookup) return
    clearTimeout(lookup.timer)
    this.pending.delete(requestId)
    lookup.complete(answer)
  }

  private drop({ id }: AgentPage, error: string): void {
    for (const [requestId, { pageId }] of this.pending) if (pageId === id) this.settle(requestId, { ok: false, error })
  }
}
