/** A short notice at the edge of the window. */
export interface Toast {
  readonly id: string
  readonly message: string
  readonly tone: 'default' | 'error'
  /** Nothing else tells of it later, so it waits to be closed. The others go by themselves. */
  readonly stays?: true
  readonly action?: { readonly label: string; readonly run: () => void }
}

export const TOAST_TTL_MS = 5000
const MAX_TOASTS = 3

/** The oldest make room, but an error never pushes out a button: the user may be reaching for "Undo". */
export function withToast(toasts: readonly Toast[], toast: Toast): readonly Toast[] {
  const others = toasts.filter((each) => !isSameError(each, toast))
  const mayGo = others.filter(({ stays, action }) => !stays && !(action && toast.tone === 'error'))
  const going = mayGo.slice(0, Math.max(0, others.length + 1 - MAX_TOASTS))
  return [...others.filter((each) => !going.includes(each)), toast]
}

/** Without a network everything fails in the same words, and they are read once. */
function isSameError(shown: Toast, next: Toast): boolean {
  return shown.tone === 'error' && next.tone === 'error' && shown.message === next.message && !shown.action
}

/** Whether its button takes back what it tells of. */
export function isUndoable({ action }: Pick<Toast, 'action'>): boolean {
  return action?.label === 'Undo'
}
