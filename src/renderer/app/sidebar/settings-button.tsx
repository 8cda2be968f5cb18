/*
 * Renders the gear button that opens the settings without naming a page. The glass variant is also
 * the larger one. The update dot lets clicks through to the button beneath it and is hidden from
 * screen readers.
 */
import { Settings } from 'lucide-react'
import { IconButton } from '../../kit/icon-button.tsx'
import { useUi } from '../../state/ui.ts'
import { useUpdateReady } from '../../state/updates.ts'

/** Opens the settings; a dot says that an update waits for the next start. */
export function SettingsButton({ glass = false }: { readonly glass?: boolean }) {
  const updateReady = useUpdateReady()
  return (
    <span className="relative inline-flex">
      <IconButton
        label="Settings"
        size={glass ? 'lg' : 'md'}
        glass={glass}
        onClick={() => useUi.getState().openSettings()}
      >
        <Settings size={19} strokeWidth={1.8} />
      </IconButton>
      {updateReady && (
        <span aria-hidden className="pointer-events-none absolute top-1 right-1 size-2 rounded-full bg-accent" />
      )}
    </span>
  )
}
