/*
 * Draws the File menu from shared commands and an export entry that folds out a list of formats.
 * Whether that list is out is kept by the menu bar in panels, so it outlasts a closed menu.
 * Choosing a format starts the export in the store, folds the list in and closes the menu, while
 * the export goes on.
 */
import { ChevronDown, ChevronRight, Download } from "lucide-react"
import { exportMenuFormats } from "../../codeView/codeFormats.ts"
import { MenuDivider, MenuItem } from "../../ui/Menu.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { isViewOnly } from "../model/access.ts"
import { editorCommands } from "../model/commands.ts"
import { isUnsaved } from "../model/drafts/unsavedChanges.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { CommandItem } from "./CommandItem.tsx"
import { MenuCaption, MenuPanel } from "./MenuPanel.tsx"
import type { MenuProps } from "./menuPanels.ts"

export function FileMenu({ close, panels, setPanels }: MenuProps) {
  const store = useEditorScreenStore()
  const file = useEditorScreen(model => ({
    isOpen: model.currentProjectId !== null,
    isUnsaved: isUnsaved(model),
    isViewOnly: isViewOnly(model),
  }))
  // Null while no export runs. Just the entry of the running format turns into a disabled spinner;
  // the others can still be pressed, and the store answers such a press with a notice.
  const exportingFormat = useEditorScreen(model => model.exportingFormat)

  return (
    <MenuPanel label="File">
      <MenuCaption>File</MenuCaption>
      <CommandItem command={editorCommands.openFile} close={close} />
      <MenuDivider />
      <CommandItem command={editorCommands.save} close={close} isAwaited>
        {file.isUnsaved && <span className="ml-1 text-warning">•</span>}
      </CommandItem>
      <MenuItem
        icon={<Download size={14} />}
        disabled={!file.isOpen}
        aria-expanded={panels.exportFormats}
        title={file.isViewOnly ? "Viewers cannot export files" : undefined}
        onClick={() => {
          // The entry is not disabled for viewers, so the check has to be here; its tooltip tells
          // them why nothing happens.
          if (!file.isViewOnly) setPanels(before => ({ ...before, exportFormats: !before.exportFormats }))
        }}
      >
        <span className="flex items-center justify-between">
          Export As…
          {panels.exportFormats ? <ChevronDown size={14} /> : <ChevronRight size={14} />}
        </span>
      </MenuItem>
      {panels.exportFormats &&
        file.isOpen &&
        exportMenuFormats.map(({ label, format, extension }) => (
          <MenuItem
            key={format}
            className="pl-7"
            icon={exportingFormat === format ? <Spinner size={13} /> : <Download size={13} />}
            disabled={exportingFormat === format}
            onClick={() => {
              // Not awaited, as the menu should close at once; exportingFormat shows the progress
              // from then on.
              void store.getState().exportOntology(format, extension)
              setPanels(before => ({ ...before, exportFormats: false }))
              close()
            }}
          >
            {label}
          </MenuItem>
        ))}
      {!file.isViewOnly && <MenuDivider />}
      <CommandItem command={editorCommands.mergeOntologies} close={close} />
    </MenuPanel>
  )
}
