/*
 * Draws small animated pictures of the browser pages a user meets while letting the program into a
 * Google mailbox: three for the browser sign-in, three for creating an app password. A scene gets
 * `play` and hands it on to the animated parts inside its mock window, and their `at` numbers put
 * the steps in order. That order lives in these numbers alone, so moving one step may mean moving
 * the ones after it. The links and buttons drawn here are plain spans, with no handler and no
 * place in the tab order.
 */
import { Check, Copy } from 'lucide-react'
import type { ReactNode } from 'react'
import { GOOGLE_ACCOUNT_SITE } from './google-site.ts'
import { Appear, Bar, MockWindow, Target, Tick, TRAVEL, WarningHeading, Wipe } from './scene-parts.tsx'
import type { SceneProps } from './setup-guide.tsx'

/**
 * Shown as the host of the three sign-in scenes; the app password scenes show
 * `GOOGLE_ACCOUNT_SITE` instead.
 */
const SIGN_IN_SITE = 'accounts.google.com'
const SAMPLE_PASSWORD = 'abcd efgh ijkl mnop'

/**
 * The picture ends with the pointer on Advanced, and `AdvancedScene` shows the page as it is after
 * that click.
 */
export function WarningScene({ play }: SceneProps) {
  return (
    <MockWindow host={SIGN_IN_SITE}>
      <WarningHeading />
      <Bar width={230} />
      <Bar width={180} />
      <Footer>
        <Target play={play}>
          <Link>Advanced</Link>
        </Target>
        <Gap />
        <QuietPill>BACK TO SAFETY</QuietPill>
      </Footer>
    </MockWindow>
  )
}

/**
 * Takes up where `WarningScene` stops, so its link now reads Hide Advanced. The unfolded part
 * starts to appear at 0.1 and the target inside it at 0.7, which leaves 0.6 for the link to show
 * before it is pointed at.
 */
export function AdvancedScene({ play }: SceneProps) {
  return (
    <MockWindow host={SIGN_IN_SITE}>
      <WarningHeading />
      <div className="flex items-center justify-between">
        <span className="text-muted">Hide Advanced</span>
        <QuietPill>BACK TO SAFETY</QuietPill>
      </div>
      <Appear play={play} at={0.1}>
        <Bar width={200} />
        <Target play={play} at={0.7}>
          <Link>
            <span className="underline">Go to Pelliwick (unsafe)</span>
          </Link>
        </Target>
      </Appear>
    </MockWindow>
  )
}

/**
 * Two clicks in a row. The tick starts at 0.4 + TRAVEL, when the pointer that set out at 0.4 has
 * arrived, so both 0.4 values have to change together. The first target leaves at 1.7 and the
 * second starts at 1.9, which keeps the two pointers from overlapping.
 */
export function ConsentScene({ play }: SceneProps) {
  return (
    <MockWindow host={SIGN_IN_SITE}>
      <Heading>Pelliwick wants access to your Google Account</Heading>
      <p className="flex items-center gap-2 rounded-md bg-fill p-1.5">
        <Target play={play} kind="button" at={0.4} leave={1.7}>
          <Tick play={play} at={0.4 + TRAVEL} />
        </Target>
        Read, compose, and send emails from Gmail
      </p>
      <Footer>
        <Gap />
        <QuietPill>Cancel</QuietPill>
        <Target play={play} kind="button" at={1.9}>
          <AccentPill>Continue</AccentPill>
        </Target>
      </Footer>
    </MockWindow>
  )
}

/**
 * The target gets no `at`, so it starts at its own default, while On waits for the fixed sum 0.5 +
 * TRAVEL + 0.3. A change of that default doesn't move On along with it.
 */
export function TwoStepScene({ play }: SceneProps) {
  return (
    <MockWindow host={GOOGLE_ACCOUNT_SITE}>
      <Heading>2-Step Verification</Heading>
      <Bar width={230} />
      <Bar width={170} />
      <Footer>
        <Target play={play} kind="button">
          <AccentPill>Turn on 2-Step Verification</AccentPill>
        </Target>
        <Appear play={play} at={0.5 + TRAVEL + 0.3}>
          <span className="flex items-center gap-1 font-semibold text-success">
            <Check size={11} strokeWidth={3} />
            On
          </span>
        </Appear>
      </Footer>
    </MockWindow>
  )
}

/**
 * The name is wiped in from 0.4 and the pointer sets out for Create at 1.3, so the wipe has 0.9
 * before attention moves on.
 */
export function CreateScene({ play }: SceneProps) {
  return (
    <MockWindow host={GOOGLE_ACCOUNT_SITE}>
      <Heading>App passwords</Heading>
      <p className="flex items-center gap-2 rounded-md border-[0.5px] border-line p-1.5">
        <span className="text-muted">App name</span>
        <Wipe play={play} at={0.4}>
          Pelliwick
        </Wipe>
      </p>
      <Footer>
        <Gap />
        <Target play={play} kind="button" at={1.3}>
          <AccentPill>Create</AccentPill>
        </Target>
      </Footer>
    </MockWindow>
  )
}

/**
 * The highlight runs over the password from 0.5, and Copy appears at 1.4. The highlight is an
 * absolutely placed layer, and the text after it is `relative` so that it is painted above that
 * layer; without this the colour would cover the letters.
 */
export function CopyScene({ play }: SceneProps) {
  return (
    <MockWindow host={GOOGLE_ACCOUNT_SITE}>
      <Heading>Generated app password</Heading>
      <Bar width={200} />
      <div className="mt-1 flex items-center gap-3">
        <span className="relative rounded-md bg-fill px-2 py-1 font-mono text-[11px]">
          <span className="absolute inset-0 grid">
            <Wipe play={play} at={0.5}>
              <span className="size-full rounded-md bg-accent-soft" />
            </Wipe>
          </span>
          <span className="relative">{SAMPLE_PASSWORD}</span>
        </span>
        <Appear play={play} at={1.4}>
          <span className="flex items-center gap-1 font-semibold text-accent-ink">
            <Copy size={11} />
            Copy
          </span>
        </Appear>
      </div>
    </MockWindow>
  )
}

interface Children {
  readonly children: ReactNode
}

function Heading({ children }: Children) {
  return <p className="font-bold text-[11px]">{children}</p>
}

/** The row of controls at the window's lower edge. */
function Footer({ children }: Children) {
  return <div className="mt-auto flex items-center gap-2">{children}</div>
}

/** Puts what follows at the right. */
function Gap() {
  return <span className="flex-1" />
}

function Link({ children }: Children) {
  return <span className="text-accent-ink">{children}</span>
}

function AccentPill({ children }: Children) {
  return <span className="rounded-full bg-accent px-2 py-1 font-semibold text-white">{children}</span>
}

function QuietPill({ children }: Children) {
  return <span className="rounded-full bg-fill px-2 py-1 font-semibold text-ink-secondary">{children}</span>
}
