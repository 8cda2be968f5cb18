import type { MailAccount } from '../../../shared/mail-account.ts'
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

/** Files the copy of a sent message. */
export async function appendToSent({ client, folders }: ImapSession, raw: Uint8Array): Promise<void> {
  const append = async () => {
    const path = await folders.findOrCreate(client, ['sent'], 'Sent')
    try {
      return (await client.append(path, raw, ['\\Seen'])) !== false
    } catch (error) {
      // Only a server that answered can have refused the copy; a lost connection may have delivered it.
      folders.forget()
      if (client.usable && !(await folders.has(client, path))) return false
      throw error
    }
  }
  // The folder may have been renamed since it was last listed: then it is looked up once more.
  if (!(await append()) && !(await append())) throw new Error('The Sent folder took no copy.')
}
