import { expect, test } from 'vitest'
import { isForwardedMail } from '../../../shared/quote-text.ts'
import { foldQuotes } from './fold-quotes.ts'
import { linkifyText, plainTextWithFold } from './plain-text-body.ts'
import { markedAs, toggleQuotes } from './quote-toggle.ts'

function fold(html: string, expanded = false): Document {
  const document = new DOMParser().parseFromString(html, 'text/html')
  foldQuotes(document.body, { expanded })
  return document
}

/** What the reader sees first, and what the toggle hides. */
function shown(document: Document) {
  const own = document.body.cloneNode(true) as HTMLElement
  for (const element of own.querySelectorAll('[hidden], style, title')) element.remove()
  return { own: words(own), folded: [...document.querySelectorAll(markedAs('quote'))].map(words).join(' | ') }
}

function words(node: Node): string {
  return node.nodeType === Node.TEXT_NODE
    ? (node.nodeValue ?? '').trim()
    : Array.from(node.childNodes, words).filter(Boolean).join(' ')
}

const outlookHeader = '<b>From:</b> Ann<br><b>Sent:</b> Monday<br><b>To:</b> Bob'

test.each([
  [
    'an attribution stays above the fold',
    '<p>Yes.</p><p>On Monday, Ann wrote:</p><blockquote>No?</blockquote>',
    'Yes. On Monday, Ann wrote:',
    'No?'
  ],
  [
    'its own wrapper folds with the quote',
    '<p>Yes.</p><div class="moz-cite-prefix">Am Montag schrieb Ann:</div><blockquote type="cite">No?</blockquote>',
    'Yes.',
    'Am Montag schrieb Ann: | No?'
  ],
  [
    'a provider wraps both',
    '<div>Yes.</div><div class="gmail_quote gmail_quote_container"><div class="gmail_attr">On Monday Ann wrote:</div><blockquote>No?</blockquote></div>',
    'Yes.',
    'On Monday Ann wrote: No?'
  ],
  [
    'a line and all that follows it',
    `<div>Yes.</div><hr><div id="x_divRplyFwdMsg">${outlookHeader}</div><p>No?</p><p>Ann</p>`,
    'Yes.',
    ' | From: Ann Sent: Monday To: Bob | No? | Ann'
  ],
  [
    'a bare header, from its outermost wrapper',
    `<div>Yes.</div><div><div style="border-top:solid"><p>${outlookHeader}</p></div></div><p>No?</p>`,
    'Yes.',
    'From: Ann Sent: Monday To: Bob | No?'
  ],
  [
    'a separator line',
    '<div>Ja.</div><div>-----Ursprüngliche Nachricht-----</div><div>Nein?</div>',
    'Ja.',
    '-----Ursprüngliche Nachricht----- | Nein?'
  ],
  [
    'a separator in one wrapper with the header',
    '<div>Sì.</div><div><div>-------- Messaggio originale --------</div><div>Da: Ann</div><div>Data: 3/6/26</div></div><div>No?</div>',
    'Sì.',
    '-------- Messaggio originale -------- Da: Ann Data: 3/6/26 | No?'
  ],
  [
    'text that stands loose after a marker',
    `<div>Yes.</div><div id="appendonsend"></div>No? <b>Ann</b>`,
    'Yes.',
    ' | No? | Ann'
  ],
  [
    'an indented block without an attribution is the sender’s own',
    '<p>See:</p><blockquote>A saying.</blockquote><p>Nice.</p>',
    'See: A saying. Nice.',
    ''
  ],
  [
    'a frame at the left is a quote only with an attribution',
    '<p>Yes.</p><div style="border-left:1px solid">Note.</div>',
    'Yes. Note.',
    ''
  ],
  [
    'answers between quotes',
    '<blockquote type="cite">One?</blockquote>Yes.<blockquote type="cite">Two?</blockquote>No.',
    'One? Yes. Two? No.',
    ''
  ],
  [
    'answers between the lines in Gmail',
    '<div>See below.</div><div class="gmail_quote gmail_quote_container"><div class="gmail_attr">On Monday, Bo wrote:</div><blockquote class="gmail_quote">One?</blockquote><div>Yes.</div><blockquote class="gmail_quote">Two?</blockquote>No.</div>',
    'See below. On Monday, Bo wrote: One? Yes. Two? No.',
    ''
  ],
  [
    'an answer below a quote in Gmail',
    '<div>See below.</div><div class="gmail_quote"><blockquote class="gmail_quote">One?</blockquote></div><div class="gmail_quote">Yes.</div>',
    'See below. Yes.',
    'One?'
  ],
  [
    'a footer below a quote in two pieces',
    'Yes.<blockquote type="cite">Ann wrote:</blockquote><blockquote type="cite">No?</blockquote>Confidential',
    'Yes. Ann wrote: Confidential',
    'No?'
  ],
  [
    'a mail that is only its quote',
    '<div class="gmail_quote">Ann wrote: <blockquote>No?</blockquote></div>',
    'Ann wrote: No?',
    ''
  ],
  [
    'which a style sheet and a title don’t change',
    '<title>Re: No?</title><style>p{color:red}</style><div class="gmail_quote">No?</div>',
    'No?',
    ''
  ],
  ['an image is content, too', '<img src="data:,"><div class="gmail_quote">No?</div>', '', 'No?']
])('%s', (_name, html, own, folded) => {
  expect(shown(fold(html))).toEqual({ own, folded })
})

