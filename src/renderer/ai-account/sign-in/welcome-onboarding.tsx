import { ListChecks, RefreshCw, Sparkles } from 'lucide-react'
import { TOP_BAR_HEIGHT } from '../../../shared/window-chrome.ts'
import { quietButton } from '../../kit/styles.ts'
import { useApp } from '../../state/app.ts'
import { useUi } from '../../state/ui.ts'
import { LinkButton } from './form-controls.tsx'
import { SignedOutCard } from './signed-out-card.tsx'

const HIGHLIGHTS = [
  {
    Icon: Sparkles,
    title: 'AI summaries & smart sorting',
    detail: 'Every new email distilled into key points so you can scan your inbox in seconds.'
  },
  {
    Icon: ListChecks,
    title: 'Automatic to-dos & drafted replies',
    detail: 'Deadlines become tasks automatically, and replies are drafted in your tone and language.'
  },
  {
    Icon: RefreshCw,
    title: 'Synced across your devices',
    detail: 'Subscribed calendars and AI reply drafts stay up to date with your Pelliwick account.'
  }
] as const

/** Fills the window at the first start, until the user has AI or wants to go on without. */
export function WelcomeOnboarding() {
  const hasMailbox = useApp(({ accounts }) => accounts.length > 0)
  const { dismissOnboarding, setAddAccountOpen } = useUi.getState()
  const connectMailbox = () => {
    dismissOnboarding()
    setAddAccountOpen(true)
  }
  return (
    <main className="flex h-full flex-col bg-panel">
      <div className="drag-region shrink-0" style={{ height: TOP_BAR_HEIGHT }} />
      <div className="flex min-h-0 flex-1 overflow-y-auto px-8 pb-6">
        <div className="m-auto grid max-w-[940px] items-center gap-x-14 gap-y-8 min-[860px]:grid-cols-[1fr_420px]">
          <Introduction />
          <div className="flex min-w-0 flex-col gap-3">
            <div className="rounded-3xl border-[0.5px] border-line bg-surface p-6 shadow-soft">
              <SignedOutCard layout="onboarding" />
            </div>
            <div className="flex flex-wrap items-center justify-center gap-3">
              {!hasMailbox && <LinkButton onClick={connectMailbox}>Connect an email account first</LinkButton>}
              <button type="button" className={quietButton} onClick={dismissOnboarding}>
                Skip for now
              </button>
            </div>
          </div>
        </div>
      </div>
    </main>
  )
}

function Introduction() {
  return (
    <div>
      <img src="./app-icon.png" alt="" width={72} height={72} draggable={false} />
      <h1 className="mt-4 font-bold text-[32px] leading-tight tracking-tight">Welcome to Pelliwick</h1>
      <p className="mt-2 text-base text-muted">
        Sign in or create a free account to start with AI summaries, drafted replies and cross-device sync.
      </p>
      <ul className="mt-8 flex flex-col gap-5">
        {HIGHLIGHTS.map(({ Icon, title, detail }) => (
          <li key={title} className="flex gap-3.5">
            <span className="grid size-9 shrink-0 place-items-center rounded-full bg-accent-soft text-accent-ink">
              <Icon aria-hidden size={18} />
            </span>
            <div>
              <p className="font-semibold">{title}</p>
              <p className="text-muted">{detail}</p>
            </div>
          </li>
        ))}
      </ul>
    </div>
  )
}
