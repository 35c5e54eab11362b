/*
 * Holds the texts, icons and colours with which the built-in plugins present themselves before
 * they are loaded, as one constant table keyed by plugin id. There is no logic here: a lookup by
 * id gives everything that a card needs, and nothing in it depends on the open ontology or the
 * user. The record type demands an entry for each `BuiltInPluginId`, so adding an id without a
 * card is a compile error.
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
import type { BuiltInPluginId } from "../../tools/pluginIds.ts"

/**
 * All fields are required, so a card never has to be drawn with a gap. They are also readonly,
 * since the table is shared by everyone who imports it and a change would show everywhere.
 */
interface PluginCard {
  /** Of the tab. */
  readonly label: string
  /**
   * A component and not a drawn element: whoever shows the card sets size and accessibility
   * attributes.
   */
  readonly icon: LucideIcon
  /**
   * May be longer than the label, which has to fit a tab: "ontology-graph" has the label "Graph"
   * and the name "Graph Visualization". For "fuzzy-ontology" both are the same.
   */
  readonly pluginName: string
  /**
   * Plain text in a sentence or a sentence-like phrase, without markup.
   */
  readonly description: string
  /**
   * Short phrases in the order in which they are listed; each card here has six.
   */
  readonly features: readonly string[]
  /**
   * A CSS colour in the form "#rrggbb", different for each plugin in the table.
   */
  readonly accentColor: string
}

/** How each plugin that comes with the application presents itself before it is there. */
export const pluginCards: Readonly<Record<BuiltInPluginId, PluginCard>> = {
  "swrl-rules": {
    label: "SWRL Rules",
    icon: ArrowLeftRight,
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
  "ontology-graph": {
    label: "Graph",
    icon: Waypoints,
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
  "fuzzy-ontology": {
    label: "Fuzzy Ontology",
    icon: Scale,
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
  "change-assistant": {
    label: "Change Assistant",
    icon: GitCompareArrows,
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
  "sparql-editor": {
    label: "SPARQL Query",
    icon: DatabaseZap,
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
  "owl-reasoner": {
    label: "Reasoner",
    icon: Brain,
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
  "spreadsheet-import": {
    label: "Spreadsheet Import",
    icon: Sheet,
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
}
