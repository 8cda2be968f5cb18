import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { MailFolder } from '../../../shared/mail-message.ts'
import { useApp } from '../../state/app.ts'
import { db } from '../../store/database.ts'
import type { MessageRow, StoredMessage } from '../../store/message-row.ts'
import { putMessages } from '../../store/messages.ts'
import { clearDatabase } from '../../testing/clear-database.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { until } from '../../testing/until.ts'
import { useFolders } from '../folders.ts'
import { inboxRows } from '../view-rows.ts'
import { findMail, latestMatching } from './find-mail.ts'

const FOLDERS: readonly MailFolder[] = [
  { path: 'Papierkorb', name: 'Papierkorb', delimiter: '/', specialUse: 'trash' },
  { path: 'Bin', name: 'Bin', delimiter: '/', specialUse: 'archive' }
]
const listFolders = vi.fn(async () => FOLDERS)
vi.stubGlobal('pelliwick', { mail: { listFolders } })

const mail = (uid: number, fields: Partial<StoredMessage> = {}) =>
  makeMessage({
    uid,
    id: `row-${uid}`,
    accountId: 'a',
    messageId: `<${uid}@mail.test>`,
    date: uid,
    subject: 'Tea',
    ...fields
  })
const uids = (rows: readonly { readonly uid: number }[]) => rows.map(({ uid }) => uid)
const EVERYTHING = { terms: [], limit: 20 }

beforeEach(async () => {
  await clearDatabase()
  useFolders.setState({ lists: {} })
  useApp.setState({ accounts: [{ id: 'a' } as never] })
})

test('Spam and Trash stay closed, by role, by Gmail’s label or by name, before any folder list was there', async () => {
  await putMessages(db, [
    mail(1),
    mail(2, { folder: 'Papierkorb' }),
    mail(3, { folder: 'Bin' }),
    mail(4, { folder: 'INBOX.Deleted Items' }),
    mail(5, { gmailLabelIds: ['SPAM'] })
  ])
  expect(uids((await findMail(EVERYTHING)).matches)).toEqual([3, 1])
})

test('a folder list that never comes holds a search up for five seconds', async () => {
  useApp.setState({ accounts: [{ id: 'hanging' } as never] })
  listFolders.mockReturnValueOnce(new Promise(() => {}))
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const searching = findMail(EVERYTHING)
  vi.advanceTimersByTime(5000)
  vi.useRealTimers()
  expect((await searching).total).toBe(0)
})

test.each([false, true])(
  'a message counts once for each account, by its copy in the inbox (in memory: %s)',
  async (inMemory) => {
    const copy = { messageId: '<one@mail.test>', date: 1 }
    await putMessages(db, [
      mail(1, { ...copy, folder: 'All Mail' }),
      mail(2, { ...copy }),
      mail(3, { ...copy, accountId: 'b', folder: 'Work' })
    ])
    const stop = inMemory ? inboxRows.subscribe(() => {}) : () => {}
    if (inMemory) await until(() => inboxRows.getSnapshot()?.complete)
    expect(uids((await findMail(EVERYTHING)).matches).sort()).toEqual([2, 3])
    expect(uids((await findMail(EVERYTHING, 'a')).matches)).toEqual([2])
    stop()
    await until(() => !inboxRows.getSnapshot())
  }
)

test('steps add up: whole matches anywhere push out those with some of the words', async () => {
  const many = Array.from({ length: 1200 }, (_, index) => mail(index + 10))
  await putMessages(db, [...many, mail(1, { subject: 'Green tea', folder: 'Work' }), mail(2, { subject: 'Green cup' })])
  const find = async (...terms: string[]) => {
    const { matches, ...rest } = await findMail({ terms, limit: 2 })
    return { ...rest, uids: uids(matches) }
  }
  expect(await find('green', 'tea')).toEqual({ total: 1, partial: false, uids: [1] })
  expect(await find('green', 'tea', 'pot')).toEqual({ total: 1202, partial: true, uids: [1, 1209] })
  expect(uids(await latestMatching('GREEN', 5))).toEqual([2, 1])
  expect(await latestMatching('green pot', 5)).toEqual([])

  const { messageId, date } = mail(1209)
  await putMessages(db, [mail(5, { folder: 'Work', messageId, date }), mail(1300, { folder: 'Papierkorb' })])
  expect(uids(await latestMatching('', 2))).toEqual([1209, 1208])
})

test('searches at once share their reading, whatever day each begins with', async () => {
  await putMessages(
    db,
    Array.from({ length: 3000 }, (_, index) => mail(index + 1, { folder: 'Work' }))
  )
  let read = 0
  const count = (row: MessageRow) => {
    read++
    return row
  }
  db.messages.hook('reading', count)
  onTestFinished(() => db.messages.hook('reading').unsubscribe(count))
  const found = await Promise.all([301, 1, 201, 2901].map((after) => findMail({ ...EVERYTHING, after })))
  expect(found.map(({ total }) => total)).toEqual([2700, 3000, 2800, 100])
  expect(read).toBeLessThan(4500)
})
