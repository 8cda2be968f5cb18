import type { ComponentProps, ReactElement, ReactNode } from 'react'
import { IconButton } from '../kit/icon-button.tsx'
import { MenuContent, MenuRoot, MenuTrigger } from '../kit/menu.tsx'
import { labelWithKey, type MailAction } from '../mail-actions/mail-action.ts'
import { currentOs } from '../state/platform.ts'
import { toastError } from '../state/toast-error.ts'
import type { MessageRow } from '../store/message-row.ts'
import { unseenAnswers } from './auto-mark-read.ts'

type ButtonProps = Omit<ComponentProps<typeof IconButton>, 'size'>

/** Only there the whole bar is free: elsewhere the window's own controls take their room from it. */
export function hasWideBar(): boolean {
  return currentOs() === 'mac'
}

/** A button in a group of the toolbar. */
export function ToolbarButton(props: ButtonProps) {
  return <IconButton {...props} size={hasWideBar() ? 'md' : 'sm'} />
}

interface ActionButtonProps extends Omit<ButtonProps, 'label' | 'children'> {
  readonly action: MailAction
  /** What it acts on; without one it waits. */
  readonly message: MessageRow | undefined
  /** In place of the action's icon. */
  readonly children?: ReactNode
}

export function ActionButton({ action, message, children, ...props }: ActionButtonProps) {
  return (
    <ToolbarButton
      {...props}
      label={labelWithKey(action)}
      disabled={!message}
      // The second click of a double click would delete the next mail, too.
      data-once
      // Held, the Enter key would, too.
      onKeyDown={(event) => event.repeat && event.key === 'Enter' && event.preventDefault()}
      onClick={() => {
        if (message) action.onMail(message, unseenAnswers()).catch(toastError)
      }}
    >
      {children ?? <action.icon size={18} />}
    </ToolbarButton>
  )
}

interface ToolbarMenuProps {
  readonly button: ReactElement
  readonly children: ReactNode
}

/** A button with the menu that it opens. */
export function ToolbarMenu({ button, children }: ToolbarMenuProps) {
  return (
    <MenuRoot>
      <MenuTrigger>{button}</MenuTrigger>
      <MenuContent>{children}</MenuContent>
    </MenuRoot>
  )
}
