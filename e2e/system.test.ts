import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { AppCommand } from '../src/bridge/system.ts'
import { type Launched, launch, waitFor } from './desktop.ts'

// What the program does with its surroundings: the menus, the notices, the save dialog.

let program: Launched
beforeAll(async () => {
  program = await launch()
})
afterAll(() => program.close())

/** The next command that the page hears after something has happened. */
async function commandAfter(action: () => Promise<void>): Promise<unknown> {
  const { page } = program
  await page.evaluate(() => {
    Object.assign(window, { nextCommand: new Promise((resolve) => pelliwick?.system.onCommand(resolve)) })
  })
  await action()
  return page.evaluate(() => (window as unknown as { nextCommand: Promise<AppCommand> }).nextCommand)
}

test.each<[string, AppCommand]>([
  ['new-message', { type: 'new-message' }],
  ['settings', { type: 'open-settings' }],
  ['reply-all', { type: 'desktop-command', command: 'reply-all' }]
])('the menu’s %s reaches the page', async (id, command) => {
  expect(await commandAfter(() => program.desktop.clickMenu(id))).toEqual(command)
})

// Keys that a test sends to real Electron reach the page alone.
const keys = test.skipIf(process.env.ELECTRON)

keys('a key that the page leaves alone runs the menu’s item, from a mail’s frame, too', async () => {
  const { page } = program
  expect(await commandAfter(() => page.keyboard.press('ControlOrMeta+n'))).toEqual({ type: 'new-message' })

  const frame = await page.evaluateHandle(async () => {
    const mail = Object.assign(document.createElement('iframe'), { sandbox: 'allow-same-origin', srcdoc: '<p>mail' })
    ;(document.querySelector('[role="dialog"]') ?? document.body).append(mail)
    await new Promise((resolve) => mail.addEventListener('load', resolve))
    mail.contentWindow?.focus()
    return mail
  })
  expect(await commandAfter(() => page.keyboard.press('ControlOrMeta+f'))).toEqual({ type: 'focus-search' })
  await frame.evaluate((mail) => mail.remove())
})

keys('a key that a text field or the page has used runs nothing', async () => {
  const { page } = program
  const field = await page.evaluateHandle(() => {
    const input = Object.assign(document.createElement('input'), { value: 'two words' })
    input.addEventListener('keydown', (event) => event.key === 'n' && event.preventDefault())
    ;(document.querySelector('[role="dialog"]') ?? document.body).append(input)
    input.focus()
    return input
  })
  const first = await commandAfter(async () => {
    for (const key of ['Backspace', 'n', 'r']) await page.keyboard.press(`ControlOrMeta+${key}`)
  })
  expect(first).toEqual({ type: 'desktop-command', command: 'reply' })
  expect(await field.inputValue()).not.toBe('two words')
  await field.evaluate((input) => input.remove())
})

test.skipIf(process.env.ELECTRON || process.platform === 'darwin')('Alt alone opens the menus', async () => {
  const { page, desktop } = program
  await page.keyboard.press('Alt+x')
  await page.keyboard.press('Alt')
  await expect.poll(() => desktop.menus).toEqual([['&File', '&Edit', '&View', '&Message', '&Help']])
})

test('a click on a notice opens its mail', async () => {
  const mailId = 'account_1:INBOX:7:42'
  await program.page.evaluate(
    (id) => pelliwick?.system.notify({ title: ' Ada <b> ', body: 'Lunch?', mailId: id }),
    mailId
  )
  const title = process.platform === 'linux' ? 'Ada ‹b›' : 'Ada <b>'
  expect(program.desktop.notices).toEqual([{ title, body: 'Lunch?' }])
  expect(await commandAfter(() => program.desktop.clickNotice(0))).toEqual({ type: 'open-mail', mailId })
})

test('an image is saved where the user says', async () => {
  const { desktop } = program
  const path = join(desktop.userData, 'dot.gif')
  const dot = 'R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='
  await desktop.saveTo(path)
  const items = await desktop.rightClick({
    mediaType: 'image',
    srcURL: `data:image/gif;base64,${dot}`,
    linkURL: 'https://pelliwick.example/',
    selectionText: '',
    editFlags: { canCopy: true } as never
  })
  expect(items).toEqual(['Open Link', 'Copy Link', 'separator', 'Copy Image', 'Save Image…'])
  await desktop.clickMenu('Save Image…')
  await waitFor('the file', () => {
    try {
      return readFileSync(path).toString('base64') === dot
    } catch {
      return false
    }
  })
  expect(desktop.proposed.at(-1)).toMatch(/Downloads.image\.gif$/)
})

test('a redirected image asks for its place once', async () => {
  const server = createServer(({ url }, response) =>
    url === '/moved.gif' ? response.writeHead(302, { Location: '/dot' }).end() : response.end('dot')
  ).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const srcURL = `http://127.0.0.1:${(server.address() as AddressInfo).port}/moved.gif`

  const { desktop } = program
  const path = join(desktop.userData, 'moved.gif')
  const asked = desktop.proposed.length
  await desktop.saveTo(path)
  await desktop.rightClick({ mediaType: 'image', srcURL, linkURL: '', selectionText: '', editFlags: {} as never })
  await desktop.clickMenu('Save Image…')
  await waitFor('the file', () => existsSync(path))
  expect(desktop.proposed.slice(asked)).toEqual([expect.stringMatching(/Downloads.moved\.gif$/)])
})
