import { useMemo } from "react"
import { AnnotationEditorDialog } from "../../dialogs/AnnotationEditorDialog.tsx"
import { RDFS_COMMENT } from "../../entities/annotationMap.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { datatypeName, firstComment } from "../model/edits/annotations.ts"
import { entitiesOf, ontologyNamespace } from "../model/trees/heldEntities.ts"

/** What every annotation can use: the ontology's annotation properties and entities. */
function useAnnotationSources() {
  const store = useEditorScreenStore()
  const properties = useEditorScreen(model => ({
    availableProperties: model.annotationProperties,
    onCreateProperty: model.createAnnotationPropertyForDialog,
    onRefreshProperties: model.refreshAnnotationProperties,
    ontologyNamespace: ontologyNamespace(model),
  }))
  const entities = useMemo(() => {
    const model = store.getState()
    return {
      classes: entitiesOf(model, "Classes"),
      objectProperties: entitiesOf(model, "ObjectProperties"),
      dataProperties: entitiesOf(model, "DataProperties"),
      individuals: model.individuals,
    }
  }, [store])
  return { isOpen: true, entities, ...properties }
}

export function AddAnnotation() {
  const store = useEditorScreenStore()
  return (
    <AnnotationEditorDialog
      {...useAnnotationSources()}
      onAdd={store.getState().addAnnotationFromDialog}
      onClose={() => store.setState({ annotationDialogOpen: false, annotationTarget: null })}
    />
  )
}

export function EditAnnotation() {
  const store = useEditorScreenStore()
  const literal = useEditorScreen(model => model.annotationEditTarget?.literal)
  return (
    <AnnotationEditorDialog
      {...useAnnotationSources()}
      editMode
      initialProperty={literal?.property}
      initialValue={literal?.value}
      initialLang={literal?.language}
      initialDatatype={datatypeName(literal?.datatype)}
      onAdd={store.getState().handleAnnotationDialogEdit}
      onClose={() => store.setState({ annotationEditDialogOpen: false, annotationEditTarget: null })}
    />
  )
}

export function QuickNote() {
  const store = useEditorScreenStore()
  const note = useEditorScreen(({ quickNoteTarget }) => quickNoteTarget && firstComment(quickNoteTarget))
  return (
    <AnnotationEditorDialog
      {...useAnnotationSources()}
      editMode
      initialProperty={RDFS_COMMENT}
      initialValue={note?.value}
      initialLang={note?.language}
      initialDatatype={datatypeName(note?.datatype)}
      onAdd={store.getState().addQuickNote}
      onClose={() => store.setState({ quickNoteDialogOpen: false, quickNoteTarget: null })}
    />
  )
}
