import { expect, test } from 'vitest'
import type { CalendarInvite } from '../../../shared/mail-message.ts'
import { formatAddress } from '../../kit/people.ts'
import { createDraft } from '../create-draft.ts'
import { quotedMessage, quoteHtml, quoteText } from '../quote.ts'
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
  expect(html).toMatch(/<blockquote dir="auto" style="[^"]+">a &lt; b<br>second<\/blockquote>$/)
  expect(quoteHtml(quoted, 'forward')).toContain('Forwarded message ----------<br>From: ')
  expect(quoteHtml(quoted, 'forward')).toContain('<br>Subject: Plan &amp; price</div>')
})

test('the quote is what the user has read, and of an invitation its time and place', () => {
  const calendar = { start: date, end: date, allDay: true, location: 'Room 4' } as CalendarInvite
  const { text } = quotedMessage({ ...mail, text: 'Please use HTML.', html: '<p>Hi</p><p>Bob</p>', calendar })
  expect(text).toMatch(/^When: \w+, Jan [56] · All day\nWhere: Room 4\n\nHi\n\nBob$/)
})

test.each([
  ['<p@>One</p><p@></p><p@> a  b</p>', '<p>One</p><p><br></p><p>&nbsp;a&nbsp; b</p>'],
  ['<p@>Rent\t400</p>', '<p>Rent&nbsp;&nbsp;&nbsp; 400</p>'],
  [
    '<ul@><li@><p@>a</p><ol@><li@><p@>b</p><p@>c</p></li></ol></li></ul>',
    '<ul><li>a<ol><li><p>b</p><p>c</p></li></ol></li></ul>'
  ],
  [
    '<p@>שלום<br@>Ann</p><ul@><li@><p@>لبن</p></li><li@><p@>Milk</p></li></ul>',
    '<p dir="rtl">שלום<br>Ann</p><ul dir="rtl"><li>لبن</li><li><span dir="ltr">Milk</span></li></ul>'
  ]
])('%s is sent as other programs need it', (written, sent) => {
  expect(sendRequest({ ...createDraft('a'), html: written.replaceAll('@', ' dir="auto"') }).html).toBe(sent)
})

test('a long address widens no letter, be it written or quoted', () => {
  const address = `https://example.org/${'a'.repeat(300)}`
  const html = `<p><a href="${address}">${address}</a></p>`
  const quoted = quotedMessage({ ...mail, text: address })
  const letter = document.body.appendChild(document.createElement('div'))
  letter.style.width = '300px'
  letter.innerHTML = sendRequest({ ...createDraft('a'), html, quoted }).html
  expect(letter.scrollWidth).toBe(300)
  letter.remove()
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
  const request = sendRequest(draft)
  expect(request.attachments?.[0]?.content).toBe(content)
  expect(request.forwarded).toEqual({ ...forwardOf, attachmentIds: ['part-2'] })
  const without = sendRequest({ ...draft, attachments: [] })
  for (const field of ['attachments', 'forwarded', 'inReplyTo', 'references']) expect(without).not.toHaveProperty(field)
})
