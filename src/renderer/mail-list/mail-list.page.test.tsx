import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../kit/theme.css'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { useApp } from '../state/app.ts'
import { provideDemoBridge } from '../state/bridge.ts'
import { DEFAULT_PREFS } from '../state/preferences.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { putMessages } from '../store/messages.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { makeMessage } from '../testing/make-message.ts'
import { MailListPane } from './mail-list-pane.tsx'

provideDemoBridge(createDemoBridge)

const arrived = (uid: number) => makeMessage({ uid, messageId: `<${uid}@mail.test>`, date: Date.now() - 1e9 + uid })
const row = (uid: number) => page.getByText(`Message ${uid}`, { exact: true })
const topOf = (uid: number) => row(uid).element().getBoundingClientRect().top

let root: Root
beforeEach(async () => {
  await clearDatabase()
  await putMessages(
    db,
    Array.from({ length: 300 }, (_, index) => arrived(index + 1))
  )
  useUi.setState({ tab: 'all' })
  const frame = document.body.appendChild(document.createElement('div'))
  frame.className = 'flex h-[700px]'
  root = createRoot(frame)
  root.render(<MailListPane fill={false} />)
  await expect.element(row(300)).toBeVisible()
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  useUi.setState(useUi.getInitialState())
  useApp.setState({ prefs: DEFAULT_PREFS })
})

async function scrollTo(uid: number): Promise<void> {
  const area = document.querySelector('[data-mail-list-scroll]')
  for (let at = 0; at < 100 && row(uid).query() === null; at++) {
    area?.scrollBy(0, 300)
    await new Promise(requestAnimationFrame)
  }
  await expect.element(row(uid)).toBeInTheDocument()
}

test('new mail shows itself at the top, and moves nothing for someone who has scrolled down', async () => {
  await putMessages(db, [arrived(301)])
  await expect.element(row(301)).toBeVisible()

  await scrollTo(150)
  const before = topOf(150)
  await putMessages(
    db,
    [302, 303, 304].map((uid) => arrived(uid))
  )
  await expect.poll(() => useUi.getState().visibleIds.length).toBe(304)
  expect(topOf(150)).toBeCloseTo(before, 0)
})

test('the mail at the top of the view stays in it when rows become cards', async () => {
  await scrollTo(200)
  row(200).element().scrollIntoView({ block: 'start' })
  await new Promise(requestAnimationFrame)
  useApp.setState({ prefs: { ...DEFAULT_PREFS, listLayout: 'card' } })
  await expect.poll(() => document.querySelector('[data-mail-list-scroll]')?.textContent).toContain('Message 200')
})

test('clicks with the keys held check mail, and what is done acts on all of it', async () => {
  await userEvent.keyboard('{ControlOrMeta>}')
  await row(300).click()
  await userEvent.keyboard('{/ControlOrMeta}{Shift>}')
  await row(297).click()
  await userEvent.keyboard('{/Shift}')
  expect(useUi.getState().checked.ids.size).toBe(4)

  await row(298).click({ button: 'right' })
  await page.getByRole('menuitem', { name: /Star/ }).click()
  await expect.poll(() => db.messages.filter(({ flags }) => flags.flagged).count()).toBe(4)
})
