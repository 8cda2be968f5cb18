import type { ComponentPropsWithRef } from 'react'
import { FOCUS_RING } from './styles.ts'

type InputProps = Omit<ComponentPropsWithRef<'input'>, 'type' | 'className'>

/** An on/off switch; in every other way a checkbox. */
export function Switch(attributes: InputProps) {
  return (
    <span className="relative inline-flex h-[22px] w-11 shrink-0 has-disabled:opacity-50">
      <input
        {...attributes}
        type="checkbox"
        className={`peer size-full appearance-none rounded-full bg-fill-strong transition-colors duration-200 checked:bg-accent ${FOCUS_RING}`}
      />
      <span
        aria-hidden
        className="pointer-events-none absolute top-0.5 left-0.5 h-[18px] w-6 rounded-full bg-white shadow-soft transition-transform duration-200 peer-checked:translate-x-4"
      />
    </span>
  )
}

/** One of a group, in which one is always chosen. */
export function Radio(attributes: InputProps) {
  return (
    <span className="relative inline-flex size-5 shrink-0 has-disabled:opacity-50">
      <input
        {...attributes}
        // The browser knows that only the chosen one is a stop of the Tab key; a dialog that keeps the keyboard doesn't.
        tabIndex={attributes.checked ? 0 : -1}
        type="radio"
        className={`peer size-full appearance-none rounded-full border-[1.5px] border-faint transition-colors checked:border-accent checked:bg-accent ${FOCUS_RING}`}
      />
      <span
        aria-hidden
        className="pointer-events-none absolute inset-0 m-auto size-2 scale-0 rounded-full bg-white transition-transform peer-checked:scale-100"
      />
    </span>
  )
}
