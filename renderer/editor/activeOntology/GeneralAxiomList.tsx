/*
 * Lists the general class axioms from the screen model and lets the user add, edit or delete them.
 * The list passes each axiom to a row, which turns it into the shape that the shared AxiomRow
 * takes and ties the actions back to the model.
 */
import { AxiomRow } from "../../entities/AxiomRow.tsx"
import { VirtualList } from "../../ui/VirtualList.tsx"
import { isViewOnly } from "../model/access.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import type { GeneralClassAxiom } from "../model/types.ts"
import { PanelHeader } from "./PanelHeader.tsx"
import { useHeaderEdit } from "./useHeaderEdit.ts"

/** Axioms between class expressions, which belong to no single class. */
export function GeneralAxiomList() {
  const axioms = useEditorScreen(model => model.generalClassAxioms)
  const edit = useHeaderEdit()
  // The row key is the id, else the axiom's text, else its position, so an axiom with neither id
  // nor text still gets a key.
  return (
    <>
      <PanelHeader
        title="General Class Axioms"
        addLabel="Add Axiom"
        onAdd={edit(model => model.openDialog("generalClassAxiom"))}
      />
      {axioms.length === 0 ? (
        <p className="px-4 py-2 text-faint">No general class axioms detected</p>
      ) : (
        <VirtualList
          role="list"
          aria-label="General Class Axioms"
          items={axioms}
          rowHeight={24}
          measured
          plainUpTo={100}
          itemKey={({ id, value }, index) => id || value || String(index)}
          renderItem={axiom => (
            <div role="listitem">
              <GeneralAxiomRow axiom={axiom} />
            </div>
          )}
        />
      )}
    </>
  )
}

function GeneralAxiomRow({ axiom }: { readonly axiom: GeneralClassAxiom }) {
  // What is left in access, the view-only flag and its notice, is spread into AxiomRow as props.
  const { openDialog, deleteAxiom, ...access } = useEditorScreen(model => ({
    isViewOnly: isViewOnly(model),
    onViewOnlyAction: model.showViewOnlyNotice,
    deleteAxiom: model.deleteGeneralClassAxiom,
    openDialog: model.openDialog,
  }))
  const { id, value, subExpression, superClassIri } = axiom
  const type = axiom.type || "SubClassOf"
  // Empty strings count as absent here. With no value, no subExpression and the superClassIri
  // "ex:A", the text becomes "Anonymous class expression SubClassOf ex:A".
  const definition = value || `${subExpression || "Anonymous class expression"} SubClassOf ${superClassIri}`
  // The others have more than two sides.
  const canEdit = type === "SubClassOf"
  // The display object may carry the definition in place of a missing id, so editing and deleting
  // pass on the original axiom instead.
  return (
    <AxiomRow
      {...access}
      axiom={{ id: id || definition, type, definition }}
      onEditClick={canEdit ? () => openDialog("generalClassAxiom", { edited: axiom }) : undefined}
      onDelete={() => deleteAxiom(axiom)}
    />
  )
}
