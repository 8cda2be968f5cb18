import type { GmailLabelChange } from '../../../bridge/mail.ts'
import { SET_ASIDE } from '../../../shared/gmail-labels.ts'
import type { HistoryRecord } from './api-schemas.ts'
import type { HistoryCursor } from './cursors.ts'

type Downloads = Pick<HistoryCursor, 'arrivedIds' | 'refiledIds'>

export interface HistoryChanges extends Downloads {
  readonly labelChanges: readonly GmailLabelChange[]
  readonly deletedIds: readonly string[]
}

/** By label: whether it came or went the last time that it changed. */
type LastChanges = Map<string, boolean>

/**
 * What a mailbox's history comes to for one folder, together with the downloads that were `left` from before. The
 * history must reach to the present: only then is the last word on each label true, whatever the page has heard since.
 */
export function historyChanges(history: readonly HistoryRecord[], folder: string, left: Downloads): HistoryChanges {
  const deleted = new Set(history.flatMap(({ messagesDeleted }) => messagesDeleted.map(({ message }) => message.id)))
  const added = history.flatMap(({ messagesAdded }) => messagesAdded.map(({ message }) => message.id))
  const changes = new Map<string, LastChanges>()
  /** Their records don't name the labels, so they have to be looked up. */
  const unclear = new Set<string>()
  for (const { labelsAdded, labelsRemoved } of history) {
    for (const [events, came] of [
      [labelsAdded, true],
      [labelsRemoved, false]
    ] as const) {
      for (const {
        message: { id },
        labelIds
      } of events) {
        const last: LastChanges = changes.get(id) ?? new Map()
        changes.set(id, last)
        if (!labelIds) unclear.add(id)
        for (const label of labelIds ?? []) last.set(label, came)
      }
    }
  }

  const mayBeHere = (id: string) => !deleted.has(id) && (unclear.has(id) || !hasLeft(folder, changes.get(id)))
  const entered = [...changes].filter(([id, last]) => unclear.has(id) || mayHaveEntered(folder, last)).map(([id]) => id)
  const arrived = new Set([...added.toReversed(), ...left.arrivedIds])
  const refiled = new Set([...entered.toReversed(), ...left.refiledIds]).difference(arrived)
  return {
    arrivedIds: [...arrived].filter(mayBeHere),
    refiledIds: [...refiled].filter(mayBeHere),
    labelChanges: [...changes].filter(([id]) => !deleted.has(id)).map(([id, last]) => labelChange(id, last)),
    deletedIds: [...deleted]
  }
}

/** What leaves Trash or Spam comes back to all its other folders. */
function mayHaveEntered(folder: string, last: LastChanges): boolean {
  return (
    last.get(folder) === true || (!SET_ASIDE.includes(folder) && SET_ASIDE.some((label) => last.get(label) === false))
  )
}

function hasLeft(folder: string, last: LastChanges = new Map()): boolean {
  return last.get(folder) === false || (!SET_ASIDE.includes(folder) && SET_ASIDE.some((label) => last.get(label)))
}

function labelChange(gmailMessageId: string, last: LastChanges): GmailLabelChange {
  const labels = [...last.keys()]
  return {
    gmailMessageId,
    addLabelIds: labels.filter((label) => last.get(label)),
    removeLabelIds: labels.filter((label) => !last.get(label))
  }
}
