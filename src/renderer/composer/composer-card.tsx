import type { Editor } from '@tiptap/core'
import { Paperclip } from 'lucide-react'
import { motion, useIsPresent } from 'motion/react'
import { type FocusEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { isTyping } from '../kit/is-typing.ts'
import { BELOW_NOTICES, linkButton } from '../kit/styles.ts'
import { useApp } from '../state/app.ts'
import { isAttachShortcut } from './body-editor.ts'
import type { ComposeDraft } from './compose-draft.ts'
import { ComposeEditor } from './compose-editor.tsx'
import { isEditable, isSending, useCompose } from './compose-store.ts'
import { ComposerFields } from './composer-fields.tsx'
import { ComposerHeader } from './composer-header.tsx'
import { composerMinHeight, FIT_MAX_HEIGHT, FIXED_MAX_HEIGHT } from './composer-height.ts'
import { ComposerResizeHandle } from './composer-resize-handle.tsx'
import { DraftWarnings } from './draft-warnings.tsx'
import { SelectionToolbar } from './edits/selection-toolbar.tsx'
import { attachFiles } from './files/attach-files.ts'
import { AttachmentChips } from './files/attachment-chips.tsx'
import { useFileDrop } from './files/use-file-drop.ts'
import { MinimizedBar } from './minimized-bar.tsx'
import { MODE_LABEL } from './modes.ts'
import { QuotedMail } from './quoted-mail.tsx'
import { sendComposer } from './sending/send-composer.ts'
import { AiBar } from './writing/ai-bar.tsx'
import { startAiDraft } from './writing/ai-draft.ts'
import { ComposeOptions } from './writing/compose-options.tsx'

interface ComposerCardProps {
  /** Handed in, so that the card still has one while it leaves the screen. */
  readonly draft: ComposeDraft
  readonly fill: boolean
}

/** The draft that was shown last. Whoever looks elsewhere meanwhile writes on where they were. */
let shownId: string | undefined

/** The draft with all that can be done to it. */
export function ComposerCard({ draft, fill }: ComposerCardProps) {
  const layout = useCompose(({ layout }) => layout)
  const setLayout = useCompose(({ setLayout }) => setLayout)
  const sending = useCompose(isSending)
  const editable = useCompose(isEditable)
  const height = useApp(({ prefs }) => prefs.composerHeight)
  const card = useRef<HTMLDivElement>(null)
  const picker = useRef<HTMLInputElement>(null)
  const toField = useRef<HTMLInputElement>(null)
  const lastField = useRef<HTMLElement>(null)
  const [editor, setEditor] = useState<Editor | null>(null)
  const { dragging, handlers } = useFileDrop()

  // Notices float above the card. One that shows while it fades out would drop down once it is gone.
  const belowNotices = useIsPresent() ? BELOW_NOTICES : ''
  const minimized = layout === 'minimized'
  const fills = fill || layout === 'expanded'
  const hasAttachments = draft.attachments.length > 0
  const minHeight = composerMinHeight({ cc: draft.showCc, bcc: draft.showBcc, attachments: hasAttachments })

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each draft; what is typed later doesn't move the cursor.
  useEffect(() => {
    // One that was tried already comes back by itself, while the user may be typing for something else.
    if (!editor || draft.messageId !== undefined) return
    if (draft.id === shownId && draft.text !== '') editor.commands.focus()
    else if (draft.to.trim() === '') toField.current?.focus()
    else editor.commands.focus('start')
    shownId = draft.id
  }, [draft.id, editor])

  // What is typed while the letter is on its way is meant for something else, and must not get into one that comes back.
  useEffect(
    () =>
      useCompose.subscribe((state, previous) => {
        if (isSending(state) !== isSending(previous) && card.current?.contains(document.activeElement))
          card.current.focus({ preventScroll: true })
      }),
    []
  )

  /** Puts the cursor back to where it was. */
  const goOnWriting = () => {
    const field = lastField.current
    if (field?.matches('input:enabled') && field.isConnected) field.focus({ preventScroll: true })
    // While the AI writes, the editor itself takes no focus, and the letters typed next would be shortcuts.
    else if (useCompose.getState().ai.status === 'streaming') editor?.view.dom.focus({ preventScroll: true })
    else editor?.view.focus()
  }
  const restore = () => {
    setLayout('docked')
    // Once the card shows.
    requestAnimationFrame(goOnWriting)
  }
  // Whoever clicks a button or beside the fields writes on: the letters would be lost, or be shortcuts.
  const takeFocus = (event: FocusEvent<HTMLElement>) => {
    const { target, currentTarget } = event
    // A menu opens while its button is pressed, and has the keyboard until it closes.
    if (!currentTarget.contains(target)) return
    // The text is a place to write also while it is the AI's.
    if (isTyping(target) || target === editor?.view.dom) lastField.current = target
    else if (currentTarget.matches(':active')) {
      // A click beside selected text lets go of it.
      if (target === currentTarget) editor?.commands.setTextSelection(editor.state.selection.to)
      goOnWriting()
    }
  }
  const pickFiles = () => picker.current?.click()
  // The file dialog gives the keyboard back, and the writer goes on with the text.
  const pressPaperclip = () => {
    editor?.view.focus()
    pickFiles()
  }
  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Tab' && !event.shiftKey) goToNextField(event)
    if (isSendShortcut(event)) void sendComposer()
    if (!isAttachShortcut(event.nativeEvent) || sending) return
    event.preventDefault()
    pickFiles()
  }

  return (
    <>
      <motion.div
        ref={card}
        role="dialog"
        tabIndex={-1}
        aria-label={MODE_LABEL[draft.mode]}
        hidden={minimized}
        initial={{ opacity: 0, y: 24 }}
        animate={{ opacity: 1, y: 0 }}
        exit={{ opacity: 0, y: 24 }}
        transition={{ duration: 0.2, ease: 'easeOut' }}
        style={fills ? {} : cardSize(minHeight, height)}
        className={`no-drag relative mx-3 mb-4 flex flex-col rounded-3xl border-[0.5px] border-line bg-surface shadow-float outline-hidden ${fills ? 'min-h-0 flex-1' : `shrink-0 ${belowNotices}`}`}
        onKeyDown={pressKey}
        onFocus={takeFocus}
        // After a letter that couldn't be sent the card has the keyboard already, and a click would bring it no focus.
        onMouseDown={({ currentTarget }) => currentTarget === document.activeElement && currentTarget.blur()}
        {...handlers}
      >
        {!fills && <ComposerResizeHandle card={card} minHeight={minHeight} />}
        <input
          ref={picker}
          type="file"
          multiple
          hidden
          onChange={({ target }) => {
            void attachFiles(Array.from(target.files ?? []))
            // Or choosing the same file again would be no change.
            target.value = ''
          }}
        />
        <div className="flex min-h-0 flex-1 scroll-pb-14 flex-col overflow-y-auto rounded-3xl">
          <ComposerHeader draft={draft} fill={fill} toField={toField} />
          <ComposerFields draft={draft} editor={editor} />
          <DraftWarnings draft={draft} />
          <ComposerBody draft={draft} fills={fills} editor={editor} onEditor={setEditor} />
          <AttachmentChips attachments={draft.attachments} />
          <ComposeOptions draft={draft} />
          {/* In a low window the rest scrolls behind it. */}
          <div className={`bottom-0 bg-surface [@media(min-height:400px)]:sticky ${fills ? belowNotices : ''}`}>
            <AiBar editor={editor} accountId={draft.accountId} onAttach={pressPaperclip} />
          </div>
        </div>
        {dragging && <DropOverlay />}
      </motion.div>
      {editor && editable && !minimized && <SelectionToolbar editor={editor} />}
      {minimized && <MinimizedBar draft={draft} onRestore={restore} />}
    </>
  )
}

