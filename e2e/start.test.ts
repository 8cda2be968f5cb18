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
