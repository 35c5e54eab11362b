/*
 * Describes the plugins that come with the application in one table: their tab, the card shown
 * before they are loaded, how they behave without a triple store or an ontology, and what their
 * component receives. `PluginTab` looks up an entry by id, selects the `reads` fields from the
 * editor store and passes them with the store to `make`, whose result becomes the component's
 * props. Data flows back through callbacks made there, which write to the same store. Requests
 * made through a `pluginClient` concern the copy of the ontology, shared or draft, that the values
 * name.
 */
import {
  ArrowLeftRight,
  Brain,
  DatabaseZap,
  GitCompareArrows,
  type LucideIcon,
  Scale,
  Sheet,
  Waypoints,
} from "lucide-react"
import { getBaseUrl } from "../../core/apiClient.ts"
import { isDesktopApp, resolveUserIdentity } from "../../core/hostEnvironment.ts"
import { invalidateReasonerSnapshots } from "../../editing/reasoning/reasonerSnapshots.ts"
import type { BuiltInPluginId } from "../../plugins/pluginIds.ts"
import { isProjectDraftEditor, isViewOnly } from "../model/access.ts"
import type { EditorScreenStore } from "../model/createEditorScreenStore.ts"
import type { EditorScreenModel } from "../model/types.ts"
import { pluginClient } from "./pluginClient.ts"

/** All that the editor knows of a plugin that comes with the application. */
interface BuiltInPlugin {
  /** Its tab among the `visibleTabs`. */
  readonly tab: string
  readonly label: string
  /**
   * The component and not an element, so that whoever draws it chooses the size; the placeholder
   * takes 30.
   */
  readonly icon: LucideIcon
  /** How it presents itself before it is there. */
  readonly card: {
    /**
     * The card is spread into `PluginPlaceholder` as props, so these field names have to match the
     * names of its props.
     */
    readonly pluginName: string
    readonly description: string
    readonly features: readonly string[]
    readonly accentColor: string
  }
  /** Until the triple store is ready: a notice in place of what shows the whole ontology at once, else one above it. */
  readonly whilePreparing?: "notice" | "banner"
  /**
   * Left out, it counts as false, and `PluginTab` shows the placeholder while no project is open,
   * even if the component is loaded. Only the reasoner sets it.
   */
  readonly worksWithoutOntology?: boolean
  readonly inputs: PluginInputs
}

/**
 * Deliberately loose: each plugin expects different names, and the table has to hold them all
 * under one type.
 */
type Inputs = Readonly<Record<string, unknown>>

/**
 * What its component is given, under the names that its bundle expects. `reads` gives plain fields, so that nothing is
 * drawn again while they stay; `make` puts them together.
 */
interface PluginInputs {
  /**
   * Has to return values that stay identical while nothing has changed. An object, array or
   * function created here would differ at each call and cause a new drawing, which is why
   * identities are spread into single fields and `context` is left to `make`.
   */
  readonly reads: (model: EditorScreenModel) => Inputs
  /**
   * Runs inside `useMemo`, so what it creates, such as a client, a callback or the empty list that
   * stands for absent prefixes, stays the same until one of the values changes. State that is
   * needed later has to be read from the store inside the callback, not here.
   */
  readonly make: (values: Inputs, store: EditorScreenStore) => Inputs
}

/**
 * Ties the two functions together by type, so that `make` knows exactly the fields that its own
 * `reads` returns. Without a `make` the values are passed on as they are, which is enough for the
 * rules, fuzzy and change plugins.
 */
function inputsFrom<Values extends Inputs>(
  reads: (model: EditorScreenModel) => Values,
  make: (values: Values, store: EditorScreenStore) => Inputs = values => values,
): PluginInputs {
  // The table's type forgets `Values`, so the cast brings it back. It holds as long as `make` is
  // given the result of `reads` from the same entry, as `Plugin` does.
  return { reads, make: (values, store) => make(values as Values, store) }
}

/**
 * The fields that nearly all entries start from. The id is that of the copy on display, and `||`
 * turns a missing or empty one into null, so that a plugin has one value to test for "no
 * ontology".
 */
const plain = (model: EditorScreenModel) => ({
  projectId: model.copy.projectId || null,
  draftMode: model.copy.isDraft,
})
/**
 * Takes the fields of `plain` back into the form of a copy: `draftMode` becomes `isDraft`, and a
 * null id becomes a string again. As `make` calls it, a change of ontology or a switch between
 * shared and draft gives the plugin a new client.
 */
const clientFor = ({ projectId, draftMode }: ReturnType<typeof plain>) =>
  pluginClient({ projectId: projectId ?? "", isDraft: draftMode })
