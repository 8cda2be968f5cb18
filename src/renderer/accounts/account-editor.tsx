/*
 * Shows the form for one account and saves what the user changed in it. The fields write into a
 * local draft, and each render derives from it the edit to send, the hints and the state of the
 * Save button. Submitting closes the form if nothing differs, shows the message of an invalid
 * draft, or hands the input to saveAccountSettings. A save can outlive the form, so its outcome
 * depends on whether the form is still shown when it ends.
 */
import { type FormEvent, useState } from 'react'
import { nameFromEmail } from '../../shared/email-address.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { isOAuthProvider, MAX_ACCOUNT_LABEL_LENGTH, MAX_SENDER_NAME_LENGTH } from '../../shared/providers.ts'
import { ErrorNote } from '../kit/error-note.tsx'
import { SettingsField } from '../kit/settings-widgets.tsx'
import { cardField, pillPrimary, pillTinted } from '../kit/styles.ts'
import { errorMessage } from '../state/error-message.ts'
import { toastError } from '../state/toast-error.ts'
import { useRequest } from '../state/use-request.ts'
import {
  type AccountDraft,
  accountDraft,
  accountEdit,
  accountHostChanged,
  hasEditableServers,
  usesPassword
} from './account-edit.ts'
import { BRAND } from './add-account-step.ts'
import { saveAccountSettings } from './save-account-settings.ts'
import { ServerFields } from './server-fields.tsx'

const NOT_SAVED = 'Could not save the account settings.'

interface AccountEditorProps {
  readonly account: MailAccount
  readonly onClose: () => void
}

/** Edits an account in its row. Closing it throws away what wasn't saved. */
export function AccountEditor({ account, onClose }: AccountEditorProps) {
  // The account is read into the draft only when the editor mounts. If it changes later, the typed
  // text stays, while the comparison below uses the new account.
  const [draft, setDraft] = useState(() => accountDraft(account))
  const { busy: saving, error, setError, run, shown } = useRequest()
  const edit = accountEdit(account, draft)
  const hostChanged = accountHostChanged(account, draft)
  // A new host without a password makes the edit invalid, which carries no signInChanged. Asking
  // for hostChanged as well lets the note about the server check appear before the password is
  // typed.
  const checksServers = hostChanged || (edit.type === 'update' && edit.signInChanged)
  // Merges into the draft of this render, so fields that change together have to go into one
  // patch: a second call from the same render would undo the first.
  const change = (patch: Partial<AccountDraft>) => setDraft({ ...draft, ...patch })

  const save = async (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Both early returns also narrow the edit to an update, the one case that has an input.
    if (edit.type === 'unchanged') return onClose()
    if (edit.type === 'invalid') return setError(edit.message)
    await run(async () => {
      try {
        // The fields are disabled while this runs, so the edit sent here stays the one on the
        // screen.
        await saveAccountSettings(edit.input, edit.signInChanged)
        // Closed and opened again meanwhile, the editor holds something new.
        if (shown.current) onClose()
      } catch (failure) {
        // With the form still open, the failure goes on to run, which puts it into the form's
        // error note. With the form gone, nobody would see it there, so it becomes a toast that
        // names the account.
        if (shown.current) throw failure
        const message = errorMessage(failure, NOT_SAVED)
        toastError(new Error(`Could not save ${account.email}: ${message}`, { cause: failure }))
      }
    }, NOT_SAVED)
  }

  // The form turns off the browser's validation, since accountEdit does the checking. Save stays
  // enabled for an invalid draft, so that submitting it can tell what is wrong. Cancel is disabled
  // during a save, but the editor can still be closed from outside, for example by the button of
  // its row.
  return (
    <form
      noValidate
      aria-label={`${account.email} settings`}
      onSubmit={(event) => void save(event)}
      className="flex flex-col gap-4 pt-2 pb-4"
    >
      <fieldset disabled={saving} className="flex flex-col gap-4">
        <SettingsField label="Sender name">
          <input
            placeholder={nameFromEmail(account.email)}
            maxLength={MAX_SENDER_NAME_LENGTH}
            // biome-ignore lint/a11y/noAutofocus: the editor was opened to be typed in.
            autoFocus
            value={draft.displayName}
            onChange={({ target }) => change({ displayName: target.value })}
            className={cardField}
          />
        </SettingsField>
        <SettingsField
          label="Account name"
          hint="Only you see this name, in the sidebar and account lists, e.g. “Work” or “Personal”."
        >
          <input
            placeholder={account.email}
            maxLength={MAX_ACCOUNT_LABEL_LENGTH}
            value={draft.label}
            onChange={({ target }) => change({ label: target.value })}
            className={cardField}
          />
        </SettingsField>
        {usesPassword(account) ? (
          <SettingsField label="Password">
            <input
              type="password"
              placeholder={hostChanged ? 'Required for the new server' : 'Saved securely · leave blank to keep'}
              autoComplete="new-password"
              value={draft.password}
              onChange={({ target }) => change({ password: target.value })}
              className={cardField}
            />
          </SettingsField>
        ) : (
          <p className="text-muted text-sm">
            Signs in with {isOAuthProvider(account.provider) ? BRAND[account.provider] : 'your browser'}. If mail stops
            syncing, choose Reconnect from the account’s … menu.
          </p>
        )}
        {hasEditableServers(account) && (
          <>
            <SettingsField label="Login username">
              <input
                placeholder={account.email}
                autoComplete="off"
                autoCapitalize="none"
                autoCorrect="off"
                spellCheck={false}
                value={draft.username}
                onChange={({ target }) => change({ username: target.value })}
                className={cardField}
              />
            </SettingsField>
            <div className="flex flex-col gap-1.5">
              <span className="font-medium">Servers</span>
              <ServerFields
                servers={draft.servers}
                onChange={(servers) => change({ servers })}
                fieldClassName={cardField}
              />
            </div>
          </>
        )}
      </fieldset>
      {error === null && checksServers && (
        <p className="text-muted text-sm">The mail servers are checked before the changes are saved.</p>
      )}
      <ErrorNote error={error} />
      <div className="flex items-center justify-end gap-2">
        <button type="button" disabled={saving} className={pillTinted} onClick={onClose}>
          Cancel
        </button>
        <button type="submit" disabled={saving || edit.type === 'unchanged'} className={pillPrimary}>
          {saving ? (checksServers ? 'Checking your mailbox…' : 'Saving…') : 'Save'}
        </button>
      </div>
    </form>
  )
}
