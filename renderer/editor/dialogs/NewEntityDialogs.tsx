import { useMemo } from "react"
import { CreateClassDialog } from "../../dialogs/CreateClassDialog.tsx"
import { CreateDatatypeDialog } from "../../dialogs/CreateDatatypeDialog.tsx"
import { CreateIndividualDialog } from "../../dialogs/CreateIndividualDialog.tsx"
import { CreatePropertyDialog } from "../../dialogs/CreatePropertyDialog.tsx"
import type { EntityKind } from "../../entities/entityItem.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { entityIriBase, irisOf } from "../model/trees/heldEntities.ts"

/** What the dialog needs to tell whether a name can be had. */
function useNaming(kind: EntityKind) {
  const store = useEditorScreenStore()
  const ontologyIri = useEditorScreen(entityIriBase)
  const existingIris = useMemo(() => irisOf(store.getState(), kind), [store, kind])
  return { isOpen: true, ontologyIri, existingIris }
}

export function NewClass() {
  const store = useEditorScreenStore()
  const naming = useNaming("Classes")
  const props = useEditorScreen(model => ({
    type: model.createClassType,
    parentLabel: model.createClassParentLabel,
    syncMode: model.syncMode,
    onCreate: model.createEntityFromDialog,
  }))
  return (
    <CreateClassDialog
      {...naming}
      {...props}
      onClose={() => store.setState({ createClassDialogOpen: false })}
    />
  )
}

const propertyDialogs = {
  ObjectProperties: { propertyType: "object", create: "createObjectPropertyFromDialog" },
  DataProperties: { propertyType: "data", create: "createDataPropertyFromDialog" },
  AnnotationProperties: { propertyType: "annotation", create: "createAnnotationPropertyFromDialog" },
} as const

export function NewProperty() {
  const store = useEditorScreenStore()
  const { entitiesTab, type, parentLabel } = useEditorScreen(model => ({
    entitiesTab: model.entitiesTab,
    type: model.createPropertyType,
    parentLabel: model.createPropertyParentLabel,
  }))
  const kind =
    entitiesTab === "ObjectProperties" || entitiesTab === "DataProperties"
      ? entitiesTab
      : "AnnotationProperties"
  const { propertyType, create } = propertyDialogs[kind]
  return (
    <CreatePropertyDialog
      {...useNaming(kind)}
      type={type}
      parentLabel={parentLabel}
      propertyType={propertyType}
      onCreate={store.getState()[create]}
      onClose={() => store.setState({ createPropertyDialogOpen: false })}
    />
  )
}

export function NewDatatype() {
  const store = useEditorScreenStore()
  return (
    <CreateDatatypeDialog
      {...useNaming("Datatypes")}
      onCreate={store.getState().createDatatypeFromDialog}
      onClose={() => store.setState({ createDatatypeDialogOpen: false })}
    />
  )
}

export function NewIndividual() {
  const store = useEditorScreenStore()
  return (
    <CreateIndividualDialog
      {...useNaming("Individuals")}
      onCreate={store.getState().createIndividualFromDialog}
      onClose={() => store.setState({ createIndividualDialogOpen: false })}
    />
  )
}
