/*
 * Saves, replaces and removes the imports of the open ontology and reads what those imports import
 * in turn. Edits run through `editHeader`, and the server's answer about the fetched content
 * decides the notice the user gets. Reading the closure is started by the two effects at the end:
 * one loads it while it is shown, the other keeps asking for it until late imports have been read.
 * Both use the same closure address, but only the first stores the answer.
 */
import type { ImportClosureNode, ImportOutcome } from "../../../../protocol/routes/header.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { announceUnknownChanges } from "../../../core/committedChanges.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { notificationService } from "../../../core/notificationService.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { editHeader, type HeaderRequest, tellOutcome } from "./editHeader.ts"
import { importReference } from "./importReference.ts"

interface ImportGroup {
  readonly ofOntology: {
    /** What each import imports in turn; read while it is shown. */
    readonly importClosure: Readonly<Record<string, readonly ImportClosureNode[]>>
  }
  readonly ofScreen: {
    readonly showImportClosure: boolean
    readonly expandedImportRows: readonly string[]
  }
  readonly operations: {
    /** `originalIri` is the import that the new one takes the place of. */
    saveOntologyImport(text: string, originalIri?: string): Promise<void>
    removeOntologyImport(iri: string): Promise<void>
    loadImportClosure(): Promise<void>
    /** Reads again what was shown before the imports had been read. */
    followLateImports(): Promise<void>
  }
}

/** Milliseconds between two questions, each of which waits as long as the client does. */
const lateImportPause = 2_000

export const importGroup: ScreenGroup<ImportGroup> = {
  ofOntology: { importClosure: {} },
  ofScreen: { showImportClosure: false, expandedImportRows: [] },
  operations: (_set, get) => ({
    async saveOntologyImport(text, originalIri) {
      const { iri, filePath } = importReference(text)
      // Blank input trims to an empty IRI and ends here, without a request or a notice.
      if (!iri) return
      // Only undefined means a new import; a given `originalIri` turns the whole call into a
      // replacement.
      const verb = originalIri === undefined ? "added" : "updated"
      const title = originalIri === undefined ? "Import Added" : "Import Updated"
      // An unchanged IRI must not reach the code below: the new import would be posted and then
      // deleted again as the old one. Refreshing the metadata is enough.
      if (iri === originalIri) {
        await get().refreshMetadataSilently()
        return notificationService.success(title, "Import updated successfully.")
      }
      const { resolution, projectId } = await editHeader(get, "Could not save import.", async request => {
        const answer = await apiClient.request("POST /api/ontology/metadata/{pid}/imports", {
          ...request,
          body: { importIri: iri },
        })
        // Only now: when the new one is refused, the old one is still there.
        if (originalIri !== undefined) await deleteImport(request, originalIri)
        // The project id comes from the request that made the edit, so the upload below goes to
        // that project whatever is open by then.
        return { resolution: answer.resolution, projectId: request.copy.projectId }
      })
      // The desktop's server reads local files itself; elsewhere the host lets the user upload the file.
      if (filePath && !isDesktopApp()) {
        window.vscode?.postMessage({ type: "importLocalFile", filePath, currentProjectId: projectId })
      }
      // An answer without a resolution falls back to the plain success message.
      const { level, message } = describeImportOutcome(verb, resolution)
      notificationService[level](title, message)
    },

    removeOntologyImport: iri =>
      tellOutcome(
        editHeader(get, "Could not remove import.", request => deleteImport(request, iri)),
        ["Import Removed", "Import removed successfully."],
        "Import Failed",
      ),

    async loadImportClosure() {
      // Another place starts its request under the name "lateImports", so the two reads of the
      // same closure are kept under separate names.
      const request = get().startRequest({ name: "importClosure" })
      try {
        const answer = await request.answer(
          apiClient.request("GET /api/ontology/metadata/{pid}/imports/closure", {
            copy: request.copy,
            signal: request.signal,
          }),
        )
        // A falsy answer stores nothing, so the closure read earlier stays.
        if (answer) request.set({ importClosure: answer.closure })
      } catch (error) {
        // A failure is only logged; the user gets no notice, and callers see the promise resolve.
        console.warn("[Dashboard] Failed to load import closure:", error)
      }
    },

    async followLateImports() {
      const request = get().startRequest({ name: "lateImports" })
      const { copy, signal } = request
      const areRead = () =>
        request
          .answer(apiClient.request("GET /api/ontology/metadata/{pid}/imports/closure", { copy, signal }))
          .catch(() => null)
      // A failed question counts as not yet read, because `areRead` turns errors into null. It is
      // repeated after 2000 ms, until an answer comes or the pause resolves to something falsy,
      // which ends the loop without an announcement.
      while (!(await areRead())) if (!(await request.pause(lateImportPause))) return
      announceUnknownChanges(copy.projectId, copy.isDraft)
    },
  }),
  effects: [
    {
      // Joined into one string, two lists with the same IRIs in the same order give equal values,
      // even when the arrays are different objects.
      reads: model => [model.showImportClosure, model.copy, model.ontologyImports.join(" ")],
      run({ showImportClosure, copy, loadImportClosure }) {
        if (showImportClosure && copy.projectId) void loadImportClosure()
      },
    },
    {
      reads: model => [model.copy, model.metadata?.importResolution?.isLate],
      run({ metadata, followLateImports }) {
        if (metadata?.importResolution?.isLate) void followLateImports()
      },
    },
  ],
}

function deleteImport(request: HeaderRequest, importIri: string) {
  return apiClient.request("DELETE /api/ontology/metadata/{pid}/imports", {
    ...request,
    query: { importIri },
  })
}

function describeImportOutcome(
  verb: "added" | "updated",
  { status, reason, tripleCount = 0 }: Partial<ImportOutcome> = {},
): { readonly level: "success" | "warning"; readonly message: string } {
  // A server reason replaces the whole message for "tooLarge" and "declaredOnly", but is built
  // into the sentence for "failed".
  switch (status) {
    case "loaded":
      return { level: "success", message: `Import ${verb} and merged (${tripleCount} triples).` }
    case "tooLarge":
    case "declaredOnly":
      return {
        level: "warning",
        message: reason || `Import ${verb}, but its content could not be fetched automatically.`,
      }
    case "failed":
      // The reason's final full stop is cut because the sentence adds its own: "Timed out." ends
      // as "failed: Timed out." and not with two stops.
      return {
        level: "warning",
        message: `Import ${verb}, but fetching its content failed: ${reason?.replace(/\.$/, "") || "unknown error"}.`,
      }
    default:
      return { level: "success", message: `Import ${verb} successfully.` }
  }
}
