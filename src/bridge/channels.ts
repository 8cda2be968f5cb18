/*
 * Joins the channel maps of the separate areas into one type for requests and one for pushes, and
 * pairs them with a table of the channel names that exist at run time. The bridge takes names from
 * `IPC`, and the literal type of each name picks the matching entry in `Requests` or `Pushes`,
 * which gives the signature. Types and table are held together from both sides: `satisfies` on the
 * table refuses a name that has no type, and the check at the end refuses a type that has no name.
 * A new channel therefore needs an entry in both.
 */
import type { AccountRequests } from './accounts.ts'
import type { AgentPushes, AgentRequests } from './agents.ts'
import type { AiPushes, AiRequests } from './ai.ts'
import type { AiAccountPushes, AiAccountRequests } from './ai-account.ts'
import type { CalendarPushes, CalendarRequests } from './calendars.ts'
import type { MailPushes, MailRequests } from './mail.ts'
import type { AccountSyncRequests } from './sync.ts'
import type { SystemPushes, SystemRequests } from './system.ts'

/** Every request of the page, by channel: what it sends and what it gets back. */
export interface Requests
  extends AccountRequests,
    MailRequests,
    AiAccountRequests,
    AiRequests,
    CalendarRequests,
    AccountSyncRequests,
    AgentRequests,
    SystemRequests {}

/** Everything the main process tells the page unasked, by channel. */
export interface Pushes extends MailPushes, AiAccountPushes, AiPushes, CalendarPushes, AgentPushes, SystemPushes {}

/**
 * Grows by itself when one of the extended interfaces gains a key. If two of them declared the
 * same channel with different signatures, `Requests` itself would not compile.
 */
export type RequestChannel = keyof Requests
/**
 * Kept apart from `RequestChannel` so that the two directions can't be mixed up:
 * 'calendars:sync-event' is a key of `Pushes` alone, so `request(IPC.calendarsSyncEvent)` doesn't
 * compile, while `subscribe(IPC.calendarsSyncEvent)` does.
 */
export type PushChannel = keyof Pushes

/** The one list of channels. Both sides name a channel only through it. */
export const IPC = {
  accountsList: 'accounts:list',
  accountsSchoolDiscover: 'accounts:school-discover',
  accountsAdd: 'accounts:add',
  accountsUpdate: 'accounts:update',
  accountsRemove: 'accounts:remove',
  accountsOAuthSettings: 'accounts:oauth-settings',
  accountsOAuthConfig: 'accounts:oauth-config',
  accountsOAuthConnect: 'accounts:oauth-connect',
  accountsOAuthCancel: 'accounts:oauth-cancel',
  mailListFolders: 'mail:list-folders',
  mailSync: 'mail:sync',
  mailFetchOlder: 'mail:fetch-older',
  mailAttachment: 'mail:attachment',
  mailInlineContent: 'mail:inline-content',
  mailCancelInlineContent: 'mail:cancel-inline-content',
  mailSetFlags: 'mail:set-flags',
  mailMarkAnswered: 'mail:mark-answered',
  mailMove: 'mail:move',
  mailSend: 'mail:send',
  mailNoteSending: 'mail:note-sending',
  mailRsvp: 'mail:rsvp',
  mailSentCopyRefused: 'mail:sent-copy-refused',
  aiGetAccount: 'ai:get-account',
  aiSignIn: 'ai:sign-in',
  aiSignUp: 'ai:sign-up',
  aiConfirmSignUp: 'ai:confirm-sign-up',
  aiRequestPasswordReset: 'ai:request-password-reset',
  aiResetPassword: 'ai:reset-password',
  aiChangePassword: 'ai:change-password',
  aiGoogleOptions: 'ai:google-options',
  aiGoogleSignIn: 'ai:google-sign-in',
  aiGoogleLink: 'ai:google-link',
  aiGoogleCancel: 'ai:google-cancel',
  aiSetPasswordWithGoogle: 'ai:set-password-with-google',
  aiMailboxOptions: 'ai:mailbox-options',
  aiMailboxSignIn: 'ai:mailbox-sign-in',
  aiMailboxConfirm: 'ai:mailbox-confirm',
  aiMailboxCancel: 'ai:mailbox-cancel',
  aiSignOut: 'ai:sign-out',
  aiSetOwnKey: 'ai:set-own-key',
  aiRemoveOwnKey: 'ai:remove-own-key',
  aiGetBilling: 'ai:get-billing',
  aiCheckPromo: 'ai:check-promo',
  aiSubscribe: 'ai:subscribe',
  aiBuyCredits: 'ai:buy-credits',
  aiManageSubscription: 'ai:manage-subscription',
  aiAccountEvent: 'ai:account-event',
  aiDigest: 'ai:digest',
  aiDiscoverLabels: 'ai:discover-labels',
  aiTranslate: 'ai:translate',
  aiEditText: 'ai:edit-text',
  aiExplain: 'ai:explain',
  aiDraftReply: 'ai:draft-reply',
  aiStartDraft: 'ai:start-draft',
  aiCancelDraft: 'ai:cancel-draft',
  aiDraftEvent: 'ai:draft-event',
  aiStartAssistant: 'ai:start-assistant',
  aiCancelAssistant: 'ai:cancel-assistant',
  aiAssistantEvent: 'ai:assistant-event',
  calendarsList: 'calendars:list',
  calendarsSubscribe: 'calendars:subscribe',
  calendarsUpdate: 'calendars:update',
  calendarsUnsubscribe: 'calendars:unsubscribe',
  calendarsFetch: 'calendars:fetch',
  calendarsSync: 'calendars:sync',
  calendarsSyncStatus: 'calendars:sync-status',
  calendarsSyncEvent: 'calendars:sync-event',
  syncPull: 'sync:pull',
  syncPush: 'sync:push',
  agentsGetState: 'agents:get-state',
  agentsSetEnabled: 'agents:set-enabled',
  agentsResetToken: 'agents:reset-token',
  agentsChangePort: 'agents:change-port',
  agentsCopyConnection: 'agents:copy-connection',
  agentsEvent: 'agents:event',
  agentsServe: 'agents:serve',
  agentsRequest: 'agents:request',
  agentsAnswer: 'agents:answer',
  systemOpenExternal: 'system:open-external',
  systemFreeSpace: 'system:free-space',
  systemCommand: 'system:command',
  systemNotify: 'system:notify',
  systemSetTheme: 'system:set-theme',
  systemIsFullScreen: 'system:is-full-screen',
  systemHasGpuCompositing: 'system:has-gpu-compositing',
  systemFullScreenEvent: 'system:full-screen-event',
  systemUpdateGetState: 'system:update-get-state',
  systemUpdateSetAutoDownload: 'system:update-set-auto-download',
  systemUpdateCheck: 'system:update-check',
  systemUpdateDownload: 'system:update-download',
  systemUpdateInstall: 'system:update-install',
  systemUpdateEvent: 'system:update-event'
} as const satisfies Readonly<Record<string, RequestChannel | PushChannel>>

/** Fails to compile as soon as a channel has a type but no place in the table. */
type Unlisted = Exclude<RequestChannel | PushChannel, (typeof IPC)[keyof typeof IPC]>
// With a complete table `Unlisted` is `never`, the condition gives `true`, and the line compiles.
// Were 'mail:move' taken out of `IPC`, `Unlisted` would be 'mail:move' and `true` would have to
// satisfy that string, so the compile error names the channel. At run time this is a bare `true`
// without effect. Two keys with the same channel name pass this check and the one on the table.
true satisfies [Unlisted] extends [never] ? true : Unlisted
