/*
 * Seeds summaries without asking a model. The exported function sends writeSummaries into the
 * page, where one transaction covers mails, insights and labels. A cursor walks the mails from
 * newest to oldest, and the promise resolves once everything is committed.
 */
import type { Page } from 'playwright-core'
import type { StoredInsight } from '../src/renderer/store/insight-row.ts'
import type { MessageRow } from '../src/renderer/store/message-row.ts'
import type { SmartLabel } from '../src/shared/insight.ts'

/**
 * Writes summaries of the inbox's newest mails straight into the page's database; they show from its next start on.
 * With a label, each summary has put that on its mail.
 */
export function storeSummaries(page: Page, count: number, label?: SmartLabel): Promise<void> {
  return page.evaluate(writeSummaries, { count, label })
}

/** Runs in the page. */
async function writeSummaries({ count, label }: { count: number; label: SmartLabel | undefined }): Promise<void> {
  // Playwright passes this function on as source text, so it can use its argument and the page's
  // globals, but no value of this module.
  const database = await new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('pelliwick')
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
  const transaction = database.transaction(['messages', 'insights', 'labels'], 'readwrite')
  const messages = transaction.objectStore('messages')
  const labels = label ? [label.id] : []
  const summarize = (row: MessageRow) => {
    transaction.objectStore('insights').put({
      mailId: row.id,
      summary: [row.subject, 'An answer is expected by Friday.'],
      links: [],
      language: 'en',
      isSpam: false,
      category: row.category,
      labels,
      addedLabels: labels,
      generatedAt: row.date,
      source: 'claude'
    } satisfies StoredInsight)
    // The date stays the same, so this write doesn't move the row in the index that the cursor
    // walks.
    if (label) messages.put({ ...row, labels })
  }

  if (label) transaction.objectStore('labels').put(label)
  let left = count
  const newest = messages.index('date').openCursor(null, 'prev')
  newest.onsuccess = () => {
    const row: MessageRow | undefined = newest.result?.value
    if (row?.folder === 'INBOX') {
      summarize(row)
      left--
    }
    // Mails of other folders are passed over uncounted. At the end the cursor is null, so a
    // smaller inbox just gets fewer summaries.
    if (left > 0) newest.result?.continue()
  }
  await new Promise((resolve, reject) => {
    transaction.oncomplete = resolve
    transaction.onabort = () => reject(transaction.error)
  })
  database.close()
}
