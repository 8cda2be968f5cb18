import { create } from 'zustand'
import type { Theme } from '../../bridge/system.ts'
import { getBridge } from './bridge.ts'

const KEY = 'pelliwick-theme'

interface ThemeState {
  readonly theme: Theme
  toggle(): void
}

/** Light until the user switches; kept apart from the preferences, so that the first paint has it. */
export const useTheme = create<ThemeState>()((set, get) => ({
  theme: storedTheme(),
  toggle() {
    const theme = get().theme === 'dark' ? 'light' : 'dark'
    applyTheme(theme)
    set({ theme })
    try {
      localStorage.setItem(KEY, theme)
    } catch {
      // The window keeps it until it closes.
    }
  }
}))

export function initTheme(): void {
  applyTheme(useTheme.getState().theme)
}

/** Changes every colour in one step, on the page and around it. */
export function applyTheme(theme: Theme): void {
  const root = document.documentElement
  root.classList.add('theme-switching')
  root.dataset.theme = theme
  const done = () => root.classList.remove('theme-switching')
  // The second frame is the first that was drawn in the new colours.
  if (typeof requestAnimationFrame === 'function') requestAnimationFrame(() => requestAnimationFrame(done))
  else done()

  void getBridge()
    .system.desktop?.setTheme(theme)
    .catch((error: unknown) => console.error('[theme] Could not update window controls.', error))
}

function storedTheme(): Theme {
  try {
    return localStorage.getItem(KEY) === 'dark' ? 'dark' : 'light'
  } catch {
    return 'light'
  }
}
