/*
 * Draws the two menu chips that set the writing style and the output language of the open draft. A
 * pick goes into the compose store through update, and the draft handed in as a prop then moves
 * the check mark and the chip's label. startAiDraft takes both values from the draft at the moment
 * it is called, so a later change counts for the next run.
 */
import { ChevronDown, Globe, type LucideIcon, PaintRoller } from 'lucide-react'
import type { ReactNode } from 'react'
import { MenuContent, MenuItem, MenuRoot, MenuTrigger } from '../../kit/menu.tsx'
import { FOCUS_RING } from '../../kit/styles.ts'
import type { ComposeDraft } from '../compose-draft.ts'
import { useCompose } from '../compose-store.ts'
import { LANGUAGES, STYLES } from './writing-options.ts'

/** How the AI is to write: its manner and its language. */
export function ComposeOptions({ draft }: { readonly draft: ComposeDraft }) {
  const update = useCompose(({ update }) => update)
  const { style, language } = draft
  // As long as the body is blank and the style is 'friendly', the chip names the feature instead
  // of a style. Picking Friendly on a blank draft therefore leaves "Writing Style" standing, while
  // Formal shows "Formal" at once.
  const untouched = draft.text.trim() === '' && style === 'friendly'
  const styleLabel = untouched ? 'Writing Style' : STYLES.find(({ id }) => id === style)?.label
  // 'auto' is caught before the lookup, because its entry in LANGUAGES reads "Match the email" and
  // the chip wants the shorter word.
  const languageLabel = language === 'auto' ? 'Auto' : LANGUAGES.find(({ id }) => id === language)?.label
  return (
    <div className="flex shrink-0 gap-2 px-4 pb-2">
      <OptionChip icon={PaintRoller} label={styleLabel}>
        {STYLES.map(({ id, label, hint }) => (
          <MenuItem key={id} checked={id === style} onSelect={() => update({ style: id })}>
            {label} <span className="text-muted">{hint}</span>
          </MenuItem>
        ))}
      </OptionChip>
      <OptionChip icon={Globe} label={`Output: ${languageLabel}`}>
        {LANGUAGES.map(({ id, label }) => (
          <MenuItem key={id} checked={id === language} onSelect={() => update({ language: id })}>
            {label}
          </MenuItem>
        ))}
      </OptionChip>
    </div>
  )
}

interface OptionChipProps {
  readonly icon: LucideIcon
  readonly label: string | undefined
  readonly children: ReactNode
}

function OptionChip({ icon: Icon, label, children }: OptionChipProps) {
  return (
    <MenuRoot>
      <MenuTrigger>
        <button
          type="button"
          className={`flex h-7 items-center gap-1.5 rounded-full bg-fill px-2.5 text-ink-secondary text-xs hover:bg-fill-strong ${FOCUS_RING}`}
        >
          <Icon aria-hidden size={14} />
          {label}
          <ChevronDown aria-hidden size={13} />
        </button>
      </MenuTrigger>
      <MenuContent side="top" align="start">
        {children}
      </MenuContent>
    </MenuRoot>
  )
}
