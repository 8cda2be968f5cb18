import {
  File,
  FileArchive,
  FileAudio,
  FileImage,
  FileSpreadsheet,
  FileText,
  FileVideo,
  type LucideIcon
} from 'lucide-react'
import type { AttachmentMeta } from '../../shared/mail-message.ts'
import { LABEL_TONES } from './label-colors.ts'

export interface FileIcon {
  readonly icon: LucideIcon
  /** A colour for the icon. */
  readonly tint: string
}

interface Rule extends FileIcon {
  readonly type: RegExp
  readonly name?: RegExp
}

/** The first that fits counts: the type of an Office spreadsheet also says "document". */
const RULES: readonly Rule[] = [
  { type: /^application\/pdf$/, name: /\.pdf$/, icon: FileText, tint: LABEL_TONES.red.stroke },
  { type: /^image\//, icon: FileImage, tint: LABEL_TONES.purple.stroke },
  { type: /^audio\//, icon: FileAudio, tint: LABEL_TONES.orange.stroke },
  { type: /^video\//, icon: FileVideo, tint: LABEL_TONES.orange.stroke },
  {
    type: /sheet|excel|csv/,
    name: /\.(?:xlsx?|csv|numbers)$/,
    icon: FileSpreadsheet,
    tint: LABEL_TONES.green.stroke
  },
  { type: /zip|compressed|tar|rar|7z/, icon: FileArchive, tint: 'var(--muted)' },
  { type: /word|document|presentation|powerpoint|text\//, icon: FileText, tint: 'var(--accent-ink)' }
]

const OTHER: FileIcon = { icon: File, tint: 'var(--muted)' }

/** How a file is drawn in a list of attachments. */
export function fileIcon({ contentType, filename }: Pick<AttachmentMeta, 'contentType' | 'filename'>): FileIcon {
  const type = contentType.toLowerCase()
  const name = filename.toLowerCase()
  return RULES.find((rule) => rule.type.test(type) || rule.name?.test(name)) ?? OTHER
}
