import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, inject, onTestFinished, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { type Launched, launch } from './desktop.ts'
import { type AiServiceServer, SERVICE_PASSWORD, type ServiceUser, startAiService } from './servers/ai-service.ts'
import { deliver } from './servers/dovecot.ts'
import { refusal } from './servers/model.ts'
import { type Relay, startRelay } from './servers/relay.ts'
import { type Smtp, startSmtp } from './servers/smtp.ts'

// One user with two computers, a phone and two mailboxes. Each test goes on where the one before has ended.

const dovecot = inject('dovecot')
const ME = `replies.${process.pid}@mail.test`
const HOME = `replies.home.${process.pid}@mail.test`
const PATIENTLY = { timeout: 30_000 }

let desk: Launched
let laptop: Launched
/** Between the laptop and its mailbox. */
let laptopLine: Relay
let smtp: Smtp
let service: AiServiceServer
let user: ServiceUser
/** The mail server has the letter, and says so only after this. */
let smtpAnswer = Promise.resolve()

beforeAll(async () => {
  smtp = await startSmtp({ password: dovecot.password, refuse: ['gone@mail.test'], beforeAnswer: () => smtpAnswer })
  service = await startAiService()
  user = service.addUser(ME)
  const digest = service.model.answer
  service.model.answer = (call) => {
    if (!call.system.includes('reply assistant')) return digest(call)
    const asks = /^Subject: .*\?$/m.test(call.user)
    return JSON.stringify(
      asks ? { reply: 'needed', reason: 'Ann waits.', draft: 'Hi Ann,\n\nAt [time].' } : { reply: 'none' }
    )
  }
  laptopLine = await startRelay(dovecot.imapsPort)
  ;[desk, laptop] = await Promise.all([install(dovecot.imapsPort), install(laptopLine.port)])
}, 120_000)
afterAll(async () => {
  await Promise.all([desk.close(), laptop.close()])
  laptopLine.stop()
  await Promise.all([smtp.stop(), service.stop()])
})

async function install(imapPort: number): Promise<Launched> {
  const program = await launch({ env: service.env })
  for (const email of [ME, HOME])
    await addMailbox(program.page, { email, displayName: 'Mara', dovecot, smtp, imapPort })
  await program.page.evaluate((input) => pelliwick?.ai.signIn(input), { email: ME, password: SERVICE_PASSWORD })
  await program.page.reload()
  // Shown once the preferences are loaded, which would close a sidebar that was opened before.
  await program.page.getByRole('button', { name: 'Refresh', exact: true }).click()
  await program.page.getByRole('button', { name: /^Show sidebar/ }).click()
  await openQueue(program)
  return program
}

const button = (name: string) => desk.page.getByRole('button', { name, exact: true })
const shown = (text: string, { page } = desk) => page.getByText(text).first().waitFor()
const card = (subject: string, { page } = desk) => page.getByRole('article').filter({ hasText: subject })
const row = (text: string) => desk.page.getByTestId('mail-row').filter({ hasText: text })
const openQueue = ({ page }: Launched) => page.getByRole('button', { name: /^Reply drafts/ }).click()
const backOnline = ({ page }: Launched) => page.evaluate(`dispatchEvent(new Event('online'))`)
const synced = () => JSON.stringify(service.sync.items(ME, 'reply-drafts'))
const idOf = (subject: string) => `<${subject.replace(/\W/g, '')}@mail.test>`

function receive(subject: string, headers = 'From: Ann Lee <ann@mail.test>'): void {
  // Dates have whole seconds, and this one must not lie before the moment when drafting was switched on.
  const date = new Date(Date.now() + 1000).toUTCString()
  const source = `${headers}\nTo: <${ME}>\nSubject: ${subject}\nMessage-ID: ${idOf(subject)}\nDate: ${date}\n\nHi Mara.\n`
  deliver(dovecot, ME, source.replaceAll('\n', '\r\n'))
}

/** With a program that leaves no mark on the answered mail, and by a clock that is a day slow. */
function answerOnPhone(subject: string, to: string, from = ME): void {
  const date = new Date(Date.now() - 86_400_000).toUTCString()
  const thread = `In-Reply-To: ${idOf(subject)}\nReferences: ${idOf(subject)}`
  const source = `From: <${from}>\nTo: <${to}>\nSubject: Re: ${subject}\nDate: ${date}\n${thread}\n\nFrom my phone.\n`
  deliver(dovecot, from, source.replaceAll('\n', '\r\n'), { mailbox: 'Sent' })
}

