import { TARGET_LANGUAGES } from '../../composer/writing/writing-options.ts'
import type { ReplyDraftSettings } from '../../insights/replies/reply-settings.ts'

export interface Choice<Id extends string> {
  readonly id: Id
  readonly label: string
  readonly hint: string
}

export const REPLY_SCOPE_CHOICES: readonly Choice<ReplyDraftSettings['scope']>[] = [
  {
    id: 'needed',
    label: 'Mail that needs a reply',
    hint: 'Questions, requests and anything else the sender is waiting on you for.'
  },
  {
    id: 'all',
    label: 'Any mail I could answer',
    hint: 'Also mail where a reply is only polite: thanks, updates, introductions.'
  }
]

export const REPLY_TONE_CHOICES: readonly Choice<ReplyDraftSettings['tone']>[] = [
  {
    id: 'auto',
    label: 'Match the sender',
    hint: 'As formal or as relaxed as the email you’re answering, and addressed the way they address you.'
  },
  { id: 'friendly', label: 'Friendly', hint: 'Warm and personable.' },
  { id: 'professional', label: 'Professional', hint: 'Clear, courteous and businesslike.' },
  { id: 'formal', label: 'Formal', hint: 'Polite and respectful, for professors, officials and clients.' },
  { id: 'casual', label: 'Casual', hint: 'Relaxed, as if writing to a friend or a colleague.' }
]

export const REPLY_LENGTH_CHOICES: readonly Choice<ReplyDraftSettings['length']>[] = [
  { id: 'short', label: 'Short', hint: 'Two to four sentences: the shortest reply that fully answers.' },
  { id: 'medium', label: 'Medium', hint: 'One or two short paragraphs.' },
  { id: 'detailed', label: 'Detailed', hint: 'Every point of the email answered in turn.' }
]

export const REPLY_LANGUAGE_CHOICES = [{ id: 'auto', label: 'Same as the email' }, ...TARGET_LANGUAGES] as const
