/*
 * Runs a question from the moment it is asked to its final answer, with the chat and the one
 * current run held in `useAssistant`. `ask` sends the chat and returns; the answer arrives through
 * `handleAssistantEvent` as deltas, a tool call, an end or an error. A tool call is run here, its
 * result is added to the chat, and `ask` sends the longer chat under a new request id, until an
 * answer comes without a call. Stopping and failing both end in `breakOff`. After each wait the
 * run's id is compared with the store's, so that a run that has ended changes nothing.
 */
import type { AssistantEvent, AssistantRequest } from '../../bridge/ai.ts'
import { MAX_ASSISTANT_MESSAGE_CHARS } from '../../shared/ai-limits.ts'
import type { ToolCall } from '../../shared/tool-call.ts'
import { isWithinLimits, UNREADABLE_CALL } from '../../shared/tool-call.ts'
import { aiSettingsTab, canUseAi, hasAiAccess } from '../insights/ai-access.ts'
import { handleAiQuotaError, openQuotaSubscriptionPrompt } from '../insights/ai-quota.ts'
import { userForAi } from '../insights/mail-for-ai.ts'
import { useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { errorMessage } from '../state/error-message.ts'
import { translationLanguage } from '../state/languages.ts'
import { newId } from '../state/new-id.ts'
import { useUi } from '../state/ui.ts'
import type { AssistantChat } from '../store/assistant-chat.ts'
import { type AssistantRun, useAssistant } from './assistant-store.ts'
import {
  addTurn,
  addUserTurn,
  attachmentsOf,
  lookupsSinceUser,
  withoutBrokenAnswer,
  withoutUnansweredCall
} from './chat.ts'
import { runAssistantTool } from './lookups.ts'
import { toRequestTurns } from './request-turns.ts'

/** For one question, its retries included. */
const MAX_TOOL_CALLS = 4

/** Asks a question with the pending mails. Answers whether it went out. */
export function askQuestion(input: string): boolean {
  const text = input.trim()
  const { chat, pending, run, commit } = useAssistant.getState()
  // One run at a time: a second question during a run is turned down, and the caller learns it
  // from the false.
  if (text === '' || run) return false
  if (text.length > MAX_ASSISTANT_MESSAGE_CHARS) {
    const message = `Messages can be up to ${MAX_ASSISTANT_MESSAGE_CHARS.toLocaleString()} characters.`
    useUi.getState().pushToast({ message, tone: 'error' })
    return false
  }
  // Checked before anything changes, so a refused question leaves the pending mails and the chat
  // as they were.
  if (!canUseAi(useApp.getState().ai)) {
    offerAi()
    return false
  }
  useAssistant.setState({ pending: [] })
  // The pending mails now belong to the question's turn. This has to come before `ask`, which
  // reads the chat from the store.
  commit(addUserTurn(chat, { ...newTurn(), text }, pending))
  ask()
  return true
}

/** Leads someone who can't ask to what would change that. */
export function offerAi(): void {
  const { ai } = useApp.getState()
  if (hasAiAccess(ai)) openQuotaSubscriptionPrompt('assistant')
  else useUi.getState().openSettings(aiSettingsTab(ai))
}

/**
 * Sends the chat as it stands, without a new user turn.
 */
export function retryAssistant(): void {
  const { chat, run } = useAssistant.getState()
  if (!run && chat.turns.length > 0) ask()
}

export function stopAssistant(): void {
  const { run } = useAssistant.getState()
  if (!run) return
  getBridge()
    .ai.cancelAssistant(run.requestId)
    .catch((error: unknown) => console.error('[pelliwick] could not cancel the assistant', error))
  // Doesn't wait for the cancellation. The run leaves the store at once, so events that still come
  // for it are dropped.
  breakOff(run)
}

/** Ends the run, and keeps what it has written. */
function breakOff({ streamed }: AssistantRun): void {
  const { chat, commit } = useAssistant.getState()
  useAssistant.setState({ run: null })
  // Stopped during a lookup, the chat ends in a call without a result, which must not stay.
  // `lookUp` has emptied `streamed` by then, so no stopped answer is added in its place.
  const settled = withoutUnansweredCall(chat)
  const text = streamed.trim()
  const ended = text === '' ? settled : addTurn(settled, { ...newTurn(), role: 'assistant', text, stopped: true })
  if (ended !== chat) commit(ended)
}

export function handleAssistantEvent(event: AssistantEvent): void {
  const { chat: shown, run, commit } = useAssistant.getState()
  // Drops what belongs to a run that was stopped or replaced; with no run at all, the id is
  // undefined and matches nothing.
  if (run?.requestId !== event.requestId) return
  if (event.type === 'error') {
    // Must come before the broken answer is removed: a retry that fails without a word leaves the
    // earlier half answer standing.
    fail(event.message)
    return
  }
  // The answer to a second try takes the place of the one that broke off, and not before it comes.
  const chat = withoutBrokenAnswer(shown)
  useAssistant.setState({ chat })
  switch (event.type) {
    case 'delta':
      // The text grows in the run, not in the chat, so nothing is stored for each delta.
      useAssistant.setState({ run: { ...run, phase: 'writing', streamed: run.streamed + event.text } })
      return
    case 'tool-call':
      // A call beyond the limits is replaced, and the replacement goes through the same lookup.
      void lookUp(run, event.text, isWithinLimits(event.call) ? event.call : UNREADABLE_CALL)
      return
    case 'done':
      useAssistant.setState({ run: null })
      // The text of the event counts, not the deltas put together.
      commit(addTurn(chat, { ...newTurn(), role: 'assistant', text: event.text }))
  }
}

function ask(): void {
  const run: AssistantRun = { requestId: newId('ask'), phase: 'thinking', streamed: '' }
  // First: a refusal may come as an event before the request has been answered.
  useAssistant.setState({ run, error: null })
  getBridge()
    .ai.startAssistant(buildRequest(useAssistant.getState().chat, run.requestId))
    .catch((error: unknown) => {
      if (isCurrent(run)) fail(errorMessage(error, 'Pelliwick AI is unavailable right now.'))
    })
}

/**
 * Leaves out a broken answer here while the chat shown still has it. Tools are allowed while fewer
 * than four lookups follow the question: after the fourth, the request goes out with `allowTools`
 * false.
 */
function buildRequest(chat: AssistantChat, requestId: string): AssistantRequest {
  return {
    requestId,
    turns: toRequestTurns(withoutBrokenAnswer(chat)),
    language: translationLanguage(useApp.getState().prefs.summaryLanguage),
    now: Date.now(),
    ...userForAi(attachmentsOf(chat).at(-1)?.accountId),
    allowTools: lookupsSinceUser(chat).length < MAX_TOOL_CALLS
  }
}

async function lookUp(run: AssistantRun, text: string, toolCall: ToolCall): Promise<void> {
  const calling = addTurn(useAssistant.getState().chat, { ...newTurn(), role: 'assistant', text, toolCall })
  const phase = toolCall.name === 'read_mail' ? 'reading' : 'searching'
  // Shown but not committed, since the call has no result yet. The text so far has moved into the
  // turn, so `streamed` starts again from empty.
  useAssistant.setState({ chat: calling, run: { ...run, phase, streamed: '' } })
  const outcome = await runAssistantTool(calling, toolCall)
  if (!isCurrent(run)) return
  // Read again after the wait, because `calling` may be out of date by now.
  const { chat, commit } = useAssistant.getState()
  // A mail that the chat knew before may have got another id meanwhile.
  const mails = outcome.chat === calling ? chat.mails : { ...outcome.chat.mails, ...chat.mails }
  commit(addTurn({ ...chat, mails }, { ...newTurn(), role: 'tool', ...outcome.turn }))
  ask()
}

function fail(message: string): void {
  const { run } = useAssistant.getState()
  // Before the error is set, so that what was written is kept in the chat and the notice appears
  // with no run in the way.
  if (run) breakOff(run)
  useAssistant.setState({ error: message })
  handleAiQuotaError(message, 'assistant')
}

function isCurrent({ requestId }: AssistantRun): boolean {
  return useAssistant.getState().run?.requestId === requestId
}

function newTurn(): { readonly id: string; readonly at: number } {
  return { id: newId('turn'), at: Date.now() }
}
