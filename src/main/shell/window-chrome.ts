import type { BrowserWindowConstructorOptions } from 'electron'
import type { Theme } from '../../bridge/system.ts'
import { TOP_BAR_HEIGHT, TRAFFIC_LIGHTS } from '../../shared/window-chrome.ts'

export interface ThemeColors {
  readonly color: string
  readonly symbolColor: string
}

/** The window's own colours, which show before the page has drawn and around the window controls. */
export function themeColors(theme: Theme): ThemeColors {
  return theme === 'dark' ? { color: '#16171a', symbolColor: '#d4d5d9' } : { color: '#ffffff', symbolColor: '#3c3c43' }
}

/** What the window looks like around the page on each system. */
export function windowChrome(platform: NodeJS.Platform, iconPath: string): BrowserWindowConstructorOptions {
  if (platform === 'darwin') {
    return { titleBarStyle: 'hidden', trafficLightPosition: { x: TRAFFIC_LIGHTS.x, y: TRAFFIC_LIGHTS.y } }
  }
  return {
    titleBarStyle: 'hidden',
    titleBarOverlay: { ...themeColors('light'), height: TOP_BAR_HEIGHT },
    autoHideMenuBar: true,
    ...(platform === 'linux' && iconPath ? { icon: iconPath } : {})
  }
}
