import { type DragEvent, useRef, useState } from "react"

/** Takes files that are dropped on an element; without a taker they are turned away. */
export function useFileDrop(onFiles: ((files: readonly File[]) => void) | undefined) {
  const [isOver, setIsOver] = useState(false)
  /** The pointer enters a child before it leaves the parent. */
  const depth = useRef(0)

  const withFiles = (react: (event: DragEvent) => void) => (event: DragEvent) => {
    if (!event.dataTransfer.types.includes("Files")) return
    // The browser would otherwise leave the application and open the file.
    event.preventDefault()
    react(event)
  }
  const move = (step: 1 | -1) =>
    withFiles(() => {
      depth.current += step
      setIsOver(depth.current > 0)
    })

  return {
    isOver: isOver && onFiles !== undefined,
    dropTarget: {
      onDragEnter: move(1),
      onDragLeave: move(-1),
      onDragOver: withFiles(event => {
        event.dataTransfer.dropEffect = onFiles ? "copy" : "none"
      }),
      onDrop: withFiles(event => {
        depth.current = 0
        setIsOver(false)
        onFiles?.([...event.dataTransfer.files])
      }),
    },
  }
}
