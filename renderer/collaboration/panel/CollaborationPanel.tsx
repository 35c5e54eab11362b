/*
 * Draws a movable window with the connection state in its header and the change feed of one
 * ontology below. Whether it is expanded and whether a change is selected give the stage, which
 * sets the size and, through `usePlace`, the position. The feed reports its selection through
 * `onDetail`, and so a selected change makes the panel larger. `usePlace` holds the place in
 * state, corrects it on a new stage, a drag or a window resize, and writes it to the local store
 * for the next start.
 */
import { ChevronDown, ChevronUp, GripHorizontal, Users } from "lucide-react"
import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from "react"
import { localStore } from "../../core/browserStorage.ts"
import { readField } from "../../core/readField.ts"
import { Badge } from "../../ui/Badge.tsx"
import { classNames } from "../../ui/classNames.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { useCollaboration } from "../CollaborationContext.tsx"
import { ActivityFeed } from "./ActivityFeed.tsx"
import {
  draggedPlace,
  firstPlace,
  type PanelStage,
  type Place,
  panelSizes,
  placeFor,
  placeInside,
} from "./panelPlace.ts"

/**
 * Only x is read back from here; y is worked out from the window's height at the next start.
 */
const placeKey = "collaborationPanelPosition"
const firstPlaceKey = "collaborationPanelCollapsedPosition"

/** A small window over the editor: who works on the ontology, and what was changed in it. */
export function CollaborationPanel({ projectId }: { readonly projectId?: string | undefined }) {
  const { connected } = useCollaboration().state
  const [isExpanded, setExpanded] = useState(false)
  /** The id of the change that is shown. */
  const [detail, setDetail] = useState<string | null>(null)
  // Collapsing comes before a selection, and `detail` is kept meanwhile, so expanding again
  // returns to the change that was shown.
  const stage: PanelStage = !isExpanded ? "collapsed" : detail ? "detail" : "feed"
  const { panel, place, isDragging, startDrag } = usePlace(stage, detail)
  const { width, height } = panelSizes[stage]
  const toggle = () => setExpanded(isExpanded => !isExpanded)

  return (
    <section
      ref={panel}
      aria-label="Collaboration"
      style={{
        left: place.x,
        top: place.y,
        width,
        height: isExpanded ? height : undefined,
      }}
      className="fixed z-[900] flex max-h-[calc(100vh-40px)] max-w-[calc(100vw-40px)] flex-col overflow-hidden rounded-lg border border-line-strong bg-raised shadow-raised"
    >
      <header
        data-takes-clicks
        className="relative flex h-[52px] shrink-0 cursor-pointer items-center gap-2 px-3 pt-1 select-none"
        onClick={event => {
          // Clicks on the header's button bubble up to here. Without this check the button would
          // toggle twice and change nothing, and letting go of the grip could toggle the panel,
          // too.
          if (!isControl(event)) toggle()
        }}
      >
        <span
          data-grip
          title="Drag to move panel"
          onMouseDown={startDrag}
          className={classNames(
            "absolute top-0 left-1/2 -translate-x-1/2 px-3 text-faint",
            isDragging ? "cursor-grabbing" : "cursor-grab",
          )}
        >
          <GripHorizontal size={13} aria-hidden />
        </span>
        <Users size={15} aria-hidden className="shrink-0 text-muted" />
        <h2 className="min-w-0 flex-1 truncate font-medium">Collaboration</h2>
        <Badge tone={connected ? "success" : "neutral"}>{connected ? "Live" : "Offline"}</Badge>
        <IconButton
          // The panel stands at the end of the page, far from the button that opens it.
          autoFocus
          size="small"
          label={isExpanded ? "Collapse" : "Expand"}
          aria-expanded={isExpanded}
          icon={isExpanded ? <ChevronDown size={15} /> : <ChevronUp size={15} />}
          onClick={toggle}
        />
      </header>
      {/* Another ontology begins with nothing selected, so that no change can be rolled back in the wrong one. */}
      {projectId && (
        <ActivityFeed key={projectId} projectId={projectId} isExpanded={isExpanded} onDetail={setDetail} />
      )}
    </section>
  )
}

/**
 * `closest` also finds the control when the click hits the icon inside it.
 */
function isControl({ target }: MouseEvent): boolean {
  return target instanceof Element && target.closest("button, [data-grip]") !== null
}

const windowSize = () => ({ width: window.innerWidth, height: window.innerHeight })

function drawnSize(panel: Element | null) {
  const { width = 0, height = 0 } = panel?.getBoundingClientRect() ?? {}
  return { width, height }
}

/** Keeps the panel where the user has put it, and within the window. */
function usePlace(stage: PanelStage, detail: string | null) {
  const panel = useRef<HTMLElement>(null)
  // Runs once, on mounting. A stored value without a numeric x counts as none: a window 1280 wide
  // then gives x = 860.
  const [place, setPlace] = useState<Place>(() => {
    const x = readField(localStore.getJson(placeKey), "x")
    const first = firstPlace(typeof x === "number" ? x : undefined, windowSize())
    localStore.set(firstPlaceKey, JSON.stringify(first))
    return first
  })
  // Where the pointer holds the panel, measured from its upper left corner; null while nothing is
  // dragged.
  const [grip, setGrip] = useState<Place | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another change is a new beginning, wherever the panel was dragged
  useLayoutEffect(() => setPlace(({ x }) => placeFor(stage, x, windowSize())), [stage, detail])
  // Runs after every change of place, during a drag as well. The place (0, 0) is not written, so
  // the one stored before it remains.
  useEffect(() => {
    if (place.x !== 0 || place.y !== 0) localStore.set(placeKey, JSON.stringify(place))
  }, [place])

  useEffect(() => {
    // The updater receives the current place, so one listener can serve for as long as the panel
    // is mounted.
    const onResize = () => setPlace(place => placeInside(place, drawnSize(panel.current), windowSize()))
    window.addEventListener("resize", onResize)
    return () => window.removeEventListener("resize", onResize)
  }, [])
  // The listeners are on the document because the pointer can leave the small grip during a drag.
  // They exist only while `grip` is set; releasing the button clears it, and the cleanup removes
  // both.
  useEffect(() => {
    if (!grip) return
    const onMove = ({ clientX, clientY }: globalThis.MouseEvent) =>
      setPlace(
        draggedPlace({ x: clientX - grip.x, y: clientY - grip.y }, drawnSize(panel.current), windowSize()),
      )
    const onUp = () => setGrip(null)
    document.addEventListener("mousemove", onMove)
    document.addEventListener("mouseup", onUp)
    return () => {
      document.removeEventListener("mousemove", onMove)
      document.removeEventListener("mouseup", onUp)
    }
  }, [grip])

  // Preventing the default keeps the browser from selecting text during the drag.
  const startDrag = (event: MouseEvent) => {
    event.preventDefault()
    // With the panel at (860, 630) and the pointer at (900, 640) the grip is (40, 10). Moving the
    // pointer to (950, 600) then puts the panel at (910, 590), without a jump to the pointer.
    setGrip({ x: event.clientX - place.x, y: event.clientY - place.y })
  }
  return { panel, place, isDragging: grip !== null, startDrag }
}
