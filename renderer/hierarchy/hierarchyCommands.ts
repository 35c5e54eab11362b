/*
 * Defines the commands of a hierarchy as plain data: each has a name, an icon and a run function
 * that gets a HierarchyContext. The commands hold no state and change nothing themselves; they
 * call the handlers that the context brings along. The add commands depend on the entity kind,
 * while deletion and the row commands are shared, and commandsOf joins them into one list.
 */
import { CornerDownRight, GitFork, Link2, Pencil, Plus, Split, StickyNote, Trash2 } from "lucide-react"
import type { EntityKind } from "../ontology/entityItem.ts"
import type { HierarchyViewMode } from "../ontology/HierarchyNode.ts"
import type { Command } from "../ui/command.ts"

export type AddMode = "sibling" | "subclass" | "individual"

/** What the commands of a hierarchy are about, and who carries them out. */
export interface HierarchyContext {
  readonly kind: EntityKind
  readonly viewMode: HierarchyViewMode
  /** The selected entity, or the one whose menu is open. */
  readonly entity: { readonly id: string; readonly label: string } | null
  /** Makes the entity the selected one. */
  readonly select?: () => void
  /**
   * The handlers from here on are optional: run does nothing where one is missing, and most row
   * commands are offered only if theirs is there.
   */
  readonly add?: ((mode: AddMode) => void) | undefined
  readonly remove?: (() => void) | undefined
  readonly rename?: (() => void) | undefined
  readonly changeIri?: (() => void) | undefined
  readonly setParent?: (() => void) | undefined
  readonly addNote?: (() => void) | undefined
  readonly makeSiblingsDisjoint?: (() => void) | undefined
}

/**
 * The keys are single letters without a modifier. "as const" keeps the modes as literal types
 * instead of widening them to string.
 */
export const hierarchyViews = [
  { mode: "asserted", title: "Asserted", key: "A" },
  { mode: "inferred", title: "Inferred", key: "I" },
] as const

export type HierarchyCommand = Command<HierarchyContext>

interface AddCommand extends HierarchyCommand {
  readonly mode: AddMode
}

/**
 * Stands on its own because HierarchyTip shows its name and first key, so the key to advertise
 * must come first.
 */
export const addSubclass = {
  ...add("subclass", "Add subclass"),
  keys: ["Ctrl+E", "Ctrl+\\"],
} as const

/** The ways to add an entity: beside or below the selected one, or apart. */
export const addCommands: Readonly<Record<EntityKind, readonly AddCommand[]>> = {
  Classes: [
    {
      ...addSibling("class", "top-level class", "class at top level (under owl:Thing)"),
      keys: ["Ctrl+Shift+E", "Ctrl+/"],
    },
    addSubclass,
  ],
  ObjectProperties: [
    addSibling(
      "property",
      "top-level object property",
      "property at top level (under owl:topObjectProperty)",
    ),
    add("subclass", "Add sub property"),
  ],
  DataProperties: [
    addSibling("property", "top-level data property", "property at top level (under owl:topDataProperty)"),
    add("subclass", "Add sub property"),
  ],
  AnnotationProperties: [
    addSibling("annotation property", "top-level annotation property", "annotation property at top level"),
    add("subclass", "Add sub annotation property"),
  ],
  Datatypes: [{ ...add("subclass", "Add datatype"), icon: Plus }],
  Individuals: [{ ...add("individual", "Add individual"), icon: Plus }],
}

/**
 * Name is generic so that a fixed name keeps its literal type; HierarchyTip can then render it
 * directly, though other commands compute theirs from the context.
 */
function add<Name extends string>(mode: AddMode, name: Name) {
  return { mode, name, icon: CornerDownRight, run: (context: HierarchyContext) => context.add?.(mode) }
}

/** Without a selection the new entity stands at the top. */
function addSibling(what: string, top: string, atTop: string): AddCommand {
  // The spread must come first: the later icon and name replace the arrow and the empty name that
  // add() supplies.
  return {
    ...add("sibling", ""),
    icon: Plus,
    name: ({ entity }) => (entity ? `Add sibling ${what}` : `Add ${top}`),
    // With "Pizza" selected, the class command reads: Add sibling class to "Pizza". With nothing
    // selected it reads: Add class at top level (under owl:Thing).
    tooltip: ({ entity }) => (entity ? `Add sibling ${what} to "${entity.label}"` : `Add ${atTop}`),
  }
}

export const deleteEntity: HierarchyCommand = {
  name: "Delete selected entity",
  icon: Trash2,
  keys: ["Ctrl+Backspace"],
  isEnabled: ({ entity }) => entity !== null,
  run: ({ remove }) => remove?.(),
}

/** What can be done to a single row, in the order of its menu. */
export const rowCommands: readonly HierarchyCommand[] = [
  {
    name: "Rename label",
    icon: Pencil,
    keys: ["F2"],
    isOffered: ({ entity, rename }) => entity !== null && rename !== undefined,
    // rename is not told which entity is meant, so the row whose menu is open has to be selected
    // before it runs.
    run({ select, rename }) {
      select?.()
      rename?.()
    },
  },
  {
    name: "Change IRI…",
    icon: Link2,
    isOffered: ({ changeIri }) => changeIri !== undefined,
    run: ({ changeIri }) => changeIri?.(),
  },
  {
    name: "Set parent",
    icon: GitFork,
    isOffered: ({ setParent }) => setParent !== undefined,
    run: ({ setParent }) => setParent?.(),
  },
  {
    name: "Quick note",
    icon: StickyNote,
    isOffered: ({ addNote }) => addNote !== undefined,
    run: ({ addNote }) => addNote?.(),
  },
  {
    name: "Make Siblings Disjoint",
    icon: Split,
    // Bound to classes even if a context of another kind brings the handler.
    isOffered: ({ kind, makeSiblingsDisjoint }) => kind === "Classes" && makeSiblingsDisjoint !== undefined,
    run({ select, makeSiblingsDisjoint }) {
      select?.()
      makeSiblingsDisjoint?.()
    },
  },
]

/**
 * Additions come first, then deletion, then the row commands. Nothing is filtered here: isOffered
 * and isEnabled still have to be asked with the current context.
 */
export function commandsOf(kind: EntityKind): readonly HierarchyCommand[] {
  return [...addCommands[kind], deleteEntity, ...rowCommands]
}
