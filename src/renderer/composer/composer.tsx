import { AnimatePresence } from 'motion/react'
import { Suspense } from 'react'
import { fetchedInIdle } from '../kit/fetched-in-idle.tsx'
import { useCompose } from './compose-store.ts'

/** Comes with the editor, which the first screen doesn't need. */
const ComposerCard = fetchedInIdle(async () => (await import('./composer-card.tsx')).ComposerCard)

interface ComposerProps {
  /** There is no conversation beside it: the card takes all the room. */
  readonly fill?: boolean
}

/** The open draft, at the bottom of the reader. Its parent is the area that it may fill. */
export function Composer({ fill = false }: ComposerProps) {
  const draft = useCompose(({ draft }) => draft)
  return (
    <AnimatePresence>
      {draft && (
        <Suspense key="composer">
          <ComposerCard draft={draft} fill={fill} />
        </Suspense>
      )}
    </AnimatePresence>
  )
}
