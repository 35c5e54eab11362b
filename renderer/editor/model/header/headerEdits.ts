/*
 * Changes the ontology's header: its annotations, IRIs, prefixes and general class axioms. An
 * operation prepares what was typed and hands a sending function to editHeader, which checks that
 * editing is possible, supplies the copy and the edit's name, and rereads the header afterwards.
 * State is therefore not set here. Additions and updates reject when they fail, so that a dialog
 * can show the reason, while deletions go through tellOutcome and turn the outcome into a notice.
 */
import { canNameOntology } from "../../../../protocol/ontologyNames.ts"
import type { HeaderAnnotation } from "../../../../protocol/routes/header.ts"
import { notifyUser } from "../../../collaboration/notifyUser.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { stateGeneralAxiom } from "../../../editing/generalAxioms.ts"
import { literalTags } from "../../../editing/headerLists.ts"
import { typedName } from "../../../ontology/newEntityName.ts"
import { replaceAnnotation } from "../edits/replaceAnnotation.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { GeneralClassAxiom } from "../types.ts"
import { editHeader, type HeaderRequest, tellOutcome } from "./editHeader.ts"
import { describeSkippedImports, describeUpdatedImports } from "./importUpdates.ts"

/** What the tab "Active Ontology" and its dialogs do, apart from imports. */
interface HeaderEditGroup {
  /**
   * These values belong to the screen rather than to an ontology, and no operation below writes
   * them.
   */
  readonly ofScreen: {
    readonly activeOntologyBottomTab: "prefixes" | "imports" | "axioms"
    readonly activeOntologyBottomHeight: number
    /** The counts that show all there is to pick from, rather than what the ontology uses. */
    readonly availableCounts: readonly string[]
  }
  readonly operations: {
    handleAddOntologyAnnotation(
      property: string,
      value: string,
      datatype: string,
      language: string,
    ): Promise<void>
    handleUpdateOntologyAnnotation(
      edited: HeaderAnnotation,
      property: string,
      value: string,
      datatype: string,
      language: string,
    ): Promise<void>
    /**
     * This resolves even when the server refuses, as the other deletions do, so a caller cannot
     * learn from the promise whether it worked.
     */
    handleDeleteOntologyAnnotation(annotation: HeaderAnnotation): Promise<void>
    saveOntologyIris(ontologyIri: string, versionIri: string): Promise<void>
    /** `originalPrefix` is the one that is edited. */
    saveOntologyPrefix(prefix: string, namespace: string, originalPrefix?: string): Promise<void>
    deleteOntologyPrefix(prefix: string): Promise<void>
    addGeneralClassAxiom(subClass: string, superClass: string): Promise<void>
    updateGeneralClassAxiom(edited: GeneralClassAxiom, subClass: string, superClass: string): Promise<void>
    deleteGeneralClassAxiom(axiom: GeneralClassAxiom): Promise<void>
  }
}

