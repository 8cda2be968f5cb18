/*
 * Sends through `SmtpService` to a local SMTP server and compares what the caller is told with
 * what the server received. `startServer` gives each test its own server and a matching account,
 * and its options make that server refuse, delay or stay silent. The later tests draw the line
 * between a message that surely failed and one that may have arrived, since only the second must
 * end in `UNCONFIRMED_SEND_MESSAGE`.
 */
import { setTimeout } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { startRelay } from '../../../../e2e/servers/relay.ts'
import { type SmtpOptions, startSmtp } from '../../../../e2e/servers/smtp.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { UNCONFIRMED_SEND_MESSAGE } from '../../../shared/send-rules.ts'
import { parseSource } from '../message/parse-source.ts'
import { SmtpService } from './smtp-service.ts'

const PASSWORD = 'correct-horse'
/**
 * Months count from zero, so this is 1 March 2025, the day expected in the `Date` header below.
 */
const NOW = Date.UTC(2025, 2, 1)
const smtp = new SmtpService(undefined, () => NOW)

async function startServer(options: Partial<SmtpOptions> = {}) {
  const server = await startSmtp({ password: PASSWORD, ...options })
  onTestFinished(server.stop)
  const endpoint = { host: server.host, port: server.port, secure: options.secure ?? false }
  // The comma in the display name has to be quoted in headers and in the calendar, or it would
  // split the name in two.
  const account: MailAccount = {
    id: 'a1',
    email: 'me@mail.test',
    displayName: 'Me, Myself',
    provider: 'imap',
    imap: endpoint,
    smtp: endpoint,
    username: 'me',
    createdAt: 0
  }
  return { server, account }
}

/**
 * Quotation marks in a name, umlauts in the subject and line breaks in both bodies must all
 * survive encoding and parsing.
 */
const mail = {
  to: [{ name: 'Ann "A" Lee', email: 'ann@mail.test' }],
  cc: [],
  bcc: [{ email: 'hidden@mail.test' }],
  subject: 'Grüße',
  text: 'Hello,\nAnn',
  html: '<p>Hello,</p>\n<p>Ann</p>',
  attachments: []
}

test.each([false, true])(
  'a message reaches everyone, and only the sender keeps who was hidden (TLS: %s)',
  async (secure) => {
    const { server, account } = await startServer({ secure, refuse: ['gone@mail.test'] })
    // An empty content type is worked out from the file name, whatever its case, while
    // `text/x-odd` is kept although the name ends in `.bin`. A `multipart` type is replaced, as a
    // file must not pose as a container of parts. The last content is a view of 4 bytes into a
    // buffer of 100,000, and only those 4 may be sent.
    const { result, raw } = await smtp.send(account, PASSWORD, {
      ...mail,
      cc: [{ email: 'gone@mail.test' }],
      inReplyTo: '<1@mail.test>',
      references: ['<0@mail.test>', '<1@mail.test>'],
      attachments: [
        { filename: 'Übersicht.pdf', contentType: '', content: new Uint8Array([1, 2, 3]) },
        { filename: 'IMG_1.HEIC', contentType: '', content: new Uint8Array([4]) },
        { filename: 'page.mhtml', contentType: 'multipart/related', content: new Uint8Array([5]) },
        { filename: 'a.bin', contentType: 'text/x-odd', content: new Uint8Array(100_000).subarray(5, 9) }
      ]
    })
    // One refused recipient doesn't make the send fail: the others are served, and the refusal
    // comes back in the result.
    expect(result).toEqual({
      messageId: expect.stringMatching(/^<\S+@mail\.test>$/),
      accepted: ['ann@mail.test', 'hidden@mail.test'],
      rejected: ['gone@mail.test'],
      refusal: '550 No such user here'
    })

    const [sent] = server.sent
    // These are the envelope addresses, where the hidden recipient has to appear although the
    // delivered headers don't name them.
    expect(sent).toMatchObject({ from: 'me@mail.test', to: result.accepted })
    // Line ends included: there are servers that refuse a copy with bare newlines.
    expect(Buffer.from(raw).toString().replace('Bcc: hidden@mail.test\r\n', '')).toBe(sent?.source)
    const received = await parseSource(Buffer.from(sent?.source ?? ''))
    expect(received).toMatchObject({
      messageId: result.messageId,
      inReplyTo: '<1@mail.test>',
      references: ['<0@mail.test>', '<1@mail.test>'],
      from: [{ name: 'Me, Myself', email: 'me@mail.test' }],
      to: mail.to,
      subject: 'Grüße',
      text: mail.text,
      html: mail.html,
      attachments: [
        { filename: 'Übersicht.pdf', contentType: 'application/pdf', content: Buffer.from([1, 2, 3]) },
        { filename: 'IMG_1.HEIC', contentType: 'image/heic', content: Buffer.from([4]) },
        { filename: 'page.mhtml', contentType: 'application/x-related', content: Buffer.from([5]) },
        { filename: 'a.bin', contentType: 'text/x-odd', content: Buffer.alloc(4) }
      ]
    })
    expect(sent?.source).toContain('Date: Sat, 01 Mar 2025 00:00:00 +0000')
  }
)

