import type { ComponentType } from 'react'
import { comboLabel } from '../state/key-labels.ts'
import type { MessageRow } from '../store/message-row.ts'

/** One thing that can be done to a mail. Toolbars, menus and keys keep their layout and read the rest here. */
export interface MailAction {
  readonly label: string
  /** What the list's menu calls it, where that differs. */
  readonly menuLabel?: string
  readonly icon: ComponentType<{ readonly size?: number; readonly strokeWidth?: number }>
  /** As the keyboard reports it: a capital is typed with Shift. */
  readonly key?: string
  /** Its key then needs that no draft is open. */
  readonly opensDraft?: true
  /** The reader names what came into its conversation unseen: nobody means to answer that, or to put it away. */
  onMail(mail: MessageRow, unseen?: ReadonlySet<string>): Promise<unknown>
  /** Absent where it makes no sense for many. */
  onChecked?(rows: readonly MessageRow[]): Promise<unknown>
}

export interface BulkAction extends MailAction {
  onChecked(rows: readonly MessageRow[]): Promise<unknown>
}

export function menuLabelOf({ menuLabel, label }: MailAction): string {
  return menuLabel ?? label
}

/** The keys that are pressed together for it. */
export function keysOf({ key }: MailAction): readonly string[] {
  if (key === undefined) return []
  return key === key.toLowerCase() ? [key] : ['Shift', key]
}

/** For a button that shows only the icon: "Archive (E)". */
export function labelWithKey(action: MailAction, label = action.label): string {
  return action.key === undefined ? label : `${label} (${comboLabel(keysOf(action))})`
}
