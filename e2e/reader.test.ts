import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { simpleParser } from 'mailparser'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { type Launched, launch } from './desktop.ts'
import { deliver } from './servers/dovecot.ts'
import { type Smtp, startSmtp } from './servers/smtp.ts'

// Mail as its reader meets it: from the server to the screen, and what they do there back to the server.

const dovecot = inject('dovecot')
const ME = `reader.${process.pid}@mail.test`
const ANN = `ann.${process.pid}@mail.test`

const PLANS = `From: Ann Lee <${ANN}>
To: <${ME}>
Subject: Plans for Friday
Date: ${new Date(Date.now() - 9e6).toUTCString()}
Message-ID: <plans@mail.test>

Shall we meet?
`

const INVITATION = `From: Ann Lee <${ANN}>
To: <${ME}>
Subject: Re: Plans for Friday
Date: ${new Date().toUTCString()}
Message-ID: <invitation@mail.test>
In-Reply-To: <plans@mail.test>
References: <plans@mail.test>
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=part

--part
Content-Type: text/html; charset=utf-8

<p>Here is the <a href="https://example.org/menu">menu</a>.</p>
--part
Content-Type: text/calendar; method=REQUEST; charset=utf-8

BEGIN:VCALENDAR
VERSION:2.0
PRODID:-//Example//EN
METHOD:REQUEST
BEGIN:VEVENT
UID:lunch@mail.test
DTSTAMP:20260101T000000Z
DTSTART:20300104T110000Z
DTEND:20300104T120000Z
SUMMARY:Lunch with Ann
ORGANIZER;CN=Ann Lee:mailto:${ANN}
ATTENDEE;PARTSTAT=NEEDS-ACTION:mailto:${ME}
END:VEVENT
END:VCALENDAR
--part
Content-Type: application/pdf; name=menu.pdf
Content-Disposition: attachment; filename=menu.pdf

Soup
--part--
`

let program: Launched
let smtp: Smtp
beforeAll(async () => {
  const { password } = dovecot
  smtp = await startSmtp({ deliverTo: dovecot, password })
  deliver(dovecot, ME, PLANS.replaceAll('\n', '\r\n'))
  program = await launch()
  await addMailbox(program.page, { email: ME, displayName: 'Me', dovecot, smtp })
  await program.page.reload()
  // What was there before the account counts as read; this comes after it.
  await program.page.getByText('Plans for Friday').waitFor()
  deliver(dovecot, ME, INVITATION.replaceAll('\n', '\r\n'))
  await control('Refresh').click()
  await program.page.getByTestId('mail-row').filter({ hasText: 'Ann' }).filter({ hasText: '2' }).click()
})
afterAll(async () => {
  await program.close()
  await smtp.stop()
})

const control = (name: string) => program.page.getByRole('button', { name, exact: true })

/** Which messages the server has as read, the oldest first. */
function readOnServer(): Promise<readonly boolean[] | undefined> {
  return program.page.evaluate(async () => {
    const [account] = (await pelliwick?.accounts.list()) ?? []
    const answer = await pelliwick?.mail.sync({ accountId: account?.id ?? '', folder: 'INBOX' })
    return answer?.messages.toSorted((a, b) => a.date - b.date).map(({ flags }) => flags.seen)
  })
}

test('what was read is read everywhere, unless the user says otherwise', async () => {
  await expect.poll(readOnServer, { timeout: 10_000 }).toEqual([true, true])
  await program.page.keyboard.press('u')
  await expect.poll(readOnServer).toEqual([true, false])
})

test('links and files open outside', async () => {
  const { page, desktop } = program
  await page.frameLocator('iframe').last().getByRole('link', { name: 'menu' }).click()
  await expect.poll(() => desktop.opened).toEqual(['https://example.org/menu'])
  await page.getByTitle('Preview menu.pdf').click()
  await expect.poll(() => desktop.opened.at(-1)).toMatch(/menu\.pdf$/)
  const path = join(desktop.userData, 'saved.pdf')
  await desktop.saveTo(path)
  await control('Save menu.pdf').click()
  await page.getByText('Saved saved.pdf').waitFor()
  expect(readFileSync(path, 'utf8')).toBe('Soup')
})

test('an invitation is answered to its organizer', async () => {
  const { page } = program
  await control('Yes').click()
  await page.getByText('Accepted · Ann notified').waitFor()
  expect(await control('Accepted').getAttribute('aria-pressed')).toBe('true')
  expect(smtp.sent.at(-1)?.to).toEqual([ANN])
  const answer = await simpleParser(smtp.sent.at(-1)?.source ?? '')
  expect(JSON.stringify(answer.attachments.map(({ content }) => content.toString()))).toContain('PARTSTAT=ACCEPTED')
})

test('Escape closes the mail from within it and gives the keys back to its row', async () => {
  const { page } = program
  // It was marked unread long ago by now, and left so.
  expect(await readOnServer()).toEqual([true, false])
  await page.frameLocator('iframe').last().getByText('Here is the').click()
  await page.keyboard.press('Escape')
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('data-testid'))).toBe('mail-row')
  await page.keyboard.press('Enter')
  await control('Close (Esc)').waitFor()
})
