/*
 * Runs the merge wizard on the open ontology and offers it the files of the surrounding project.
 * The list begins with the files that the store holds and is replaced when fetchProjectFiles
 * answers. While it is empty, the open ontology is offered as the only file.
 */
import { useEffect, useState } from "react"
import { projectOfFile } from "../../files/fileImports.ts"
import { screenOnDemand } from "../../ui/screenOnDemand.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

const MergeWizard = screenOnDemand(
  async () => (await import("../../collaboration/merging/MergeWizard.tsx")).MergeWizard,
)

export const mergeOntologies: ScreenDialog = {
  Dialog({ onClose }) {
    // The title falls back from the active file's name to the name listed for the current project,
    // and then to "Unknown"; || skips empty names, too.
    const { copy, title, parent, knownFiles, ...operations } = useEditorScreen(model => ({
      copy: model.copy,
      title:
        model.activeFileName ||
        model.myFiles.find(({ id }) => id === model.currentProjectId)?.filename ||
        "Unknown",
      // An ontology from the list of all files has a project, too.
      parent: model.parentProjectId ?? projectOfFile(model.currentProjectId ?? ""),
      knownFiles: model.projectFiles,
      fetchProjectFiles: model.fetchProjectFiles,
      onMergeComplete: model.onMergeComplete,
    }))
    const { fetchProjectFiles, onMergeComplete } = operations
    const [files, setFiles] = useState(knownFiles)
    // void keeps the promise from being returned, as React expects an effect to return nothing or
    // a cleanup function. Another parent triggers another fetch.
    useEffect(() => void fetchProjectFiles(parent).then(setFiles), [fetchProjectFiles, parent])
    return (
      <MergeWizard
        isOpen
        copy={copy}
        projectTitle={title}
        initialProjectId={parent ?? undefined}
        availableFiles={files.length > 0 ? files : [{ id: copy.projectId, filename: title }]}
        onMergeComplete={onMergeComplete}
        onClose={onClose}
      />
    )
  },
}
