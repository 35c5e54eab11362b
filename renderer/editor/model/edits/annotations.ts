/*
 * Lets dialogs add, edit and delete annotations of an entity. Opening a dialog puts the entity,
 * and for an edit its former literal, into the data of that dialog; the handlers for submitting
 * read them from `dialogs` again, so a new selection does not redirect an edit. Adding, editing,
 * deleting and quick notes all end in `change`, which sends a single `AnnotationChange` and throws
 * an error worded for the user. If rdfs:label was touched, the entity's label is then read again
 * for the trees.
 */
import type { AnnotationLiteral } from "../../../../protocol/entities.ts"
import { notifyUser } from "../../../collaboration/notifyUser.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import type { AnnotationChange } from "../../../editing/combinedEdits.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { isTextLiteral } from "../../../entities/annotationRows.ts"
import { entityReaders } from "../../../entities/entityReaders.ts"
import { annotationValues, rdfsComment, rdfsLabel } from "../../../ontology/annotationMap.ts"
import type { EntityItem, EntityKind } from "../../../ontology/entityItem.ts"
import type { EntityRecord } from "../../../ontology/entityRecord.ts"
import { isViewOnly, viewOnlyMessage } from "../access.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { actedOn } from "../trees/actedOn.ts"
import { replaceAnnotation } from "./replaceAnnotation.ts"

/** The entity whose annotations a dialog edits, whatever is selected meanwhile. */
export interface AnnotatedEntity {
  readonly id: string
  readonly kind: EntityKind
}

/** Takes what was typed in a dialog for an annotation. */
type TakeAnnotation = (
  property: string,
  value: string,
  datatype: string,
  language: string,
  isText?: boolean,
) => Promise<void>

interface AnnotationGroup {
  readonly operations: {
    openAddAnnotationDialog(): void
    /** `literal` tells apart values that differ in language or datatype only. */
    openEditAnnotationDialog(property: string, value: string, literal?: AnnotationLiteral): void
    /**
     * Rejects with a message for the user when the edit fails, so the caller has to handle that.
     */
    readonly addAnnotationFromDialog: TakeAnnotation
    readonly handleAnnotationDialogEdit: TakeAnnotation
    /** Deletes an annotation of the selected entity after a question. */
    deleteEntityAnnotation(property: string, value: string, literal?: AnnotationLiteral): void
    /** Opens the dialog for a comment, with the one that is there. */
    openQuickNoteDialog(entity: EntityItem): Promise<void>
    readonly addQuickNote: TakeAnnotation
  }
}

