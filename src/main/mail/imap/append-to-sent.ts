import type { MailAccount } from '../../../shared/mail-account.ts'
import { asBuffer } from '../message/as-buffer.ts'
import { findInFolder } from './find-message.ts'
import { lastRefusal } from './imap-client.ts'
import { assertConnected } from './imap-errors.ts'
import type { ImapSession } from './imap-session.ts'

const GOOGLE_DOMAINS = ['gmail.com', 'googlemail.com']
const MICROSOFT_DOMAINS = ['office365.com', 'outlook.com']

/** Some providers file what goes out through them; a second copy would show every message twice. */
export function serverSavesSentMail({ provider, imap, smtp }: MailAccount): boolean {
  return (
    provider === 'gmail' ||
    provider === 'outlook' ||
    isWithin(imap.host, GOOGLE_DOMAINS) ||
    isWithin(smtp.host, MICROSOFT_DOMAINS)
  )
}

function isWithin(host: string, domains: readonly string[]): boolean {
  const name = host.toLowerCase()
  return domains.some((domain) => name === domain || name.endsWith(`.${domain}`))
}

/**
 * Files the copy of a sent message, unless it is there: an earlier try may have arrived before its line broke.
 * Answers why the server refuses it, in its words, or nothing.
 */
export async function appendToSent(session: ImapSession, raw: Uint8Array): Promise<string | undefined> {
  const { client, folders } = session
  const messageId = ownMessageId(raw)
  let path: string | undefined
  let refusal = ''
  const file = async () => {
    try {
      path = await folders.findOrCreate(client, ['sent'], 'Sent')
      if (messageId && (await findInFolder(session, path, messageId))) return true
      if (await client.append(path, raw, ['\\Seen'])) return true
    } catch (error) {
      refusal = lastRefusal(client) ?? ''
      console.warn('[imap] the Sent folder took no copy:', error instanceof Error ? error.message : 'unknown error')
    }
    // Only a server that answered can have refused the copy.
    assertConnected(client)
    folders.forget()
    return false
  }
  if (await file()) return undefined
  // The folder may have been renamed since it was last listed: then it is looked up once more.
  const filed = path !== undefined && !(await folders.has(client, path)) && (await file())
  return filed ? undefined : refusal
}

/** Of a message that was composed here, whose head is well-formed. */
function ownMessageId(raw: Uint8Array): string | undefined {
  const message = asBuffer(raw)
  return /^Message-ID:\s*(<\S+>)/im.exec(message.toString('utf8', 0, message.indexOf('\r\n\r\n')))?.[1]
}
