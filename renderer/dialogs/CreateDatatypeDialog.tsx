/*
 * Fixes the entity kind and the texts for a new datatype and leaves the name, IRI check and
 * submission to CreateEntityDialog; the opener's props are spread first, so the fixed ones win.
 */
import { CreateEntityDialog, type CreateEntityDialogProps } from "./CreateEntityDialog.tsx"

export function CreateDatatypeDialog(props: CreateEntityDialogProps) {
  return (
    <CreateEntityDialog
      {...props}
      kind="Datatypes"
      title="Create New Datatype"
      placement={{
        heading: "Custom Datatype",
        explanation: "Custom datatypes extend XSD datatypes or define data ranges for your ontology.",
      }}
      nameLabel="Datatype Name"
      namePlaceholder="Enter datatype name"
      previewPlaceholder="(auto-generated from ontology IRI + datatype name)"
      tip="Tip: You can define restrictions and data ranges after creating the datatype in the entity editor."
    />
  )
}
