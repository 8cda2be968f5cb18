/*
 * Draws the row of tools for the draft: the instruction field, formatting, attaching, the
 * signature and discarding. Whether a button can be pressed comes from the compose store, while
 * changes to the text go through the editor passed in. The formatting toggles sit in a row of
 * their own that opens above the others.
 */
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { Bold, Italic, List, type LucideIcon, Paperclip, Signature, Trash2, Type } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '../../kit/icon-button.tsx'
import { useUi } from '../../state/ui.ts'
import { isEditable, isSending, useCompose } from '../compose-store.ts'
import { insertSignature } from '../insert-signature.ts'
import { discardComposer } from '../open-composer.ts'
import { useSignatures } from '../signatures.ts'
import { InstructionField } from './instruction-field.tsx'

interface AiBarProps {
  /** Null while it is being made. */
  readonly editor: Editor | null
  /**
   * Decides whose signature is inserted, and whose settings open when there is none.
   */
  readonly accountId: string
  readonly onAttach: () => void
}

/** What can be done to the text and with it. */
export function AiBar({ editor, accountId, onAttach }: AiBarProps) {
  const sending = useCompose(isSending)
  // Kept apart from the editor: if the user opens the row while the editor is still null, it
  // appears as soon as there is one.
  const [formatting, setFormatting] = useState(false)
  return (
    <div className="shrink-0 px-3 pb-2.5">
      {formatting && editor && <FormattingRow editor={editor} />}
      <div className="flex items-center gap-0.5">
        <InstructionField editor={editor} />
        <IconButton
          label="Formatting"
          active={formatting}
          aria-pressed={formatting}
          onClick={() => setFormatting(!formatting)}
        >
          <Type size={18} />
        </IconButton>
        <IconButton label="Add attachment (⌘⇧A)" disabled={sending} onClick={onAttach}>
          <Paperclip size={18} />
        </IconButton>
        <SignatureButton editor={editor} accountId={accountId} />
        <IconButton label="Discard draft" onClick={discardComposer}>
          <Trash2 size={18} />
        </IconButton>
      </div>
    </div>
  )
}

function SignatureButton({ editor, accountId }: Pick<AiBarProps, 'editor' | 'accountId'>) {
  const writable = useCompose(isEditable)
  // No signature and signatures not yet read both become an empty string, so the label and the
  // press below need only one test.
  const signature = useSignatures()?.[accountId]?.trim() ?? ''
  const press = () => {
    // With nothing to insert, the button leads to the place where a signature is written. With a
    // signature but no editor yet, a press does nothing.
    if (signature === '') useUi.getState().openSettings('composing', accountId)
    else if (editor) insertSignature(editor, signature)
  }
  return (
    <IconButton label={signature ? 'Insert signature' : 'Set up a signature'} disabled={!writable} onClick={press}>
      <Signature size={18} />
    </IconButton>
  )
}

interface Format {
  /**
   * The name under which the editor knows the mark or node, as `isActive` needs it.
   */
  readonly name: 'bold' | 'italic' | 'bulletList'
  readonly label: string
  readonly icon: LucideIcon
  readonly toggle: (editor: Editor) => void
}

/**
 * Each toggle calls `focus()` first, so that after the click the user can go on typing in the
 * text.
 */
const FORMATS: readonly Format[] = [
  { name: 'bold', label: 'Bold', icon: Bold, toggle: (editor) => editor.chain().focus().toggleBold().run() },
  { name: 'italic', label: 'Italic', icon: Italic, toggle: (editor) => editor.chain().focus().toggleItalic().run() },
  {
    name: 'bulletList',
    label: 'Bulleted list',
    icon: List,
    toggle: (editor) => editor.chain().focus().toggleBulletList().run()
  }
]

/**
 * A component of its own, since its hook needs an editor that exists, and hooks can't be called
 * under a condition.
 */
function FormattingRow({ editor }: { readonly editor: Editor }) {
  // Commands change a read-only editor, too, and what is on its way would no longer be what is shown.
  const writable = useCompose(isEditable)
  // The selector returns the very objects of `FORMATS`, so `includes` below can find them by
  // identity.
  const active = useEditorState({ editor, selector: () => FORMATS.filter(({ name }) => editor.isActive(name)) })
  return (
    <div role="toolbar" aria-label="Formatting" className="flex gap-0.5 pb-1">
      {FORMATS.map((format) => {
        const { name, label, icon: Icon, toggle } = format
        const isActive = active.includes(format)
        return (
          <IconButton
            key={name}
            label={label}
            active={isActive}
            aria-pressed={isActive}
            disabled={!writable}
            onClick={() => toggle(editor)}
          >
            <Icon size={17} />
          </IconButton>
        )
      })}
    </div>
  )
}
