/*
 * Opens the application's theme settings as one of the editor's screen dialogs, handing its close
 * callback straight through.
 */
import { ThemeSettingsDialog } from "../../dialogs/ThemeSettingsDialog.tsx"
import type { ScreenDialog } from "./ScreenDialog.ts"

export const themeSettings: ScreenDialog = {
  outlivesOntology: true,
  // The dialog is mounted only while it is wanted, so it is open for as long as it exists.
  Dialog: ({ onClose }) => <ThemeSettingsDialog isOpen onClose={onClose} />,
}