export const annotationGroup: ScreenGroup<AnnotationGroup> = {
  operations: (_set, get) => {
    function selectedEntity(): AnnotatedEntity | null {
      const { currentProjectId, activeEditorTab, selectedInstance } = get()
      // There the class is selected too, but its individual is described.
      if (activeEditorTab === "IndividualsByClass") {
        // With no individual selected this is null; it does not fall back to the class, whose
        // annotations the user is not looking at.
        return selectedInstance && { id: selectedInstance.id, kind: "Individuals" }
      }
      const target = currentProjectId ? actedOn(get()) : null
      return target && { id: target.entity.id, kind: target.kind }
    }

    /** Sends the change and shows it. A failure carries the text for the user. */
    async function change(entity: AnnotatedEntity, edit: AnnotationChange, failure: string): Promise<void> {
      const request = get().startRequest({ isEdit: true })
      // Thrown rather than shown, because callers wait for the outcome. It stands outside the
      // `try`, so the text arrives as it is, without being logged or reworded as a server error.
      if (isViewOnly(get())) throw new Error(viewOnlyMessage)
      try {
        await mutationService.changeAnnotation(request.copy, entity.id, edit)
      } catch (error) {
        console.error("[Dashboard]", failure, error)
        // The original error travels along as `cause`, while `message` holds what the user reads.
        throw new Error(apiErrorText(error, `${failure} See console for details.`), { cause: error })
      }
      // The edit has been made by now; only the update of the screen is dropped when the request
      // is no longer current.
      if (!request.isCurrent()) return
      // Both sides count: deleting a label, or turning one into a comment, changes the name as
      // much as adding one does.
      const concerns = (property: string) =>
        edit.added?.property === property || edit.removed?.property === property
      // Not awaited, so the dialog need not wait for the name. A failed read is caught in
      // `readAnnotations`.
      if (concerns(rdfsLabel)) void refreshLabel(entity)
    }

    /** Of several labels the server chooses the one by which trees name the entity. */
    async function refreshLabel({ id, kind }: AnnotatedEntity): Promise<void> {
      const request = get().startRequest({ isEdit: true })
      const { label } = await readAnnotations(request, kind, id)
      // Without a label, because the read failed or none is left, the trees keep the name they
      // have.
      if (label && request.isCurrent()) get().updateItemInState({ id, label }, false, id, kind)
    }

    return {
      openAddAnnotationDialog() {
        if (isViewOnly(get())) return get().showViewOnlyNotice()
        const entity = selectedEntity()
        if (entity) get().openDialog("addAnnotation", entity)
      },

      openEditAnnotationDialog(property, value, literal) {
        if (isViewOnly(get())) return get().showViewOnlyNotice()
        const entity = selectedEntity()
        // Without a literal only property and value are known, so `tagsAfter` compares the
        // dialog's input with an untagged xsd:string.
        const edited = literal ?? { property, value }
        if (entity) get().openDialog("editAnnotation", { entity, literal: edited })
      },

      async addAnnotationFromDialog(property, value, datatype, language, isText = false) {
        const entity = get().dialogs.addAnnotation
        if (!entity) return
        const added = { property, value, ...tags(datatype, language, isText) }
        await change(entity, { added }, "Failed to add annotation.")
        notifyUser("Annotation added successfully!")
      },

      async handleAnnotationDialogEdit(property, value, datatype, language, isText) {
        const target = get().dialogs.editAnnotation
        if (!target) return
        const { entity, literal: removed } = target
        // The order of the spread matters: `tagsAfter` may return the whole former literal, with
        // its old property and value, so what was typed has to come last to win.
        const added = { ...tagsAfter(removed, datatype, language, isText), property, value }
        // What gets removed is the `latest` that `replaceAnnotation` hands over, which need not be
        // the literal the dialog was opened with.
        await replaceAnnotation(target, removed, latest =>
          change(entity, { removed: latest, added }, "Failed to update annotation."),
        )
        notifyUser("Annotation updated successfully!")
      },

      deleteEntityAnnotation(property, value, literal) {
        // Taken before the question is asked, so the confirmed deletion hits this entity even if
        // another one is selected by then.
        const entity = selectedEntity()
        if (!entity) return
        if (isViewOnly(get())) return get().showViewOnlyNotice()
        const removed = literal ?? { property, value }
        get().openDialog("confirm", {
          title: "Delete Annotation",
          message: "Are you sure you want to delete this annotation value?",
          isUndoable: true,
          // Nobody waits for this promise, so both outcomes become notices here; otherwise a
          // failure would end as an unhandled rejection.
          onConfirm: () =>
            void change(entity, { removed }, "Failed to delete annotation.").then(
              () => notifyUser("Annotation deleted successfully!"),
              (error: Error) => notifyUser(error.message, "error"),
            ),
        })
      },

      async openQuickNoteDialog(entity) {
        if (isViewOnly(get())) return get().showViewOnlyNotice()
        const request = get().startRequest({ name: "quickNote" })
        const annotations = await readAnnotations(request, get().entitiesTab, entity.id)
        // What was read is laid over the tree's item. After a failed read that is an empty record,
        // and the dialog opens with what the item itself holds.
        if (request.isCurrent()) get().openDialog("quickNote", { ...entity, ...annotations })
      },

      async addQuickNote(property, value, datatype, language, isText) {
        const { dialogs, entitiesTab: kind } = get()
        const target = dialogs.quickNote
        if (!target) return
        // Only a comment replaces an existing one. For another property, or with no comment there
        // yet, `note` is undefined and the annotation is purely added.
        const note = property === rdfsComment ? firstComment(target) : undefined
        const added = { ...tagsAfter(note, datatype, language, isText), property, value }
        await replaceAnnotation(target, note, latest =>
          change({ id: target.id, kind }, { removed: latest, added }, "Could not save note."),
        )
      },
    }
  },
}

