import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../kit/theme.css'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { useApp } from '../state/app.ts'
import { provideDemoBridge } from '../state/bridge.ts'
import { DEFAULT_PREFS } from '../state/preferences.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { deleteMessages, putMessages } from '../store/messages.ts'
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

const isInView = (uid: number) => {
  const area = document.querySelector('[data-mail-list-scroll]')?.getBoundingClientRect()
  const place = row(uid).query()?.getBoundingClientRect()
  return place !== undefined && area !== undefined && place.top > area.top && place.bottom < area.bottom
}

/** So long after the last movement the list still takes itself for scrolling, and measures its lines later. */
const SCROLLING_MS = 150

async function scrollTo(uid: number): Promise<void> {
  const area = document.querySelector('[data-mail-list-scroll]')
  // Rows turn out higher or lower than expected once they are drawn, so this may take some steps.
  await expect
    .poll(() => {
      const place = row(uid).query()
      if (place) place.scrollIntoView({ block: 'center' })
      else area?.scrollTo(0, (area.scrollHeight * (300 - uid)) / 300)
      return isInView(uid)
    })
    .toBe(true)
  let last: number | undefined
  await expect
    .poll(async () => {
      await new Promise(requestAnimationFrame)
      const rests = last === topOf(uid)
      last = topOf(uid)
      return rests
    })
    .toBe(true)
  const restsSince = performance.now()
  await expect.poll(() => performance.now() - restsSince).toBeGreaterThan(SCROLLING_MS)
}

test('new mail shows itself at the top, moves nothing for someone who has scrolled down, and begins the next list', async () => {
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

  useUi.getState().setTab('unread')
  await expect.poll(() => isInView(304)).toBe(true)
})

test('thousands of lines down, the view holds and the lines fit as they do near the top', async () => {
  await scrollTo(150)
  const before = topOf(150)
  await putMessages(
    db,
    Array.from({ length: 2000 }, (_, index) => arrived(301 + index))
  )
  await expect.poll(() => useUi.getState().visibleIds.length).toBe(2300)
  await expect.poll(() => topOf(150)).toBeCloseTo(before, 0)

  await putMessages(db, [arrived(2301)])
  await expect.poll(() => useUi.getState().visibleIds.length).toBe(2301)
  expect(topOf(150)).toBeCloseTo(before, 0)
  expect(gaps()).toEqual([])
})

test('the first line in view stays first when a mail opens beside the list and closes again', async () => {
  const isOneLine = () => row(150).element().closest('button')?.offsetHeight === 48
  root.render(<MailListPane fill />)
  await scrollTo(150)
  await expect.poll(isOneLine).toBe(true)
  const first = firstInView()

  useUi.getState().selectMail(arrived(150).id)
  root.render(<MailListPane fill={false} />)
  await expect.poll(isOneLine).toBe(false)
  await expect.poll(firstInView).toBe(first)

  useUi.getState().selectMail(null)
  root.render(<MailListPane fill />)
  await expect.poll(isOneLine).toBe(true)
  await expect.poll(firstInView).toBe(first)
})

test('End and Home go the whole way', async () => {
  await expect.poll(() => useUi.getState().visibleIds.length).toBe(300)
  row(300).element().closest('button')?.focus()
  await userEvent.keyboard('{End}')
  await expect.poll(() => isInView(1)).toBe(true)
  row(1).element().closest('button')?.focus()
  await userEvent.keyboard('{Home}')
  await expect.poll(() => isInView(300)).toBe(true)
})

