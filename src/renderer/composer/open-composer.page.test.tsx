import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { MailAccount } from '../../shared/mail-account.ts'
import { ConfirmDialog } from '../kit/confirm.tsx'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { putMessages } from '../store/messages.ts'
import { makeMessage } from '../testing/make-message.ts'
import { useCompose } from './compose-store.ts'
import { createDraft } from './create-draft.ts'
import { discardComposer, openComposer } from './open-composer.ts'
import { openMailto } from './open-mailto.ts'
import { openWaitingDrafts } from './waiting-drafts.ts'

const compose = () => useCompose.getState()
const link = { to: 'ann@example.org', cc: 'bob@example.org', bcc: '', subject: 'Lunch', body: 'One\n\n<two>' }

let root: Root
beforeEach(() => {
  useApp.getState().setAccounts([{ id: 'account', email: 'me@example.org' } as MailAccount])
  const element = document.createElement('div')
  document.body.append(element)
  root = createRoot(element)
  root.render(<ConfirmDialog />)
})
afterEach(() => {
  compose().close()
  root.unmount()
})

test('a text is given up only when the user says so', async () => {
  await openComposer('new')
  compose().update({ subject: 'A subject alone is no text', text: 'Hello' })
  const kept = compose().draft?.id
  const first = openMailto(link)
  await page.getByRole('button', { name: 'Cancel' }).click()
  await first
  expect(compose().draft).toMatchObject({ id: kept, to: '', text: 'Hello' })

  const second = openMailto(link)
  await page.getByRole('button', { name: 'Discard' }).click()
  await second
  expect(compose().draft).toMatchObject({
    to: 'ann@example.org',
    showCc: true,
    showBcc: false,
    subject: 'Lunch',
    html: '<p>One</p><p>&lt;two&gt;</p>'
  })
})

test('a letter that was thrown away comes back with its photos, and takes no other’s place', async () => {
  useUi.setState({ toasts: [] })
  await openComposer('new')
  discardComposer()
  expect(useUi.getState().toasts).toEqual([])

  const photo = {
    id: '1',
    kind: 'file',
    filename: 'a.jpg',
    contentType: '',
    size: 1,
    content: new Uint8Array(1)
  } as const
  const letter = { ...createDraft('account'), text: 'Hello', attachments: [photo] }
  compose().open(letter)
  discardComposer()
  const stop = openWaitingDrafts()
  await openComposer('new')
  useUi.getState().toasts[0]?.action?.run()
  expect(compose().draft?.text).toBe('')
  discardComposer()
  await expect.poll(() => compose().draft).toEqual(letter)
  stop()
})

test('whoever throws a letter away while the AI rewrites it gets back their own words', async () => {
  const own = { html: '<p>My own words</p>', text: 'My own words' }
  compose().open({ ...createDraft('account'), html: '<p>Dear</p>', text: 'Dear' })
  compose().setAi({ status: 'streaming', before: own })
  discardComposer()
  useUi.getState().toasts.at(-1)?.action?.run()
  expect(compose().draft).toMatchObject(own)
})

test('an answer to one draft says nothing about the next', async () => {
  await openComposer('new')
  compose().update({ text: 'Hello' })
  const opening = openComposer('new')
  await expect.element(page.getByRole('alertdialog')).toBeVisible()
  compose().open({ ...createDraft('account'), text: 'Restored meanwhile' })
  await page.getByRole('button', { name: 'Discard' }).click()
  await opening
  expect(compose().draft?.text).toBe('Restored meanwhile')
})

test('a double click on "Reply" opens one reply, "Reply all" after it another, and only what was written is asked about', async () => {
  const mail = makeMessage({ cc: [{ email: 'bob@example.org' }] })
  await putMessages(db, [mail])
  await openComposer('reply', mail)
  const opened = compose().draft?.id
  await openComposer('reply', mail)
  expect(compose().draft?.id).toBe(opened)
  await openComposer('reply', mail, { all: true })
  expect(compose().draft?.cc).toBe('bob@example.org')
  await openComposer('new')
  expect(compose().draft?.mode).toBe('new')

  await openComposer('reply', mail, { all: true })
  compose().update({ bcc: 'cat@example.org' })
  const opening = openComposer('new')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await opening
  expect(compose().draft?.bcc).toBe('cat@example.org')
})

test('without an account there is nothing to write from', async () => {
  useApp.getState().setAccounts([])
  await openComposer('reply', makeMessage())
  expect(compose().draft).toBeNull()
  expect(useUi.getState().settings).toMatchObject({ open: true, tab: 'accounts' })
})

test('a new message is from the account in view, else from the first', async () => {
  useApp.getState().setAccounts(['work', 'home'].map((id) => ({ id, email: `${id}@example.org` }) as MailAccount))
  useUi.getState().setView({ kind: 'folder', accountId: 'home', folder: 'Family' })
  await openComposer('new')
  expect(compose().draft?.accountId).toBe('home')
  useUi.getState().setView({ kind: 'inbox' })
  await openComposer('new')
  expect(compose().draft?.accountId).toBe('work')
})

test('a letter that a link in a mail begins is from the mailbox that got the mail', async () => {
  useApp.getState().setAccounts(['work', 'home'].map((id) => ({ id, email: `${id}@example.org` }) as MailAccount))
  const mail = makeMessage({ accountId: 'home', to: [{ email: 'home@example.org' }] })
  await putMessages(db, [mail])
  useUi.getState().selectMail(mail.id)
  await openMailto(link)
  expect(compose().draft).toMatchObject({ accountId: 'home', mode: 'new' })
})

const person = (name: string) => ({ email: `${name}@example.org` })

test.each([
  ['to the mailbox that forwarded it', { to: [person('work')] }, 'work'],
  ['to the other with a copy for this one', { to: [person('work')], cc: [person('Home')] }, 'home'],
  ['to both', { to: [person('work'), person('Home')] }, 'home'],
  ['to a list', { to: [person('list')] }, 'home'],
  ['to the other through a list', { to: [person('work'), person('list')], bulk: { listPost: true as const } }, 'home'],
  ['from here to the other', { folder: 'SENT', gmailLabelIds: ['SENT'], to: [person('work')] }, 'home']
])('mail %s is answered from the right mailbox', async (_what, fields, expected) => {
  useApp.getState().setAccounts(['work', 'home'].map((id) => ({ id, ...person(id), displayName: id }) as MailAccount))
  await openComposer('reply', makeMessage({ accountId: 'home', gmailThreadId: 'thread', ...fields }))
  expect(compose().draft?.accountId).toBe(expected)
  // The thread is one of the mailbox at home.
  expect(compose().draft?.gmailThreadId).toBe(expected === 'home' ? 'thread' : undefined)
})

test('whoever answers a mail while somebody else’s is being opened answers in their own name', async () => {
  useApp.getState().setAccounts(['work', 'home'].map((id) => ({ id, ...person(id), displayName: id }) as MailAccount))
  const openMail = makeMessage({ uid: 2, accountId: 'work', to: [person('work')] })
  await openComposer('reply', makeMessage({ accountId: 'home', to: [person('home')] }), { openMail })
  expect(compose().draft?.accountId).toBe('home')
})
