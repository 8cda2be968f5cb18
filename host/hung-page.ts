import { setTimeout as sleep } from 'node:timers/promises'
import type { BrowserContext, Page } from 'playwright-core'

/** So long Chromium waits for a page to take a key or a click. */
const HUNG_AFTER_MS = 15_000
const ASK_EVERY_MS = 1000

/**
 * Tells when a page has stopped answering. Electron learns that only from a key or click that goes unanswered;
 * the host sees none of these, and asks by itself.
 */
export async function watchForHang(page: Page, onHang: () => void): Promise<void> {
  while (!page.isClosed()) {
    const timer = setTimeout(onHang, HUNG_AFTER_MS).unref()
    // A page that is being left or has died fails, which is an answer, too.
    await page.evaluate('0').catch(() => {})
    clearTimeout(timer)
    await sleep(ASK_EVERY_MS, undefined, { ref: false })
  }
}

/** From outside: a page that hangs in its layout follows no order to crash. */
export async function killRenderers(context: BrowserContext): Promise<void> {
  const session = await context.browser()?.newBrowserCDPSession()
  if (!session) throw new Error('The browser is gone.')
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  for (const { type, id } of processInfo) if (type === 'renderer') process.kill(id, 'SIGKILL')
  await session.detach()
}
