import { ChevronDown, Copy } from 'lucide-react'
import { IconButton } from '../../kit/icon-button.tsx'
import { SparkleIcon } from '../../kit/icons.tsx'
import type { SelectionRequest } from '../../selection/selection-edits.ts'
import { PillDivider, ToolButton, ToolbarPill } from '../../selection/toolbar-parts.tsx'
import { useApp } from '../../state/app.ts'
import { translationLanguage } from '../../state/languages.ts'

interface EditPillProps {
  readonly onAsk: (request: SelectionRequest) => void
  readonly onOpen: (view: 'picker' | 'instruction') => void
  readonly onCopy: () => void
}

/** All that can be done with a selected part of the body. */
export function EditPill({ onAsk, onOpen, onCopy }: EditPillProps) {
  const language = useApp(({ prefs }) => translationLanguage(prefs.summaryLanguage))
  return (
    <ToolbarPill>
      <ToolButton icon={<SparkleIcon size={16} />} onClick={() => onAsk({ action: 'polish' })}>
        Polish
      </ToolButton>
      <ToolButton onClick={() => onAsk({ action: 'grammar' })}>Fix grammar</ToolButton>
      <ToolButton onClick={() => onAsk({ action: 'shorter' })}>Shorter</ToolButton>
      <ToolButton onClick={() => onOpen('picker')}>
        Translate
        <ChevronDown aria-hidden size={13} className="-ml-0.5 text-muted" />
      </ToolButton>
      <ToolButton onClick={() => onAsk({ action: 'explain', language })}>Explain</ToolButton>
      <ToolButton onClick={() => onOpen('instruction')}>Custom edit</ToolButton>
      <PillDivider />
      <IconButton label="Copy" size="sm" onClick={onCopy}>
        <Copy size={15} />
      </IconButton>
    </ToolbarPill>
  )
}
