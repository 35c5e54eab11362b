/*
 * Renders a section whose header button folds its content away. The open state decides whether the
 * content is mounted at all, and an effect tied to that state attaches a wheel listener to the
 * scrolling box while it exists.
 */
import { ChevronRight } from "lucide-react"
import { type ReactNode, useEffect, useRef, useState } from "react"
import { classNames } from "../ui/classNames.ts"

interface CollapsiblePanelProps {
  readonly title: string
  readonly actions?: ReactNode
  readonly defaultOpen?: boolean
  /** Off for content whose parts scroll in themselves. */
  readonly isScrolling?: boolean
  readonly children: ReactNode
}

/** A titled panel that folds away; long content scrolls inside it. */
export function CollapsiblePanel({
  title,
  actions,
  defaultOpen = true,
  isScrolling = true,
  children,
}: CollapsiblePanelProps) {
  // `defaultOpen` counts only for the first render; after that the user's clicks alone decide.
  const [isOpen, setOpen] = useState(defaultOpen)
  const content = useRef<HTMLDivElement>(null)
  const contentId = `panel-content-${title}`

  // The scroll box exists only while the panel is open, so the listener has to be attached anew
  // after each unfolding; hence `isOpen` among the dependencies.
  useEffect(() => {
    const element = content.current
    if (!isOpen || !isScrolling || !element) return
    // The views around scroll on only when this one has reached its end.
    const keepWheel = (event: WheelEvent) => {
      const { scrollTop, scrollHeight, clientHeight } = element
      // The tolerance of one pixel is for a fractional `scrollTop`: with 900 of content in a box
      // of 600, 299.5 leaves 0.5 and counts as the end. Content that fits is at its end both ways,
      // so its wheel events pass on.
      const isAtEnd = event.deltaY < 0 ? scrollTop === 0 : scrollHeight - scrollTop - clientHeight < 1
      if (!isAtEnd) event.stopPropagation()
    }
    element.addEventListener("wheel", keepWheel)
    return () => element.removeEventListener("wheel", keepWheel)
  }, [isOpen, isScrolling])

  // The outer element with the id stays while folded, so `aria-controls` keeps its target. The
  // children are unmounted, and state they hold themselves is lost.
  return (
    <section aria-label={title} className="border-line not-last:border-b">
      <div className="flex h-8 items-center gap-2 bg-surface pr-3">
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={contentId}
          onClick={() => setOpen(!isOpen)}
          className={classNames(
            "flex h-full min-w-0 items-center gap-1.5 px-3 text-left font-medium hover:bg-hover focus-visible:-outline-offset-2",
            // Actions stand behind the title.
            !actions && "flex-1",
          )}
        >
          <ChevronRight
            size={14}
            aria-hidden
            className={classNames("shrink-0 text-faint transition-transform", isOpen && "rotate-90")}
          />
          <span className="truncate">{title}</span>
        </button>
        {actions}
      </div>
      <div id={contentId}>
        {isOpen && (
          <div ref={content} className={classNames("pb-1.5", isScrolling && "max-h-[600px] overflow-y-auto")}>
            {children}
          </div>
        )}
      </div>
    </section>
  )
}
