/*
 * Brings the editor to an entity that is known by its IRI. A page event or a caller reaches
 * `showEntity`, which turns to the right tab and selects the entity at once. For a class it goes
 * on to `revealClass`, which loads the missing ancestors in the background and then expands the
 * path down to the row.
 */
import { type EntityNavigation, onPageEvent } from "../../../protocol/pageEvents.ts"
import { iriLocalName } from "../../core/iriNames.ts"
import { isDraftRequestMode } from "../../editing/draftRequests.ts"
import { entityTabForChange } from "../../editing/navigateToEntity.ts"
import { ancestorLevels, loadLevelsInOrder, searchOntology } from "../ontologySearch.ts"
import type { OperationGroup } from "./createEditorScreenStore.ts"
import type { ScreenEffect } from "./effects.ts"
import { pathToNode } from "./entityTree.ts"
import { heldEntity } from "./heldEntities.ts"
import { currentUserId } from "./readParameters.ts"

export interface NavigationOperations {
  /** Selects an entity by its IRI, loaded or not. */
  showEntity(request: EntityNavigation): void
  /** Loads and expands the way to a class, so that its row can be seen. */
  revealClass(iri: string): Promise<void>
}

export const navigationOperations: OperationGroup<NavigationOperations> = (set, get) => ({
  showEntity({ entityIRI, entityLabel, entityType, changeType, projectId }) {
    const { currentProjectId } = get()
    // Projects are compared only when both ids are known; a request that names no project is taken
    // as meant for this one.
    if (!entityIRI || (projectId && currentProjectId && projectId !== currentProjectId)) return
    const kind = entityTabForChange(entityType, changeType)
    // The entity editor reads the rest by the IRI.
    const placeholder = { id: entityIRI, label: entityLabel || iriLocalName(entityIRI), hasChildren: false }
    set({
      activeEditorTab: "Entities",
      entitiesTab: kind,
      selectedItem: heldEntity(get(), kind, entityIRI) ?? placeholder,
    })
    if (kind === "Classes") void get().revealClass(entityIRI)
  },

  async revealClass(iri) {
    const request = get().startRequest({ name: "revealClass", forSelection: true })
    // A function, because the path is read twice: before the search, and again once the levels
    // have been loaded.
    const wayTo = () => pathToNode(get().classHierarchy, iri)
    if (wayTo().length === 0) {
      const pattern = `^${iri.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&")}$`
      const userId = currentUserId(get())
      const search = searchOntology(
        request.projectId,
        { query: pattern, regex: true, types: ["CLASS"], limit: 1, userId, draft: isDraftRequestMode() },
        request.signal,
      )
      // The class is selected all the same.
      const found = await request.answer(search).catch(() => null)
      if (!found) return
      const levels = ancestorLevels(found.classAncestors, get().classHierarchy)
      await loadLevelsInOrder(levels, get().loadChildren, () => !request.isCurrent())
    }
    // The class itself is left out: for the path Thing, Food, Pizza only Thing and Food are
    // expanded. An empty path changes nothing, and the set keeps an id that is already expanded
    // from appearing twice.
    request.set(({ expandedNodes }) => ({
      expandedNodes: [
        ...new Set([
          ...expandedNodes,
          ...wayTo()
            .slice(0, -1)
            .map(({ id }) => id),
        ]),
      ],
    }))
  },
})

export const navigationEffects: readonly ScreenEffect[] = [
  {
    reads: () => [],
    run: (_model, store) =>
      onPageEvent("collaboration:navigate-to-entity", request => store.getState().showEntity(request)),
  },
]
