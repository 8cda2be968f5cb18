import { AnimatePresence } from 'motion/react'
import { lazy, Suspense } from 'react'
import { useCompose } from './compose-store.ts'

/** Comes with the editor, which the first screen doesn't need. */
const loadCard = () => import('./composer-card.tsx')
const ComposerCard = lazy(async () => ({ default: (await loadCard()).ComposerCard }))

// Or what is typed right after the first "r" would come before there is anywhere to write.
requestIdleCallback(() => {
  loadCard().catch(() => {
    // Opening a draft tries again, and tells.
  })
})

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
