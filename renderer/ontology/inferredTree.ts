import type { NamedEntity } from "../../protocol/routes/reasoning.ts"
import type { AnnotationMap } from "./annotationMap.ts"
import { type ClassItem, owlNothing, owlThing } from "./classItem.ts"

/** One entry of a hierarchy that a reasoner writes out as a list, parents before children. */
interface DepthListEntry {
  readonly iri?: string
  readonly id?: string
  readonly label?: string
  readonly depth: number
  readonly childrenCount?: number
  readonly annotations?: AnnotationMap
}

const thing = { id: owlThing, label: "owl:Thing" }

export function depthListToTree(
  entries: readonly DepthListEntry[] | null | undefined,
  root: { readonly id: string; readonly label: string } = thing,
): readonly ClassItem[] {
  if (!Array.isArray(entries)) return []
  const top: ClassItem[] = []
  /** The branch that ends at the entry before, with the lists that still grow. */
  const branch: { readonly depth: number; readonly children: ClassItem[] }[] = []
  for (const { iri, id = "", label = "", depth, childrenCount = 0, annotations = {} } of entries) {
    const children: ClassItem[] = []
    while ((branch.at(-1)?.depth ?? -1) >= depth) branch.pop()
    const siblings = branch.at(-1)?.children ?? top
    siblings.push({ id: iri || id, label, children, hasChildren: childrenCount > 0, annotations })
    branch.push({ depth, children })
  }
  return [{ ...root, children: top, hasChildren: top.length > 0, annotations: {} }]
}

/** Puts the classes that can have no instance under owl:Nothing, before all others. */
export function addNothingBranch(
  tree: readonly ClassItem[],
  unsatisfiable: readonly (Partial<NamedEntity> & { readonly id?: string })[] | null | undefined,
): readonly ClassItem[] {
  const [root, ...others] = tree
  if (!root || !unsatisfiable?.length) return tree
  const nothing: ClassItem = {
    id: owlNothing,
    label: "owl:Nothing",
    isUnsatisfiable: true,
    hasChildren: true,
    children: unsatisfiable.map(({ iri, id = "", label = "" }) => ({
      id: iri || id,
      label,
      isUnsatisfiable: true,
      hasChildren: false,
      children: [],
    })),
  }
  return [{ ...root, children: [nothing, ...(root.children ?? [])], hasChildren: true }, ...others]
}
