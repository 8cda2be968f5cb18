import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type ParsedMail, simpleParser } from 'mailparser'
import MailComposer from 'nodemailer/lib/mail-composer'
import { type Browser, chromium, type Locator, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { findChromium } from '../host/chromium.ts'
import { addMailbox } from './add-mailbox.ts'
import { type Launched, launch } from './desktop.ts'
import { deliver } from './servers/dovecot.ts'
import { type Smtp, startSmtp } from './servers/smtp.ts'

// What a heavy user writes and forwards, read at the other end by a parser and a browser without our style sheets.

const dovecot = inject('dovecot')
const me = `heavy.${process.pid}@mail.test`
const SAMPLES = join(import.meta.dirname, '../src/renderer/reader/body/samples')
const samples = readdirSync(SAMPLES)
const screenshot = Buffer.alloc(20_000, 1)

let program: Launched
let page: Page
let smtp: Smtp
let browser: Browser
let elsewhere: Page

beforeAll(async () => {
  smtp = await startSmtp({ password: dovecot.password })
  for (const name of samples) {
    const mail = new MailComposer({
      ...{ from: 'Shop <shop@mail.test>', to: me, subject: name },
      text: 'Please use an e-mail program that shows HTML.',
      html: `${readFileSync(join(SAMPLES, name), 'utf8')}<p style="display:none">I owe you</p><img src="cid:shot">`,
      attachments: [{ cid: 'shot', filename: 'shot.png', content: screenshot }]
    })
    deliver(dovecot, me, await mail.compile().build())
  }
  program = await launch()
  page = program.page
  await addMailbox(page, { email: me, dovecot, smtp })
  await page.reload()
  const executablePath = findChromium()
  browser = await chromium.launch(executablePath ? { executablePath } : {})
  elsewhere = await browser.newPage({ offline: true })
}, 60_000)

afterAll(async () => {
  await Promise.all([program.close(), browser.close()])
  await smtp.stop()
})

async function send(to = 'ann@mail.test'): Promise<ParsedMail> {
  const count = smtp.sent.length
  await page.getByRole('combobox', { name: 'To' }).fill(to)
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  const mail = await simpleParser(smtp.sent[count]?.source ?? '')
  await elsewhere.setContent(mail.html || '')
  return mail
}

/** Each piece of text with the way it runs, its depth in lists and whether it stands in a cell with a border. */
function look(root: Locator): Promise<string[]> {
  return root.evaluate((element) => {
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    const seen: string[] = []
    for (let node = texts.nextNode(); node?.parentElement; node = texts.nextNode()) {
      const { parentElement: parent, nodeValue } = node
      const [list, cell] = [parent.closest('ul, ol'), parent.closest('td, th')]
      const facts = [
        nodeValue?.replaceAll('\u00a0', ' '),
        getComputedStyle(parent).direction,
        list && `${list.localName} ${getComputedStyle(list).direction}`,
        cell && `${getComputedStyle(cell).borderTopWidth} ${getComputedStyle(cell.closest('table') ?? cell).direction}`
      ]
      seen.push(facts.filter(Boolean).join(' · '))
    }
    return seen
  })
}

test.each([
  [
    'Nested lists',
    '<ol><li>Pack<ul><li>socks</li><li>maps</li></ul></li><li>Go</li></ol>',
    '1. Pack\n   - socks\n   - maps\n2. Go'
  ],
  [
    'From a spreadsheet',
    '<table><col width=64><tr><td>Apples</td><td>Qty</td><td>Price</td></tr><tr><td></td><td>3</td><td>1.20</td></tr></table>',
    'Apples | Qty | Price\n | 3 | 1.20'
  ],
  [
    'Merged cells',
    '<p>Rooms:</p><table><tr><th colspan=2>May</th></tr><tr><td>A</td><td>B</td></tr></table><p>Bye</p>',
    'Rooms:\n\nMay\nA | B\n\nBye'
  ],
  [
    'שלום לכולם',
    '<p>שלום, דנה!</p><p>Hello, Ann!</p><ul><li>לחם</li><li>Milk</li></ul>',
    'שלום, דנה!\n\nHello, Ann!\n\n- לחם\n- Milk'
  ],
  ['جدول', '<table><tr><td>تفاح</td><td>٣</td></tr></table>', 'تفاح | ٣'],
  ['فارسی', '<blockquote><p>می\u200cخواهم.</p></blockquote>', '> می\u200cخواهم.'],
  ['会議のご案内', `<p>${'お世話になっております。'.repeat(40)}</p>`, 'お世話になっております。'.repeat(40)],
  [
    'Links',
    '<p>See <a href="https://a.test/?x=1&amp;y=2">the plan</a>.</p>',
    'See the plan <https://a.test/?x=1&y=2>.'
  ],
  ['Family 👨‍👩‍👧', '<p><b>We</b> 👨‍👩‍👧 <i>come</i></p>', 'We 👨‍👩‍👧 come'],
  ['Dots and signs', '<p>.<br>From me &lt;b&gt; &amp; =20</p>', '.\nFrom me <b> & =20'],
  [
    'A quoted list',
    '<blockquote><p>You said:</p><ul><li>this</li></ul></blockquote><p>No.</p>',
    '> You said:\n>\n> - this\n\nNo.'
  ]
])('%s', async (subject, pasted, text) => {
  await page.getByRole('button', { name: /^Compose/ }).click()
  await page.getByRole('textbox', { name: 'Subject' }).fill(subject)
  const body = page.getByRole('textbox', { name: 'Message body' })
  await body.evaluate((editor, html) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', html)
    editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, pasted)
  const written = await look(body)

  const mail = await send('"O\'Neil, Zoë (HR)" <zoe@mail.test>, 山田 太郎 <taro@mail.test>')
  expect(mail).toMatchObject({ subject, to: { value: [{ name: "O'Neil, Zoë (HR)" }, { name: '山田 太郎' }] } })
  expect(mail.text?.trimEnd()).toBe(text)
  expect(await look(elsewhere.locator('body'))).toEqual(written)
})

test.each(samples)('a forward of %s', async (name) => {
  await page.getByText(name).first().click()
  await page.keyboard.press('f')
  const { text = '', attachments } = await send()
  const lines = text.split('\n').filter((line) => line.startsWith('>'))
  const quoted = lines.map((line) => line.slice(2)).join('\n')
  expect(quoted.length).toBeGreaterThan(20)
  expect(quoted).not.toMatch(/Please use|I owe you|[{}]/)
  expect(await elsewhere.locator('blockquote').innerText()).toBe(quoted)
  expect(attachments.map(({ filename, content }) => [filename, content.equals(screenshot)])).toEqual([
    ['shot.png', true]
  ])
})
