import type { ReactNode } from "react"
import type { PrefixMapping } from "../../protocol/routes/header.ts"
import type { HierarchyDisplayMode } from "../core/preferencesService.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import type { HierarchyNode, HierarchyViewMode } from "../ontology/HierarchyNode.ts"
import type { AddMode } from "./hierarchyCommands.ts"

/** Where a tree was scrolled to, and with which selection. */
export interface TreePlace {
  readonly top: number
  readonly selectedId: string | undefined
  readonly sightings?: number | undefined
}

export interface SearchWords {
  readonly placeholder: string
  readonly nothingFound: string
}

export interface EntityHierarchyPanelProps<Node extends HierarchyNode> {
  readonly entitiesTab: EntityKind
  readonly filteredData: readonly Node[]
  readonly selectedItem?: { readonly id: string; readonly label: string } | null
  readonly expandedNodes?: readonly string[]
  readonly loadingNodes?: ReadonlySet<string>
  readonly searchQuery?: string
  readonly onSearchQueryChange?: (text: string) => void
  /** What the rows show of a search: its text and what matched, apart from the company that these are shown in. */
  readonly matchedText?: string
  readonly matches?: readonly HierarchyNode[] | undefined
  /** By which label each was found, of which its row may show another one. */
  readonly foundLabels?: ReadonlyMap<string, string> | undefined
  readonly searchMatchSubtreeDepth?: number
  readonly onSearchMatchSubtreeDepthChange?: (depth: number) => void
  /** `parentId` is the parent of the chosen row: a class can stand under several. */
  readonly onSelectItem?: (node: Node, parentId: string | null) => void
  readonly onToggleNode?: (id: string) => void
  /** Told of the open nodes of which the user sees the row or a child. */
  readonly onShowParents?: (ids: readonly string[]) => void
  /** The entity whose row stays in sight while it finds its place. */
  readonly madeRowId?: string | null
  /** Where the tree was when it was left. */
  readonly place?: TreePlace | undefined
  readonly onLeavePlace?: (kind: EntityKind, place: TreePlace) => void
  /** Grows when the tree is to scroll to what is selected, though that may be the same as before. */
  readonly sightings?: number | undefined
  readonly onAddItem?: (mode: AddMode) => void
  readonly onDeleteItem?: () => void
  readonly onMakeSiblingsDisjoint?: () => void
  /** `parentId` is the parent of the dragged row. */
  readonly onMoveClass?: (draggedId: string, targetId: string, parentId: string | null) => void
  readonly onOpenPreferences?: () => void
  readonly onRenameItem?: (id: string, label: string) => void
  readonly onChangeEntityIri?: (node: Node) => void
  readonly onQuickSetParent?: (node: Node) => void
  readonly onQuickAddNote?: (node: Node) => void
  readonly viewMode?: HierarchyViewMode
  /** There is nothing about which anything could follow. */
  readonly isKindUnused?: boolean
  readonly onViewModeChange?: (mode: HierarchyViewMode) => void
  readonly displayMode?: HierarchyDisplayMode
  readonly onDisplayModeChange?: (mode: HierarchyDisplayMode) => void
  readonly customTemplate?: string
  readonly annotationValues?: Readonly<Record<string, string>>
  /** Tell entities of one name apart. */
  readonly prefixes?: readonly PrefixMapping[]
  /** The compact form for dialogs. */
  readonly hideToolbarActions?: boolean
  /** Rows have check boxes: a click or the space bar checks, the arrows only move. */
  readonly multiSelectMode?: boolean
  readonly selectedProperties?: readonly string[]
  readonly onCheckItem?: (node: Node) => void
  /** What the search says, where it has words of its own. */
  readonly searchWords?: SearchWords | undefined
  /** Says beside each class how many individuals it has. */
  readonly countsInstances?: boolean
  /** Entities that cannot be chosen, with the reason. */
  readonly unavailable?: ReadonlyMap<string, string>
  readonly isViewOnly?: boolean
  readonly onViewOnlyAction?: () => void
  /** Why there is nothing to show, when it could not be read, and how to try again. */
  readonly failure?: { readonly reason: string; readonly onRetry: () => void } | undefined
  /** Given where the ontology contradicts itself, so that nothing sensible can be inferred. */
  readonly onExplainContradiction?: (() => void) | undefined
  /** What the inferred view may lack. */
  readonly inferenceGap?: string | undefined
  /** Below the rows. */
  readonly notice?: ReactNode
  readonly isLoading?: boolean
  readonly onLoadMoreTopLevel?: () => void
  readonly isLoadingMoreTopLevel?: boolean
  readonly topLevelTotal?: number
}
