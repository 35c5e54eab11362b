import type { OntologyCopy } from "../core/ontologyCopy.ts"
import type { ClassItem } from "../ontology/classItem.ts"
import type { CreateInTree } from "./NewEntityBar.tsx"
import { TreePicker, type TreePickerProps } from "./TreePicker.tsx"

/** Where a picker's classes come from, and what the opener lets it do with them. */
export interface ClassSource {
  readonly classHierarchy: readonly ClassItem[]
  readonly copy?: OntologyCopy | undefined
  /** The opener's own list, which then follows what is expanded in the picker. */
  readonly externalExpandedNodes?: readonly string[] | undefined
  readonly onToggleNode?: ((id: string) => Promise<unknown>) | undefined
  readonly onAddClass?: CreateInTree | undefined
  readonly onDeleteClass?: (() => void) | undefined
}

type Choice = Pick<
  TreePickerProps<ClassItem>,
  "selected" | "onSelect" | "checkedIds" | "onCheck" | "unavailable" | "initialSearch"
>

export function ClassTreePicker(props: ClassSource & Choice) {
  const { classHierarchy, externalExpandedNodes, onAddClass, onDeleteClass, ...rest } = props
  return (
    <TreePicker
      {...rest}
      kind="Classes"
      tree={classHierarchy}
      expandedNodes={externalExpandedNodes}
      onAdd={onAddClass}
      onDelete={onDeleteClass}
    />
  )
}
