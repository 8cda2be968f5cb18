/** The browser has one history for all fields of the page: undoing once too often would change another one. */
export function keepUndoInField(): () => void {
  const heed = (event: InputEvent) => {
    if (event.inputType.startsWith('history') && event.target !== document.activeElement) event.preventDefault()
  }
  document.addEventListener('beforeinput', heed, true)
  return () => document.removeEventListener('beforeinput', heed, true)
}
