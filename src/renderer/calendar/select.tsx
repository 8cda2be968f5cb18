/*
 * Wraps the platform's select to give it an arrow of its own. The parent owns the value: a pick
 * goes to `onChoose` and shows once `chosen` follows.
 */
import { ChevronDown } from 'lucide-react'

interface SelectProps<Value extends string> {
  /** Where no label stands around it. */
  readonly label?: string
  readonly options: readonly { readonly value: Value; readonly label: string }[]
  readonly chosen: Value
  readonly onChoose: (value: Value) => void
  readonly className: string
}

export function Select<Value extends string>({ label, options, chosen, onChoose, className }: SelectProps<Value>) {
  // The arrow lies over the select and lets clicks through to it; the padding at the right keeps
  // text from running under it.
  return (
    <span className="relative flex items-center">
      <select
        aria-label={label}
        value={chosen}
        onChange={({ target }) => onChoose(target.value as Value)}
        className={`appearance-none pr-8 ${className}`}
      >
        {options.map(({ value, label }) => (
          <option key={value} value={value} className="bg-surface">
            {label}
          </option>
        ))}
      </select>
      <ChevronDown aria-hidden size={14} className="pointer-events-none absolute right-3 text-muted" />
    </span>
  )
}
