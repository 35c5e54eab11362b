import { useEffect, useState } from "react"
import { useStore } from "zustand"
import type { LastOpenedRecord } from "../../protocol/routes/personal.ts"
import { editorWithoutFile } from "../core/addresses/AppRoute.ts"
import { apiClient } from "../core/apiClient.ts"
import { apiErrorText } from "../core/apiErrorText.ts"
import type { AppStore } from "../core/appState.ts"
import { localStore, sessionStore } from "../core/browserStorage.ts"
import { delay } from "../core/delay.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import { failureStatus } from "../core/serverAnswers.ts"
import type { Session } from "../core/session.ts"
import { forgetLastOpened } from "./applyRoute.ts"
import { freshDashboard } from "./projectAndFileChoice.ts"
import type { RouterActions } from "./useRouter.ts"

/** How a returning user gets back to the last project or file; the desktop application begins with its projects. */

/** A new tab goes on in the editor when that was in use so lately. */
const editorIsRecent = 30 * 60_000
const activityInterval = 60_000

export function useReopening(
  store: AppStore,
  session: Session,
  navigateTo: RouterActions["navigateTo"],
): void {
  const [reopening] = useState(() => createReopening(store, navigateTo))
  const workspaceId = useStore(session, ({ user }) => user?.workspaceId)
  // Somebody whose session has ended goes on where they are.
  const userId = useStore(session, ({ user, suspendedUser }) => (user ?? suspendedUser)?.userId)
  useEffect(() => {
    if (userId) return reopening.end
  }, [reopening, userId])
  useEffect(() => {
    if (workspaceId) void reopening.begin()
  }, [reopening, workspaceId])

  const fileId = useStore(store, app => app.selectedFileId)
  useEffect(() => {
    if (!fileId || fileId === editorWithoutFile) return
    const note = () => localStore.set("kelvarin_lastEditorActiveAt", String(Date.now()))
    const timer = setInterval(note, activityInterval)
    return () => clearInterval(timer)
  }, [fileId])
}

