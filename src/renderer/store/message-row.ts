import type { MailMessage } from '../../shared/mail-message.ts'

/** A message as the lists read it: without its body, and with what only this computer knows of it. */
export interface MessageRow extends Omit<MailMessage, 'html' | 'text'> {
  /** Which of its labels the label discovery put there. */
  readonly discoveredLabels?: readonly string[]
  readonly snoozeUntil?: number
  /** When its conversation was pinned. */
  readonly pinnedAt?: number
}

export interface MessageBody {
  readonly id: string
  readonly html?: string
  readonly text?: string
}

/** A message whole: its row joined with its body. */
export interface StoredMessage extends MessageRow, MessageBody {}

export function toRow({ html: _html, text: _text, ...row }: StoredMessage): MessageRow {
  return row
}

export function toBody({ id, html, text }: MessageBody): MessageBody {
  return { id, ...(html !== undefined && { html }), ...(text !== undefined && { text }) }
}

export function joinBody(row: MessageRow, body: MessageBody | undefined): StoredMessage {
  return body ? { ...row, ...toBody(body) } : row
}
