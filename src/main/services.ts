import { app, autoUpdater, clipboard, shell } from 'electron'
import { IPC } from '../bridge/channels.ts'
import { registerSyncIpc } from './account-sync/sync-requests.ts'
import { createAgentAccess } from './agents/agent-requests.ts'
import type { AgentService } from './agents/agent-service.ts'
import { registerAiAccountIpc } from './ai/account/account-requests.ts'
import { registerAiIpc } from './ai/ai-requests.ts'
import { AiService } from './ai/ai-service.ts'
import { removeLegacyAiKeys } from './ai/legacy-keys.ts'
import { resolveServiceUrl } from './ai/service-url.ts'
import { registerCalendarIpc } from './calendars/calendar-requests.ts'
import { CalendarService } from './calendars/calendar-service.ts'
import { registerMailIpc } from './mail/mail-requests.ts'
import { createMailServices, type MailServices, shutdownMailServices } from './mail/mail-services.ts'
import type { SendsUnderWay } from './mail/sending/sends-under-way.ts'
import { requestFeed } from './shell/request-feed.ts'
import { attachmentActions, clearAttachmentPreviews } from './shell/system-attachments.ts'
import { systemCipher } from './shell/system-cipher.ts'
import { registerSystemIpc } from './shell/system-requests.ts'
import type { TrustedIpc } from './shell/trusted-ipc.ts'
import { userDataPath } from './shell/user-data.ts'
import { type AppWindows, sendToAllWindows } from './shell/windows.ts'
import { JsonStore } from './storage/json-store.ts'
import { SecretStore } from './storage/secret-store.ts'
import { detectUpdateSupport, resolveUpdateUrl } from './updates/update-feed.ts'
import { registerUpdateIpc } from './updates/update-requests.ts'
import { UpdateService } from './updates/update-service.ts'
import { createUpdaterDriver } from './updates/updater-driver.ts'

/** What the services need of the program around them. */
interface Surroundings {
  readonly ipc: TrustedIpc
  readonly windows: AppWindows
  readonly sends: SendsUnderWay
  readonly prepareForInstall: () => Promise<void>
}

/** Those that have to be started and stopped. */
export interface Services {
  readonly mail: MailServices
  readonly ai: AiService
  readonly calendars: CalendarService
  readonly agents: AgentService
  readonly updates: UpdateService
}

let services: Services | null = null

/** Builds each service once, in the order in which they need each other, and registers its requests. */
export function registerServices({ ipc, windows, sends, prepareForInstall }: Surroundings): Services {
  const secrets = new SecretStore(userDataPath('secrets.json'), systemCipher)
  try {
    removeLegacyAiKeys(secrets)
  } catch (error) {
    console.error('[secrets] could not remove keys of earlier versions:', error)
  }

  const mail = createMailServices({
    store: new JsonStore(userDataPath('accounts.json'), { accounts: [] }),
    secrets,
    sends,
    sentCopies: {
      folder: userDataPath('sent-copies'),
      onRefused: (reason) => sendToAllWindows(IPC.mailSentCopyRefused, reason)
    },
    openExternal: (url) => shell.openExternal(url),
    attachments: attachmentActions
  })
  registerMailIpc(ipc, mail)

  const ai = new AiService({
    secrets,
    serviceUrl: resolveServiceUrl(process.env, { packaged: app.isPackaged }),
    language: () => app.getLocale(),
    announce: (account) => sendToAllWindows(IPC.aiAccountEvent, account)
  })
  registerAiIpc(ipc, ai)
  registerAiAccountIpc(ipc, ai, mail, (url) => shell.openExternal(url))

  const calendars = new CalendarService({
    store: new JsonStore(userDataPath('calendars.json'), { calendars: [] }),
    secrets,
    fetch: requestFeed,
    sync: { access: ai, onEvent: (event) => sendToAllWindows(IPC.calendarsSyncEvent, event) }
  })
  registerCalendarIpc(ipc, calendars)
  registerSyncIpc(ipc, ai)

  const agents = createAgentAccess(ipc, {
    store: new JsonStore(userDataPath('agents.json'), { enabled: false }),
    secrets,
    version: app.getVersion(),
    writeClipboard: (text) => clipboard.writeText(text),
    onStateChange: (state) => sendToAllWindows(IPC.agentsEvent, state)
  })

  const updates = createUpdateService(prepareForInstall)
  registerUpdateIpc(ipc, updates)

  registerSystemIpc(ipc, windows)

  services = { mail, ai, calendars, agents, updates }
  return services
}

/** Ends what runs; how long a quit waits for it is the lifecycle's business. */
export async function shutdownCleanup(): Promise<void> {
  services?.updates.stop()
  services?.calendars.sync.dispose()
  services?.ai.cancelAllRuns()
  await Promise.allSettled([
    clearAttachmentPreviews(),
    services?.agents.stop(),
    services && shutdownMailServices(services.mail)
  ])
}

function createUpdateService(prepareForInstall: () => Promise<void>): UpdateService {
  const { platform, env } = process
  const feed = resolveUpdateUrl(env, app.isPackaged, '')
  const unavailable = detectUpdateSupport(app.isPackaged, platform, env, feed)
  return new UpdateService({
    currentVersion: app.getVersion(),
    settings: new JsonStore(userDataPath('updates.json'), { autoDownload: true }),
    unavailable,
    driver: unavailable === null && feed.url !== null ? createUpdaterDriver(feed.url, platform, autoUpdater) : null,
    prepareForInstall,
    restart() {
      // The program inside an AppImage is gone once that has ended.
      app.relaunch(env.APPIMAGE ? { execPath: env.APPIMAGE } : {})
      app.quit()
    },
    onStateChange: (state) => sendToAllWindows(IPC.systemUpdateEvent, state)
  })
}
