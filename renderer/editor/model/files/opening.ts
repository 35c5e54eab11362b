import { serverReason } from "../../../core/apiErrorText.ts"
import {
  scheduleDesktopFusekiSync,
  waitForOwlapiReady,
  warmOntologyInMemory,
} from "../../../core/desktop/desktopFastPaths.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { failureStatus, fieldIn, textIn } from "../../../core/serverAnswers.ts"
import { owlThing } from "../../../ontology/classItem.ts"
import type { TopLevelClasses } from "../../../ontology/classTree.ts"
import { isPublicEditing } from "../access.ts"
import { currentUserId } from "../readParameters.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { isOverlayUp, noImport, nothingLoading, sectionsLoading } from "./loadingMarks.ts"
import { withCountsOf } from "./metadata.ts"
import { fetchProcessingStatus, waitForProjectReady } from "./processingStatus.ts"

interface OpeningGroup {
  readonly operations: {
    /**
     * Reads the open ontology, or reads it anew: the class tree first, then everything else beside it. It resolves
     * when the class tree is there or is being waited for. `parentProjectId` is given for a file of a project.
     */
    fetchData(
      projectId: string,
      showLoading?: boolean,
      parentProjectId?: string | null,
      force?: boolean,
    ): Promise<void>
    /** Another user saved the ontology, or deleted it: then the id comes with a prefix. */
    onRemoteProjectChange(project: string): Promise<void>
    /** Ends an opening that takes too long or cannot succeed, and offers a way on. */
    reportLoadFailure(message: string): void
    /** Leaves the loading overlay while the rest goes on loading. */
    browseNow(): Promise<void>
  }
}

/** The id of a project's file is the project's, two hyphens and the file's own. */
export function isProjectFileId(projectId: string): boolean {
  return projectId.includes("--")
}

/** After so long the user may have turned to something else. What opens sooner needs no notice: it is there. */
export const noticedWait = 1500

const deleted = "__deleted__:"
const retryPause = 2000
const treeFailed = "Could not load the class hierarchy. Retrying may help."

