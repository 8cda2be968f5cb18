/*
 * Draws a panel with a back button and a two-column grid that has one button for each target
 * language. It keeps no state: a press hands the language, or the wish to go back, to the parent,
 * which decides what is shown next.
 */
import { ChevronLeft } from 'lucide-react'
import { IconButton } from '../kit/icon-button.tsx'
import { FOCUS_RING } from '../kit/styles.ts'
import { languageTag, nativeName, TARGET_LANGUAGES, type TargetLanguage } from '../state/languages.ts'
import { floatingPanel } from './toolbar-parts.tsx'

interface LanguagePickerProps {
  readonly onBack: () => void
  readonly onPick: (language: TargetLanguage) => void
}

/**
 * A button shows the language's own name, so `lang` tells screen readers how to pronounce it,
 * while `title` holds the very value that `onPick` receives.
 */
export function LanguagePicker({ onBack, onPick }: LanguagePickerProps) {
  return (
    <section aria-label="Translate to" className={`w-[264px] rounded-2xl p-1.5 ${floatingPanel}`}>
      <div className="flex items-center gap-1">
        <IconButton label="Back" size="sm" onClick={onBack}>
          <ChevronLeft size={17} />
        </IconButton>
        <h2 className="font-semibold">Translate to</h2>
      </div>
      <div className="grid grid-cols-2 gap-0.5 pt-1">
        {TARGET_LANGUAGES.map((language) => (
          <button
            key={language}
            type="button"
            title={language}
            lang={languageTag(language)}
            onClick={() => onPick(language)}
            className={`h-8 rounded-[10px] px-2.5 text-left hover:bg-fill ${FOCUS_RING}`}
          >
            {nativeName(language)}
          </button>
        ))}
      </div>
    </section>
  )
}
