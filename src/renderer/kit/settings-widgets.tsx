import { ChevronsUpDown, Plus } from 'lucide-react'
import { type ComponentPropsWithRef, type ReactNode, useId } from 'react'
import { DialogClose } from './dialog.tsx'
import { FOCUS_RING, rowSeparator } from './styles.ts'

interface Children {
  readonly children: ReactNode
}

/** A page of the settings: its title, and a body that scrolls by itself. */
export function SettingsPage({ title, children }: Children & { readonly title: string }) {
  return (
    <section className="flex h-full min-w-0 flex-col">
      <header className="flex shrink-0 items-center justify-between px-8 pt-6 pb-3">
        <h2 className="font-bold text-[22px]">{title}</h2>
        <DialogClose />
      </header>
      <div
        data-keyboard-home
        tabIndex={-1}
        className="min-h-0 flex-1 overflow-y-auto px-8 pt-1 pb-12 outline-hidden [scrollbar-gutter:stable]"
      >
        <div className="flex flex-col gap-6">{children}</div>
      </div>
    </section>
  )
}

interface SettingsSectionProps extends Partial<Children> {
  readonly title?: string
  readonly action?: ReactNode
  readonly description?: ReactNode
  readonly note?: ReactNode
}

export function SettingsSection({ title, action, description, note, children }: SettingsSectionProps) {
  const id = useId()
  return (
    <section aria-labelledby={title ? id : undefined} className="flex flex-col gap-2.5">
      {(title || action) && (
        <div className="flex min-h-7 items-center gap-2">
          {title && (
            <h3 id={id} className="font-semibold text-[13px] text-muted">
              {title}
            </h3>
          )}
          {action}
        </div>
      )}
      {description && <p className="text-muted">{description}</p>}
      {children}
      {note && <p className="text-muted">{note}</p>}
    </section>
  )
}

interface SettingsFieldProps extends Children {
  readonly label: string
  readonly hint?: ReactNode
}

export function SettingsField({ label, hint, children }: SettingsFieldProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is among the children.
    <label className="flex flex-col gap-1.5">
      <span className="font-medium">{label}</span>
      {children}
      {hint && <span className="text-muted text-sm">{hint}</span>}
    </label>
  )
}

export function SettingsCard({ className = '', children }: Children & { readonly className?: string }) {
  return <div className={`rounded-2xl bg-fill px-4 ${className}`}>{children}</div>
}

/** What ties a control to the row that names it. */
export interface RowControlProps {
  readonly 'aria-labelledby': string
  readonly 'aria-describedby'?: string
}

interface SettingsRowProps {
  readonly title: string
  readonly description?: ReactNode
  readonly control: (attributes: RowControlProps) => ReactNode
}

/** A row of a card. A click anywhere on it operates its control. */
export function SettingsRow({ title, description, control }: SettingsRowProps) {
  const id = useId()
  const attributes = {
    'aria-labelledby': `${id}-title`,
    ...(description && { 'aria-describedby': `${id}-description` })
  }
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is made below.
    <label className={`flex min-h-13 flex-wrap items-center gap-x-4 gap-y-2 py-2.5 ${rowSeparator}`}>
      <span className="min-w-0 flex-1 basis-48">
        <span id={`${id}-title`} className={`block ${description ? 'font-medium' : ''}`}>
          {title}
        </span>
        {description && (
          <span id={`${id}-description`} className="block text-muted text-sm">
            {description}
          </span>
        )}
      </span>
      {control(attributes)}
    </label>
  )
}

interface SettingsStatusProps {
  readonly title: string
  readonly detail?: ReactNode
  readonly action?: ReactNode
}

/** What a row says that has no control of its own, and the button for it. */
export function SettingsStatus({ title, detail, action }: SettingsStatusProps) {
  return (
    <>
      <div className="min-w-0 flex-1">
        <p className="font-medium">{title}</p>
        {detail && <p className="text-muted text-sm">{detail}</p>}
      </div>
      {action}
    </>
  )
}

export function SettingsSelect({ children, ...attributes }: Omit<ComponentPropsWithRef<'select'>, 'className'>) {
  return (
    <span className="relative inline-flex min-w-0">
      <select
        {...attributes}
        className={`h-8 min-w-0 appearance-none truncate rounded-full bg-fill-strong pr-8 pl-3.5 font-medium ${FOCUS_RING}`}
      >
        {children}
      </select>
      <ChevronsUpDown
        aria-hidden
        size={14}
        className="pointer-events-none absolute top-0 right-2.5 h-full text-muted"
      />
    </span>
  )
}

export function AddButton({ label, onClick }: { readonly label: string; readonly onClick: () => void }) {
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      onClick={onClick}
      className={`ml-auto grid size-7 place-items-center rounded-full bg-fill text-accent-ink transition-colors hover:bg-fill-strong ${FOCUS_RING}`}
    >
      <Plus size={16} />
    </button>
  )
}
