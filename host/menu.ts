import type { MenuItemConstructorOptions } from 'electron'

export interface HostMenuItem extends Omit<MenuItemConstructorOptions, 'submenu' | 'click'> {
  readonly submenu?: Menu
  click(): void
}

/**
 * Menus as the application builds them. None is ever seen here: the page answers the same keys, and a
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
    for (const item of this.items) {
      const found = item.id === id ? item : item.submenu?.getMenuItemById(id)
      if (found) return found
    }
    return null
  }

  popup(): void {}
}
