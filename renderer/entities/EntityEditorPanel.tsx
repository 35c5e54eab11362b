/*
 * Shows the editor that fits the selected entity, or a hint to pick one while nothing is selected.
 * The open entities tab decides the component through a lookup table, and the panel's own props
 * travel on with the selection added as `item`.
 */
import { Boxes } from "lucide-react"
import type { ComponentType } from "react"
import type { EntityKind } from "../ontology/entityItem.ts"
import { EmptyState } from "../ui/EmptyState.tsx"
import { AnnotationPropertyEditor } from "./AnnotationPropertyEditor.tsx"
import { ClassEditor } from "./classes/ClassEditor.tsx"
import { DatatypeEditor } from "./DatatypeEditor.tsx"
import type { EntityEditorPanelProps, EntityEditorProps } from "./entityEditorProps.ts"
import { IndividualEditor } from "./IndividualEditor.tsx"
import { DataPropertyEditor, ObjectPropertyEditor } from "./PropertyEditor.tsx"

/**
 * The record type demands an entry for each entity kind, so a kind added to `EntityKind` fails to
 * compile until it has an editor here.
 */
const editors: Readonly<Record<EntityKind, ComponentType<EntityEditorProps>>> = {
  Classes: ClassEditor,
  ObjectProperties: ObjectPropertyEditor,
  DataProperties: DataPropertyEditor,
  AnnotationProperties: AnnotationPropertyEditor,
  Individuals: IndividualEditor,
  Datatypes: DatatypeEditor,
}

/** The editor of the selected entity. */
export function EntityEditorPanel(props: EntityEditorPanelProps) {
  const { selectedItem, entitiesTab } = props
  if (!selectedItem) {
    return (
      <EmptyState className="flex-1" icon={<Boxes size={40} strokeWidth={1.25} />} title="Ontology Editor">
        Select an entity from the hierarchy panel on the left to view its details and make edits.
      </EmptyState>
    )
  }
  // Held in a capitalised variable because JSX reads a lower-case tag as an HTML element.
  const Editor = editors[entitiesTab]
  return <Editor {...props} item={selectedItem} />
}
