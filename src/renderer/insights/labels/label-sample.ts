import type { DiscoverLabelsRequest } from '../../../bridge/ai.ts'
import { MAX_LABEL_SAMPLE_MAILS } from '../../../shared/ai-limits.ts'
import { db } from '../../store/database.ts'
import { getFullMessage, newestInInbox } from '../../store/messages.ts'
import { sampleForAi } from '../mail-for-ai.ts'

/** How far back in each inbox the sample reaches. */
const NEWEST_MAILS = 1000

/** Mail that stands for these inboxes. Each mail is a read of its own, so the window draws in between. */
export async function sampleMail(accountIds: readonly string[]): Promise<DiscoverLabelsRequest['mails']> {
  const inboxes = await Promise.all(accountIds.map((id) => newestInInbox(db, id, NEWEST_MAILS).primaryKeys()))
  const mails = []
  for (const id of pickSample(inboxes)) {
    const message = await getFullMessage(db, id)
    if (message) mails.push(sampleForAi(message))
  }
  return mails
}

/** The inboxes get the places in turn, and each spreads its own evenly from its first mail to its last. */
export function pickSample<Mail>(inboxes: readonly (readonly Mail[])[]): readonly Mail[] {
  const turns = inboxes
    .flatMap((mails, inbox) => mails.slice(0, MAX_LABEL_SAMPLE_MAILS).map((_, round) => ({ inbox, round })))
    .sort((a, b) => a.round - b.round)
    .slice(0, MAX_LABEL_SAMPLE_MAILS)
  return inboxes.flatMap((mails, inbox) => {
    const places = turns.filter((turn) => turn.inbox === inbox)
    return places.flatMap(({ round }) => {
      const position = Math.floor((round * (mails.length - 1)) / Math.max(1, places.length - 1))
      return mails.slice(position, position + 1)
    })
  })
}
