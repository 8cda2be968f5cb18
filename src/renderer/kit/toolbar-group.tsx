/*
 * Lays its children out in one rounded row that assistive tools see as a toolbar named by `label`.
 * Key presses inside bubble up to the row, where a single handler takes them.
 */
import type { ReactNode } from 'react'
import { stepWithArrows } from './step-with-arrows.ts'

interface ToolbarGroupProps {
  readonly label: string
  readonly children: ReactNode
}

/** Icon buttons that belong together, on one pill, with hairlines between them. */
export function ToolbarGroup({ label, children }: ToolbarGroupProps) {
  // Every child but the first draws its hairline as its own `before` element, so buttons must be
  // direct children: a wrapper around several would get one line for them all.
  return (
    <div
      role="toolbar"
      aria-label={label}
      onKeyDown={stepWithArrows}
      className="no-drag flex items-center rounded-full border-[0.5px] border-line bg-glass p-0.5 shadow-soft [&>*+*]:ml-0.5 [&>*+*]:before:absolute [&>*+*]:before:-left-px [&>*+*]:before:h-4 [&>*+*]:before:w-px [&>*+*]:before:bg-line [&>*]:relative"
    >
      {children}
    </div>
  )
}
