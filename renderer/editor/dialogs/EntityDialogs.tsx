/*
 * Three dialogs change one existing entity that the request names: they change its IRI, add a
 * parent, or delete a class. Each reports that entity through editedEntity and takes its writing
 * action from the store. The parent dialog branches by kind, because classes and properties are
 * chosen in different pickers, yet both branches end in the same addParent action.
 */
import { ChangeIriDialog } from "../../dialogs/ChangeIriDialog.tsx"
import { DeleteClassDialog } from "../../dialogs/DeleteClassDialog.tsx"
import { mutationService } from "../../editing/mutationService.ts"
import type { EntityKind } from "../../ontology/entityItem.ts"
import { findNode } from "../../ontology/entityTree.ts"
import { ClassSelectorDialog } from "../../pickers/ClassSelectorDialog.tsx"
import { PropertyExpressionEditor } from "../../pickers/PropertyExpressionEditor.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { usePickerSources } from "./Picker.tsx"
import type { ScreenDialog } from "./ScreenDialog.ts"

export const changeIri: ScreenDialog<{ readonly id: string; readonly label: string }> = {
  editedEntity: ({ id }) => id,
  Dialog({ request: { id, label }, onClose }) {
    // The rest pattern gathers copy and kind for the spread below. The kind is that of the tab in
    // the store, not a part of the request.
    const { changeEntityIri, ...entity } = useEditorScreen(model => ({
      changeEntityIri: model.changeEntityIri,
      copy: model.copy,
      kind: model.entitiesTab,
    }))
    return (
      <ChangeIriDialog
        isOpen
        {...entity}
        currentIri={id}
        entityLabel={label}
        onSave={changeEntityIri}
        onClose={onClose}
      />
    )
  },
}

/** A further parent: those that the entity has stay. */
export const setParent: ScreenDialog<{ readonly id: string; readonly kind: EntityKind }> = {
  editedEntity: ({ id }) => id,
  Dialog({ request: { id, kind }, onClose }) {
    const { copy, classes, properties } = usePickerSources()
    const addParent = useEditorScreen(model => model.addParent)
    // Maps the entity's own IRI to the reason why the picker should not offer it, since an entity
    // is not to be chosen as its own parent.
    const unavailable = new Map([[id, kind === "Classes" ? "current class" : "current property"]])
    if (kind === "Classes") {
      return (
        <ClassSelectorDialog
          isOpen
          {...classes}
          title="Set parent class"
          unavailable={unavailable}
          onSelect={parent => addParent(kind, id, parent.id)}
          onClose={onClose}
        />
      )
    }
    // Classes have returned above, so this tells data properties from every other kind, which gets
    // the object hierarchy. The property editor hands over the parent itself, where the class
    // picker hands over an item whose id is needed.
    const isData = kind === "DataProperties"
    return (
      <PropertyExpressionEditor
        isOpen
        title="Set parent property"
        unavailable={unavailable}
        copy={copy}
        propertyHierarchy={isData ? properties.dataPropertyHierarchy : properties.objectPropertyHierarchy}
        propertyType={isData ? "data" : "object"}
        onConfirm={parent => addParent(kind, id, parent)}
        onClose={onClose}
      />
    )
  },
}

export const deleteClass: ScreenDialog<{ readonly iri: string; readonly label: string }> = {
  editedEntity: ({ iri }) => iri,
  Dialog({ request: { iri, label }, onClose }) {
    // Only a definite false means that there are no subclasses. If findNode finds no node, or the
    // node leaves hasChildren undefined, the comparison gives true.
    const { copy, hasSubclasses, handleDeleteClasses } = useEditorScreen(model => ({
      hasSubclasses: findNode(model.classHierarchy, iri)?.hasChildren !== false,
      copy: model.copy,
      handleDeleteClasses: model.handleDeleteClasses,
    }))
    // The class comes first in the list, and its descendants follow only if they are to go as
    // well: for A with the descendants B and C the action gets [A, B, C], or else just [A].
    return (
      <DeleteClassDialog
        isOpen
        label={label}
        hasSubclasses={hasSubclasses}
        fetchDescendants={() => mutationService.getDescendants(copy, iri)}
        onConfirm={(withDescendants, descendants) =>
          handleDeleteClasses(withDescendants ? [iri, ...descendants] : [iri])
        }
        onClose={onClose}
      />
    )
  },
}
