import type { PageToHostMessages } from "../../../../protocol/hostMessages.ts"
import { onHostMessage } from "../../../core/hostEnvironment.ts"

const timeLimit = 3_600_000

/** One count for the whole page, so that an answer ends the export that it is about. */
let lastRequestId = 0

export type HostExportOutcome =
  /** With the place where the user has stored the file, where the host knows it. */
  | { readonly kind: "complete"; readonly filePath?: string | undefined }
  | { readonly kind: "failed"; readonly error: string; readonly cancelled: boolean }
  | { readonly kind: "timedOut" }

/** Has the page's host export an ontology into a file and waits for what became of it. */
export function exportThroughHost(
  download: Omit<PageToHostMessages["downloadOntology"], "requestId">,
  /** Older hosts answer without the number of the request: such an answer may be that of another export. */
  needsRequestId = false,
): Promise<HostExportOutcome> {
  const requestId = ++lastRequestId
  return new Promise(resolve => {
    const settle = (outcome: HostExportOutcome) => {
      clearTimeout(timer)
      unsubscribe()
      resolve(outcome)
    }
    const unsubscribe = onHostMessage(answer => {
      if (answer.type !== "downloadOntologyComplete" && answer.type !== "downloadOntologyFailed") return
      if ((answer.requestId ?? (needsRequestId ? 0 : requestId)) !== requestId) return
      if (answer.type === "downloadOntologyComplete") settle({ kind: "complete", filePath: answer.filePath })
      else settle({ kind: "failed", error: answer.error, cancelled: answer.cancelled })
    })
    const timer = setTimeout(() => settle({ kind: "timedOut" }), timeLimit)
    window.vscode?.postMessage({ type: "downloadOntology", ...download, requestId })
  })
}
