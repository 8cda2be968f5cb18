import { expect, test } from 'vitest'
import { MAX_BODY_CHARS } from '../../../shared/mail-limits.ts'
import { extractAttachments } from './attachments.ts'
import { readInlineContent } from './inline-content.ts'
import { type MessageContext, toMailMessage } from './mail-message.ts'
import { parseSource } from './parse-source.ts'

const context: MessageContext = {
  accountId: 'a1',
  folder: 'Old mail',
  uid: 7,
  uidValidity: 3,
  flags: ['\\SEEN', '$Forwarded'],
  selfEmail: 'me@mail.test',
  internalDate: Date.UTC(2025, 2, 1)
}

/** Bytes as they are written: `\xe9` is one byte. */
const bytes = (text: string) => Buffer.from(text.replace(/\r?\n/g, '\r\n'), 'latin1')
const convert = async (source: string, more: Partial<MessageContext> = {}) =>
  toMailMessage(await parseSource(bytes(source)), { ...context, ...more })

const PNG = Buffer.from('89504e470d0a1a0a0000', 'hex').toString('base64')

/** What mailers send: each of these parts has a content id, but only the logo is shown in the text. */
const newsletter = `Message-ID: <m1@shop.test>
Date: Sat, 1 Mar 2025 10:00:00 +0100
From: =?utf-8?q?M=C3=BCller?= <news@shop.test>
To: friends: Ann <ann@mail.test>, bob@xn--bcher-kva.test;, me@mail.test
Subject: =?utf-8?b?R3LDvMOfZQ==?=
References: <m0@shop.test>
List-Unsubscribe: <mailto:leave@shop.test>
List-Id: News <news.shop.test>
Precedence: bulk
Content-Type: multipart/mixed; boundary=m

--m
Content-Type: multipart/related; boundary=r

--r
Content-Type: text/html; charset=utf-8

<img src="cid:Logo%40shop"><p>Hello</p>
--r
Content-Type: application/octet-stream
Content-ID: <logo@shop>
Content-Transfer-Encoding: base64

${PNG}
--r--
--m
Content-Type: image/png; name="photo.png"
Content-ID: <photo>
Content-Disposition: attachment
Content-Transfer-Encoding: base64

${PNG}
--m
Content-Type: text/calendar; charset=iso-8859-1

BEGIN:VCALENDAR
BEGIN:VEVENT
DTSTART:20250301T090000Z
SUMMARY:Caf\xe9
END:VEVENT
END:VCALENDAR
--m--
`

test('turns a message into the record of the page', async () => {
  const image = { id: expect.any(String), size: 10, contentType: 'image/png' }
  const message = await convert(newsletter)
  expect(message).toEqual({
    id: 'a1:Old mail:3:7',
    accountId: 'a1',
    folder: 'Old mail',
    uid: 7,
    uidValidity: 3,
    messageId: '<m1@shop.test>',
    threadId: '<m0@shop.test>',
    references: ['<m0@shop.test>'],
    subject: 'Grüße',
    from: { name: 'Müller', email: 'news@shop.test' },
    to: [{ name: 'Ann', email: 'ann@mail.test' }, { email: 'bob@xn--bcher-kva.test' }, { email: 'me@mail.test' }],
    cc: [],
    replyTo: [],
    date: Date.UTC(2025, 2, 1, 9),
    receivedAt: context.internalDate,
    snippet: 'Hello',
    html: `<img src="data:image/png;base64,${PNG}"><p>Hello</p>\n`.trimEnd(),
    flags: { seen: true, flagged: false, answered: false },
    category: 'important',
    labels: [],
    attachments: [
      { ...image, filename: 'attachment-1', contentType: 'application/octet-stream', cid: 'logo@shop', inline: true },
      { ...image, id: `${message.attachments[0]?.id}-1`, filename: 'photo.png', cid: 'photo', inline: false }
    ],
    calendar: expect.objectContaining({ title: 'Café', start: Date.UTC(2025, 2, 1, 9) }),
    hasListUnsubscribe: true,
    bulk: { listId: 'news.shop.test', automated: true }
  })
})

const ids = (count: number) => Array.from({ length: count }, (_, index) => `<${index}@x>`)

test('a message without any header still gets all that is needed', async () => {
  expect(await convert('\nHi')).toMatchObject({
    messageId: expect.stringMatching(/^<[\da-f]{32}@pelliwick\.invalid>$/),
    threadId: expect.not.stringMatching((await convert('\nHo')).threadId),
    subject: '',
    from: { email: '' },
    date: context.internalDate,
    text: 'Hi'
  })
})