/** Trees hold names only. Without an answer nothing is known of the entity. */
async function readAnnotations(
  request: ScreenRequest,
  kind: EntityKind,
  iri: string,
): Promise<Partial<EntityRecord>> {
  // A reader without a `readAnnotations` of its own is used through its general `read`.
  const { read, readAnnotations = read } = entityReaders[kind]
  const subject = {
    copy: request.copy,
    kind,
    iri,
    viewMode: "asserted",
    selectedReasoner: "",
  } as const
  // A failure is logged and becomes `undefined`, then an empty record, so callers cannot tell it
  // from an entity without annotations.
  const answer = await request
    .answer<Partial<EntityRecord>>(readAnnotations(subject, request.signal))
    .catch(error => console.warn("[Dashboard] Could not read the annotations:", error))
  return answer ?? {}
}

/** The comment that a quick note edits; the first of several. */
export function firstComment(entity: EntityItem): AnnotationLiteral | undefined {
  // The value alone lacks language and datatype, so the literal with the same text is looked up:
  // for "Mahlzeit" tagged "de", the result carries the tag as well. Without such a literal a bare
  // one is built; of two comments with equal text the first literal is taken.
  const [value] = annotationValues(entity.annotations, rdfsComment)
  if (value === undefined) return undefined
  const isIt = (literal: AnnotationLiteral) => literal.property === rdfsComment && literal.value === value
  return entity.annotationLiterals?.find(isIt) ?? { property: rdfsComment, value }
}

/** A datatype as the annotation dialog offers it. */
export function shortDatatypeName(datatype = "xsd:string"): string {
  // The full XML Schema IRI of `date` becomes "xsd:date", a missing datatype "xsd:string"; names
  // outside that namespace stay as they are.
  return datatype.replace("http://www.w3.org/2001/XMLSchema#", "xsd:")
}

/** What a dialog that was opened for an annotation has made of its tags. */
function tagsAfter(
  former: AnnotationLiteral | undefined,
  datatype: string,
  language: string,
  isText?: boolean,
): Partial<AnnotationLiteral> {
  // The former datatype is shortened first, since the dialog speaks in short names. An omitted
  // `isText` counts as unchanged.
  const isSame =
    former &&
    datatype === shortDatatypeName(former.datatype) &&
    language.trim() === (former.language ?? "") &&
    (isText ?? isTextLiteral(former)) === isTextLiteral(former)
  // Unchanged tags keep the former literal whole, including details the dialog does not show. With
  // a former language "en", typing " en " returns `former`, while "de" gives `{ language: "de" }`.
  return isSame ? former : tags(datatype, language, isText)
}

/** A language tag wins over the datatype; plain text needs neither. */
function tags(
  datatype: string,
  language: string,
  isText = false,
): Omit<AnnotationLiteral, "property" | "value"> {
  // Blanks around the tag are dropped, and a tag of blanks only counts as none. "en" together with
  // "xsd:date" gives just `{ language: "en" }`.
  const tag = language.trim()
  if (tag) return { language: tag }
  if (datatype === "xsd:string") return {}
  // `isText` matters for xsd:anyURI alone, where it marks the value as text with `valueType`. For
  // other datatypes `false` is spread, which adds nothing.
  return { datatype, ...(isText && datatype === "xsd:anyURI" && { valueType: "literal" }) }
}
