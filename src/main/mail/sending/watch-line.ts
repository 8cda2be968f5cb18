import type { MailAccount } from '../../../shared/mail-account.ts'
import { chooseGmailApi } from '../choose-transport.ts'
import type { MailServices } from '../mail-services.ts'

const CHECK_MS = 1000

/** Calls `onProgress`, until the task has ended, whenever something has moved on the line to the account's mail. */
export async function watchLine<Result>(
  { imap, gmail }: MailServices,
  account: MailAccount,
  onProgress: () => void,
  task: () => Promise<Result>
): Promise<Result> {
  const count = () => (chooseGmailApi(account) ? gmail.piecesMoved(account.id) : imap.bytesReceived(account.id))
  let counted = count()
  const timer = setInterval(() => {
    if (count() !== counted) onProgress()
    counted = count()
  }, CHECK_MS)
  try {
    return await task()
  } finally {
    clearInterval(timer)
  }
}
