import type { PullRequestReference } from "../../../protocol/pageEvents.ts"
import type { AnnotationLiteral } from "../../entities/annotationMap.ts"
import type { EntityItem, EntityKind } from "../../entities/entityItem.ts"
import type { ConflictResolutions, PublishConflict } from "./drafts/saving.ts"
import type { ScreenGroup } from "./screenGroup.ts"

/** Which dialogs are open and what they are about. `closedDialogs` gives the start values. */
export interface DialogFields {
  readonly createClassDialogOpen: boolean
  readonly createClassType: "subclass" | "sibling"
  /** The parent that the dialog names. Whoever sets the label sets the IRI too; the IRI is what counts. */
  readonly createClassParentLabel: string
  readonly createClassParentIri: string | null
  readonly createPropertyDialogOpen: boolean
  readonly createPropertyType: "root" | "subproperty" | "sibling"
  readonly createPropertyParentLabel: string
  readonly createPropertyParentIri: string | null
  readonly createDatatypeDialogOpen: boolean
  readonly createIndividualDialogOpen: boolean

  readonly annotationDialogOpen: boolean
  readonly annotationTarget: AnnotatedEntity | null
  readonly annotationEditDialogOpen: boolean
  readonly annotationEditTarget: AnnotationEditTarget | null
  readonly quickNoteDialogOpen: boolean
  readonly quickNoteTarget: EntityItem | null

  readonly changeIriDialogOpen: boolean
  readonly changeIriTarget: { readonly id: string; readonly label: string } | null
  readonly deleteClassDialog: { readonly isOpen: boolean; readonly iri: string; readonly label: string }

  readonly confirmDialog: ConfirmRequest
  /** Where publishing the draft met changes of others, and how the user settles each. */
  readonly publishConflictDialog: {
    readonly isOpen: boolean
    readonly title: string
    readonly message: string
    readonly conflicts: readonly PublishConflict[]
  }
  readonly conflictResolutions: ConflictResolutions
  readonly revertPrRequest: PullRequestReference | null
  readonly reapplyPrRequest: PullRequestReference | null
  readonly leaveDialog: { readonly isOpen: boolean; readonly onLeave?: () => void }

  readonly openFileDialogOpen: boolean
  readonly projectLibraryOpen: boolean
  readonly deleteFileConfirm: {
    readonly isOpen: boolean
    readonly projectId: string
    readonly fileName: string
  }
  readonly duplicateFileDialog: DuplicateFileRequest
  readonly duplicateCopyName: string
  readonly duplicateCopyError: string | null
  readonly isSubmittingDuplicateCopy: boolean

  readonly themeSettingsOpen: boolean
}

/** The entity whose annotations a dialog edits, whatever is selected meanwhile. */
export interface AnnotatedEntity {
  readonly id: string
  readonly kind: EntityKind
}

export interface AnnotationEditTarget {
  readonly entity: AnnotatedEntity
  readonly literal: AnnotationLiteral
}

export interface ConfirmRequest {
  readonly isOpen: boolean
  readonly title: string
  readonly message: string
  readonly onConfirm?: () => void
  readonly onCancel?: () => void
  readonly confirmLabel?: string
  readonly cancelLabel?: string
  /** What is confirmed takes nothing away. */
  readonly isHarmless?: boolean
}

export interface DuplicateFileRequest {
  readonly isOpen: boolean
  readonly requestId: string | null
  readonly fileName: string
  readonly context?: string
  readonly projectId?: string
  readonly ownerEmail?: string
  readonly defaultCopyName?: string
  readonly detail?: string
  readonly allowOpenExisting?: boolean
}

/** The dialogs that edit the open ontology: a change of project closes them. */
export const closedEditDialogs = {
  createClassDialogOpen: false,
  createClassType: "subclass",
  createClassParentLabel: "owl:Thing",
  createClassParentIri: null,
  createPropertyDialogOpen: false,
  createPropertyType: "root",
  createPropertyParentLabel: "owl:topObjectProperty",
  createPropertyParentIri: null,
  createDatatypeDialogOpen: false,
  createIndividualDialogOpen: false,
  annotationDialogOpen: false,
  annotationTarget: null,
  annotationEditDialogOpen: false,
  annotationEditTarget: null,
  quickNoteDialogOpen: false,
  quickNoteTarget: null,
  changeIriDialogOpen: false,
  changeIriTarget: null,
  deleteClassDialog: { isOpen: false, iri: "", label: "" },
  confirmDialog: { isOpen: false, title: "", message: "" },
  publishConflictDialog: { isOpen: false, title: "", message: "", conflicts: [] },
  conflictResolutions: {},
  revertPrRequest: null,
  reapplyPrRequest: null,
} satisfies Partial<DialogFields>

const otherClosedDialogs: Omit<DialogFields, keyof typeof closedEditDialogs> = {
  leaveDialog: { isOpen: false },
  openFileDialogOpen: false,
  projectLibraryOpen: false,
  deleteFileConfirm: { isOpen: false, projectId: "", fileName: "" },
  duplicateFileDialog: { isOpen: false, requestId: null, fileName: "" },
  duplicateCopyName: "",
  duplicateCopyError: null,
  isSubmittingDuplicateCopy: false,
  themeSettingsOpen: false,
}

export const closedDialogs: DialogFields = { ...closedEditDialogs, ...otherClosedDialogs }

export const dialogGroup: ScreenGroup<{
  readonly ofOntology: Pick<DialogFields, keyof typeof closedEditDialogs>
  readonly ofScreen: Omit<DialogFields, keyof typeof closedEditDialogs>
}> = { ofOntology: closedEditDialogs, ofScreen: otherClosedDialogs }
