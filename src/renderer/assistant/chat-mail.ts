/*
 * Makes the copy of a mail that a chat keeps, with text, addresses, summary and links each held to
 * a limit. The summary and links come from the mail's insight, if there is one.
 */
import { MAX_ASSISTANT_MAIL_CHARS } from '../../shared/ai-limits.ts'
import type { MailAddress } from '../../shared/email-address.ts'
import type { Insight } from '../../shared/insight.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import { cutText } from '../../shared/text.ts'
import { collectMailLinks } from '../insights/digests/mail-links.ts'
import { hasSummaryLinks, stripLinkRefs, summaryLinks } from '../insights/digests/summary-links.ts'
import { capText, mailText } from '../mailbox/lookup/mail-text.ts'
import type { ChatMail } from '../store/assistant-chat.ts'

const MAX_LINE_CHARS = 1000
const MAX_ADDRESS_CHARS = 300
const MAX_RECIPIENTS = 50
const MAX_SUMMARY_LINES = 10
const MAX_LINKS = 2

/** A mail as it goes with a question. It is sent again with each later one, so no part of it is without bound. */
export function attachmentOf(mail: MailMessage, insight: Insight | undefined): ChatMail {
  // Blank lines go before the count: of twelve lines with three blank ones, nine remain, where
  // counting first could leave only seven.
  const summary = (insight?.summary ?? [])
    .map((line) => cutText(stripLinkRefs(line), MAX_LINE_CHARS))
    .filter((line) => line.trim() !== '')
    .slice(0, MAX_SUMMARY_LINES)
  // Stays an empty list without an insight, unlike the summary, so readers can ask for its length
  // unchecked.
  const links = insight && hasSummaryLinks(insight) ? summaryLinks(insight, collectMailLinks(mail)) : []
  return {
    mailId: mail.id,
    accountId: mail.accountId,
    subject: cutText(mail.subject, MAX_LINE_CHARS),
    from: bounded(mail.from),
    to: mail.to.slice(0, MAX_RECIPIENTS).map(bounded),
    date: mail.date,
    text: capText(mailText(mail), MAX_ASSISTANT_MAIL_CHARS),
    ...(summary.length > 0 && { summary }),
    links: links.slice(0, MAX_LINKS)
  }
}

/**
 * A missing or empty name is left out altogether, not stored as undefined.
 */
function bounded({ name, email }: MailAddress): MailAddress {
  return { ...(name && { name: cutText(name, MAX_ADDRESS_CHARS) }), email: cutText(email, MAX_ADDRESS_CHARS) }
}
