/*
 * Defines the actions that answer or forward a mail, all by way of `respondTo`; they differ only
 * in the mode and the `all` option they hand it, and pass `unseen` on.
 */
import { Forward, Reply, ReplyAll } from 'lucide-react'
import { respondTo } from '../composer/respond-to.ts'
import type { MailAction } from './mail-action.ts'

export const reply: MailAction = {
  label: 'Reply',
  icon: Reply,
  key: 'r',
  opensDraft: true,
  onMail: (mail, unseen) => respondTo(mail, 'reply', unseen)
}

/**
 * The capital in `key` is what tells it from `reply`: `actionOfKey` compares exactly, so `r` and
 * `R` find different actions.
 */
export const replyAll: MailAction = {
  label: 'Reply all',
  icon: ReplyAll,
  key: 'R',
  opensDraft: true,
  onMail: (mail, unseen) => respondTo(mail, 'reply', unseen, { all: true })
}

export const forward: MailAction = {
  label: 'Forward',
  icon: Forward,
  key: 'f',
  opensDraft: true,
  onMail: (mail, unseen) => respondTo(mail, 'forward', unseen)
}
