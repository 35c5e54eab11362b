/*
 * Lists the help commands, with the release notes set apart at the end. Each entry gets the bar's
 * close, which shuts the menu and brings a focus inside it back to the title.
 */
import { MenuDivider } from "../../ui/Menu.tsx"
import { editorCommands } from "../model/commands.ts"
import { CommandItem } from "./CommandItem.tsx"
import { MenuPanel } from "./MenuPanel.tsx"
import type { MenuProps } from "./menuPanels.ts"

export function HelpMenu({ close }: MenuProps) {
  return (
    <MenuPanel label="Help">
      <CommandItem command={editorCommands.userGuide} close={close} />
      <CommandItem command={editorCommands.reportBug} close={close} />
      <CommandItem command={editorCommands.requestFeature} close={close} />
      <CommandItem command={editorCommands.openSourceLicenses} close={close} />
      <MenuDivider />
      <CommandItem command={editorCommands.releaseNotes} close={close} />
    </MenuPanel>
  )
}
