import type { EntityKind } from "../ontology/entityItem.ts"
import type { EditorTab } from "./EntityEditor.tsx"

/** The tabs of the editors that have nothing of their own there. */
export const usualTabs = [
  {
    id: "annotations",
    label: "Annotations",
    count: ({ annotations }) => annotations && Object.keys(annotations).length,
  },
  { id: "description", label: "Description" },
  { id: "usage", label: "Usage" },
] as const satisfies readonly EditorTab<EntityKind>[]
