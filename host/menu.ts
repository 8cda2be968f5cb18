import type { MenuItemConstructorOptions } from 'electron'

export interface HostMenuItem extends Omit<MenuItemConstructorOptions, 'submenu' | 'click'> {
  readonly submenu?: Menu
  click(): void
}

/** The keys of the other roles, for editing and zooming, do the same in Chromium by themselves. */
const ROLE_KEYS: Readonly<Record<string, string>> = { close: 'CommandOrControl+W', quit: 'CommandOrControl+Q' }

/**
 * Menus as the application builds them. None is ever seen here: their keys work, and a
 * right-click opens Chromium's own menu.
 */
export class Menu {
  private static applicationMenu: Menu | null = null

  static buildFromTemplate(template: readonly MenuItemConstructorOptions[]): Menu {
    return new Menu(
      template.map(({ submenu, click, ...rest }) => ({
        ...rest,
        ...(Array.isArray(submenu) && { submenu: Menu.buildFromTemplate(submenu) }),
        click: () => (click as (() => void) | undefined)?.()
      }))
    )
  }

  static setApplicationMenu(menu: Menu | null): void {
    Menu.applicationMenu = menu
  }

  static getApplicationMenu(): Menu | null {
    return Menu.applicationMenu
  }

  readonly items: readonly HostMenuItem[]

  constructor(items: readonly HostMenuItem[]) {
    this.items = items
  }

  getMenuItemById(id: string): HostMenuItem | null {
    return this.allItems().find((item) => item.id === id) ?? null
  }

  /** The items that a key runs, by their accelerator. */
  itemsByKey(): ReadonlyMap<string, HostMenuItem> {
    return new Map(
      this.allItems().flatMap((item) => {
        const roleKey = ROLE_KEYS[item.role ?? '']
        if (item.role && !roleKey) return []
        const key = item.accelerator ?? roleKey
        return key && item.registerAccelerator !== false ? [[key, item] as const] : []
      })
    )
  }

  private allItems(): HostMenuItem[] {
    return this.items.flatMap((item) => [item, ...(item.submenu?.allItems() ?? [])])
  }

  popup(): void {}
}
