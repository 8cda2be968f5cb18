/*
 * Turns a transport that carries channel names and untyped values into a nested object of typed
 * functions. `createBridge` binds each function to its channel when the object is built, so a
 * later call passes only its arguments through `invoke` or its listener through `on`. Argument and
 * result types come from `Requests` and `Pushes`, and a failed request is rethrown through
 * `cleanError`. The one state kept here is in `queuedCommands`, which subscribes during
 * `createBridge` and holds early commands until the page listens.
 */
import { IPC, type PushChannel, type Pushes, type RequestChannel, type Requests } from './channels.ts'
import { cleanError } from './clean-error.ts'
import type { AppCommand, DesktopCommand } from './system.ts'

/** How requests and pushes travel; the desktop shell provides it. */
export interface Transport {
  invoke(channel: RequestChannel, ...args: readonly unknown[]): Promise<unknown>
  /** Answers the function that ends the subscription. */
  on(channel: PushChannel, listener: (payload: never) => void): Unsubscribe
}

export type Unsubscribe = () => void

/**
 * The main process's signature for a channel, with the answer wrapped in a promise. For
 * 'calendars:fetch', `(calendarId: string) => CalendarFeed` becomes `(calendarId: string) =>
 * Promise<CalendarFeed>`.
 */
type Method<Channel extends RequestChannel> = (
  ...args: Parameters<Requests[Channel]>
) => Promise<ReturnType<Requests[Channel]>>

type Subscribe<Payload> = (listener: (payload: Payload) => void) => Unsubscribe

/** Commands that came before the page listened; older ones are stale by then. */
const MAX_WAITING_COMMANDS = 20

/**
 * Inferred from what `createBridge` returns, so a member added, renamed or retyped there changes
 * this type and `Bridge` with it.
 */
export type DesktopBridge = ReturnType<typeof createBridge>

/**
 * What page code works with: the desktop's bridge, or in a plain browser the demo back end, which has
 * no desktop part.
 */
export type Bridge = Omit<DesktopBridge, 'platform' | 'system'> & {
  /**
   * `Omit` has to drop the desktop's own `platform` first: there it is the literal 'desktop-app',
   * and intersecting that with this union would leave 'desktop-app' alone. `desktop` becomes
   * optional in the same way, so page code has to check for it before use.
   */
  readonly platform: 'desktop-app' | 'web-demo'
  readonly system: Omit<DesktopBridge['system'], 'desktop'> & Partial<Pick<DesktopBridge['system'], 'desktop'>>
}

