/*
 * Turns commands pushed over the bridge into actions on mail or the window. runAppCommand sorts
 * them: a clicked notice opens its mail, a resume refreshes, and the rest is reduced to a name for
 * runDesktopCommand, which looks among the mail commands first and the window commands second.
 * Open dialogs and the welcome screen hold back only that last path.
 */
import type { AppCommand } from '../../../bridge/system.ts'
import { isWelcomeShown } from '../../ai-account/sign-in/welcome.ts'
import { closeAssistant } from '../../assistant/open-assistant.ts'
import { refreshCalendarsWithMail } from '../../calendar/subscriptions/refresh-feeds.ts'
import { useCompose } from '../../composer/compose-store.ts'
import { forward, reply, replyAll } from '../../mail-actions/answer.ts'
import type { MailAction } from '../../mail-actions/mail-action.ts'
import { archive, trash } from '../../mail-actions/move.ts'
import { markUnread } from '../../mail-actions/read-mark.ts'
import { getBridge } from '../../state/bridge.ts'
import { toastError } from '../../state/toast-error.ts'
import { useUi } from '../../state/ui.ts'
import { db } from '../../store/database.ts'
import { refreshMail, refreshUnasked } from '../../sync/sync-folders.ts'
import { toggleAssistantForOpenMail } from './assistant-keys.ts'
import { act, focusSearch, mayAct, writeMessage } from './mail-keys.ts'
import { isDialogOrMenuOpen } from './on-screen.ts'

/** Commands for the open or the checked mail. */
const MAIL_COMMANDS: Readonly<Record<string, MailAction | undefined>> = {
  reply,
  'reply-all': replyAll,
  forward,
  archive,
  trash,
  'mark-unread': markUnread
}

const WINDOW_COMMANDS: Readonly<Record<string, () => void | Promise<void>>> = {
  compose: writeMessage,
  settings: () => useUi.getState().openSettings(),
  'keyboard-shortcuts': () => useUi.getState().openSettings('shortcuts'),
  'add-account'() {
    const { dismissOnboarding, setAddAccountOpen } = useUi.getState()
    if (isWelcomeShown()) dismissOnboarding()
    setAddAccountOpen(true)
  },
  search: focusSearch,
  refresh() {
    // Not awaited, so the command ends with the mail alone, and a failure of the calendars doesn't
    // reach whoever awaits it.
    void refreshCalendarsWithMail()
    return refreshMail()
  },
  'toggle-sidebar': () => useUi.getState().toggleSidebar(),
  'toggle-assistant': toggleAssistantForOpenMail
}

/** All that works under the welcome screen. */
const WELCOME_COMMANDS = ['settings', 'keyboard-shortcuts', 'add-account']

/** The menus' own commands, by what the main process calls them. */
const APP_COMMANDS: Readonly<Record<Exclude<AppCommand['type'], 'desktop-command' | 'open-mail' | 'resumed'>, string>> =
  {
    'new-message': 'compose',
    'open-settings': 'settings',
    'show-shortcuts': 'keyboard-shortcuts',
    'toggle-sidebar': 'toggle-sidebar',
    'toggle-assistant': 'toggle-assistant',
    'focus-search': 'search'
  }

export async function runDesktopCommand(name: string): Promise<void> {
  // The welcome screen is checked apart from dialogs, because some names still pass under it:
  // 'settings' runs there, 'compose' is dropped.
  if (isDialogOrMenuOpen() || (isWelcomeShown() && !WELCOME_COMMANDS.includes(name))) return
  const action = MAIL_COMMANDS[name]
  // A name in neither table does nothing, and neither does a mail command that mayAct refuses.
  // Both end without an error.
  if (!action) await WINDOW_COMMANDS[name]?.()
  else if (mayAct(action)) await act(action)
}

export async function runAppCommand(command: AppCommand): Promise<void> {
  if (command.type === 'open-mail') await openNotifiedMail(command.mailId)
  // Mail is due whatever dialog was left open.
  else if (command.type === 'resumed') await refreshUnasked()
  else await runDesktopCommand(command.type === 'desktop-command' ? command.command : APP_COMMANDS[command.type])
}

/** Follows the menus and notices from now on. */
export function listenForAppCommands(): () => void {
  return getBridge().system.onCommand((command) => {
    // The listener doesn't wait for the command, so this catch is where a failure anywhere along
    // its path becomes a toast.
    runAppCommand(command).catch(toastError)
  })
}

/** Opens the mail of a notice that was clicked. */
async function openNotifiedMail(mailId: string): Promise<void> {
  const { pushToast, closeSettings, setView, selectMail, view } = useUi.getState()
  // This and the lookup below come before the first change to the screen, so a notice that can't
  // be followed leaves settings, assistant and view as they were and only shows a toast.
  if (useCompose.getState().draft) {
    pushToast({ message: 'Finish or discard your draft before opening another email.' })
    return
  }
  if (!(await db.messages.get(mailId))) {
    pushToast({ message: 'That email is no longer in your inbox.', tone: 'error' })
    return
  }
  closeSettings()
  closeAssistant()
  if (view.kind !== 'inbox') setView({ kind: 'inbox' })
  selectMail(mailId)
}
