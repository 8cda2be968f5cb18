/*
 * Draws the button that calls `toggleAssistant` with the given mail, or with null if there is
 * none; it doesn't wait for the result, and its label also shows the key combination.
 */
import { IconButton } from '../kit/icon-button.tsx'
import { SparkleIcon } from '../kit/icons.tsx'
import { comboLabel } from '../state/key-labels.ts'
import { toggleAssistant } from './open-assistant.ts'

interface AssistantButtonProps {
  /** The mail to talk about. */
  readonly mailId?: string | null
  readonly className?: string
}

export function AssistantButton({ mailId = null, className = '' }: AssistantButtonProps) {
  return (
    <IconButton
      label={`Ask Pelliwick AI (${comboLabel(['Meta', 'j'])})`}
      size="lg"
      glass
      active
      className={className}
      onClick={() => void toggleAssistant(mailId)}
    >
      <SparkleIcon />
    </IconButton>
  )
}
