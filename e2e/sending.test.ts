/*
 * Drives the desktop program through a reply whose server answer is held back, then closes, kills,
 * cuts off or starves something and checks what the writer sees and which files lie in the
 * mailbox. Each test starts with `whileSending`, which returns once the SMTP server holds the
 * mail, and the test decides when to resolve `answer`. Relays stand between the program and both
 * servers, so a line can fail while its server lives on. The helpers share `program`, which every
 * launch replaces and `afterEach` closes.
 */
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, inject, onTestFinished, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { type Launched, launch } from './desktop.ts'
import { type Dovecot, deliver, startDovecot } from './servers/dovecot.ts'
import { startRelay } from './servers/relay.ts'
import { startSmtp } from './servers/smtp.ts'

const WARNING = 'This message may have been sent already, even if Sent doesn’t show it. Ask before sending it again.'

let program: Launched
afterEach(() => program.close())
/**
 * Together with the process id this gives each call a fresh address, so that file counts in the
 * shared Dovecot start from nothing.
 */
let users = 0

const shows = (text: string) => program.page.getByText(text).first().waitFor()
const pressSend = () => program.page.getByRole('button', { name: 'Send', exact: true }).click()
/**
 * Keeps the user data folder, so the new process finds what the earlier one stored. The helpers
 * read `program` when called and so follow the restart; a `page` taken from `whileSending` does
 * not.
 */
const restart = async () => {
  program = await launch({ userData: program.desktop.userData })
}

/** The user has answered a mail. The server has all of the answer, and says so only when it is told to. */
async function whileSending(dovecot: Dovecot = inject('dovecot')) {
  const me = `writer${++users}.${process.pid}@mail.test`
  const answer = Promise.withResolvers<void>()
  const smtp = await startSmtp({ password: dovecot.password, beforeAnswer: () => answer.promise })
  const [outgoing, incoming] = [await startRelay(smtp.port), await startRelay(dovecot.imapsPort)]
  onTestFinished(async () => {
    for (const relay of [outgoing, incoming]) relay.stop()
    await smtp.stop()
  })
  deliver(
    dovecot,
    me,
    `From: "Lee, Ann" <ann@mail.test>\r\nTo: ${me}\r\nMessage-ID: <lunch@mail.test>\r\nSubject: Lunch?\r\n\r\nShall we?`
  )
  program = await launch()
  const { page, desktop } = program
  await addMailbox(page, {
    email: me,
    dovecot,
    smtp: { host: smtp.host, port: outgoing.port },
    imapPort: incoming.port
  })
  await page.reload()
  await page.getByText('Lunch?').first().click()
  await page.keyboard.press('r')
  await page.getByRole('textbox', { name: 'Message body' }).fill('With pleasure.')
  await pressSend()
  // Without this wait a test could cut the line or kill the program before the server had the
  // mail, which is a different case.
  await expect.poll(() => smtp.sent).toHaveLength(1)

  // In a Maildir a message lies in `new` or `cur`, and its flags follow `:2,` in the file name. A
  // folder that does not exist yet counts as empty, so polling may begin before the first copy is
  // filed. '.' is the inbox itself.
  const filesIn = (folder: string) =>
    ['new', 'cur']
      .map((part) => join(dovecot.folder, 'mail', me, folder, part))
      .flatMap((path) => (existsSync(path) ? readdirSync(path) : []))
  return { answer, smtp, outgoing, incoming, page, desktop, filesIn }
}

test.each(['close-window', 'quit'] as const)('%s while sending: the mail is sent, filed and done with', async (act) => {
  const { answer, desktop, filesIn } = await whileSending()
  await desktop.act(act)
  expect(await desktop.isWindowShown()).toBe(false)
  answer.resolve()
  await desktop.ended()

  await restart()
  await shows('Lunch?')
  expect(await program.page.getByRole('dialog').count()).toBe(0)
  await expect.poll(() => filesIn('.Sent')).toHaveLength(1)
  // R is the Maildir flag for replied, as in `:2,RS`. This is read once, without polling, so the
  // flag must be set by the time the copy is in Sent.
  expect(filesIn('.')).toEqual([expect.stringMatching(/:2,.*R/)])
})

test('a line cut after the last byte brings the closed window back, and another try is the same message', async () => {
  const { answer, smtp, outgoing, desktop, filesIn } = await whileSending()
  await desktop.act('close-window')
  expect(await desktop.isWindowShown()).toBe(false)
  outgoing.cut()
  await shows('The mail server did not confirm whether this message was sent. It may have arrived.')
  await shows(WARNING)
  expect(await desktop.isWindowShown()).toBe(true)

  // A resolved promise stays resolved, so the second try is answered without delay.
  answer.resolve()
  await pressSend()
  await shows('Reply sent to Ann')
  const [first, second] = smtp.sent.map(({ source }) => /^Message-ID:\s+(\S+@mail\.test>)/im.exec(source)?.[1])
  // Two missing ids would both be undefined and pass as equal; 'none' makes that case fail.
  expect(second).toBe(first ?? 'none')
  await expect.poll(() => filesIn('.Sent')).toHaveLength(1)
})

test.each(['a kill', 'a crash of the page', 'a quit that the server never answered'])(
  'after %s the writer is warned',
  async (end) => {
    const { desktop } = await whileSending()
    if (end === 'a crash of the page') {
      // The program itself lives on here, so only the page is exchanged and no restart is needed.
      program = { ...program, page: await desktop.crashPage() }
    } else {
      await (end === 'a kill' ? desktop.kill() : desktop.act('quit'))
      await desktop.ended()
      await restart()
    }
    await shows(WARNING)
    expect(await program.page.getByRole('textbox', { name: 'Message body' }).textContent()).toBe('With pleasure.')
  },
  60_000
)

test('with a silent incoming server the mail is sent, and the next start files the copy', async () => {
  const { answer, incoming, desktop, filesIn } = await whileSending()
  // Silenced before the answer is released, so the copy cannot reach Sent in this run. The
  // outgoing relay still works.
  incoming.goSilent()
  answer.resolve()
  await shows('Reply sent to Ann')
  await desktop.kill()
  await restart()
  await expect.poll(() => filesIn('.Sent')).toHaveLength(1)
})

test('a mail that was archived while its answer was on the way is marked in the archive', async () => {
  const { answer, page, filesIn } = await whileSending()
  await page
    .getByRole('button', { name: /^Archive/ })
    .last()
    .click()
  // The move must be finished before the answer comes, or the flag could still be set on the mail
  // in the inbox.
  await expect.poll(() => filesIn('.Archive'), { timeout: 20_000 }).toHaveLength(1)
  answer.resolve()
  await expect.poll(() => filesIn('.Archive')).toEqual([expect.stringMatching(/:2,.*R/)])
})

test('a full mailbox is told', async () => {
  // The delivered mail already uses up the quota of one, which leaves no room for the copy. A
  // server of its own keeps the limit away from the other tests.
  const full = await startDovecot({
    quota: { messages: 1 }
  })
  onTestFinished(full.stop)
  const { answer } = await whileSending(full)
  answer.resolve()
  await shows('Sent, but no copy could be saved in Sent.')
})
