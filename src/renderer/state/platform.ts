export type Os = 'mac' | 'windows' | 'linux'

interface Environment {
  /** What the browser engine calls the system. */
  readonly platform: string
  readonly query: string
  readonly demo: boolean
  readonly root: HTMLElement
}

let os: Os = 'mac'

/** The system that the interface is drawn for. */
export function currentOs(): Os {
  return os
}

/** Marks the document for the style sheet, before anything is drawn. */
export function initPlatform(environment: Environment = realEnvironment()): Os {
  os = (environment.demo && osOverride(environment.query)) || osOfPlatform(environment.platform)
  environment.root.dataset.os = os
  if (environment.demo) environment.root.dataset.demo = ''
  return os
}

/** In the demo, "?os=windows" shows the window as on Windows. */
export function osOverride(query: string): Os | undefined {
  const value = new URLSearchParams(query).get('os')
  return value === 'mac' || value === 'windows' || value === 'linux' ? value : undefined
}

function osOfPlatform(platform: string): Os {
  const name = platform.trim().toLowerCase()
  if (name.startsWith('win')) return 'windows'
  return name === '' || name.startsWith('mac') || name.startsWith('ip') ? 'mac' : 'linux'
}

function realEnvironment(): Environment {
  const hints = (navigator as { readonly userAgentData?: { readonly platform?: string } }).userAgentData
  return {
    platform: hints?.platform || navigator.platform || '',
    query: window.location.search,
    demo: globalThis.pelliwick === undefined,
    root: document.documentElement
  }
}
