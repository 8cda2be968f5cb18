import { UserFacingError } from '../../shared/user-facing-error.ts'
import { canUseAi } from '../insights/ai-access.ts'
import { handleAiQuotaError } from '../insights/ai-quota.ts'
import { useReplyDrafts } from '../insights/replies/reply-status.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { reportReplyProblem } from './ask-for-reply.ts'
import { dropAnsweredDrafts } from './drop-answered.ts'
import { NOTHING_DONE, QUEUE_FULL, type ReplyPassResult, runPass } from './run-pass.ts'

const RETRY_AFTER_MS = 2 * 60_000

/** The run of passes that is under way, or the last one that waits behind it. */
let latestRun: Promise<ReplyPassResult> | null = null
let anotherPassWanted = false
let nextTry: ReturnType<typeof setTimeout> | undefined

/** The user's "Check inbox". */
export async function checkInboxNow(): Promise<void> {
  const { drafted, problem } = await checkInboxForReplies({ manual: true })
  const { pushToast, view } = useUi.getState()
  if (drafted > 0) pushToast({ message: draftedWords(drafted) })
  else if (problem === undefined) pushToast({ message: 'No mail from the last two weeks is waiting for a reply.' })
  // That pane says it itself once there is AI; a used-up quota still gets its offer.
  else if (view.kind === 'replies' && canUseAi(useApp.getState().ai))
    handleAiQuotaError(new UserFacingError(problem), 'reply')
  else reportReplyProblem(new UserFacingError(problem))
}

/** After a sync. Who has started a run tells of it, however many others join. */
export async function checkNewMail(): Promise<void> {
  const joins = latestRun !== null
  const { drafted, problem } = await checkInboxForReplies()
  clearTimeout(nextTry)
  // The AI may only have had too many requests, and the next new mail may be long in coming.
  if (problem !== undefined && problem !== QUEUE_FULL) nextTry = setTimeout(checkNewMail, RETRY_AFTER_MS)
  const { view, pushToast, setView } = useUi.getState()
  if (joins || drafted === 0 || view.kind === 'replies') return
  pushToast({
    message: `${draftedWords(drafted)} for you`,
    action: { label: 'Review', run: () => setView({ kind: 'replies' }) }
  })
}

/** One run at a time. The user's request waits for its turn; automatic ones add a single pass to the run. */
export function checkInboxForReplies({ manual = false } = {}): Promise<ReplyPassResult> {
  if (latestRun && !manual) {
    anotherPassWanted = true
    return latestRun
  }
  const run = (latestRun?.then(() => runPasses(manual)) ?? runPasses(manual)).finally(() => {
    if (latestRun === run) latestRun = null
  })
  latestRun = run
  return run
}

async function runPasses(manual: boolean): Promise<ReplyPassResult> {
  const { setChecking, setProblem } = useReplyDrafts.getState()
  setChecking(true)
  const result = await tidyAndDraft(manual).catch((error: unknown): ReplyPassResult => {
    console.error('[reply-drafts] the inbox check failed:', error)
    return { ...NOTHING_DONE, problem: 'Pelliwick could not check your inbox for replies.' }
  })
  setProblem(result.problem ?? null)
  setChecking(false)
  return result
}

async function tidyAndDraft(manual: boolean): Promise<ReplyPassResult> {
  await dropAnsweredDrafts()
  let total = await runPass(manual)
  while (anotherPassWanted) {
    anotherPassWanted = false
    const next = await runPass(false)
    total = { ...total, ...next, drafted: total.drafted + next.drafted, asked: total.asked + next.asked }
  }
  return total
}

function draftedWords(count: number): string {
  return count === 1 ? '1 reply drafted' : `${count} replies drafted`
}
