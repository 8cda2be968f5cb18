import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '../../kit/theme.css'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { createDemoBridge } from '../../demo/demo-bridge.ts'
import { PopoverContent, PopoverRoot } from '../../kit/popover.tsx'
import { getBridge, provideDemoBridge } from '../../state/bridge.ts'
import { useTheme } from '../../state/theme.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { until } from '../../testing/until.ts'
import { attachMail } from './attach-mail.ts'
import { retryFailedHttpImages } from './failed-images.ts'
import { MailBody } from './mail-body.tsx'

let host: HTMLElement
let root: Root

beforeEach(() => {
  provideDemoBridge(createDemoBridge)
  host = document.createElement('div')
  host.style.width = '600px'
  document.body.append(host)
  root = createRoot(host)
})

afterEach(() => {
  root.unmount()
  host.remove()
  vi.restoreAllMocks()
})

const frameOf = (element: HTMLElement = host) => element.querySelector('iframe') as HTMLIFrameElement

/** Shows a mail and waits until it is served. */
async function show(fields: Partial<MailMessage>): Promise<Document> {
  root.render(<MailBody message={makeMessage(fields)} allowRemoteImages />)
  return until(() => {
    const mail = frameOf()?.contentDocument
    return mail?.URL === 'about:srcdoc' && frameOf().clientHeight !== 120 && mail
  })
}

const height = () => frameOf().clientHeight
const frames = async (count: number) => {
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame)
}

test('the frame is as high as the mail, also when the mail changes', async () => {
  const mail = await show({
    html: '<div style="height:300px">Yes.</div><details><summary>More</summary><div style="height:200px"></div></details><div class="gmail_quote" style="height:400px">No?</div>'
  })
  await until(() => height() > 320 && height() < 400)
  const folded = height()
  mail.querySelector<HTMLElement>('[aria-label="Show quoted text"] span')?.click()
  expect(height()).toBe(folded + 400)
  mail.querySelector<HTMLElement>('[aria-label="Hide quoted text"]')?.click()
  expect(height()).toBe(folded)
  mail.querySelector('summary')?.click()
  await until(() => height() === folded + 200)
  mail.querySelector('summary')?.click()
  await until(() => height() === folded)
})

test('all text can be selected, whatever the mail says', async () => {
  const mail = await show({
    html: '<style>#a{user-select:none!important}</style><p id="a">A</p><p style="color:red;-webkit-user-select:none!important">B</p>'
  })
  const all = [...mail.querySelectorAll('p')].map((text) => mail.defaultView?.getComputedStyle(text).userSelect)
  expect(all).toEqual(['text', 'text'])
})

test('the keyboard gets to each link and shows it, whatever the mail says', async () => {
  const mail = await show({
    html: '<style>a:focus{outline:0!important}</style><a href="https://a.test" style="outline:none" tabindex="-1">A</a>'
  })
  const link = mail.links[0] as HTMLAnchorElement
  link.focus()
  expect([link.tabIndex, mail.defaultView?.getComputedStyle(link).outlineStyle]).toEqual([0, 'auto'])
})

test('a mail that was hidden for a while is still where the user had scrolled it', async () => {
  host.style.cssText = 'width:600px;height:300px;overflow-y:auto'
  await show({ html: '<div style="height:900px">Long</div>' })
  await until(() => height() === 900)
  host.scrollTop = 500
  host.hidden = true
  await frames(3)
  host.hidden = false
  await frames(3)
  expect([height(), host.scrollTop]).toEqual([900, 500])
})

test('a mail that sizes itself by its window doesn’t drive the frame up for ever', async () => {
  const mail = await show({ html: '<div style="height:130vh">Look!</div>' })
  await frames(12)
  const settled = height()
  expect(settled).toBeLessThan(700)
  await frames(12)
  expect(height()).toBe(settled)
  // The rest of it can be reached.
  expect(getComputedStyle(mail.documentElement).overflowY).toBe('auto')
})

test('a mail without end scrolls inside, so that the answers below it can be reached', async () => {
  const mail = await show({ html: '<div style="height:30000000px">Long</div>' })
  await frames(3)
  expect(height()).toBe(2_000_000)
  expect(getComputedStyle(mail.documentElement).overflowY).toBe('auto')
})

test('a mail that stays wider has a scroll bar below it and none beside it', async () => {
  const mail = await show({ html: '<div style="width:900px;height:300px">Wide</div>' })
  await until(() => height() > 300)
  const { clientWidth, clientHeight, scrollHeight } = mail.documentElement
  expect([clientWidth, clientHeight]).toEqual([600, scrollHeight])
})