async function refresh(): Promise<void> {
  await desk.page
    .getByRole('navigation', { name: 'Mailboxes' })
    .getByRole('button', { name: /^Inbox/ })
    .click()
  await button('Refresh').click()
}

async function sendAs(subject: string, text: string): Promise<void> {
  await card(subject).getByRole('textbox').fill(text)
  await card(subject).getByRole('button', { name: 'Send', exact: true }).click({ clickCount: 3 })
}

test('a new question gets a draft on both computers, a receipt gets none', async () => {
  await desk.page.getByRole('checkbox', { name: 'Draft replies to new mail' }).check()
  receive('Your receipt', 'From: Shop <no-reply@shop.test>')
  receive('Thanks')
  receive('Lunch?')
  await refresh()
  await shown('1 reply drafted for you')
  await button('Review').click()
  await card('Lunch?').getByText('Fill in the [brackets] before you send.').waitFor()
  expect(await card('').count()).toBe(1)
  expect(service.model.calls.filter(({ system }) => system.includes('reply assistant'))).toHaveLength(2)

  await expect.poll(synced, PATIENTLY).toContain('At [time].')
  await backOnline(laptop)
  await card('Lunch?', laptop).waitFor()
  expect(await laptop.page.getByRole('checkbox', { name: 'Draft replies to new mail' }).isChecked()).toBe(true)
})

test('it is sent once as it was typed, in its thread, even if the other computer hasn’t heard of it', async () => {
  // The laptop could hear of it from the mail's answered mark, and from any sync of its own.
  laptopLine.close()
  const news = Promise.withResolvers<void>()
  service.sync.intercept = async (answer) => {
    if (synced().includes('"deleted":true')) await news.promise
    return answer
  }
  onTestFinished(() => {
    news.resolve()
    laptopLine.open()
  })

  await sendAs('Lunch?', 'At noon.')
  await shown('Reply sent to Ann')
  await expect.poll(synced, PATIENTLY).toContain('"deleted":true')
  await card('Lunch?', laptop).getByRole('textbox').fill('At one.')
  await card('Lunch?', laptop).getByRole('button', { name: 'Send', exact: true }).click()
  news.resolve()
  await shown('This reply has been sent or discarded on another device.', laptop)
  for (const program of [desk, laptop]) await shown('No replies waiting', program)

  expect(smtp.sent.map(({ to }) => to)).toEqual([['ann@mail.test']])
  for (const part of [
    'At noon.',
    'Subject: Re: Lunch?',
    `In-Reply-To: ${idOf('Lunch')}`,
    `References: ${idOf('Lunch')}`
  ]) {
    expect(smtp.sent[0]?.source).toContain(part)
  }
  await expect.poll(() => readdirSync(join(dovecot.folder, 'mail', ME, 'cur')).join(), PATIENTLY).toMatch(/:2,[A-Z]*R/)
})

test('a draft goes by itself when its mail is answered in another program', async () => {
  receive('Dinner?')
  await refresh()
  await openQueue(desk)
  await card('Dinner?').waitFor()
  answerOnPhone('Dinner?', 'ann@mail.test')
  await refresh()
  await openQueue(desk)
  await shown('No replies waiting')
})