/**
 * Works without a signed-in user too, passing undefined for both parts. The graph and the import
 * spread the whole result; the reasoner takes only `userId`, and that only while a draft is shown.
 */
const identityOf = ({ user }: EditorScreenModel) => resolveUserIdentity(user?.userId, user?.username)

/**
 * The names under which the reasoner plugin reports its trees. The types are taken from the
 * model's fields, so a change there shows up here at compile time.
 */
interface InferredHierarchies {
  readonly classHierarchy: EditorScreenModel["inferredClassHierarchy"]
  readonly objectPropertyHierarchy: EditorScreenModel["inferredObjectPropertyHierarchy"]
  readonly dataPropertyHierarchy: EditorScreenModel["inferredDataPropertyHierarchy"]
}

/**
 * The record type demands an entry for each `BuiltInPluginId`, so a new id doesn't compile until
 * it is described here, and lookups need no check for a missing entry.
 */
export const builtInPlugins: Readonly<Record<BuiltInPluginId, BuiltInPlugin>> = {
  "swrl-rules": {
    tab: "SWRL",
    label: "SWRL Rules",
    icon: ArrowLeftRight,
    card: {
      pluginName: "SWRL Rules Editor",
      description:
        "Create, edit, and execute Semantic Web Rule Language (SWRL) rules with syntax validation and built-in function support.",
      features: [
        "Visual rule editor",
        "Syntax validation",
        "Built-in functions",
        "Rule execution engine",
        "Template library",
        "Inference results",
      ],
      accentColor: "#d97706",
    },
    inputs: inputsFrom(plain),
  },

  "ontology-graph": {
    tab: "Graph",
    label: "Graph",
    icon: Waypoints,
    card: {
      pluginName: "Graph Visualization",
      description:
        "Interactive graph visualization with hierarchical lazy loading, instant load times and 60 FPS performance.",
      features: [
        "Hierarchical lazy loading",
        "60 FPS performance",
        "Drag-and-drop nodes",
        "Multi-select support",
        "SVG/PNG export",
        "Physics simulation",
      ],
      accentColor: "#0d9488",
    },
    whilePreparing: "notice",
    inputs: inputsFrom(
      model => ({ ...plain(model), ...identityOf(model) }),
      (values, store) => ({
        projectId: values.projectId,
        context: {
          ...values,
          apiBaseUrl: getBaseUrl(),
          permissions: { canEdit: true, canDelete: true, canShare: true, canExport: true },
        },
        onNodeClick: store.getState().openByIri,
      }),
    ),
  },

  "fuzzy-ontology": {
    tab: "Fuzzy",
    label: "Fuzzy Ontology",
    icon: Scale,
    card: {
      pluginName: "Fuzzy Ontology",
      description:
        "Advanced fuzzy ontology support with 5 fuzzy modifiers, 5 membership functions, visual canvas editor, and comprehensive SPARQL integration.",
      features: [
        "5 fuzzy modifiers",
        "5 membership functions",
        "Visual canvas editor",
        "Real-time curve rendering",
        "T-norms/T-conorms",
        "SPARQL integration",
      ],
      accentColor: "#9333ea",
    },
    whilePreparing: "notice",
    inputs: inputsFrom(plain),
  },

  "change-assistant": {
    tab: "Changes",
    label: "Change Assistant",
    icon: GitCompareArrows,
    card: {
      pluginName: "Change Assistant",
      description:
        "Comprehensive change tracking and collaboration tool with real-time monitoring, conflict detection, approval workflows, and version control integration.",
      features: [
        "Real-time tracking",
        "Conflict detection",
        "Approval workflows",
        "Diff visualization",
        "Team comments",
        "Rollback support",
      ],
      accentColor: "#db2777",
    },
    inputs: inputsFrom(model => ({ ...plain(model), tab: model.changeAssistantTab })),
  },

  "sparql-editor": {
    tab: "SPARQL",
    label: "SPARQL Query",
    icon: DatabaseZap,
    card: {
      pluginName: "SPARQL Query Editor",
      description:
        "Full-featured SPARQL query editor with syntax highlighting, query management, CSV export, and live results.",
      features: [
        "Query management (save/load)",
        "Sample queries library",
        "Live query execution",
        "Results in table or JSON",
        "CSV/JSON export",
        "Prefix management",
      ],
      accentColor: "#2563eb",
    },
    whilePreparing: "banner",
    inputs: inputsFrom(
      model => ({ ...plain(model), prefixes: model.metadata?.prefixes, query: model.sparqlQuery }),
      ({ prefixes = [], ...values }, store) => ({
        ...values,
        prefixes,
        // The text goes to the store and comes back as `query` through `reads`. The effect in
        // `typedQueries.ts` sees the same field change and keeps it for the ontology.
        onQueryChange: (sparqlQuery: string) => store.setState({ sparqlQuery }),
        context: {
          apiClient: clientFor(values),
          // Messages go to the console only: type "error" with the message "Timeout" is logged as
          // "[error] Timeout".
          showNotification: (message: string, type: string) => console.log(`[${type}] ${message}`),
        },
      }),
    ),
  },

  "owl-reasoner": {
    tab: "Reasoner",
    label: "Reasoner",
    icon: Brain,
    card: {
      pluginName: "OWL Reasoner",
      description:
        "Advanced OWL 2 DL reasoning with classification, consistency checking, explanations, and inferred hierarchies.",
      features: [
        "HermiT, ELK, Structural support",
        "Full classification with inferred hierarchy",
        "Consistency checks with unsat explanations",
        "Auto-sync with ontology edits",
        "Export inferred hierarchy (JSON/CSV)",
        "Detailed reasoner statistics",
      ],
      accentColor: "#4f46e5",
    },
    whilePreparing: "banner",
    worksWithoutOntology: true,
    inputs: inputsFrom(
      model => ({
        projectId: model.copy.projectId,
        draftUserId: model.copy.isDraft ? identityOf(model).userId : undefined,
        selectedReasoner: model.selectedReasoner,
        reasonerAdvice: model.longRunAdvice ?? model.reasonerAdvice,
        isReasonerRunning: model.isReasonerRunning,
        isReasonerLoading: model.isReasonerLoading,
        isReasonerSynced: model.isReasonerSynced,
        reasonerResults: model.reasonerBundle,
        consistencyResult: model.consistencyResult,
        inferredClassHierarchy: model.inferredClassHierarchy,
        inferredObjectPropertyHierarchy: model.inferredObjectPropertyHierarchy,
        inferredDataPropertyHierarchy: model.inferredDataPropertyHierarchy,
        inferredAxioms: model.inferredAxioms,
        inferredAxiomsTotal: model.inferredAxiomsTotal,
        isNothingNew: model.isNothingNew,
        onStartReasoner: model.startReasoner,
        onStopReasoner: model.stopReasoner,
        onSelectReasoner: model.selectReasoner,
        onToggleSync: model.toggleReasonerSync,
      }),
      (values, store) => ({
        ...values,
        apiBaseUrl: getBaseUrl(),
        onInferredHierarchyChange(trees: InferredHierarchies) {
          // What is asked below a class from now on comes from the server, not from the former result.
          invalidateReasonerSnapshots()
          // All three trees go in with one write, so that no subscriber sees a new class tree
          // beside former property trees.
          store.setState({
            inferredClassHierarchy: trees.classHierarchy,
            inferredObjectPropertyHierarchy: trees.objectPropertyHierarchy,
            inferredDataPropertyHierarchy: trees.dataPropertyHierarchy,
          })
        },
      }),
    ),
  },

  "spreadsheet-import": {
    tab: "SpreadsheetImport",
    label: "Spreadsheet Import",
    icon: Sheet,
    card: {
      pluginName: "Spreadsheet Import",
      description:
        "Turn spreadsheet rows into classes, individuals and property values with transformation rules, preview the axioms, and import them as one undoable change.",
      features: [
        "Excel and CSV",
        "Cells mapped by rules",
        "Axiom preview",
        "Per-row errors",
        "One-step undo",
        "Saved rule sets",
      ],
      accentColor: "#16a34a",
    },
    inputs: inputsFrom(
      model => {
        // In the desktop app this is false whatever the model says, and then `onDraftRequired`
        // below is undefined too.
        const isDraftEditor = !isDesktopApp() && isProjectDraftEditor(model)
        // The two notices are present only while they apply. For a draft editor on the shared copy
        // `onDraftRequired` is a function; once the draft is shown, `copy.isDraft` is true and it
        // becomes undefined.
        return {
          ...plain(model),
          ...identityOf(model),
          isDraftEditor,
          onViewOnlyAction: isViewOnly(model) ? model.showViewOnlyNotice : undefined,
          onDraftRequired: isDraftEditor && !model.copy.isDraft ? model.showDraftRequiredNotice : undefined,
        }
      },
      (values, store) => ({
        ...values,
        context: { apiClient: clientFor(values) },
        // Many entities may have changed at once, so the views are refreshed as a whole. The
        // actions are read from the store when the import ends.
        onImported() {
          const { refreshAfterBulkWrite, refreshMetadataSilently } = store.getState()
          store.setState({ codeViewStale: true })
          refreshAfterBulkWrite("spreadsheetImport")
          // Not awaited: the plugin gets control back before the metadata has arrived.
          void refreshMetadataSilently(1500)
        },
      }),
    ),
  },
}
