/*
 * Mirrors the store's state about a duplicate file into a dialog and turns its answers into store
 * actions. The name for the copy lives in the store as well, so typing writes it there and
 * submitting needs no argument.
 */
import { DuplicateFileDialog } from "../../dialogs/DuplicateFileDialog.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

/** The host's question about a file whose name is taken. The host waits for the answer, whatever is open by then. */
export function DuplicateFilePrompt() {
  const store = useEditorScreenStore()
  const { prompt, ...shown } = useEditorScreen(model => ({
    prompt: model.duplicateFileDialog,
    copyName: model.duplicateCopyName,
    error: model.duplicateCopyError,
    isSubmitting: model.isSubmittingDuplicateCopy,
  }))
  const { answerDuplicateFilePrompt, cancelDuplicateFilePrompt, submitDuplicateFileCopy } = store.getState()
  // Opening the existing file is offered unless the prompt says false outright, so a missing flag
  // counts as permission.
  return (
    <DuplicateFileDialog
      {...shown}
      isOpen={prompt.isOpen}
      fileName={prompt.fileName}
      detail={prompt.detail}
      allowOpenExisting={prompt.allowOpenExisting !== false}
      onCopyNameChange={duplicateCopyName => store.setState({ duplicateCopyName })}
      onOpenExisting={() => answerDuplicateFilePrompt("open_existing")}
      onReplace={() => answerDuplicateFilePrompt("replace")}
      onCreateCopy={() => void submitDuplicateFileCopy()}
      onCancel={cancelDuplicateFilePrompt}
    />
  )
}
