import type { EntityName } from "../../../../protocol/entities.ts"
import { type EntityNavigation, onPageEvent } from "../../../../protocol/pageEvents.ts"
import { iriLocalName, isFullIri, lastSegment } from "../../../core/iriNames.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { entityTabForChange } from "../../../editing/navigateToEntity.ts"
import type { EntityKind } from "../../../ontology/entityItem.ts"
import { findNode, pathToNode } from "../../../ontology/entityTree.ts"
import {
  searchGroupIds,
  searchOntology,
  searchTypeToTab,
  type TypedSearchHit,
} from "../../../ontology/ontologySearch.ts"
import { currentUserId } from "../readParameters.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { askAboutNotes } from "./askAboutNotes.ts"
import { entitiesOf, heldEntity } from "./heldEntities.ts"
import { shownReasoner, sourceData, viewModeOf, withClasses } from "./hierarchySources.ts"
import { leavingKind, withSighting } from "./shownKind.ts"

interface NavigationGroup {
  readonly operations: {
    /** Selects an entity by its IRI, loaded or not. */
    showEntity(request: EntityNavigation): void
    /** Selects the entity that a text names: its IRI, however it is encoded, or the end of it. */
    openByIri(iri: string): void
    /** Shows what was found in its tree or list. */
    openSearchResult(hit: Omit<TypedSearchHit, "matches">): void
    /** Expands the way to an entity in the shown tree, so that its row can be seen; false when there is none. */
    revealEntity(iri: string): Promise<boolean>
    /** Leaves the inferred side of a kind, where an edit shows only after the next run; selects what was edited. */
    showEdited(kind: EntityKind, entity?: EntityName): void
  }
}

const kinds: readonly EntityKind[] = [
  "Classes",
  "Individuals",
  "ObjectProperties",
  "DataProperties",
  "AnnotationProperties",
  "Datatypes",
]

function decoded(iri: string): string {
  try {
    return decodeURIComponent(iri.trim())
  } catch {
    return iri.trim()
  }
}

export const navigationGroup: ScreenGroup<NavigationGroup> = {
  operations: (set, get) => {
    async function select(kind: EntityKind, entity: EntityName): Promise<void> {
      set(model => ({
        ...leavingKind(model),
        activeEditorTab: "Entities",
        entitiesTab: kind,
        selectedItem: entity,
        sightings: withSighting(model, kind),
      }))
      const isFilteredOut = !findNode(get().filterRecursively(), entity.id)
      if (isFilteredOut) set({ searchQuery: "", shownSearch: "" })
      const isShown = await get().revealEntity(entity.id)
      if (isShown || get().selectedItem !== entity || viewModeOf(get()) === "asserted") return
      // The reasoner has not placed it anywhere.
      get().setHierarchyViewMode("asserted")
      await get().revealEntity(entity.id)
    }

    /** Puts a class that the tree has not loaded into it, with those that lead to it; false when it does not exist. */
    async function findClass(request: ScreenRequest, iri: string): Promise<boolean> {
      const options = { query: iri, types: ["CLASS"], limit: 1, wholeWords: true, ways: true } as const
      const userId = currentUserId(get())
      const reasonerType = shownReasoner(get())
      const found = await searchOntology(request.copy, { ...options, userId, reasonerType }, request.signal)
      if (!searchGroupIds(found, "CLASS").has(iri)) return false
      request.set(model => withClasses(model, found.classWays))
      return true
    }

    return {
      showEntity({ entityIRI, entityLabel, entityType, changeType, projectId }) {
        const { currentProjectId } = get()
        if (!entityIRI || (projectId && currentProjectId && projectId !== currentProjectId)) return
        const kind = entityTabForChange(entityType, changeType)
        // The entity editor reads the rest by the IRI.
        const label = heldEntity(get(), kind, entityIRI)?.label ?? (entityLabel || iriLocalName(entityIRI))
        void select(kind, { id: entityIRI, label })
        notificationService.info("Navigated", `Opened ${label} in ${kind}`)
      },

      openByIri(text) {
        const given = text.trim()
        const iri = decoded(text)
        const tail = lastSegment(iri)
        const entities = () =>
          kinds.flatMap(kind => entitiesOf(get(), kind).map(({ id, label }) => ({ kind, id, label })))
        // Several entities may share the last part of their IRIs: it counts only when nothing else is given.
        const found =
          entities().find(({ id }) => id === given) ??
          entities().find(({ id }) => decoded(id) === iri) ??
          (tail && !isFullIri(iri)
            ? entities().find(({ id }) => lastSegment(decoded(id)) === tail)
            : undefined)
        if (found) return void select(found.kind, { id: found.id, label: found.label })
        const label = tail || iri
        void select("Classes", { id: isFullIri(given) ? given : iri, label })
        notificationService.info(
          "Opened in Entities",
          `${label} wasn’t in the loaded tree yet — opened by IRI`,
        )
      },

      openSearchResult({ id, label, type }) {
        set({ searchQuery: "", shownSearch: "" })
        void select(searchTypeToTab[type], { id, label })
      },

      async revealEntity(iri) {
        const request = get().startRequest({ name: "revealEntity", forSelection: true })
        const wayTo = () => pathToNode(sourceData(get()), iri)
        const isClass = get().entitiesTab === "Classes"
        if (isClass && wayTo().length === 0) {
          try {
            const exists = await request.answer(findClass(request, iri))
            if (exists === false) return false
          } catch (error) {
            console.error("[Dashboard] Could not find the place of a class:", error)
            // Without an answer nobody knows.
            return true
          }
        }
        // The rows on the way come all at once, so that none moves away from under the pointer.
        if (isClass)
          await get().readShownClasses(
            wayTo()
              .slice(0, -1)
              .map(({ id }) => id),
          )
        if (!request.isCurrent()) return true
        const way = wayTo()
        const above = way.slice(0, -1)
        request.set(({ expandedNodes }) => ({
          expandedNodes: [...new Set([...expandedNodes, ...above.map(({ id }) => id)])],
        }))
        return way.length > 0
      },

      showEdited(kind, entity) {
        const model = get()
        if (viewModeOf(model, kind) === "asserted") return
        set({ hierarchyViewModes: { ...model.hierarchyViewModes, [kind]: "asserted" } })
        if (model.activeEditorTab !== "Entities" || model.entitiesTab !== kind) return
        if (entity) set({ selectedItem: entity })
        const { selectedItem } = get()
        if (selectedItem) void get().revealEntity(selectedItem.id)
      },
    }
  },
  effects: [
    {
      reads: ({ currentProjectId, selectedItem }) => [currentProjectId, selectedItem?.id],
      run({ currentProjectId, entitiesTab, selectedItem: left }, store) {
        return () => {
          const model = store.getState()
          if (!left || model.currentProjectId !== currentProjectId || model.selectedItem?.id === left.id)
            return
          askAboutNotes(model, entitiesTab, left, () => model.openByIri(left.id))
        }
      },
    },
    {
      reads: model => [viewModeOf(model), sourceData(model).length > 0],
      // The other view may have it below something that is closed: the arrow keys would begin at the top.
      run({ selectedItem, revealEntity }) {
        if (selectedItem) void revealEntity(selectedItem.id)
      },
    },
    {
      reads: () => [],
      run: (_model, store) =>
        onPageEvent("collaboration:navigate-to-entity", request => store.getState().showEntity(request)),
    },
  ],
}
