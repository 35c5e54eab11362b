import { createContext, useCallback, useContext } from "react"
import { shortIriName } from "../core/iriNames.ts"
import type { HierarchyDisplayMode } from "../core/preferencesService.ts"
import { rowLabel } from "./rowLabel.ts"

/** How the user wants entities to be called, in the tree of the screen and wherever one is picked. */
interface EntityNaming {
  readonly displayMode: HierarchyDisplayMode
  readonly customTemplate: string
  readonly annotationValues: Readonly<Record<string, string>>
  /** Reads the names of what the screen's own trees have not loaded. */
  readonly readNames: (iris: readonly string[]) => void
}

const byLabel: EntityNaming = {
  displayMode: "label",
  customTemplate: "",
  annotationValues: {},
  readNames: () => {},
}

export const EntityNames = createContext(byLabel)

export function useNameOf(): (entity: {
  readonly id: string
  readonly label?: string | undefined
}) => string {
  const naming = useContext(EntityNames)
  return useCallback(
    ({ id, label }) => rowLabel({ id, label: label || shortIriName(id) }, naming).text,
    [naming],
  )
}
