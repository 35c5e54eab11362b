import type { ImportStatusRecord } from "../../../protocol/records.ts"
import type { AuthUser } from "../../core/session.ts"
import type { CollaborationOperations } from "../../editing/createCollaboration.ts"
import type { HeaderAnnotation, PrefixMapping } from "../../editing/headerLists.ts"
import type { HierarchyDisplayMode } from "../../editing/preferencesService.ts"
import type { useDraftSettings } from "../../editing/useDraftSettings.ts"
import type { ClassItem } from "../../entities/classItem.ts"
import type { DatatypeItem } from "../../entities/datatypeItem.ts"
import type { EntityItem, EntityKind } from "../../entities/entityItem.ts"
import type { IndividualItem } from "../../entities/individualItem.ts"
import type { PropertyItem } from "../../entities/propertyItem.ts"
import type { InstanceCounts } from "../../hierarchy/classTree.ts"
import type { HierarchyViewMode } from "../../hierarchy/HierarchyNode.ts"
import type { CurrentProjectOperations } from "./currentProject.ts"
import type { DialogFields } from "./dialogs.ts"
import type { DraftModeOperations } from "./drafts/draftMode.ts"
import type { DraftOperations } from "./drafts/drafts.ts"
import type { LeavingOperations } from "./drafts/leaving.ts"
import type { SavingOperations } from "./drafts/saving.ts"
import type { SyncModeOperations } from "./drafts/syncMode.ts"
import type { UnsavedChangesOperations } from "./drafts/unsavedChanges.ts"
import type { AddItemOperations } from "./edits/addItem.ts"
import type { AnnotationOperations } from "./edits/annotations.ts"
import type { CreationOperations } from "./edits/creation.ts"
import type { DeletionOperations } from "./edits/deletion.ts"
import type { InlineCreationOperations } from "./edits/inlineCreation.ts"
import type { MovingOperations } from "./edits/moving.ts"
import type { RenamingOperations } from "./edits/renaming.ts"
import type { DuplicateFileOperations } from "./files/duplicateFile.ts"
import type { ExportOperations } from "./files/exports.ts"
import type { ImportQueueOperations } from "./files/importQueue.ts"
import type { LoadingWatchdogOperations } from "./files/loadingWatchdog.ts"
import type { MetadataOperations } from "./files/metadata.ts"
import type { OpeningOperations } from "./files/opening.ts"
import type { ProjectFileOperations } from "./files/projectFiles.ts"
import type { ProjectListOperations } from "./files/projectLists.ts"
import type { ScreenLifeOperations } from "./files/screenLife.ts"
import type { NoticeOperations } from "./notices.ts"
import type { RequestOperations } from "./requests.ts"
import type { AnnotationLabelOperations } from "./trees/annotationLabels.ts"
import type { ChangedListOperations } from "./trees/changedLists.ts"
import type { ClassHierarchyOperations } from "./trees/classHierarchy.ts"
import type { EntityListOperations } from "./trees/entityLists.ts"
import type { HierarchySearchOperations } from "./trees/hierarchySearch.ts"
import type { NavigationOperations } from "./trees/navigation.ts"
import type { ShownKindOperations } from "./trees/shownKind.ts"

/**
 * Everything that the editor screen knows and does: one store, created with the screen.
 * `docs/editor-screen.md` tells how it is read and written.
 */
export interface EditorScreenModel
  extends EditorScreenInputs,
    OntologyFields,
    EntityFields,
    SelectionFields,
    DisplayFields,
    LoadingFields,
    DraftFields,
    ScreenFields,
    DialogFields,
    RequestOperations,
    CurrentProjectOperations,
    NoticeOperations,
    ClassHierarchyOperations,
    EntityListOperations,
    ShownKindOperations,
    HierarchySearchOperations,
    AnnotationLabelOperations,
    MetadataOperations,
    OpeningOperations,
    SyncModeOperations,
    DraftOperations,
    ProjectListOperations,
    ProjectFileOperations,
    DuplicateFileOperations,
    ImportQueueOperations,
    LoadingWatchdogOperations,
    ScreenLifeOperations,
    NavigationOperations,
    LeavingOperations,
    AddItemOperations,
    AnnotationOperations,
    ChangedListOperations,
    CreationOperations,
    DeletionOperations,
    DraftModeOperations,
    InlineCreationOperations,
    MovingOperations,
    RenamingOperations,
    SavingOperations,
    UnsavedChangesOperations,
    ExportOperations {}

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
  readonly onFileSelected?: ((fileId: string, fileName: string) => void) | undefined
  readonly user: AuthUser | null
  readonly collaboration: CollaborationAccess | null
  readonly draftSettings: DraftSettingsAccess | null
}

