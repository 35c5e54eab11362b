/*
 * Saves the user's work: on the desktop into the project's file, elsewhere by publishing the
 * private draft. `handleSave` lets one save run at a time, and a call that comes meanwhile waits
 * and saves again only if edits are left. After a save that worked, the count of unsaved edits is
 * asked for anew. A publish refused because of others' changes opens the conflict dialog, while
 * other failures end in a notice.
 */
import type { PublishConflict } from "../../../../protocol/comparison.ts"
import { fileNameIn, isOntologyFilePath } from "../../../../protocol/ontologyFiles.ts"
import type { PublishPreview } from "../../../../protocol/routes/drafts.ts"
import { syncService } from "../../../collaboration/SyncService.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { countOf } from "../../../core/countOf.ts"
import { desktopFileOf } from "../../../core/desktop/desktopFiles.ts"
import { isDesktopApp, resolveUserIdentity } from "../../../core/hostEnvironment.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { OutcomeNotice } from "../../../core/OutcomeNotice.ts"
import { readField } from "../../../core/readField.ts"
import { failureStatus, fieldIn, listIn, numberIn, textIn } from "../../../core/serverAnswers.ts"
import { fileIdIn } from "../../../files/fileImports.ts"
import type { ScreenGroup } from "../screenGroup.ts"

interface SavingGroup {
  readonly ofScreen: {
    readonly isSaving: boolean
  }
  readonly operations: {
    /** In the desktop application writes the file, elsewhere publishes the user's draft. */
    handleSave(options?: SaveOptions): Promise<void>
  }
}

/** Keep the shared version, the draft's, or both. */
export type PublishConflictAction = "KEEP_TARGET" | "KEEP_SOURCE" | "MERGE"
/**
 * The keys are the IRIs of the entities in conflict.
 */
export type ConflictResolutions = Readonly<Record<string, PublishConflictAction>>

interface SaveOptions {
  /** Overwrites the changes of others. */
  readonly force?: boolean
  readonly merge?: boolean
  readonly resolutions?: ConflictResolutions
}

/** Whoever is offered something needs time to decide. */
const offerShown = 20_000

export const savingGroup: ScreenGroup<SavingGroup> = {
  ofScreen: { isSaving: false },
  operations: (set, get) => {
    const notice = new OutcomeNotice()
    /** The file of this computer that was found missing: its user hears of that once. */
    let missing: string | undefined

    async function saveFile(projectId: string): Promise<void> {
      const answer = await apiClient.request("POST /api/desktop/save/{id}", { params: { id: projectId } })
      const failure = textIn(answer, "error")
      // A failure can arrive in a normal answer. Throwing it hands it to the error handling in
      // `save`.
      if (failure || fieldIn(answer, "success") === false)
        throw new Error(failure ?? textIn(answer, "message"))
      const isSaved = fieldIn(answer, "saved") === true
      // The server has dropped texts that stood in for the written ones.
      if (isSaved && get().currentProjectId === projectId) set({ codeViewStale: true })
      const isLaidOut = fieldIn(answer, "isLaidOut") === true
      const isRecoded = fieldIn(answer, "isRecoded") === true
      // Each sentence begins with a space because it is appended to the one before it.
      const changes = [
        ...(isLaidOut ? [" This edit could not be made in place, so the whole file was laid out anew."] : []),
        ...(isRecoded ? [" The file was in another encoding, and is in UTF-8 from now on."] : []),
      ].join("")
      const filePath = desktopFileOf(fileIdIn(projectId))?.filePath
      const isUpdatable = isOntologyFilePath(filePath)
      // The save itself has worked, whatever becomes of this question.
      const isBehind = isUpdatable ? await isFileBehind(projectId, filePath).catch(() => isSaved) : isSaved
      const isMissing = isBehind === null
      // The plain notice is enough without a file, with an up-to-date one, or with a missing one
      // already reported. The comparison with false is strict because null means missing.
      if (!filePath || isBehind === false || (isMissing && missing === filePath)) {
        const message = isSaved
          ? `Your changes were saved.${changes}`
          : "Nothing to save — already up to date."
        return notificationService.success("Saved", message)
      }
      const name = fileNameIn(filePath)
      const message = isSaved
        ? `Your changes were saved in the project.${changes}`
        : "Everything is saved in the project."
      // Finding the file in place but out of date forgets the report, so a later loss is told
      // again.
      missing = isMissing ? filePath : undefined
      notice.show({
        type: "success",
        title: "Saved",
        message: isMissing
          ? `${message} ${name} is not in its place on your computer any more: “Export As…” in the File menu gives it another.`
          : `${message} ${name} on your computer is not up to date.`,
        duration: offerShown,
        actions:
          isUpdatable && !isMissing
            ? [{ label: `Update ${name}`, run: () => void get().updateFileOnDisk(projectId) }]
            : [],
      })
    }

    async function publish(projectId: string, { force, merge, resolutions }: SaveOptions): Promise<void> {
      syncService.notifyLocalSave(projectId)
      const { user } = get()
      const { userId } = resolveUserIdentity(user?.userId, user?.username)
      // `force` and `merge` are sent only when set; they do not appear as false.
      const query = {
        userId,
        username: user?.username || "Anonymous",
        ...(force && { force: true }),
        ...(merge && { merge: true }),
      }
      // Choices go along only with a merge. A choice of MERGE for the IRI x is sent as x with an
      // object whose `action` is MERGE.
      const actions =
        merge && resolutions && Object.entries(resolutions).map(([iri, action]) => [iri, { action }])
      const answer = await apiClient.request("POST /api/ontology/save/{shared}", {
        params: { shared: projectId },
        query,
        ...(actions && { body: Object.fromEntries(actions) }),
        edit: [{ type: "draftPublish" }],
      })
      // An answer without an explicit true counts as a failure, even if it carries no error text.
      if (fieldIn(answer, "success") !== true) {
        throw new Error(textIn(answer, "error") ?? "Save failed - no response from server")
      }
      const count = numberIn(answer, "appliedDrafts") ?? 0
      notificationService.success(
        "Saved to Database",
        `${countOf(count, "change")} saved${merge ? " with three-way merge" : ""}.`,
      )
    }

    // The running or last save, for later calls to wait on. A failed save is reported inside
    // `save` and does not reject this promise.
    let lastSave = Promise.resolve()

    async function save(projectId: string, options: SaveOptions): Promise<void> {
      notice.end()
      // Set before the first await, so that a second call made right afterwards already sees it.
      set({ isSaving: true })
      try {
        await (isDesktopApp() ? saveFile(projectId) : publish(projectId, options))
        // Edits that came in meanwhile are still unsaved.
        await get().updateDraftCount()
      } catch (error) {
        const conflict = publishConflictOf(error)
        // The dialog belongs to the ontology on the screen. If the user has moved to another one,
        // the conflict is told as an ordinary failure.
        if (conflict && get().currentProjectId === projectId) {
          get().openDialog("publishConflicts", conflict)
        } else {
          const otherwise = isDesktopApp()
            ? "Could not save changes."
            : "Could not save changes. Please try again."
          notice.tell("Save Failed", apiErrorText(error, otherwise))
        }
      } finally {
        set({ isSaving: false })
      }
    }

    return {
      async handleSave(options = {}) {
        const { currentProjectId: projectId, isSaving } = get()
        if (!projectId) return
        if (isSaving) {
          await lastSave
          // What was edited meanwhile is not in it.
          if (get().currentProjectId === projectId && get().hasUnsavedChanges) await get().handleSave(options)
        } else {
          lastSave = save(projectId, options)
          await lastSave
        }
      },
    }
  },
}

