/*
 * Draws small animated pictures of web pages: a window frame, a control being pressed, and texts
 * and check marks that show up in turn. There is no shared clock: timed parts hand their `at` to
 * motion as a delay, so the order of a scene rests on the numbers its caller picks. Target adds
 * TRAVEL to its `at` to get the moment of the click, and Pointer uses the same sum, which keeps
 * highlight, press and ring together. With `play` off, `initial={false}` makes motion begin in the
 * final state, and the pointer is left out.
 */
import { Check, Lock, TriangleAlert } from 'lucide-react'
import { motion } from 'motion/react'
import type { ReactNode } from 'react'
import type { SceneProps } from './setup-guide.tsx'

// What the little pictures of other people's pages are made of. All times are seconds from the scene's start;
// without `play` everything stands in its last state at once.

/** How long the pointer is on its way. */
export const TRAVEL = 0.75
/**
 * A cubic bezier that sets out fast and slows into the target. `as const` keeps it a tuple of four
 * numbers, the form motion takes for a curve.
 */
const POINTER_EASE = [0.3, 0.6, 0.2, 1] as const

interface Timed extends SceneProps {
  /**
   * A delay that runs from when the part mounts, so a part mounted late counts from then and not
   * from the scene's start.
   */
  readonly at: number
  readonly children?: ReactNode
}

/** A browser window in miniature. */
export function MockWindow({ host, children }: { readonly host: string; readonly children: ReactNode }) {
  // The heights add up: 21 for the bar, 90 for the page and two borders of 0.5 make 112. Content
  // that needs more is cut off by `overflow-hidden`, as the window does not grow.
  return (
    <div className="h-[112px] w-[300px] overflow-hidden rounded-lg border-[0.5px] border-line bg-surface text-[9px] leading-tight shadow-soft">
      <div className="flex h-[21px] items-center gap-1 border-line border-b-[0.5px] bg-fill px-2">
        {['close', 'minimize', 'zoom'].map((dot) => (
          <span key={dot} className="size-1.5 rounded-full bg-fill-strong" />
        ))}
        <span className="ml-2 flex h-3.5 flex-1 items-center gap-1 rounded-full bg-surface px-1.5 text-[8px] text-muted">
          <Lock size={7} />
          {host}
        </span>
      </div>
      <div className="flex h-[90px] flex-col gap-1.5 p-2.5">{children}</div>
    </div>
  )
}

interface TargetProps extends SceneProps {
  /** When the pointer sets out. */
  readonly at?: number
  /** When it must be gone. */
  readonly leave?: number
  /**
   * A link gets a highlight that stays; a button gives way for a moment instead and ends as it
   * began.
   */
  readonly kind?: 'link' | 'button'
  readonly children: ReactNode
}

/** The control to press, and the pointer that shows it. */
export function Target({ play, at = 0.5, leave, kind = 'link', children }: TargetProps) {
  // With the default `at` of 0.5 the pointer arrives at 0.5 + 0.75 = 1.25 seconds, and only then
  // does the control react.
  const click = at + TRAVEL
  return (
    <span className="relative inline-flex">
      {kind === 'link' && (
        <motion.span
          className="absolute -inset-x-1 -inset-y-0.5 rounded bg-accent-soft"
          initial={play ? { opacity: 0 } : false}
          animate={{ opacity: 1 }}
          transition={{ delay: click, duration: 0.2 }}
        />
      )}
      <motion.span
        className="relative inline-flex"
        {...(play && kind === 'button' && { animate: { scale: [1, 0.92, 1] } })}
        transition={{ delay: click, duration: 0.3 }}
      >
        {children}
      </motion.span>
      {play && <Pointer at={at} {...(leave !== undefined && { leave })} />}
    </span>
  )
}

function Pointer({ at, leave }: { readonly at: number; readonly leave?: number }) {
  // `leave` must be later than `at`, as the difference is the whole duration. With `at` 0.5 and
  // `leave` 2.5 the pointer fades in until 0.8, stays, and fades out from 2.2 to 2.5.
  const visible =
    leave === undefined
      ? { opacity: 1, transition: { delay: at, duration: 0.2 } }
      : { opacity: [0, 1, 1, 0], transition: { delay: at, duration: leave - at, times: [0, 0.15, 0.85, 1] } }
  // The outer span has no size and sits at the middle of the control, so both children are placed
  // from that point. The arrow comes from 46 pixels right and 26 above; the ring is moved back by
  // half its 18 pixels to be centred.
  return (
    <span className="absolute top-1/2 left-1/2 z-10 size-0">
      <motion.span
        className="absolute -top-[9px] -left-[9px] size-[18px] rounded-full border border-accent"
        initial={{ scale: 0.4, opacity: 0 }}
        animate={{ scale: [0.4, 1.5], opacity: [0.9, 0] }}
        transition={{ delay: at + TRAVEL, duration: 0.45, ease: 'easeOut' }}
      />
      <motion.span
        className="absolute top-0 left-0"
        initial={{ x: 46, y: -26 }}
        animate={{ x: 0, y: 0 }}
        transition={{ delay: at, duration: TRAVEL, ease: POINTER_EASE }}
      >
        <motion.svg
          aria-hidden="true"
          width="13"
          height="17"
          viewBox="0 0 13 17"
          initial={{ opacity: 0 }}
          animate={visible}
        >
          <path
            d="M1 1v12.5l3.2-3 2.1 5 2.2-.9-2.1-4.9H11Z"
            fill="#1c1d21"
            stroke="#fff"
            strokeWidth="1.2"
            strokeLinejoin="round"
          />
        </motion.svg>
      </motion.span>
    </span>
  )
}

/** Reveals a text as if it were written. */
export function Wipe({ play, at, seconds = 0.7, children }: Timed & { readonly seconds?: number }) {
  // Clipping does not change the layout: the text takes its full width from the start, and
  // neighbours stay put while it is uncovered from left to right.
  return (
    <motion.span
      className="inline-flex"
      initial={play ? { clipPath: 'inset(0 100% 0 0)' } : false}
      animate={{ clipPath: 'inset(0 0% 0 0)' }}
      transition={{ delay: at, duration: seconds, ease: 'linear' }}
    >
      {children}
    </motion.span>
  )
}

export function Appear({ play, at, children }: Timed) {
  return (
    <motion.div
      className="flex flex-col items-start gap-1.5"
      initial={play ? { opacity: 0, y: 3 } : false}
      animate={{ opacity: 1, y: 0 }}
      transition={{ delay: at, duration: 0.25 }}
    >
      {children}
    </motion.div>
  )
}

/** A box that gets its check mark. */
export function Tick({ play, at }: Timed) {
  // The empty box stands from the start. The filled one lies over it, a pixel larger on each side,
  // to cover the border too.
  return (
    <span className="relative inline-flex size-3 rounded-[3px] border border-faint">
      <motion.span
        className="absolute -inset-px grid place-items-center rounded-[3px] bg-accent text-white"
        initial={play ? { opacity: 0 } : false}
        animate={{ opacity: 1 }}
        transition={{ delay: at, duration: 0.15 }}
      >
        <Check size={9} strokeWidth={4} />
      </motion.span>
    </span>
  )
}

/** Stands for a line of text. */
export function Bar({ width }: { readonly width: number }) {
  // A bare number in a React style means pixels.
  return <span className="block h-[5px] rounded-full bg-fill-strong" style={{ width }} />
}

export function WarningHeading() {
  return (
    <p className="flex items-center gap-1.5 font-bold text-[11px]">
      <TriangleAlert size={12} className="text-danger" />
      Google hasn’t verified this app
    </p>
  )
}
