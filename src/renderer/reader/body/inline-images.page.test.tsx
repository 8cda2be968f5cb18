/*
 * Checks how MailBody obtains the images that a mail links to by content id, and how long their
 * object addresses last. The bridge's download is replaced by a spy, and the results are read back
 * from the images in the rendered frames. The cache behind it is module state that outlives a
 * test, so each mail made here gets a uid of its own.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { InlineContent } from '../../../bridge/mail.ts'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { createDemoBridge } from '../../demo/demo-bridge.ts'
import { getBridge, provideDemoBridge } from '../../state/bridge.ts'
import { db } from '../../store/database.ts'
import { putMessages } from '../../store/messages.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { until } from '../../testing/until.ts'
import { inlineImagesToLoad } from './inline-images.ts'
import { MailBody } from './mail-body.tsx'

const DOT = Uint8Array.from(atob('R0lGODlhAQABAIAAAAUEBAAAACwAAAAAAQABAAACAkQBADs='), (byte) => byte.charCodeAt(0))
const ATTACHMENT = { id: '1', filename: 'a.gif', contentType: 'image/gif', size: 35, cid: 'dot', inline: true }

let root: Root
let uid = 0

beforeEach(() => {
  provideDemoBridge(createDemoBridge)
  const host = document.createElement('div')
  document.body.append(host)
  root = createRoot(host)
})

afterEach(() => {
  root.unmount()
  vi.restoreAllMocks()
})

function makeMail(fields: Partial<MailMessage> = {}): MailMessage {
  uid++
  return makeMessage({ uid, html: '<img src="cid:dot" width="20">', attachments: [ATTACHMENT], ...fields })
}

/**
 * Called with no mails it renders an empty list, which takes the frames off the page.
 */
const show = (...mails: readonly MailMessage[]) =>
  root.render(mails.map((mail) => <MailBody key={mail.id} message={mail} allowRemoteImages={false} />))

const shownImages = () =>
  Array.from(document.querySelectorAll('iframe'), (frame) => frame.contentDocument?.querySelector('img'))

/**
 * The natural width comes from the decoded picture, not from the width attribute of 20, so a
 * broken address doesn't pass.
 */
const allShown = (count: number) =>
  until(() => {
    const images = shownImages()
    return (
      images.length === count && images.every((image) => image?.src.startsWith('blob:') && image.naturalWidth === 1)
    )
  })

const serve = (content: Partial<InlineContent> = {}) =>
  vi
    .spyOn(getBridge().mail, 'fetchInlineContent')
    .mockResolvedValue({ images: [{ cid: 'dot', contentType: 'image/gif', data: DOT }], ...content })

test('what a mail links to is asked for, once', async () => {
  const fetched = serve()
  const mail = makeMail()
  show(mail)
  await allShown(1)
  show()
  show(mail)
  await allShown(1)
  expect(fetched).toHaveBeenCalledTimes(1)
  // The other fields, such as the random requestId, are left out of the comparison.
  expect(fetched.mock.calls[0]?.[0]).toMatchObject({ cids: ['dot'], body: false, uid: mail.uid })
})

test('only linked images are wanted, in order and not without end', () => {
  const linked = Array.from({ length: 600 }, (_, index) => `cid-${index}`)
  // Reversed, so that the expected order can only come from the links in the HTML. Of 600 links,
  // cid-0 to cid-499 are kept.
  const attachments = [...linked].reverse().map((cid) => ({ ...ATTACHMENT, cid }))
  const html = linked.map((cid) => `<img src="cid:${cid}">`).join('')
  expect(inlineImagesToLoad({ html, attachments }).cids).toEqual(linked.slice(0, 500))
  const pdf = { ...ATTACHMENT, contentType: 'application/pdf' }
  expect(inlineImagesToLoad({ html: '<img src="cid:dot">', attachments: [pdf] }).cids).toEqual([])
})

test('images on screen stay, however many mails show some; afterwards the oldest go', async () => {
  serve()
  const revoked = vi.spyOn(URL, 'revokeObjectURL')
  const mails = Array.from({ length: 15 }, () => makeMail())
  show(...mails)
  await allShown(15)
  // The type is appended to the address for the image but cut off before revoking, so it has to go
  // here for the two to match.
  const addresses = shownImages().map((image) => image?.src.replace('#image/gif', ''))
  expect(revoked.mock.calls.flat().filter((address) => addresses.includes(address))).toEqual([])
  show(...mails.slice(14))
  // With one mail still on screen, the 15 kept are brought down to the limit of 12, so the three
  // oldest lose their addresses. The filter leaves out addresses from earlier tests.
  await until(() => revoked.mock.calls.flat().filter((address) => addresses.includes(address)).length === 3)
  await allShown(1)
})

test('a download that nobody waits for is cancelled, a failed one tried again', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  const cancelled = vi.spyOn(getBridge().mail, 'cancelInlineContent').mockResolvedValue()
  // Holds the reject function of the latest download, which stays pending until a test step calls
  // it.
  let fail = (_error: Error) => {}
  const fetched = vi
    .spyOn(getBridge().mail, 'fetchInlineContent')
    .mockImplementation(() => new Promise((_resolve, reject) => (fail = reject)))
  const mail = makeMail()
  show(mail)
  await until(() => fetched.mock.calls.length === 1)
  show()
  // The cancellation comes from a timeout after the frame has gone, and only if no other frame
  // shows the mail by then.
  await until(() => cancelled.mock.calls.length === 1)
  expect(cancelled).toHaveBeenCalledWith(fetched.mock.calls[0]?.[0].requestId)
  fail(new Error('Cancelled'))

  show(mail)
  // Loads for one mail are chained, so this download starts only once the cancelled one has
  // failed. That failure marked no content id as asked, which is why dot is fetched again.
  await until(() => fetched.mock.calls.length === 2)
  expect(warned).not.toHaveBeenCalled()
  fail(new Error('No connection'))
  await until(() => warned.mock.calls.length === 1)
})

test('a body that was cut in the midst of its images is built anew and stored', async () => {
  // Long enough to count as cut, with a data image that never ends. It has no cid links, so only
  // the body is asked for.
  const html = `<img src="data:image/png;base64,${'A'.repeat(2 * 1024 * 1024)}`
  const mail = makeMail({ html })
  await putMessages(db, [mail])
  const fetched = serve({ body: { html: '<img src="cid:dot">' } })
  show(mail)
  await until(async () => (await db.bodies.get(mail.id))?.html === '<img src="cid:dot">')
  expect(fetched.mock.calls[0]?.[0]).toMatchObject({ cids: [], body: true })
  // The rebuilt body's own links were noted as asked for when it came, so showing it needs no
  // second download.
  show({ ...mail, html: '<img src="cid:dot">' })
  await allShown(1)
  expect(fetched).toHaveBeenCalledTimes(1)
})