/** Whether the file on this computer lacks something that is saved in the project; null when it is not there. */
async function isFileBehind(projectId: string, filePath: string): Promise<boolean | null> {
  const { sign } = await apiClient.request("GET /api/desktop/file-sign/{id}", { params: { id: projectId } })
  const { isFileUnlike = async () => false } = window.desktopBridge ?? {}
  return isFileUnlike(filePath, sign)
}

/** What the server says about changes of others that stand in the way; null for any other failure. */
function publishConflictOf(error: unknown) {
  const body = readField(error, "data") as PublishPreview | undefined
  // Only a 409 that carries a body, outside the desktop application, is a conflict that the user
  // can resolve.
  if (isDesktopApp() || failureStatus(error) !== 409 || !body) return null
  const conflicts = (listIn(body, "conflicts") ?? []).map(
    ({ entityIRI = "", ...conflict }): PublishConflict => ({ ...conflict, entityIRI }),
  )
  const type = fieldIn(body, "conflictType")
  const count = conflicts.length
  const title = type === "IRI_OVERLAP" ? "Merge conflicts" : "Shared ontology changed"
  // One conflict gives "1 entity was changed", two give "2 entities were changed". An overlap with
  // an empty list falls through to the more general messages below.
  if (type === "IRI_OVERLAP" && count > 0) {
    const entities = count === 1 ? "entity was" : "entities were"
    return {
      title,
      conflicts,
      message: `${count} ${entities} changed by someone else since you started your draft. Review each conflict below and choose how to resolve it.`,
    }
  }
  // Either the type or the separate flag is enough, so an overlap without listed entities can
  // still end here, under its own title.
  if (type === "MAIN_CHANGED" || fieldIn(body, "mainChangedSinceDraft")) {
    return {
      title,
      conflicts,
      message:
        "The shared ontology was updated while you were editing. Review the changes below and choose how to resolve each conflict.",
    }
  }
  // The server's texts go first, then the error's own message. An empty message on the error gives
  // way to the fixed sentence.
  const message =
    textIn(body, "message") ??
    textIn(body, "error") ??
    ((error instanceof Error && error.message) || "Your draft conflicts with changes on the shared ontology.")
  return { title, conflicts, message }
}
