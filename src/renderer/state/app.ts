import { create } from 'zustand'
import type { AiAccount } from '../../bridge/ai-account.ts'
import type { Bridge } from '../../bridge/bridge.ts'
import { type MailAddress, sameEmail } from '../../shared/email-address.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import { givenName } from '../../shared/polite-titles.ts'
import { DEFAULT_PREFS, type Prefs } from './preferences.ts'

interface AppState {
  /** Start-up has loaded what it could. */
  readonly ready: boolean
  /** Why start-up couldn't load the accounts or the database. */
  readonly startFailure: string | null
  readonly platform: Bridge['platform']
  readonly accounts: readonly MailAccount[]
  /** Null until it has been loaded once. */
  readonly ai: AiAccount | null
  /** Start-up has asked for the AI account, with or without success. */
  readonly aiAsked: boolean
  /** False once it is known that this program has no service to sign in to; an own key works all the same. */
  readonly hasAiService: boolean
  readonly prefs: Prefs
  /** A sync of all inboxes is running. */
  readonly syncing: boolean
}

interface AppActions {
  setReady(ready: boolean): void
  setStartFailure(message: string): void
  setPlatform(platform: Bridge['platform']): void
  setAccounts(accounts: readonly MailAccount[]): void
  setAi(ai: AiAccount): void
  setAiAsked(): void
  setAiService(hasAiService: boolean): void
  /** For the preferences module alone; everyone else changes them through it. */
  setPrefs(prefs: Prefs): void
  setSyncing(syncing: boolean): void
}

/** What the application has loaded. */
export const useApp = create<AppState & AppActions>()((set) => ({
  ready: false,
  startFailure: null,
  // Known from the start, or the real window would show the demo's buttons for a moment.
  platform: globalThis.pelliwick?.platform ?? 'web-demo',
  accounts: [],
  ai: null,
  aiAsked: false,
  hasAiService: true,
  prefs: DEFAULT_PREFS,
  syncing: false,

  setReady: (ready) => set({ ready }),
  setStartFailure: (startFailure) => set({ startFailure }),
  setPlatform: (platform) => set({ platform }),
  setAccounts: (accounts) => set({ accounts }),
  setAi: (ai) => set({ ai }),
  setAiAsked: () => set({ aiAsked: true }),
  setAiService: (hasAiService) => set({ hasAiService }),
  setPrefs: (prefs) => set({ prefs }),
  setSyncing: (syncing) => set({ syncing })
}))

/** Who AI requests speak for, and whom the window greets. */
export function currentUser(accounts: readonly MailAccount[]): { readonly name: string; readonly email: string } {
  const first = accounts[0]
  return first ? { name: first.displayName, email: first.email } : { name: 'You', email: '' }
}

export function accountById(accounts: readonly MailAccount[], id: string): MailAccount | undefined {
  return accounts.find((account) => account.id === id)
}

/** The mailbox of the user's that a mail was meant for: another may have forwarded it to the one that holds it. */
export function accountWrittenTo(
  { accountId, to, cc }: Pick<MailMessage, 'accountId' | 'to' | 'cc'>,
  accounts: readonly MailAccount[]
): MailAccount | undefined {
  const holder = accountById(accounts, accountId)
  const own = holder ? [holder, ...accounts] : accounts
  const namedIn = (people: readonly MailAddress[]) =>
    own.find(({ email }) => people.some((person) => sameEmail(person.email, email)))
  return namedIn(to) ?? namedIn(cc) ?? holder
}

/** Two people may have their mailboxes in one program. One person may be "Ann" in one of theirs, and "Ann Lee" in another. */
export function isSamePerson(one: MailAccount | undefined, other: MailAccount | undefined): boolean {
  const [name, otherName] = [one, other].map((account) => givenName(account?.displayName ?? '').toLowerCase())
  return name === otherName
}

/**
 * The mailbox that has the mail, unless the mail names only another of the user's, which must have forwarded it. But a
 * mailing list also brings what names somebody else.
 */
export function accountToAnswerFrom(
  mail: Pick<MailMessage, 'accountId' | 'from' | 'to' | 'cc' | 'bulk'>,
  accounts: readonly MailAccount[]
): MailAccount | undefined {
  const holder = accountById(accounts, mail.accountId)
  const isNamed = [mail.from, ...mail.to, ...mail.cc].some(({ email }) => sameEmail(email, holder?.email ?? ''))
  const named = accountWrittenTo(mail, accounts)
  return isNamed || (mail.bulk?.listPost && !isSamePerson(named, holder)) ? holder : named
}
