/*
 * Renders the button that asks for further top-level classes, labelled with how many are left when
 * the total is known. The count comes from the tree itself, so it shrinks as loaded classes arrive
 * there.
 */
import { type HierarchyNode, loadMoreId } from "../ontology/HierarchyNode.ts"
import { Button } from "../ui/Button.tsx"

/** Stands below the top-level classes that are loaded, when there are more. */
export function LoadMoreRow({
  level,
  tree,
  topLevelTotal = 0,
  isLoadingMoreTopLevel = false,
  onLoadMoreTopLevel,
}: {
  readonly level: number
  readonly tree: readonly HierarchyNode[]
  readonly topLevelTotal?: number
  readonly isLoadingMoreTopLevel?: boolean
  readonly onLoadMoreTopLevel?: () => void
}) {
  if (!onLoadMoreTopLevel) return null
  // A total of 0 means unknown and gives the text without a number. With a total of 250 and 100
  // loaded it reads "Load 150 more classes".
  const remaining = topLevelTotal > 0 ? topLevelTotal - countLoaded(tree) : 0
  const text = remaining > 0 ? `Load ${remaining.toLocaleString()} more classes` : "Load more classes"
  return (
    <div style={{ paddingLeft: level * 16 + 4 }} className="flex h-6 items-center">
      <Button
        look="quiet"
        size="small"
        className="h-5"
        disabled={isLoadingMoreTopLevel}
        busy={isLoadingMoreTopLevel}
        onClick={onLoadMoreTopLevel}
      >
        {isLoadingMoreTopLevel ? "Loading more classes…" : text}
      </Button>
    </div>
  )
}

function countLoaded(data: readonly HierarchyNode[]): number {
  // Top-level classes are the children of the first real root; the load-more entry is skipped on
  // both levels, or it would count as a class.
  const root = data.find(node => node.id !== loadMoreId)
  return root?.children?.filter(child => child.id !== loadMoreId).length ?? 0
}
