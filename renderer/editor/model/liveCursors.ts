import type { HostToPageMessage } from "../../../protocol/hostMessages.ts"
import type { RemoteCursorEntry } from "../../collaboration/RemoteCursorLayer.tsx"
import { isTrustedMessage } from "../../core/hostEnvironment.ts"
import type { ScreenGroup } from "./screenGroup.ts"

/** The pointers of people who work on the same ontology; only a code editor's host carries them. */
export interface LiveCursorGroup {
  readonly ofOntology: {
    /** By user id. */
    readonly cursors: ReadonlyMap<string, RemoteCursorEntry>
  }
}

const MOVE_INTERVAL = 50
const SWEEP_INTERVAL = 3000

const colors = [
  "#FF6B6B",
  "#4ECDC4",
  "#45B7D1",
  "#FFA07A",
  "#98D8C8",
  "#F7DC6F",
  "#BB8FCE",
  "#85C1E2",
  "#F8B739",
  "#52C5B6",
] as const

export function cursorColorFor(userId: string): string {
  const sum = userId.split("").reduce((total, letter) => total + letter.charCodeAt(0), 0)
  return colors[sum % colors.length]!
}

export const liveCursorGroup: ScreenGroup<LiveCursorGroup> = {
  ofOntology: { cursors: new Map() },
  effects: [
    {
      reads: model => [model.currentProjectId, model.user],
      run({ currentProjectId: projectId, user }) {
        const userId = user?.userId
        if (!projectId || !userId) return
        const userName = user.username || user.email || "Anonymous"
        const send = ({ clientX: x, clientY: y }: MouseEvent) => {
          const cursor = { projectId, userId, userName, position: { x, y }, timestamp: Date.now() }
          window.vscode?.postMessage({ type: "broadcastCursor", ...cursor })
        }
        let lastMove = 0
        const onMove = (event: MouseEvent) => {
          const now = Date.now()
          if (now - lastMove < MOVE_INTERVAL) return
          lastMove = now
          send(event)
        }
        document.addEventListener("mousemove", onMove)
        document.addEventListener("click", send)
        return () => {
          document.removeEventListener("mousemove", onMove)
          document.removeEventListener("click", send)
        }
      },
    },
    {
      reads: model => [model.currentProjectId, model.user?.userId],
      run({ currentProjectId, user }, { setState, getState }) {
        if (!currentProjectId) return
        const onMessage = (event: MessageEvent<HostToPageMessage | undefined>) => {
          if (!isTrustedMessage(event) || event.data?.type !== "cursorUpdate") return
          const { userId, userName = "", position } = event.data
          if (userId === user?.userId) return
          // The clocks of two computers differ: the age counts from the arrival.
          const cursor = { userName, ...position, color: cursorColorFor(userId), timestamp: Date.now() }
          setState(({ cursors }) => ({ cursors: new Map(cursors).set(userId, cursor) }))
        }
        const sweep = () => {
          const { cursors } = getState()
          const recent = [...cursors].filter(([, { timestamp }]) => Date.now() - timestamp <= SWEEP_INTERVAL)
          if (recent.length < cursors.size) setState({ cursors: new Map(recent) })
        }
        window.addEventListener("message", onMessage)
        const timer = setInterval(sweep, SWEEP_INTERVAL)
        return () => {
          window.removeEventListener("message", onMessage)
          clearInterval(timer)
        }
      },
    },
  ],
}