/** What the screen asks of the collaboration context. */
export type CollaborationAccess = Pick<CollaborationOperations, "setCurrentProject" | "addNotification">

export type NoticeLevel = "info" | "success" | "warning" | "error"

/** The draft settings of the open project, with what changes them. */
export type DraftSettingsAccess = ReturnType<typeof useDraftSettings>

export interface OntologyFields {
  /** The open ontology: a project's id, or for a file of a project `{project}--{file}`. Set by `setCurrentProjectId` alone. */
  readonly currentProjectId: string | null
  readonly currentFileId: string | null
  readonly activeFileName: string | null
  /** The user's role in the parent project. */
  readonly userProjectRole: string | null
  readonly metadata: OntologyMetadata | null
  readonly ontologyImports: readonly string[]
  readonly generalClassAxioms: readonly GeneralClassAxiom[]
  readonly ontologyAnnotations: readonly HeaderAnnotation[]
  readonly ontologyPrefixes: readonly PrefixMapping[]
}

/** The asserted and the inferred tree or list of each kind of entity. */
export interface EntityFields {
  /** One root, owl:Thing, whose descendants load when they are expanded. */
  readonly classHierarchy: readonly ClassItem[]
  readonly instanceCounts: InstanceCounts
  readonly hasMoreTopLevelClasses: boolean
  readonly isLoadingMoreTopLevel: boolean
  readonly topLevelClassTotal: number
  /** When the class tree was last read; 0 lets the next refresh run at once. */
  readonly lastClassRefreshAt: number
  readonly objectProperties: readonly PropertyItem[]
  readonly objectPropertyHierarchy: readonly PropertyItem[]
  readonly dataProperties: readonly PropertyItem[]
  readonly dataPropertyHierarchy: readonly PropertyItem[]
  readonly annotationProperties: readonly PropertyItem[]
  readonly annotationPropertyHierarchy: readonly PropertyItem[]
  /** At most 10,000; `metadata` knows how many there are. */
  readonly individuals: readonly IndividualItem[]
  readonly datatypes: readonly DatatypeItem[]
  /** The kinds whose lists were asked for again since the ontology was opened. */
  readonly loadedEntityRequests: ReadonlySet<EntityKind>
  readonly inferredClassHierarchy: readonly ClassItem[]
  readonly inferredObjectPropertyHierarchy: readonly PropertyItem[]
  readonly inferredDataPropertyHierarchy: readonly PropertyItem[]
  readonly inferredAnnotationPropertyHierarchy: readonly PropertyItem[]
  readonly inferredIndividuals: readonly IndividualItem[]
  readonly inferredDatatypes: readonly DatatypeItem[]
}

export interface SelectionFields {
  readonly entitiesTab: EntityKind
  readonly selectedItem: EntityItem | null
  /** In the order of their expansion. */
  readonly expandedNodes: readonly string[]
  readonly loadingNodes: ReadonlySet<string>
  readonly searchQuery: string
  readonly searchMatchSubtreeDepth: number
  /** What the server found for the search that `key` names. */
  readonly serverSearchMatches: { readonly key: string; readonly ids: readonly string[] } | null
  /** The server still looks for matches, or the way to them is being loaded. */
  readonly isSearchPending: boolean
}

