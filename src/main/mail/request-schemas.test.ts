/*
 * Checks what the request schemas and the guards behind them let through. The table sends unfit
 * requests through a whole back end that holds one saved IMAP account, and compares the sentence
 * that comes back; the last test parses a send request directly and looks at the cleaned result.
 * The wording shows which check spoke: a schema's refusal starts with 'Invalid request' and the
 * field, a later guard's does not.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { startMailBackEnd } from '../../../e2e/servers/mailbox.ts'
import type { RequestChannel } from '../../bridge/channels.ts'
import type { SendRequest } from '../../bridge/mail.ts'
import { sendRequestSchema } from './request-schemas.ts'

beforeAll(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

const IMAP = 'imap'
const endpoint = { host: 'mail.test', port: 1, secure: true }
const message = { accountId: IMAP, folder: 'INBOX', uid: 1, uidValidity: 1 }
const mail: SendRequest = {
  accountId: IMAP,
  to: [{ email: 'ann@mail.test' }],
  cc: [],
  bcc: [],
  subject: 'Hi',
  html: '',
  text: 'Hi'
}

// The two fetch-older rows differ only in uidValidity. With 7, a beforeUid of 0 fails the schema;
// with 0 the pair passes it, and is refused only because the account is an IMAP one.
test.each<[RequestChannel, unknown[], string]>([
  ['mail:send', [{ ...mail, to: [] }], 'Invalid request: 0.to: Add at least one recipient'],
  ['mail:send', [{ ...mail, gmailThreadId: 'x' }], 'This account cannot use a Gmail thread identifier.'],
  ['mail:send', [{ ...mail, accountId: 'gone' }], 'This account no longer exists. It may have been removed.'],
  [
    'mail:fetch-older',
    [{ accountId: IMAP, folder: 'INBOX', uidValidity: 7, beforeUid: 0 }],
    'Invalid request: 0.beforeUid: Choose a valid history cursor'
  ],
  [
    'mail:fetch-older',
    [{ accountId: IMAP, folder: 'INBOX', uidValidity: 0, beforeUid: 0 }],
    'This account needs an IMAP history cursor.'
  ],
  [
    'mail:sync',
    [{ accountId: IMAP, folder: 'INBOX', reconcileGmailMessageIds: [] }],
    'This account needs an IMAP sync cursor.'
  ],
  ['mail:set-flags', [IMAP, 'INBOX', { gmailMessageIds: [] }, {}], 'This account needs IMAP message identifiers.'],
  [
    'mail:move',
    [{ accountId: IMAP, folder: 'INBOX', uids: [1], gmailMessageIds: [], target: 'trash' }],
    'This account needs IMAP message identifiers.'
  ],
  [
    'mail:inline-content',
    [{ ...message, uid: 0, cids: [], body: true }],
    'This message has an invalid IMAP reference. Sync the account and try again.'
  ],
  [
    'mail:attachment',
    [{ ...message, attachmentId: 'a', action: 'save' }],
    'Attachments can only be opened in the desktop app.'
  ]
])('%s is refused before any server hears of it (%#)', async (channel, args, reason) => {
  const backEnd = startMailBackEnd()
  onTestFinished(backEnd.stop)
  backEnd.services.accounts.save(
    {
      ...{ id: IMAP, email: 'me@mail.test', displayName: 'Me', provider: 'imap', username: 'me', createdAt: 0 },
      ...{ imap: endpoint, smtp: endpoint }
    },
    'secret'
  )
  // The cast drops the argument types of each channel, since unfit arguments would not compile.
  const request = backEnd.request as (channel: RequestChannel, ...args: unknown[]) => Promise<unknown>
  await expect(request(channel, ...args)).rejects.toThrow(reason)
})

test('what odd mail left behind is cleaned, so that its answer can be sent', () => {
  const ids = Array.from({ length: 25 }, (_, index) => `<${index}@mail.test>`)
  const content = new Uint8Array(1)
  const sent = sendRequestSchema.parse({
    ...mail,
    subject: 'Two\r\nlines',
    inReplyTo: '<not an id>',
    references: [7, 'a b', ...ids],
    attachments: [
      { filename: '../a.html', contentType: 'Text/HTML', content },
      { filename: 'b', contentType: 'te xt/html', content }
    ]
  })
  // 7 is no string and 'a b' holds a space, so 25 ids remain; the first and the last 19 are kept,
  // 20 in all.
  expect(sent).toEqual({
    ...mail,
    subject: 'Two lines',
    references: [ids[0], ...ids.slice(-19)],
    attachments: [
      { filename: 'a.html', contentType: 'text/html', content },
      { filename: 'b', contentType: '', content }
    ]
  })
  // `toEqual` treats a key set to undefined like a missing one, so its absence is checked
  // separately.
  expect(sent).not.toHaveProperty('inReplyTo')
})
