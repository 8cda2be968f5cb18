/*
 * Gives a page of bare libraries the jobs that the benches compare with: Dexie reads and writes, a
 * text search, a virtual list, a sanitized mail in a frame and an editor. `fill` comes first, as
 * it puts the same rows into the database and into memory, where the search, the writes and the
 * list find them. Benches reach all of it through one global object.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { Editor } from '@tiptap/core'
import { StarterKit } from '@tiptap/starter-kit'
import { Dexie, type Table } from 'dexie'
import createSanitizer from 'dompurify'
import { useRef } from 'react'
import { createRoot } from 'react-dom/client'
import type { MessageRow } from '../../src/renderer/store/message-row.ts'
import { makeMessage } from '../../src/renderer/testing/make-message.ts'

// What the libraries under the page reach alone on the same work: the least that any program built on them needs.

const database = new Dexie('libraries') as Dexie & { messages: Table<MessageRow, string> }
// The compound index lets the newest rows of a folder be read from its end, without sorting.
database.version(1).stores({ messages: 'id, [folder+date]' })

/**
 * Changing this doesn't draw the list again, so it has to be filled before `showList`.
 */
let rows: readonly MessageRow[] = []

export const bare = {
  async fill(count: number): Promise<void> {
    rows = Array.from({ length: count }, (_, uid) => makeMessage({ uid, snippet: 'lorem ipsum dolor '.repeat(8) }))
    // Written in batches of 1000: a count of 2500 gives 1000, 1000 and 500, as `slice` stops at
    // the end.
    for (let start = 0; start < count; start += 1000) await database.messages.bulkPut(rows.slice(start, start + 1000))
  },
  /** Milliseconds to read the newest rows by index. */
  newest: () =>
    timeOf(() =>
      database.messages
        .where('[folder+date]')
        .between(['INBOX', Dexie.minKey], ['INBOX', Dexie.maxKey])
        .reverse()
        .limit(100)
        .toArray()
    ),
  /** Milliseconds to write so many rows. */
  put: (count: number) => timeOf(() => database.messages.bulkPut(rows.slice(0, count))),
  /** What a search has to go through at least. */
  search: (text: string) =>
    rows.filter(({ subject, snippet }) => subject.includes(text) || snippet.includes(text)).length,
  showList: () => createRoot(document.querySelector('#list') as HTMLElement).render(<List />),
  /** Milliseconds to make a mail safe and lay it out. */
  showMail: (html: string) =>
    timeOf(async () => {
      // Only one mail stands in the page at a time, so an earlier one adds nothing to the next
      // layout.
      document.querySelector('iframe')?.remove()
      const frame = document.createElement('iframe')
      // `FORCE_BODY` keeps elements such as a leading style in the body, where they would
      // otherwise go to the head.
      frame.srcdoc = createSanitizer(window).sanitize(html, { FORCE_BODY: true })
      document.body.append(frame)
      await new Promise((resolve) => frame.addEventListener('load', resolve))
      // Reading the height forces the layout, which thereby falls within the measured time.
      frame.style.height = `${frame.contentDocument?.documentElement.scrollHeight}px`
    }),
  // The editor takes the focus itself, so keys sent to the page afterwards land in it.
  edit(): void {
    new Editor({ element: document.querySelector('#editor'), extensions: [StarterKit], autofocus: true })
  }
}

/**
 * Counts until the task's promise settles; a task that fails passes its error on and gives no
 * time.
 */
async function timeOf(task: () => Promise<unknown>): Promise<number> {
  const started = performance.now()
  await task()
  return performance.now() - started
}

function List() {
  // The scrolling element is the root's own container, which exists before the first render, so
  // the virtualizer has it from the start.
  const area = useRef(document.querySelector('#list'))
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => area.current,
    // Equals the fixed height of the rows below, so no row has to be measured.
    estimateSize: () => 50,
    overscan: 10
  })
  // The outer box has the height of all rows and gives the scrollbar its range, while only the
  // visible rows and 10 beyond each edge are drawn, each moved to its place.
  return (
    <div style={{ height: list.getTotalSize(), position: 'relative' }}>
      {list.getVirtualItems().map(({ index, key, start }) => (
        <div key={key} style={{ position: 'absolute', height: 50, transform: `translateY(${start}px)` }}>
          {rows[index]?.subject} {rows[index]?.snippet}
        </div>
      ))}
    </div>
  )
}

declare global {
  var libraries: typeof bare
}
// Module names aren't visible to code evaluated in the page, but a global is.
globalThis.libraries = bare
