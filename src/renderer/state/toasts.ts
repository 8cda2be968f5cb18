/** A short notice at the edge of the window that goes by itself. */
export interface Toast {
  readonly id: string
  readonly message: string
  readonly tone: 'default' | 'error'
  readonly action?: { readonly label: string; readonly run: () => void }
}

export const TOAST_TTL_MS = 5000
export const MAX_TOASTS = 3

/** Whether its button takes back what it tells of. */
export function isUndoable({ action }: Pick<Toast, 'action'>): boolean {
  return action?.label === 'Undo'
}
