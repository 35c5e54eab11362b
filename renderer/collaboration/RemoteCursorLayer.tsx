/** Where another user's pointer was last seen, in window coordinates. */
export interface RemoteCursorEntry {
  readonly userName: string
  readonly x: number
  readonly y: number
  readonly color: string
  /** When it was there, in milliseconds. */
  readonly timestamp: number
}

/**
 * Milliseconds. The comparison is strict, so a pointer last seen 4999 ms ago is drawn and one last
 * seen 5000 ms ago is not.
 */
const activeFor = 5000

/** The pointers of the other users who have the project open, by user id. */
export function RemoteCursorLayer({ cursors }: { readonly cursors: ReadonlyMap<string, RemoteCursorEntry> }) {
  // Read once per render, so that the age of each pointer is measured against the same moment.
  const now = Date.now()
  return [...cursors].map(([userId, { userName, x, y, color, timestamp }]) => (
    <RemoteCursor
      key={userId}
      userId={userId}
      userName={userName}
      position={{ x, y }}
      color={color}
      isActive={now - timestamp < activeFor}
    />
  ))
}

interface RemoteCursorProps {
  readonly userId: string
  readonly userName: string
  readonly position: { readonly x: number; readonly y: number }
  readonly color: string
  readonly isActive?: boolean
}

/**
 * The tip of the arrow lies at 2,2 of its 24 by 24 drawing, so the box is moved two pixels back:
 * for x 100 it goes to 98 and the tip stands at 100.
 */
export function RemoteCursor({ userId, userName, position, color, isActive = true }: RemoteCursorProps) {
  // With the element gone, a pointer that comes back is drawn at its new place at once, instead of
  // sliding there from the old one.
  if (!isActive) return null
  return (
    <div
      data-user={userId}
      className="pointer-events-none fixed top-0 left-0 z-[9900] size-6 transition-transform duration-100 ease-out"
      style={{ transform: `translate(${position.x - 2}px, ${position.y - 2}px)` }}
    >
      <svg viewBox="0 0 24 24" aria-hidden className="size-6 drop-shadow">
        <path
          d="M2 2 L2 18 L6.5 14 L9.5 21 L12.5 19.7 L9.5 13 L15.5 12.5 Z"
          fill={color}
          stroke="white"
          strokeWidth={1.5}
          strokeLinejoin="round"
        />
      </svg>
      <span
        className="absolute top-1 left-5 rounded px-1.5 text-xs whitespace-nowrap text-white"
        style={{ background: color }}
      >
        {userName}
      </span>
    </div>
  )
}
