import { ChevronsDownUp, ChevronsUpDown } from 'lucide-react'
import type { SmartLabel } from '../../shared/insight.ts'
import { shownSubject } from '../../shared/shown-subject.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { Pill } from './pill.tsx'

interface ConversationHeaderProps {
  readonly subject: string
  readonly important: boolean
  readonly labels: readonly SmartLabel[]
  /** Absent where there is only one message. */
  readonly expandAll?: { readonly allOpen: boolean; readonly toggle: () => void }
}

/** What the conversation is about. */
export function ConversationHeader({ subject, important, labels, expandAll }: ConversationHeaderProps) {
  return (
    <header className="flex flex-col gap-2.5 pt-3 pb-4">
      <div className="flex items-start gap-3">
        <h1 dir="auto" className="wrap-anywhere min-w-0 flex-1 select-text font-semibold text-[22px] leading-[1.35]">
          {shownSubject(subject)}
        </h1>
        {expandAll && (
          <IconButton label={expandAll.allOpen ? 'Collapse all' : 'Expand all'} size="sm" onClick={expandAll.toggle}>
            {expandAll.allOpen ? <ChevronsDownUp size={17} /> : <ChevronsUpDown size={17} />}
          </IconButton>
        )}
      </div>
      {(important || labels.length > 0) && (
        <div className="flex flex-wrap gap-1.5">
          {important && <Pill>Important</Pill>}
          {labels.map(({ id, name, color }) => (
            <Pill key={id} color={color}>
              {name}
            </Pill>
          ))}
        </div>
      )}
    </header>
  )
}
