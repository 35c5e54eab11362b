import { type EntityNavigation, onPageEvent } from "../../../../protocol/pageEvents.ts"
import { iriLocalName } from "../../../core/iriNames.ts"
import { isDraftRequestMode } from "../../../editing/drafts/draftRequests.ts"
import { entityTabForChange } from "../../../editing/navigateToEntity.ts"
import { pathToNode } from "../../../hierarchy/entityTree.ts"
import {
  ancestorLevels,
  loadLevelsInOrder,
  searchGroupIds,
  searchOntology,
} from "../../../hierarchy/ontologySearch.ts"
import { currentUserId } from "../readParameters.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { heldEntity } from "./heldEntities.ts"
import { sourceData, viewModeOf } from "./hierarchySources.ts"

export interface NavigationGroup {
  readonly operations: {
    /** Selects an entity by its IRI, loaded or not. */
    showEntity(request: EntityNavigation): void
    /** Expands the way to an entity in the shown tree, so that its row can be seen; false when there is none. */
    revealEntity(iri: string): Promise<boolean>
  }
}

export const navigationGroup: ScreenGroup<NavigationGroup> = {
  operations: (set, get) => ({
    showEntity({ entityIRI, entityLabel, entityType, changeType, projectId }) {
      const { currentProjectId } = get()
      if (!entityIRI || (projectId && currentProjectId && projectId !== currentProjectId)) return
      const kind = entityTabForChange(entityType, changeType)
      // The entity editor reads the rest by the IRI.
      const label = heldEntity(get(), kind, entityIRI)?.label ?? (entityLabel || iriLocalName(entityIRI))
      set({
        activeEditorTab: "Entities",
        entitiesTab: kind,
        selectedItem: { id: entityIRI, label },
      })
      void get().revealEntity(entityIRI)
    },

    async revealEntity(iri) {
      const request = get().startRequest({ name: "revealEntity", forSelection: true })
      const wayTo = () => pathToNode(sourceData(get()), iri)
      if (get().entitiesTab === "Classes" && viewModeOf(get()) === "asserted" && wayTo().length === 0) {
        const pattern = `^${iri.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&")}$`
        const userId = currentUserId(get())
        const search = searchOntology(
          request.projectId,
          { query: pattern, regex: true, types: ["CLASS"], limit: 1, userId, draft: isDraftRequestMode() },
          request.signal,
        )
        const found = await request.answer(search).catch(() => null)
        // Without an answer nobody knows.
        if (!found) return true
        if (!searchGroupIds(found, "CLASS").has(iri)) return false
        const levels = ancestorLevels(found.classAncestors, get().classHierarchy)
        await loadLevelsInOrder(levels, get().loadChildren, () => !request.isCurrent())
      }
      const way = wayTo()
      const above = way.slice(0, -1)
      request.set(({ expandedNodes }) => ({
        expandedNodes: [...new Set([...expandedNodes, ...above.map(({ id }) => id)])],
      }))
      return way.length > 0
    },
  }),
  effects: [
    {
      reads: () => [],
      run: (_model, store) =>
        onPageEvent("collaboration:navigate-to-entity", request => store.getState().showEntity(request)),
    },
  ],
}
