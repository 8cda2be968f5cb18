import type { MoveRequest } from '../../../bridge/mail.ts'
import { ALL_MAIL, DRAFTS_STAY_MESSAGE, gmailLabelOf, labelChangeOfMove } from '../../../shared/gmail-labels.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { labelsSchema } from './api-schemas.ts'
import { changeLabels } from './change-labels.ts'
import type { GmailSession } from './gmail-session.ts'

/** Moves messages by changing their labels. None is read for it: the page knows the drafts and keeps them back. */
export async function moveMessages(session: GmailSession, request: MoveRequest): Promise<void> {
  const { folder, gmailMessageIds = [] } = request
  if (folder === 'DRAFT') throw new UserFacingError(DRAFTS_STAY_MESSAGE)
  const target = gmailLabelOf(request.target)
  if (target === 'SENT' || target === 'DRAFT') {
    throw new UserFacingError('Gmail manages Sent and Drafts automatically. Choose another folder.')
  }
  const { labels } = await session.get(labelsSchema, '/labels')
  const exists = (label: string) => labels.some(({ id }) => id === label)
  if (target !== ALL_MAIL && !exists(target)) throw new UserFacingError('That folder no longer exists on this account.')
  const { addLabelIds, removeLabelIds } = labelChangeOfMove(folder, target)
  // Gmail refuses the whole change for a label that has been deleted.
  await changeLabels(session, gmailMessageIds, { addLabelIds, removeLabelIds: removeLabelIds.filter(exists) })
}
