import { useEffect } from "react"
import { useStore } from "zustand"
import type { HostToPageMessage } from "../../protocol/hostMessages.ts"
import { firePageEvent, onPageEvent } from "../../protocol/pageEvents.ts"
import { type AppStore, noFile, noProject } from "../core/appState.ts"
import { isDesktopApp, onHostMessage } from "../core/hostEnvironment.ts"
import type { Session } from "../core/session.ts"
import type { AppActions } from "./appActions.ts"
import type { ProjectAndFileChoice } from "./projectAndFileChoice.ts"

/** How long a step back or forward wins over the state that it changes. */
const restoredRouteDuration = 100

/** Lets the place in the application follow who is signed in. Comes before the router, which then sees the result. */
export function useSessionChanges(store: AppStore, session: Session): void {
  useEffect(
    () =>
      session.subscribe(({ user, suspendedUser }, before) => {
        // The place of somebody whose session has ended waits for them.
        if (user === before.user || (!user && suspendedUser)) return
        if (!user || user.workspaceId) store.setState({ skipWorkspaceRequested: false })
        const isOtherUser = user?.userId !== (before.user ?? before.suspendedUser)?.userId
        // Who is signed in when the page opens keeps the place that its address names.
        if (isOtherUser && !before.loading) store.setState({ ...noProject, ...noFile })
        // An invitation that led to the sign-in form waits to be accepted.
        if (user) store.setState({ authScreen: "login", isLoginView: true, showAuthForInvitation: false })
      }),
    [store, session],
  )
}

/** However somebody signs out, the next one in this tab finds none of their places. */
export function useForgottenPlaces(session: Session, clearHistory: () => void): void {
  useEffect(
    () =>
      session.subscribe(({ signOuts, suspendedUser }, before) => {
        if (signOuts !== before.signOuts && !suspendedUser) clearHistory()
      }),
    [session, clearHistory],
  )
}

/** What reaches the application from outside: files, its host, and the time that passes. */
export function useAppEffects(
  store: AppStore,
  session: Session,
  choice: ProjectAndFileChoice,
  actions: AppActions,
): void {
  const restoredRoute = useStore(store, app => app.restoredRoute)
  useEffect(() => {
    if (!restoredRoute) return
    const timer = setTimeout(() => store.setState({ restoredRoute: null }), restoredRouteDuration)
    return () => clearTimeout(timer)
  }, [store, restoredRoute])

  useEffect(() => {
    const subscriptions = [
      onPageEvent("desktop:file-opened", choice.acceptDesktopFile),
      onPageEvent("desktop:focus-file", ({ filePath }) => choice.focusIfAlreadyOpen(filePath)),
      onPageEvent("navigate-desktop-download", () => store.setState({ downloadPageRequested: true })),
      onHostMessage(message => takeHostMessage(message, choice, actions)),
    ]
    subscribeToDesktopFiles()
    window.vscode?.postMessage({ type: "webviewReady" })
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }, [store, choice, actions])

  useEffect(refuseStrayFiles, [])

  useEffect(() => void actions.verifyEmail(), [actions])

  useEffect(() => {
    const { selectedProjectId, selectedFileId, pendingFile } = store.getState()
    // After a reload the router has found the user's place by now, and a file that had waited is gone: it has to come once more.
    if (isDesktopApp() && !selectedProjectId && !selectedFileId && !pendingFile)
      void window.desktopBridge?.clearActiveFilePath?.()
  }, [store])

  const workspaceId = useStore(session, ({ user }) => user?.workspaceId)
  useEffect(() => {
    if (workspaceId) void actions.leaveLostWorkspace()
  }, [actions, workspaceId])

  const pendingFile = useStore(store, app => app.pendingFile)
  // While a workspace is being chosen the file goes on waiting.
  const worksWithoutWorkspace = useStore(
    session,
    ({ user, needsWorkspaceSelection }) => user !== null && !user.workspaceId && !needsWorkspaceSelection,
  )
  useEffect(() => {
    if (pendingFile && worksWithoutWorkspace) choice.uploadWithoutWorkspace()
  }, [choice, pendingFile, worksWithoutWorkspace])
}

function takeHostMessage(
  message: HostToPageMessage,
  choice: ProjectAndFileChoice,
  actions: AppActions,
): void {
  if (message.type === "fileReady") choice.noteArrival(message.projectId, message.uploadedFileId)
  if (message.type === "importFailed") choice.noteFailure(message)
  if (message.type === "invitationToken") actions.takeInvitation(message.token)
  if (message.type === "clearInvitationState") actions.clearInvitation()
  if (message.type !== "pendingFileUpload") return
  const { fileName, fileContent, fileSize, isBase64, filePath, sign } = message
  choice.holdPendingFile({ fileName, fileContent, fileSize, filePath, sign, ...(isBase64 && { isBase64 }) })
}

/** Where nothing takes a dropped file, the browser would leave the application and show it. */
function refuseStrayFiles(): () => void {
  const refuse = (event: DragEvent) => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes("Files")) return
    event.preventDefault()
    event.dataTransfer.dropEffect = "none"
  }
  window.addEventListener("dragover", refuse)
  window.addEventListener("drop", refuse)
  return () => {
    window.removeEventListener("dragover", refuse)
    window.removeEventListener("drop", refuse)
  }
}

let isSubscribed = false

/** The bridge's subscriptions last for the page's life, while the root may be drawn anew after a failure. */
function subscribeToDesktopFiles(): void {
  const bridge = window.desktopBridge
  if (!bridge || isSubscribed) return
  isSubscribed = true
  bridge.onMenuOpenFile(file => firePageEvent("desktop:file-opened", file))
  bridge.onFocusExistingFile(file => firePageEvent("desktop:focus-file", file))
}
