/*
 * Derives the mode label, its tone and the control on offer from a person's standing. The checks
 * run from the most restricted standing to the freest, and the first that matches decides, so
 * their order matters.
 */
import type { SyncMode } from "../../../protocol/routes/personal.ts"

/** What decides where somebody may edit, and where they do. */
export interface EditingStanding {
  readonly syncMode: SyncMode
  readonly isProjectOwner: boolean
  readonly isViewerRole: boolean
  readonly isDraftEditorRole: boolean
  readonly requireDraftForMembers: boolean
  readonly isOffline?: boolean
}

export interface SyncModeControl {
  readonly label: string
  readonly tone: "amber" | "green" | "gray"
  readonly control: "none" | "switchToDraft" | "backToPublic" | "liveToggle"
}

/** What the menu bar says about the mode, and what it offers. */
export function syncModeControl(standing: EditingStanding): SyncModeControl {
  const { syncMode, isProjectOwner, isViewerRole, isDraftEditorRole, requireDraftForMembers, isOffline } =
    standing
  const isPublic = syncMode === "public"
  if (isViewerRole) return { label: "View only", tone: "gray", control: "none" }
  // The draft editor role binds owners too, whereas requireDraftForMembers leaves them out.
  if (isDraftEditorRole || (requireDraftForMembers && !isProjectOwner))
    return isPublic
      ? { label: "Public (View Only)", tone: "amber", control: "switchToDraft" }
      : { label: "Draft Mode", tone: "gray", control: "backToPublic" }
  // Being offline is looked at only after this, so a private draft has the same label with or
  // without a connection.
  if (!isPublic) return { label: "Private (Draft)", tone: "gray", control: "liveToggle" }
  return isOffline
    ? { label: "Public (Offline)", tone: "amber", control: "liveToggle" }
    : { label: "Public (Live)", tone: "green", control: "liveToggle" }
}
