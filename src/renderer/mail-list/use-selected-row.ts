import { useEffect, useRef } from 'react'
import type { ListRow } from '../mailbox/conversations.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { conversationKey } from '../store/mail-identity.ts'

/** Keeps the open mail on a row of the list: its conversation may be listed under another message. */
export function useSelectedRow(rows: readonly ListRow[] | undefined): void {
  const openId = useUi(({ selectedMailId }) => selectedMailId)
  const lastListed = useRef<ListRow>(undefined)
  useEffect(() => {
    if (!rows || openId === null) return
    const listed = rows.find(({ id }) => id === openId)
    if (listed) {
      lastListed.current = listed
      return
    }
    const row = rows.find(({ conversation }) => conversation?.ids.includes(openId))
    if (row) {
      relist(row.id)
      return
    }
    let cancelled = false
    void db.messages.get(openId).then((stored) => {
      // Another device may have taken this one message away from the conversation that is being read.
      const open = stored ?? (lastListed.current?.id === openId ? lastListed.current : undefined)
      const listed = open && rows.find((each) => conversationKey(each) === conversationKey(open))
      if (listed && !cancelled && useUi.getState().selectedMailId === openId) relist(listed.id)
    })
    return () => {
      cancelled = true
    }
  }, [rows, openId])
}

/** Nobody has chosen another mail, which would move the reader, and close the assistant in the middle of a question. */
function relist(id: string): void {
  const { assistantOpen, setAssistantOpen } = useUi.getState()
  useUi.setState({ selectedMailId: id, chosenMailId: null, cursorMailId: id, cursorGap: null })
  setAssistantOpen(assistantOpen)
}
