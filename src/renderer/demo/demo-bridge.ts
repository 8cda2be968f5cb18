/*
 * Puts the demo's parts together into the one bridge object that the renderer talks to, and adds
 * the small pieces that need no module of their own: sign-in settings, app updates and system
 * calls. Mail, digest and label discovery share one seed time, so that their sample mails agree.
 * Accounts come first, as the AI account reads their list, and calendars and sync in turn ask the
 * AI account who is signed in.
 */
import type { OAuthClientSettings, OAuthConfigInput } from '../../bridge/accounts.ts'
import type { Bridge } from '../../bridge/bridge.ts'
import type { UpdateState } from '../../bridge/system.ts'
import type { OAuthProvider } from '../../shared/providers.ts'
import { DEMO_AGENTS_MESSAGE } from '../agents/agent-state.ts'
import { createDemoAccounts } from './demo-accounts.ts'
import { createUnavailableAgents } from './demo-agents.ts'
import { createDemoAiAccount } from './demo-ai-account.ts'
import { createDemoAssistant } from './demo-assistant.ts'
import { createDemoCalendars } from './demo-calendars.ts'
import { createDemoDigest } from './demo-digest.ts'
import { createDemoDrafts } from './demo-drafts.ts'
import { createDemoLabelDiscovery } from './demo-labels.ts'
import { createDemoMail } from './demo-mail.ts'
import { demoDraftReply } from './demo-reply.ts'
import { createDemoSync } from './demo-sync.ts'
import { DEMO_TEXT_TOOLS } from './demo-text-tools.ts'

/**
 * Only declared here: the build has to put the value in, or createUpdates fails with a
 * ReferenceError.
 */
declare const __APP_VERSION__: string

const nothing = async (): Promise<void> => {}
/**
 * Subscribing returns an unsubscribe function, as callers expect one even where no event ever
 * comes.
 */
const noEvents = () => () => {}

/** Stands in for the desktop shell in a plain browser: made-up mailboxes, kept in memory only. */
export function createDemoBridge(): Bridge {
  const seedTime = Date.now()
  const accounts = createDemoAccounts()
  const aiAccount = createDemoAiAccount(accounts.list)
  return {
    platform: 'web-demo',
    accounts: { ...accounts, ...createOAuthSettings() },
    mail: createDemoMail(seedTime),
    ai: {
      ...aiAccount,
      onAccountChange: noEvents,
      digest: createDemoDigest(seedTime),
      discoverLabels: createDemoLabelDiscovery(seedTime),
      ...DEMO_TEXT_TOOLS,
      ...createDemoDrafts(),
      draftReply: demoDraftReply,
      ...createDemoAssistant()
    },
    calendars: createDemoCalendars(Date.now, aiAccount.getAccount),
    sync: createDemoSync(aiAccount.getAccount),
    agents: createUnavailableAgents(DEMO_AGENTS_MESSAGE),
    system: {
      async openExternal(url) {
        // With noopener the opened page gets no handle on this window, and with noreferrer it
        // isn't told where the visit came from.
        window.open(url, '_blank', 'noopener,noreferrer')
      },
      // Infinite, so no comparison with a needed size can find too little room.
      freeSpace: async () => Number.POSITIVE_INFINITY,
      notify: nothing,
      onCommand: noEvents,
      updates: createUpdates()
    }
  }
}

function builtInSignIn(provider: OAuthProvider): OAuthClientSettings {
  return {
    provider,
    clientId: '',
    hasClientSecret: false,
    tenant: 'common',
    configured: true,
    source: 'application'
  }
}

function createOAuthSettings(): Pick<
  Bridge['accounts'],
  'getOAuthSettings' | 'setOAuthConfig' | 'connectOAuth' | 'cancelOAuth'
> {
  let settings = [builtInSignIn('gmail'), builtInSignIn('outlook')]

  const change = (row: OAuthClientSettings, input: OAuthConfigInput): OAuthClientSettings => {
    if (row.provider !== input.provider) return row
    const clientId = input.clientId.trim()
    // A blank client ID is how a user goes back to the built-in sign-in.
    if (clientId === '') return builtInSignIn(row.provider)
    // A stored secret belongs to its client ID. Saving the same ID without a secret keeps it; a
    // new ID starts without one.
    const keepsSecret = row.source === 'settings' && row.clientId === clientId && row.hasClientSecret
    // Undefined means “leave it as it is”, while an empty text clears it. Only the fact that a
    // secret exists is remembered, not the secret itself.
    const hasSecret = input.clientSecret === undefined ? keepsSecret : Boolean(input.clientSecret)
    return {
      provider: row.provider,
      clientId,
      hasClientSecret: row.provider === 'gmail' && hasSecret,
      tenant: input.tenant ?? 'common',
      configured: true,
      source: 'settings'
    }
  }

  return {
    getOAuthSettings: async () => settings,
    async setOAuthConfig(input) {
      // Builds a new array, so a list handed out earlier doesn't change under its reader.
      settings = settings.map((row) => change(row, input))
      return settings
    },
    async connectOAuth() {
      throw new Error('Open the Pelliwick desktop app to connect a real mailbox. This browser preview uses demo mail.')
    },
    cancelOAuth: nothing
  }
}

function createUpdates(): Bridge['system']['updates'] {
  const listeners = new Set<(state: UpdateState) => void>()
  let state: UpdateState = {
    currentVersion: __APP_VERSION__,
    autoDownload: true,
    status: { phase: 'idle', lastCheckedAt: null }
  }
  // The one way to change the update state: it merges the patch into a new object and tells every
  // listener before it returns, so a changed autoDownload leaves the status alone.
  const change = (patch: Partial<UpdateState>): UpdateState => {
    state = { ...state, ...patch }
    for (const listener of listeners) listener(state)
    return state
  }
  return {
    getState: async () => state,
    setAutoDownload: async (autoDownload) => change({ autoDownload }),
    // The preview has no updates, so a check goes straight to “not-available” and only the time
    // moves on.
    check: async () => change({ status: { phase: 'not-available', checkedAt: Date.now() } }),
    download: async () => state,
    install: nothing,
    onStateChange(listener) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    }
  }
}