export const headerEditGroup: ScreenGroup<HeaderEditGroup> = {
  ofScreen: {
    activeOntologyBottomTab: "prefixes",
    activeOntologyBottomHeight: 200,
    availableCounts: [],
  },
  operations: (_set, get) => ({
    async handleAddOntologyAnnotation(propertyIri, value, datatype, language) {
      // A language wins over the datatype: "ast" with "xsd:string" is tagged by "ast", while a
      // blank language leaves "xsd:string" to decide.
      const body = { propertyIri, value, ...literalTags(language.trim() || datatype) }
      await editHeader(get, "Could not add ontology annotation.", request =>
        apiClient.request("POST /api/ontology/metadata/{pid}/annotations", { ...request, body }),
      )
      // Reached only after the edit has succeeded and the header has been read again; a rejection
      // skips the notice and goes to the caller.
      notificationService.success("Annotation Added", "Ontology annotation added successfully.")
    },

    async handleUpdateOntologyAnnotation(edited, propertyIri, value, datatype, language) {
      const failure = "Could not update ontology annotation."
      const tags = literalTags(language.trim() || datatype)
      // The callback works with the annotation it is handed as latest, not with the one the dialog
      // was opened on. The IRI is also passed under the name property, because that is the field
      // read from latest below.
      await replaceAnnotation(edited, { ...edited, property: edited.propertyIri }, latest =>
        editHeader(get, failure, request => {
          // With no present annotation to replace, the edit is sent as an addition, so what the
          // user typed is not lost.
          if (!latest)
            return apiClient.request("POST /api/ontology/metadata/{pid}/annotations", {
              ...request,
              body: { propertyIri, value, ...tags },
            })
          const old = {
            originalPropertyIri: latest.property,
            oldValue: latest.value,
            oldDatatype: latest.language ?? latest.datatype ?? "xsd:string",
          }
          return apiClient.request("PUT /api/ontology/metadata/{pid}/annotations", {
            ...request,
            body: { propertyIri, newValue: value, ...old, ...tags },
          })
        }),
      )
      notificationService.success("Annotation Updated", "Ontology annotation updated successfully.")
    },

    handleDeleteOntologyAnnotation: annotation =>
      tellOutcome(
        editHeader(get, "Could not delete ontology annotation.", request =>
          deleteAnnotation(request, annotation),
        ),
        ["Annotation Deleted", "Ontology annotation deleted successfully."],
        "Annotation Failed",
      ),

    async saveOntologyIris(typedIri, typedVersion) {
      // Cleaning comes before the checks, so that invisible signs in pasted text end up neither in
      // the comparison nor in the stored IRI.
      const [ontologyIri, versionIri] = [typedName(typedIri), typedName(typedVersion)]
      // The present name takes part in the decision: an ontology called urn:food may keep that
      // name and get the version urn:food:2, while one with a web address may not change to a urn.
      const former = get().metadata?.ontologyIRI
      if (!canNameOntology(ontologyIri, former))
        throw new Error("Ontology IRI must be an absolute http(s) URL.")
      // An empty version is allowed and is sent as such; only one that was filled in has to pass
      // the check.
      if (versionIri && !canNameOntology(versionIri, former)) {
        throw new Error("Version IRI must be an absolute http(s) URL when provided.")
      }
      // The answer also reports on imports that were updated or skipped because of the new IRI.
      // Each report becomes a notice of its own, and only when there is something to tell.
      const { updatedImports, skippedImports } = await editHeader(
        get,
        "Failed to update ontology IRIs.",
        request =>
          apiClient.request("PUT /api/ontology/metadata/{pid}/iri", {
            ...request,
            body: { ontologyIri, versionIri },
          }),
      )
      notifyUser("Ontology IRIs updated successfully!")
      const updated = describeUpdatedImports(updatedImports)
      const skipped = describeSkippedImports(skippedImports)
      if (updated) notifyUser(updated)
      if (skipped) notifyUser(skipped, "warning")
    },

    async saveOntologyPrefix(prefix, iri, originalPrefix) {
      // The old prefix is compared with undefined because an empty one is valid: it is the default
      // prefix. Editing ":" sends oldPrefix as an empty string, whereas adding a prefix leaves the
      // field out.
      const body = {
        prefix: withoutColon(typedName(prefix)),
        iri: typedName(iri),
        ...(originalPrefix !== undefined && { oldPrefix: withoutColon(originalPrefix) }),
      }
      await editHeader(get, "Could not save prefix.", request =>
        apiClient.request("POST /api/ontology/metadata/{pid}/prefixes", { ...request, body }),
      )
      if (originalPrefix === undefined) {
        notificationService.success("Prefix Added", "Prefix added successfully.")
      } else notificationService.success("Prefix Updated", "Prefix updated successfully.")
    },

    deleteOntologyPrefix: prefix =>
      tellOutcome(
        editHeader(get, "Could not delete prefix.", request =>
          apiClient.request("DELETE /api/ontology/metadata/{pid}/prefixes", {
            ...request,
            query: { prefix: withoutColon(prefix) },
          }),
        ),
        ["Prefix Deleted", "Prefix deleted successfully."],
        "Prefix Failed",
      ),

    // Only the copy is needed here, since stateGeneralAxiom takes the two expressions as typed.
    // Unbalanced brackets or an unknown name make it reject, and editHeader passes the reason on
    // to the dialog.
    addGeneralClassAxiom: (subClass, superClass) =>
      editHeader(get, "Could not add general class axiom.", ({ copy }) =>
        stateGeneralAxiom(copy, subClass, superClass),
      ),

    // The fourth argument names the axiom to be replaced. It is derived from the axiom's content
    // or id and not from its place in the list, so the edit still finds it after others were
    // deleted.
    updateGeneralClassAxiom: (edited, subClass, superClass) =>
      editHeader(get, "Could not update general class axiom.", ({ copy }) =>
        stateGeneralAxiom(copy, subClass, superClass, axiomValue(edited)),
      ),

    async deleteGeneralClassAxiom(axiom) {
      const value = axiomValue(axiom)
      // Without a value the request could not say which axiom is meant, so it ends here: nothing
      // is sent and the header is not read again.
      if (!value) return notificationService.error("Axiom Failed", "Cannot delete axiom without a value.")
      await tellOutcome(
        editHeader(get, "Could not delete general class axiom.", request =>
          apiClient.request("DELETE /api/ontology/metadata/{pid}/gci", {
            ...request,
            query: { value },
          }),
        ),
        ["Axiom Deleted", "General class axiom deleted successfully."],
        "Axiom Failed",
      )
    },
  }),
}

/**
 * The value alone is not enough to pick an annotation, as two may differ only in their tags. These
 * go through literalTags just as they do when an annotation is added.
 */
function deleteAnnotation(request: HeaderRequest, { propertyIri, value, datatype }: HeaderAnnotation) {
  return apiClient.request("DELETE /api/ontology/metadata/{pid}/annotations", {
    ...request,
    query: { propertyIri, value, ...literalTags(datatype) },
  })
}

/** The default prefix is the empty one. */
function withoutColon(prefix: string): string {
  // Takes off a single colon at the end: "food:" becomes "food", ":" becomes an empty string, and
  // "food" stays as it is.
  return prefix.replace(/:$/, "")
}

/** By which the server finds an axiom. */
function axiomValue({ id, value, subClass, superClass, definition }: GeneralClassAxiom): string {
  // The first of these that is not empty counts, so an id goes before the text. With neither id
  // nor value, the text is built from both sides, such as "not Food SubClassOf Drink"; if a side
  // is missing too, the definition is used.
  return id || value || (subClass && superClass ? `${subClass} SubClassOf ${superClass}` : definition)
}
