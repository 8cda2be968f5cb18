import { expect, test } from 'vitest'
import { cidLinks, normalizeCid, replaceCidLinks } from './cid-links.ts'
import { splitMessageIds } from './mail-ids.ts'
import { deriveThreadId } from './thread-id.ts'

test('a thread is named after its first message', () => {
  expect(deriveThreadId({ messageId: '<C@x>', inReplyTo: '<B@x>', references: [' <A@x> <B@x>'] })).toBe('<a@x>')
  expect(deriveThreadId({ messageId: '<C@x>', inReplyTo: 'your mail <B@x>', references: [] })).toBe('your')
  expect(deriveThreadId({ messageId: ' <C@x> ' })).toBe('<c@x>')
  expect(splitMessageIds('<a b@x>,<c@x> d@x')).toEqual(['a', 'b@x', '<c@x>', 'd@x'])
})

test('links to parts of the mail', () => {
  const html = '<img src="cid:Logo%40x"><img src=\'CID:photo\'><p>acid:no</p><img src="cid:logo@x">'
  expect(cidLinks(html)).toEqual(['logo@x', 'photo'])
  expect(normalizeCid(' <100%@X> ')).toBe('100%@x')
  expect(replaceCidLinks(html, (cid) => (cid === 'photo' ? 'data:,x' : undefined))).toContain("src='data:,x'")
})
