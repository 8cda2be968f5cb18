import { languageTag } from '../state/languages.ts'
import { SkeletonLines } from './skeleton-lines.tsx'
import type { Translation } from './translations.ts'

/** The translated text of a mail, as far as it has come. */
export function TranslatedBody({ translation: { language, parts, status } }: { readonly translation: Translation }) {
  const paragraphs = parts.flatMap((part) => part.split(/\n{2,}/))
  return (
    <div lang={languageTag(language)} className="flex select-text flex-col gap-4 text-[15px] leading-[1.65]">
      {paragraphs.map((paragraph, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: parts are only ever added at the end.
        <p key={index} dir="auto" className="wrap-anywhere whitespace-pre-line">
          {paragraph}
        </p>
      ))}
      {status === 'translating' && <SkeletonLines label="Translating" widths={[92, 76, 84]} />}
    </div>
  )
}
