import { Archive, CircleAlert, FileText, Inbox, Layers, type LucideIcon, Send, Star, Tag, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import type { SpecialUse } from '../../shared/mail-message.ts'
import { isLabelColor, LABEL_TONES } from './label-colors.ts'

// Icons whose drawing carries a meaning of our own. The control around each one carries its name.

interface IconProps {
  readonly size?: number
}

function Drawing({ size, children }: { readonly size: number; readonly children: ReactNode }) {
  return (
    <svg
      aria-hidden="true"
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.8}
      strokeLinecap="round"
      strokeLinejoin="round"
    >
      {children}
    </svg>
  )
}

/** A four-pointed star around a centre. */
function sparkle(x: number, y: number, radius: number): string {
  const waist = radius * 0.28
  return `M${x} ${y - radius}L${x + waist} ${y - waist}L${x + radius} ${y}L${x + waist} ${y + waist}L${x} ${y + radius}L${x - waist} ${y + waist}L${x - radius} ${y}L${x - waist} ${y - waist}Z`
}

export function ComposeIcon({ size = 22 }: IconProps) {
  return (
    <Drawing size={size}>
      <path d="M15.6 3.9a2.1 2.1 0 0 1 3 3L8.1 17.4 4 18.5l1.1-4.1Z" />
      <path d="m13.7 5.8 3 3" />
      <path d={sparkle(18.2, 18, 3)} fill="currentColor" stroke="none" />
    </Drawing>
  )
}

/** Marks what the AI wrote and what asks it to. */
export function SparkleIcon({ size = 20 }: IconProps) {
  return (
    <Drawing size={size}>
      <path
        d={`${sparkle(10, 12.5, 7.5)}${sparkle(18.5, 5.5, 3.2)}${sparkle(19, 18.5, 2.4)}`}
        fill="currentColor"
        stroke="none"
      />
    </Drawing>
  )
}

export function ReplyDraftIcon({ size = 20 }: IconProps) {
  return (
    <Drawing size={size}>
      <path d="m8 8.5-5 5 5 5M3 13.5h10a6 6 0 0 1 6 6v1" />
      <path d={sparkle(18, 6, 4)} fill="currentColor" stroke="none" />
    </Drawing>
  )
}

/** A calendar page with its day. */
export function CalendarBadge({ size = 24, day }: IconProps & { readonly day: number }) {
  return (
    <svg aria-hidden="true" width={size} height={size} viewBox="0 0 24 24">
      <rect x="3" y="3" width="18" height="18" rx="4.5" fill="var(--surface)" stroke="var(--line)" />
      <path d="M3 9V7.5A4.5 4.5 0 0 1 7.5 3h9A4.5 4.5 0 0 1 21 7.5V9Z" fill="var(--accent)" />
      <text x="12" y="18" textAnchor="middle" fontSize="8.5" fontWeight="600" fill="var(--ink)">
        {day}
      </text>
    </svg>
  )
}

/** A tag in a label's colour, or in any other colour given. */
export function SmartLabelIcon({ size = 20, color }: IconProps & { readonly color: string }) {
  const stroke = isLabelColor(color) ? LABEL_TONES[color].stroke : color
  return (
    <span style={{ color: stroke }} className="inline-flex">
      <Drawing size={size}>
        <path d="M3.5 5.5a2 2 0 0 1 2-2h6.3a2 2 0 0 1 1.4.6l6.7 6.7a2 2 0 0 1 0 2.8l-6.3 6.3a2 2 0 0 1-2.8 0l-6.7-6.7a2 2 0 0 1-.6-1.4Z" />
        <circle cx="7.6" cy="7.6" r="1" fill="currentColor" stroke="none" />
        <path d={sparkle(12.6, 12.6, 3)} fill="currentColor" stroke="none" />
      </Drawing>
    </span>
  )
}

const FOLDER_ICONS: Readonly<Record<SpecialUse, LucideIcon>> = {
  inbox: Inbox,
  drafts: FileText,
  sent: Send,
  archive: Archive,
  junk: CircleAlert,
  trash: Trash2,
  flagged: Star,
  all: Layers
}

export function FolderIcon({ specialUse, size = 21 }: IconProps & { readonly specialUse?: SpecialUse | undefined }) {
  const Icon = specialUse ? FOLDER_ICONS[specialUse] : Tag
  return <Icon aria-hidden size={size} strokeWidth={1.8} />
}
