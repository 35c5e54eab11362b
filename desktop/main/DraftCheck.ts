import { textOf } from "../services/textOf.ts"
/** What the check asks before the main window closes. */
export interface DraftCheckParts {
  /** The ontology that the page shows, if any. */
  readProjectId(): Promise<unknown>
  hasDraft(projectId: string): Promise<boolean>
  /** Fails with the reason when the draft could not be saved. */
  save(projectId: string): Promise<void>
  /** `failure` is why an earlier "save" did not work. */
  ask(failure: string | undefined): Promise<"save" | "leave" | "cancel">
}

/** Whether the window may close. Only the user keeps it open: a page or server that does not answer never does. */
export async function mayClose(parts: DraftCheckParts): Promise<boolean> {
  try {
    const projectId = await parts.readProjectId()
    if (typeof projectId !== "string" || !projectId || !(await parts.hasDraft(projectId))) return true
    let failure: string | undefined
    for (;;) {
      const answer = await parts.ask(failure)
      if (answer !== "save") return answer === "leave"
      failure = await parts.save(projectId).then(() => undefined, textOf)
      if (failure === undefined) return true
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
  const request = (method: string, action: string, projectId: string, timeoutMs: number) =>
    fetch(`${editorUrl}/api/desktop/${action}/${encodeURIComponent(projectId)}`, {
      method,
      headers: { "X-Kelvarin-Desktop-Key": launchKey },
      signal: AbortSignal.timeout(timeoutMs),
    })
  return {
    async hasDraft(projectId) {
      try {
        const answer = await request("GET", "draft-status", projectId, 3000)
        const { hasDraft }: { hasDraft?: unknown } = await answer.json()
        return answer.ok && hasDraft === true
      } catch {
        return false
      }
    },
    async save(projectId) {
      const answer = await request("POST", "save", projectId, 60_000)
      if (answer.ok) return
      const { message }: { message?: string } = await answer.json().catch(() => ({}))
      throw new Error(message || `The server answered ${answer.status}.`)
    },
  }
}
