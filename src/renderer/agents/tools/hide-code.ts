import { changeTexts, WORD_CHARACTER } from '../../../shared/result-texts.ts'
import { extractVerificationCode } from '../../reader/verification-code.ts'
import { db } from '../../store/database.ts'
import { joinBody, type MessageRow, type StoredMessage } from '../../store/message-row.ts'

/**
 * What is told of a mail, without the sign-in code that the reader would show for it. The main process hides the
 * other secrets, but sees only what is told, and "Enter this code" means nothing to it.
 */
export function withoutCode<Told>(told: Told, mail: StoredMessage): Told {
  const code = extractVerificationCode({ ...mail, hasCalendarInvite: mail.calendar !== undefined })
  if (code === null) return told
  // The finder gives "482913" for "482 913", too, and a summary may write it a third way.
  const spelled = [...code.replaceAll('-', '')].map(RegExp.escape).join('[\\s-]{0,8}')
  const pattern = new RegExp(`(?<!${WORD_CHARACTER})${spelled}(?!${WORD_CHARACTER})`, 'giu')
  return changeTexts(told, (text) => text.replace(pattern, '[redacted code]'))
}

/** The same for a mail of a list. Only its body may say that the number in the preview is a code. */
export async function withoutStoredCode<Told>(told: Told, row: MessageRow): Promise<Told> {
  return withoutCode(told, joinBody(row, await db.bodies.get(row.id)))
}
