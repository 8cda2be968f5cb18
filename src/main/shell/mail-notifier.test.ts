/*
 * Drives the notifier with fake notices: event emitters that record their text when shown, so that
 * a test can emit a click itself and look at the commands sent. Each call of notifierOn starts
 * with empty records.
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { createMailNotifier } from './mail-notifier.ts'

function notifierOn(platform: NodeJS.Platform, isSupported = true) {
  const shown: { readonly title: string; readonly body: string }[] = []
  const send = vi.fn()
  const notices: EventEmitter[] = []
  const notifier = createMailNotifier({
    platform,
    isSupported: () => isSupported,
    create(text) {
      // The text is recorded by show, not by create, so a notice that is made but not shown leaves
      // no trace in the list.
      const notice = Object.assign(new EventEmitter(), { show: () => void shown.push(text) })
      notices.push(notice)
      return notice as never
    },
    showWindow: () => {},
    send
  })
  return { notifier, shown, notices, send }
}

// The blank title is trimmed before its length is checked. 12345678901 has eleven digits where ten
// are allowed, the line break is a control character, and icon is a key that the strict schema
// doesn't know.
test.each([
  [{ title: '  ', body: '' }, 'title: must not be empty'],
  [{ title: 'x'.repeat(201), body: '' }, 'title: must have at most 200 characters'],
  [{ title: 'x', body: 'x'.repeat(501) }, 'body: must have at most 500 characters'],
  [{ title: 'x', body: '', mailId: 'a:INBOX:1:12345678901' }, 'mailId: must be a mail id'],
  [{ title: 'x', body: '', mailId: 'a:IN\nBOX:1:2' }, 'mailId: must be a mail id'],
  [{ title: 'x', body: '', icon: 'file:///etc/passwd' }, 'icon']
])('%j is refused', (request, message) => {
  const { notifier, shown } = notifierOn('linux')
  expect(() => notifier.notify(request)).toThrow(`Invalid notification: `)
  expect(() => notifier.notify(request)).toThrow(message)
  expect(shown).toEqual([])
})

test('only Linux would read markup in a title', () => {
  // The outer spaces go on both systems, since the schema trims the title before the platform
  // matters.
  const request = { title: ' <b>Ada</b> ', body: '' }
  const [linux, mac] = [notifierOn('linux'), notifierOn('darwin')]
  linux.notifier.notify(request)
  mac.notifier.notify(request)
  expect(linux.shown).toEqual([{ title: '‹b›Ada‹/b›', body: '' }])
  expect(mac.shown).toEqual([{ title: '<b>Ada</b>', body: '' }])
})

test('a click opens the mail that the notice is about, if it is about one', () => {
  const { notifier, notices, send } = notifierOn('win32')
  notifier.notify({ title: '3 more', body: '' })
  notifier.notify({ title: 'Ada', body: '', mailId: 'a:gmail:18c0ffee' })
  // Both notices are clicked but one command is expected: without a mailId, a click just shows the
  // window.
  for (const notice of notices) notice.emit('click')
  expect(send.mock.calls).toEqual([[{ type: 'open-mail', mailId: 'a:gmail:18c0ffee' }]])
})

test('a system without notices is no failure', () => {
  // The request is valid, so notify gets past parsing and returns before it creates a notice.
  const { notifier, shown } = notifierOn('linux', false)
  notifier.notify({ title: 'Ada', body: '' })
  expect(shown).toEqual([])
})
