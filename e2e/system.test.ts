import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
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