test.each([
  ['an unreadable date', 'Date: the day before yesterday', { date: context.internalDate }],
  ['words around an id', 'In-Reply-To: Your mail of today <a@x> and <b@x>', { inReplyTo: '<a@x>', threadId: '<a@x>' }],
  ['a long thread', `References: ${ids(150).join('\n ')}`, { references: ['<0@x>', ...ids(150).slice(51)] }],
  ['an endless id', `References: <${'a'.repeat(1000)}@x> <b@x>`, { references: ['<b@x>'], threadId: '<b@x>' }],
  ['an endless subject', `Subject: ${'x'.repeat(900_000)}`, { subject: 'x'.repeat(900) }],
  [
    'a name that turns round what follows it',
    'From: =?utf-8?q?Ann=0ALee=E2=80=AE?= <a@x.test>',
    { from: { name: 'Ann Lee', email: 'a@x.test' } }
  ],
  ['bytes beyond ASCII', 'Subject: Caf\xc3\xa9\n au lait', { subject: 'Café au lait' }],
  [
    'an unknown charset in the subject',
    'Subject: =?klingon?q?Hello?= =?utf-8?b?!!?=',
    { subject: expect.stringContaining('Hello') }
  ],
  [
    'an address as a name',
    'From: "ceo@bank.test" <thief@mail.test>',
    { from: { name: 'ceo@bank.test', email: 'thief@mail.test' } }
  ],
  [
    'names in quotation marks of their own',
    `From: "'ceo@bank.test'" <thief@mail.test>\nTo: "'Pat O'Neil'" <p@x.test>, Jan 't Hooft <j@x.test>`,
    {
      from: { name: 'ceo@bank.test', email: 'thief@mail.test' },
      to: [
        { name: "Pat O'Neil", email: 'p@x.test' },
        { name: "Jan 't Hooft", email: 'j@x.test' }
      ]
    }
  ],
  ['an old charset', 'Content-Type: text/plain; charset=windows-1252\n\n\x80 5', { text: '€ 5' }],
  ['an unknown charset', 'Content-Type: text/plain; charset=klingon\n\n5 \xff', { text: '5 ÿ' }],
  [
    'a file of no type',
    'Content-Type: multipart/mixed; boundary=m\n\n--m\nContent-Disposition: attachment\n\nHi\n--m--',
    { attachments: [{ filename: 'attachment-1', contentType: 'application/octet-stream', size: 2 }] }
  ],
  [
    'a picture in the text that no browser draws',
    'Content-Type: multipart/related; boundary=m\n\n--m\nContent-Type: text/html\n\n<img src="cid:a">\n--m\nContent-Type: image/tiff\nContent-ID: <a>\n\nII*\n--m--',
    { attachments: [{ inline: false }] }
  ],
  [
    'a version for programs that run it',
    'Content-Type: multipart/alternative; boundary=m\n\n--m\n\nHi\n--m\nContent-Type: text/x-amp-html\n\n<html amp4email>\n--m--',
    { text: 'Hi', attachments: [] }
  ],
  [
    'a program that would pass for a picture',
    "Content-Type: multipart/mixed; boundary=m\n\n--m\nContent-Disposition: attachment; filename*=utf-8''a%E2%80%AEgpj.exe\n\nHi\n--m--",
    { attachments: [{ filename: 'agpj.exe' }] }
  ],
  [
    'the marks of an announcement',
    'List-Post: NO (announcements only)\nX-CSA-Complaints: x@y.test',
    { bulk: { automated: true } }
  ]
])('%s is no obstacle', async (_, head, expected) => {
  expect(await convert(head.includes('\n\n') ? head : `${head}\n\nHi`)).toMatchObject(expected)
})

test('a sign-in code is found in mail that is HTML alone, which has no text', async () => {
  const words = '<p>Welcome back to our little shop.</p>'.repeat(8)
  const message = await convert(
    `From: no-reply@shop.test\nTo: me@mail.test\nContent-Type: text/html\n\n${words}<b>Your sign-in code is 482913</b>`
  )
  expect(message).toMatchObject({ category: 'verification', snippet: expect.stringMatching(/^Welcome.*…$/) })
  expect(message).not.toHaveProperty('text')
})

test('the footer that a list adds is not taken for the mail', async () => {
  const part = (type: string, text: string) => `--m\nContent-Type: ${type}\n\n${text}\n`
  const parts = [part('text/html', '<p>Hello</p>'), part('text/plain', 'Leave: https://list.test/leave'), '--m--']
  const message = await convert(`Content-Type: multipart/mixed; boundary=m\n\n${parts.join('')}`)
  expect(message.snippet).toBe('Hello Leave: https://list.test/leave')
  expect(message.html).toContain('<a href="https://list.test/leave">')
  expect(message).not.toHaveProperty('text')
})

