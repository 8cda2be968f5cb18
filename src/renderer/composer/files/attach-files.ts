import { newId } from '../../state/new-id.ts'
import { useUi } from '../../state/ui.ts'
import type { PickedFile } from '../compose-draft.ts'
import { isSending, useCompose } from '../compose-store.ts'
import { pickWithinLimits } from './pick-within-limits.ts'

const FOLDER_MESSAGE = 'Folders can’t be attached. Compress the folder first.'
const WHILE_SENDING_MESSAGE = 'The message is being sent. Attach files to a new message instead.'

const UNNAMED = 'attachment'

let readings = 0

/** Whether files are still being read, for whichever draft. */
export function isAttaching(): boolean {
  return readings > 0
}

/** Attaches what fits and can be read, and names in one notice what could not be attached. */
export async function attachFiles(files: readonly File[], folders = 0): Promise<void> {
  const { draft } = useCompose.getState()
  if (!draft) return
  if (isSending({ draft })) return showProblems([WHILE_SENDING_MESSAGE])

  // By the sizes that the system tells, so that nothing is read which can't fit.
  const picked = pickWithinLimits(files, draft.attachments, ({ name }) => name || UNNAMED)
  const { attachments, problems } = await readFiles(picked.accepted)

  const current = useCompose.getState().draft
  if (current?.id !== draft.id) return
  // Again by what was read: a file may have grown, and others may have been attached meanwhile.
  const fitting = pickWithinLimits(attachments, current.attachments, ({ filename }) => filename)
  useCompose.getState().addAttachments(draft.id, fitting.accepted)
  showProblems([...(folders > 0 ? [FOLDER_MESSAGE] : []), ...picked.problems, ...problems, ...fitting.problems])
}

async function readFiles(
  files: readonly File[]
): Promise<{ readonly attachments: readonly PickedFile[]; readonly problems: readonly string[] }> {
  readings++
  const results = await Promise.allSettled(files.map(readFile))
  readings--
  return {
    attachments: results.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : [])),
    problems: results.flatMap(({ status }, index) =>
      status === 'rejected' ? [`Could not read ${files[index]?.name || 'the file'}.`] : []
    )
  }
}

async function readFile(file: File): Promise<PickedFile> {
  const content = new Uint8Array(await file.arrayBuffer())
  return {
    id: newId('att'),
    kind: 'file',
    // Others see a Mac's "が" as two characters.
    filename: file.name.normalize('NFC') || UNNAMED,
    contentType: file.type,
    size: content.length,
    content
  }
}

function showProblems(problems: readonly string[]): void {
  const [first, ...others] = problems
  if (first === undefined) return
  const more = others.length > 0 ? ` (${others.length} more not attached)` : ''
  useUi.getState().pushToast({ message: first + more, tone: 'error' })
}
