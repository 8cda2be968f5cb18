/** What a menu names inside a "desktop-command". */
export type DesktopCommand =
  'add-account' | 'refresh' | 'reply' | 'reply-all' | 'forward' | 'archive' | 'trash' | 'mark-unread'

/** What menus, notices and a resumed computer ask the page to do. */
export type AppCommand =
  | { readonly type: 'desktop-command'; readonly command: DesktopCommand }
  | {
      readonly type:
        | 'new-message'
        | 'open-settings'
        | 'show-shortcuts'
        | 'toggle-sidebar'
        | 'toggle-assistant'
        | 'focus-search'
    }
  | { readonly type: 'resumed' }
  | { readonly type: 'open-mail'; readonly mailId: string }

export interface MailNotification {
  readonly title: string
  readonly body: string
  /** The mail that a click opens. */
  readonly mailId?: string
}

export type Theme = 'light' | 'dark'

export type UpdateStatus =
  | {
      readonly phase: 'unavailable'
      readonly reason: 'development' | 'portable' | 'package-format' | 'unconfigured'
    }
  | { readonly phase: 'idle'; readonly lastCheckedAt: number | null }
  | { readonly phase: 'checking' }
  | { readonly phase: 'available' | 'downloaded'; readonly version: string; readonly releaseDate?: string }
  | { readonly phase: 'not-available'; readonly checkedAt: number }
  | {
      readonly phase: 'downloading'
      readonly version: string
      readonly percent: number
      readonly transferred: number
      readonly total: number
    }
  | { readonly phase: 'error'; readonly message: string; readonly version?: string }

export interface UpdateState {
  readonly currentVersion: string
  readonly autoDownload: boolean
  readonly status: UpdateStatus
}

export interface SystemRequests {
  'system:open-external': (url: string) => void
  'system:notify': (notification: MailNotification) => void
  'system:set-theme': (theme: Theme) => void
  'system:is-full-screen': () => boolean
  /** The bytes that are left on the disk where the program keeps its data. */
  'system:free-space': () => number
  'system:has-gpu-compositing': () => boolean
  'system:update-get-state': () => UpdateState
  'system:update-set-auto-download': (enabled: boolean) => UpdateState
  'system:update-check': () => UpdateState
  'system:update-download': () => UpdateState
  'system:update-install': () => void
}

export interface SystemPushes {
  /** The main process sends only records; page code may also listen for bare command names. */
  'system:command': AppCommand | DesktopCommand
  'system:full-screen-event': boolean
  'system:update-event': UpdateState
}
