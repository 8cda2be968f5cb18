import { Check } from 'lucide-react'
import type { LabelColor } from '../../shared/insight.ts'
import { LABEL_TONES } from './label-colors.ts'
import { stepWithArrows } from './step-with-arrows.ts'
import { FOCUS_RING } from './styles.ts'

interface ColorSwatchesProps<Color extends LabelColor> {
  readonly colors: readonly Color[]
  readonly value: Color
  readonly onChange: (color: Color) => void
  /** What a screen reader calls a colour. */
  readonly nameOf?: (color: Color) => string
}

/** The colours that a label or a calendar can have. */
export function ColorSwatches<Color extends LabelColor>(props: ColorSwatchesProps<Color>) {
  const { colors, value, onChange, nameOf = String } = props
  return (
    <fieldset aria-label="Color" onKeyDown={stepWithArrows} className="flex gap-1.5">
      {colors.map((color) => (
        <button
          key={color}
          type="button"
          aria-label={nameOf(color)}
          aria-pressed={color === value}
          onClick={() => onChange(color)}
          style={{ background: LABEL_TONES[color].stroke }}
          className={`grid size-6.5 place-items-center rounded-full text-white forced-color-adjust-none disabled:opacity-50 ${FOCUS_RING}`}
        >
          {color === value && <Check aria-hidden size={15} strokeWidth={3} />}
        </button>
      ))}
    </fieldset>
  )
}
