import { apiClient } from "../../../core/apiClient.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { unwrapInnermost } from "../../../core/serverAnswers.ts"
import { withDraftFlag } from "../../../editing/draftRequests.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { notifyUser } from "../../../editing/notifyUser.ts"
import { type AnnotationLiteral, annotationValues, RDFS_COMMENT } from "../../../entities/annotationMap.ts"
import { type AnnotationChange, changeAnnotations } from "../../../entities/changeAnnotations.ts"
import type { EntityItem, EntityKind } from "../../../entities/entityItem.ts"
import { isViewOnly, viewOnlyMessage } from "../access.ts"
import type { AnnotatedEntity } from "../dialogs.ts"
import { editorOf } from "../readParameters.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { heldEntity } from "../trees/heldEntities.ts"

export interface AnnotationGroup {
  readonly operations: {
    openAddAnnotationDialog(): void
    /** `literal` tells apart values that differ in language or datatype only. */
    openEditAnnotationDialog(property: string, value: string, literal?: AnnotationLiteral): void
    addAnnotationFromDialog(
      property: string,
      value: string,
      datatype: string,
      language: string,
    ): Promise<void>
    handleAnnotationDialogEdit(
      property: string,
      value: string,
      datatype: string,
      language: string,
    ): Promise<void>
    /** Deletes an annotation of the selected entity after a question. */
    deleteEntityAnnotation(property: string, value?: string, literal?: AnnotationLiteral): void
    /** Opens the dialog for a comment, with the one that is there. */
    openQuickNoteDialog(entity: EntityItem): Promise<void>
    addQuickNote(property: string, value: string): Promise<void>
  }
}

export const annotationGroup: ScreenGroup<AnnotationGroup> = {
  operations: (set, get) => {
    function selectedEntity(): AnnotatedEntity | null {
      const { currentProjectId, selectedItem, entitiesTab } = get()
      return currentProjectId && selectedItem ? { id: selectedItem.id, kind: entitiesTab } : null
    }

    /** Sends the change and shows it. A failure carries the text for the user. */
    async function change(entity: AnnotatedEntity, edit: AnnotationChange, failure: string): Promise<void> {
      const request = get().startRequest()
      if (isViewOnly(get())) throw new Error(viewOnlyMessage)
      try {
        await mutationService.changeAnnotation(request.projectId, entity.id, edit, ...editorOf(get()))
      } catch (error) {
        console.error("[Dashboard]", failure, error)
        throw new Error(apiErrorText(error, `${failure} See console for details.`))
      }
      const current = heldEntity(get(), entity.kind, entity.id)
      // Without its annotations a record says nothing that could be out of date.
      if (!request.isCurrent() || !current?.annotations) return
      get().updateItemInState(changeAnnotations(current, edit), true, entity.id, entity.kind)
      const { displayAnnotationPropIri: shown } = get()
      if (edit.added?.property === shown || edit.removed?.property === shown)
        get().forgetAnnotationLabel(entity.id)
    }

    return {
      openAddAnnotationDialog() {
        if (isViewOnly(get())) return get().showViewOnlyNotice()
        const annotationTarget = selectedEntity()
        if (annotationTarget) set({ annotationDialogOpen: true, annotationTarget })
      },

      openEditAnnotationDialog(property, value, literal) {
        if (isViewOnly(get())) return get().showViewOnlyNotice()
        const entity = selectedEntity()
        const edited = literal ?? { property, value }
        if (entity) set({ annotationEditDialogOpen: true, annotationEditTarget: { entity, literal: edited } })
      },

      async addAnnotationFromDialog(property, value, datatype, language) {
        const entity = get().annotationTarget
        if (!entity) return
        const added = { property, value, ...tags(datatype, language) }
        await change(entity, { added }, "Failed to add annotation.")
        notifyUser("Annotation added successfully!")
      },

      async handleAnnotationDialogEdit(property, value, datatype, language) {
        const target = get().annotationEditTarget
        if (!target) return
        const { entity, literal: removed } = target
        const keepsTags =
          datatype === datatypeName(removed.datatype) && language.trim() === (removed.language ?? "")
        const added = { ...(keepsTags ? removed : tags(datatype, language)), property, value }
        await change(entity, { removed, added }, "Failed to update annotation.")
        notifyUser("Annotation updated successfully!")
      },

      deleteEntityAnnotation(property, value, literal) {
        const entity = selectedEntity()
        const text = value ?? annotationValues(get().selectedItem?.annotations, property)[0]
        if (!entity || text === undefined) return
        if (isViewOnly(get())) return get().showViewOnlyNotice()
        const removed = literal ?? { property, value: text }
        set({
          confirmDialog: {
            isOpen: true,
            title: "Delete Annotation",
            message: "Are you sure you want to delete this annotation value?",
            onConfirm: () =>
              void change(entity, { removed }, "Failed to delete annotation.").then(
                () => notifyUser("Annotation deleted successfully!"),
                (error: Error) => notifyUser(error.message, "error"),
              ),
          },
        })
      },

      async openQuickNoteDialog(entity) {
        if (isViewOnly(get())) return get().showViewOnlyNotice()
        const request = get().startRequest({ name: "quickNote" })
        const quickNoteTarget = {
          ...entity,
          ...(await readAnnotations(request, get().entitiesTab, entity.id)),
        }
        request.set({ quickNoteDialogOpen: true, quickNoteTarget })
      },

      async addQuickNote(property, value) {
        const { quickNoteTarget: target, entitiesTab: kind } = get()
        if (!target) return
        const note = property === RDFS_COMMENT ? firstComment(target) : undefined
        const added = { ...note, property, value }
        await change({ id: target.id, kind }, { removed: note, added }, "Could not save note.")
      },
    }
  },
}

/** Trees hold names only. Without an answer the note becomes a comment of its own. */
async function readAnnotations(
  request: ScreenRequest,
  kind: EntityKind,
  iri: string,
): Promise<Partial<EntityItem>> {
  const isClass = kind === "Classes"
  const path = isClass ? "classes/annotations" : "properties/detail"
  const url = withDraftFlag(`/api/ontology/${path}/${encodeURIComponent(request.projectId)}`)
  const parameters = isClass ? { classIri: iri } : { iri }
  const answer = await request
    .answer(apiClient.get(url, parameters, { signal: request.signal }))
    .catch(error => console.warn("[Dashboard] Could not read the comment:", error))
  const { annotations, annotationLiterals } = unwrapInnermost<Partial<EntityItem>>(answer) ?? {}
  return { annotations, annotationLiterals }
}

/** The comment that a quick note edits; the first of several. */
export function firstComment(entity: EntityItem): AnnotationLiteral | undefined {
  const [value] = annotationValues(entity.annotations, RDFS_COMMENT)
  if (value === undefined) return undefined
  const isIt = (literal: AnnotationLiteral) => literal.property === RDFS_COMMENT && literal.value === value
  return entity.annotationLiterals?.find(isIt) ?? { property: RDFS_COMMENT, value }
}

/** A datatype as the annotation dialog offers it. */
export function datatypeName(datatype = "xsd:string"): string {
  return datatype.replace("http://www.w3.org/2001/XMLSchema#", "xsd:")
}

/** A language tag wins over the datatype; plain text needs neither. */
function tags(datatype: string, language: string): Pick<AnnotationLiteral, "language" | "datatype"> {
  const tag = language.trim()
  if (tag) return { language: tag }
  return datatype === "xsd:string" ? {} : { datatype }
}
