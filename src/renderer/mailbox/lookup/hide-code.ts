import { changeTexts } from '../../../shared/result-texts.ts'
import { findCodes, hideCodes } from '../../../shared/secrets/hide-codes.ts'
import { extractVerificationCode, readableTexts } from '../../../shared/secrets/verification-code.ts'
import { db } from '../../store/database.ts'
import { joinBody, type MessageRow, type StoredMessage } from '../../store/message-row.ts'

/**
 * What is told of a mail, without the sign-in code that the reader would show for it. The main process hides the
 * other secrets, but sees only what is told, and "Enter this code" means nothing to it.
 */
export function withoutCode<Told>(told: Told, mail: StoredMessage): Told {
  let codes: readonly string[] | undefined
  return changeTexts(told, (text) => {
    if (!/\d/.test(text)) return text
    codes ??= codesOf(mail)
    return hideCodes(text, codes)
  })
}

/** The same for a mail of a list. Only its body may say that the number in the preview is a code. */
export async function withoutStoredCode<Told>(told: Told, row: MessageRow): Promise<Told> {
  return withoutCode(told, joinBody(row, await db.bodies.get(row.id)))
}

/** A search asks for those of thousands of mails: comparing text and HTML would take longer than reading both. */
function codesOf(mail: StoredMessage): readonly string[] {
  const { subject, hasListUnsubscribe } = mail
  const input = { ...mail, hasCalendarInvite: mail.calendar !== undefined }
  const shown = extractVerificationCode(input)
  const likely = [...readableTexts(input)].flatMap((text) => findCodes({ subject, hasListUnsubscribe, text }))
  return [...(shown === null ? [] : [shown]), ...likely]
}
