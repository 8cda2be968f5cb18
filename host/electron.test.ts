/*
 * Drives a small program through its page and checks what the bridge's requests, answers and
 * pushes look like from there. One program is launched before the tests and closed after them, and
 * they all use its page, so what one test leaves there, such as an added frame, is still there for
 * the next unless the page reloads. Most checks are worked out in the page, and only plain results
 * come back through Playwright.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Launched, launch, waitFor } from '../e2e/desktop.ts'

// What the program relies on of the platform's messages between processes. The same tests pass on real Electron.

declare global {
  interface Window {
    readonly probe: {
      echo(value: unknown): Promise<unknown>
      invoke(channel: string): Promise<unknown>
      heard(): readonly number[]
    }
  }
}

let program: Launched
beforeAll(async () => {
  program = await launch({ program: 'host/probe' })
}, 30_000)
afterAll(() => program.close())

/** Sends a value to the main process and back, and describes what arrives. */
const roundTrip = (code: string) =>
  program.page.evaluate(async (source) => {
    // Described in the page, so that Playwright's own way of carrying results can't hide a
    // difference. Bytes and dates are tested before plain objects, as they are objects too: a date
    // has no entries and would come out as an empty list.
    const describe = (value: unknown): unknown => {
      if (value instanceof Uint8Array) return `bytes ${value.join()}`
      if (value instanceof Date) return `date ${value.getTime()}`
      if (Array.isArray(value)) return value.map(describe)
      if (typeof value === 'object' && value !== null) {
        // Entries keep a key whose value is undefined, so a key lost on the way shows.
        return Object.entries(value).map(([key, each]) => [key, describe(each)])
      }
      return String(value)
    }
    // Only source text goes to the page; the value itself is made there and first travels through
    // the bridge.
    const value = new Function(`return ${source}`)()
    return describe(await window.probe.echo(value))
  }, code)

// The byte case is a view into a longer buffer: only 255 may arrive, not the 0 before it. The
// object with a `$` key must come back as the plain object it is.
test.each([
  [
    '({ a: undefined, c: null })',
    [
      ['a', 'undefined'],
      ['c', 'null']
    ]
  ],
  ['[1.5, NaN, -Infinity, "ä😀", true]', ['1.5', 'NaN', '-Infinity', 'ä😀', 'true']],
  ['new Uint8Array([0, 255]).subarray(1)', 'bytes 255'],
  ['new Date(5)', 'date 5'],
  [
    '({ $: "bytes", value: "x" })',
    [
      ['$', 'bytes'],
      ['value', 'x']
    ]
  ],
  ['undefined', 'undefined']
])('%s crosses both ways unchanged', async (code, described) => {
  expect(await roundTrip(code)).toEqual(described)
})

test('large requests and answers arrive whole', async () => {
  const length = await program.page.evaluate(async () => {
    // In base64 this is 6,666,668 characters, so it takes seven slices of 1,048,576 each way.
    const bytes = new Uint8Array(5_000_000).fill(7)
    const answer = (await window.probe.echo(bytes)) as Uint8Array
    return answer.length === bytes.length && answer.every((byte) => byte === 7)
  })
  expect(length).toBe(true)
})

test('a reload in the middle of requests spoils none of the next page', async () => {
  const { page } = program
  for (let round = 0; round < 3; round++) {
    // The wait for `load` begins before the reload, which could otherwise finish unheard.
    await Promise.all([
      page.waitForEvent('load'),
      page.evaluate(() => {
        // Each text is longer than one slice, so the page is left while requests are still partly
        // sent.
        for (let count = 0; count < 5; count++) void window.probe.echo('x'.repeat(1_500_000))
        location.reload()
      })
    ])
    // Different numbers show that each answer reaches its own request.
    expect(await page.evaluate(() => Promise.all([1, 2, 3, 4, 5].map(window.probe.echo)))).toEqual([1, 2, 3, 4, 5])
  }
})

test('failures keep their words behind the transport’s own', async () => {
  // Caught in the page, because an error that leaves `evaluate` gets Playwright's words added.
  const failure = (channel: string) =>
    program.page.evaluate((name) => window.probe.invoke(name).catch((error: Error) => error.message), channel)
  expect(await failure('probe:fail')).toBe("Error invoking remote method 'probe:fail': TypeError: no such thing")
  expect(await failure('probe:none')).toBe(
    "Error invoking remote method 'probe:none': Error: No handler registered for 'probe:none'"
  )
})

test('pushes arrive in order, the large before the small that follows it', async () => {
  await program.page.evaluate(() => window.probe.invoke('probe:push'))
  const heard = () => program.page.evaluate(() => window.probe.heard())
  // The request's answer may come before the pushes do, so their number is polled.
  await waitFor('three pushes', async () => (await heard()).length === 3)
  expect(await heard()).toEqual([1, 3_000_000, 3])
})

test('the bridge script runs in the main frame only', async () => {
  // A `srcdoc` frame shares the page's origin, so the page may look into its window.
  const inFrame = await program.page.evaluate(async () => {
    const frame = document.createElement('iframe')
    frame.srcdoc = '<p>mail</p>'
    document.body.append(frame)
    await new Promise((resolve) => frame.addEventListener('load', resolve))
    return frame.contentWindow !== null && 'probe' in frame.contentWindow
  })
  expect(inFrame).toBe(false)
})

test('pictures of an own scheme show, in sandboxed frames, too', async () => {
  const widths = await program.page.evaluate(async () => {
    const frame = document.createElement('iframe')
    // Without `allow-scripts` the frame runs none, but the page can still reach its document to
    // add a picture.
    frame.sandbox.add('allow-same-origin')
    frame.srcdoc = '<p>mail</p>'
    document.body.append(frame)
    await new Promise((resolve) => frame.addEventListener('load', resolve))
    const widthOf = async (place: Document | null, address: string) => {
      const image = place?.createElement('img')
      if (!image) return null
      image.src = address
      place?.body.append(image)
      // A picture that can't be loaded makes `decode` reject, which counts as width 0; null would
      // mean there was no document.
      return image.decode().then(
        () => image.naturalWidth,
        () => 0
      )
    }
    return [
      await widthOf(document, 'probe://pictures/Dot-1'),
      await widthOf(frame.contentDocument, 'probe://pictures/Dot-1'),
      await widthOf(document, 'probe://pictures/other')
    ]
  })
  expect(widths).toEqual([7, 7, 0])
})
