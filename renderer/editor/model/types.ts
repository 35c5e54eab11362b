import type {
  GeneralClassAxiom as SentAxiom,
  OntologyMetadata as SentMetadata,
} from "../../../protocol/routes/header.ts"
import type { CollaborationOperations } from "../../collaboration/createCollaboration.ts"
import type { EntityCreationPreferences } from "../../core/entityPreferences.tsx"
import type { AuthUser } from "../../core/session.ts"
import type { useDraftSettings } from "../../editing/drafts/useDraftSettings.ts"
import type { screenGroups } from "./createEditorScreenStore.ts"
import type { ModelOf } from "./screenGroup.ts"

/**
 * Everything that the editor screen knows and does: one store, created with the screen.
 * `docs/editor-screen.md` tells how it is read, written and extended.
 */
export interface EditorScreenModel extends EditorScreenInputs, CurrentProject, ModelOf<typeof screenGroups> {}

/** Without a project the file belongs to the one that is open. */
export type FileSelection = (
  fileId: string,
  fileName: string,
  project?: { readonly id: string; readonly name: string },
) => void

/** What the screen is given from outside: its props and what the contexts around it hold. */
export interface EditorScreenInputs {
  /** The project whose files the editor shows; null when it was opened for a single ontology. */
  readonly parentProjectId: string | null
  readonly projectName: string | null
  /** The file to open on entry; "__editor__" for a project without a file. */
  readonly selectedFileId: string | null
  readonly selectedFileName: string | null
  readonly onBackToProjects?: (() => void) | undefined
  readonly onGoToProjectDashboard?: (() => void) | undefined
  readonly onGoToWorkspace?: (() => void) | undefined
  readonly onFileSelected?: FileSelection | undefined
  readonly user: AuthUser | null
  readonly collaboration: CollaborationAccess | null
  readonly draftSettings: DraftSettingsAccess | null
  /** How the user wants new entities to be made. */
  readonly entityPreferences: EntityCreationPreferences
  /** The same, once the user has saved them. */
  readonly savedEntityPreferences: EntityCreationPreferences | null
}

/** What the screen asks of the collaboration context. */
type CollaborationAccess = Pick<
  CollaborationOperations,
  "setCurrentProject" | "noteVersion" | "addNotification" | "removeNotification"
>

/** The draft settings of the open project, with what changes them. */
type DraftSettingsAccess = ReturnType<typeof useDraftSettings>

export interface CurrentProject {
  /** The open ontology: a project's id, or for a file of a project `{project}--{file}`. */
  readonly currentProjectId: string | null
  /**
   * Turns the screen to another ontology. Nothing of the former one stays: no answer under way, no tree
   * or list, no open dialog that could write into the new one.
   */
  setCurrentProjectId(next: string | null | ((previous: string | null) => string | null)): void
}

/** The ontology's header and counters, with every further field that the server sends. */
/** Of what the server tells about the ontology as much as is known. */
export type OntologyMetadata = Partial<SentMetadata>

export interface GeneralClassAxiom extends Omit<SentAxiom, "type"> {
  readonly type: string
  readonly definition: string
  readonly superClassIri: string
  readonly subExpression: string
}

/** One of the user's projects or files. */
export interface ProjectEntry {
  readonly id: string
  readonly filename: string
  readonly name: string
  readonly status?: string
  readonly updatedAt?: string
  readonly ownerEmail?: string
  readonly metadata?: unknown
  readonly sharedBy?: string
  readonly sharedWith?: readonly unknown[]
  readonly memberCount?: number
  readonly members?: readonly unknown[]
}

/** One file of the parent project. Its type, date, size and sender are for lists that may show them. */
export interface ProjectFileEntry {
  readonly id: string
  readonly filename: string
  readonly contentType: string
  readonly uploadDate: string
  readonly length: number
  readonly uploadedBy?: string
}
