import { openMailto } from '../composer/open-mailto.ts'
import { getBridge } from '../state/bridge.ts'
import { toastError } from '../state/toast-error.ts'
import { parseMailto } from './parse-mailto.ts'

const SAFE_LINK = /^(?:https?|mailto):/i

/** Opens a link of a mail outside the mail: the web in the browser, an address in the composer. */
export function openLink(address: string): void {
  if (!SAFE_LINK.test(address)) return
  if (/^mailto:/i.test(address)) void openMailto(parseMailto(address))
  else void getBridge().system.openExternal(address).catch(toastError)
}
