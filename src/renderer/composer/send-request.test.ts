import { expect, test } from 'vitest'
import { formatAddress } from '../kit/people.ts'
import { createDraft } from './create-draft.ts'
import { quotedMessage, quoteHtml, quoteText } from './quote.ts'
import { sendRequest } from './send-request.ts'

const from = { name: 'Ann <Lee>', email: 'ann@example.org' }
const date = Date.UTC(2026, 0, 5, 12)
const mail = { from, date, subject: 'Plan & price', text: 'a < b\nsecond' }
const when = new Date(date).toLocaleString()

test('both parts of the message end with the quote, and markup in it stays text', () => {
  const quoted = quotedMessage(mail)
  expect(quoteText(quoted)).toBe(`\n\nOn ${when}, ${formatAddress(from)} wrote:\n> a < b\n> second`)
  const html = quoteHtml(quoted, 'reply')
  expect(html).toContain('&quot;Ann &lt;Lee&gt;&quot; &lt;ann@example.org&gt; wrote:')
  expect(html).toMatch(/<blockquote style="[^"]+">a &lt; b<br>second<\/blockquote>$/)
  expect(quoteHtml(quoted, 'forward')).toContain('Forwarded message ----------<br>From: ')
  expect(quoteHtml(quoted, 'forward')).toContain('<br>Subject: Plan &amp; price</div>')
})

test('a mail of HTML alone is quoted as text', () => {
  expect(quotedMessage({ ...mail, text: ' \n', html: '<p>Hi</p><p>Bob</p>' }).text).toBe('Hi\n\nBob')
})

test('empty lines arrive as such', () => {
  const draft = { ...createDraft('a'), html: '<p>One</p><p></p><p>Two</p>' }
  expect(sendRequest(draft, { to: [], cc: [], bcc: [] }).html).toBe('<p>One</p><p><br></p><p>Two</p>')
})

test('files go by reference, and of the forwarded ones only those that are left', () => {
  const content = new Uint8Array(3)
  const forwardOf = { accountId: 'b', folder: 'INBOX', uid: 7, uidValidity: 1 }
  const file = { filename: 'a.txt', contentType: '', size: 3 }
  const draft = {
    ...createDraft('a'),
    forwardOf,
    attachments: [
      { ...file, id: '1', kind: 'forwarded', attachmentId: 'part-2' },
      { ...file, id: '2', kind: 'file', content }
    ]
  } as const
  const nobody = { to: [], cc: [], bcc: [] }
  const request = sendRequest(draft, nobody)
  expect(request.attachments?.[0]?.content).toBe(content)
  expect(request.forwarded).toEqual({ ...forwardOf, attachmentIds: ['part-2'] })
  const without = sendRequest({ ...draft, attachments: [] }, nobody)
  for (const field of ['attachments', 'forwarded', 'inReplyTo', 'references']) expect(without).not.toHaveProperty(field)
})
