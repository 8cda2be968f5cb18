/*
 * Keeps the demo's mailbox list in memory and answers the account calls of the bridge from it.
 * Each call of the factory starts again from the sample accounts and holds its own list, which
 * adding, editing and removing replace with a new array. The school lookup only reads its own
 * module and leaves the list alone.
 */
import type { UpdateAccountInput } from '../../bridge/accounts.ts'
import type { Bridge } from '../../bridge/bridge.ts'
import { ACCOUNT_UNKNOWN } from '../../shared/account-gone.ts'
import { nameFromEmail } from '../../shared/email-address.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { MAX_ACCOUNT_LABEL_LENGTH, MAX_SENDER_NAME_LENGTH, PROVIDER_PRESETS } from '../../shared/providers.ts'
import { DEMO_ACCOUNTS, FAKE_ENDPOINT } from './people.ts'

/** The demo's mailboxes: added, edited and removed without any server. */
export function createDemoAccounts(): Pick<
  Bridge['accounts'],
  'list' | 'discoverSchoolMail' | 'add' | 'update' | 'remove'
> {
  // Reassigned and not changed in place: DEMO_ACCOUNTS is imported by other demo code too, which
  // would see a push or splice.
  let accounts = DEMO_ACCOUNTS
  return {
    list: async () => [...accounts],
    async discoverSchoolMail({ schoolId, email }) {
      const { findSchoolMailConfig, getSchool, matchesSchoolEmail } = await import('../../shared/schools.ts')
      const school = getSchool(schoolId)
      if (!school || !matchesSchoolEmail(school, email)) {
        throw new Error('Enter an email address belonging to the selected school.')
      }
      const config = findSchoolMailConfig(school, email)
      return config ? { status: 'found', config } : { status: 'not-found' }
    },
    async add(input) {
      if (accounts.some(({ email }) => email === input.email)) throw new Error('This account is already added.')
      // An account with its own servers has no preset. For each server the input comes first, then
      // the preset, then FAKE_ENDPOINT, so both fields are filled.
      const preset = input.provider === 'imap' ? undefined : PROVIDER_PRESETS[input.provider]
      const now = Date.now()
      const account: MailAccount = {
        id: `demo-${now}`,
        email: input.email,
        displayName: input.displayName ?? '',
        provider: input.provider,
        username: input.username || input.email,
        imap: input.imap ?? preset?.imap ?? FAKE_ENDPOINT,
        smtp: input.smtp ?? preset?.smtp ?? FAKE_ENDPOINT,
        createdAt: now
      }
      accounts = [...accounts, account]
      return account
    },
    async update(input) {
      const previous = accounts.find(({ id }) => id === input.accountId)
      if (!previous) throw new Error(ACCOUNT_UNKNOWN)
      const changed = applyChanges(previous, input)
      accounts = accounts.map((account) => (account.id === changed.id ? changed : account))
      return changed
    },
    async remove(accountId) {
      accounts = accounts.filter(({ id }) => id !== accountId)
    }
  }
}

/**
 * A field left undefined stays as it was, while a blank one asks for its default: the name is then
 * derived from the address, and the username becomes the address. Both texts are checked before
 * anything is built, so a refused update changes nothing.
 */
function applyChanges(account: MailAccount, input: UpdateAccountInput): MailAccount {
  const name = input.displayName?.trim()
  const label = input.label?.trim()
  if (name && !isSingleLine(name, MAX_SENDER_NAME_LENGTH)) {
    throw new Error('Enter a sender name of up to 200 characters on a single line.')
  }
  if (label && !isSingleLine(label, MAX_ACCOUNT_LABEL_LENGTH)) {
    throw new Error(`Enter an account name of up to ${MAX_ACCOUNT_LABEL_LENGTH} characters on a single line.`)
  }
  // The old label has to leave the rest, or a cleared one would survive there. A label of two
  // spaces trims to '', which ?? lets through and the last spread then drops.
  const { label: oldLabel, ...rest } = account
  const newLabel = label ?? oldLabel
  return {
    ...rest,
    ...(name !== undefined && { displayName: name || nameFromEmail(account.email) }),
    ...(input.username !== undefined && { username: input.username.trim() || account.email }),
    ...(input.imap && { imap: { ...input.imap } }),
    ...(input.smtp && { smtp: { ...input.smtp } }),
    ...(newLabel && { label: newLabel })
  }
}

function isSingleLine(text: string, maxLength: number): boolean {
  return text.length <= maxLength && !/[\r\n]/.test(text)
}
