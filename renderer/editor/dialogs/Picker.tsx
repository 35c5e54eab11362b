/*
 * Hosts whatever an entity editor wants to draw for a choice, and supplies what there is to choose
 * from. The request brings a draw function; the sources are gathered from the store on each render
 * and handed to it with the closing function. Naming a new entity goes through the same sources,
 * so an editor needs no access to the store.
 */
import { notifyUser } from "../../collaboration/notifyUser.ts"
import { notificationService } from "../../core/notificationService.ts"
import { nameEntity } from "../../ontology/newEntityName.ts"
import type { OpenPicker, PickerSources } from "../../pickers/pickerSources.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { namingIn } from "../model/trees/heldEntities.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

/** Whatever an entity editor lets the user pick. The editor draws it, the screen knows what there is to pick from. */
export const picker: ScreenDialog<{
  readonly draw: Parameters<OpenPicker>[0]
  /** Whose editor it is. */
  readonly entityId: string
}> = {
  // The host announces this entity as being edited for as long as the picker is open.
  editedEntity: ({ entityId }) => entityId,
  // The draw function is called, not mounted as a component, so any hook in it would count as one
  // of this dialog's and has to run in the same order each time.
  Dialog: ({ request, onClose }) => request.draw(usePickerSources(), onClose),
}

/**
 * Offers the model's values twice: flat under their own names, and grouped under the prop names
 * that the class and property trees expect.
 */
export function usePickerSources(): PickerSources {
  const store = useEditorScreenStore()
  const model = useEditorScreen(model => ({
    copy: model.copy,
    classHierarchy: model.classHierarchy,
    expandedNodes: model.expandedNodes,
    toggleNode: model.toggleNode,
    handleAddClassInline: model.handleAddClassInline,
    objectProperties: model.objectProperties,
    dataProperties: model.dataProperties,
    objectPropertyHierarchy: model.objectPropertyHierarchy,
    dataPropertyHierarchy: model.dataPropertyHierarchy,
    handleAddObjectProperty: model.handleAddObjectProperty,
    handleAddDataProperty: model.handleAddDataProperty,
    annotationProperties: model.annotationProperties,
    datatypes: model.datatypes,
    individuals: model.individuals,
    refreshProperties: model.refreshProperties,
  }))
  return {
    ...model,
    // The call inside reaches the imported function, not this method, since a method's name is not
    // in scope in its own body.
    async nameEntity(kind, name, base) {
      // Read at the time of the call, so the naming follows the store as it is then, not as it was
      // when drawn.
      const naming = namingIn(store.getState(), kind)
      // A given base replaces the one under that key in the naming; a missing or empty one spreads
      // nothing and leaves it alone. Advice is split off for a notice, so the caller gets the rest
      // only.
      const { advice, ...named } = await nameEntity({ ...naming, ...(base && { base }) }, name)
      if (advice) notifyUser(advice, "warning")
      return named
    },
    classes: {
      copy: model.copy,
      classHierarchy: model.classHierarchy,
      externalExpandedNodes: model.expandedNodes,
      onToggleNode: model.toggleNode,
      onAddClass: model.handleAddClassInline,
      // A picker only chooses: its delete action answers with a hint and changes nothing.
      onDeleteClass: () => sayWhereToDelete("class"),
    },
    properties: {
      copy: model.copy,
      objectProperties: model.objectProperties,
      dataProperties: model.dataProperties,
      objectPropertyHierarchy: model.objectPropertyHierarchy,
      dataPropertyHierarchy: model.dataPropertyHierarchy,
      onAddObjectProperty: model.handleAddObjectProperty,
      onAddDataProperty: model.handleAddDataProperty,
      onDeleteProperty: () => sayWhereToDelete("property"),
    },
  }
}

function sayWhereToDelete(what: string) {
  notificationService.info("Not available", `To delete a ${what}, select it in the main ${what} tree first.`)
}
