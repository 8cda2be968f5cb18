import { textToHtml } from '../kit/html-text.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { useCompose } from './compose-store.ts'
import { openComposer } from './open-composer.ts'

/** What a mailto link asks for; absent parts are empty. */
export interface MailtoFields {
  readonly to: string
  readonly cc: string
  readonly bcc: string
  readonly subject: string
  readonly body: string
}

/** Opens a new draft that a link of the open mail has filled in. A newsletter knows only the address that it goes to. */
export async function openMailto({ to, cc, bcc, subject, body }: MailtoFields): Promise<void> {
  const { selectedMailId } = useUi.getState()
  const mail = selectedMailId === null ? undefined : await db.messages.get(selectedMailId)
  if (!(await openComposer('new', mail))) return
  const { update, replaceBody } = useCompose.getState()
  update({ to, cc, bcc, subject, showCc: cc !== '', showBcc: bcc !== '' })
  if (body.trim() !== '') replaceBody(textToHtml(body), body)
}
