/** A short notice at the edge of the window that goes by itself. */
export interface Toast {
  readonly id: string
  readonly message: string
  readonly tone: 'default' | 'error'
  readonly action?: { readonly label: string; readonly run: () => void }
}

export const TOAST_TTL_MS = 5000
const MAX_TOASTS = 3

/** The oldest make room, but an error never pushes out a button: the user may be reaching for "Undo". */
export function withToast(toasts: readonly Toast[], toast: Toast): readonly Toast[] {
  const mayGo = toast.tone === 'error' ? toasts.filter(({ action }) => !action) : toasts
  const going = mayGo.slice(0, Math.max(0, toasts.length + 1 - MAX_TOASTS))
  return [...toasts.filter((each) => !going.includes(each)), toast]
}

/** Whether its button takes back what it tells of. */
export function isUndoable({ action }: Pick<Toast, 'action'>): boolean {
  return action?.label === 'Undo'
}
