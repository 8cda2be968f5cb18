import { Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { AI_LABEL_LIMITS } from '../../../shared/ai-limits.ts'
import type { SmartLabel } from '../../../shared/insight.ts'
import { IconButton } from '../../kit/icon-button.tsx'
import { SmartLabelIcon } from '../../kit/icons.tsx'
import { FOCUS_RING, rowSeparator } from '../../kit/styles.ts'
import { undoAtOnce } from '../../kit/undo-at-once.ts'
import { toastError } from '../../state/toast-error.ts'
import { db } from '../../store/database.ts'
import { editSmartLabel } from '../../store/labels.ts'
import { removeLabel } from './label-actions.ts'

type Words = Partial<Pick<SmartLabel, 'name' | 'description'>>

const inlineField = `w-full select-text rounded-md px-1.5 py-0.5 transition-colors hover:bg-fill focus:bg-surface ${FOCUS_RING}`

/** A label, saved at every key. */
export function LabelRow({ label }: { readonly label: SmartLabel }) {
  // The stored label lags behind the keys: fields bound to it would lose letters and their caret.
  const [typed, setTyped] = useState<Words>({})
  const { id, name, description, color } = { ...label, ...typed }
  const lastName = useRef(name)
  const isNameless = ({ name }: Words) => name?.trim() === ''
  const edit = (words: Words) => {
    setTyped({ ...typed, ...words })
    // Only the field is ever empty.
    const kept = isNameless(words) ? { name: lastName.current } : words
    editSmartLabel(db, id, kept).catch(toastError)
  }
  return (
    <div className={`flex items-start gap-2 py-2.5 ${rowSeparator}`}>
      <span className="mt-0.5">
        <SmartLabelIcon color={color} />
      </span>
      <div className="flex min-w-0 flex-1 flex-col">
        <input
          aria-label="Label name"
          value={name}
          maxLength={AI_LABEL_LIMITS.name}
          onFocus={() => {
            lastName.current = name
          }}
          onChange={({ target }) => edit({ name: target.value })}
          onBlur={() => isNameless({ name }) && edit({ name: lastName.current })}
          className={`${inlineField} text-ellipsis font-medium`}
        />
        <textarea
          ref={undoAtOnce}
          aria-label="Label description"
          rows={1}
          value={description}
          maxLength={AI_LABEL_LIMITS.description}
          onChange={({ target }) => edit({ description: target.value })}
          className={`${inlineField} field-sizing-content resize-none text-muted text-sm`}
        />
      </div>
      <IconButton
        label={`Delete ${name}`}
        size="sm"
        className="-mt-1 text-muted"
        // Held, the Enter key would delete the next label, too.
        onKeyDown={(event) => event.repeat && event.key === 'Enter' && event.preventDefault()}
        onClick={() => void removeLabel(id).catch(toastError)}
      >
        <Trash2 size={16} />
      </IconButton>
    </div>
  )
}
