/*
 * Renders one button per choice and marks the one equal to `chosen` as pressed. It keeps no state:
 * a click goes to `onChoose`, also on the choice already pressed, and the look changes once the
 * parent passes another `chosen`. Key presses in the buttons bubble to the fieldset's one handler.
 */
import { stepWithArrows } from '../kit/step-with-arrows.ts'
import { FOCUS_RING } from '../kit/styles.ts'
import { capitalized } from './capitalized.ts'

interface SegmentsProps<Choice extends string> {
  readonly label: string
  /**
   * Each serves as React key and, capitalized, as the button's text, so they must differ.
   */
  readonly choices: readonly Choice[]
  readonly chosen: Choice
  readonly onChoose: (choice: Choice) => void
}

/** A few choices side by side, of which one is pressed. */
export function Segments<Choice extends string>({ label, choices, chosen, onChoose }: SegmentsProps<Choice>) {
  return (
    <fieldset aria-label={label} onKeyDown={stepWithArrows} className="flex h-8 shrink-0 rounded-full bg-fill p-0.5">
      {choices.map((choice) => (
        <button
          key={choice}
          type="button"
          aria-pressed={choice === chosen}
          onClick={() => onChoose(choice)}
          className={`rounded-full px-3 font-medium transition-colors ${FOCUS_RING} ${choice === chosen ? 'bg-thumb shadow-soft' : 'text-muted hover:text-ink'}`}
        >
          {capitalized(choice)}
        </button>
      ))}
    </fieldset>
  )
}
