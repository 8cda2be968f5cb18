import { mkdirSync, mkdtempSync, rmdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { type Launched, launch, waitFor } from './desktop.ts'

let program: Launched
afterEach(() => program.close())

test('the window shows the page, which reaches the main process', async () => {
  program = await launch()
  const { page, desktop } = program
  await expect.poll(() => page.title()).toBe('Pelliwick')
  expect(await page.evaluate(() => pelliwick?.accounts.list())).toEqual([])

  await page.evaluate(() => pelliwick?.system.openExternal('https://pelliwick.example/help'))
  expect(desktop.opened).toEqual(['https://pelliwick.example/help'])
  await expect(page.evaluate(() => pelliwick?.system.openExternal('file:///etc/passwd'))).rejects.toThrow(
    'Only web and mailto links can be opened.'
  )
  const endless = `https://pelliwick.example/${'a'.repeat(4096)}`
  await expect(page.evaluate((url) => pelliwick?.system.openExternal(url), endless)).rejects.toThrow('too long')
})

test('every request of the bridge has somebody who answers it', async () => {
  program = await launch()
  const failures = await program.page.evaluate(async () => {
    const requestsOf = (group: object): (() => Promise<unknown>)[] =>
      Object.entries(group).flatMap(([name, member]) => {
        if (typeof member === 'object') return requestsOf(member)
        return typeof member === 'function' && !/^on[A-Z]/.test(name) ? [member] : []
      })
    const answers = await Promise.allSettled(requestsOf(pelliwick ?? {}).map((request) => request()))
    return answers.flatMap((answer) => (answer.status === 'rejected' ? [String(answer.reason)] : []))
  })
  // Most are refused for want of arguments, which only a handler can tell.
  expect(failures.join()).toContain('Invalid request')
  expect(failures.filter((failure) => failure.includes('Nothing answers'))).toEqual([])
})

test('a frame inside the page is refused, though it shares the origin', async () => {
  program = await launch()
  const answer = program.page.evaluate(async () => {
    const frame = document.createElement('iframe')
    frame.srcdoc = '<p>mail</p>'
    document.body.append(frame)
    await new Promise((resolve) => frame.addEventListener('load', resolve))
    const inside = frame.contentWindow as unknown as { __host?: (message: object) => Promise<{ text: string }> }
    return inside.__host?.({ type: 'invoke', id: '1', channel: 'accounts:list', text: '[]' })
  })
  expect((await answer)?.text).toContain('Blocked a request from an untrusted page.')
})

test('links and foreign addresses open in the browser, never in the window', async () => {
  program = await launch()
  const { page, desktop } = program
  const before = page.url()
  await page.evaluate(() => window.location.assign('https://elsewhere.example/'))
  await waitFor('the browser', () => desktop.opened.includes('https://elsewhere.example/'))
  expect(page.url()).toBe(before)
})

test('a second start only calls the first, and a quit ends the program', async () => {
  program = await launch()
  const second = launch({ userData: program.desktop.userData })
  await expect(second).rejects.toThrow('The program ended at once')
  program.desktop.act('quit')
  await program.desktop.ended()
})

test('sidebar and list stand still from the first paint on', async () => {
  program = await launch()
  const { page } = program
  await page.getByRole('button', { name: /^Show sidebar/ }).click()
  await page.getByRole('button', { name: /^Hide sidebar/ }).waitFor()
  await page.addInitScript(() => {
    const widths = new Set<number>()
    Object.assign(globalThis, { widths })
    new MutationObserver(() => {
      const sidebar = document.querySelector('aside')
      if (sidebar) widths.add(sidebar.offsetWidth)
    }).observe(document, { childList: true, subtree: true, attributes: true })
    // A busy machine may take longer for the database than the page waits.
    const { setTimeout: after } = globalThis
    Object.assign(globalThis, { setTimeout: (run: () => void, ms = 0) => after(run, ms === 200 ? 10_000 : ms) })
  })
  await page.reload()
  await page.getByText('Add an account to get started.').waitFor()
  expect(await page.evaluate('widths.size')).toBe(1)
})

test('accounts that can’t be read don’t look as if there were none, and can be tried again', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'pelliwick-'))
  const unreadable = join(userData, 'accounts.json')
  mkdirSync(unreadable)
  program = await launch({ userData })
  const list = program.page.getByTestId('mail-list')
  await list.getByRole('alert').waitFor()
  expect(await list.getByText('Add an account to get started.').count()).toBe(0)

  rmdirSync(unreadable)
  await list.getByRole('button', { name: 'Try again' }).click()
  await list.getByText('Add an account to get started.').waitFor()
})
