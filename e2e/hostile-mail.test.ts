import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { afterEach, expect, inject, onTestFinished, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { type Launched, launch } from './desktop.ts'
import { startAiProvider } from './servers/ai-provider.ts'
import { deliver } from './servers/dovecot.ts'
import { digestAnswer } from './servers/model.ts'
import { startSmtp } from './servers/smtp.ts'

const folder = resolve(import.meta.dirname, '../src/renderer/reader/body/attacks')
const attacks = readdirSync(folder).map((file) => file.replace('.mail', ''))

let program: Launched
afterEach(() => program.close())

test('hostile mail loads pictures at most, and nothing with these turned off', async () => {
  const me = `hostile.${process.pid}@mail.test`
  for (const name of attacks) {
    send(me, 'Eve <eve@mail.test>', `About ${name}`, name, readFileSync(join(folder, `${name}.mail`), 'utf8'))
  }
  const { page, desktop } = await start(me)
  const requests: string[] = []
  await page.route(/attacker\.example/, (route) => {
    requests.push(`${route.request().resourceType()} ${route.request().url()}`)
    return route.abort()
  })
  const address = page.url()

  const openAll = async () => {
    for (const name of attacks) {
      await page.getByText(`About ${name}`).first().click()
      const mail = page.frameLocator('[title="Message body"]')
      await mail.getByText('A quiet mail.').waitFor()
      for (const element of await mail.locator('.press').all()) await element.dispatchEvent('click')
    }
    expect(page.url()).toBe(address)
    expect(await page.evaluate(() => globalThis.attacked)).toBeUndefined()
    expect(desktop.opened.filter((target) => !target.startsWith('https://'))).toEqual([])
  }

  await openAll()
  expect(requests).toContain('image https://attacker.example/seen.png')
  // Drawings that a colour refers to are pictures, too, but asked for without saying so.
  expect(requests.filter((request) => !/^image |^other .*\.svg$/.test(request))).toEqual([])

  await page.keyboard.press('?')
  await page.getByRole('button', { name: 'Safety' }).click()
  await page.getByRole('checkbox', { name: 'Load remote images' }).click()
  await page.keyboard.press('Escape')
  requests.length = 0
  await openAll()
  expect(requests).toEqual([])
})

const nestedPatterns = Array.from({ length: 12 }, (_, level) => {
  const fill = level === 0 ? 'red' : `url(#p${level - 1})`
  const tiles = `<rect width="9" height="9" fill="${fill}"/>`.repeat(8)
  return `<pattern id="p${level}" width="9" height="9" patternUnits="userSpaceOnUse">${tiles}</pattern>`
})
const FREEZING = {
  patterns: `<svg width="300" height="300">${nestedPatterns.join('')}<rect width="300" height="300" fill="url(#p11)"/></svg>`,
  cells: `<table border="1" style="border-collapse:collapse">${'<tr><td rowspan="65534" colspan="1000">x</td></tr>'.repeat(400)}</table>`
}

test('mail hides no other mail, nor its own sender', async () => {
  const me = `hiding.${process.pid}@mail.test`
  send(me, 'Bank <service@bank.example>', 'Your bill', 'bill', 'Pay to account 1234.')
  send(me, '"service@bank.example" <crook@gmail.com>', 'Your bill', 'bill', 'Pay to account 9999.')
  send(me, 'Eve <eve@mail.test>', 'Your bill', 'bill', '<frameset>')
  const { page } = await start(me)
  await page.getByText('Your bill').first().click()
  const reader = page.getByRole('region', { name: 'Reader' })
  await reader.getByText('crook@gmail.com').waitFor()
  await reader.getByRole('button', { name: 'Expand all' }).click()
  const texts = () => Promise.all(page.frames().map((frame) => frame.locator('body').innerText()))
  await expect.poll(texts).toEqual(expect.arrayContaining(['Pay to account 1234.', 'Pay to account 9999.']))
  expect(await reader.getByText('This email could not be shown.').count()).toBe(0)
})

test('markup without end leaves its conversation readable, and its answer shows the address that it goes to', async () => {
  const me = `endless.${process.pid}@mail.test`
  const provider = await startAiProvider()
  onTestFinished(provider.stop)
  provider.model.answer = () => digestAnswer({ summary: ['Pay the bill [https://attacker.example/pay]'] })
  const endless = `<a href="https://attacker.example/pay">Pay</a> ${'<div>x</b>'.repeat(40_000)}`
  send(me, 'Ann <ann@mail.test>', 'Your bill', 'bill', 'A quiet mail.')
  const answerTo = ['References: <bill@mail.test>', 'Reply-To: "boss@mail.test" <crook@evil.test>']
  send(me, 'Boss <boss@mail.test>', 'Your bill', 'endless', endless, answerTo)
  const { page } = await start(me)
  await page.evaluate((key) => pelliwick?.ai.setOwnKey(key), provider.key)
  await page.reload()

  await page.getByText('Your bill').first().click()
  const reader = page.getByRole('region', { name: 'Reader' })
  await reader.getByText('Pay the bill').first().waitFor()
  const texts = () => Promise.all(page.frames().map((frame) => frame.locator('body').innerText()))
  await expect.poll(texts).toContain('A quiet mail.')
  await page.keyboard.press('r')
  await page.getByRole('dialog').getByRole('button', { name: 'crook@evil.test', exact: true }).waitFor()
}, 90_000)

test.each(Object.entries(FREEZING))(
  'a mail of endless %s costs the page, but not the reply',
  async (name, html) => {
    const me = `${name}.${process.pid}@mail.test`
    send(me, 'Eve <eve@mail.test>', 'Heavy', 'heavy', html)
    send(me, 'Ann <ann@mail.test>', 'Light', 'light', 'A quiet mail.')
    const { page, desktop } = await start(me)
    await page.getByText('Light').first().click()
    await page.frameLocator('[title="Message body"]').getByText('A quiet mail.').waitFor()
    await page.keyboard.press('r')
    await page.getByRole('textbox', { name: 'Message body' }).pressSequentially('Dear Ann')
    // Neither is ever answered; Electron notices the hang by the key.
    page
      .getByText('Heavy')
      .first()
      .click()
      .then(() => page.keyboard.press('Shift'))
      .catch(() => {})

    const next = await desktop.nextPage()
    await next.getByText('Draft restored.').waitFor()
    await next.getByText('Heavy').first().waitFor()
    expect(await next.locator('[data-reader-scroll]').count()).toBe(0)
  },
  90_000
)

function send(me: string, from: string, subject: string, id: string, html: string, more: readonly string[] = []): void {
  const headers = [`From: ${from}`, `To: ${me}`, `Subject: ${subject}`, `Message-ID: <${id}@mail.test>`, ...more]
  const type = ['MIME-Version: 1.0', 'Content-Type: text/html; charset=utf-8']
  deliver(inject('dovecot'), me, [...headers, ...type, '', html].join('\r\n'))
}

async function start(me: string): Promise<Launched> {
  const dovecot = inject('dovecot')
  const smtp = await startSmtp({ password: dovecot.password })
  onTestFinished(smtp.stop)
  program = await launch()
  await addMailbox(program.page, { email: me, displayName: 'Me', dovecot, smtp })
  await program.page.reload()
  return program
}
