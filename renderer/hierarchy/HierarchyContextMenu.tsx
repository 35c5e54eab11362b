import { GitFork, Link2, Pencil, Split, StickyNote } from "lucide-react"
import type { ReactNode } from "react"
import type { EntityKind } from "../entities/entityItem.ts"
import { MenuItem } from "../ui/Menu.tsx"
import { PopupMenu } from "../ui/PopupMenu.tsx"
import type { HierarchyNode } from "./HierarchyNode.ts"

interface HierarchyContextMenuProps<Node extends HierarchyNode> {
  readonly entitiesTab: EntityKind
  readonly node: Node
  readonly at: { readonly x: number; readonly y: number }
  readonly isViewOnly?: boolean
  readonly onViewOnlyAction?: () => void
  readonly onClose: () => void
  readonly onRename: () => void
  readonly onSelect: () => void
  readonly onChangeEntityIri?: (node: Node) => void
  readonly onQuickSetParent?: (node: Node) => void
  readonly onQuickAddNote?: (node: Node) => void
  readonly onMakeSiblingsDisjoint?: () => void
}

const kindsWithMenu: readonly EntityKind[] = ["Classes", "ObjectProperties", "DataProperties"]

export function hasContextMenu(kind: EntityKind): boolean {
  return kindsWithMenu.includes(kind)
}

export function HierarchyContextMenu<Node extends HierarchyNode>(props: HierarchyContextMenuProps<Node>) {
  const { entitiesTab, node, onChangeEntityIri, onQuickSetParent, onQuickAddNote } = props
  const entry = (text: string, icon: ReactNode, run: () => void) => (
    <MenuItem icon={icon} onClick={() => (props.isViewOnly ? props.onViewOnlyAction?.() : run())}>
      {text}
    </MenuItem>
  )
  return (
    <PopupMenu label={`Actions for ${node.label}`} anchor={props.at} onClose={props.onClose}>
      {entry("Rename label", <Pencil size={14} />, () => {
        props.onSelect()
        props.onRename()
      })}
      {onChangeEntityIri && entry("Change IRI…", <Link2 size={14} />, () => onChangeEntityIri(node))}
      {onQuickSetParent && entry("Set parent", <GitFork size={14} />, () => onQuickSetParent(node))}
      {onQuickAddNote && entry("Quick note", <StickyNote size={14} />, () => onQuickAddNote(node))}
      {entitiesTab === "Classes" &&
        props.onMakeSiblingsDisjoint &&
        entry("Make Siblings Disjoint", <Split size={14} />, () => {
          props.onSelect()
          props.onMakeSiblingsDisjoint?.()
        })}
    </PopupMenu>
  )
}