test('a mail wider than the reader gives way, and stops when there is room', async () => {
  const cell = `<td style="min-width:120px">${'x'.repeat(60)}</td>`
  const mail = await show({ html: `<table><tr>${cell.repeat(3)}</tr></table>` })
  await until(() => mail.documentElement.hasAttribute('data-pelliwick-fit'))
  host.style.width = '2400px'
  await until(() => !mail.documentElement.hasAttribute('data-pelliwick-fit'))
})

test('a newsletter made for more room than there is shows whole lines, and gets its width back', async () => {
  host.style.width = '450px'
  const mail = await show({
    html: '<table width="100%"><tr><td align="center"><table width="600"><tr><td width="600">It is on its way to you and will be there on Monday, unless it rains.</td></tr><tr><td><img src="data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkwBADs=" width="590" height="100" style="max-width:1200px"></td></tr><tr><td><table width="160"><tr><td>Track it</td></tr></table></td></tr></table></td></tr></table>'
  })
  const widths = () => [...mail.querySelectorAll('table')].map(({ offsetWidth }) => offsetWidth)
  await until(() => mail.documentElement.scrollWidth === 450)
  expect(Math.max(...widths())).toBeLessThanOrEqual(450)
  expect(widths().at(-1)).toBe(160)
  host.style.width = '800px'
  await until(() => widths()[1] === 600)
})

test.each([
  ['no directions', '<p>نرجو توقيع Contract A قبل يوم الاثنين</p>', true],
  ['directions of its own', '<p dir="ltr">نرجو توقيع Contract A قبل يوم الاثنين</p>', false]
])('an Arabic line of a mail with %s', async (_what, html, fromTheRight) => {
  const text = (await show({ html })).querySelector('p')?.firstChild as Text
  const leftOf = (word: string) => {
    const range = text.ownerDocument.createRange()
    range.setStart(text, text.data.indexOf(word))
    range.setEnd(text, text.data.indexOf(word) + word.length)
    return range.getBoundingClientRect().left
  }
  expect(leftOf('توقيع') > leftOf('Contract')).toBe(fromTheRight)
})

test('images shrink with the reader and keep the shape that the mail gives them', async () => {
  const picture = (width: number, height: number) =>
    `src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='${width}' height='${height}'/>"`
  const mail = await show({
    html: `<img ${picture(1, 1)} width="300" height="8"><img ${picture(1200, 600)} width="1200" height="600">
      <img ${picture(400, 200)} height="50"><img ${picture(400, 200)} width="100"><img ${picture(40, 20)}>
      <img ${picture(1200, 600)} width="1200" height="600" style="width:12.5in;height:6.25in">
      <img ${picture(1200, 600)} style="width:1200px;max-width:1200px">
      <div style="display:flex;height:90px"><img ${picture(80, 80)} style="width:40px;height:40px"></div>
      <img ${picture(1024, 256)} width="1024" height="256" style="width:auto;height:40px">`
  })
  const sizes = () => Array.from(mail.images, ({ width, height }) => [width, height])
  await expect.poll(sizes).toEqual([
    [300, 8],
    [600, 300],
    [100, 50],
    [100, 50],
    [40, 20],
    [600, 300],
    [600, 300],
    [40, 40],
    [160, 40]
  ])
})

test('an image without https is tried once more through the main process', async () => {
  const mail = await show({ html: '<img src="http://a.invalid/a.png"><img src="https://a.invalid/b.png">' })
  const stop = retryFailedHttpImages(mail)
  await until(() => mail.images[0]?.src.startsWith('mail-media://image/'))
  await until(() => mail.images[1]?.complete)
  expect(mail.images[1]?.src).toBe('https://a.invalid/b.png')
  stop()
})

test('the theme changes the open mail without loading it again', async () => {
  const mail = await show({ html: '<p>Hello</p>' })
  expect(mail.documentElement.dataset.theme).toBe('light')
  useTheme.getState().toggle()
  expect(mail.documentElement.dataset.theme).toBe('dark')
  useTheme.getState().toggle()
  expect(frameOf().contentDocument).toBe(mail)
})

const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkwBADs='
const WORDS = 'Many words stand here. '.repeat(5)
const onDarkPaper = (content: string) => `<body bgcolor="#101018">${content}</body>`

