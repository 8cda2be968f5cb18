import { useId } from 'react'
import { rowSeparator } from '../../kit/styles.ts'
import type { Choice } from './reply-choices.ts'

interface ChoicesProps<Id extends string> {
  readonly label: string
  readonly choices: readonly Choice<Id>[]
  readonly value: Id
  readonly onChange: (value: Id) => void
}

/** One of a few pills, with a word on the chosen one below them. */
export function Choices<Id extends string>({ label, choices, value, onChange }: ChoicesProps<Id>) {
  const name = useId()
  return (
    <div className={`flex flex-col gap-2 py-3 ${rowSeparator}`}>
      <span id={`${name}-label`} className="font-medium">
        {label}
      </span>
      <div
        role="radiogroup"
        aria-labelledby={`${name}-label`}
        aria-describedby={`${name}-hint`}
        className="flex flex-wrap gap-1.5"
      >
        {choices.map(({ id, label }) => (
          <label
            key={id}
            className="relative flex h-8 items-center rounded-full bg-fill-strong px-3.5 font-medium outline-focus outline-offset-1 transition-colors has-checked:bg-accent has-checked:text-white has-focus-visible:outline-2 forced-colors:has-checked:border-2"
          >
            <input
              type="radio"
              name={name}
              checked={id === value}
              onChange={() => onChange(id)}
              className="absolute inset-0 size-full opacity-0"
            />
            {label}
          </label>
        ))}
      </div>
      <p id={`${name}-hint`} className="text-muted text-sm">
        {choices.find(({ id }) => id === value)?.hint}
      </p>
    </div>
  )
}
