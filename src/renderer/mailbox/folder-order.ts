import type { MailFolder, SpecialUse } from '../../shared/mail-message.ts'
import { SPECIAL_NAMES } from './folder-names.ts'

export interface OrderedFolder extends MailFolder {
  /** How many of its parents are listed above it. */
  readonly depth: number
}

const SPECIAL_ORDER = Object.keys(SPECIAL_NAMES)

const NOT_DESTINATIONS: readonly (SpecialUse | undefined)[] = ['drafts', 'flagged', 'all']

const byName = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true })

/** Special folders first, then the others as a tree. */
export function orderFolders(folders: readonly MailFolder[]): OrderedFolder[] {
  const special = SPECIAL_ORDER.flatMap((use) => folders.filter(({ specialUse }) => specialUse === use))
  const regular = folders.filter(({ specialUse }) => specialUse === undefined).sort(byTreePath)
  const paths = new Set(regular.map(({ path }) => path))
  const inbox = special.find(({ specialUse }) => specialUse === 'inbox')
  return [
    ...special.map((folder) => ({ ...folder, depth: 0 })),
    ...regular.map((folder) => {
      const parents = ancestorPaths(folder)
      const nearest = parents.findLastIndex((path) => paths.has(path) || path === inbox?.path)
      // “2021” of the archive and “2021” of a parent that holds no mail would be one name for two folders.
      const isShared = regular.some(({ path, name }) => name === folder.name && path !== folder.path)
      const unseen = isShared ? segments(folder).slice(nearest + 1, -1) : []
      return {
        ...folder,
        name: [...unseen, folder.name].join('/'),
        depth: parents.filter((path) => paths.has(path)).length
      }
    })
  ]
}

/** Orders folders so that a parent comes right before its children. */
export function byTreePath(one: MailFolder, other: MailFolder): number {
  const [names, otherNames] = [segments(one), segments(other)]
  for (const [index, name] of names.entries()) {
    const otherName = otherNames[index]
    const order = otherName === undefined ? 1 : byName.compare(name, otherName)
    if (order !== 0) return order
  }
  return names.length - otherNames.length
}

/** Outermost first. */
export function ancestorPaths(folder: MailFolder): string[] {
  const names = segments(folder)
  return names.slice(1).map((_, index) => names.slice(0, index + 1).join(folder.delimiter))
}

function segments({ path, delimiter }: MailFolder): string[] {
  return delimiter === '' ? [path] : path.split(delimiter)
}

export function isMoveDestination({ specialUse }: MailFolder): boolean {
  return !NOT_DESTINATIONS.includes(specialUse)
}
