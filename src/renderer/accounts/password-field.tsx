/*
 * Wraps an input and a button that switches it between hidden and readable text. The value stays
 * with the caller.
 */
import { Eye, EyeOff } from 'lucide-react'
import { type ComponentPropsWithRef, useState } from 'react'
import { IconButton } from '../kit/icon-button.tsx'
import { fieldClass } from '../kit/styles.ts'

/** A password whose typing can be checked. */
export function PasswordField(attributes: Omit<ComponentPropsWithRef<'input'>, 'type' | 'className'>) {
  // Local to the mounted field, so a new `key` hides the password again.
  const [visible, setVisible] = useState(false)
  // Attributes spread after the defaults can replace them, the label included; `type` and
  // `className` come later and can't be replaced.
  return (
    <div className="relative">
      <input
        aria-label="Password"
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        {...attributes}
        type={visible ? 'text' : 'password'}
        className={`${fieldClass} pr-12`}
      />
      <IconButton
        label={visible ? 'Hide password' : 'Show password'}
        size="sm"
        aria-pressed={visible}
        className="absolute top-1 right-1"
        onClick={() => setVisible(!visible)}
      >
        {visible ? <EyeOff size={17} /> : <Eye size={17} />}
      </IconButton>
    </div>
  )
}