test('older levels of a deep chain stay hidden', () => {
  const levels = Array.from({ length: 12 }, (_, index) => index + 1)
  const chain = levels.reduceRight(
    (inner, level) => `<p>Ann wrote:</p><blockquote>level-${level}. ${inner}</blockquote>`,
    ''
  )
  const document = fold(`<p>Yes.</p>${chain}`)
  toggleQuotes(document)
  expect(document.querySelectorAll(`${markedAs('quote')}, ${markedAs('quote')} blockquote`)).toHaveLength(12)
  const truncated = document.querySelector(markedAs('quote-truncated'))
  expect(truncated?.textContent).toMatch(/^level-11\..*level-12\./)
  expect(truncated?.previousElementSibling?.textContent).toBe('Older quoted messages are not shown.')
})

test('the toggle shows, hides and says which', () => {
  const document = fold('<p>Yes.</p><div class="gmail_quote">No?</div>')
  const toggle = document.querySelector(markedAs('quote-toggle'))
  const state = () => [toggle?.getAttribute('aria-label'), toggle?.getAttribute('aria-expanded'), shown(document).own]
  expect(state()).toEqual(['Show quoted text', 'false', 'Yes.'])
  toggleQuotes(document)
  expect(state()).toEqual(['Hide quoted text', 'true', 'Yes. No?'])
  toggleQuotes(document)
  expect(state()).toEqual(['Show quoted text', 'false', 'Yes.'])
})

test.each([
  ['Fwd: plan', '', true],
  ['[team] WG: Plan', '', true],
  ['I: piano', '', true],
  ['Re: plan', '<p>---------- Forwarded message ---------</p>', true],
  ['Important: plan', 'Hello', false]
])('%s %s', (subject, body, forwarded) => {
  expect(isForwardedMail(subject, body)).toBe(forwarded)
})

test.each([
  ['Yes.\n\nAnn <ann@mail.test>\nwrote:\n> No?\n> Ann\n\n', 'Yes.', 'Ann <ann@mail.test>\nwrote:\n> No?\n> Ann'],
  ['Yes.\r\nOn Monday Ann wrote:\r\n\r\n> No?', 'Yes.', 'On Monday Ann wrote:\n\n> No?'],
  ['On Monday Ann wrote:\n> No?\n\n-- \nBob', 'On Monday Ann wrote:\n> No?\n\n-- \nBob', null],
  ['\n\nAnn wrote:\n> No?', '\n\nAnn wrote:\n> No?', null],
  ['Look:\n> No?', 'Look:\n> No?', null]
])('plain text %j', (text, own, folded) => {
  const html = plainTextWithFold(text, { expanded: false, render: linkifyText })
  const [first, second] = new DOMParser().parseFromString(html, 'text/html').querySelectorAll('pre')
  // The parser drops a line break right after the tag.
  expect(first?.textContent).toBe(own.replace(/^\n/, ''))
  expect(second?.hidden ? second.textContent : null).toBe(folded)
})

test('web addresses become links, what comes after them does not', () => {
  expect(linkifyText('詳細（https://mail.test/a）は')).toBe(
    '詳細（<a href="https://mail.test/a" title="https://mail.test/a">https://mail.test/a</a>）は'
  )
  expect(linkifyText('(see https://mail.test/?a=1&b="2").')).toBe(
    '(see <a href="https://mail.test/?a=1&amp;b=" title="https://mail.test/?a=1&amp;b=">https://mail.test/?a=1&amp;b=</a>&quot;2&quot;).'
  )
  expect(linkifyText('<b> https://mail.test/a). javascript:alert(1)')).toBe(
    '&lt;b&gt; <a href="https://mail.test/a" title="https://mail.test/a">https://mail.test/a</a>). javascript:alert(1)'
  )
})
