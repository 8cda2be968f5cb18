import { ChevronUp } from 'lucide-react'
import { motion } from 'motion/react'
import { shownSubject } from '../../shared/shown-subject.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { BELOW_NOTICES, FOCUS_RING } from '../kit/styles.ts'
import type { ComposeDraft } from './compose-draft.ts'
import { MODE_ICON } from './modes.ts'

interface MinimizedBarProps {
  readonly draft: ComposeDraft
  readonly onRestore: () => void
}

/** What is left of the card while it is folded away. */
export function MinimizedBar({ draft, onRestore }: MinimizedBarProps) {
  const Icon = MODE_ICON[draft.mode]
  const summary = [shownSubject(draft.subject), draft.to.trim()].filter((part) => part !== '').join(' · ')
  return (
    <motion.div
      initial={{ opacity: 0, y: 12 }}
      animate={{ opacity: 1, y: 0 }}
      exit={{ opacity: 0, y: 12 }}
      transition={{ duration: 0.16 }}
      className={`no-drag mx-3 mb-4 flex shrink-0 items-center gap-1 rounded-full border-[0.5px] border-line bg-surface p-1.5 shadow-float ${BELOW_NOTICES}`}
    >
      <button
        type="button"
        data-place="draft"
        onClick={onRestore}
        className={`flex h-9 min-w-0 flex-1 items-center gap-2.5 rounded-full px-2 text-left hover:bg-fill ${FOCUS_RING}`}
      >
        <Icon aria-hidden size={17} className="shrink-0 text-accent-ink" />
        <span className="shrink-0 font-medium">Continue writing</span>
        <span className="truncate text-muted">{summary}</span>
      </button>
      <IconButton label="Show the draft" onClick={onRestore}>
        <ChevronUp size={18} />
      </IconButton>
    </motion.div>
  )
}
