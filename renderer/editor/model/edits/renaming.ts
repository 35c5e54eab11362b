/*
 * Changes how an entity is called, either by its label or by its IRI. Both ways send the mutation
 * first and touch the held item only after it succeeds and the request is still current. Changing
 * the IRI takes two steps that share the `changeIri` dialog state: one handler stores the entity
 * there, and the other reads it back when the new IRI is submitted.
 */
import { notifyUser } from "../../../collaboration/notifyUser.ts"
import { isLost } from "../../../core/ApiError.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { shortIriName } from "../../../core/iriNames.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { isBuiltin } from "../../../ontology/builtinEntities.ts"
import { isViewOnly } from "../access.ts"
import type { ScreenGroup } from "../screenGroup.ts"

interface RenamingGroup {
  readonly operations: {
    /** Gives an entity another label; its IRI stays. */
    handleRenameItem(iri: string, label: string): Promise<void>
    /** Opens the dialog for another IRI. */
    handleChangeEntityIri(item: { readonly id: string; readonly label: string }): void
    /** What that dialog does; it shows a failure itself. */
    changeEntityIri(newIri: string): Promise<void>
  }
}

export const renamingGroup: ScreenGroup<RenamingGroup> = {
  operations: (_set, get) => ({
    async handleRenameItem(iri, label) {
      // The tab is read before the wait, as the user may have switched to another by the time the
      // answer arrives.
      const { currentProjectId, entitiesTab: kind } = get()
      if (isViewOnly(get())) return get().showViewOnlyNotice()
      // A blank label ends the edit without a notice. Trimming serves this test alone; the label
      // is sent as typed.
      if (!label.trim() || !currentProjectId) return
      const request = get().startRequest({ isEdit: true })
      try {
        await mutationService.applyMutations(request.copy, [{ type: "updateClassLabel", iri, label }])
      } catch (error) {
        console.error("[Dashboard] Failed to rename:", error)
        // The wording depends on the failure: where `isLost` holds, the notice leaves open whether
        // the label was set.
        const reason = apiErrorText(error, "Failed to rename item. See console for details.")
        // The field is gone; the notice keeps what was typed in it.
        return notifyUser(`"${label}" ${isLost(error) ? "may not be" : "is not"} set. ${reason}`, "error")
      }
      if (!request.isCurrent()) return
      get().updateItemInState({ id: iri, label }, true, iri, kind)
      get().showEdited(kind, { id: iri, label })
      notifyUser(`Renamed to "${label}"`)
    },

    handleChangeEntityIri({ id, label }) {
      if (isViewOnly(get())) return get().showViewOnlyNotice()
      if (isBuiltin(id)) return notifyUser(`"${label}" is built into OWL and keeps its IRI.`, "warning")
      get().openDialog("changeIri", { id, label })
    },

    async changeEntityIri(newIri) {
      const { currentProjectId, entitiesTab: kind, dialogs } = get()
      // Without the dialog's entry there is no entity to rename, so the call does nothing.
      if (!currentProjectId || !dialogs.changeIri) return
      const { id, label } = dialogs.changeIri
      const request = get().startRequest({ isEdit: true })
      try {
        await mutationService.renameEntity(request.copy, id, newIri)
      } catch (error) {
        // Thrown anew with text fit for the user, since the dialog displays it.
        throw new Error(apiErrorText(error, "Failed to change IRI"))
      }
      if (!request.isCurrent()) return
      notifyUser("Entity IRI updated successfully")
      // Whoever has no label goes by the new local name.
      const name = label === shortIriName(id) ? { label: shortIriName(newIri) } : {}
      // The old `id` goes along as the key under which the item is still held. If the short name
      // was "Pizza" and so was the label, a new IRI ending in "Pie" makes the label "Pie"; a label
      // such as "My pizza" leaves `name` empty and stays.
      get().updateItemInState({ id: newIri, iri: newIri, ...name }, true, id, kind)
      // `name` is spread last so that a new local name replaces the old label.
      get().showEdited(kind, { id: newIri, label, ...name })
    },
  }),
}