/** The page's only way to the main process: one plain method for each channel. */
export function createBridge(transport: Transport, os: string) {
  const request =
    <Channel extends RequestChannel>(channel: Channel): Method<Channel> =>
    async (...args) => {
      try {
        // The `await` has to stay inside the `try`: returning the bare promise would let a
        // rejection pass by the `catch`. The cast checks nothing at run time; the answer has the
        // promised type only if the handler keeps to `Requests`.
        return (await transport.invoke(channel, ...args)) as ReturnType<Requests[Channel]>
      } catch (error) {
        throw cleanError(error)
      }
    }
  const subscribe =
    <Channel extends PushChannel>(channel: Channel): Subscribe<Pushes[Channel]> =>
    (listener) =>
      transport.on(channel, listener)

  const onFullScreenChange: Subscribe<boolean> = (listener) =>
    transport.on(IPC.systemFullScreenEvent, (payload: unknown) => {
      // Payloads are typed only at compile time, so one that isn't a boolean is dropped here
      // instead of reaching the listener.
      if (typeof payload === 'boolean') listener(payload)
    })
  // Shares its channel with `queuedCommands` and takes the other half of it: bare strings come
  // here, records go there. Nothing is kept for late listeners, so a string that arrives before
  // the subscription is lost to them.
  const onTextCommand: Subscribe<DesktopCommand> = (listener) =>
    transport.on(IPC.systemCommand, (command: Pushes['system:command']) => {
      if (typeof command === 'string') listener(command)
    })

  // `as const` keeps 'desktop-app' a literal type. Everything inside is a plain object, a string
  // or a function, a shape that Electron's context bridge can carry over to the page.
  return {
    platform: 'desktop-app',
    accounts: {
      list: request(IPC.accountsList),
      discoverSchoolMail: request(IPC.accountsSchoolDiscover),
      add: request(IPC.accountsAdd),
      update: request(IPC.accountsUpdate),
      remove: request(IPC.accountsRemove),
      getOAuthSettings: request(IPC.accountsOAuthSettings),
      setOAuthConfig: request(IPC.accountsOAuthConfig),
      connectOAuth: request(IPC.accountsOAuthConnect),
      cancelOAuth: request(IPC.accountsOAuthCancel)
    },
    mail: {
      listFolders: request(IPC.mailListFolders),
      sync: request(IPC.mailSync),
      fetchOlder: request(IPC.mailFetchOlder),
      openAttachment: request(IPC.mailAttachment),
      fetchInlineContent: request(IPC.mailInlineContent),
      cancelInlineContent: request(IPC.mailCancelInlineContent),
      setFlags: request(IPC.mailSetFlags),
      markAnswered: request(IPC.mailMarkAnswered),
      move: request(IPC.mailMove),
      send: request(IPC.mailSend),
      noteSending: request(IPC.mailNoteSending),
      respondToInvite: request(IPC.mailRsvp),
      onSentCopyRefused: subscribe(IPC.mailSentCopyRefused)
    },
    ai: {
      getAccount: request(IPC.aiGetAccount),
      signIn: request(IPC.aiSignIn),
      signUp: request(IPC.aiSignUp),
      confirmSignUp: request(IPC.aiConfirmSignUp),
      requestPasswordReset: request(IPC.aiRequestPasswordReset),
      resetPassword: request(IPC.aiResetPassword),
      changePassword: request(IPC.aiChangePassword),
      googleOptions: request(IPC.aiGoogleOptions),
      signInWithGoogle: request(IPC.aiGoogleSignIn),
      linkGoogle: request(IPC.aiGoogleLink),
      cancelGoogle: request(IPC.aiGoogleCancel),
      setPasswordWithGoogle: request(IPC.aiSetPasswordWithGoogle),
      mailboxOptions: request(IPC.aiMailboxOptions),
      signInWithMailbox: request(IPC.aiMailboxSignIn),
      confirmMailboxCode: request(IPC.aiMailboxConfirm),
      cancelMailbox: request(IPC.aiMailboxCancel),
      signOut: request(IPC.aiSignOut),
      setOwnKey: request(IPC.aiSetOwnKey),
      removeOwnKey: request(IPC.aiRemoveOwnKey),
      getBilling: request(IPC.aiGetBilling),
      checkPromo: request(IPC.aiCheckPromo),
      subscribe: request(IPC.aiSubscribe),
      buyCredits: request(IPC.aiBuyCredits),
      manageSubscription: request(IPC.aiManageSubscription),
      onAccountChange: subscribe(IPC.aiAccountEvent),
      digest: request(IPC.aiDigest),
      discoverLabels: request(IPC.aiDiscoverLabels),
      translate: request(IPC.aiTranslate),
      editText: request(IPC.aiEditText),
      explain: request(IPC.aiExplain),
      draftReply: request(IPC.aiDraftReply),
      startDraft: request(IPC.aiStartDraft),
      cancelDraft: request(IPC.aiCancelDraft),
      onDraftEvent: subscribe(IPC.aiDraftEvent),
      startAssistant: request(IPC.aiStartAssistant),
      cancelAssistant: request(IPC.aiCancelAssistant),
      onAssistantEvent: subscribe(IPC.aiAssistantEvent)
    },
    calendars: {
      list: request(IPC.calendarsList),
      subscribe: request(IPC.calendarsSubscribe),
      update: request(IPC.calendarsUpdate),
      unsubscribe: request(IPC.calendarsUnsubscribe),
      fetch: request(IPC.calendarsFetch),
      sync: request(IPC.calendarsSync),
      syncStatus: request(IPC.calendarsSyncStatus),
      onSyncEvent: subscribe(IPC.calendarsSyncEvent)
    },
    sync: {
      pull: request(IPC.syncPull),
      push: request(IPC.syncPush)
    },
    agents: {
      getState: request(IPC.agentsGetState),
      setEnabled: request(IPC.agentsSetEnabled),
      resetToken: request(IPC.agentsResetToken),
      changePort: request(IPC.agentsChangePort),
      copyConnection: request(IPC.agentsCopyConnection),
      onStateChange: subscribe(IPC.agentsEvent),
      serve: request(IPC.agentsServe),
      onToolRequest: subscribe(IPC.agentsRequest),
      answer: request(IPC.agentsAnswer)
    },
    system: {
      openExternal: request(IPC.systemOpenExternal),
      freeSpace: request(IPC.systemFreeSpace),
      notify: request(IPC.systemNotify),
      onCommand: queuedCommands(transport),
      desktop: {
        hasGpuCompositing: request(IPC.systemHasGpuCompositing),
        os,
        setTheme: request(IPC.systemSetTheme),
        isFullScreen: request(IPC.systemIsFullScreen),
        onCommand: onTextCommand,
        onFullScreenChange
      },
      updates: {
        getState: request(IPC.systemUpdateGetState),
        setAutoDownload: request(IPC.systemUpdateSetAutoDownload),
        check: request(IPC.systemUpdateCheck),
        download: request(IPC.systemUpdateDownload),
        install: request(IPC.systemUpdateInstall),
        onStateChange: subscribe(IPC.systemUpdateEvent)
      }
    }
  } as const
}

/** Keeps the commands that arrive while nobody listens and hands them to the next who does. */
function queuedCommands(transport: Transport): Subscribe<AppCommand> {
  const listeners = new Set<{ readonly tell: (command: AppCommand) => void }>()
  let waiting: AppCommand[] = []

  // Subscribes as soon as the bridge is built, before the page can ask for anything, and stays
  // subscribed for as long as the bridge lives. The listeners below join and leave the set without
  // touching this subscription.
  transport.on(IPC.systemCommand, (command: Pushes['system:command']) => {
    if (typeof command === 'string') return
    // With 20 commands waiting, a further one makes 21, and `slice(-20)` drops the oldest.
    // Queueing starts again whenever the last listener has left.
    if (listeners.size === 0) waiting = [...waiting, command].slice(-MAX_WAITING_COMMANDS)
    // Goes over a copy, because a listener may subscribe or unsubscribe while it is told. One that
    // joins during the round doesn't get this command; one that is removed during it still does.
    for (const listener of [...listeners]) listener.tell(command)
  })

  return (tell) => {
    // An object of its own for each subscription: the same function may subscribe twice.
    const listener = { tell }
    listeners.add(listener)
    // The queue is emptied before the commands are handed on, so a subscription made from inside
    // `tell` doesn't get them a second time. They go in order of arrival, and only to this
    // subscriber; one that joins while others listen finds the queue empty.
    const missed = waiting
    waiting = []
    for (const command of missed) tell(command)
    return () => {
      listeners.delete(listener)
    }
  }
}
