import { describe, expect, test } from 'vitest'
import { decodeEntities, htmlToText, isHtmlSource, makeSnippet, stripTags } from './html-to-text.ts'

test.each([
  ['<p>One</p><p>Two</p>', 'One\n\nTwo'],
  ['<ul><li>One</li><li>Two</li></ul>', '- One\n- Two'],
  ['<table><tr><td>A</td><td>B</td></tr></table>', 'A B'],
  ['a<SCRIPT>if (1 < 2) x()</script>b<style>p{}</STYLE >c', 'abc'],
  ['kept<script>dropped to the end', 'kept'],
  ['a<!-- <p>hidden</p> -->b<!doctype html>c<?xml version="1"?>d', 'abcd'],
  ['kept<!-- never closed', 'kept'],
  ['1 < 2 and <3', '1 < 2 and <3'],
  ['a < b > c', 'a c'],
  ['<img alt="Home > Wool >" width=600>Hello', 'Hello'],
  ['f&uuml;r &Uuml;ber &nbsp;x&#160;y &euro;5', 'für Über x y €5'],
  ['İİİ<b>x</b><script>y</script>z', 'İİİxz'],
  ['one<br>two\r\n\r\n\r\n\r\nthree', 'one\ntwo\n\nthree']
])('htmlToText(%j)', (html, text) => {
  expect(htmlToText(html)).toBe(text)
})

test.each([
  ['&AMP;&#x41;&#65;', '&AA'],
  ['&#0;&#x110000;&frac12;&unknown;', '&#0;&#x110000;&frac12;&unknown;'],
  ['&amp;lt;', '&lt;'],
  ['&constructor;', '&constructor;']
])('decodeEntities(%j)', (source, text) => {
  expect(decodeEntities(source)).toBe(text)
})

// Reading it anew for each opening bracket would take minutes; a busy machine takes a second or two.
test('markup made to be slow is read in one pass', { timeout: 30_000 }, () => {
  const started = performance.now()
  stripTags('<'.repeat(2_000_000))
  stripTags('<a <b '.repeat(300_000))
  expect(performance.now() - started).toBeLessThan(20_000)
})

describe('makeSnippet', () => {
  test.each([
    [
      'prefers the text and leaves quoted lines out',
      { text: 'Hello\n> quoted\nthere', html: '<p>no</p>' },
      'Hello there'
    ],
    ['reads HTML that is declared to be text', { text: '<!DOCTYPE html><p>Hi</p>' }, 'Hi'],
    ['takes the HTML when the text is blank', { text: ' \n ', html: '<p>Hi</p>' }, 'Hi'],
    ['is empty without a body', {}, ''],
    ['keeps a line that just fits', { text: 'x'.repeat(160) }, 'x'.repeat(160)],
    ['ends a longer one with an ellipsis', { text: 'x'.repeat(200) }, `${'x'.repeat(159)}…`],
    ['never halves an emoji', { text: `${'x'.repeat(158)}😀😀` }, `${'x'.repeat(158)}…`]
  ])('%s', (_name, body, snippet) => {
    expect(makeSnippet(body)).toBe(snippet)
  })
})

test('isHtmlSource looks past some white space only', () => {
  expect(isHtmlSource(`${' '.repeat(200)}<html>`)).toBe(true)
  expect(isHtmlSource(`${' '.repeat(201)}<html>`)).toBe(false)
  expect(isHtmlSource('<htmlish>')).toBe(false)
})
