import { expect, test } from 'vitest'
import { mediaProxyUrl } from './failed-images.ts'
import { buildMailDocument } from './mail-document.ts'
import { sanitizedBody } from './mail-html.ts'
import { hasRemoteContent } from './remote-content.ts'

const images = new Map([['logo@a.test', 'blob:logo']])
const body = (html: string) => sanitizedBody(html, false, images)

test.each([
  [
    'rules hidden in a comment',
    '<style><!--\np{color:red}\n--></style><p>A</p>',
    '<style>\np{color:red}\n</style><p>A</p>'
  ],
  [
    'a style sheet from the head',
    '<html><head><style>p{color:red}</style></head><body><p>A</p></body></html>',
    '<style>p{color:red}</style><p>A</p>'
  ],
  ['an address without a scheme', '<img src="//a.test/a.png">', '<img src="https://a.test/a.png">'],
  [
    'the same in a style',
    '<p style="background:url(\'//a.test/a.png\')">A</p>',
    '<p style="background:url(\'https://a.test/a.png\')">A</p>'
  ],
  ['three slashes', '<img src="///a.test/a.png">', '<img src="///a.test/a.png">'],
  [
    'a link without a scheme',
    '<a href="//a.test/">A</a>',
    '<a href="//a.test/" target="_blank" rel="noopener noreferrer">A</a>'
  ],
  [
    'a link that lies about where it leads',
    '<a href="https://bank.test:x@evil.test/" title="bank.test"><b title="bank.test">A</b></a>',
    '<a href="https://bank.test:x@evil.test/" target="_blank" rel="noopener noreferrer" title="https://evil.test/"><b>A</b></a>'
  ],
  [
    'the same in a drawing',
    '<svg><a href="https://evil.test"><title>bank.test</title></a></svg>',
    '<svg><a href="https://evil.test" target="_blank" rel="noopener noreferrer" title="https://evil.test/"><title>https://evil.test/</title></a></svg>'
  ],
  ['a pixel in two spellings', '<p>A</p><img src="https://a.test/" width="1" style="height:1.0px">', '<p>A</p>'],
  [
    'an image one wide and two high',
    '<img src="https://a.test/" width="1" height="2">',
    '<img src="https://a.test/" width="1" height="2">'
  ],
  [
    'an inline image',
    '<img src="cid:&lt;LOGO%40a.test&gt;" width="1" height="1">',
    '<img src="blob:logo" width="1" height="1">'
  ],
  ['one that is missing', '<img src="cid:other">', '<img src="cid:other">'],
  [
    'inline images in styles',
    '<table background="cid:logo@a.test"><tbody><tr><td style="background:url(cid:logo@a.test)">A</td></tr></tbody></table>',
    '<table background="blob:logo"><tbody><tr><td style="background:url(blob:logo)">A</td></tr></tbody></table>'
  ],
  [
    'an embedded background',
    '<table background="data:image/png;base64,AAAA"></table>',
    '<table background="data:image/png;base64,AAAA"></table>'
  ],
  [
    'rules for dark screens',
    '<style>@media (prefers-color-scheme: dark){p{color:#fff}}</style><p>A</p>',
    '<style>@media (max-width:0){p{color:#fff}}</style><p>A</p>'
  ],
  ['a mail that is read from the right', '<html dir="rtl"><body>A</body></html>', '<div dir="rtl">A</div>'],
  ['white paper', '<body bgcolor="#ffffff" text="#000000">A</body>', 'A'],
  [
    'black paper',
    '<body bgcolor="#000000" text="#ffffff">A</body>',
    '<div style="color: rgb(255, 255, 255); background-color: rgb(0, 0, 0);">A</div>'
  ]
])('%s', (_name, html, expected) => {
  expect(body(html)).toBe(expected)
})

test.each([' \n', '<frameset>', '<script>a()</script>'])('a mail whose HTML is %j is shown as its text', (html) => {
  const options = { loadRemoteImages: false, theme: 'light' } as const
  expect(buildMailDocument({ html, text: 'A <b>', subject: '' }, options)).toContain(
    '<pre class="plain">A &lt;b&gt;</pre>'
  )
  expect(buildMailDocument({ html: '<b>A</b>', text: 'B', subject: '' }, options)).toMatch(/<b>A<\/b><\/body><\/html>$/)
})

test.each([
  ['elements', '<blockquote>x'.repeat(150_000)],
  ['elements, between ends of others,', '<div>x</b><!--</div>-->'.repeat(50_000)],
  ['styles', `<p>${Array.from({ length: 600 }, (_, size) => `<b id=${size}>`).join('')}</p>${'<p>x</p>'.repeat(100)}`],
  ['tags', `<p ${Array.from({ length: 150_000 }, (_, index) => `a${index}="<"`).join(' ')}>x`]
])('a mail made of %s that never end is shown as text, at once', (_what, endless) => {
  const html = `<p>Hello</p>${endless}`
  const document = buildMailDocument({ html, subject: '' }, { loadRemoteImages: false, theme: 'light' })
  expect(document).toContain('<pre class="plain">Hello\n\n')
})

test.each([
  ['<img src="https://a.test/a.png">', true],
  ['<img data-src = " //a.test/a.png">', true],
  ['<p style="background: url( \'http://a.test/a.png\')">', true],
  ['<a href="https://a.test/">A</a><img src="cid:a"><img src="data:image/png;base64,AAAA">', false],
  [`<img src="data:image/png;base64,${'A'.repeat(600_000)}"><img src="https://a.test/a.png">`, true],
  ['', false]
])('remote content in %.60s', (html, remote) => {
  expect(hasRemoteContent(html)).toBe(remote)
})

test('the address of a proxied image can be read back', () => {
  const address = 'http://a.test/ü?b=~~~'
  const path = mediaProxyUrl(address).replace('mail-media://image/', '')
  expect(path).toMatch(/^[\w-]+$/)
  const bytes = Uint8Array.from(atob(path.replaceAll('-', '+').replaceAll('_', '/')), (byte) => byte.charCodeAt(0))
  expect(new TextDecoder().decode(bytes)).toBe(address)
})
