import { useState } from 'react'
import type { MailAccount } from '../../shared/mail-account.ts'
import { accountNameWithEmail } from '../../shared/mail-account.ts'
import { MAX_SIGNATURE_CHARS, saveSignature, useSignatures } from '../composer/signatures.ts'
import { ProviderIcon } from '../kit/provider-icon.tsx'
import { SettingsCard, SettingsSection, SettingsSelect } from '../kit/settings-widgets.tsx'
import { undoAtOnce } from '../kit/undo-at-once.ts'
import { useApp } from '../state/app.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'

export function SignatureSettingsTab() {
  const accounts = useApp(({ accounts }) => accounts)
  const signatures = useSignatures()
  // The composer opens this page for the account it writes from.
  const [pickedId, pick] = useState(() => useUi.getState().settings.accountId)
  // What was typed counts here, not what a slower save has stored.
  const [typed, setTyped] = useState<Readonly<Record<string, string>>>({})
  const account = accounts.find(({ id }) => id === pickedId) ?? accounts[0]

  const change = ({ id }: MailAccount, text: string) => {
    setTyped((texts) => ({ ...texts, [id]: text }))
    saveSignature(id, text).catch((error: unknown) => toastError(error, 'Could not save the signature.'))
  }

  return (
    <SettingsSection
      title="Signature"
      note="The signature button in the composer adds the signature of the address you write from."
    >
      <SettingsCard className="py-4">
        {account ? (
          <>
            <div className="mb-3 flex items-center gap-2.5">
              <ProviderIcon kind={account.provider} />
              <SettingsSelect
                aria-label="Signature account"
                value={account.id}
                onChange={({ target }) => pick(target.value)}
              >
                {accounts.map((each) => (
                  <option key={each.id} value={each.id}>
                    {accountNameWithEmail(each)}
                  </option>
                ))}
              </SettingsSelect>
              <span className="ml-auto shrink-0 text-muted text-sm">Saved as you type</span>
            </div>
            {signatures && (
              <SignatureField
                key={account.id}
                account={account}
                text={typed[account.id] ?? signatures[account.id] ?? ''}
                onChange={(text) => change(account, text)}
              />
            )}
          </>
        ) : (
          <p className="text-muted">Add an email account first.</p>
        )}
      </SettingsCard>
    </SettingsSection>
  )
}

interface SignatureFieldProps {
  readonly account: MailAccount
  readonly text: string
  readonly onChange: (text: string) => void
}

function SignatureField({ account, text, onChange }: SignatureFieldProps) {
  return (
    <textarea
      ref={undoAtOnce}
      aria-label={`Signature for ${account.email}`}
      rows={6}
      maxLength={MAX_SIGNATURE_CHARS}
      placeholder={`Best,\n${account.displayName}`}
      value={text}
      onChange={({ target }) => onChange(target.value)}
      className="min-h-[180px] w-full resize-y select-text rounded-2xl border border-transparent bg-surface px-4 py-3 focus:outline-hidden placeholder:text-muted focus:border-accent"
    />
  )
}
