import { Search, X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { IconButton } from './icon-button.tsx'

interface SearchFieldProps {
  readonly label: string
  readonly placeholder?: string
  readonly search: string
  readonly onSearch: (search: string) => void
  /** Its least and its greatest width. */
  readonly className: string
}

/** A pane's search; the window's search command leads here. */
export function SearchField({ label, placeholder = label, search, onSearch, className }: SearchFieldProps) {
  const input = useRef<HTMLInputElement>(null)

  useEffect(() => {
    const focus = () => input.current?.focus()
    window.addEventListener('pelliwick:focus-search', focus)
    return () => window.removeEventListener('pelliwick:focus-search', focus)
  }, [])

  return (
    <label
      className={`no-drag flex h-10 flex-1 items-center gap-2 rounded-full border border-transparent bg-fill pr-1.5 pl-3.5 transition-colors focus-within:border-accent ${className}`}
    >
      <Search aria-hidden size={17} className="shrink-0 text-muted" />
      <input
        ref={input}
        aria-label={label}
        placeholder={placeholder}
        value={search}
        onChange={({ target }) => onSearch(target.value)}
        onKeyDown={(event) => {
          // An input method takes it to give up its own suggestion.
          if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
          event.preventDefault()
          onSearch('')
          input.current?.blur()
        }}
        className="min-w-0 flex-1 select-text text-ellipsis bg-transparent focus:outline-hidden placeholder:text-muted"
      />
      {search !== '' && (
        <IconButton label="Clear search" className="size-7 text-muted" onClick={() => onSearch('')}>
          <X size={15} />
        </IconButton>
      )}
    </label>
  )
}
