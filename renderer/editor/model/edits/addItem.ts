/*
 * Answers the commands for adding an entity by opening the fitting dialog; nothing is created
 * here. `handleAddItem` first checks that a project is open, that the user may edit and that a
 * required draft is in use, and then chooses by the shown tab. Classes and object and data
 * properties share `placementOf`, which turns mode and selection into a type and a parent, while
 * annotation properties have rules of their own. The dialog receives the parent's IRI for the edit
 * and a label for the user to read.
 */
import { notifyUser } from "../../../collaboration/notifyUser.ts"
import type { AddMode } from "../../../hierarchy/hierarchyCommands.ts"
import { owlThing } from "../../../ontology/classItem.ts"
import { topDataProperty, topObjectProperty } from "../../../ontology/propertyItem.ts"
import { isViewOnly, mustUseDraft, viewOnlyMessage } from "../access.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { actedOn } from "../trees/actedOn.ts"
import { heldEntity, nameInText } from "../trees/heldEntities.ts"
import type { EditorScreenModel } from "../types.ts"

interface AddItemGroup {
  readonly operations: {
    /** Opens the dialog for a new entity of the shown kind: below the selected one, beside it or apart. */
    handleAddItem(mode: AddMode): void
  }
}

interface Named {
  readonly id: string
  readonly label: string
}

/** Where a new entity goes. */
interface Placement {
  /**
   * For "sibling", `parent` is the parent that both share, not the selected entity; for "root" it
   * is the top entity.
   */
  readonly type: "root" | "child" | "sibling"
  readonly parent: Named
}

const topClass: Named = { id: owlThing, label: "owl:Thing" }

/**
 * The keys are tab names and serve as the `kind` of `addProperty`, so another property tree needs
 * an entry here and a case in `handleAddItem`.
 */
const properties = {
  ObjectProperties: {
    top: { id: topObjectProperty, label: "owl:topObjectProperty" },
    missing: "Select an object property first to add a sub-property.",
  },
  DataProperties: {
    top: { id: topDataProperty, label: "owl:topDataProperty" },
    missing: "Select a data property first to add a sub-property.",
  },
}

/** Null when there is nothing to put a child below. */
function placementOf(mode: AddMode, model: EditorScreenModel, top: Named): Placement | null {
  const target = actedOn(model)
  if (mode === "subclass") return target && { type: "child", parent: target.entity }
  // Falls back to the top when nothing is selected, when the entity has no parent or when that
  // parent is not held. Only "subclass" can yield null, so the other modes need no selection.
  const parent = target?.parentIri && heldEntity(model, target.kind, target.parentIri)
  return parent ? { type: "sibling", parent } : { type: "root", parent: top }
}

export const addItemGroup: ScreenGroup<AddItemGroup> = {
  operations: (_set, get) => {
    function addClass(mode: AddMode) {
      const placement = placementOf(mode, get(), topClass)
      if (!placement) return notifyUser("Select a class first to add a subclass.", "warning")
      const { type, parent } = placement
      // The class dialog knows no "root": a new top-level class is passed as a "subclass" of
      // owl:Thing. For a sibling the label is the selected class's own, if it has one, though
      // `parentIri` stays that of the common parent.
      const isSibling = type === "sibling"
      const { selectedItem } = get()
      get().openDialog("createClass", {
        type: isSibling ? "sibling" : "subclass",
        parentLabel: nameInText(get(), "Classes", isSibling && selectedItem?.label ? selectedItem : parent),
        parentIri: parent.id,
      })
    }

    function addProperty(mode: AddMode, kind: keyof typeof properties) {
      const { top, missing } = properties[kind]
      const placement = placementOf(mode, get(), top)
      if (!placement) return notifyUser(missing, "warning")
      // Here a sibling is named by the parent, unlike with classes. If no name comes out, as for a
      // top property without a label, the fixed name from `properties` is used.
      openPropertyDialog(
        placement.type,
        nameInText(get(), kind, placement.parent) || top.label,
        placement.parent.id,
      )
    }

    /** Annotation properties have no common top and no place beside another one. */
    function addAnnotationProperty(mode: AddMode) {
      const { selectedItem } = get()
      // Every mode but "subclass" ends here, "sibling" included, and the null IRI says that there
      // is no parent.
      if (mode !== "subclass") return openPropertyDialog("root", "Annotation Property", null)
      if (selectedItem) return openPropertyDialog("child", selectedItem.label, selectedItem.id)
      notifyUser("Select an annotation property first to add a sub-property.", "warning")
    }

    function openPropertyDialog(
      type: Placement["type"],
      parentLabel: string,
      parentIri: string | null,
    ): void {
      // Only "child" is renamed for the dialog; "root" and "sibling" pass unchanged.
      get().openDialog("createProperty", {
        type: type === "child" ? "subproperty" : type,
        parentLabel,
        parentIri,
      })
    }

    return {
      handleAddItem(mode) {
        const model = get()
        if (!model.currentProjectId) return
        if (isViewOnly(model)) return notifyUser(viewOnlyMessage, "error")
        if (mustUseDraft(model) && !model.copy.isDraft) return model.showDraftRequiredNotice()
        // Has to come before the switch, because on the "Individuals" tab that would only answer
        // with a notice.
        if (mode === "individual") return model.openDialog("createIndividual")
        switch (model.entitiesTab) {
          case "Classes":
            return addClass(mode)
          case "ObjectProperties":
          case "DataProperties":
            return addProperty(mode, model.entitiesTab)
          case "AnnotationProperties":
            return addAnnotationProperty(mode)
          case "Datatypes":
            return model.openDialog("createDatatype")
          case "Individuals":
            return notifyUser("This action is available only for classes right now.", "warning")
        }
      },
    }
  },
}
