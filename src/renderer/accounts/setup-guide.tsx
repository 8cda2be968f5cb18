import { Pause, Play } from 'lucide-react'
import { motion, useReducedMotion } from 'motion/react'
import { type ComponentType, type ReactNode, useEffect, useState } from 'react'
import { IconButton } from '../kit/icon-button.tsx'
import { FOCUS_RING } from '../kit/styles.ts'

export interface SceneProps {
  /** False draws the scene as it is in the end. */
  readonly play: boolean
}

export interface SetupStep {
  readonly title: ReactNode
  readonly note?: string
  /** A control beside the title. */
  readonly action?: ReactNode
  readonly Scene: ComponentType<SceneProps>
  /** How long the step stays before the next one. */
  readonly seconds: number
}

interface SetupGuideProps {
  readonly label: string
  readonly steps: readonly SetupStep[]
}

/** Shows on little pictures what to do on someone else's pages, step after step, until the user picks one. */
export function SetupGuide({ label, steps }: SetupGuideProps) {
  const [playing, setPlaying] = useState(true)
  // Each run draws its scene anew, from the start of its animation.
  const [{ index, run }, show] = useState({ index: 0, run: 0 })
  const quiet = useReducedMotion() === true
  const playable = !quiet && steps.length > 1
  const step = steps[index]
  const seconds = step?.seconds ?? 0

  useEffect(() => {
    if (!playing || !playable) return
    const next = { index: (index + 1) % steps.length, run: run + 1 }
    const timer = setTimeout(() => show(next), seconds * 1000)
    return () => clearTimeout(timer)
  }, [playing, playable, index, run, steps.length, seconds])

  if (!step) return null
  const pick = (picked: number) => {
    show({ index: picked, run: run + 1 })
    setPlaying(false)
  }
  const togglePlaying = () => {
    if (!playing) show({ index, run: run + 1 })
    setPlaying(!playing)
  }
  return (
    <section aria-label={label} className="flex shrink-0 flex-col gap-2 rounded-2xl bg-fill p-2">
      {/* A low window has room for the steps or for their picture, and the steps matter more. */}
      <div className="relative short:order-last grid h-[132px] place-items-center overflow-hidden rounded-xl">
        <motion.div
          key={run}
          aria-hidden
          initial={quiet ? false : { opacity: 0 }}
          animate={{ opacity: 1 }}
          transition={{ duration: 0.25 }}
        >
          <step.Scene play={!quiet} />
        </motion.div>
        {playable && (
          <IconButton
            label={playing ? 'Pause the walkthrough' : 'Play the walkthrough'}
            size="sm"
            glass
            className="absolute right-1 bottom-1"
            onClick={togglePlaying}
          >
            {playing ? <Pause size={14} fill="currentColor" /> : <Play size={14} fill="currentColor" />}
          </IconButton>
        )}
      </div>
      <ol className="flex flex-col gap-0.5">
        {steps.map(({ title, note, action }, position) => (
          <li
            // biome-ignore lint/suspicious/noArrayIndexKey: a guide's steps never change.
            key={position}
            aria-current={position === index ? 'step' : undefined}
            className={`rounded-xl px-2 py-1.5 ${position === index ? 'bg-fill' : ''}`}
          >
            <div className="flex items-center gap-3">
              <button
                type="button"
                onClick={() => pick(position)}
                className={`flex min-w-0 flex-1 items-start gap-2.5 rounded-lg text-left ${FOCUS_RING}`}
              >
                <span
                  className={`grid size-5 shrink-0 place-items-center rounded-full font-semibold text-xs ${position === index ? 'bg-accent text-white' : 'bg-fill-strong text-muted'}`}
                >
                  {position + 1}
                </span>
                <span>{title}</span>
              </button>
              {action}
            </div>
            {note && <p className="pl-[30px] text-muted text-sm">{note}</p>}
          </li>
        ))}
      </ol>
    </section>
  )
}
