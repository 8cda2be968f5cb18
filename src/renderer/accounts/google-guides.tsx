/*
 * Holds the texts and steps of two illustrated guides to Google's pages: one through the warning
 * before sign-in, one through creating an app password. The steps are constant data, each with a
 * title, a drawn scene and its seconds, and SetupGuide presents them. Links in the steps open
 * Google's account site in the browser.
 */
import { ArrowUpRight } from 'lucide-react'
import { linkButton } from '../kit/styles.ts'
import { openInBrowser } from '../state/website.ts'
import { AdvancedScene, ConsentScene, CopyScene, CreateScene, TwoStepScene, WarningScene } from './google-scenes.tsx'
import { GOOGLE_ACCOUNT_SITE } from './google-site.ts'
import { SetupGuide, type SetupStep } from './setup-guide.tsx'

export const GOOGLE_WARNING_REASON =
  'Google shows a warning first. Nothing is wrong with your account: it does this to every mail app that hasn’t paid for a yearly security audit.'
export const GOOGLE_CAP_NOTE =
  'Google also caps how many people may sign in to an app without that audit. Blocked outright?'
export const GOOGLE_APP_PASSWORD_REASON =
  'No app password yet? Google makes you create one by hand and calls it “not recommended”, but it is Google’s own feature.'

/**
 * In the order in which the user meets Google's pages. Scene holds the component itself, not a
 * rendered element.
 */
const WARNING_STEPS: readonly SetupStep[] = [
  {
    title: (
      <>
        Click <strong>Advanced</strong>, the small link at the bottom left
      </>
    ),
    Scene: WarningScene,
    seconds: 3.4
  },
  {
    title: (
      <>
        Click <strong>Go to Pelliwick (unsafe)</strong>
      </>
    ),
    note: '“Unsafe” is Google’s label for every app without that audit.',
    Scene: AdvancedScene,
    seconds: 3.6
  },
  {
    title: (
      <>
        Tick the Gmail box if Google shows one, then <strong>Continue</strong>
      </>
    ),
    Scene: ConsentScene,
    seconds: 4.6
  }
]

/**
 * GoogleLink is used here while the module loads, before its place in the text. That works because
 * function declarations are hoisted; as a const further down it would throw.
 */
const APP_PASSWORD_STEPS: readonly SetupStep[] = [
  {
    title: (
      <>
        Turn on <strong>2-Step Verification</strong>, if it isn’t on yet
      </>
    ),
    action: <GoogleLink path="/signinoptions/two-step-verification" page="2-Step Verification" />,
    Scene: TwoStepScene,
    seconds: 3.4
  },
  {
    title: (
      <>
        Create an app password named <strong>Pelliwick</strong>
      </>
    ),
    action: <GoogleLink path="/apppasswords" page="App passwords" />,
    Scene: CreateScene,
    seconds: 3.8
  },
  {
    title: 'Paste its 16 letters into the password field above',
    note: 'Google shows them only once.',
    Scene: CopyScene,
    seconds: 3.6
  }
]

/** Takes the user past the warning that Google puts before its sign-in. */
export function GoogleWarningGuide() {
  return <SetupGuide label="Getting past Google’s warning" steps={WARNING_STEPS} />
}

/**
 * The last step speaks of the password field above, so this guide has to be placed below that
 * field.
 */
export function GoogleAppPasswordGuide() {
  return <SetupGuide label="Creating a Google app password" steps={APP_PASSWORD_STEPS} />
}

/**
 * The path is joined directly to the host name, so it must begin with a slash. The visible text is
 * just "Open" in each step, so the page's name goes into the label, as in "Open App passwords".
 */
function GoogleLink({ path, page }: { readonly path: string; readonly page: string }) {
  return (
    <button
      type="button"
      aria-label={`Open ${page}`}
      className={`${linkButton} text-sm`}
      onClick={() => openInBrowser(`https://${GOOGLE_ACCOUNT_SITE}${path}`)}
    >
      Open
      <ArrowUpRight aria-hidden size={14} />
    </button>
  )
}
