import { FOCUS_RING } from './styles.ts'

interface SegmentedProps<Value extends string> {
  readonly label: string
  readonly value: Value
  readonly options: readonly { readonly value: Value; readonly label: string }[]
  readonly onChange: (value: Value) => void
  /** As high as the pills of a toolbar. */
  readonly small?: boolean
}

/** One of a few choices, all in sight. */
export function Segmented<Value extends string>({ label, value, options, onChange, small }: SegmentedProps<Value>) {
  return (
    <fieldset aria-label={label} className="flex rounded-full bg-fill p-0.5">
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
          className={`flex-1 whitespace-nowrap rounded-full font-medium transition-colors ${small ? 'h-7 px-3' : 'h-8 px-2'} ${FOCUS_RING} ${option.value === value ? 'bg-thumb shadow-soft' : 'text-muted hover:text-ink'}`}
        >
          {option.label}
        </button>
      ))}
    </fieldset>
  )
}
