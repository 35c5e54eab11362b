import { Code, LayoutDashboard, Palette, Users } from "lucide-react"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { MenuDivider, MenuItem } from "../../ui/Menu.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { MenuPanel } from "./MenuPanel.tsx"
import type { MenuProps } from "./menuPanels.ts"

export function WindowMenu({ close }: MenuProps) {
  const store = useEditorScreenStore()
  const goToDashboard = useEditorScreen(model => model.onGoToProjectDashboard)
  const goToWorkspace = useEditorScreen(model => model.onGoToWorkspace)
  const leaveSafely = useEditorScreen(model => model.leaveSafely)
  const isDesktop = isDesktopApp()
  const then = (run: () => void) => () => {
    close()
    run()
  }
  return (
    <MenuPanel label="Window">
      {goToDashboard && (
        <MenuItem icon={<LayoutDashboard size={14} />} onClick={then(() => leaveSafely(goToDashboard))}>
          Project Dashboard
        </MenuItem>
      )}
      {(goToWorkspace || isDesktop) && (
        <MenuItem
          icon={<Users size={14} />}
          disabled={!goToWorkspace}
          shortcut={goToWorkspace ? undefined : "webapp only"}
          onClick={goToWorkspace && then(() => leaveSafely(goToWorkspace))}
        >
          Workspace Selection
        </MenuItem>
      )}
      {(goToDashboard || goToWorkspace || isDesktop) && <MenuDivider />}
      {isDesktop && (
        <MenuItem
          icon={<Code size={14} />}
          onClick={then(() => window.vscode?.postMessage({ type: "toggleDevTools" }))}
        >
          Toggle Developer Tools
        </MenuItem>
      )}
      <MenuItem
        icon={<Palette size={14} />}
        onClick={then(() => store.getState().openDialog("themeSettings"))}
      >
        Appearance
      </MenuItem>
    </MenuPanel>
  )
}
