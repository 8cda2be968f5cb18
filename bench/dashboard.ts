/*
 * Measures opening the dashboard, changing its range, and new mail arriving while it is open. The
 * first comparison leaves the dashboard open, and the other two rely on that.
 */
import type { Page } from 'playwright-core'
import { NEW_MAIL, refresh } from './changes.ts'
import { compare } from './compare.ts'
import { clickUntil, longestTask, ROW } from './measure.ts'

const FIGURES = '[aria-label="Key metrics"]'

/** Opening the dashboard, its ranges, and mail that comes while it is open. It begins and ends at the inbox. */
export async function benchDashboard(page: Page, deliverNext: () => void): Promise<void> {
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const leave = () => clickUntil(button('Open Inbox'), ROW)

  await compare({
    what: 'The dashboard’s first figures',
    unit: 'ms',
    bar: 1000,
    async program(round) {
      // The first round comes from the inbox; later ones have to go back there first, which is not
      // part of the time returned.
      if (round > 0) await leave()
      return clickUntil(button('Dashboard'), FIGURES)
    }
  })
  await compare({
    what: 'The dashboard changes to its longest range',
    unit: 'ms',
    bar: 50,
    async program() {
      // Going back to the short range first makes each round a real change, and this click is not
      // measured.
      await button('7 days').click()
      return longestTask(page, () => clickUntil(button('All time'), '[aria-label*="last 14 days"]'))
    }
  })
  await compare({
    what: 'New mail while the dashboard is open',
    unit: 'ms',
    bar: 50,
    rounds: 3,
    program() {
      for (let mail = 0; mail < NEW_MAIL; mail++) deliverNext()
      return longestTask(page, () => refresh(page))
    }
  })
  await leave()
}
