import { RotateCw } from 'lucide-react'
import { refreshCalendarsWithMail } from '../calendar/subscriptions/refresh-feeds.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { refreshMail } from '../sync/sync-folders.ts'

/** Fetches new mail, and the calendars with it. */
export function RefreshButton({ syncing }: { readonly syncing: boolean }) {
  return (
    <IconButton label="Refresh" size="lg" onClick={refresh}>
      <RotateCw size={18} strokeWidth={1.8} className={syncing ? 'animate-spin' : ''} />
    </IconButton>
  )
}

function refresh(): void {
  void refreshCalendarsWithMail()
  void refreshMail()
}
