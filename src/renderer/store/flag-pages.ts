import { Dexie } from 'dexie'
import type { PelliwickDB } from './database.ts'

const PAGE_SIZE = 200

/** The next cached UIDs whose flags are to be read again. After the last one the walk starts over. */
export async function nextFlagPage(
  { messages }: PelliwickDB,
  accountId: string,
  folder: string,
  after = 0
): Promise<number[]> {
  const above = (uid: number) =>
    messages
      .where('[accountId+folder+uid]')
      .between([accountId, folder, uid], [accountId, folder, Dexie.maxKey], false)
      .limit(PAGE_SIZE)
      .primaryKeys()
  const page = await above(after)
  return (page.length === 0 && after !== 0 ? await above(0) : page).map((id) => Number(serverIdOf(id)))
}

/** The same for the messages of a Gmail API account. */
export async function nextGmailFlagPage(
  { messages }: PelliwickDB,
  accountId: string,
  folder: string,
  after = '',
  limit = PAGE_SIZE
): Promise<string[]> {
  const above = (gmailId: string) =>
    messages
      .where('[accountId+folder+gmailMessageId]')
      .between([accountId, folder, gmailId], [accountId, folder, Dexie.maxKey], false)
      .limit(limit)
      .primaryKeys()
  const page = await above(after)
  return (page.length === 0 && after !== '' ? await above('') : page).map(serverIdOf)
}

/** A mail's id ends with the message's own id on its server; so the row needn't be read. */
function serverIdOf(mailId: string): string {
  return mailId.slice(mailId.lastIndexOf(':') + 1)
}
