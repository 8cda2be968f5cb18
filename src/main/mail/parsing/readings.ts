import { extractAttachment, extractAttachments } from '../message/attachments.ts'
import { readInlineContent } from '../message/inline-content.ts'
import { readableText } from '../message/mail-body.ts'
import { type MessageContext, toMailMessage } from '../message/mail-message.ts'
import { parseSource } from '../message/parse-source.ts'

/** What can be read out of a message's source. What goes in and what comes out is copied between threads. */
export const READINGS = {
  message: async (source: Uint8Array, context: MessageContext) => toMailMessage(await parseSource(source), context),
  text: async (source: Uint8Array) => readableText(await parseSource(source)),
  attachment: extractAttachment,
  attachments: extractAttachments,
  inlineContent: readInlineContent
}

export type Reading = keyof typeof READINGS
export type ReadingArguments<Name extends Reading> = Parameters<(typeof READINGS)[Name]>
export type ReadingResult<Name extends Reading> = Awaited<ReturnType<(typeof READINGS)[Name]>>

export interface ThreadOrder {
  readonly reading: Reading
  readonly source: Uint8Array
  readonly details: readonly unknown[]
}

/** `ready` comes first; then one for each order, in their order. */
export type ThreadReport =
  | { readonly type: 'ready' }
  | { readonly type: 'read'; readonly result: unknown }
  | { readonly type: 'failed'; readonly message: string; readonly userFacing: boolean }
