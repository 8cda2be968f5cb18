/*
 * Fills the page's IndexedDB with inbox rows older than those already synced. One mail of each
 * kind is made and parsed in this process, and the page then repeats these models under new
 * numbers, dates and threads. The inbox must have been synced before, because its account, its
 * uidValidity and its lowest uid decide what is written.
 */
import type { Page } from 'playwright-core'
import { toMailMessage } from '../src/main/mail/message/mail-message.ts'
import { parseSource } from '../src/main/mail/message/parse-source.ts'
import type { MailMessage } from '../src/shared/mail-message.ts'
import { MAIL_KINDS, makeMail } from './mail.ts'

/**
 * Only the fields read here; the others of a stored state are kept when it is written back.
 */
interface Checkpoint {
  readonly accountId: string
  readonly folder: string
  readonly uidValidity: number
}

/**
 * Writes the rows of all older mail of the inbox straight into the page's database, as if it had been fetched:
 * that takes a tenth of the time. They have no bodies. Mail number 0 is dated `firstDate`.
 */
export async function fillCache(page: Page, firstDate: number, msBetweenMails: number): Promise<void> {
  // Account, uidValidity, uid and the seen flag get their real values in `rowOf`.
  const context = { accountId: '', folder: 'INBOX', uid: 0, uidValidity: 0, flags: [], selfEmail: '' }
  const models: MailMessage[] = []
  for (let number = 0; number < MAIL_KINDS; number++) {
    const {
      html: _html,
      text: _text,
      ...row
    } = toMailMessage(await parseSource(Buffer.from(makeMail(number, 0))), context)
    models.push(row)
  }
  // Playwright sends the function to the page as text, so `writeRows` can use nothing of this
  // module but what it is given.
  await page.evaluate(writeRows, { models, firstDate, msBetweenMails })
}

/** Runs in the page. */
async function writeRows(given: { models: MailMessage[]; firstDate: number; msBetweenMails: number }): Promise<void> {
  const { models, firstDate, msBetweenMails } = given
  const answer = <Result>(request: IDBRequest<Result>) =>
    new Promise<Result>((resolve, reject) => {
      request.onsuccess = () => resolve(request.result)
      request.onerror = () => reject(request.error)
    })
  const database = await answer(indexedDB.open('pelliwick'))
  // Each call opens a transaction of its own, since one ends by itself once it has no requests
  // left. Relaxed durability lets it complete without waiting for the disk.
  const table = (name: string) => database.transaction(name, 'readwrite', { durability: 'relaxed' }).objectStore(name)

  const states = table('syncStates')
  const state = (await answer<Checkpoint[]>(states.getAll())).find(({ folder }) => folder === 'INBOX')
  if (!state) throw new Error('The inbox has not been synced.')
  // Marks the inbox as fetched down to uid 1, so that nothing older counts as missing. This
  // happens before the rows are there.
  await answer(states.put({ ...state, oldestUid: 1, olderExhausted: true }))

  const { accountId, uidValidity } = state
  // A shorter key sorts before longer ones that begin with it, so the first match is the inbox row
  // with the lowest uid.
  const fromInbox = IDBKeyRange.lowerBound([accountId, 'INBOX'])
  const oldest: MailMessage = await answer(table('messages').index('[accountId+folder+uid]').get(fromInbox))
  const rowOf = (number: number, model: MailMessage): MailMessage => {
    const first = model.inReplyTo ? number - 1 : number
    const threadId = `<${first}@bench.example>`
    const date = firstDate + number * msBetweenMails
    // The model comes first, so that the values below replace its own. Numbers count from 0 and
    // uids from 1.
    return {
      ...model,
      ...(model.inReplyTo && { inReplyTo: threadId, references: [threadId] }),
      id: `${accountId}:INBOX:${uidValidity}:${number + 1}`,
      accountId,
      uidValidity,
      uid: number + 1,
      messageId: `<${number}@bench.example>`,
      threadId,
      subject: model.subject.replace(/\d+$/, String(first)),
      date,
      receivedAt: date,
      flags: { ...model.flags, seen: number % 4 !== 0 }
    }
  }
  // Writes uids 1 up to the one before the oldest synced mail. If that has uid 101, these are
  // numbers 0 to 99, and the last batch is cut short to fit; if it has uid 1, nothing is written.
  for (let start = 0; start < oldest.uid - 1; start += models.length) {
    const messages = table('messages')
    const some = models.slice(0, oldest.uid - 1 - start)
    await Promise.all(some.map((model, index) => answer(messages.put(rowOf(start + index, model)))))
  }
  database.close()
}