test.each([
  ['a mail on white paper', `${WORDS}<img id="photo" src="${PICTURE}">`, ['body', 'photo']],
  ['a dark mail', onDarkPaper(`${WORDS}<b style="background:#fff">Buy</b><img src="${PICTURE}">`), []],
  ['one that is dark by its style sheet', `<style>body{background:#000;color:#fff}</style>${WORDS}`, []],
  [
    'a white sheet on dark paper',
    onDarkPaper(`<div id="sheet" style="background:#fff">${WORDS}<img id="photo" src="${PICTURE}"></div>Imprint`),
    ['sheet', 'photo']
  ],
  [
    'a background picture with a picture in it',
    `<div id="hero" style="background:url(${PICTURE})">Hi<img src="${PICTURE}"></div>${WORDS}`,
    ['body', 'hero']
  ],
  [
    'dark sheets on white paper',
    `<div id="hero" style="background:#000">Black Friday<img src="${PICTURE}"></div>${WORDS}
      <div id="header" style="background:#222"><img src="${PICTURE}"></div><hr style="background:#000">`,
    ['body', 'hero', 'header']
  ],
  [
    'a logo with white behind it on dark paper',
    onDarkPaper(
      `<img src="${PICTURE}" style="background:#fff"><p id="sheet" style="background:#fff">${WORDS}</p>Imprint`
    ),
    ['sheet']
  ],
  ['one behind most of the text', `<div style="background:url(${PICTURE})">${WORDS}</div>Imprint`, ['body']]
])('what the dark theme turns of %s', async (_what, html, turned) => {
  const mail = await show({ html })
  useTheme.getState().toggle()
  const filtered = [...mail.querySelectorAll('*')].filter((element) => getComputedStyle(element).filter !== 'none')
  useTheme.getState().toggle()
  expect(filtered.map(({ id, localName }) => id || localName)).toEqual(turned)
})

test('an image that isn’t there keeps its stated size and shows its words, without the browser’s icon', async () => {
  const mail = await show({
    html: '<img src="cid:late" alt="Logo" width="200" height="80"><img width="1200" height="600">'
  })
  const sizes = () => Array.from(mail.images, ({ offsetWidth, offsetHeight }) => [offsetWidth, offsetHeight])
  await expect.poll(sizes).toEqual([
    [200, 80],
    [600, 300]
  ])
  const logo = mail.images[0] as HTMLImageElement
  expect(getComputedStyle(logo).visibility).toBe('hidden')
  expect(getComputedStyle(logo, '::before')).toMatchObject({ content: '"Logo"', visibility: 'visible' })
  logo.src = PICTURE
  await until(() => getComputedStyle(logo).visibility === 'visible')
})

test('a thousand images that fail are no thousand reasons to measure the mail', async () => {
  const mail = await show({ html: '<img src="cid:none">'.repeat(1000) })
  const measured = vi.spyOn(mail.documentElement, 'getBoundingClientRect')
  for (const image of mail.images) image.dispatchEvent(new Event('error'))
  await frames(2)
  expect(measured.mock.calls.length).toBeLessThan(10)
})

test('links open outside, wherever they stand', async () => {
  const opened = vi.spyOn(getBridge().system, 'openExternal').mockResolvedValue()
  const mail = await show({
    html: `<a href="https://a.test/text"><b>Text</b></a><map name="m"><area href="https://a.test/area"></map>
      <svg><a xlink:href="https://a.test/drawing"><text>Drawing</text></a></svg>
      <a href="file:///etc/passwd">File</a><a href="/index.html">Page</a><a name="here">Here</a>`
  })
  for (const target of mail.querySelectorAll('b, area, text, a')) {
    const click = new MouseEvent('click', { bubbles: true, cancelable: true })
    target.dispatchEvent(click)
    expect(click.defaultPrevented).toBe(target.closest('[href], svg a') !== null)
  }
  mail.querySelector('b')?.dispatchEvent(new MouseEvent('auxclick', { bubbles: true, button: 1 }))
  mail.querySelector('b')?.dispatchEvent(new MouseEvent('auxclick', { bubbles: true, button: 2 }))
  expect(opened.mock.calls.flat()).toEqual([
    'https://a.test/text',
    'https://a.test/text',
    'https://a.test/area',
    'https://a.test/drawing',
    'https://a.test/drawing',
    'https://a.test/text'
  ])
})

