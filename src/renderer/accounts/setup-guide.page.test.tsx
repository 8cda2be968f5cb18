/*
 * Runs the setup guide in a real browser and checks when it moves on by itself and when it stays
 * put. Each test mounts a fresh root with two steps of one and two seconds, then drives the
 * guide's timeouts by hand and reads the current step from aria-current. The second test switches
 * the browser's reduced-motion setting and expects no timer and no play button.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { cdp, page } from 'vitest/browser'
import '../kit/theme.css'
import { type SceneProps, SetupGuide } from './setup-guide.tsx'

const Scene = ({ play }: SceneProps) => <p>{play ? 'It moves' : 'It stands still'}</p>
const steps = [
  { title: 'First', seconds: 1, Scene },
  { title: 'Second', seconds: 2, Scene }
]
const isCurrent = (title: string) =>
  expect.poll(() => document.querySelector('[aria-current="step"]')?.textContent).toContain(title)
const press = (name: string) => (page.getByRole('button', { name }).element() as HTMLElement).click()
async function preferMotion(value: 'reduce' | 'no-preference') {
  // Listening starts before the setting is sent, so the change can't slip by unseen. The value has
  // to differ from the one in force: without a change there is no event, and the wait would not
  // end.
  const told = new Promise((resolve) => {
    matchMedia('(prefers-reduced-motion)').addEventListener('change', resolve, { once: true })
  })
  await cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value }] })
  await told
}

let root: Root
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  vi.useRealTimers()
  root.unmount()
})

test('the steps follow one another, until one is chosen and stays', async () => {
  root.render(<SetupGuide label="Guide" steps={steps} />)
  await isCurrent('First')
  await vi.advanceTimersByTimeAsync(1000)
  await isCurrent('Second')
  await vi.advanceTimersByTimeAsync(2000)
  await isCurrent('First')

  press('Second')
  await isCurrent('Second')
  await vi.advanceTimersByTimeAsync(60_000)
  await isCurrent('Second')
  press('Play the walkthrough')
  // The guide sets its timer in an effect after the click. Moving the clock before that timer
  // exists would use up time that it never counts.
  await expect.poll(() => vi.getTimerCount()).toBe(1)
  // Playing again gives the step its full two seconds: at 1999 ms it is still current, and one
  // more millisecond moves on.
  await vi.advanceTimersByTimeAsync(1999)
  await isCurrent('Second')
  await vi.advanceTimersByTimeAsync(1)
  await isCurrent('First')
})

test('a quiet screen shows still pictures', async () => {
  await preferMotion('reduce')
  onTestFinished(() => preferMotion('no-preference'))
  root.render(<SetupGuide label="Guide" steps={steps} />)
  await isCurrent('First')
  expect(document.body.textContent).toContain('It stands still')
  expect(vi.getTimerCount()).toBe(0)
  await expect.element(page.getByRole('button', { name: /walkthrough/ })).not.toBeInTheDocument()
  press('Second')
  await isCurrent('Second')
})
