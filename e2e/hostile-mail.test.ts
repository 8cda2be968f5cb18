import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { afterEach, expect, inject, onTestFinished, test } from 'vitest'
import { type Launched, launch } from './desktop.ts'
import { deliver } from './servers/dovecot.ts'
import { startSmtp } from './servers/smtp.ts'

const folder = resolve(import.meta.dirname, '../src/renderer/reader/body/attacks')
const attacks = readdirSync(folder).map((file) => file.replace('.mail', ''))

let program: Launched
afterEach(() => program.close())

test('hostile mail loads pictures at most, and nothing with these turned off', async () => {
  const dovecot = inject('dovecot')
  const me = `hostile.${process.pid}@mail.test`
  for (const name of attacks) {
    const html = readFileSync(join(folder, `${name}.mail`), 'utf8')
    const headers = [
      'From: Eve <eve@mail.test>',
      `To: ${me}`,
      `Subject: About ${name}`,
      `Message-ID: <${name}@mail.test>`
    ]
    const type = ['MIME-Version: 1.0', 'Content-Type: text/html; charset=utf-8']
    deliver(dovecot, me, [...headers, ...type, '', html].join('\r\n'))
  }

  const smtp = await startSmtp({ password: dovecot.password })
  onTestFinished(smtp.stop)
  program = await launch()
  const { page, desktop } = program
  const requests: string[] = []
  await page.route(/attacker\.example/, (route) => {
    requests.push(`${route.request().resourceType()} ${route.request().url()}`)
    return route.abort()
  })
  await page.evaluate((input) => pelliwick?.accounts.add(input), {
    email: me,
    displayName: 'Me',
    password: dovecot.password,
    provider: 'imap' as const,
    imap: { host: dovecot.host, port: dovecot.imapsPort, secure: true },
    smtp: { host: smtp.host, port: smtp.port, secure: false }
  })
  await page.reload()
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