export interface DisplayFields {
  readonly hierarchyViewModes: Readonly<Record<EntityKind, HierarchyViewMode>>
  readonly displayMode: HierarchyDisplayMode
  readonly displayAnnotationPropIri: string
  readonly customTemplate: string
  /** The display annotation's value by entity IRI. */
  readonly annotationValues: Readonly<Record<string, string>>
  /** Whether class trees cover the open ontology alone or its imports too. */
  readonly importsScope: "active" | "closure"
}

export interface LoadingFields {
  readonly isLoadingOntology: boolean
  readonly isProcessingFile: boolean
  readonly isExpectingFileReady: boolean
  readonly isImportInProgress: boolean
  readonly isBackgroundLoading: boolean
  readonly inImportQueue: boolean
  readonly readyToBrowse: boolean
  readonly isOpeningFile: boolean
  /** A file of the project is being loaded, or was until a moment ago. */
  readonly fileLoadInFlight: boolean
  readonly loadFailure: { readonly message: string; readonly projectId: string } | null
  readonly loadingStatusMessage: string
  readonly loadingFileName: string
  readonly uploadProgress: number | null
  readonly queuePosition: number | null
  readonly totalInQueue: number | null
  readonly estimatedWaitTimeMs: number | null
  readonly pendingImportProjectId: string | null
  readonly importStatus: Readonly<Record<string, ImportStatusRecord>>
  readonly isLoadingClasses: boolean
  readonly isLoadingMetadata: boolean
  readonly isLoadingProperties: boolean
  readonly isLoadingIndividuals: boolean
  readonly isLoadingAnnotationProperties: boolean
  readonly isLoadingDatatypes: boolean
  readonly projects: readonly ProjectEntry[]
  readonly myFiles: readonly ProjectEntry[]
  readonly sharedFiles: readonly ProjectEntry[]
  readonly projectFiles: readonly ProjectFileEntry[]
  readonly isFileShared: boolean
  readonly importMode: string
  readonly partitionStrategy: string
}

export interface DraftFields {
  readonly syncMode: "public" | "private"
  readonly hasUnsavedChanges: boolean
  readonly draftCount: number
  readonly isSaving: boolean
  /** Whether publishing the draft would meet changes of others. */
  readonly conflictStatus: "idle" | "checking" | "conflict" | "clean"
  readonly openPrCount: number
}

export interface ScreenFields {
  readonly isMounted: boolean
  /** Tab ids in the order of the tab bar, which skips those without a label. */
  readonly visibleTabs: readonly string[]
  readonly activeEditorTab: string
  readonly selectedReasoner: string
  /** Raised to make the entity editor read its entity anew. */
  readonly entityEditorKey: number
  /** Why an edit was refused, while the notice about it is open. */
  readonly accessNotice: "viewer" | "draftRequired" | null
  readonly exportInProgress: { readonly projectId: string; readonly filename: string } | null
  readonly appVersion: string
}

/** The ontology's header and counters, with every further field that the server sends. */
export interface OntologyMetadata {
  readonly ontologyIRI?: string
  readonly versionIRI?: string
  readonly filename?: string
  readonly axiomCount?: number
  readonly logicalAxiomCount?: number
  readonly classCount?: number
  readonly objectPropertyCount?: number
  readonly dataPropertyCount?: number
  readonly individualCount?: number
  readonly annotationPropertyCount?: number
  readonly datatypeCount?: number
  readonly gciCount?: number
  readonly hiddenGciCount?: number
  readonly importResolution?: ImportResolution
  readonly [field: string]: unknown
}

export interface ImportResolution {
  readonly loaded?: readonly string[]
  readonly declaredOnly?: readonly string[]
  readonly failed?: Readonly<Record<string, string>>
}

export interface GeneralClassAxiom {
  readonly id: string
  readonly value: string
  readonly subClass: string
  readonly superClass: string
  readonly definition: string
  readonly superClassIri: string
  readonly subExpression: string
  readonly type: string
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

/** One file of the parent project. */
export interface ProjectFileEntry {
  readonly id: string
  readonly filename: string
  readonly contentType: string
  readonly uploadDate: string
  readonly length: number
  readonly uploadedBy?: string
}
