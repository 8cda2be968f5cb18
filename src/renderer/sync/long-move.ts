import { useUi } from '../state/ui.ts'

/** From so many on, a move takes long enough to look as if nothing happened. */
const MANY_CONVERSATIONS = 500

/** Does the work of a move or of its undoing, and says so meanwhile if that will take a while. */
export function tellIfLong<Result>(conversations: number, work: () => Promise<Result>): Promise<Result> {
  if (conversations < MANY_CONVERSATIONS) return work()
  return useUi.getState().toastDuring(`Moving ${conversations.toLocaleString('en-US')} conversations…`, work)
}
