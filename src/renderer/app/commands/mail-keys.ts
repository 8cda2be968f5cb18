import { isSending, useCompose } from '../../composer/compose-store.ts'
import { openComposer } from '../../composer/open-composer.ts'
import { isTyping } from '../../kit/is-typing.ts'
import { actionOfKey } from '../../mail-actions/keys.ts'
import type { MailAction } from '../../mail-actions/mail-action.ts'
import { unseenAnswers } from '../../reader/auto-mark-read.ts'
import { MAIL_ROW } from '../../state/mail-row.ts'
import { useUi } from '../../state/ui.ts'
import { db } from '../../store/database.ts'
import { listedRow } from '../../store/live-rows.ts'
import { checkedMessages } from '../../sync/conversation-actions.ts'
import { isAskingAssistant } from './on-screen.ts'
import { openForTyping } from './typed-ahead.ts'

const next = () => step(1)
const previous = () => step(-1)

/** The single keys that concern no mail in particular. Those that do stand with their action. */
const WINDOW_KEYS: Readonly<Record<string, () => unknown>> = {
  j: next,
  ArrowDown: next,
  k: previous,
  ArrowUp: previous,
  c: writeMessage,
  '/': focusSearch,
  '?': () => useUi.getState().openSettings('shortcuts')
}

/** Whether the key has a meaning now. */
export function takesMailKey(key: string): boolean {
  const action = actionOfKey(key)
  return action ? mayAct(action) : key in WINDOW_KEYS
}

export async function runMailKey(key: string): Promise<void> {
  const action = actionOfKey(key)
  await (action ? act(action) : WINDOW_KEYS[key]?.())
}

/** What changes mail leaves a draft or a question in progress alone. */
export function mayAct(action: MailAction): boolean {
  return !action.onChecked || !(hasDraft() || isTyping() || isAskingAssistant())
}

/** On the checked rows where the action can do that and there are any, else on the open mail. */
export async function act(action: MailAction): Promise<void> {
  const { checked, selectedMailId } = useUi.getState()
  if (action.onChecked && checked.ids.size > 0) {
    await action.onChecked(await checkedMessages())
  } else if (selectedMailId !== null && !(action.opensDraft && isWriting())) {
    const run = async () => {
      // From memory where a list has it: a key pressed soon after is meant for the mail that opens next.
      const mail = listedRow(selectedMailId) ?? (await db.messages.get(selectedMailId))
      if (mail) await action.onMail(mail, unseenAnswers())
    }
    await (action.opensDraft ? openForTyping(run) : run())
  }
}

/** Opens a neighbour and lets go of any button, so that the keyboard goes along and a screen reader tells the row. */
function step(direction: 1 | -1): void {
  const { selectedMailId, selectAdjacent } = useUi.getState()
  selectAdjacent(direction)
  const { activeElement } = document
  const hasMoved = useUi.getState().selectedMailId !== selectedMailId
  if (hasMoved && activeElement instanceof HTMLElement && !activeElement.matches(MAIL_ROW)) activeElement.blur()
}

export async function writeMessage(): Promise<void> {
  if (!isWriting()) await openForTyping(() => openComposer('new'))
}

/** Whichever pane has a search field takes it. */
export function focusSearch(): void {
  window.dispatchEvent(new Event('pelliwick:focus-search'))
}

/** A draft on its way makes room for the next. */
function isWriting(): boolean {
  return hasDraft() && !isSending(useCompose.getState())
}

function hasDraft(): boolean {
  return useCompose.getState().draft !== null
}
