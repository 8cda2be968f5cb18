/*
 * Covers four separate rules of the desktop shell: how a path becomes a file address, when Alt
 * alone opens the menu, what is withheld from servers, and how the end of `xdg-open` is reported.
 * Plain event emitters and mocks stand for Electron's objects, while the last test starts real
 * shell scripts.
 */
import { EventEmitter } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { keepRequestsAnonymous } from './anonymous-requests.ts'
import { fileAddress } from './file-address.ts'
import { onAltAlone } from './menu-key.ts'
import { xdgOpen } from './xdg-open.ts'

// Only a drive's letter is raised: the `c` after a server name and the `c` folder on Linux stay as
// they are.
test.each([
  ['c:\\mail\\a b\\index.html', 'win32', 'file:///C:/mail/a%20b/index.html'],
  ['\\\\server\\c\\index.html', 'win32', 'file://server/c/index.html'],
  ['/c/index.html', 'linux', 'file:///c/index.html']
] as const)('%s on %s has the address %s', (path, platform, address) => {
  expect(fileAddress(path, platform)).toBe(address)
})

// `+` is a key going down, `-` a key going up. In `+Alt +x -x -Alt +Alt -Alt` the first press is
// spoiled by the x and the second counts, hence 1. A repeat after a click must not make the press
// count again.
test.each([
  ['+Alt -Alt', 1],
  ['+Alt repeat repeat -Alt -Alt', 1],
  ['+Alt +x -x -Alt +Alt -Alt', 1],
  ['+AltGraph -AltGraph', 0],
  ['+Control +Alt -Alt', 0],
  ['+Alt +Shift -Shift -Alt', 0],
  ['+Alt click repeat -Alt', 0],
  ['+Alt blur -Alt', 0]
])('%s opens the menu %i times', (steps, times) => {
  const window = Object.assign(new EventEmitter(), { webContents: new EventEmitter() })
  const open = vi.fn()
  onAltAlone(window as never, open)
  // A case that mentions `+Control` has the modifier set on each of its key events, not just from
  // that step on.
  const press = (input: object) =>
    window.webContents.emit('before-input-event', {}, { control: steps.includes('+Control'), ...input })
  for (const step of steps.split(' ')) {
    if (step === 'blur') window.emit('blur')
    else if (step === 'click') window.webContents.emit('before-mouse-event', {}, { type: 'mouseDown' })
    else if (step === 'repeat') press({ type: 'keyDown', key: 'Alt', isAutoRepeat: true })
    else press({ type: step.startsWith('+') ? 'keyDown' : 'keyUp', key: step.slice(1) })
  }
  expect(open).toHaveBeenCalledTimes(times)
})

test('no certificate and no cookie tells a server who reads', () => {
  const app = new EventEmitter()
  const webRequest = { onBeforeSendHeaders: vi.fn(), onHeadersReceived: vi.fn() }
  keepRequestsAnonymous(app as never, { webRequest } as never)

  const [preventDefault, choose, proceed] = [vi.fn(), vi.fn(), vi.fn()]
  app.emit('select-client-certificate', { preventDefault }, null, 'tracker.example:443', [{}], choose)
  // One call without arguments each: the default choice is prevented, and the answer names no
  // certificate.
  expect([preventDefault.mock.calls, choose.mock.calls]).toEqual([[[]], [[]]])

  // The listener is the second argument of the registration. The odd capitals in both header names
  // show that case does not matter.
  webRequest.onBeforeSendHeaders.mock.lastCall?.[1]({ requestHeaders: { COOKIE: 'id=7', Accept: '*' } }, proceed)
  webRequest.onHeadersReceived.mock.lastCall?.[1]({ responseHeaders: { 'Set-cookie': ['id=7'], Age: ['1'] } }, proceed)
  expect(proceed.mock.calls).toEqual([[{ requestHeaders: { Accept: '*' } }], [{ responseHeaders: { Age: ['1'] } }]])
})

// The sleep outlasts Vitest's default time limit, so the answer has to come while the program
// still runs. It is called by its full path because `PATH` holds nothing but the test's folder.
test.runIf(process.platform === 'linux').each([
  ['ends well', `[ "$1" = '/a b;$(c).pdf' ]`, ''],
  ['stays with the file', '/bin/sleep 10; exit 1', ''],
  ['knows no program', 'exit 3', 'xdg-open ended with 3'],
  ['is missing', null, 'spawn xdg-open ENOENT']
])('an xdg-open that %s is answered for', async (_what, script, failure) => {
  const folder = mkdtempSync(join(tmpdir(), 'pelliwick-path-'))
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  })
  if (script) writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  vi.stubEnv('PATH', folder)
  expect(await xdgOpen('/a b;$(c).pdf')).toBe(failure)
})
