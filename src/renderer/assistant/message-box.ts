/** Puts the keyboard where the next question is typed, if one can be asked. */
export function focusMessageBox(): void {
  document.querySelector<HTMLElement>('[data-message-box]')?.focus()
}
