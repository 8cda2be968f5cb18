import { CircleAlert } from 'lucide-react'
import { memo } from 'react'
import { visibleText } from '../../../shared/text.ts'
import { displayName, formatAddress, parseAddressList } from '../../kit/people.ts'

interface PersonChipProps {
  readonly id: string
  readonly place: number
  readonly text: string
  readonly isChosen: boolean
}

/** Someone whom the letter goes to, or text that it can't go to. Keys and clicks are the field's. */
export const PersonChip = memo(function PersonChip({ id, place, text, isChosen }: PersonChipProps) {
  const [address] = parseAddressList(text).addresses
  const isNamed = visibleText(address?.name ?? '').trim() !== ''
  const title = address ? formatAddress(address) : `Invalid address: ${text}`
  return (
    <button
      type="button"
      id={id}
      value={place}
      tabIndex={-1}
      title={title}
      aria-label={title}
      aria-pressed={isChosen}
      className={`mr-1 flex h-7 max-w-[calc(100%-4px)] items-center gap-1 rounded-full px-2.5 aria-pressed:bg-accent aria-pressed:text-white forced-colors:aria-pressed:border-2 ${address ? 'bg-fill' : 'bg-danger-soft text-danger'}`}
    >
      {!address && <CircleAlert aria-hidden size={14} className="shrink-0" />}
      {/* Without a name, only the whole address tells who it is. */}
      <span className="truncate">{address && isNamed ? displayName(address) : (address?.email ?? text)}</span>
    </button>
  )
})
