/*
 * Answers label discovery without a model: it builds the seed mails, looks up by mail id the
 * labels each was written with, and keeps a default label when enough of the given mails carry it.
 */
import type { Bridge } from '../../bridge/bridge.ts'
import { DEFAULT_SMART_LABELS } from '../insights/labels/default-labels.ts'
import { buildSeedMessages } from './seed-mail.ts'

/** Finds those of the default labels that enough of the demo's mails were written with. */
export function createDemoLabelDiscovery(seedTime: number): Bridge['ai']['discoverLabels'] {
  return async ({ mails }) => {
    const seeded = new Map(buildSeedMessages(seedTime).map(({ id, labels }) => [id, labels]))
    const labelsOf = (mailId: string) => seeded.get(mailId) ?? []
    // Two mails are enough, or one when only one was given; a mail that isn't among the seeds
    // counts for no label.
    const labels = DEFAULT_SMART_LABELS.filter(
      (label) => mails.filter(({ id }) => labelsOf(id).includes(label.id)).length >= Math.min(2, mails.length)
    )
    const isKept = (labelId: string) => labels.some(({ id }) => id === labelId)
    return { labels, assignments: mails.map(({ id }) => ({ mailId: id, labels: labelsOf(id).filter(isKept) })) }
  }
}
