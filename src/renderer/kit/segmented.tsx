import { FOCUS_RING } from './styles.ts'

interface SegmentedProps<Value extends string> {
  readonly label: string
  readonly value: Value
  readonly options: readonly { readonly value: Value; readonly label: string }[]
  readonly onChange: (value: Value) => void
}

/** One of a few choices, all in sight. */
export function Segmented<Value extends string>({ label, value, options, onChange }: SegmentedProps<Value>) {
  return (
    <fieldset aria-label={label} className="flex rounded-full bg-fill p-0.5">
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
          className={`h-8 flex-1 whitespace-nowrap rounded-full px-2 font-medium transition-colors ${FOCUS_RING} ${option.value === value ? 'bg-thumb shadow-soft' : 'text-muted hover:text-ink'}`}
        >
          {option.label}
        </button>
      ))}
    </fieldset>
  )
}
