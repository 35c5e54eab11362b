import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import type { RouteAnswer } from "../../protocol/routes/routes.ts"
import { textOf } from "../services/textOf.ts"

export interface DraftQuestion {
  readonly failure: string | undefined
  readonly fileName: string | undefined
}

/** What the check asks before the main window closes. */
interface DraftCheckParts {
  /** The ontology that the page shows, if any. */
  readProjectId(): Promise<unknown>
  hasDraft(projectId: string): Promise<boolean>
  /** Fails with the reason when the draft could not be saved. */
  save(projectId: string): Promise<void>
  /** The file on this computer that the ontology came from, if any. */
  readFileName(): Promise<unknown>
  /** Brings that file up to date; false when it is as it was, which the page has explained. */
  updateFile(): Promise<boolean>
  /** `failure` is why an earlier "save" did not work. */
  ask(question: DraftQuestion): Promise<"save" | "update" | "leave" | "cancel">
}

/** Whether the window may close. Only the user keeps it open: a page or server that does not answer never does. */
export async function mayClose(parts: DraftCheckParts): Promise<boolean> {
  try {
    const projectId = await parts.readProjectId()
    if (typeof projectId !== "string" || !projectId || !(await parts.hasDraft(projectId))) return true
    const name = await parts.readFileName()
    const fileName = typeof name === "string" && name !== "" ? name : undefined
    let failure: string | undefined
    for (;;) {
      const answer = await parts.ask({ failure, fileName })
      if (answer === "leave" || answer === "cancel") return answer === "leave"
      failure = await parts.save(projectId).then(() => undefined, textOf)
      // Closing again asks nothing more, so that a page that does not answer keeps nobody here.
      if (failure === undefined) return answer === "save" || (await parts.updateFile().catch(() => false))
    }
  } catch (error) {
    console.warn("The window closes without asking about unsaved changes:", error)
    return true
  }
}

/** The desktop's own requests about a project's unsaved changes. */
export function draftRequests(
  editorUrl: string,
  launchKey: string,
): Pick<DraftCheckParts, "hasDraft" | "save"> {
  const request = (method: string, address: string, timeoutMs: number) =>
    fetch(editorUrl + address, {
      method,
      headers: { "X-Kelvarin-Desktop-Key": launchKey },
      signal: AbortSignal.timeout(timeoutMs),
    })
  return {
    async hasDraft(projectId) {
      try {
        const route = "GET /api/desktop/draft-status/{id}"
        const answer = await request("GET", routeAddress(route, { params: { id: projectId } }), 3000)
        const { hasDraft }: Partial<RouteAnswer<typeof route>> = await answer.json()
        return answer.ok && hasDraft === true
      } catch {
        return false
      }
    },
    async save(projectId) {
      const address = routeAddress("POST /api/desktop/save/{id}", { params: { id: projectId } })
      const answer = await request("POST", address, 60_000)
      if (answer.ok) return
      const { message }: { message?: string } = await answer.json().catch(() => ({}))
      throw new Error(message || `The server answered ${answer.status}.`)
    },
  }
}
