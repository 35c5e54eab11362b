import { onPageEvent } from "../../../protocol/pageEvents.ts"
import type { NewNotification } from "../../collaboration/collaborationState.ts"
import { notifyUser } from "../../collaboration/notifyUser.ts"
import { isHostBridged } from "../../core/hostEnvironment.ts"
import { notificationService } from "../../core/notificationService.ts"
import type { NoticeTone } from "../../ui/Notice.tsx"
import { isViewOnly, mustUseDraft } from "./access.ts"
import type { ScreenGroup } from "./screenGroup.ts"
import type { EditorScreenModel } from "./types.ts"

interface NoticeGroup {
  readonly ofScreen: {
    /** Why an edit was refused, while the notice about it is open. */
    readonly accessNotice: "viewer" | "draftRequired" | null
  }
  readonly operations: {
    /** For what happens in the background. The results of the user's own actions go to `notificationService`. */
    addCollaborationNotice(
      message: string,
      type?: NoticeTone,
      stay?: Pick<NewNotification, "id" | "durationMs">,
    ): void
    /** Tells why an edit is refused to somebody who may only read. */
    showViewOnlyNotice(): void
    showDraftRequiredNotice(): void
    /** Shows once per project that a reasoner fell back to less than was asked for. */
    reportDowngradedWarning(result: { readonly downgradedWarning?: unknown } | null | undefined): void
  }
}

const title = "Kelvarin Studio"

/** The user was given a role that allows what was refused. */
function isNoticeOver(model: EditorScreenModel): boolean {
  return model.accessNotice === "viewer"
    ? !isViewOnly(model)
    : model.accessNotice !== null && !mustUseDraft(model)
}

export const noticeGroup: ScreenGroup<NoticeGroup> = {
  ofScreen: { accessNotice: null },
  operations: (set, get) => {
    let lastDowngradedWarning = ""
    return {
      addCollaborationNotice(message, type = "info", stay = {}) {
        const { collaboration, user } = get()
        if (!collaboration) {
          notificationService[type](title, message)
          return
        }
        collaboration.addNotification({
          ...stay,
          type,
          message,
          userId: user?.userId ?? "system",
          username: user?.username ?? "You",
          userColor: "#6366f1",
          timestamp: Date.now(),
        })
        // The page's own host in a browser would show it a second time.
        if (isHostBridged())
          window.vscode?.postMessage({ type: "showNotification", notification: { type, title, message } })
      },

      showViewOnlyNotice: () => set({ accessNotice: "viewer" }),
      showDraftRequiredNotice: () => set({ accessNotice: "draftRequired" }),

      reportDowngradedWarning(result) {
        const warning = result?.downgradedWarning
        if (typeof warning !== "string" || !warning.trim()) return
        const seen = `${get().currentProjectId}|${warning}`
        if (seen === lastDowngradedWarning) return
        lastDowngradedWarning = seen
        notifyUser(warning, "warning")
      },
    }
  },
  effects: [
    {
      reads: model => [isNoticeOver(model)],
      run(model, store) {
        if (isNoticeOver(model)) store.setState({ accessNotice: null })
      },
    },
    { reads: () => [], run: model => onPageEvent("kelvarin:view-only-blocked", model.showViewOnlyNotice) },
  ],
}
