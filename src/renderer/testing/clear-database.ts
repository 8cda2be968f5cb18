import { db } from '../store/database.ts'

/** Test files share a browser profile, and with it the database. */
export async function clearDatabase(): Promise<void> {
  await Promise.all(db.tables.map((table) => table.clear()))
}
