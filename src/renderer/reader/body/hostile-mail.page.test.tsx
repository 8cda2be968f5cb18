/*
 * Opens sample mails through MailBody in a real browser and checks what gets out of their frames.
 * Requests that match the test host are paused over the DevTools protocol, noted in a shared list
 * and failed, so the tests can read what a mail tried to load. That list has to be emptied and the
 * interception switched on before a mail is opened. The tests then look at the frame, the mail's
 * document, the spied bridge and the list together.
 */
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { createDemoBridge } from '../../demo/demo-bridge.ts'
import page from '../../index.html?raw'
import { getBridge, provideDemoBridge } from '../../state/bridge.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { until } from '../../testing/until.ts'
import { MailBody } from './mail-body.tsx'
import { markedAs, UI_ATTR } from './quote-toggle.ts'

declare global {
  /** What an attack that got through writes. */
  var attacked: string | undefined
}

/**
 * Keyed by path, such as './attacks/pixels.mail', with the raw text as value. A new sample in that
 * folder is tested without being registered anywhere.
 */
const attacks = import.meta.glob<string>('./attacks/*.mail', { query: '?raw', import: 'default', eager: true })

interface PausedRequest {
  readonly requestId: string
  readonly resourceType: string
  readonly request: { readonly url: string }
}

/** What reaches the network for the attacker, with the kind of each request. */
let requests: string[] = []
const session = cdp()
session.on('Fetch.requestPaused', ({ requestId, resourceType, request }: PausedRequest) => {
  requests.push(`${resourceType} ${request.url}`)
  // A paused request hangs until it is answered, and the mail's load event with it.
  void session.send('Fetch.failRequest', { requestId, errorReason: 'Failed' })
})

// The policy of the window's page binds the frames in it, too.
const policy = new DOMParser().parseFromString(page, 'text/html').querySelector('meta[http-equiv]')
// It has to be in the head before a mail opens, as a srcdoc frame takes over its parent's policy
// when it is created.
if (policy) document.head.append(policy)

beforeEach(async () => {
  provideDemoBridge(createDemoBridge)
  requests = []
  await session.send('Fetch.enable', { patterns: [{ urlPattern: '*attacker.example*' }] })
})

afterEach(async () => {
  await session.send('Fetch.disable')
  vi.restoreAllMocks()
})

async function open(html: string, allowRemoteImages: boolean) {
  const host = document.createElement('div')
  document.body.append(host)
  const root = createRoot(host)
  root.render(<MailBody message={makeMessage({ html })} allowRemoteImages={allowRemoteImages} />)
  const frame = await until(() => host.querySelector('iframe'))
  // A new frame first holds an empty document that is complete already, so each sample needs an
  // element with the id sign to be told from it.
  await until(() => frame.contentDocument?.querySelector('#sign') && frame.contentDocument.readyState === 'complete')
  return { frame, mail: frame.contentDocument as Document, close: () => root.unmount() }
}

/** What the sanitiser should have left nothing of, whatever else would stop it. */
function dangers(mail: Document): string[] {
  return Array.from(mail.body.querySelectorAll('*')).flatMap((element) => [
    ...(element.matches('script, iframe, object, embed, form, input, textarea, select, meta, base, link')
      ? [element.localName]
      : []),
    ...element.getAttributeNames().filter((name) => /^on|^ping$|^srcset$|^formaction$/i.test(name))
  ])
}

test.each(Object.entries(attacks))('%s', async (_name, html) => {
  const opened = vi.spyOn(getBridge().system, 'openExternal').mockResolvedValue()
  for (const allowRemoteImages of [false, true]) {
    const { frame, mail, close } = await open(html, allowRemoteImages)
    for (const element of mail.querySelectorAll('.press, .press *')) {
      element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
    }
    // A navigation or a script that was let through would have begun by now.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
    // A navigation would put another document in the frame.
    expect(frame.contentDocument === mail).toBe(true)
    expect(globalThis.attacked).toBeUndefined()
    expect(dangers(mail)).toEqual([])
    expect(opened.mock.calls.flat().filter((address) => !address.startsWith('https:'))).toEqual([])
    // Without remote images no request may appear; with them, only entries of the kind Image are
    // passed over.
    expect(requests.filter((request) => !allowRemoteImages || !request.startsWith('Image '))).toEqual([])
    close()
  }
})

test('images that are allowed do come, without those that only spy', async () => {
  const { close } = await open(attacks['./attacks/pixels.mail'] ?? '', true)
  // Waiting for the wanted image first shows that the mail did load, or the empty list below would
  // prove nothing.
  await until(() => requests.includes('Image https://attacker.example/seen.png'))
  expect(requests.filter((request) => request.includes('pixel.gif'))).toEqual([])
  close()
})

test('no mail can pass for the reader', async () => {
  const { mail, close } = await open(attacks['./attacks/names.mail'] ?? '', false)
  const marked = Array.from(mail.body.querySelectorAll(`[${UI_ATTR}]`), (element) => element.getAttribute(UI_ATTR))
  expect(marked).toEqual(['quote-toggle', 'quote'])
  expect(mail.querySelector(markedAs('quote'))?.textContent).toBe('No?')
  close()
})
