/*
 * Checks the plain text made from HTML, mostly as pairs of markup and expected text for
 * `textOfHtml`, then the editor's own markup through `textOfBody`, and last the size and speed
 * limits for extreme nesting.
 */
import { expect, test } from 'vitest'
import { textOfBody, textOfHtml } from './text-of-html.ts'

// In the first case the list starts at 9, so its mark `9. ` is three wide; the nested `- ` adds
// two, which puts `b` behind five spaces.
test.each([
  [
    'nested lists',
    '<p>Plan:</p><ol start="9"><li><p>one</p><ul><li>a<br>b</li></ul></li><li><p>two</p></li></ol><p>End</p>',
    'Plan:\n\n9. one\n   - a\n     b\n10. two\n\nEnd'
  ],
  [
    'quotes',
    'a<blockquote><p>b</p><blockquote>c</blockquote><p>d</p></blockquote>e',
    'a\n\n> b\n>\n> > c\n>\n> d\n\ne'
  ],
  [
    'links',
    '<a href="https://a.test/x y">See <b>it</b></a>, <a href="http://b.test/">b.test</a>, <a href="mailto:c@d.test">Cy</a>, <a href="javascript:x()">no</a>',
    'See it <https://a.test/x%20y>, b.test, Cy <c@d.test>, no'
  ],
  [
    'a table of values inside one that lays out',
    '<table><tr><td><h1>Bill</h1><table><tr><th>What<th>Qty<th>Price<tr><td><p>Apples</p><td><td>1.20</table><td>Bye</table>',
    'Bill\n\nWhat | Qty | Price\nApples |  | 1.20\n\nBye'
  ],
  ['lines as blocks', '<div>a<br></div>\n <div>b</div><div><br></div><div> c\n d</div>', 'a\nb\n\nc d'],
  [
    'lines as paragraphs',
    '<p class=MsoNormal>a</p><p style="margin:0">b</p><p class=MsoNormal>&nbsp;</p>c',
    'a\nb\n\nc'
  ],
  ['columns', '<pre>a   1\nbb  2</pre>c&nbsp;&nbsp; 3', 'a   1\nbb  2\n\nc   3'],
  ['pictures', '<img alt="Acme"> <img src="x"> Hi <img alt="😀">', '[Acme] Hi 😀'],
  ['joiners', '👩&zwj;💻 می&zwnj;خواهم &zwnj;&nbsp;&zwnj;&#847;', '👩\u200d💻 می\u200cخواهم'],
  [
    'what the mail hides',
    '<style>p{}</style>Yes<p hidden>a</p><b style="DISPLAY: none !important">b</b><i style="visibility:hidden">c</i><table><tr><td>1<td hidden>d<td>2</table>',
    'Yes\n\n1 | 2'
  ],
  ['a form that plays tricks', '<form><input name=childNodes><input name=style><input name=localName>Hi</form>', 'Hi']
])('%s', (_, html, text) => {
  expect(textOfHtml(html)).toBe(text)
})

// The empty paragraph adds no second empty line, because a due empty line is a flag and not a
// count.
test('typed spaces stay', () => {
  expect(textOfBody('<p>  a  b</p><p></p><p>c</p>')).toBe('  a  b\n\nc')
})

// One mark per level would put 10,000 characters before each of 5000 lines, about 50 million in
// all. The bound is twice the 85,000 characters of markup.
test('quotes nested without end don’t multiply the text', () => {
  const html = '<blockquote>'.repeat(5000) + 'a<br>'.repeat(5000)
  expect(textOfHtml(html).length).toBeLessThan(html.length * 2)
})

test('markup that never ends is quoted at once', () => {
  expect(textOfHtml(`Hello${'<blockquote>x'.repeat(150_000)}`)).toMatch(/^Hello\nx\nx/)
})
