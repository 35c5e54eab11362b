import { useCallback, useDeferredValue, useMemo } from "react"
import { sortKeyOf } from "../../protocol/sortKeyOf.ts"
import { owlNothing } from "../ontology/classItem.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import { type HierarchyNode, loadMoreId, repeatedIds, visibleRows } from "../ontology/HierarchyNode.ts"
import { tellingParts } from "../ui/LongName.tsx"
import { sharedLabels } from "../ui/sharedLabels.ts"
import type { EntityHierarchyPanelProps } from "./hierarchyPanelProps.ts"
import { rowLabel } from "./rowLabel.ts"

const noIds: readonly string[] = []
const noValues = {}

/** The rows that a tree or list shows, how they are called, and what a search has found among them. */
export function useHierarchyRows<Node extends HierarchyNode>({
  entitiesTab: kind,
  filteredData,
  expandedNodes = noIds,
  displayMode = "label",
  customTemplate = "{label} ({id})",
  annotationValues = noValues,
  matches,
  matchedText = "",
}: EntityHierarchyPanelProps<Node>) {
  const { isTree } = entityKindLooks[kind]
  const expanded = useMemo(() => new Set(expandedNodes), [expandedNodes])
  const labelOf = useCallback(
    (node: HierarchyNode) => rowLabel(node, { displayMode, customTemplate, annotationValues }),
    [displayMode, customTemplate, annotationValues],
  )
  // They come in the order of their labels.
  const inOrder = useMemo(
    () => (displayMode === "label" ? undefined : orderBy(node => labelOf(node).text)),
    [displayMode, labelOf],
  )
  const current = useMemo(
    () => ({
      kind,
      rows: visibleRows<HierarchyNode>(filteredData, expanded, isTree, inOrder),
      matchedIds: matches && new Set(matches.map(({ id }) => id)),
      matchedText: matches ? matchedText.trim() : "",
    }),
    [kind, filteredData, expanded, isTree, inOrder, matches, matchedText],
  )
  // A search can bring hundreds of answers: drawing them waits for whoever types.
  const deferred = useDeferredValue(current)
  const {
    rows,
    matchedIds,
    matchedText: searched,
  } = deferred.kind === kind && deferred.rows.length > 0 ? deferred : current
  const repeated = useMemo(() => (kind === "Classes" ? repeatedIds(rows) : new Set<string>()), [rows, kind])

  const shared = useMemo(
    () => sharedLabels(rows.map(({ node }) => ({ id: node.id, label: labelOf(node).text }))),
    [rows, labelOf],
  )

  const telling = useMemo(() => tellingParts(rows.map(({ node }) => labelOf(node).text)), [rows, labelOf])

  return {
    rows,
    expanded,
    labelOf,
    /** Where names differ from others that look alike. */
    telling,
    /** Entities whose name others in sight have, too. */
    shared,
    /** Classes that stand there several times. */
    repeated,
    matchedIds,
    /** The text of the search that the rows show already. */
    searched,
  }
}

/** Puts siblings in the order of their names. Where more are to be loaded, those that come later would stand between them. */
function orderBy(nameOf: (node: HierarchyNode) => string) {
  const known = new WeakMap<readonly HierarchyNode[], readonly HierarchyNode[]>()
  const sort = (siblings: readonly HierarchyNode[]) =>
    siblings
      .map(node => ({ node, key: node.id === owlNothing ? "" : sortKeyOf(nameOf(node)) }))
      .sort((one, other) => (one.key < other.key ? -1 : one.key > other.key ? 1 : 0))
      .map(({ node }) => node)
  return (siblings: readonly HierarchyNode[]) => {
    if (siblings.at(-1)?.id === loadMoreId) return siblings
    const sorted = known.get(siblings) ?? sort(siblings)
    known.set(siblings, sorted)
    return sorted
  }
}
