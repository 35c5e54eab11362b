import { useLayoutEffect, useRef, useState } from "react"
import { flushSync } from "react-dom"

/** The height of a line that is not wrapped: a 14-pixel font at line height 1.6. */
const lineHeightPx = 22.4

/** Rows that are drawn above and below those in sight: fewer where each key lays them out anew. */
const usualMargin = 100
const editedMargin = 50
/** Up to here all rows that are only read are drawn, so that selecting and finding text work as on any page. */
const plainRows = 600

/** Browsers draw nothing beyond 17 million pixels; the room for more rows than that is made smaller. */
const maxRoomPx = 15_000_000

/** A far row is not scrolled to past everything between. */
type Place = "middle" | "middleAtOnce" | "inSight"

/**
 * Draws the rows in sight of a list that may have a million. What is drawn follows the page's own flow, so rows may
 * wrap; the room above and below is estimated, and the browser keeps what the user looks at in its place.
 */
export function useRowWindow(rowCount: number, isEdited: boolean) {
  const scroller = useRef<HTMLDivElement>(null)
  const block = useRef<HTMLDivElement>(null)
  /** While it is set, the rows stay as they are: the browser follows the pointer or composes a character in them. */
  const isHeld = useRef(false)
  const [wanted, setWanted] = useState({ first: 0, rowCount })
  const [inSight, setInSight] = useState(40)
  const [target, setTarget] = useState<{ readonly row: number; readonly place: Place } | null>(null)

  const margin = isEdited ? editedMargin : usualMargin
  const isPlain = !isEdited && rowCount <= plainRows
  // Rows that are typed or deleted push none out or in, which would lay out a whole text field anew.
  const added = rowCount - wanted.rowCount
  const size = inSight + 2 * margin + (Math.abs(added) < margin / 2 ? added : 0)
  const first = isPlain ? 0 : Math.max(0, Math.min(wanted.first, rowCount - size))
  const end = isPlain ? rowCount : Math.min(rowCount, first + size)

  /** What a row that is not drawn takes up. */
  const rowRoom = Math.min(lineHeightPx, maxRoomPx / rowCount)

  useLayoutEffect(() => {
    const element = scroller.current
    if (!element) return
    const observer = new ResizeObserver(() => setInSight(Math.ceil(element.clientHeight / lineHeightPx) + 1))
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  const drawAround = (row: number) => setWanted({ first: Math.max(0, row - margin), rowCount })
  // Only now is it known what is drawn: more rows may have come together with the one to be shown.
  if (target && target.row < rowCount && (target.row < first || target.row >= end)) {
    drawAround(target.row)
    if (target.place === "middle") setTarget({ row: target.row, place: "middleAtOnce" })
  }

  useLayoutEffect(() => {
    const row = target && block.current?.children[target.row - first]
    const view = scroller.current
    if (!row || !view) return
    setTarget(null)
    const { top, height } = row.getBoundingClientRect()
    const above = top - view.getBoundingClientRect().top
    const below = above + height - view.clientHeight
    if (target.place === "inSight")
      view.scrollBy({ top: Math.min(above, 0) + Math.max(below, 0), behavior: "instant" })
    else
      view.scrollBy({ top: (above + below) / 2, behavior: target.place === "middle" ? "smooth" : "instant" })
  }, [target, first])

  /** The first row in sight. */
  const topRow = (): number => {
    const view = scroller.current
    const rows = block.current
    if (!view || !rows) return 0
    const edge = view.getBoundingClientRect().top
    const { top, bottom } = rows.getBoundingClientRect()
    if (edge < top || edge >= bottom) return Math.floor(view.scrollTop / rowRoom)
    let low = 0
    let high = rows.children.length - 1
    while (low < high) {
      const middle = (low + high + 1) >> 1
      if (rows.children[middle]!.getBoundingClientRect().top <= edge) low = middle
      else high = middle - 1
    }
    return first + low
  }

  /** Draws other rows when those in sight come near the edge of what is drawn. */
  const followScroll = () => {
    if (isPlain || isHeld.current) return
    const top = topRow()
    const isFine =
      (first === 0 || top - first >= margin / 4) && (end === rowCount || end - top - inSight >= margin / 4)
    // Before the browser paints, so that no empty rows flash up.
    if (!isFine) flushSync(() => drawAround(top))
  }

  return {
    scroller,
    block,
    isHeld,
    first,
    end,
    inSight,
    topRow,
    drawAround,
    followScroll,
    roomAbove: first * rowRoom,
    roomBelow: (rowCount - end) * rowRoom,
    /** Brings a row into the middle of the view, or just into sight. */
    showRow: (row: number, place: "middle" | "inSight" = "middle") => setTarget({ row, place }),
  }
}
