import { textToHtml } from '../kit/html-text.ts'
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

/** Opens a new draft that a link has filled in. */
export async function openMailto({ to, cc, bcc, subject, body }: MailtoFields): Promise<void> {
  if (!(await openComposer('new'))) return
  const { update, replaceBody } = useCompose.getState()
  update({ to, cc, bcc, subject, showCc: cc !== '', showBcc: bcc !== '' })
  if (body.trim() !== '') replaceBody(textToHtml(body), body)
}
