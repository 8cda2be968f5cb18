import { FOCUS_RING } from '../kit/styles.ts'
import { KEYED_ACTIONS } from '../mail-actions/keys.ts'
import { keysOf } from '../mail-actions/mail-action.ts'
import { comboKeys, comboLabel, keycap } from '../state/key-labels.ts'

/** Stands among the keys for a click with the mouse. */
const CLICK = 'Click'

type Combination = readonly string[]

interface Shortcut {
  readonly label: string
  /** Each of them does the same. */
  readonly keys: readonly Combination[]
}

interface ShortcutGroup {
  readonly title: string
  readonly shortcuts: readonly Shortcut[]
  readonly note?: () => string
}

const shortcut = (label: string, ...keys: readonly Combination[]): Shortcut => ({ label, keys })

const SHORTCUT_GROUPS: readonly ShortcutGroup[] = [
  {
    title: 'Desktop menu',
    shortcuts: [
      shortcut('Open Settings', ['Meta', ',']),
      shortcut('Compose a new message', ['Meta', 'n']),
      shortcut('Find mail', ['Meta', 'f']),
      shortcut('Get new mail', ['Shift', 'Meta', 'n']),
      shortcut('Reply to a message', ['Meta', 'r']),
      shortcut('Reply to all', ['Shift', 'Meta', 'r']),
      shortcut('Forward a message', ['Shift', 'Meta', 'f']),
      shortcut('Archive selected messages', ['Shift', 'Meta', 'a']),
      shortcut('Move selected messages to Trash', ['Meta', 'Backspace']),
      shortcut('Mark selected messages as unread', ['Shift', 'Meta', 'u'])
    ],
    note: () => 'These shortcuts are available in the desktop app’s menu bar.'
  },
  {
    title: 'Navigation',
    shortcuts: [
      shortcut('Next message', ['j'], ['ArrowDown']),
      shortcut('Previous message', ['k'], ['ArrowUp']),
      shortcut('Close the message', ['Escape']),
      shortcut('Search mail', ['/']),
      shortcut('Show or hide the sidebar', ['Meta', '/']),
      shortcut('Show or hide Pelliwick AI', ['Meta', 'j']),
      shortcut('Show keyboard shortcuts', ['?'])
    ]
  },
  {
    title: 'Message actions',
    shortcuts: [
      shortcut('New message', ['c']),
      ...KEYED_ACTIONS.map((action) => shortcut(action.label, keysOf(action)))
    ],
    note: () => 'With messages selected, E, #, S and U act on all of them.'
  },
  {
    title: 'Selecting messages',
    shortcuts: [
      shortcut('Select a range', ['Shift', CLICK]),
      shortcut('Select or deselect one', ['Meta', CLICK]),
      shortcut('Extend the selection down', ['Shift', 'ArrowDown'], ['Shift', 'J']),
      shortcut('Extend the selection up', ['Shift', 'ArrowUp'], ['Shift', 'K']),
      shortcut('Select the open message', ['x']),
      shortcut('Select all', ['Meta', 'a']),
      shortcut('Clear the selection', ['Escape'])
    ],
    note: () => `${comboLabel(['Meta', 'a'])} works once you have clicked in the list. Elsewhere it selects text.`
  },
  {
    title: 'Writing',
    shortcuts: [
      shortcut('Send', ['Meta', 'Enter']),
      shortcut('Add attachment', ['Shift', 'Meta', 'a']),
      shortcut('Bold', ['Meta', 'b']),
      shortcut('Italic', ['Meta', 'i']),
      shortcut('Underline', ['Meta', 'u']),
      shortcut('Strikethrough', ['Shift', 'Meta', 's']),
      shortcut('Bulleted list', ['Shift', 'Meta', '8']),
      shortcut('Numbered list', ['Shift', 'Meta', '7']),
      shortcut('Quote', ['Shift', 'Meta', 'b']),
      shortcut('Undo', ['Meta', 'z']),
      shortcut('Redo', ['Shift', 'Meta', 'z'])
    ],
    note: () => 'These work while you type in the message body.'
  }
]

export function KeyboardSettingsTab() {
  return (
    <>
      <p className="text-muted">
        Single-key shortcuts pause while you type. Press <Key name="?" /> to open this list.
      </p>
      <section
        // biome-ignore lint/a11y/noNoninteractiveTabindex: with no control on the page, the keyboard could not scroll it.
        tabIndex={0}
        aria-label="Shortcuts"
        className={`columns-[260px_2] gap-6 *:mb-6 *:break-inside-avoid ${FOCUS_RING}`}
      >
        {SHORTCUT_GROUPS.map((group) => (
          <GroupCard key={group.title} {...group} />
        ))}
      </section>
    </>
  )
}

function GroupCard({ title, shortcuts, note }: ShortcutGroup) {
  return (
    <section aria-label={title} className="flex flex-col gap-2">
      <h3 className="font-semibold text-[13px] text-muted">{title}</h3>
      <ul className="rounded-2xl bg-fill px-4 py-1.5">
        {shortcuts.map((each) => (
          <ShortcutRow key={each.label} {...each} />
        ))}
      </ul>
      {note && <p className="text-muted text-sm">{note()}</p>}
    </section>
  )
}

function ShortcutRow({ label, keys }: Shortcut) {
  return (
    <li className="flex min-h-9 flex-wrap items-center gap-x-3 gap-y-1 py-1">
      <span className="flex-1 basis-20 leading-snug">{label}</span>
      <span className="ml-auto flex shrink-0 items-center gap-1.5">
        {keys.map((combination, index) => (
          <span key={combination.join()} className="flex items-center gap-1.5">
            {index > 0 && (
              <span className="text-muted">
                <span aria-hidden>/</span>
                <span className="sr-only">or</span>
              </span>
            )}
            <Combo keys={combination} />
          </span>
        ))}
      </span>
    </li>
  )
}

function Combo({ keys }: { readonly keys: Combination }) {
  return (
    <span className="flex items-center gap-1">
      {comboKeys(keys).map((key, index) => (
        <span key={key} className="flex items-center gap-1">
          {index > 0 && <span className="text-muted text-xs">+</span>}
          {key === CLICK ? <span className="text-muted">click</span> : <Key name={key} />}
        </span>
      ))}
    </span>
  )
}

function Key({ name }: { readonly name: string }) {
  return (
    <kbd className="inline-grid h-6 min-w-6 place-items-center rounded-md border-[0.5px] border-line bg-surface px-1.5 font-medium font-sans text-xs shadow-soft">
      {keycap(name)}
    </kbd>
  )
}
