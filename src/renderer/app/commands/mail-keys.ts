import { useCompose } from '../../composer/compose-store.ts'
import { openComposer } from '../../composer/open-composer.ts'
import { respondTo } from '../../composer/respond-to.ts'
import { markUnread } from '../../reader/auto-mark-read.ts'
import { useUi } from '../../state/ui.ts'
import { db } from '../../store/database.ts'
import type { MessageRow } from '../../store/message-row.ts'
import {
  checkedMessages,
  moveManyOutOfList,
  moveOutOfList,
  setConversationsSeen,
  toggleConversationStar,
  toggleConversationsStarred
} from '../../sync/conversation-actions.ts'
import { isTyping } from './on-screen.ts'

/** What a key does, for the open mail and, where it acts on many, for the checked rows. */
interface KeyAction {
  readonly run?: () => unknown
  readonly onMail?: (mail: MessageRow) => Promise<unknown>
  readonly onChecked?: (rows: readonly MessageRow[]) => Promise<unknown>
  /** Opens a draft, so it needs that there is none. */
  readonly writes?: true
}

const next: KeyAction = { run: () => useUi.getState().selectAdjacent(1) }
const previous: KeyAction = { run: () => useUi.getState().selectAdjacent(-1) }

const MAIL_KEYS: Readonly<Record<string, KeyAction>> = {
  j: next,
  ArrowDown: next,
  k: previous,
  ArrowUp: previous,
  c: { writes: true, run: () => openComposer('new') },
  '/': { run: focusSearch },
  '?': { run: () => useUi.getState().openSettings('shortcuts') },
  r: { writes: true, onMail: (mail) => respondTo(mail, 'reply') },
  R: { writes: true, onMail: (mail) => respondTo(mail, 'reply', { all: true }) },
  f: { writes: true, onMail: (mail) => respondTo(mail, 'forward') },
  s: { onMail: toggleConversationStar, onChecked: toggleConversationsStarred },
  u: { onMail: markUnread, onChecked: (rows) => setConversationsSeen(rows, false) },
  e: { onMail: (mail) => moveOutOfList(mail, 'archive'), onChecked: (rows) => moveManyOutOfList(rows, 'archive') },
  '#': { onMail: (mail) => moveOutOfList(mail, 'trash'), onChecked: (rows) => moveManyOutOfList(rows, 'trash') }
}

/** Whether the key has a meaning now. Keys that change mail leave a draft in progress alone. */
export function takesMailKey(key: string): boolean {
  const action = MAIL_KEYS[key]
  if (!action) return false
  return !action.onChecked || !(useCompose.getState().draft || isTyping())
}

/** On the checked rows where the key can do that and there are any, else on the open mail. */
export async function runMailKey(key: string): Promise<void> {
  const action = MAIL_KEYS[key]
  if (!action || (action.writes && useCompose.getState().draft)) return
  const { checked, selectedMailId } = useUi.getState()
  if (action.onChecked && checked.ids.size > 0) {
    await action.onChecked(await checkedMessages())
    return
  }
  await action.run?.()
  if (!action.onMail || selectedMailId === null) return
  const mail = await db.messages.get(selectedMailId)
  if (mail) await action.onMail(mail)
}

/** Whichever pane has a search field takes it. */
export function focusSearch(): void {
  window.dispatchEvent(new Event('pelliwick:focus-search'))
}