test('images that have no room in the HTML are fetched by the page', async () => {
  const image = Buffer.alloc(200, 1)
  const part = (type: string, cid: string, content: string) =>
    `--r\nContent-Type: ${type}\nContent-ID: <${cid}>\nContent-Transfer-Encoding: base64\n\n${content}\n`
  const page = (small: string) =>
    `<img src="cid:big"><img src="${small}"><a href="cid:file">`.padEnd(MAX_BODY_CHARS - 100)
  const source = bytes(
    `Content-Type: multipart/related; boundary=r\n\n--r\nContent-Type: text/html\n\n${page('cid:small')}\n${[
      part('image/png', 'big', image.toString('base64')),
      part('image/png', 'small', PNG),
      part('application/pdf', 'file', PNG)
    ].join('')}--r--`
  )
  const big = { cid: 'big', contentType: 'image/png', data: image }
  const small = { cid: 'small', contentType: 'image/png', data: Buffer.from(PNG, 'base64') }
  const content = await readInlineContent(source, { cids: ['small', 'gone'], body: true })
  expect(content.body?.html?.trimEnd()).toBe(page(`data:image/png;base64,${PNG}`).trimEnd())
  expect(content.images).toEqual([small, big])
  expect(await readInlineContent(source, { cids: ['big'], body: false })).toEqual({ images: [big] })
})

test('attachments are found again by their ids', async () => {
  const source = bytes(newsletter.replace('photo.png', '../photo.png'))
  const { attachments } = toMailMessage(await parseSource(source), context)
  const [logo = '', photo = ''] = attachments.map(({ id }) => id)
  const content = Buffer.from(PNG, 'base64')
  expect(await extractAttachments(source, [photo, logo])).toEqual([
    { filename: 'photo.png', contentType: 'image/png', content },
    { filename: 'attachment-1', contentType: 'application/octet-stream', content }
  ])
  await expect(extractAttachments(source, [logo, 'gone'])).rejects.toThrow(
    'That attachment is no longer in this message.'
  )
})

const nested = (levels: number) =>
  Array.from({ length: levels }, (_, level) => `Content-Type: multipart/mixed; boundary=b${level}\n\n--b${level}\n`)

test.each([
  ['nothing at all', '', true],
  ['a tree of many levels', `${nested(900).join('')}\nHi`, true],
  ['a tree of too many levels', `${nested(1100).join('')}\nHi`, false],
  ['too many parts', `Content-Type: multipart/mixed; boundary=b\n\n${'--b\n\nHi\n'.repeat(1100)}`, false],
  ['endless headers', 'X-Header: x\n'.repeat(100_000), false],
  [
    'a part that is cut off',
    `${nested(1).join('')}Content-Type: image/png\nContent-Transfer-Encoding: base64\n\nAAA`,
    true
  ],
  ['a domain with endless dots', `From: a@${'a.'.repeat(400_000)}test\n\nHi`, true],
  ['a mountain of markup', `\n${'<'.repeat(20_000_000)}`, true]
])('%s is converted or refused, and never stops the program', async (_, source, readable) => {
  await expect(
    convert(source).then(
      () => true,
      () => false
    )
  ).resolves.toBe(readable)
})

const multipart = (type: string, ...parts: readonly string[]) =>
  `Content-Type: multipart/${type}; boundary=${type}\n\n${parts.map((part) => `--${type}\n${part}\n`).join('')}--${type}--`
const named = (type: string, name: string, content: string) =>
  `Content-Type: ${type}\nContent-Disposition: inline; filename=${name}\n\n${content}`

test('what calls itself inline is a file, unless it is the mail’s first text or an alternative to that', async () => {
  const rich = multipart(
    'mixed',
    named('text/html', 'body.html', '<p>Hello</p>'),
    named('image/jpeg', 'photo.jpg', 'JFIF'),
    named('text/plain', 'server.log', 'Started'),
    named('text/html', 'page.html', '<p>Saved</p>'),
    'Content-Type: text/html\n\n<p>Bye</p>',
    'Content-Type: application/pdf\n\n%PDF'
  )
  const { text, html, attachments } = await convert(
    multipart('alternative', named('text/plain', 'body.txt', 'Hello'), rich)
  )
  expect([text, html]).toEqual(['Hello', '<p>Hello</p><br/>\n<p>Bye</p>'])
  expect(attachments.map(({ filename }) => filename)).toEqual([
    'photo.jpg',
    'server.log',
    'page.html',
    'attachment-4.pdf'
  ])
  expect(attachments.filter(({ inline }) => inline)).toEqual([])
})

