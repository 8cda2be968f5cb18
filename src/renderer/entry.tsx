import './supply-scheduling.ts'
import { createRoot } from 'react-dom/client'
import { App } from './app/app.tsx'
import { loadPrefs, showPrefsFirst } from './store/preferences.ts'
import './kit/theme.css'
import { provideDemoBridge } from './state/bridge.ts'
import { initPlatform } from './state/platform.ts'
import { initTheme } from './state/theme.ts'

document.documentElement.dataset.desktop = globalThis.pelliwick?.system.desktop?.os ?? 'web-demo'

const root = document.getElementById('root')
if (!root) throw new Error('The root element is missing.')

// Before the first render, so that page code always finds a bridge.
if (!globalThis.pelliwick) provideDemoBridge((await import('./demo/demo-bridge.ts')).createDemoBridge)

initPlatform()
initTheme()
const loadingPrefs = loadPrefs(globalThis.pelliwick?.system.desktop?.os)
await showPrefsFirst(loadingPrefs)
createRoot(root).render(<App loadingPrefs={loadingPrefs} />)
