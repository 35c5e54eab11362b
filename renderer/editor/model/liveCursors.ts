/*
 * Shares mouse pointers between people who have the same project open, by way of the code editor's
 * host. One effect posts this user's moves and clicks to the host; the other writes what the host
 * reports about others into `cursors` and sweeps out entries that have gone quiet. Both need a
 * project, and sending needs a known user as well.
 */
import { cursorColorFor } from "../../../protocol/cursorColorFor.ts"
import type { RemoteCursorEntry } from "../../collaboration/RemoteCursorLayer.tsx"
import { onHostMessage } from "../../core/hostEnvironment.ts"
import type { ScreenGroup } from "./screenGroup.ts"

/** The pointers of people who work on the same ontology; only a code editor's host carries them. */
interface LiveCursorGroup {
  readonly ofOntology: {
    /** By user id. */
    readonly cursors: ReadonlyMap<string, RemoteCursorEntry>
  }
}

const moveInterval = 50
/**
 * Age limit and sweep period in one, so a pointer that rests disappears between 3 and 6 seconds
 * after its last message: one that arrives 1 ms after a sweep is 2999 ms old at the next and goes
 * at the one after.
 */
const sweepInterval = 3000

export const liveCursorGroup: ScreenGroup<LiveCursorGroup> = {
  ofOntology: { cursors: new Map() },
  effects: [
    {
      // The whole user, not just the id, because the name and email go into each message.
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
          // With the last move sent at 1000, one at 1030 is dropped and one at 1050 goes out.
          // Clicks bypass this limit.
          if (now - lastMove < moveInterval) return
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
        const unsubscribe = onHostMessage(message => {
          if (message.type !== "cursorUpdate") return
          const { userId, userName = "", position } = message
          if (userId === user?.userId) return
          // The clocks of two computers differ: the age counts from the arrival.
          const cursor = { userName, ...position, color: cursorColorFor(userId), timestamp: Date.now() }
          setState(({ cursors }) => ({ cursors: new Map(cursors).set(userId, cursor) }))
        })
        const sweep = () => {
          const { cursors } = getState()
          const recent = [...cursors].filter(([, { timestamp }]) => Date.now() - timestamp <= sweepInterval)
          // Writes only when something was dropped, so a quiet screen gets no state change every
          // three seconds.
          if (recent.length < cursors.size) setState({ cursors: new Map(recent) })
        }
        const timer = setInterval(sweep, sweepInterval)
        return () => {
          unsubscribe()
          clearInterval(timer)
        }
      },
    },
  ],
}