test('of three who ask in one conversation each gets one reply, from whatever program', async () => {
  receive('Trip?')
  receive('Trip costs?', `From: Bob <bob@mail.test>\nReferences: ${idOf('Trip')}`)
  receive('Trip dates?', `From: Cy <cy@mail.test>\nReferences: ${idOf('Trip')} ${idOf('Trip costs')}`)
  const before = smtp.sent.length
  await refresh()
  await openQueue(desk)
  await card('Trip?').getByRole('textbox').fill('Gladly, Ann.')
  await card('Trip dates?').getByRole('textbox').fill('In May.')
  answerOnPhone('Trip dates?', 'cy@mail.test', HOME)
  await card('Trip dates?').getByRole('button', { name: 'Send', exact: true }).click()
  await shown('This reply has been sent or discarded on another device.')
  await desk.page.getByRole('button', { name: 'Continue writing' }).click()
  await desk.page.getByRole('textbox', { name: 'Message body' }).getByText('In May.').waitFor()
  await button('Discard draft').click()
  await sendAs('Trip costs?', 'Ten euros.')
  await shown('Reply sent to Bob')

  await expect.poll(synced, PATIENTLY).toContain('Gladly, Ann.')
  await card('Trip?').getByRole('button', { name: 'Edit in composer' }).click()
  await backOnline(laptop)
  await card('Trip?', laptop).getByText('Gladly, Ann.').waitFor()
  await card('Trip?', laptop).getByRole('button', { name: 'Send', exact: true }).click()
  await shown('Reply sent to Ann', laptop)
  await desk.page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  await shown('This reply may have been sent already. Send it anyway?')
  await desk.page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  await button('Discard draft').click()
  await shown('No replies waiting')
  expect(smtp.sent.slice(before).map(({ to }) => to)).toEqual([['bob@mail.test'], ['ann@mail.test']])
})

test('"Draft a reply" on a row writes into the composer', async () => {
  await refresh()
  await row('Dinner?').hover()
  await button('Draft a reply').click()
  await desk.page.getByRole('textbox', { name: 'Message body' }).getByText('At [time].').waitFor()
  await button('Discard draft').click()
})

test('refused recipients are named, and a reply that reached nobody stays as it was typed', async () => {
  receive('Tea?', 'From: ann@mail.test\nReply-To: ann@mail.test, gone@mail.test')
  receive('Coffee?', 'From: gone@mail.test')
  await refresh()
  await openQueue(desk)
  await card('Tea?').waitFor()
  await sendAs('Coffee?', 'Black, please.')
  await shown('The server rejected the recipients.')
  await sendAs('Tea?', 'Gladly.')
  await shown('Not delivered to gone@mail.test')
  expect(await card('Coffee?').getByRole('textbox').inputValue()).toBe('Black, please.')
})

test('a reply that was on its way when the program was killed comes back with a warning', async () => {
  receive('Wine?')
  await refresh()
  await openQueue(desk)
  const [before, held] = [smtp.sent.length, Promise.withResolvers<void>()]
  smtpAnswer = held.promise
  await sendAs('Wine?', 'Red.')
  await expect.poll(() => smtp.sent.length, PATIENTLY).toBe(before + 1)
  await desk.desktop.kill()
  held.resolve()
  desk = await launch({ env: service.env, userData: desk.desktop.userData })
  await desk.page.getByRole('textbox', { name: 'Message body' }).getByText('Red.').waitFor()
  await openQueue(desk)
  await shown('This reply may have left already.')
  expect(await card('Wine?').getByRole('button', { name: 'Send', exact: true }).isDisabled()).toBe(true)
  await button('Discard draft').click()
  await card('Wine?').getByRole('button', { name: 'Discard' }).click()
  await desk.page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click()
  await shown('Reply discarded')
  expect(smtp.sent).toHaveLength(before + 1)
})

test('the user reads why nothing is drafted or synced, and loses nothing', async () => {
  service.sync.intercept = () => refusal(404)
  service.model.answer = () => refusal(402, { code: 'quota_exceeded' })
  user.quota.used = user.quota.limit
  await card('Coffee?').getByRole('textbox').fill('With milk.')
  await shown('Your Pelliwick service doesn’t sync reply drafts. They stay on this device.')
  await card('Coffee?').getByRole('button', { name: 'Write again' }).click()
  await desk.page.getByRole('alertdialog').getByRole('button', { name: 'Write again' }).click()
  await shown('Upgrade to keep drafting AI replies')
  await shown('Your Pelliwick AI quota is used up, so no replies are being drafted right now.')

  await service.stop()
  receive('Cake?')
  await desk.page.reload()
  await openQueue(desk)
  await shown('Pelliwick couldn’t sync your reply drafts. It will try again.')
  await shown('Pelliwick AI is not available right now, so reply drafts are on hold.')
  await button('Check inbox').click()
  await shown('Could not reach Pelliwick AI. Check your internet connection.')
  expect(await card('Coffee?').getByRole('textbox').inputValue()).toBe('With milk.')
})
