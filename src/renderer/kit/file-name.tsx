import { extensionOf } from '../../shared/safe-filename.ts'

interface FileNameProps {
  readonly name: string
  readonly className?: string
}

/** A file's name in one line. What doesn't fit goes from its middle: its end tells what opening it will do. */
export function FileName({ name, className = '' }: FileNameProps) {
  const extension = extensionOf(name)
  return (
    <span className={`flex ${className}`}>
      <span className="truncate">{name.slice(0, name.length - extension.length)}</span>
      <span className="shrink-0">{extension}</span>
    </span>
  )
}
