/*
 * Four dialogs create new entities with store actions that are handed over unchanged as onCreate.
 * They share one hook, which is called with the kind of entity and supplies the data for naming
 * it. The dialogs for classes and properties also get a type and the parent's label from the
 * request; the parent's IRI is not passed to them.
 */
import { creationHabits } from "../../core/entityPreferences.tsx"
import { CreateClassDialog } from "../../dialogs/CreateClassDialog.tsx"
import { CreateDatatypeDialog } from "../../dialogs/CreateDatatypeDialog.tsx"
import { CreateIndividualDialog } from "../../dialogs/CreateIndividualDialog.tsx"
import { CreatePropertyDialog } from "../../dialogs/CreatePropertyDialog.tsx"
import type { EntityKind } from "../../ontology/entityItem.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { namingIn } from "../model/trees/heldEntities.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

/** What the dialog needs to tell whether a name can be had. */
function useNaming(kind: EntityKind) {
  // Two sets of preferences are in play: those that namingIn returns for this kind go to the
  // dialog as they are, while the saved ones only decide whether the parent is shown and which
  // annotations are asked for.
  const { copy, base, preferences } = useEditorScreen(model => namingIn(model, kind))
  const saved = useEditorScreen(model => model.savedEntityPreferences)
  const { showsParent, askedAnnotations } = creationHabits(saved)
  return { isOpen: true, copy, ontologyIri: base, preferences, showsParent, askedAnnotations }
}

/** The dialog names what the new entity stands below or beside; the parent's IRI is what counts. */
interface Placement<Type, Parent> {
  readonly type: Type
  readonly parentLabel: string
  readonly parentIri: Parent
}

export const createClass: ScreenDialog<Placement<"subclass" | "sibling", string>> = {
  Dialog({ request: { type, parentLabel }, onClose }) {
    const { isDraft, onCreate } = useEditorScreen(model => ({
      isDraft: model.copy.isDraft,
      onCreate: model.createEntityFromDialog,
    }))
    return (
      <CreateClassDialog
        {...useNaming("Classes")}
        type={type}
        parentLabel={parentLabel}
        isDraft={isDraft}
        onCreate={onCreate}
        onClose={onClose}
      />
    )
  },
}

/**
 * Ties each kind of property to the dialog's propertyType and to the name of its store action. "as
 * const" keeps those names as literal types, so that model[create] below is checked as an access
 * to a known member.
 */
const propertyDialogs = {
  ObjectProperties: { propertyType: "object", create: "createObjectPropertyFromDialog" },
  DataProperties: { propertyType: "data", create: "createDataPropertyFromDialog" },
  AnnotationProperties: { propertyType: "annotation", create: "createAnnotationPropertyFromDialog" },
} as const

/** Annotation properties need no parent. */
export const createProperty: ScreenDialog<Placement<"root" | "subproperty" | "sibling", string | null>> = {
  Dialog({ request: { type, parentLabel }, onClose }) {
    const entitiesTab = useEditorScreen(model => model.entitiesTab)
    // The kind comes from the open tab, not from the request. Every tab but the two named here
    // leads to an annotation property, so opening this from the "Classes" tab creates one as well.
    const kind =
      entitiesTab === "ObjectProperties" || entitiesTab === "DataProperties"
        ? entitiesTab
        : "AnnotationProperties"
    const { propertyType, create } = propertyDialogs[kind]
    // Two hooks are called inside the JSX. That works because no condition surrounds them, so they
    // run in the same order on each render.
    return (
      <CreatePropertyDialog
        {...useNaming(kind)}
        type={type}
        parentLabel={parentLabel}
        propertyType={propertyType}
        onCreate={useEditorScreen(model => model[create])}
        onClose={onClose}
      />
    )
  },
}

/**
 * There is no request to read, so the dialog is not told of any parent or sibling.
 */
export const createDatatype: ScreenDialog = {
  Dialog({ onClose }) {
    const onCreate = useEditorScreen(model => model.createDatatypeFromDialog)
    return <CreateDatatypeDialog {...useNaming("Datatypes")} onCreate={onCreate} onClose={onClose} />
  },
}

export const createIndividual: ScreenDialog = {
  Dialog({ onClose }) {
    const onCreate = useEditorScreen(model => model.createIndividualFromDialog)
    return <CreateIndividualDialog {...useNaming("Individuals")} onCreate={onCreate} onClose={onClose} />
  },
}