test('an invitation is answered in words and in a calendar', async () => {
  const { server, account } = await startServer()
  // The method is in lower case with a space after it and must still count as `REQUEST`. The title
  // brings a link, a run of spaces and far too many characters.
  const invite = {
    uid: '42',
    title: `Review https://evil.test/x   ${'🍜'.repeat(200)}`,
    start: NOW,
    end: NOW,
    allDay: false,
    organizer: { email: 'ann@mail.test' },
    method: 'request ',
    sequence: 0,
    status: 'needs-action'
  } as const
  await smtp.sendInviteReply(account, PASSWORD, invite, 'tentative')

  // The link is gone and the spaces are one. The 7 characters of the first word and its space, 112
  // bowls and the ellipsis make 120, with each bowl counted as one although a JavaScript string
  // stores it as two units.
  const title = `Review ${'🍜'.repeat(112)}…`
  const received = await parseSource(Buffer.from(server.sent[0]?.source ?? ''))
  expect(received.subject).toBe(`Tentative: ${title}`)
  expect(received.text.trim()).toBe(`Me, Myself has tentatively accepted this invitation: ${title}`)
  const [calendar] = received.attachments
  expect(calendar?.headers.get('content-type')).toMatchObject({ value: 'text/calendar', params: { method: 'REPLY' } })
  expect(Buffer.from(calendar?.content ?? []).toString()).toContain(
    'PARTSTAT=TENTATIVE;CN="Me, Myself":mailto:me@mail.test'
  )

  // Changes one property of a valid invitation at a time, so that each refusal has a single cause.
  const refused = (changes: object) => smtp.sendInviteReply(account, PASSWORD, { ...invite, ...changes }, 'accepted')
  await expect(refused({ method: 'CANCEL' })).rejects.toThrow('Only meeting invitations can be answered.')
  await expect(refused({ organizer: undefined })).rejects.toThrow('This invitation has no organizer to reply to.')
})

test('a wrong password is told, and nothing is sent', async () => {
  const { server, account } = await startServer()
  await expect(smtp.verify(account, PASSWORD)).resolves.toBeUndefined()
  const message = 'Login failed: check the email address and app password'
  await expect(smtp.verify(account, 'wrong')).rejects.toThrow(message)
  await expect(smtp.send(account, 'wrong', mail)).rejects.toThrow(message)
  // A credential with an access token takes the OAuth path, which has its own sentence for a
  // refused login.
  await expect(smtp.send(account, { accessToken: 'old' }, mail)).rejects.toThrow(
    'The outgoing mail server rejected SMTP authorization.'
  )
  expect(server.sent).toEqual([])
})

