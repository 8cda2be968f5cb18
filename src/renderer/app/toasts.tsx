/*
 * Draws the toasts held in the UI store as a stack in the lower right corner and animates them in
 * and out. The container covers that corner but lets clicks through; each toast takes them back
 * for itself. A toast leaves the list through dismiss, and AnimatePresence keeps it on screen
 * until its exit has played.
 */
import { CircleAlert, X } from 'lucide-react'
import { AnimatePresence, motion } from 'motion/react'
import { IconButton } from '../kit/icon-button.tsx'
import { ABOVE_WRITING, pillTinted } from '../kit/styles.ts'
import { comboLabel } from '../state/key-labels.ts'
import { isUndoable } from '../state/toasts.ts'
import { useUi } from '../state/ui.ts'

/** The notices in the window's corner, above everything else. */
export function Toasts() {
  const toasts = useUi(({ toasts }) => toasts)
  // The cross passes on a click only while its detail is below 2: a key press gives 0 and a first
  // click 1, but the second click of a double click gives 2 and is dropped.
  const dismiss = useUi(({ dismissToast }) => dismissToast)
  return (
    <div
      data-toasts
      role="status"
      aria-live="polite"
      style={{ bottom: ABOVE_WRITING }}
      className="pointer-events-none fixed right-5 bottom-5 z-60 flex flex-col items-end gap-2"
    >
      <AnimatePresence initial={false}>
        {toasts.map(({ id, message, tone, action }) => (
          <motion.div
            key={id}
            layout
            initial={{ opacity: 0, y: 12, scale: 0.98 }}
            animate={{ opacity: 1, y: 0, scale: 1 }}
            exit={{ opacity: 0, y: 8 }}
            transition={{ duration: 0.18 }}
            className="no-drag pointer-events-auto flex min-h-11 max-w-[420px] items-center gap-3 rounded-2xl border-[0.5px] border-line bg-menu py-1.5 pr-1.5 pl-4 shadow-float backdrop-blur-2xl"
          >
            {tone === 'error' && <CircleAlert aria-hidden size={18} className="shrink-0 text-danger" />}
            <span className="min-w-0 select-text whitespace-pre-line break-words py-1">{message}</span>
            {action && (
              <button
                type="button"
                title={isUndoable({ action }) ? comboLabel(['Meta', 'z']) : undefined}
                className={pillTinted}
                onClick={() => {
                  // Runs before the toast goes: should it throw, dismiss isn't reached and the
                  // button stays for another try.
                  action.run()
                  dismiss(id)
                }}
              >
                {action.label}
              </button>
            )}
            <IconButton
              label="Dismiss"
              size="sm"
              className="text-muted"
              // It comes up over a draft's bin, where a slow double click would take the way back.
              onClick={({ detail }) => detail < 2 && dismiss(id)}
            >
              <X size={16} />
            </IconButton>
          </motion.div>
        ))}
      </AnimatePresence>
    </div>
  )
}
