/*
 * Carries out AI requests about selected text and keeps the latest one in a store, from running to
 * done or failed. `start` checks access and lengths, stores a running edit, sends the text through
 * the bridge with secrets replaced, and then settles that edit. `retry` starts again from what the
 * store holds, and `discard` empties it. Components read the store, while the functions of
 * `selectionEdits` write to it.
 */
import { create, type StoreApi } from 'zustand'
import type { TargetLanguage, TextAnswer } from '../../bridge/ai.ts'
import {
  MAX_EXPLAIN_CHARS,
  MAX_TEXT_EDIT_CHARS,
  MAX_TEXT_EDIT_INSTRUCTION_CHARS,
  MAX_TRANSLATE_CHUNK_CHARS
} from '../../shared/ai-limits.ts'
import { aiSettingsTab, hasAiAccess } from '../insights/ai-access.ts'
import { handleAiQuotaError } from '../insights/ai-quota.ts'
import { askWithout, secretsAround } from '../insights/keep-secrets.ts'
import { useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { errorMessage } from '../state/error-message.ts'
import { useUi } from '../state/ui.ts'

/**
 * `action` tells which further field there is: an instruction for `custom`, a language for
 * `translate` and `explain`.
 */
export type SelectionRequest =
  | { readonly action: 'polish' | 'grammar' | 'shorter' }
  | { readonly action: 'custom'; readonly instruction: string }
  | { readonly action: 'translate' | 'explain'; readonly language: TargetLanguage }

export interface SelectionSource {
  readonly text: string
  /** The text around it, which helps to explain it. */
  readonly context?: string
}

type Outcome =
  | { readonly status: 'running' }
  | { readonly status: 'done'; readonly result: string }
  | { readonly status: 'failed'; readonly error: string }

/** What the AI was asked to do with selected text, and how that stands. */
export type SelectionEdit<Source extends SelectionSource = SelectionSource> = Outcome & {
  /**
   * Kept as the caller gave it, untrimmed and with any fields of its own type, so that a retry can
   * start from it.
   */
  readonly source: Source
  readonly request: SelectionRequest
  /**
   * Tells apart two requests that are alike in text and action.
   */
  readonly run: number
}

interface SelectionState<Source extends SelectionSource> {
  readonly edit: SelectionEdit<Source> | null
}

/** Requests can't be taken back: an answer counts only while the store still holds the edit of its run. */
export interface SelectionEdits<Source extends SelectionSource> {
  start(source: Source, request: SelectionRequest): Promise<void>
  retry(): Promise<void>
  discard(): void
}

/**
 * Counted on the trimmed text. As a record over all actions, it makes the type checker ask for a
 * limit when an action is added.
 */
const MAX_CHARS: Readonly<Record<SelectionRequest['action'], number>> = {
  polish: MAX_TEXT_EDIT_CHARS,
  grammar: MAX_TEXT_EDIT_CHARS,
  shorter: MAX_TEXT_EDIT_CHARS,
  custom: MAX_TEXT_EDIT_CHARS,
  translate: MAX_TRANSLATE_CHUNK_CHARS,
  explain: MAX_EXPLAIN_CHARS
}

/** For text selected anywhere but in the draft's body, which has a pair of its own. */
export const useReaderSelection = createSelectionStore<SelectionSource>()
export const readerSelection = selectionEdits(useReaderSelection)

/**
 * Takes no part in the requests. Whoever creates a store passes it to `selectionEdits` to get the
 * functions that fill it.
 */
export function createSelectionStore<Source extends SelectionSource>() {
  return create<SelectionState<Source>>()(() => ({ edit: null }))
}

export function selectionEdits<Source extends SelectionSource>(
  store: StoreApi<SelectionState<Source>>
): SelectionEdits<Source> {
  // Belongs to this one set of functions. Two sets on the same store would both give out run 1 and
  // could settle each other's edits.
  let runs = 0

  async function start(source: Source, asked: SelectionRequest): Promise<void> {
    const text = source.text.trim()
    // Trimmed before the checks, so an instruction of mere spaces counts as empty, and a retry
    // repeats the trimmed one.
    const request = asked.action === 'custom' ? { ...asked, instruction: asked.instruction.trim() } : asked
    if (!mayAsk(request, text)) return
    const edit = { source, request, run: ++runs }
    const settle = (outcome: Outcome) => {
      // If run 2 starts while run 1 is waiting, the answer to run 1 finds 2 in the store and is
      // dropped. After a discard there is no edit, and nothing matches either.
      if (store.getState().edit?.run === edit.run) store.setState({ edit: { ...edit, ...outcome } })
    }
    // Replaces whatever edit was there, which makes the answer to an earlier run void from here
    // on.
    store.setState({ edit: { ...edit, status: 'running' } })
    try {
      const { context } = source
      // The context can show that the selected words are secret when they don't tell by
      // themselves: `483920` is just a number until “Your login code is” stands before it.
      const known = context === undefined ? [] : secretsAround(text, context)
      const result = await askWithout(known, text, (safe) => ask(request, safe, context))
      settle({ status: 'done', result })
    } catch (error) {
      console.error('[pelliwick] selection AI failed', error)
      // Errors end here instead of rejecting, so callers may ignore the promise. The quota handler
      // below runs even if the edit has been discarded meanwhile.
      settle({ status: 'failed', error: errorMessage(error, 'The AI request failed.') })
      handleAiQuotaError(error, quotaFeature(request))
    }
  }

  return {
    start,
    // Goes through all checks of `start` again and gets a new run. If it is refused, the former
    // edit stays as it is; without an edit, nothing happens.
    async retry() {
      const { edit } = store.getState()
      if (edit) await start(edit.source, edit.request)
    },
    discard: () => store.setState({ edit: null })
  }
}

/** What the offer of a plan calls the request. */
export function quotaFeature({ action }: SelectionRequest): string {
  // The four actions that rewrite text share one name.
  return action === 'translate' || action === 'explain' ? action : 'edit'
}

/** Where the user can do something about a no, they are shown what. */
function mayAsk(request: SelectionRequest, text: string): boolean {
  const { ai } = useApp.getState()
  // Comes first, so without access even an empty selection leads to the settings.
  if (!hasAiAccess(ai)) {
    useUi.getState().openSettings(aiSettingsTab(ai))
    return false
  }
  // Refused without a message, unlike text that is too long.
  if (text === '' || (request.action === 'custom' && request.instruction === '')) return false
  const message = excess(request, text)
  if (message !== undefined) useUi.getState().pushToast({ message })
  return message === undefined
}

function excess(request: SelectionRequest, text: string): string | undefined {
  // The instruction has a limit of its own and is checked before the text, so only one message
  // appears when both are too long.
  if (request.action === 'custom' && request.instruction.length > MAX_TEXT_EDIT_INSTRUCTION_CHARS) {
    return `Limit your instructions to ${MAX_TEXT_EDIT_INSTRUCTION_CHARS.toLocaleString('en-US')} characters.`
  }
  const max = MAX_CHARS[request.action]
  // The limit itself is still allowed: with a limit of 3,000, text of 3,000 characters passes and
  // 3,001 are refused.
  return text.length > max ? `Select up to ${max.toLocaleString('en-US')} characters to use AI on them.` : undefined
}

function ask(request: SelectionRequest, text: string, context: string | undefined): Promise<TextAnswer> {
  const { ai } = getBridge()
  switch (request.action) {
    case 'translate':
      return ai.translate({ text, language: request.language })
    case 'explain':
      // The key is left out when there is no context, rather than sent as undefined.
      return ai.explain({ text, language: request.language, ...(context !== undefined && { context }) })
    default:
      // Only the rewriting actions get here. The spread passes on `action` and, for `custom`, the
      // instruction.
      return ai.editText({ ...request, text })
  }
}
