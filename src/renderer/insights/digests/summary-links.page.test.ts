/*
 * Checks which links appear below a summary and under what names. One HTML mail is read into
 * `links` once, and the tests compare made-up summaries with that map. The rest feed
 * `collectMailLinks` and the reference patterns directly.
 */
import { expect, test } from 'vitest'
import { collectMailLinks } from './mail-links.ts'
import { hasSummaryLinks, stripLinkRefs, summaryLinks } from './summary-links.ts'

/**
 * The first two anchors differ by a slash but share a key, so that entry has two texts. The
 * picture link has none.
 */
const html = `<a href="https://a.test/pay/">Invoice</a> <a href="https://a.test/pay">your invoice</a>
  <a href="https://www.b.test/x"><img src="x"></a> <a href="javascript:alert(1)">Run</a>
  ${['c', 'd', 'e'].map((name) => `<a href="https://${name}.test/">${name}</a>`).join('')}`
const links = collectMailLinks({ html })
const insight = (summary: readonly string[], picked: readonly (readonly [string, string])[] = []) => ({
  summary,
  links: picked.map(([label, url]) => ({ label, url }))
})

// "einvoice" ends with "invoice", but a letter comes before it, so the first known text is used
// instead. In the last case the picked link precedes the referenced one and keeps its label and
// slash.
test.each([
  ['the words before it', insight(['Pay the invoice [https://a.test/pay]']), ['Invoice https://a.test/pay']],
  ['the longest words', insight(['Pay your invoice <https://a.test/pay>.']), ['your invoice https://a.test/pay']],
  ['no part of a word', insight(['Pay by einvoice [https://a.test/pay/]']), ['Invoice https://a.test/pay/']],
  ['the host', insight(['Look [https://www.b.test/x]']), ['b.test https://www.b.test/x']],
  ['one that the mail doesn’t hold', insight(['Look [https://evil.test/]'], [['Look', 'https://evil.test/']]), []],
  ['one that isn’t on the web', insight([], [['Run', 'javascript:alert(1)']]), []],
  [
    'the same twice',
    insight(['Pay [https://a.test/pay]'], [['Pay now', 'https://a.test/pay/']]),
    ['Pay now https://a.test/pay/']
  ]
])('%s', (_name, given, expected) => {
  expect(summaryLinks(given, links).map(({ label, url }) => `${label} ${url}`)).toEqual(expected)
})

// A label stays when each site it names is the link's host, or one lies within the other.
// "a.test.mybank.test" only begins with the host, so it is replaced. File names and "12.50" name
// no site.
test.each([
  ['mybank.test/login', 'a.test'],
  ['Log in at https://MyBank.test', 'a.test'],
  ['a.test.mybank.test', 'a.test'],
  ['ｍｙｂａｎｋ\u200b.test', 'a.test'],
  ['www.a.test/pay', 'www.a.test/pay'],
  ['shop.a.test', 'shop.a.test'],
  ['invoice.2026.pdf', 'invoice.2026.pdf'],
  ['Pay 12.50 now. Thanks', 'Pay 12.50 now. Thanks']
])('a link to a.test that is called "%s" reads "%s"', (label, shown) => {
  const url = 'https://a.test/pay'
  expect(summaryLinks(insight([], [[label, url]]), links)).toEqual([{ label: shown, url }])
})

test('four links are enough', () => {
  const line = ['a.test/pay', 'www.b.test/x', 'c.test', 'd.test', 'e.test']
    .map((url) => `[https://${url}]`)
    .join(' and')
  expect(summaryLinks(insight([line]), links).map(({ url }) => url)).toEqual([
    'https://a.test/pay',
    'https://www.b.test/x',
    'https://c.test',
    'https://d.test'
  ])
  // Each reference takes the one space before it along, so no double spaces remain.
  expect(stripLinkRefs(`Look ${line} <https://f.test/>`)).toBe('Look and and and and')
})

test('plain text has its addresses, HTML sent as text its links', () => {
  expect([...collectMailLinks({ text: '(see https://a.test/b).\nhttps://' })]).toEqual([['https://a.test/b', []]])
  const source = '<!doctype html><a href="https://a.test/">A</a> https://b.test/'
  // In HTML, an address outside an anchor is not collected.
  expect([...collectMailLinks({ text: source })]).toEqual([['https://a.test', ['A']]])
})

test('a summary without references needs no links', () => {
  expect(hasSummaryLinks(insight(['Pay [soon] at https://a.test/']))).toBe(false)
  expect(hasSummaryLinks(insight(['Pay <HTTPS://a.test/>']))).toBe(true)
})

test('markup that never ends has no links, at once', () => {
  // The anchor before the 150,000 open quotes is lost too: the result is empty, not partial.
  expect(collectMailLinks({ html: `<a href="https://a.test/">A</a>${'<blockquote>x'.repeat(150_000)}` }).size).toBe(0)
})
