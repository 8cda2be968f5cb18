import { ChevronDown, Ellipsis, Maximize2, Minimize2, SendHorizontal } from 'lucide-react'
import type { Ref } from 'react'
import { IconButton } from '../kit/icon-button.tsx'
import { MenuContent, MenuItem, MenuRoot, MenuTrigger } from '../kit/menu.tsx'
import { Spinner } from '../kit/spinner.tsx'
import { FOCUS_RING, linkButton } from '../kit/styles.ts'
import { comboLabel } from '../state/key-labels.ts'
import type { ComposeDraft } from './compose-draft.ts'
import { isEditable, isSending, useCompose } from './compose-store.ts'
import { MODE_ICON } from './modes.ts'
import { discardComposer } from './open-composer.ts'
import { RecipientInput } from './recipients/recipient-input.tsx'
import { sendComposer } from './sending/send-composer.ts'

interface ComposerHeaderProps {
  readonly draft: ComposeDraft
  readonly fill: boolean
  readonly toField: Ref<HTMLInputElement>
}

/** Whom the message goes to, and what can be done with it. */
export function ComposerHeader({ draft, fill, toField }: ComposerHeaderProps) {
  const update = useCompose(({ update }) => update)
  const sending = useCompose(isSending)
  const Icon = MODE_ICON[draft.mode]
  return (
    <header className="flex shrink-0 items-start gap-2 px-4 pt-3 pb-1.5 [&>label]:-order-1">
      <span className="-order-2 mt-0.5 grid size-8 shrink-0 place-items-center rounded-full bg-accent-soft text-accent-ink">
        <Icon aria-hidden size={17} />
      </span>
      {!draft.showCc && <RevealButton label="Cc" onClick={() => update({ showCc: true })} />}
      {!draft.showBcc && <RevealButton label="Bcc" onClick={() => update({ showBcc: true })} />}
      <DraftControls canExpand={!fill} />
      <SendButton />
      {/* Shown first. It stands last so that Shift+Tab leads here from the subject, not to a button that sends. */}
      <RecipientInput
        key={draft.id}
        ref={toField}
        label="To"
        placeholder="To"
        value={draft.to}
        disabled={sending}
        onChange={(to) => update({ to })}
      />
    </header>
  )
}

/** Shows a row that is hidden. */
function RevealButton({ label, onClick }: { readonly label: string; readonly onClick: () => void }) {
  return (
    <button type="button" className={`${linkButton} h-9 px-1 text-muted`} onClick={onClick}>
      {label}
    </button>
  )
}

function DraftControls({ canExpand }: { readonly canExpand: boolean }) {
  const layout = useCompose(({ layout }) => layout)
  const setLayout = useCompose(({ setLayout }) => setLayout)
  const sending = useCompose(isSending)
  const expanded = layout === 'expanded'
  return (
    <div className="flex h-9 shrink-0 items-center">
      <IconButton label="Minimize" data-place="draft" size="sm" onClick={() => setLayout('minimized')}>
        <ChevronDown size={18} />
      </IconButton>
      {canExpand && (
        <IconButton
          label={expanded ? 'Show the email' : 'Expand'}
          size="sm"
          onClick={() => setLayout(expanded ? 'docked' : 'expanded')}
        >
          {expanded ? <Minimize2 size={16} /> : <Maximize2 size={16} />}
        </IconButton>
      )}
      <MenuRoot>
        <MenuTrigger>
          <IconButton label="Draft options" size="sm" disabled={sending}>
            <Ellipsis size={18} />
          </IconButton>
        </MenuTrigger>
        <MenuContent>
          <MenuItem danger onSelect={discardComposer}>
            Discard draft
          </MenuItem>
        </MenuContent>
      </MenuRoot>
    </div>
  )
}

function SendButton() {
  const sending = useCompose(isSending)
  const blocked = useCompose((state) => !isEditable(state))
  const part = `no-drag flex h-9 items-center bg-accent font-semibold text-white transition-colors enabled:hover:bg-accent-hover disabled:opacity-50 ${FOCUS_RING}`
  return (
    <div className="flex shrink-0">
      <button
        type="button"
        disabled={blocked}
        className={`${part} gap-1.5 rounded-l-full pr-3 pl-4`}
        onClick={sendComposer}
      >
        {sending ? (
          <span role="status" className="flex items-center gap-1.5">
            <Spinner size={16} />
            Sending…
          </span>
        ) : (
          <>
            <SendHorizontal aria-hidden size={16} />
            Send
          </>
        )}
      </button>
      <MenuRoot>
        <MenuTrigger>
          <button
            type="button"
            aria-label="More send options"
            className={`${part} rounded-r-full border-white/25 border-l pr-2.5 pl-2`}
          >
            <ChevronDown aria-hidden size={16} />
          </button>
        </MenuTrigger>
        <MenuContent>
          <MenuItem disabled={blocked} onSelect={sendComposer}>
            Send now ({comboLabel(['Meta', 'Enter'])})
          </MenuItem>
        </MenuContent>
      </MenuRoot>
    </div>
  )
}
