/*
 * Sets up the general `EntityEditor` for classes, giving it the usual tabs, the description
 * component and a source for the usage tab. The component holds no state of its own.
 */
import { apiClient } from "../../core/apiClient.ts"
import { EntityEditor } from "../EntityEditor.tsx"
import type { EntityEditorProps } from "../entityEditorProps.ts"
import type { UsageSource } from "../UsageTab.tsx"
import { usualTabs } from "../usualTabs.ts"
import { ClassDescription } from "./ClassDescription.tsx"

/** Everything that the ontology says about a class. */
export function ClassEditor(props: EntityEditorProps) {
  return (
    <EntityEditor
      {...props}
      kind="Classes"
      tabs={usualTabs}
      description={ClassDescription}
      usage={classUsage}
    />
  )
}

/**
 * The keys are the `type` values of usages in the answer, the values their names on the filters: a
 * usage of type "subclass" is counted under "subclasses (1)".
 */
const classUsage: UsageSource = {
  read: (copy, classIri, signal) =>
    apiClient.request("GET /api/ontology/classes/usage/{pid}", {
      copy,
      query: { classIri },
      signal,
    }),
  kinds: new Map([
    ["instance", "instances"],
    ["subclass", "subclasses"],
    ["superclass", "superclasses"],
    ["disjoint", "disjoints"],
    ["domain", "domains"],
    ["range", "ranges"],
    ["restriction", "restrictions"],
    ["equivalent", "equivalent"],
    ["union", "unions"],
    ["intersection", "intersections"],
    ["annotation", "annotations"],
    ["annotation_on_class", "class annotations"],
  ]),
}
