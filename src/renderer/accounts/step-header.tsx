import { ArrowLeft, GraduationCap } from 'lucide-react'
import { IconButton } from '../kit/icon-button.tsx'
import { ProviderIcon } from '../kit/provider-icon.tsx'
import { type ChooserKind, chooserLabel } from './add-account-step.ts'

export const STEP = 'flex min-h-0 flex-col overflow-y-auto px-7 pb-6'

/** The part of a step that scrolls in a low window, while its main button stays in sight where there is room for both. */
export const STEP_SCROLL_AREA =
  '-mx-7 -mt-1 flex min-h-0 flex-col scroll-sheet py-1 [@media(max-height:400px)]:shrink-0'

interface BackButtonProps {
  readonly onBack: () => void
  readonly disabled: boolean
}

/** The head of a step: the way back, and what is being added. */
export function StepHeader({ kind, ...back }: BackButtonProps & { readonly kind: ChooserKind }) {
  return (
    <div className="flex items-center gap-2.5">
      <BackButton {...back} />
      <SetupIcon kind={kind} size={22} />
      <h3 className="font-semibold text-base">{chooserLabel(kind)}</h3>
    </div>
  )
}

export function BackButton({ onBack, disabled }: BackButtonProps) {
  return (
    <IconButton label="Back to providers" glass disabled={disabled} onClick={onBack}>
      <ArrowLeft size={18} />
    </IconButton>
  )
}

export function SetupIcon({ kind, size }: { readonly kind: ChooserKind; readonly size: number }) {
  if (kind !== 'school') return <ProviderIcon kind={kind} size={size} />
  return <GraduationCap aria-hidden size={size - 2} className="text-muted" />
}