test('a password is never sent in clear text', async () => {
  // The server offers no STARTTLS but would accept a password without it, so the refusal has to
  // come from the client.
  const { account } = await startServer({ settings: { disabledCommands: ['STARTTLS'], allowInsecureAuth: true } })
  await expect(smtp.verify(account, PASSWORD)).rejects.toThrow(
    'A secure connection to the outgoing mail server could not be established.'
  )
})

test('refused recipients and sizes are told in the words of the server', async () => {
  const { server, account } = await startServer({ refuse: ['ann@mail.test'], settings: { size: 1000 } })
  // Without the hidden recipient nobody is left to accept the message, so the refusal becomes an
  // error here.
  await expect(smtp.send(account, PASSWORD, { ...mail, bcc: [] })).rejects.toThrow(
    'The server rejected the recipients. Check the email addresses and try again. The server said: 550 No such user here'
  )
  // The text alone fills the 1000 bytes, and the headers take the message over the limit.
  await expect(smtp.send(account, PASSWORD, { ...mail, text: 'x'.repeat(1000) })).rejects.toThrow(
    'This message is too large for your mail server. Remove some attachments and try again.'
  )
  await expect(smtp.send(account, PASSWORD, { ...mail, to: [], bcc: [] })).rejects.toThrow(
    'Add at least one recipient.'
  )
  expect(server.sent).toEqual([])
})

/**
 * Short limits keep the test quick. An answer after 2000 ms is later than `idleMs` allows for
 * other steps but well within `answerMs`.
 */
const impatient = new SmtpService(undefined, () => NOW, { idleMs: 1500, answerMs: 4000 })
const never = () => new Promise<void>(() => {})

test('the answer to a message may take longer than any step before it, but not for ever', async () => {
  const slow = await startServer({ beforeAnswer: () => setTimeout(2000) })
  const mute = await startServer({ beforeAnswer: never })
  // The handler never calls back, so the line hangs at `MAIL FROM`, before any of the message has
  // gone. That is a plain timeout and leaves no doubt.
  const stuck = await startServer({ settings: { onMailFrom() {} } })
  // Run side by side, so the test takes about as long as its longest wait.
  await Promise.all([
    expect(impatient.send(slow.account, PASSWORD, mail)).resolves.toBeDefined(),
    expect(impatient.send(mute.account, PASSWORD, mail)).rejects.toThrow(UNCONFIRMED_SEND_MESSAGE),
    expect(impatient.send(stuck.account, PASSWORD, mail)).rejects.toThrow('did not respond in time')
  ])
}, 20_000)

test('a line that breaks leaves doubt only when the whole message has gone out', async () => {
  // `relay` is declared on the next line, which works because this callback runs only once a
  // message has come in. By then the server has all of it, and the cut swallows just the answer.
  const { server, account } = await startServer({ beforeAnswer: async () => relay.cut() })
  const relay = await startRelay(server.port)
  onTestFinished(relay.stop)
  const relayed = { ...account, smtp: { ...account.smtp, port: relay.port } }
  await expect(smtp.send(relayed, PASSWORD, mail)).rejects.toThrow(UNCONFIRMED_SEND_MESSAGE)

  let moves = 0
  // Large enough that the line is still busy with the message at the hundredth movement, when the
  // relay cuts it.
  const large = { ...mail, attachments: [{ filename: 'a', contentType: '', content: new Uint8Array(20_000_000) }] }
  const cut = smtp.send(relayed, PASSWORD, large, () => ++moves === 100 && relay.cut())
  await expect(cut).rejects.toThrow('Could not connect')
  // The one message is the first: the server has it although its sender never heard so. The large
  // one never arrived whole.
  expect(server.sent).toHaveLength(1)
})

test('a refusal after the whole message is no doubt', async () => {
  // The server did answer, so the sender knows that the message was not taken and gets the
  // ordinary rejection.
  const { account } = await startServer({ beforeAnswer: () => Promise.reject(new Error('Looks like spam')) })
  await expect(smtp.send(account, PASSWORD, mail)).rejects.toThrow('The server rejected the message.')
})
