import { Star } from 'lucide-react'
import { toggleConversationStar, toggleConversationsStarred } from '../sync/conversation-actions.ts'
import type { BulkAction } from './mail-action.ts'

/** Takes the star off where there is one. */
export const star = {
  label: 'Star',
  icon: Star,
  key: 's',
  onMail: toggleConversationStar,
  onChecked: toggleConversationsStarred
} satisfies BulkAction