test('an attached mail without a name bears its subject', async () => {
  const attached = (mail: string) => `Content-Type: message/rfc822\nContent-Disposition: attachment\n\n${mail}`
  const { attachments } = await convert(
    multipart(
      'mixed',
      'Content-Type: text/plain\n\nSee these',
      attached('From: a@x.test\nSubject: =?utf-8?Q?Caf=C3=A9?= 3/4\nContent-Type: text/plain\n\nHi'),
      attached('From: a@x.test\n\nSubject: none')
    )
  )
  expect(attachments.map(({ filename }) => filename)).toEqual(['Café 3-4.eml', 'attachment-2.eml'])
})

test.each([
  ['Date: Sat, 1 Mar 2085 10:00:00 +0000\n\nx', { date: context.internalDate }],
  ['Date: Thu, 1 Jan 1970 00:03:00 +0000\n\nx', { date: context.internalDate }],
  ['Date: Sat, 1 Mar 2025 23:00:00 +0000\n\nx', { date: Date.UTC(2025, 2, 1, 23) }],
  ['Content-Type: text\n\nHello', { text: 'Hello', attachments: [] }],
  ['Content-Type: text/html\n\n<meta charset="windows-1252">5 \x80 f\xfcr', { snippet: '5 € für' }],
  ['Content-Type: text/html\n\n<meta content="text/html; charset=koi8-r">\xe4\xc1', { snippet: 'Да' }],
  ['Content-Type: text/html\n\n<meta charset=iso-8859-1>f\xc3\xbcr', { snippet: 'für' }],
  [
    'From: \x1b$B?^=q4[\x1b(B <lib@a.test>\nSubject: \x1b$B4|8B\x1b(B 12\n\n\x1b$B4|8B\x1b(B',
    { from: { name: '図書館', email: 'lib@a.test' }, subject: '期限 12', text: '期限' }
  ],
  [
    'Subject: \x8a\xfa\x8c\xc0\nContent-Type: text/plain; charset=Shift_JIS\n\n\x8a\xfa\x8c\xc0',
    { subject: '期限', text: '期限' }
  ],
  [
    'Subject: \xa4\xaa\xc3\xce\xa4\xe9\xa4\xbb\n\n\xa4\xaa\xc3\xce\xa4\xe9\xa4\xbb',
    { subject: 'お知らせ', text: 'お知らせ' }
  ],
  [
    'Subject: Sipari\xfe\nContent-Type: multipart/mixed; boundary=m\n\n--m\nContent-Type: text/plain; charset=windows-1254\n\nSipari\xfe\n--m--',
    { subject: 'Sipariş', text: 'Sipariş' }
  ],
  ...(['iso-2022-jp', 'csISO2022JP', 'Shift_JIS'].map((charset) => [
    `Content-Type: multipart/mixed; boundary=m\n\n--m\nContent-Type: text/plain; charset=${charset}\n\nHi\n--m\nContent-Disposition: attachment; filename="\x8a\xfa\x8c\xc0.pdf"\n\nx\n--m--`,
    { attachments: [{ filename: '期限.pdf' }] }
  ]) as [string, object][]),
  ...(['csISO2022JP', 'cp50220'].map((charset) => [
    `Subject: =?${charset}?B?GyRCNHwbKEI=?=\n =?${charset}?B?GyRCOEIbKEI=?=\nContent-Type: text/plain; charset=${charset}\n\n\x1b$B4|8B\x1b(B`,
    { subject: '期限', text: '期限' }
  ]) as [string, object][]),
  ...(['unknown-8bit', 'ANSI_X3.110-1983'].map((charset) => [
    `Subject: =?${charset}?Q?Perch=E9?=\nContent-Type: text/plain; charset=${charset}\n\nPerch\xe9`,
    { subject: 'Perché', text: 'Perché' }
  ]) as [string, object][]),
  ['Content-Type: text/html\n\n<b>citt\xe0', { snippet: 'città' }],
  [
    'Subject: Novit\xe0\nFrom: Niccol\xf2 <n@x.test>\n\nPerch\xe9',
    { subject: 'Novità', from: { name: 'Niccolò' }, text: 'Perché' }
  ],
  ['Content-Type: text/plain; charset=us-ascii\n\nPerch\xe9', { text: 'Perché' }],
  ['Subject: Novit\xc3\xa0\n\nPerch\xc3\xa9 \xc3', { subject: 'Novità', text: 'Perché �' }],
  ['From: MAILER-DAEMON (Mail Delivery System)\n\nx', { from: { name: 'MAILER-DAEMON', email: '' } }]
])('%j is read as its sender meant it', async (source, expected) => {
  expect(await convert(source)).toMatchObject(expected)
})
