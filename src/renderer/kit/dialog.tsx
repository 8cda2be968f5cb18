import { X } from 'lucide-react'
import { Dialog as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import { IconButton } from './icon-button.tsx'
import { dialogOverlayClass, dialogSheetClass, linkButton } from './styles.ts'

/** For dialogs with a layout of their own. */
export const DialogRoot = Primitive.Root
export const DialogTitle = Primitive.Title
export const DialogDescription = Primitive.Description

interface DialogProps {
  readonly open: boolean
  /** Asked to close, the dialog stays open until `open` says otherwise. */
  readonly onOpenChange: (open: boolean) => void
  readonly title: string
  readonly description?: string | undefined
  readonly centered?: boolean
  /** A word in place of the cross, such as "Cancel". */
  readonly closeLabel?: string | undefined
  /** Something runs that has to end first: nothing closes the dialog meanwhile. */
  readonly busy?: boolean
  readonly className?: string
  readonly children: ReactNode
}

/** The modal sheet of every dialog. */
export function Dialog({
  open,
  onOpenChange,
  title,
  description,
  centered = false,
  closeLabel,
  busy = false,
  className = 'w-[min(620px,92vw)]',
  children
}: DialogProps) {
  const close = closeLabel ? (
    <Primitive.Close aria-disabled={busy} className={`mt-[3px] ${linkButton}`}>
      {closeLabel}
    </Primitive.Close>
  ) : (
    <DialogClose busy={busy} />
  )
  return (
    <Primitive.Root open={open} onOpenChange={(next) => busy || onOpenChange(next)}>
      <DialogSheet className={`max-h-[86vh] ${className}`}>
        <header className={`flex items-start gap-4 px-7 pt-6 pb-4 ${centered ? 'justify-center text-center' : ''}`}>
          <div className={centered ? 'px-10' : 'min-w-0 flex-1'}>
            <Primitive.Title className={`font-bold leading-snug ${centered ? 'text-2xl' : 'text-xl'}`}>
              {title}
            </Primitive.Title>
            <Primitive.Description className={description ? 'mt-1 text-muted' : 'sr-only'}>
              {description ?? title}
            </Primitive.Description>
          </div>
          {/* It keeps the keyboard: what else the dialog holds may all be disabled meanwhile. */}
          <div
            className={`${centered ? 'absolute top-5 right-5' : ''} ${busy ? 'pointer-events-none opacity-50' : ''}`}
          >
            {close}
          </div>
        </header>
        {children}
      </DialogSheet>
    </Primitive.Root>
  )
}

interface DialogSheetProps {
  readonly className?: string
  readonly children: ReactNode
}

/** Backdrop and sheet, without a header. */
export function DialogSheet({ className = '', children }: DialogSheetProps) {
  return (
    <Primitive.Portal>
      <Primitive.Overlay className={dialogOverlayClass} />
      <Primitive.Content
        className={`${dialogSheetClass} ${className}`}
        onOpenAutoFocus={focusMarked}
        onPointerDownOutside={keepOpenForGuests}
        onInteractOutside={keepOpenForGuests}
      >
        {children}
      </Primitive.Content>
    </Primitive.Portal>
  )
}

export function DialogClose({ busy = false }: { readonly busy?: boolean }) {
  return (
    <Primitive.Close asChild aria-disabled={busy}>
      <IconButton label="Close" size="sm" className="text-muted">
        <X size={18} />
      </IconButton>
    </Primitive.Close>
  )
}

/**
 * What the dialog is for, where that isn't its first control. The usual `autoFocus` comes too early for a dialog
 * over another one, which still holds the focus then.
 */
function focusMarked(event: Event): void {
  const marked = event.target instanceof Element && event.target.querySelector<HTMLElement>('[data-first-focus]')
  if (!marked) return
  event.preventDefault()
  marked.focus()
}

/** Toasts and the toolbar for selected text lie above dialogs; a click on one is not a click outside. */
function keepOpenForGuests(event: CustomEvent<{ originalEvent: Event }>): void {
  const target = event.detail.originalEvent.target
  if (target instanceof Element && target.closest('[data-toasts], [data-selection-ui]')) event.preventDefault()
}
