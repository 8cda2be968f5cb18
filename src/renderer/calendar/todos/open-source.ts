import { useUi } from '../../state/ui.ts'
import { db } from '../../store/database.ts'
import { isUnderway, UNDERWAY_MESSAGE } from '../../sync/mail-underway.ts'

/** Opens the mail that a to-do came from. The reader gets it also when it arrives only later, as after a move. */
export async function openSource(mailId: string): Promise<void> {
  const { selectMail, pushToast } = useUi.getState()
  selectMail(mailId)
  if (await db.messages.get(mailId)) return
  if (isUnderway(mailId)) pushToast({ message: UNDERWAY_MESSAGE })
  else pushToast({ message: 'This email isn’t on this device.', tone: 'error' })
}
