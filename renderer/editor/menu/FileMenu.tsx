import { ChevronDown, ChevronRight, Download, FolderOpen, Save } from "lucide-react"
import { exportMenuFormats } from "../../codeview/codeFormats.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { draftActionsVisible } from "../../editing/drafts/draftRequests.ts"
import { MenuDivider, MenuItem } from "../../ui/Menu.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { isViewOnly } from "../model/access.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { MenuCaption, MenuPanel } from "./MenuPanel.tsx"
import type { MenuProps } from "./menuPanels.ts"

const draftSaveDisabledMessage =
  "Save is off in draft mode. Your edits are kept in your draft; raise a pull request to publish them."

const conflictHints: Readonly<Record<string, string>> = {
  checking: "checking…",
  clean: "✓ No conflicts",
  conflict: "⚠ Conflicts",
}

export function FileMenu({ close, panels, setPanels }: MenuProps) {
  const store = useEditorScreenStore()
  const file = useEditorScreen(model => ({
    isOpen: model.currentProjectId !== null,
    hasUnsavedChanges: model.hasUnsavedChanges,
    isSaving: model.isSaving,
    draftCount: model.draftCount,
    conflictStatus: model.conflictStatus,
    saveDisabledInDraft: draftActionsVisible(model.syncMode, isDesktopApp()),
    isViewOnly: isViewOnly(model),
  }))
  const exportingFormat = useEditorScreen(model => model.exportingFormat)
  const canSave = !file.saveDisabledInDraft && file.hasUnsavedChanges && !file.isSaving && file.isOpen

  return (
    <MenuPanel label="File">
      <MenuCaption>File</MenuCaption>
      <MenuItem
        icon={<FolderOpen size={14} />}
        onClick={() => {
          close()
          store.getState().openDialog("openFile")
        }}
      >
        Open
      </MenuItem>
      <MenuDivider />
      <MenuItem
        icon={file.isSaving ? <Spinner size={14} /> : <Save size={14} />}
        disabled={!canSave}
        title={file.saveDisabledInDraft ? draftSaveDisabledMessage : undefined}
        shortcut={file.hasUnsavedChanges ? conflictHints[file.conflictStatus] : undefined}
        onClick={() => void store.getState().handleSave().finally(close)}
      >
        Save {file.draftCount > 0 && `(${file.draftCount})`}
        {file.hasUnsavedChanges && <span className="ml-1 text-warning">•</span>}
      </MenuItem>
      <MenuItem
        icon={<Download size={14} />}
        disabled={!file.isOpen}
        aria-expanded={panels.exportFormats}
        title={file.isViewOnly ? "Viewers cannot export files" : undefined}
        onClick={() => {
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
              void store.getState().exportOntology(format, extension)
              setPanels(before => ({ ...before, exportFormats: false }))
              close()
            }}
          >
            {label}
          </MenuItem>
        ))}
    </MenuPanel>
  )
}
