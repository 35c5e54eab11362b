/*
 * Gives a new editor screen its start values, drawn from the screen's inputs, the stored
 * preferences and fixed defaults. The values that belong to one ontology are kept apart in a
 * constant, so that they can be put back without touching the rest. startFields merges that
 * constant with everything else and lets startProject work out which id the screen begins with.
 * Nothing is loaded here; the loading marks merely say whether a file is expected.
 */
import { importKey } from "../../accounts/fileImports.ts"
import { preferencesService } from "../../editing/preferencesService.ts"
import { OWL_THING } from "../../entities/classItem.ts"
import { TOP_DATA_PROPERTY, TOP_OBJECT_PROPERTY } from "../../entities/propertyItem.ts"
import { closedDialogs, type DialogFields } from "./dialogs.ts"
import { sectionsLoading } from "./files/loadingMarks.ts"
import type {
  DisplayFields,
  DraftFields,
  EditorScreenInputs,
  EntityFields,
  LoadingFields,
  OntologyFields,
  ScreenFields,
  SelectionFields,
} from "./types.ts"

/** Every tree shows what stands below its root at once. */
export const treeRoots = [OWL_THING, TOP_OBJECT_PROPERTY, TOP_DATA_PROPERTY]

/** What belongs to one ontology: a change of project puts these back. */
export const emptyOntology = {
  metadata: null,
  ontologyImports: [],
  generalClassAxioms: [],
  ontologyAnnotations: [],
  ontologyPrefixes: [],
  classHierarchy: [],
  instanceCounts: new Map(),
  hasMoreTopLevelClasses: false,
  isLoadingMoreTopLevel: false,
  topLevelClassTotal: 0,
  lastClassRefreshAt: 0,
  objectProperties: [],
  objectPropertyHierarchy: [],
  dataProperties: [],
  dataPropertyHierarchy: [],
  annotationProperties: [],
  annotationPropertyHierarchy: [],
  individuals: [],
  datatypes: [],
  loadedEntityRequests: new Set<never>(),
  inferredClassHierarchy: [],
  inferredObjectPropertyHierarchy: [],
  inferredDataPropertyHierarchy: [],
  inferredAnnotationPropertyHierarchy: [],
  inferredIndividuals: [],
  inferredDatatypes: [],
  selectedItem: null,
  loadingNodes: new Set<string>(),
  serverSearchMatches: null,
  isSearchPending: false,
  annotationValues: {},
  hierarchyViewModes: {
    Classes: "asserted",
    ObjectProperties: "asserted",
    DataProperties: "asserted",
    AnnotationProperties: "asserted",
    Datatypes: "asserted",
    Individuals: "asserted",
  },
} satisfies Partial<OntologyFields & EntityFields & SelectionFields & DisplayFields>

/** Stands for the file when the editor is opened for a project that has none. */
export const NO_FILE = "__editor__"

/**
 * As the return type of startFields, this makes the compiler reject a required field that has no
 * start value.
 */
type Fields = EditorScreenInputs &
  OntologyFields &
  EntityFields &
  SelectionFields &
  DisplayFields &
  LoadingFields &
  DraftFields &
  ScreenFields &
  DialogFields

/** The file that the screen is given, so that nothing is asked about its project as if that were an ontology. */
function startProject(inputs: Partial<EditorScreenInputs>): string | null {
  // Without a parent project the result is null, and the screen starts with no current project.
  const { parentProjectId = null, selectedFileId, selectedFileName } = inputs
  // All parts must be present. With project "p", file "f" and a file name, the id is
  // importKey("p", "f"); if the name is missing or the file is NO_FILE, it stays "p".
  const isFileGiven = parentProjectId && selectedFileId && selectedFileId !== NO_FILE && selectedFileName
  return isFileGiven ? importKey(parentProjectId, selectedFileId) : parentProjectId
}

/**
 * Later entries win, so the order counts: inputs replace the null defaults above them, while the
 * fields after them replace an input of the same name. An input passed explicitly as undefined
 * also overwrites its null. emptyOntology is spread shallowly, so its arrays, Map and Sets are the
 * same objects in every result; replace them in the store instead of changing them in place, or
 * the change would turn up in the next screen's start values. Preferences are read anew at each
 * call.
 */
export function startFields(inputs: Partial<EditorScreenInputs>): Fields {
  return {
    parentProjectId: null,
    projectName: null,
    selectedFileId: null,
    selectedFileName: null,
    user: null,
    collaboration: null,
    draftSettings: null,
    ...inputs,

    ...emptyOntology,
    currentProjectId: startProject(inputs),
    currentFileId: null,
    activeFileName: null,
    userProjectRole: null,

    entitiesTab: "Classes",
    expandedNodes: treeRoots,
    searchQuery: "",
    searchMatchSubtreeDepth: 5,

    displayMode: preferencesService.getDisplayMode(),
    displayAnnotationPropIri: preferencesService.getAnnotationPropIri(),
    customTemplate: preferencesService.getCustomTemplate(),
    importsScope: "active",

    isLoadingOntology: false,
    isProcessingFile: false,
    isExpectingFileReady: false,
    isImportInProgress: false,
    isBackgroundLoading: false,
    inImportQueue: false,
    readyToBrowse: false,
    isOpeningFile: false,
    fileLoadInFlight: false,
    loadFailure: null,
    loadingStatusMessage: "",
    loadingFileName: "",
    uploadProgress: null,
    queuePosition: null,
    totalInQueue: null,
    estimatedWaitTimeMs: null,
    pendingImportProjectId: null,
    importStatus: {},
    // A file of the project is about to be opened.
    ...sectionsLoading(inputs.parentProjectId != null),
    projects: [],
    myFiles: [],
    sharedFiles: [],
    projectFiles: [],
    isFileShared: false,
    importMode: "full",
    partitionStrategy: "none",

    syncMode: "public",
    hasUnsavedChanges: false,
    draftCount: 0,
    isSaving: false,
    conflictStatus: "idle",
    openPrCount: 0,

    visibleTabs: [
      "ActiveOntology",
      "Entities",
      "IndividualsByClass",
      "DLQuery",
      "SPARQL",
      "Reasoner",
      "CodeView",
    ],
    isMounted: false,
    activeEditorTab: "Entities",
    selectedReasoner: "HermiT",
    entityEditorKey: 0,
    accessNotice: null,
    exportInProgress: null,
    appVersion: "",

    ...closedDialogs,
  }
}
