/*
 * Turns an account into editable text and works out from the edited text what has to be sent. A
 * draft starts as a copy of the account with an empty password, and accountEdit compares it with
 * the account again at each call, so nothing here keeps state. Sign-in changes are worked out
 * first, because they alone can make a draft invalid or call for a check by the servers.
 */
import type { UpdateAccountInput } from '../../bridge/accounts.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { isImapProvider, sameEndpoint } from '../../shared/providers.ts'
import { passwordToSend } from './app-password.ts'
import { INVALID_SERVERS_MESSAGE, type ServerDraft, serverDraft, toEndpoints } from './server-draft.ts'

/** The editor's fields. */
export interface AccountDraft {
  readonly displayName: string
  readonly label: string
  /** Empty keeps the saved one. */
  readonly password: string
  readonly username: string
  readonly servers: ServerDraft
}

export type AccountEdit =
  | { readonly type: 'unchanged' }
  | { readonly type: 'invalid'; readonly message: string }
  | {
      readonly type: 'update'
      readonly input: UpdateAccountInput
      /** The servers have to accept it before it is saved. */
      readonly signInChanged: boolean
    }

export function accountDraft(account: MailAccount): AccountDraft {
  const { displayName, label = '', username } = account
  return { displayName, label, password: '', username, servers: serverDraft(account) }
}

export function usesPassword({ authType }: MailAccount): boolean {
  return authType !== 'oauth2'
}

export function hasEditableServers(account: MailAccount): boolean {
  return isImapProvider(account.provider) && usesPassword(account)
}

/** A new host never gets the saved password: the user has to mean it. */
export function accountHostChanged(account: MailAccount, { servers }: AccountDraft): boolean {
  // Without editable servers no host counts as changed, whatever the draft's server fields hold.
  if (!hasEditableServers(account)) return false
  return servers.imapHost.trim() !== account.imap.host || servers.smtpHost.trim() !== account.smtp.host
}

/** What the draft changes, and nothing else: other fields may have been changed elsewhere meanwhile. */
export function accountEdit(account: MailAccount, draft: AccountDraft): AccountEdit {
  const signIn = signInChanges(account, draft)
  if (typeof signIn === 'string') return { type: 'invalid', message: signIn }

  // Names are compared after trimming, so " Ann " for a saved "Ann" is no change. A cleared label
  // is sent as an empty string, unless there was none before.
  const displayName = draft.displayName.trim()
  const label = draft.label.trim()
  const names = {
    ...(displayName !== account.displayName && { displayName }),
    ...(label !== (account.label ?? '') && { label })
  }
  const signInChanged = Object.keys(signIn).length > 0
  if (!signInChanged && Object.keys(names).length === 0) return { type: 'unchanged' }
  return { type: 'update', input: { accountId: account.id, ...names, ...signIn }, signInChanged }
}

type SignInChanges = Pick<UpdateAccountInput, 'password' | 'username' | 'imap' | 'smtp'>

/**
 * Gives the changed sign-in fields, an empty object if there are none, or a message for the user
 * if the draft can't be sent.
 */
function signInChanges(account: MailAccount, draft: AccountDraft): SignInChanges | string {
  // False for a browser sign-in or an empty field; the spread below then adds no password key.
  const password = usesPassword(account) && draft.password !== '' && passwordToSend(account.provider, draft.password)
  const changes = { ...(password && { password }) }
  if (!hasEditableServers(account)) return changes

  const endpoints = toEndpoints(draft.servers)
  if (!endpoints) return INVALID_SERVERS_MESSAGE
  if (accountHostChanged(account, draft) && !password) return 'Enter the password for the new server.'
  const { imap, smtp } = endpoints
  const username = draft.username.trim() || account.email
  return {
    ...changes,
    ...(username !== account.username && { username }),
    ...(!sameEndpoint(imap, account.imap) && { imap }),
    ...(!sameEndpoint(smtp, account.smtp) && { smtp })
  }
}