/** As high as the user made it, else as high as its text; always with part of the mail above it in view. */
function cardSize(minHeight: number, height: number | null) {
  return {
    minHeight: `min(${minHeight}px, ${FIXED_MAX_HEIGHT})`,
    maxHeight: height === null ? FIT_MAX_HEIGHT : FIXED_MAX_HEIGHT,
    ...(height !== null && { height })
  }
}

interface ComposerBodyProps {
  readonly draft: ComposeDraft
  readonly fills: boolean
  readonly editor: Editor | null
  readonly onEditor: (editor: Editor | null) => void
}

function ComposerBody({ draft, fills, editor, onEditor }: ComposerBodyProps) {
  const streaming = useCompose(({ ai }) => ai.status === 'streaming')
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a larger target for the editor inside, which has the keys.
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above.
    <div
      className="relative min-h-12 flex-auto cursor-text overflow-y-auto px-4 pt-3 pb-2"
      onClick={({ target }) => {
        // A click into the text has put the cursor there already, and selecting some may end beside it.
        if (target instanceof Element && !target.closest('[data-selection-managed]') && editor?.state.selection.empty)
          editor.commands.focus('end')
      }}
    >
      <ComposeEditor roomy={fills} onEditor={onEditor} />
      {isBlank(draft) && !streaming && <EmptyHint />}
      {draft.quoted && <QuotedMail quoted={draft.quoted} block={fills} />}
    </div>
  )
}

/** Lies over the editor's first line, but follows it for the Tab key. */
function EmptyHint() {
  return (
    <p className="pointer-events-none absolute top-3 text-muted">
      Start typing or{' '}
      <button
        type="button"
        className={`pointer-events-auto ${linkButton}`}
        onClick={(event) => {
          event.stopPropagation()
          void startAiDraft('')
        }}
      >
        write with AI
      </button>
    </p>
  )
}

/** An empty list has no text either, but its bullet shows. */
function isBlank({ text, html }: ComposeDraft): boolean {
  return text.trim() === '' && !/<(?:li|blockquote|table)\b/.test(html)
}

function DropOverlay() {
  return (
    <div className="pointer-events-none absolute inset-0 z-10 grid place-items-center rounded-3xl border-2 border-accent border-dashed bg-menu">
      <span className="flex items-center gap-2.5 font-semibold text-accent-ink">
        <Paperclip aria-hidden size={20} />
        Drop files to attach
      </span>
    </div>
  )
}

/** Whoever has written an address goes on to the next field, past the choice of the sender: one comes there going back. */
function goToNextField(event: KeyboardEvent<HTMLElement>): void {
  const { currentTarget, target } = event
  if (!(target instanceof HTMLInputElement)) return
  const fields = Array.from(currentTarget.querySelectorAll<HTMLInputElement>('input:not([type="file"], form *)'))
  const next = fields.includes(target) && fields[fields.indexOf(target) + 1]
  if (!next) return
  event.preventDefault()
  next.focus()
}

/** The text sends by itself, and what is written to the AI is no letter. */
function isSendShortcut({ nativeEvent, target }: KeyboardEvent<HTMLElement>): boolean {
  const { key, metaKey, ctrlKey, isComposing, repeat, defaultPrevented } = nativeEvent
  if (key !== 'Enter' || !(metaKey || ctrlKey) || isComposing || repeat || defaultPrevented) return false
  return !(target as Element).closest('form, button')
}
