import { useCompose } from '../composer/compose-store.ts'

/** Marks the open draft as being on its way, without sending anything. */
export function startSending(): void {
  const { draft, restate } = useCompose.getState()
  if (draft) restate({ ...draft, sendingSince: Date.now() })
}