export const openingGroup: ScreenGroup<OpeningGroup> = {
  operations: (set, get) => {
    /**
     * Ends a loading that came to nothing. A user who waits before the overlay, or sees nothing, is told there and can
     * try again; the notice is for whoever has a tree.
     */
    function fail(request: ScreenRequest, message: string, noticeTitle?: string): void {
      if (!request.isCurrent()) return
      const isToldThere = isOverlayUp(get()) || get().classHierarchy.length === 0
      const loadFailure = isToldThere ? { message, projectId: request.projectId } : null
      request.set({ ...nothingLoading, loadFailure })
      if (noticeTitle && !isToldThere) notificationService.error(noticeTitle, message)
    }

    /** Whoever looks at the window sees for himself that the tree is there. */
    function showTree(request: ScreenRequest, page: TopLevelClasses): void {
      void get().setTopLevelClasses(request, page)
      const isShown = request.set({
        isLoadingClasses: false,
        isLoadingOntology: false,
        readyToBrowse: false,
        loadingStatusMessage: "",
        loadFailure: null,
        // Where there is nothing else to choose, the first class can be added at once.
        ...(page.classes.length === 0 &&
          get().entitiesTab === "Classes" && { selectedItem: { id: owlThing, label: "owl:Thing" } }),
      })
      const hasWaited = Date.now() - request.startedAt > noticedWait
      if (isShown && hasWaited && !document.hasFocus() && page.classes.length > 0) {
        notificationService.success("Ready", "Class tree is available.")
      }
    }

    /** Shows the class tree, now or as soon as the server has it. */
    async function loadClassTree(request: ScreenRequest, isForced: boolean): Promise<void> {
      const read = async (): Promise<"busy" | "not ready" | "incomplete" | "done"> => {
        try {
          const page = await get().fetchTopLevelClasses(request, { isForced })
          if (!page) return "not ready"
          if (page.classes.length === 0 && page.total) return "incomplete"
          showTree(request, page)
          return "done"
        } catch (error) {
          if (failureStatus(error) === 503) return "busy"
          throw error
        }
      }
      const first = await read()
      if (first === "done") return
      request.set({ isLoadingClasses: true, loadingStatusMessage: waitingTexts[first] })
      void keepAsking(request, read, first === "incomplete")
    }

    async function keepAsking(
      request: ScreenRequest,
      read: () => Promise<string>,
      isIncomplete: boolean,
    ): Promise<void> {
      const deadline = Date.now() + (isDesktopApp() || isIncomplete ? 600_000 : 240_000)
      while (Date.now() < deadline) {
        if (!(await request.pause(retryPause))) return
        // Any failure may pass while the server still works on the ontology.
        if ((await read().catch(() => "busy")) === "done") return
      }
      get().reportLoadFailure(isIncomplete ? treeMissing : isDesktopApp() ? indexTimedOutHere : indexTimedOut)
    }

    /**
     * In the desktop application, waits until the server holds the ontology in memory, which answers everything
     * that follows. False when the file cannot be read or nobody waits any more.
     */
    async function awaitDesktopHierarchy(request: ScreenRequest): Promise<boolean> {
      const onStatus = (loadingStatusMessage: string) => void request.set({ loadingStatusMessage })
      for (;;) {
        const warmed = await request.answer(warmOntologyInMemory(request.projectId, { onStatus }))
        if (!warmed) return false
        request.set(withCountsOf(warmed))
        if (warmed.ready || warmed.sparqlFallback) return true
        const status = await request
          .answer(fetchProcessingStatus(request.projectId, request.signal))
          .catch(() => null)
        if (fieldIn(status, "status") === "ERROR") {
          fail(request, textIn(status, "error") ?? "This file could not be read.")
          return false
        }
        // It could be read before. Whatever is asked of it now tells why that is over.
        if (fieldIn(status, "status") === "COMPLETED") return request.isCurrent()
        const { projectId, signal } = request
        if (await waitForOwlapiReady(projectId, { timeoutMs: 10_000, signal })) return request.isCurrent()
        if (!request.isCurrent()) return false
        request.set({ loadingStatusMessage: "Still opening ontology (fast path)…" })
      }
    }

    /** False when the ontology is not to be read now. */
    async function isProcessed(request: ScreenRequest): Promise<boolean> {
      const readiness = await waitForProjectReady(request)
      if (!readiness) return false
      if (readiness.ready) {
        // The overlay stays up until the class tree is there, unless the user has left it meanwhile.
        request.set(model => ({
          ...noImport,
          isLoadingOntology: model.isLoadingOntology || model.isExpectingFileReady,
        }))
        return true
      }
      const { status, error = "Unable to load ontology" } = readiness
      if (status === "HIERARCHY_WARMING") {
        request.set({ isLoadingClasses: true, loadingStatusMessage: error })
        return true
      }
      fail(request, error, status === "ERROR" ? "Import Failed" : "Loading Failed")
      return false
    }

    return {
      async fetchData(projectId, showLoading = false, parentId = null, force = false) {
        // A late call for an ontology that the user has left.
        if (!projectId || projectId !== get().currentProjectId) return
        const parentProjectId = parentId ?? (isProjectFileId(projectId) ? get().parentProjectId : null)
        let request = get().startRequest({ name: "open" })
        request.set({
          loadFailure: null,
          selectedItem: null,
          searchQuery: "",
          ...(showLoading && { isLoadingOntology: true }),
        })
        window.vscode?.postMessage({ type: "requestCollaborationStatus" })
        try {
          await get().findCopy(request)
          if (!request.isCurrent()) return
          // All that follows is asked of that copy.
          request = get().startRequest({ name: "open" })
          if (get().copy.isDraft && get().user) void get().ensureDraftCopy(projectId, currentUserId(get()))
          if (!force && get().isExpectingFileReady && !(await isProcessed(request))) return
          const isDesktop = isDesktopApp()
          request.set({
            ...sectionsLoading(true),
            loadingStatusMessage: isDesktop ? "Loading ontology into memory…" : "Loading classes...",
            loadedEntityRequests: new Set(),
          })
          if (isDesktop && !(await awaitDesktopHierarchy(request))) return
          request.set({ loadingStatusMessage: "Loading classes…" })
          await loadClassTree(request, force).catch(error => {
            console.error("[Dashboard] Could not load the class hierarchy:", error)
            fail(request, serverReason(error) ?? treeFailed)
          })
          if (!request.isCurrent()) return
          void get().loadInstanceCounts()
          void get().loadEntityLists(request, force)

          if (parentProjectId) {
            if (!isDesktop) void get().draftSettings?.loadDraftSettings(projectId, currentUserId(get()))
            await get().fetchProjectFiles(parentProjectId)
          } else {
            await get().readSharing(request)
          }
          if (!request.isCurrent()) return
          scheduleDesktopFusekiSync(projectId)
          if (!isPublicEditing(get())) void get().updateDraftCount()
        } catch (error) {
          if (!request.isCurrent()) return
          console.error("[Dashboard] Could not open the ontology:", error)
          fail(request, `Failed to load ontology "${projectId}". Please try again.`, "Loading Failed")
        }
      },

      async onRemoteProjectChange(project) {
        if (project.startsWith(deleted)) {
          notificationService.error("Project Deleted", "This project has been deleted by another user.")
          return
        }
        if (project !== get().currentProjectId) return
        notificationService.info("New Changes Available", "Another user saved changes. Refreshing data...")
        await get().fetchData(project, false, undefined, true)
      },

      reportLoadFailure(message) {
        const { currentProjectId } = get()
        console.warn("[Dashboard] The ontology could not be opened:", message)
        set(nothingLoading)
        if (isDesktopApp()) {
          if (currentProjectId) set({ loadFailure: { message, projectId: currentProjectId } })
          return
        }
        get().addCollaborationNotice(message, "error")
        get().onGoToProjectDashboard?.()
      },

      async browseNow() {
        get().closeDialog("projectLibrary")
        set({
          readyToBrowse: false,
          loadFailure: null,
          isLoadingOntology: false,
          isProcessingFile: false,
          isExpectingFileReady: false,
          isBackgroundLoading: false,
        })
        await get().fetchData(get().currentProjectId ?? "")
      },
    }
  },
}

const waitingTexts = {
  busy: "Ontology editor is busy — still loading…",
  "not ready": "Loading class tree…",
  incomplete: "Loading class hierarchy…",
} as const

const treeMissing =
  "Could not load the class hierarchy. The ontology may be too large or the server timed out."
const indexTimedOutHere = "Ontology index build timed out. The file may be too large for this machine."
const indexTimedOut =
  "Ontology index build timed out. The file may be too large for the current configuration."
