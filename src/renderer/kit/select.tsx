import { ChevronsUpDown } from 'lucide-react'

interface SelectProps<Value extends string> {
  /** Where no label stands around it. */
  readonly label?: string
  readonly options: readonly { readonly value: Value; readonly label: string }[]
  readonly value: Value
  readonly onChange: (value: Value) => void
  readonly className: string
}

/** One of several choices, in the look of the field or pill that `className` gives it. */
export function Select<Value extends string>({ label, options, value, onChange, className }: SelectProps<Value>) {
  return (
    <span className="relative flex items-center">
      <select
        aria-label={label}
        value={value}
        onChange={({ target }) => onChange(target.value as Value)}
        className={`appearance-none pr-8 ${className}`}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value} className="bg-surface">
            {option.label}
          </option>
        ))}
      </select>
      <ChevronsUpDown aria-hidden size={14} className="pointer-events-none absolute right-3 text-muted" />
    </span>
  )
}
