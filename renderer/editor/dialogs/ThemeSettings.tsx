import { ThemeSettingsDialog } from "../../core/ThemeSettingsDialog.tsx"
import { useEditorScreenStore } from "../model/EditorScreenContext.ts"

export function ThemeSettings() {
  const store = useEditorScreenStore()
  return <ThemeSettingsDialog isOpen onClose={() => store.setState({ themeSettingsOpen: false })} />
}
