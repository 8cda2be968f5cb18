import type { FocusEvent } from 'react'

/** For a row that scrolls sideways: the browser leaves a control where it is as long as any bit of it shows. */
export function showFocused({ target }: FocusEvent): void {
  if (target.matches(':focus-visible')) target.scrollIntoView({ block: 'nearest', inline: 'nearest' })
}
