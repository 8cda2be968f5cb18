import { useUi } from '../state/ui.ts'
import { useCompose } from './compose-store.ts'

/** The reader shows the open mail, and the draft that is being written. */
export function useReaderOpen(): boolean {
  const hasMail = useUi(({ selectedMailId }) => selectedMailId !== null)
  const hasDraft = useCompose(({ draft }) => draft !== null)
  return hasMail || hasDraft
}
