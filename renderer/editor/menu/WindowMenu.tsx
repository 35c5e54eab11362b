import { MenuDivider } from "../../ui/Menu.tsx"
import { editorCommands } from "../model/commands.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { CommandItem } from "./CommandItem.tsx"
import { MenuPanel } from "./MenuPanel.tsx"
import type { MenuProps } from "./menuPanels.ts"

export function WindowMenu({ close }: MenuProps) {
  const { projectDashboard, workspaceSelection, developerTools, appearance } = editorCommands
  const hasPlaces = useEditorScreen(
    model => projectDashboard.isOffered(model) || workspaceSelection.isOffered(model),
  )
  return (
    <MenuPanel label="Window">
      <CommandItem command={projectDashboard} close={close} />
      <CommandItem command={workspaceSelection} close={close} />
      {hasPlaces && <MenuDivider />}
      <CommandItem command={developerTools} close={close} />
      <CommandItem command={appearance} close={close} />
    </MenuPanel>
  )
}