/** The mail whose row the upper edge of the list cuts or touches. */
function firstInView(): string | undefined {
  const { top = 0 } = document.querySelector('[data-mail-list-scroll]')?.getBoundingClientRect() ?? {}
  return [...document.querySelectorAll<HTMLElement>('[data-mail-id]')]
    .filter((each) => each.getBoundingClientRect().bottom > top)
    .toSorted((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)[0]?.dataset.mailId
}

test('no line leaves a gap or covers the next when the rows change their height', async () => {
  root.render(<MailListPane fill />)
  await expect.poll(() => row(300).element().closest('button')?.offsetHeight).toBe(48)
  await expect.poll(gaps).toEqual([])
})

/** Between each drawn line and the next, in the order that they stand in. */
function gaps(): number[] {
  const lines = [...document.querySelectorAll<HTMLElement>('[data-mail-list-scroll] [data-index]')]
    .toSorted((a, b) => Number(a.dataset.index) - Number(b.dataset.index))
    .map((line) => line.getBoundingClientRect())
  return lines.slice(1).flatMap(({ top }, index) => {
    const gap = Math.round(top - (lines[index]?.bottom ?? top))
    return gap === 0 ? [] : [gap]
  })
}

test('clicks with the keys held check mail, and what is done acts on all of it', async () => {
  await userEvent.keyboard('{ControlOrMeta>}')
  await row(300).click()
  await userEvent.keyboard('{/ControlOrMeta}{Shift>}')
  await row(297).click()
  await userEvent.keyboard('{/Shift}')
  expect(useUi.getState().checked.ids.size).toBe(4)

  await row(298).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Pin (4)' }).click()
  await expect.poll(() => db.messages.filter(({ pinnedAt }) => pinnedAt !== undefined).count()).toBe(4)
})

test('mails are deleted one after the other under a resting pointer', async () => {
  const deleteButton = page.getByRole('button', { name: /^Delete/ })
  await userEvent.hover(row(300))
  await deleteButton.click()
  await expect.element(row(300)).not.toBeInTheDocument()
  await expect.element(deleteButton).toBeVisible()
  await deleteButton.click()
  await expect.element(row(299)).not.toBeInTheDocument()
  await expect.element(row(298)).toBeVisible()
})

test('the actions of a row under the pointer leave its subject readable', async () => {
  await userEvent.hover(row(300))
  const { bottom } = page
    .getByRole('button', { name: /^Delete/ })
    .element()
    .getBoundingClientRect()
  // Letters begin some pixels below the top of their line.
  expect(bottom).toBeLessThan(topOf(300) + 5)
})

test('a row tells who takes part, as answers in other folders come and go', async () => {
  const answer = makeMessage({
    folder: 'Sent',
    threadId: arrived(300).threadId,
    from: { name: 'Bo Ek', email: 'bo@x.test' }
  })
  await putMessages(db, [answer])
  await expect.element(page.getByText('Bo, Ann')).toBeVisible()
  await db.messages.delete(answer.id)
  await expect.element(page.getByText('Bo, Ann')).not.toBeInTheDocument()
})

test('a conversation stays open when another device takes its newest message away', async () => {
  const { id: newest } = arrived(300)
  await putMessages(db, [{ ...arrived(299), threadId: arrived(300).threadId }])
  useUi.getState().selectMail(newest)
  await expect.element(row(299)).not.toBeInTheDocument()
  await deleteMessages(db, [newest])
  await expect.poll(() => useUi.getState().selectedMailId).toBe(arrived(299).id)
})

test('what a search has found is in sight among its neighbours when the search ends', async () => {
  const search = page.getByPlaceholder('Search mail')
  await search.fill('Message 150')
  await row(150).click()
  await search.fill('')
  await expect.element(row(149)).toBeInTheDocument()
  await expect.poll(() => isInView(150)).toBe(true)
})

test('a full mailbox is searched, and is there again afterwards', async () => {
  const shown = () => useUi.getState().visibleIds.length
  await putMessages(
    db,
    Array.from({ length: 6000 }, (_, index) => arrived(1000 + index))
  )
  await expect.poll(shown).toBe(6300)
  await page.getByPlaceholder('Search mail').fill('MESSAGE 4321')
  await expect.poll(shown).toBe(1)
  const announced = document.querySelector('[data-mail-list] [aria-live="polite"]')
  await db.messages.delete(arrived(4321).id)
  await expect.poll(() => announced?.textContent).toBe('No messages match your search.')
  // This one the input method takes, to give up its suggestion.
  const composing = { key: 'Escape', isComposing: true, bubbles: true }
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', composing))
  expect(useUi.getState().search).toBe('MESSAGE 4321')
  await userEvent.keyboard('{Escape}')
  await expect.poll(shown).toBe(6299)
})

test('nothing is said to be missing while a weak computer still reads the mail', async () => {
  const { accountId, folder } = arrived(1)
  const thread = vi.spyOn(Worker.prototype, 'postMessage').mockReturnValue()
  onTestFinished(() => thread.mockRestore())
  useUi.setState({ view: { kind: 'folder', accountId, folder }, search: 'Message 7' })
  await expect.poll(() => thread.mock.calls.length).toBeGreaterThan(0)
  await expect.element(page.getByText('Loading mail…')).toBeVisible()
})
