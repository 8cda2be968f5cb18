import { compareFolder } from './compare-folder.ts'
import { compareList } from './compare-list.ts'
import type { Ledger } from './ledger.ts'
import type { OtherClient } from './other-client.ts'
import type { StoredMail } from './page-store.ts'
import type { TriedProgram } from './tried-program.ts'

/** Flags of so many messages are read again with each refresh. */
const FLAGS_PER_REFRESH = 200

/** Loads and refreshes everything until nothing changes, and answers what is wrong then. */
export async function judge(
  program: TriedProgram,
  others: OtherClient,
  ledger: Ledger,
  opened: ReadonlySet<string>
): Promise<readonly string[]> {
  const { user } = program
  if (!user) throw new Error('The program is down.')
  await user.closeMail()
  const before = await program.rest()
  const faults = await compareList(user, before.rows)

  const existing = await others.folders()
  const folders = [...opened].filter((folder) => existing.includes(folder))
  await user.refresh()
  await program.rest()
  let store = before
  for (let unchanged = 0; unchanged <= Math.ceil(store.rows.length / FLAGS_PER_REFRESH); ) {
    for (const folder of folders) {
      await user.openFolder(folder)
      await user.refresh()
      await user.loadOlderMail()
    }
    const next = await program.rest()
    unchanged = JSON.stringify(next) === JSON.stringify(store) ? unchanged + 1 : 0
    store = next
  }

  const listed = await user.folders()
  const unlisted = existing.filter((folder) => folder !== 'INBOX' && !listed.includes(folder))
  const gone = new Set(
    [...listed, ...store.rows.map(({ folder }) => folder)].filter((path) => !existing.includes(path))
  )
  faults.push(...unlisted.map((folder) => `the sidebar lacks ${folder}`))
  faults.push(...[...gone].map((folder) => `${folder} is gone, but not from the page`))

  ledger.enter(program.asked)
  for (const folder of folders) {
    faults.push(...compareFolder(folder, await others.read(folder), store))
    await user.openFolder(folder)
    faults.push(...(await compareList(user, store.rows)))
  }
  return [
    ...faults,
    ...ledger.faults(await others.findAll()),
    ...lostMarks(before, store),
    ...program.pageErrors.map((message) => `an error in the page: ${message}`)
  ]
}

/** What only this computer knows of a mail has to stay for as long as the mail does. */
function lostMarks(before: StoredMail, after: StoredMail): string[] {
  const known = new Map(before.rows.map((row) => [row.id, row]))
  return after.rows.flatMap(({ id, snoozeUntil, pinnedAt }) => {
    const row = known.get(id)
    const kept = !row || (row.snoozeUntil === snoozeUntil && row.pinnedAt === pinnedAt)
    return kept ? [] : [`${id} has lost its pin or snooze`]
  })
}