test('keys reach the window, those that edit stay in the mail', async () => {
  const mail = await show({ html: '<p>Hello</p><div contenteditable="true">Text</div>' })
  const pressed: string[] = []
  const onKeyDown = (event: KeyboardEvent) => {
    pressed.push(event.key)
    event.preventDefault()
  }
  window.addEventListener('keydown', onKeyDown)
  const press = (selector: string, key: string, modifiers: KeyboardEventInit = {}) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...modifiers })
    mail.querySelector(selector)?.dispatchEvent(event)
    return event.defaultPrevented
  }
  expect(press('p', 'e')).toBe(true)
  expect(press('p', 'Escape')).toBe(true)
  expect(press('p', 'C', { metaKey: true })).toBe(false)
  expect(press('p', 'k', { ctrlKey: true })).toBe(true)
  expect(press('[contenteditable]', 'e')).toBe(false)
  window.removeEventListener('keydown', onKeyDown)
  expect(pressed).toEqual(['e', 'Escape', 'k'])
})

test('the space bar goes to the window, unless it has a button to press', async () => {
  const mail = await show({
    html: '<p>Yes.</p><div class="gmail_quote">On Monday Ann wrote:<blockquote>Lunch?</blockquote></div>'
  })
  const claim = (event: KeyboardEvent) => event.preventDefault()
  window.addEventListener('keydown', claim)
  const isLeftAlone = (target: Element | null) =>
    target?.dispatchEvent(new KeyboardEvent('keydown', { key: ' ', bubbles: true, cancelable: true }))
  const leftAlone = [mail.body, mail.querySelector('button, summary')].map(isLeftAlone)
  window.removeEventListener('keydown', claim)
  expect(leftAlone).toEqual([false, true])
})

test('whoever unfolds a quote by a click reads on with the space bar', async () => {
  const mail = await show({ html: '<p>Yes.</p><div class="gmail_quote">Lunch?</div>' })
  const toggle = mail.querySelector('button')
  toggle?.focus()
  expect(mail.activeElement).toBe(toggle)
  toggle?.dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }))
  expect(mail.activeElement).toBe(mail.body)
})

test('a click into the mail closes what floats over the window', async () => {
  const mail = await show({ html: '<p>Hello</p>' })
  const floating = createRoot(document.body.appendChild(document.createElement('div')))
  floating.render(
    <PopoverRoot defaultOpen>
      <PopoverContent>Choices</PopoverContent>
    </PopoverRoot>
  )
  await until(() => document.querySelector('[role=dialog]'))
  // Radix listens a moment later, or the click that opens would close again.
  await until(() => {
    for (const type of ['pointerdown', 'click']) {
      mail.querySelector('p')?.dispatchEvent(new PointerEvent(type, { bubbles: true }))
    }
    return !document.querySelector('[role=dialog]')
  })
  floating.unmount()
})

test('a late document of an earlier text doesn’t keep the right one from being served', async () => {
  const opened = vi.spyOn(getBridge().system, 'openExternal').mockResolvedValue()
  const frame = document.createElement('iframe')
  frame.sandbox.add('allow-same-origin')
  frame.srcdoc = '<p>Earlier</p>'
  host.append(frame)
  await until(() => frame.contentDocument?.querySelector('p'))
  // With slow images the frame has loaded only much later.
  vi.spyOn(frame, 'addEventListener').mockReturnValue()

  const source = '<a href="https://a.test/">Now</a>'
  const stop = attachMail(frame, source, false)
  frame.srcdoc = source
  const link = await until(() => frame.contentDocument?.querySelector('a'))
  await until(() => {
    link.click()
    return opened.mock.calls.length > 0
  })
  stop()
})

test.each([
  ['plain text', { text: `See ${'A'.repeat(5000)}` }],
  ['HTML with a font of its own', { html: `<p style="font:15px Arial">See ${'A'.repeat(5000)}</p>` }],
  ['many elements', { html: `<p>${`<span>${'A'.repeat(500)}</span>`.repeat(10)}</p>` }]
])('a word without end in %s is set without kerning, which would freeze the window', async (_, body) => {
  const mail = await show(body)
  expect(getComputedStyle(mail.querySelector('pre, p') ?? mail.body).fontKerning).toBe('none')
})

test.each(['text', 'html'])(
  'marks without end on one letter, which would freeze the window, are cut: %s',
  async (part) => {
    const mail = await show({ [part]: `Cafe${'\u0301'.repeat(100_000)}!` })
    expect(mail.body.firstChild?.textContent).toBe(`Cafe${'\u0301'.repeat(30)}!`)
  }
)

test('a body that was cut within its first picture doesn’t show the picture’s data', async () => {
  const mail = await show({ html: '<img src="data:image/png;base64,AAAAAAAA' })
  expect(mail.body.textContent).toBe('')
})
