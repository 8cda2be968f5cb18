import { APP_WEBSITE } from '../../shared/product.ts'
import { getBridge } from './bridge.ts'

/** Opens a page of the maker's website in the user's browser. */
export function openWebsite(path = ''): void {
  openInBrowser(`${APP_WEBSITE}${path}`)
}

/** Hands an address to the system. What it refuses is no news to the user. */
export function openInBrowser(url: string): void {
  getBridge()
    .system.openExternal(url)
    .catch((error: unknown) => console.error('[pelliwick] Could not open a link.', error))
}
