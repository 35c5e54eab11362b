/*
 * Supplies the kind and texts for a new individual to CreateEntityDialog, which does the rest; no
 * placement is given, so no box about a parent appears, whatever showsParent says.
 */
import { CreateEntityDialog, type CreateEntityDialogProps } from "./CreateEntityDialog.tsx"

export function CreateIndividualDialog(props: CreateEntityDialogProps) {
  return (
    <CreateEntityDialog
      {...props}
      kind="Individuals"
      title="Create a new Named Individual"
      nameLabel="Name"
      namePlaceholder="Short name or full IRI"
      previewPlaceholder="(auto-generated from ontology IRI + name, or paste a full IRI above)"
      tip="Tip: You can add types, property assertions, and same/different-individual relationships after creation in the entity editor."
    />
  )
}
