import type { Editor } from '@tiptap/core'
import { ChevronDown } from 'lucide-react'
import type { MouseEvent, ReactNode } from 'react'
import type { MailAccount } from '../../shared/mail-account.ts'
import { accountNameWithEmail } from '../../shared/mail-account.ts'
import { providerLabel } from '../../shared/providers.ts'
import { MenuContent, MenuItem, MenuRoot, MenuTrigger } from '../kit/menu.tsx'
import { NameLine } from '../kit/name-line.tsx'
import { FOCUS_RING } from '../kit/styles.ts'
import { accountById, useApp } from '../state/app.ts'
import type { ComposeDraft } from './compose-draft.ts'
import { isSending, useCompose } from './compose-store.ts'
import { replaceSignature } from './insert-signature.ts'
import { RecipientInput } from './recipients/recipient-input.tsx'
import { useSignatures } from './signatures.ts'

interface ComposerFieldsProps {
  readonly draft: ComposeDraft
  readonly editor: Editor | null
}

/** The rows between the recipients and the text. */
export function ComposerFields({ draft, editor }: ComposerFieldsProps) {
  const update = useCompose(({ update }) => update)
  const sending = useCompose(isSending)
  return (
    <div className="shrink-0 px-4">
      {draft.showCc && (
        <FieldRow label="Cc">
          <RecipientInput
            key={draft.id}
            label="Cc"
            value={draft.cc}
            disabled={sending}
            autoFocus={draft.cc === ''}
            onChange={(cc) => update({ cc })}
          />
        </FieldRow>
      )}
      {draft.showBcc && (
        <FieldRow label="Bcc">
          <RecipientInput
            key={draft.id}
            label="Bcc"
            value={draft.bcc}
            disabled={sending}
            autoFocus={draft.bcc === ''}
            onChange={(bcc) => update({ bcc })}
          />
        </FieldRow>
      )}
      <FieldRow label="From">
        <SenderChoice draft={draft} editor={editor} />
      </FieldRow>
      <FieldRow label="Subject">
        <input
          aria-label="Subject"
          dir="auto"
          value={draft.subject}
          disabled={sending}
          onChange={({ target }) => update({ subject: target.value })}
          className="h-9 min-w-0 flex-1 select-text text-ellipsis bg-transparent font-medium focus:outline-hidden disabled:text-muted"
        />
      </FieldRow>
    </div>
  )
}

function FieldRow({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <div className="flex min-h-11 items-center gap-2 border-line py-1 border-b-[0.5px]">
      <span aria-hidden onMouseDown={goToField} className="w-14 shrink-0 self-start text-muted leading-9">
        {label}
      </span>
      {children}
    </div>
  )
}

/** Whoever clicks on a field's name types into that field, wherever they were writing. */
function goToField(event: MouseEvent): void {
  event.preventDefault()
  event.currentTarget.parentElement?.querySelector('input')?.focus()
}

/** The account that the message is sent from; a menu where there is a choice. */
function SenderChoice({ draft: { accountId }, editor }: ComposerFieldsProps) {
  const accounts = useApp(({ accounts }) => accounts)
  const update = useCompose(({ update }) => update)
  const sending = useCompose(isSending)
  const signatures = useSignatures()
  const choose = (chosen: string) => {
    update({ accountId: chosen })
    if (editor && signatures && chosen !== accountId)
      replaceSignature(editor, signatures[accountId], signatures[chosen])
  }
  const account = accountById(accounts, accountId)
  const text = account && <Sender account={account} />
  if (accounts.length < 2) return text
  return (
    <MenuRoot>
      <MenuTrigger>
        <button
          type="button"
          disabled={sending}
          className={`flex h-8 min-w-0 items-center gap-1 rounded-lg px-1.5 -ml-1.5 enabled:hover:bg-fill disabled:text-muted ${FOCUS_RING}`}
        >
          {text}
          <ChevronDown aria-hidden size={16} className="shrink-0 text-muted" />
        </button>
      </MenuTrigger>
      <MenuContent align="start">
        {accounts.map((each) => (
          <MenuItem key={each.id} checked={each.id === accountId} onSelect={() => choose(each.id)}>
            {accountNameWithEmail(each)} · {providerLabel(each.provider)}
          </MenuItem>
        ))}
      </MenuContent>
    </MenuRoot>
  )
}

function Sender({ account: { displayName, email } }: { readonly account: MailAccount }) {
  return <NameLine name={displayName} after={displayName === '' ? email : ` - ${email}`} />
}
