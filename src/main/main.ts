import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { app, nativeImage, powerMonitor, protocol, session } from 'electron'
import { APP_NAME, APP_WEBSITE } from '../shared/product.ts'
import { SendsUnderWay } from './mail/sending/sends-under-way.ts'
import { keepRequestsAnonymous } from './shell/anonymous-requests.ts'
import { fileAddress } from './shell/file-address.ts'
import { applyGpuFallback, countGpuCrash, type GpuCrashStore, gpuFallback } from './shell/gpu-crashes.ts'
import { appIconPath, appUserModelId, DEV_DESKTOP_NAME } from './shell/identity.ts'
import { MEDIA_SCHEME } from './shell/images/media-address.ts'
import { serveMailMedia } from './shell/images/serve-media.ts'
import { createWindowLifecycle } from './shell/lifecycle.ts'
import { createWindow } from './shell/main-window.ts'
import { installApplicationMenu } from './shell/menus.ts'
import { createReloadGuard } from './shell/reload-guard.ts'
import { watchResume } from './shell/resume-watcher.ts'
import { clearAttachmentPreviews } from './shell/system-attachments.ts'
import { createTrustedIpc, type PageAddress, type TrustedIpc } from './shell/trusted-ipc.ts'
import { userDataPath } from './shell/user-data.ts'
import { createAppWindows } from './shell/windows.ts'
import { JsonStore } from './storage/json-store.ts'

// What runs as the process starts. Some of it must happen before the platform is ready.

/** The page's database hangs on this address: a page loaded from elsewhere starts without any mail. */
const PAGE: PageAddress = {
  fileUrl: fileAddress(join(import.meta.dirname, '..', 'renderer', 'index.html')),
  devServer: app.isPackaged ? null : (process.env.PELLIWICK_DEV_SERVER_URL ?? null)
}
const HEADLESS_WINDOW = !app.isPackaged && process.env.PELLIWICK_HEADLESS === '1'
const ALLOWED_PERMISSIONS: readonly string[] = ['clipboard-sanitized-write']

protocol.registerSchemesAsPrivileged([{ scheme: MEDIA_SCHEME, privileges: { standard: true, secure: true } }])
if (process.platform === 'linux' && !app.isPackaged) app.setDesktopName(DEV_DESKTOP_NAME)

const primaryInstance = app.requestSingleInstanceLock()
if (!primaryInstance) app.quit()

const gpuCrashes: GpuCrashStore | null = primaryInstance ? new JsonStore(userDataPath('gpu-crashes.json'), {}) : null
if (gpuCrashes) applyGpuFallback(app, gpuFallback(gpuCrashes.get('gpu'), Date.now()))
app.on('child-process-gone', (_event, details) => countGpuCrash(details, gpuCrashes))

const reloads = createReloadGuard()
const sends = new SendsUnderWay()
let stopServices: (() => Promise<void>) | undefined
const cleanup = async () => stopServices?.()
const lifecycle = createWindowLifecycle({ platform: process.platform, app, sends, cleanup })
const openWindow = () => createWindow({ page: PAGE, headless: HEADLESS_WINDOW, lifecycle, reloads })
const windows = createAppWindows(openWindow, HEADLESS_WINDOW, lifecycle.stay)

app.on('second-instance', () => {
  if (process.platform === 'darwin') app.focus({ steal: true })
  windows.showMainWindow()
})
app.on('web-contents-created', (_event, contents) => {
  contents.on('will-attach-webview', (event) => event.preventDefault())
  contents.on('render-process-gone', () => sends.forgetDrafts())
  contents.on('dom-ready', () => sends.forgetDrafts())
})
app.on('window-all-closed', () => {
  if (process.platform !== 'darwin') app.quit()
})

void app.whenReady().then(() => {
  if (primaryInstance) start()
})

function start(): void {
  if (process.platform === 'win32') app.setAppUserModelId(appUserModelId(app.isPackaged, process.execPath))
  const iconPath = appIconPath(app)
  const icon = nativeImage.createFromPath(iconPath)
  if (!icon.isEmpty()) app.dock?.setIcon(icon)
  app.setAboutPanelOptions({
    applicationName: APP_NAME,
    applicationVersion: app.getVersion(),
    iconPath,
    website: APP_WEBSITE
  })

  installApplicationMenu(windows.deliverCommand)

  const profile = session.defaultSession
  profile.setPermissionRequestHandler((_contents, permission, decide) =>
    decide(ALLOWED_PERMISSIONS.includes(permission))
  )
  profile.setPermissionCheckHandler((_contents, permission) => ALLOWED_PERMISSIONS.includes(permission))
  keepRequestsAnonymous(app, profile)
  profile.protocol.handle(MEDIA_SCHEME, serveMailMedia)

  void clearAttachmentPreviews()
  const registered = Promise.withResolvers<void>()
  const ipc = createTrustedIpc(PAGE, registered.promise)
  openWindow()
  powerMonitor.on('shutdown', () => lifecycle.systemShutdown())
  app.on('activate', (_event, hasVisibleWindows) => {
    if (!hasVisibleWindows) windows.showMainWindow()
  })

  // Should they fail, the page hears that nothing answers, and says so.
  void startServices(ipc)
    .catch((error: unknown) => console.error('[app] could not start the services:', error))
    .finally(registered.resolve)
}

/** The services and their libraries are most of the program. They load while the window's own process starts. */
async function startServices(ipc: TrustedIpc): Promise<void> {
  await nextTurn()
  if (lifecycle.isQuitting()) return
  const { registerServices, shutdownCleanup } = await import('./services.ts')
  stopServices = shutdownCleanup
  const { mail, calendars, agents, updates } = registerServices({
    ipc,
    windows,
    sends,
    prepareForInstall: lifecycle.prepareForInstall
  })
  updates.start()
  void agents.start()
  calendars.sync.start()
  app.on('browser-window-focus', () => calendars.sync.windowFocused())

  watchResume(powerMonitor, {
    dropConnections: () => mail.imap.dropConnections(),
    refresh() {
      windows.sendInBackground({ type: 'resumed' })
      updates.checkOnResume()
      void calendars.sync.run()
    }
  })
}
