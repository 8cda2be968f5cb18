import type { MoveRequest } from '../../../bridge/mail.ts'
import { ALL_MAIL, gmailLabelOf } from '../../../shared/gmail-labels.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { labelsSchema } from './api-schemas.ts'
import { type GmailSession, messagePath } from './gmail-session.ts'
import { readMetadata } from './read-message.ts'

const DRAFT_MESSAGE = 'Gmail drafts cannot be moved to another folder.'

interface Move {
  readonly target: string
  /** The folder that the messages come from, when it is a label of the user's own. */
  readonly userLabel: string | undefined
}

/** Moves messages by changing their labels, one after another; a failure leaves the rest where they are. */
export async function moveMessages(session: GmailSession, request: MoveRequest): Promise<void> {
  const { folder, gmailMessageIds = [] } = request
  if (folder === 'DRAFT') throw new UserFacingError(DRAFT_MESSAGE)
  const target = gmailLabelOf(request.target)
  if (target === 'SENT' || target === 'DRAFT') {
    throw new UserFacingError('Gmail manages Sent and Drafts automatically. Choose another folder.')
  }
  const { labels } = await session.get(labelsSchema, '/labels')
  if (target !== ALL_MAIL && !labels.some(({ id }) => id === target)) {
    throw new UserFacingError('That folder no longer exists on this account.')
  }
  const userLabel = labels.find(({ id, type }) => type === 'user' && id === folder)?.id
  for (const id of new Set(gmailMessageIds)) await moveMessage(session, id, { target, userLabel })
}

async function moveMessage(session: GmailSession, id: string, move: Move): Promise<void> {
  const { labelIds } = await readMetadata(session, id)
  if (labelIds.includes('DRAFT')) throw new UserFacingError(DRAFT_MESSAGE)
  const path = messagePath(id)
  if (move.target === 'TRASH') {
    await session.post(`${path}/trash`)
    return
  }
  if (labelIds.includes('TRASH')) await session.post(`${path}/untrash`)
  const change = labelChange(labelIds, move)
  if (change.addLabelIds.length + change.removeLabelIds.length > 0)
    await session.post(`${path}/modify`, { body: change })
}

/** What a move means for a message's labels. The archive is only the absence of the inbox. */
function labelChange(labelIds: readonly string[], { target, userLabel }: Move) {
  const leavesSpam = target !== 'SPAM' && labelIds.includes('SPAM')
  const leavesInbox = target !== 'INBOX' && target !== 'STARRED'
  const leavesLabel = userLabel !== undefined && userLabel !== target && target !== ALL_MAIL
  return {
    addLabelIds: target === ALL_MAIL ? [] : [target],
    removeLabelIds: [
      ...(leavesSpam ? ['SPAM'] : []),
      ...(leavesInbox ? ['INBOX'] : []),
      ...(leavesLabel ? [userLabel] : [])
    ]
  }
}
