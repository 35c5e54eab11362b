/** Where the panel stands, in the window's pixels. */
export interface Place {
  readonly x: number
  readonly y: number
}

interface Size {
  readonly width: number
  readonly height: number
}

export type PanelStage = "collapsed" | "feed" | "detail"

/** The height of an expanded panel is the most that it takes. */
export const panelSizes = {
  collapsed: { width: 220, height: 52 },
  feed: { width: 360, height: 400 },
  detail: { width: 420, height: 520 },
} as const satisfies Record<PanelStage, Size>

const margin = 20
/** From the collapsed panel's top to the lower edge of the window. */
const aboveEdge = 70
/** What stands in while the panel is not drawn yet. */
const undrawn = { placed: { width: 220, height: 60 }, dragged: { width: 360, height: 600 } }

/** At the lower edge; `x` is where the panel stood last, if that is known. */
export function firstPlace(x: number | undefined, window: Size): Place {
  return placeFor("collapsed", x ?? window.width - 420, window)
}

/** An expanded panel grows upwards from where its header was. */
export function placeFor(stage: PanelStage, x: number, window: Size): Place {
  const { width, height } = panelSizes[stage]
  const top = window.height - aboveEdge
  return {
    x: atLeast(margin, Math.min(x, window.width - width - margin)),
    y: stage === "collapsed" ? top : atLeast(margin, top - height + panelSizes.collapsed.height),
  }
}

/** After the window has got another size. */
export function placeInside({ x, y }: Place, drawn: Size, window: Size): Place {
  const { width, height } = drawn.width && drawn.height ? drawn : undrawn.placed
  return {
    x: atLeast(margin, Math.min(x, window.width - width - margin)),
    y: atLeast(margin, Math.min(y, window.height - height - margin)),
  }
}

/** While the user drags it, the panel may touch the edges. */
export function draggedPlace({ x, y }: Place, drawn: Size, window: Size): Place {
  const { width, height } = drawn.width && drawn.height ? drawn : undrawn.dragged
  return {
    x: atLeast(0, Math.min(x, window.width - width)),
    y: atLeast(0, Math.min(y, window.height - height)),
  }
}

/** In a window that is too small the upper left corner stays in sight. */
function atLeast(least: number, value: number): number {
  return Math.max(least, value)
}
