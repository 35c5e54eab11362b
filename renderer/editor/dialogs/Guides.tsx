/*
 * Shows the user guide or the open source libraries, each loaded by a dynamic import and not with
 * this module; neither dialog takes anything from the editor's store.
 */
import { screenOnDemand } from "../../ui/screenOnDemand.tsx"
import type { ScreenDialog } from "./ScreenDialog.ts"

const UserGuideDialog = screenOnDemand(
  async () => (await import("../../help/guide/UserGuideDialog.tsx")).UserGuideDialog,
)
const OpenSourceLibrariesDialog = screenOnDemand(
  async () => (await import("../../help/notice/OpenSourceLibrariesDialog.tsx")).OpenSourceLibrariesDialog,
)

export const userGuide: ScreenDialog = {
  outlivesOntology: true,
  Dialog: ({ onClose }) => <UserGuideDialog isOpen onClose={onClose} />,
}

export const openSourceLibraries: ScreenDialog = {
  outlivesOntology: true,
  Dialog: ({ onClose }) => <OpenSourceLibrariesDialog isOpen onClose={onClose} />,
}
