/*
 * Holds the values of one chosen annotation property for the entities on screen and asks the
 * server just for those not asked for yet. An effect runs loadMissingAnnotationLabels when the
 * copy, the display choice or one of the lists changes; it gathers ids and hands them to
 * fetchAnnotationLabels, which merges the answer into annotationValues. What has been asked for is
 * kept in the closure, outside the store, and has to change together with annotationValues. After
 * an edit forgetAnnotationLabels takes entities out of both and starts the same loading again.
 */
import { apiClient } from "../../../core/apiClient.ts"
import { type HierarchyDisplayMode, preferencesService } from "../../../core/preferencesService.ts"
import { flattenTree } from "../../../ontology/entityTree.ts"
import type { ScreenGroup } from "../screenGroup.ts"

/** The values of the annotation by which the user has the rows of trees and lists labelled. */
interface AnnotationLabelGroup {
  readonly ofOntology: {
    /** The display annotation's value by entity IRI. */
    readonly annotationValues: Readonly<Record<string, string>>
  }
  readonly ofScreen: {
    readonly displayMode: HierarchyDisplayMode
    readonly displayAnnotationPropIri: string
    readonly customTemplate: string
  }
  readonly operations: {
    /** Reads the values of some entities; never throws. */
    fetchAnnotationLabels(iris: readonly string[], propertyIri: string): Promise<void>
    /** Reads the labels of all loaded entities that have not been asked for, and of others that are shown. */
    loadMissingAnnotationLabels(others?: readonly string[]): void
    /** For entities that have changed, or for all: their values are read again. */
    forgetAnnotationLabels(iris?: readonly string[]): void
  }
}

export const annotationLabelGroup: ScreenGroup<AnnotationLabelGroup> = {
  ofOntology: { annotationValues: {} },
  ofScreen: () => ({
    displayMode: preferencesService.getDisplayMode(),
    displayAnnotationPropIri: preferencesService.getAnnotationPropIri(),
    customTemplate: preferencesService.getCustomTemplate(),
  }),
  operations: (set, get) => {
    // Ids are noted when they are asked for, not when a value arrives. An entity without a value
    // stays in here too, so the effect does not ask for it at each run.
    const requestedLabels = new Set<string>()
    let labelsRequestedFor = ""

    return {
      async fetchAnnotationLabels(iris, propertyIri) {
        const request = get().startRequest()
        if (!request.copy.projectId || !propertyIri || iris.length === 0) return
        const question = {
          copy: request.copy,
          body: { iris, propertyIri },
          signal: request.signal,
        }
        // Rows without a value show their label.
        const answer = await request
          .answer(apiClient.request("POST /api/ontology/annotations/batch/{pid}", question))
          .catch(() => null)
        // Another property may have been chosen while the answer was on its way; its values must
        // not mix with those of the new one.
        if (!answer || get().displayAnnotationPropIri !== propertyIri) return
        request.set(({ annotationValues }) => ({ annotationValues: { ...annotationValues, ...answer } }))
      },

      forgetAnnotationLabels(iris = [...requestedLabels]) {
        // delete returns true just for ids that were in the set, so this filter removes them and
        // at the same time keeps those that had been asked for. Without such an id there is
        // nothing to read again.
        const forgotten = new Set(iris.filter(iri => requestedLabels.delete(iri)))
        if (forgotten.size === 0) return
        const isKept = ([iri]: readonly [string, string]) => !forgotten.has(iri)
        set(({ annotationValues }) => ({
          annotationValues: Object.fromEntries(Object.entries(annotationValues).filter(isKept)),
        }))
        // The forgotten ids go along because some may stand in none of the loaded lists and would
        // otherwise stay without a value.
        get().loadMissingAnnotationLabels([...forgotten])
      },

      loadMissingAnnotationLabels(others = []) {
        const model = get()
        const isShown = model.displayMode === "annotation" && model.displayAnnotationPropIri !== ""
        const purpose = isShown
          ? `${model.copy.projectId} ${model.copy.isDraft} ${model.displayAnnotationPropIri}`
          : ""
        // Values belong to one project, copy and property. This comes before the early return
        // below, so that leaving the annotation mode, where the purpose is empty, drops them as
        // well.
        if (purpose !== labelsRequestedFor) {
          labelsRequestedFor = purpose
          requestedLabels.clear()
          set({ annotationValues: {} })
        }
        if (!isShown) return
        const loaded = [
          ...flattenTree(model.classHierarchy),
          ...flattenTree(model.objectPropertyHierarchy),
          ...flattenTree(model.dataPropertyHierarchy),
          ...flattenTree(model.annotationPropertyHierarchy),
          ...model.individuals,
          ...model.datatypes,
        ].map(({ id }) => id)
        // A class under two parents is in this list twice, since the ids are noted only
        // afterwards; the Set in the call below sends it once.
        const missing = [...loaded, ...others].filter(id => id && !requestedLabels.has(id))
        for (const id of missing) requestedLabels.add(id)
        void model.fetchAnnotationLabels([...new Set(missing)], model.displayAnnotationPropIri)
      },
    }
  },
  effects: [
    {
      reads: model => [
        model.copy,
        model.displayMode,
        model.displayAnnotationPropIri,
        model.classHierarchy,
        model.objectPropertyHierarchy,
        model.dataPropertyHierarchy,
        model.annotationPropertyHierarchy,
        model.individuals,
        model.datatypes,
      ],
      run: model => void model.loadMissingAnnotationLabels(),
    },
    {
      reads: model => [model.displayMode, model.displayAnnotationPropIri, model.customTemplate],
      run({ displayMode, displayAnnotationPropIri, customTemplate }) {
        preferencesService.saveDisplayPreferences(displayMode, displayAnnotationPropIri, customTemplate)
      },
    },
  ],
}
