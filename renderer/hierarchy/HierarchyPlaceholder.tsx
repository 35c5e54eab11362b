/*
 * Draws what the panel shows where rows are missing: bars while loading, the reason for an empty
 * picker or an empty list, and the invitation below a lone root. The components hold no state, and
 * the panel chooses between them. NoRows then finds the reason by a fixed order of checks, from a
 * failed load through search and view down to the kind of entity.
 */
import { SearchX, TriangleAlert } from "lucide-react"
import type { EntityKind } from "../ontology/entityItem.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import type { HierarchyNode, HierarchyViewMode } from "../ontology/HierarchyNode.ts"
import { Button } from "../ui/Button.tsx"
import { EmptyState } from "../ui/EmptyState.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import type { AddMode } from "./hierarchyCommands.ts"
import type { EntityHierarchyPanelProps } from "./hierarchyPanelProps.ts"

/**
 * The bars get their indent and width from their index, so they look uneven yet stay the same in
 * every render. Bar 4 has a margin of (4 % 3) * 16 + 8 = 24 and a width of 60 + (92 % 80) = 72.
 * They are hidden from screen readers, which get the text line alone.
 */
export function LoadingRows({ kind }: { readonly kind: EntityKind }) {
  return (
    <div role="status" aria-live="polite" className="flex-1 animate-appear-late overflow-hidden py-2">
      <div className="flex items-center gap-2 px-3 pb-2 text-muted">
        <Spinner size={13} />
        Loading {entityKindLooks[kind].label.toLowerCase()}…
      </div>
      {Array.from({ length: 12 }, (_, index) => (
        <div
          key={index}
          aria-hidden
          className="my-2 h-2 animate-pulse rounded-sm bg-line"
          style={{ marginLeft: (index % 3) * 16 + 8, width: 60 + ((index * 23) % 80) }}
        />
      ))}
    </div>
  )
}

/** Why a picker has nothing to offer. */
export function NoChoice({
  kind,
  searchQuery,
  nothingFound,
}: Pick<NoRowsProps, "kind" | "searchQuery"> & { readonly nothingFound: string | undefined }) {
  // The search message uses only the last word of the label, so "object properties" becomes "No
  // properties match your search". A given nothingFound replaces both messages, with or without a
  // search.
  const entities = entityKindLooks[kind].label.toLowerCase()
  const noun = entities.split(" ").at(-1)
  return (
    <EmptyState
      title={nothingFound ?? (searchQuery ? `No ${noun} match your search` : `No ${entities} available`)}
      className="flex-1"
    />
  )
}

/**
 * The keys double as the type of NoneYet's `kind`, so a kind without an entry here cannot be
 * passed to it.
 */
const firstSteps = {
  Classes: {
    addFirst: "Add the first class",
    meaning: "A class is a kind of thing, such as Book or Person.",
  },
  ObjectProperties: {
    addFirst: "Add the first object property",
    meaning: "An object property relates one thing to another, such as a book to its author.",
  },
  DataProperties: {
    addFirst: "Add the first data property",
    meaning: "A data property gives a thing a value, such as a book its title.",
  },
}

/** The first step in a new ontology. Stands below the root of a tree, which needs little room. */
export function NoneYet({
  kind,
  onAdd,
}: {
  readonly kind: keyof typeof firstSteps
  /**
   * Undefined for users who may only look: the explanation stays, the button goes.
   */
  readonly onAdd: (() => void) | undefined
}) {
  const { addFirst, meaning } = firstSteps[kind]
  return (
    <EmptyState
      title={`This ontology has no ${entityKindLooks[kind].label.toLowerCase()} yet`}
      actions={onAdd && <Button onClick={onAdd}>{addFirst}</Button>}
      className="flex-5 justify-start!"
    >
      {meaning}
    </EmptyState>
  )
}

interface NoRowsProps {
  readonly kind: EntityKind
  readonly viewMode: HierarchyViewMode
  readonly searchQuery: string
  readonly onAdd: (mode: AddMode) => void
  /**
   * Taken from the panel's props so that the two types cannot drift apart.
   */
  readonly failure: EntityHierarchyPanelProps<HierarchyNode>["failure"]
  /** Given where the ontology contradicts itself. */
  readonly onExplainContradiction: (() => void) | undefined
}

/** Why there is nothing to see, and what to do about it. */
export function NoRows(props: NoRowsProps) {
  // The order of the checks matters. A failed load comes first, because an empty list then says
  // nothing about the search, the view or the ontology.
  const { kind, viewMode, searchQuery, onAdd, failure, onExplainContradiction } = props
  if (failure) {
    return (
      <EmptyState
        icon={<TriangleAlert size={28} className="text-warning" />}
        title={`The ${entityKindLooks[kind].label.toLowerCase()} could not be loaded`}
        actions={<Button onClick={failure.onRetry}>Retry</Button>}
        className="flex-1"
      >
        {failure.reason}
      </EmptyState>
    )
  }
  // Comes before the checks of the view, so a search in the inferred view is answered as a search
  // and not with advice about the reasoner.
  if (searchQuery) return <EmptyState title={`No items found for "${searchQuery}".`} className="flex-1" />
  if (viewMode === "inferred" && onExplainContradiction) {
    return (
      <EmptyState
        icon={<TriangleAlert size={28} className="text-error" />}
        title="The ontology contradicts itself"
        actions={<Button onClick={onExplainContradiction}>Explain inconsistent ontology</Button>}
        className="flex-1"
      >
        Anything would follow from it, so there is no inferred hierarchy.
      </EmptyState>
    )
  }
  // The panel passes "asserted" here when isKindUnused is set, so this advice is skipped and the
  // checks of the kind below answer instead.
  if (viewMode === "inferred") {
    return (
      <EmptyState
        icon={<SearchX size={28} />}
        title={`No inferred ${entityKindLooks[kind].label.toLowerCase()} hierarchy available`}
        className="flex-1"
      >
        <p>Run the reasoner to generate the inferred hierarchy</p>
        <p>
          Go to the <b>Reasoner</b> menu and click <b>Start reasoner</b>
        </p>
      </EmptyState>
    )
  }
  // The two kinds below get a button for their first entity, each with its own mode: "individual"
  // here, "subclass" for annotation properties. The button also stands there for view-only users,
  // since the panel's `add` deals with them.
  if (kind === "Individuals") {
    return (
      <EmptyState
        title="No individuals created yet."
        actions={<Button onClick={() => onAdd("individual")}>Create a new Individual</Button>}
        className="flex-1"
      />
    )
  }
  if (kind === "AnnotationProperties") {
    return (
      <EmptyState
        title="No annotation properties created yet."
        actions={<Button onClick={() => onAdd("subclass")}>Create a new Annotation Property</Button>}
        className="flex-1"
      />
    )
  }
  return <EmptyState title="No items found." className="flex-1" />
}
