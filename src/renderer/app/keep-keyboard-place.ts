import { focusReservation } from '../kit/focus-lost.ts'
import { findMailRow, MAIL_ROW } from '../state/mail-row.ts'
import { useUi } from '../state/ui.ts'
import { isAskingAssistant, isBlocked, topmostDialog } from './commands/on-screen.ts'

const TAB_STOP = `${MAIL_ROW}[tabindex="0"]`

/** So long a row may take to be drawn, once the list has been told to scroll to it. */
const MAX_FRAMES = 12

const MAX_VISITED = 100

/** A view, or the page of a dialog: what goes away in it leaves the keyboard there, and one that opens takes it. */
const HOME = '[data-keyboard-home]'

/**
 * Keeps the keyboard's place in the window: steps through the list take it along, and when the control that has it
 * goes away, it returns to where it was before.
 */
export function keepKeyboardPlace(): () => void {
  const listening = new AbortController()
  const { signal } = listening
  let visited: readonly HTMLElement[] = []
  /** The home of each control that had the keyboard: once it is removed, it can't be looked up any more. */
  const homes = new WeakMap<HTMLElement, HTMLElement>()
  let frame = 0

  const goToMail = (frames = MAX_FRAMES) => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => {
      if (!isLeftBehind(document.activeElement) || isAskingAssistant() || isBlocked()) return
      const place = placeOfMail(frames === 0)
      // The list scrolls by itself, and may be on its way elsewhere.
      if (place) place.focus({ preventScroll: true })
      else if (frames > 0) goToMail(frames - 1)
    })
  }
  const goBackFrom = (left: HTMLElement) => {
    const scope = topmostDialog() ?? document.body
    // A page that has gone with its whole dialog is no place to stay.
    const before = left.isConnected || !left.closest('[role="dialog"]') ? homes.get(left) : undefined
    const home = before && (scope.contains(before) ? before : scope.querySelector<HTMLElement>(HOME))
    const area = home ?? scope
    const previous = visited.findLast((element) =>
      element.matches(MAIL_ROW) ? !home : area.contains(element) && !isGone(element)
    )
    if (home) (previous ?? home).focus({ preventScroll: true })
    else if (previous && !previous.matches(MAIL_ROW) && !before) previous.focus()
    else goToMail()
  }

  const onFocusIn = ({ target }: FocusEvent) => {
    if (!(target instanceof HTMLElement) || isDialog(target) || target.matches('[role="separator"]')) return
    const home = target.closest<HTMLElement>(HOME)
    if (home) homes.set(target, home)
    // Beside the mail, nobody goes back to what they have clicked: there, the space bar would press it again.
    else if (target.matches(`button:active:not(${MAIL_ROW})`)) return
    const others = visited.filter((element) => element !== target && (element.isConnected || element.matches(MAIL_ROW)))
    visited = [...others, target].slice(-MAX_VISITED)
  }
  const onFocusOut = ({ target, relatedTarget }: FocusEvent) => {
    if (relatedTarget !== null || !(target instanceof HTMLElement)) return
    // It is still there while it is being removed, and whoever removed it may have another place in mind.
    requestAnimationFrame(() => signal.aborted || goOnFrom(target))
  }
  const goOnFrom = (left: HTMLElement) => {
    const reservation = focusReservation(left)
    if (reservation) {
      void reservation.then(() => requestAnimationFrame(() => goOnFrom(left)))
      return
    }
    const { activeElement } = document
    // Whoever leaves a field for nothing else, as Escape does in the search, doesn't want to type there again.
    if (!isGone(left) && activeElement === document.body) visited = visited.filter((each) => each !== left)
    if (!isGone(left) || !(activeElement === document.body || isDialog(activeElement))) return
    const successor = successorOf(left)
    if (successor) successor.focus()
    else goBackFrom(left)
    const isPlace = visited.includes(left)
    if (!successor && isPlace && left.isConnected && left.matches(':disabled')) returnOnceEnabled(left, signal)
  }
  // Before the reader and the composer lead elsewhere: by then, no button shows any more that it was clicked.
  document.addEventListener('focusin', onFocusIn, { capture: true, signal })
  document.addEventListener('focusout', onFocusOut, { signal })
  const stopFollowing = useUi.subscribe(({ selectedMailId }, previous) => {
    if (selectedMailId === null || selectedMailId === previous.selectedMailId) return
    // Enter may follow before the next frame, and would open the mail before again.
    if (document.activeElement?.matches(MAIL_ROW)) findMailRow(selectedMailId)?.focus({ preventScroll: true })
    goToMail()
  })

  return () => {
    listening.abort()
    stopFollowing()
    cancelAnimationFrame(frame)
  }
}

/** A button that rests while its work is done takes the keyboard back afterwards, unless the user has gone on. */
function returnOnceEnabled(control: HTMLElement, stopped: AbortSignal): void {
  const standIn = document.activeElement
  const waiting = new AbortController()
  const signal = AbortSignal.any([stopped, waiting.signal])
  const observer = new MutationObserver(() => {
    if (control.isConnected && control.matches(':disabled')) return
    waiting.abort()
    const { activeElement } = document
    if (activeElement === standIn || activeElement?.matches(MAIL_ROW)) control.focus({ preventScroll: true })
  })
  observer.observe(document.body, { subtree: true, attributeFilter: ['disabled'] })
  signal.addEventListener('abort', () => observer.disconnect())
  for (const type of ['keydown', 'pointerdown', 'beforeinput']) {
    document.addEventListener(type, () => waiting.abort(), { capture: true, signal })
  }
}

/** Nothing has the focus, or what is about to go: the row or the text of the mail before. */
function isLeftBehind(focused: Element | null): boolean {
  return focused === null || focused.matches(`body, iframe, [data-mail-list-scroll], ${MAIL_ROW}`)
}

/** The row of the mail opened last, or the one that the Tab key would reach; when none comes, the text or the empty list. */
function placeOfMail(last: boolean): HTMLElement | null | undefined {
  const find = (selector: string) => document.querySelector<HTMLElement>(selector)
  const { selectedMailId, cursorMailId, visibleIds } = useUi.getState()
  const mailId = selectedMailId ?? visibleIds.find((id) => id === cursorMailId)
  const row = mailId === undefined ? find(TAB_STOP) : findMailRow(mailId)
  if (row || !last) return row
  // The calendar and the overview show no mail.
  return find(TAB_STOP) ?? find('[data-reader-scroll]') ?? find('[data-mail-list-scroll]') ?? find(HOME)
}

/** Some controls are replaced by one that takes their work back; both name the same place. */
function successorOf({ dataset: { place } }: HTMLElement): HTMLElement | undefined {
  if (place === undefined) return undefined
  const candidates = document.querySelectorAll<HTMLElement>(`[data-place="${CSS.escape(place)}"]`)
  return Array.from(candidates).find((element) => !isGone(element))
}

/** A dialog itself takes the focus where nothing in it does. */
function isDialog(element: Element | null): boolean {
  return element?.matches('[role="dialog"], [role="alertdialog"]') ?? false
}

/** What is fading out still shows, but takes no focus. */
function isGone(element: HTMLElement): boolean {
  return !element.checkVisibility({ visibilityProperty: true }) || element.matches(':disabled, [inert], [inert] *')
}
