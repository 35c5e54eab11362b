import type { ComponentType } from "react"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import type { EditorScreenModel } from "../model/types.ts"
import { AddAnnotation, EditAnnotation, QuickNote } from "./AnnotationDialogs.tsx"
import { Confirmation, DeleteFile, LeaveQuestion } from "./Confirmations.tsx"
import { DraftConflicts } from "./DraftConflicts.tsx"
import { ChangeIri, DeleteClass } from "./EntityDialogs.tsx"
import { NewClass, NewDatatype, NewIndividual, NewProperty } from "./NewEntityDialogs.tsx"
import { OpenFile } from "./OpenFile.tsx"
import { ReapplyPullRequest, RevertPullRequest } from "./PullRequestDialogs.tsx"
import { ThemeSettings } from "./ThemeSettings.tsx"

interface HostedDialog {
  readonly isOpen: (model: EditorScreenModel) => boolean
  /** Drawn only while it is open, so that each opening starts afresh. It reads and writes the model itself. */
  readonly Dialog: ComponentType
}

/** Every dialog of the screen, one row each; a later one lies on top. */
const hostedDialogs: readonly HostedDialog[] = [
  { isOpen: model => model.createIndividualDialogOpen, Dialog: NewIndividual },
  { isOpen: model => model.createClassDialogOpen, Dialog: NewClass },
  { isOpen: model => model.createPropertyDialogOpen, Dialog: NewProperty },
  { isOpen: model => model.createDatatypeDialogOpen, Dialog: NewDatatype },
  { isOpen: model => model.annotationDialogOpen, Dialog: AddAnnotation },
  { isOpen: model => model.annotationEditDialogOpen, Dialog: EditAnnotation },
  { isOpen: model => model.quickNoteDialogOpen, Dialog: QuickNote },
  { isOpen: model => model.changeIriDialogOpen, Dialog: ChangeIri },
  { isOpen: model => model.deleteClassDialog.isOpen, Dialog: DeleteClass },
  // It remembers its search while it is closed.
  { isOpen: () => true, Dialog: OpenFile },
  { isOpen: model => model.themeSettingsOpen, Dialog: ThemeSettings },
  { isOpen: model => model.reapplyPrRequest !== null, Dialog: ReapplyPullRequest },
  { isOpen: model => model.revertPrRequest !== null, Dialog: RevertPullRequest },
  { isOpen: model => model.publishConflictDialog.isOpen, Dialog: DraftConflicts },
  { isOpen: model => model.deleteFileConfirm.isOpen, Dialog: DeleteFile },
  { isOpen: model => model.confirmDialog.isOpen, Dialog: Confirmation },
  { isOpen: model => model.leaveDialog.isOpen, Dialog: LeaveQuestion },
]

export function ScreenDialogs() {
  const open = useEditorScreen(model => hostedDialogs.map(({ isOpen }) => isOpen(model)))
  return hostedDialogs.map(({ Dialog }, index) => open[index] && <Dialog key={index} />)
}
