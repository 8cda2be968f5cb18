import type { MenuItemConstructorOptions } from 'electron'
import type { AppCommand, DesktopCommand } from '../../bridge/system.ts'
import { APP_WEBSITE_LABEL } from '../../shared/product.ts'

type MenuCommand = Exclude<AppCommand, { readonly type: 'open-mail' | 'resumed' }>
type Item = MenuItemConstructorOptions

/** The ids of the items that send a command of their own; one with a desktop command is named after it. */
const MENU_ITEM_IDS = {
  'new-message': 'new-message',
  'open-settings': 'settings',
  'focus-search': 'search-mail',
  'toggle-sidebar': 'toggle-sidebar',
  'toggle-assistant': 'toggle-assistant',
  'show-shortcuts': 'keyboard-shortcuts'
} as const satisfies Readonly<Record<Exclude<MenuCommand['type'], 'desktop-command'>, string>>

const WEBSITE_ITEM_ID = 'website'

interface AppMenuOptions {
  readonly platform: NodeJS.Platform
  readonly packaged: boolean
  readonly appName: string
  readonly send: (command: AppCommand) => void
  readonly openWebsite: () => void
}

const SEPARATOR: Item = { type: 'separator' }

/** The menu bar of each system. Its items only send commands; the page carries them out as it does its own keys. */
export function appMenuTemplate(options: AppMenuOptions): Item[] {
  const { platform, packaged, appName, send, openWebsite } = options
  const mac = platform === 'darwin'

  const item = (label: string, command: MenuCommand, key?: string): Item => ({
    id: command.type === 'desktop-command' ? command.command : MENU_ITEM_IDS[command.type],
    label,
    ...(key && { accelerator: `CommandOrControl+${key}` }),
    click: () => send(command)
  })
  const desktopItem = (label: string, command: DesktopCommand, key?: string) =>
    item(label, { type: 'desktop-command', command }, key)
  // Elsewhere the page answers these two keys itself, so the menu only shows them.
  const toggle = (label: string, command: MenuCommand, key: string): Item => ({
    ...item(label, command, key),
    ...(!mac && { registerAccelerator: false })
  })
  /** A letter after "&" opens the menu from the keyboard, which macOS doesn't have. */
  const title = (name: string) => (mac ? name : `&${name}`)

  const newMessage = item('New Message', { type: 'new-message' }, 'N')
  const addAccount = desktopItem('Add Account…', 'add-account')
  const getNewMail = desktopItem('Get New Mail', 'refresh', 'Shift+N')
  const search = item('Search Mail', { type: 'focus-search' }, 'F')
  const shortcuts = item('Keyboard Shortcuts', { type: 'show-shortcuts' })
  const website: Item = { id: WEBSITE_ITEM_ID, label: `Visit ${APP_WEBSITE_LABEL}`, click: openWebsite }

  const view: Item = {
    label: title('View'),
    submenu: [
      toggle('Show or Hide Sidebar', { type: 'toggle-sidebar' }, '/'),
      toggle('Show or Hide Pelliwick AI', { type: 'toggle-assistant' }, 'J'),
      SEPARATOR,
      ...(packaged ? [] : DEVELOPER_ITEMS),
      { role: 'resetZoom' },
      { role: 'zoomIn' },
      { role: 'zoomOut' },
      ...(mac ? [] : ZOOM_KEYS),
      SEPARATOR,
      { role: 'togglefullscreen' }
    ]
  }
  const message: Item = {
    label: title('Message'),
    submenu: [
      desktopItem('Reply', 'reply', 'R'),
      desktopItem('Reply All', 'reply-all', 'Shift+R'),
      desktopItem('Forward', 'forward', 'Shift+F'),
      SEPARATOR,
      desktopItem('Archive', 'archive', 'Shift+A'),
      desktopItem('Move to Trash', 'trash', 'Backspace'),
      desktopItem('Mark as Unread', 'mark-unread', 'Shift+U')
    ]
  }

  if (mac) {
    return [
      {
        label: appName,
        submenu: [
          { role: 'about' },
          SEPARATOR,
          item('Settings…', { type: 'open-settings' }, ','),
          SEPARATOR,
          { role: 'services' },
          SEPARATOR,
          { role: 'hide' },
          { role: 'hideOthers' },
          { role: 'unhide' },
          SEPARATOR,
          { role: 'quit' }
        ]
      },
      {
        label: 'File',
        submenu: [newMessage, addAccount, SEPARATOR, getNewMail, SEPARATOR, { role: 'close' }]
      },
      {
        label: 'Edit',
        submenu: [
          { role: 'undo' },
          { role: 'redo' },
          SEPARATOR,
          { role: 'cut' },
          { role: 'copy' },
          { role: 'paste' },
          { role: 'pasteAndMatchStyle' },
          { role: 'delete' },
          { role: 'selectAll' },
          SEPARATOR,
          search
        ]
      },
      view,
      message,
      { role: 'windowMenu' },
      { role: 'help', submenu: [shortcuts, SEPARATOR, website] }
    ]
  }

  return [
    {
      label: '&File',
      submenu: [
        newMessage,
        addAccount,
        SEPARATOR,
        getNewMail,
        SEPARATOR,
        item('Settings', { type: 'open-settings' }, ','),
        SEPARATOR,
        { role: 'close' },
        { role: 'quit', label: platform === 'win32' ? 'E&xit' : '&Quit' }
      ]
    },
    {
      label: '&Edit',
      submenu: [
        { role: 'undo' },
        { role: 'redo' },
        SEPARATOR,
        { role: 'cut' },
        { role: 'copy' },
        { role: 'paste' },
        { role: 'delete' },
        SEPARATOR,
        { role: 'selectAll' },
        SEPARATOR,
        search
      ]
    },
    view,
    message,
    { label: '&Help', submenu: [shortcuts, website, SEPARATOR, { role: 'about', label: `About ${appName}` }] }
  ]
}

/** Electron's own key for Zoom In wants Shift. "=" is the key that bears "+", also on keyboards where that needs none. */
const ZOOM_KEYS: readonly Item[] = [
  { role: 'zoomIn', accelerator: 'CommandOrControl+=', visible: false },
  { role: 'zoomIn', accelerator: 'CommandOrControl+numadd', visible: false },
  { role: 'zoomOut', accelerator: 'CommandOrControl+numsub', visible: false },
  { role: 'resetZoom', accelerator: 'CommandOrControl+num0', visible: false }
]

/** Without their usual keys: those are Reply and Reply All. */
const DEVELOPER_ITEMS: readonly Item[] = [
  { role: 'reload', accelerator: '' },
  { role: 'forceReload', accelerator: '' },
  { role: 'toggleDevTools' },
  SEPARATOR
]
