// Waits for the panel of the assistant.
import {
  type MouseEvent as ReactMouseEvent,
  type RefObject,
  useCallback,
  useEffect,
  useRef,
  useState,
} from "react"

export interface ResizablePanel<Panel extends HTMLElement> {
  readonly width: number
  readonly panelRef: RefObject<Panel | null>
  /** For the mouse-down of the panel's left edge. */
  readonly onDragStart: (event: ReactMouseEvent) => void
}

/** The width of a panel at the window's right edge, which the user drags. The screen is drawn once, at the end. */
export function useResizablePanel<Panel extends HTMLElement = HTMLDivElement>(
  startWidth: number,
  minWidth: number,
  maxWidth: number,
): ResizablePanel<Panel> {
  const [width, setWidth] = useState(startWidth)
  const panelRef = useRef<Panel | null>(null)
  const draggedWidth = useRef<number | null>(null)

  const onDragStart = useCallback(
    (event: ReactMouseEvent) => {
      event.preventDefault()
      draggedWidth.current = width
      showDragging(true)
    },
    [width],
  )

  useEffect(() => {
    const follow = (event: MouseEvent) => {
      if (draggedWidth.current === null) return
      draggedWidth.current = Math.min(maxWidth, Math.max(minWidth, window.innerWidth - event.clientX))
      if (panelRef.current) panelRef.current.style.width = `${draggedWidth.current}px`
    }
    const finish = () => {
      if (draggedWidth.current === null) return
      setWidth(draggedWidth.current)
      draggedWidth.current = null
      showDragging(false)
    }
    window.addEventListener("mousemove", follow)
    window.addEventListener("mouseup", finish)
    return () => {
      window.removeEventListener("mousemove", follow)
      window.removeEventListener("mouseup", finish)
      if (draggedWidth.current !== null) showDragging(false)
    }
  }, [minWidth, maxWidth])

  return { width, panelRef, onDragStart }
}

function showDragging(isDragging: boolean): void {
  document.body.style.cursor = isDragging ? "col-resize" : ""
  document.body.style.userSelect = isDragging ? "none" : ""
}
