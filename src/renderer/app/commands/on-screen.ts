import { isWelcomeShown } from '../../ai-account/sign-in/welcome.ts'

const DIALOG = '[role="dialog"][data-state="open"], [role="alertdialog"]'
const MAIL_LIST = '[data-mail-list]'

/** Whether keys and commands rest, because something else waits for the user. */
export function isBlocked(): boolean {
  return isDialogOrMenuOpen() || isWelcomeShown()
}

/** The compose card is no dialog: the window goes on beside it. */
export function isDialogOrMenuOpen(): boolean {
  return document.querySelector(`${DIALOG}, [role="menu"]`) !== null
}

/** The dialog that the keyboard is kept in. */
export function topmostDialog(): Element | undefined {
  return Array.from(document.querySelectorAll(DIALOG)).at(-1)
}

/**
 * What the compose card holds counts here, and so does a panel beside selected text. The card itself has the keyboard
 * while its letter is being sent, and keys are meant for the mail by then.
 */
export function isInDialog(target: EventTarget | null): boolean {
  return (
    target instanceof Element &&
    !target.matches('[role="dialog"]:not([data-state])') &&
    target.closest('[role="dialog"], [role="alertdialog"], [data-selection-ui]') !== null
  )
}

export function isMailListShown(): boolean {
  return document.querySelector(MAIL_LIST) !== null
}

/** Whether what is typed is meant for the assistant: its panel is open, and the keyboard isn't in the mail list. */
export function isAskingAssistant(): boolean {
  return document.querySelector('[data-assistant]') !== null && !isInMailList()
}

export function isInMailList(target: Element | null = document.activeElement): boolean {
  return target?.closest(MAIL_LIST) != null
}
