/*
 * Picks the inbox row's icon: lucide's outlined Mail while another view is shown, and for the
 * inbox itself a solid SVG envelope with its flap drawn as a white line.
 */
import { Mail } from 'lucide-react'

/** An envelope, filled while the inbox is shown. */
export function InboxIcon({ active, size = 21 }: { readonly active: boolean; readonly size?: number }) {
  if (!active) return <Mail aria-hidden size={size} strokeWidth={1.8} />
  return (
    <svg aria-hidden="true" width={size} height={size} viewBox="0 0 24 24" fill="none" strokeLinejoin="round">
      <rect x="2" y="4" width="20" height="16" rx="2.5" fill="currentColor" />
      <path d="m3.5 7.5 8.5 6 8.5-6" stroke="#fff" strokeWidth="1.8" strokeLinecap="round" />
    </svg>
  )
}
