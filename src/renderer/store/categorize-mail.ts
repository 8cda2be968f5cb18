import {
  type CategorizeInput,
  categorize,
  gmailCategory,
  isVerificationMail,
  type MailCategory,
  ruleCategory
} from '../../shared/categorize.ts'
import type { MailMessage } from '../../shared/mail-message.ts'

/** What a stored row tells the categorizer. */
type CategorizedRow = Pick<
  MailMessage,
  'from' | 'subject' | 'to' | 'cc' | 'hasListUnsubscribe' | 'calendar' | 'text' | 'snippet' | 'bulk' | 'gmailLabelIds'
>

/**
 * Lets an earlier verdict (that of an AI summary, or the category a cached mail has) stand in for the guess.
 * Only "verification" outweighs the rules as well.
 */
export function categorizeWithAi(input: CategorizeInput, ai: MailCategory): MailCategory {
  if (ai === 'verification' || isVerificationMail(input)) return 'verification'
  return gmailCategory(input.gmailLabelIds) ?? ruleCategory(input) ?? ai
}

export function categorizeMail(row: CategorizedRow, ai?: MailCategory): MailCategory {
  const input: CategorizeInput = {
    from: row.from,
    subject: row.subject,
    to: row.to,
    cc: row.cc,
    text: row.text || row.snippet,
    hasListUnsubscribe: row.hasListUnsubscribe,
    hasCalendarInvite: row.calendar !== undefined,
    ...(row.bulk && { bulk: row.bulk }),
    ...(row.gmailLabelIds && { gmailLabelIds: row.gmailLabelIds })
  }
  return ai === undefined ? categorize(input) : categorizeWithAi(input, ai)
}
