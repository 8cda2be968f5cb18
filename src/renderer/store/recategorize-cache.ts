import type { MailCategory } from '../../shared/categorize.ts'
import { categorizeMail } from './categorize-mail.ts'
import type { PelliwickDB } from './database.ts'
import type { StoredInsight } from './insight-row.ts'
import type { MessageRow } from './message-row.ts'
import { allRowPages } from './row-pages.ts'
import { slicesOf } from './slices.ts'

/** To be raised whenever the rules file mail differently. */
const CATEGORY_RULES_VERSION = 4
const VERSION_KEY = 'categoryRules'
const PAGE_SIZE = 2000

/** Files cached mail anew once the rules have changed; answers how many mails moved. */
export async function recategorizeCache(database: PelliwickDB, pageSize = PAGE_SIZE): Promise<number> {
  const applied = (await database.prefs.get(VERSION_KEY))?.value
  if (typeof applied === 'number' && applied >= CATEGORY_RULES_VERSION) return 0
  const moved = await refile(database, await findMisfiled(database, pageSize))
  await database.prefs.put({ key: VERSION_KEY, value: CATEGORY_RULES_VERSION })
  return moved
}

async function findMisfiled(database: PelliwickDB, pageSize: number): Promise<readonly string[]> {
  const misfiled: string[] = []
  for await (const rows of allRowPages(database, pageSize)) {
    const insights = await database.insights.bulkGet(rows.map(({ id }) => id))
    for (const [index, row] of rows.entries()) {
      if (categoryOf(row, insights[index]) !== row.category) misfiled.push(row.id)
    }
  }
  return misfiled
}

/** The rows may have changed since they were found, so they are judged once more. */
function refile(database: PelliwickDB, ids: readonly string[]): Promise<number> {
  return database.transaction('rw', database.messages, database.insights, async () => {
    let moved = 0
    for (const slice of slicesOf(ids)) {
      const rows = await database.messages.bulkGet(slice)
      const insights = await database.insights.bulkGet(slice)
      const changed = rows.flatMap((row, index) => {
        const category = row && categoryOf(row, insights[index])
        return row && category && category !== row.category ? [{ ...row, category }] : []
      })
      await database.messages.bulkPut(changed)
      moved += changed.length
    }
    return moved
  })
}

function categoryOf(row: MessageRow, insight: StoredInsight | undefined): MailCategory {
  return categorizeMail(row, insight?.source === 'claude' ? insight.category : undefined)
}
