/*
 * Three dialog descriptors put the same annotation editor to different uses: an empty form, a form
 * filled from an existing literal, and a form filled from an entity's first comment. Each takes
 * its properties and entities from one shared hook and hands the editor a different store action
 * as onAdd. The request fills the form's fields but is not passed on to the action here, which
 * gets only what the editor gives it.
 */
import { useMemo } from "react"
import type { AnnotationLiteral } from "../../../protocol/entities.ts"
import { AnnotationEditorDialog } from "../../dialogs/AnnotationEditorDialog.tsx"
import { isTextLiteral } from "../../entities/annotationRows.ts"
import { rdfsComment } from "../../ontology/annotationMap.ts"
import type { EntityItem } from "../../ontology/entityItem.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { type AnnotatedEntity, firstComment, shortDatatypeName } from "../model/edits/annotations.ts"
import { entitiesOf, ontologyNamespace } from "../model/trees/heldEntities.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

/** What every annotation can use: the ontology's annotation properties and entities. */
export function useAnnotationSources() {
  const store = useEditorScreenStore()
  const properties = useEditorScreen(model => ({
    copy: model.copy,
    availableProperties: model.annotationProperties,
    onCreateProperty: model.createAnnotationPropertyForDialog,
    onRefreshProperties: model.refreshAnnotationProperties,
    ontologyNamespace: ontologyNamespace(model),
  }))
  // The entities are read once through getState and kept as long as the store is the same, so tree
  // changes neither rerender the open dialog nor alter these lists. The properties above are
  // subscribed instead, so one that is created or refreshed from within the dialog can show up in
  // it.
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

/** What is selected meanwhile does not matter: the request names the entity. */
export const addAnnotation: ScreenDialog<AnnotatedEntity> = {
  editedEntity: ({ id }) => id,
  Dialog({ onClose }) {
    const onAdd = useEditorScreen(model => model.addAnnotationFromDialog)
    return <AnnotationEditorDialog {...useAnnotationSources()} onAdd={onAdd} onClose={onClose} />
  },
}

export const editAnnotation: ScreenDialog<{
  readonly entity: AnnotatedEntity
  readonly literal: AnnotationLiteral
}> = {
  editedEntity: ({ entity }) => entity.id,
  Dialog({ request: { literal }, onClose }) {
    const onAdd = useEditorScreen(model => model.handleAnnotationDialogEdit)
    return (
      <AnnotationEditorDialog
        {...useAnnotationSources()}
        editMode
        initialProperty={literal.property}
        initialValue={literal.value}
        initialLang={literal.language}
        initialDatatype={shortDatatypeName(literal.datatype)}
        initialIsText={isTextLiteral(literal)}
        onAdd={onAdd}
        onClose={onClose}
      />
    )
  },
}

export const quickNote: ScreenDialog<EntityItem> = {
  editedEntity: ({ id }) => id,
  Dialog({ request, onClose }) {
    const onAdd = useEditorScreen(model => model.addQuickNote)
    // For an entity without a comment this is undefined: value and language then start unset and
    // initialIsText is true, while editMode is set all the same.
    const note = firstComment(request)
    return (
      <AnnotationEditorDialog
        {...useAnnotationSources()}
        editMode
        initialProperty={rdfsComment}
        initialValue={note?.value}
        initialLang={note?.language}
        initialDatatype={shortDatatypeName(note?.datatype)}
        initialIsText={!note || isTextLiteral(note)}
        onAdd={onAdd}
        onClose={onClose}
      />
    )
  },
}
