/*
 * Lets the user switch between the IMAP providers from a drop-down menu. The current provider
 * comes from the parent and a pick goes back through `onChange`; nothing is stored here.
 * `IMAP_PROVIDERS` sets the rows and `PICKER_LABELS` their names.
 */
import { ChevronsUpDown } from 'lucide-react'
import { DropdownMenu } from 'radix-ui'
import { IMAP_PROVIDERS, type RealProvider } from '../../shared/providers.ts'
import { MenuContent, MenuRoot, MenuTrigger } from '../kit/menu.tsx'
import { MenuRowContent } from '../kit/menu-row.tsx'
import { menuRow, rowIndent } from '../kit/menu-styles.ts'
import { ProviderIcon } from '../kit/provider-icon.tsx'
import { secondaryButton } from '../kit/styles.ts'

/** The names under which people look for their provider's mail. */
const PICKER_LABELS: Readonly<Partial<Record<RealProvider, string>>> = {
  yahoo: 'Yahoo Mail',
  icloud: 'iCloud Mail',
  qq: 'QQ Mail',
  '163': '163 Mail',
  aliyun: 'Aliyun Mail',
  imap: 'Custom IMAP/SMTP'
}

interface ProviderPickerProps {
  readonly provider: RealProvider
  readonly disabled: boolean
  readonly onChange: (provider: RealProvider) => void
}

/**
 * The label map is partial, so a provider added to `IMAP_PROVIDERS` compiles without a name and
 * would show an icon with no text until it gets one.
 */
export function ProviderPicker({ provider, disabled, onChange }: ProviderPickerProps) {
  // The button's `aria-label` replaces its visible text for screen readers, so the current choice
  // is given again as its description. Picks are taken from `onSelect`, which also fires for the
  // row already checked, so `onChange` can arrive with the provider unchanged.
  return (
    <MenuRoot>
      <MenuTrigger>
        <button
          type="button"
          aria-label="Provider"
          aria-description={PICKER_LABELS[provider]}
          disabled={disabled}
          className={`${secondaryButton} min-w-60 flex-1 justify-start`}
        >
          <ProviderIcon kind={provider} size={20} />
          <span className="flex-1 text-left">{PICKER_LABELS[provider]}</span>
          <ChevronsUpDown aria-hidden size={15} className="text-muted" />
        </button>
      </MenuTrigger>
      <MenuContent align="start" className="w-(--radix-dropdown-menu-trigger-width)">
        <DropdownMenu.RadioGroup value={provider}>
          {IMAP_PROVIDERS.map((kind) => (
            <DropdownMenu.RadioItem
              key={kind}
              value={kind}
              onSelect={() => onChange(kind)}
              style={rowIndent(0)}
              className={menuRow}
            >
              <MenuRowContent icon={<ProviderIcon kind={kind} size={18} />} checked={kind === provider}>
                {PICKER_LABELS[kind]}
              </MenuRowContent>
            </DropdownMenu.RadioItem>
          ))}
        </DropdownMenu.RadioGroup>
      </MenuContent>
    </MenuRoot>
  )
}
