import { EntityPane } from "./EntityPane.tsx"
import { HierarchyPane } from "./HierarchyPane.tsx"

/** The hierarchy of the chosen kind beside the editor of the chosen entity. */
export function EntitiesTab() {
  return (
    <>
      <HierarchyPane />
      <EntityPane />
    </>
  )
}
