import { Forward, type LucideIcon, PenLine, Reply } from 'lucide-react'
import type { ComposeMode } from './compose-draft.ts'

export const MODE_LABEL: Readonly<Record<ComposeMode, string>> = {
  new: 'New message',
  reply: 'Reply',
  forward: 'Forward'
}

export const MODE_ICON: Readonly<Record<ComposeMode, LucideIcon>> = { new: PenLine, reply: Reply, forward: Forward }
