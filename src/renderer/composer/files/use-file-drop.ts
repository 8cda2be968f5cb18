import { type DragEvent, useRef, useState } from 'react'
import { attachFiles } from './attach-files.ts'
import { carriesFiles, filesFromDrop } from './dragged-files.ts'

/** Lets files be dropped anywhere on an element. Drags of text pass by. */
export function useFileDrop() {
  // Each inner element is entered and left, too; only the last leaving is one.
  const depth = useRef(0)
  const [dragging, setDragging] = useState(false)

  const enter = (levels: number) => {
    depth.current = Math.max(0, levels)
    setDragging(depth.current > 0)
  }
  const forFiles = (handle: (event: DragEvent) => void) => (event: DragEvent) => {
    if (carriesFiles(event.dataTransfer)) handle(event)
  }

  return {
    dragging,
    handlers: {
      onDragEnter: forFiles((event) => {
        event.preventDefault()
        enter(depth.current + 1)
      }),
      onDragOver: forFiles((event) => {
        event.preventDefault()
        event.dataTransfer.dropEffect = 'copy'
      }),
      onDragLeave: forFiles(() => enter(depth.current - 1)),
      onDrop: forFiles((event) => {
        event.preventDefault()
        enter(0)
        const { files, folders } = filesFromDrop(event.dataTransfer)
        void attachFiles(files, folders)
      })
    }
  }
}