export function createReopening(store: AppStore, navigateTo: RouterActions["navigateTo"]) {
  // The router will soon show another address.
  let initialPathname = window.location.pathname
  let hasBegun = false

  /** Asks for something; rejects when the user has gone somewhere else meanwhile. */
  async function whileWaiting<Answer>(asked: Promise<Answer>): Promise<Answer> {
    const { askedRoute, selectedProjectId, selectedFileId } = store.getState()
    const hasMovedOn = () => {
      const now = store.getState()
      return (
        !hasBegun ||
        now.askedRoute !== askedRoute ||
        now.selectedProjectId !== selectedProjectId ||
        now.selectedFileId !== selectedFileId
      )
    }
    try {
      const answer = await asked
      if (hasMovedOn()) throw new MovedOn()
      return answer
    } catch (error) {
      throw hasMovedOn() ? new MovedOn() : error
    }
  }

  function openFile(projectId: string, projectName: string, fileId: string, fileName: string): void {
    navigateTo({ view: "dashboard", projectId, projectName, fileId, fileName })
  }

  function openLibrary(projectId: string, projectName: string): void {
    navigateTo({ view: "projectLibrary", projectId, projectName, fileId: null, fileName: "" })
  }

  async function openNamedPlace({ projectName, fileName }: NamedPlace): Promise<void> {
    const { projects } = await whileWaiting(apiClient.request("GET /api/projects/my", { query: {} }))
    const project = projects.find(({ name }) => name === projectName)
    if (!project) return console.warn("[App] URL project not found:", projectName)
    const { projectId } = project
    if (!fileName) return openLibrary(projectId, projectName)
    const request = apiClient.request("GET /api/projects/{projectId}/files", { params: { projectId } })
    const { files } = await whileWaiting(request)
    const file = files.find(({ name }) => name === fileName)
    if (file) return openFile(projectId, projectName, file.id, fileName)
    console.warn("[App] URL file not found:", fileName)
    openLibrary(projectId, projectName)
  }

  async function openLastPlace(mayOpenFile: boolean): Promise<void> {
    const stored = await whileWaiting(apiClient.request("GET /api/auth/last-opened")).catch(error => {
      if (error instanceof MovedOn) throw error
      return null
    })
    const { projectId, projectName, fileId, fileName } = withLocalPlace(stored)
    if (!projectId || !projectName) return
    try {
      await whileWaiting(apiClient.request("GET /api/projects/{projectId}", { params: { projectId } }))
    } catch (error) {
      // A server that is busy or out of reach says nothing about the project: the next visit finds it.
      if (!isProjectLost(error)) throw error
      console.warn("[App] Stored project no longer exists, going to project dashboard")
      forgetLastOpened()
      navigateTo(freshDashboard)
      return
    }
    if (mayOpenFile && fileId && fileName) openFile(projectId, projectName, fileId, fileName)
    else openLibrary(projectId, projectName)
  }

  return {
    /** Once for each sign-in, as soon as the user has a workspace. */
    async begin(): Promise<void> {
      const { selectedProjectId, selectedFileId } = store.getState()
      // A tab knows the ids of projects it has shown, but not that of each file in them.
      const isFileMissing = Boolean(
        selectedProjectId && !selectedFileId && namedPlace(initialPathname)?.fileName,
      )
      if (isDesktopApp() || hasBegun || selectedFileId || (selectedProjectId && !isFileMissing)) return
      hasBegun = true
      const isRecent = Date.now() - Number(localStore.get("kelvarin_lastEditorActiveAt")) < editorIsRecent
      const isNewTab = sessionStore.get("kelvarin_tab_active") === null
      sessionStore.set("kelvarin_tab_active", "true")
      const path = initialPathname
      initialPathname = ""
      const named = namedPlace(path)
      try {
        if (named) {
          // Whoever has just chosen a workspace arrives at its projects first.
          await delay(0)
          await openNamedPlace(named)
        }
        // Whoever asked for one project gets no other.
        else if (!path.startsWith("/projects/")) await openLastPlace(isRecent && isNewTab)
      } catch (error) {
        if (error instanceof MovedOn) return
        console.warn("[App] The last place could not be opened again:", error)
        if (!named) return
        // By now the address is that of the projects.
        const reason = apiErrorText(error, "Please open the link again.")
        notificationService.error("Link Not Opened", `“${named.fileName || named.projectName}”: ${reason}`)
      }
    },

    end(): void {
      hasBegun = false
      // Whoever signs in next has not asked for it.
      initialPathname = ""
    },
  }
}

class MovedOn extends Error {}

/** Whether the server has said that the project is gone or not the user's any more. */
function isProjectLost(error: unknown): boolean {
  const status = failureStatus(error)
  return status === 403 || status === 404
}

interface NamedPlace {
  readonly projectName: string
  /** Empty for the project itself. */
  readonly fileName: string
}

function namedPlace(path: string): NamedPlace | null {
  const [, project, file = ""] = /^\/projects\/([^/]+)(?:\/editor|\/files\/([^/]+))?$/.exec(path) ?? []
  try {
    return project ? { projectName: decodeURIComponent(project), fileName: decodeURIComponent(file) } : null
  } catch {
    // Not an address that this application has written.
    return null
  }
}

/** What the server does not know comes from this browser, if that remembers the same project. */
function withLocalPlace(stored: LastOpenedRecord | null): LastOpenedRecord {
  const read = (name: string) => localStore.get(`kelvarin_lastWorkspace${name}`)
  const projectId = read("ProjectId")
  const local = {
    projectId,
    projectName: read("ProjectName"),
    fileId: read("FileId"),
    fileName: read("FileName"),
  }
  if (!stored?.projectId) return local
  const isSame = projectId === null || projectId === stored.projectId
  if (!isSame) return stored
  return {
    projectId: stored.projectId,
    projectName: stored.projectName || local.projectName,
    ...(stored.fileId && stored.fileName
      ? { fileId: stored.fileId, fileName: stored.fileName }
      : { fileId: local.fileId, fileName: local.fileName }),
  }
}
