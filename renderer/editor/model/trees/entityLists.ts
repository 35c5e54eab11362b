/*
 * Keeps the flat lists and trees of entities in the editor's store, both by reading them from the
 * server and by patching single entries after an edit. Opening an ontology and refreshing one list
 * go through the same readers, which share `readList` for retries and for noting failures. Results
 * are written through the request that asked for them, so each belongs to the ontology copy it was
 * asked for. Edits take another path: `updateItemInState` picks the kind of entity, and
 * `withChanges` works out the new lists and trees, which go into the store together with the
 * selection in one step.
 */
import type { RouteAddress } from "../../../../protocol/routes/routeAddress.ts"
import { apiClient, requestAddress } from "../../../core/apiClient.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { getWithWarmupRetry } from "../../../core/desktop/desktopFastPaths.ts"
import { listIn, unwrapInnermost } from "../../../core/serverAnswers.ts"
import { type InstanceCount, type InstanceCounts, mergeInstanceCounts } from "../../../ontology/classTree.ts"
import type { DatatypeItem } from "../../../ontology/datatypeItem.ts"
import type { EntityChanges, EntityItem, EntityKind } from "../../../ontology/entityItem.ts"
import { changeNode, findNode, type TreeNode } from "../../../ontology/entityTree.ts"
import type { IndividualItem } from "../../../ontology/individualItem.ts"
import type { PropertyItem } from "../../../ontology/propertyItem.ts"
import {
  buildAnnotationProperties,
  buildAnnotationPropertyTree,
  buildPropertyHierarchies,
} from "../../../ontology/propertyTree.ts"
import { isPublicEditing } from "../access.ts"
import type { sectionsLoading } from "../files/loadingMarks.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"

interface EntityListGroup {
  readonly ofOntology: {
    /**
     * Kept beside the class tree, which holds the counts merged into its nodes.
     */
    readonly instanceCounts: InstanceCounts
    /**
     * Object and data properties are held twice, flat and as a tree. A change of an entry has to
     * reach both, or the two views disagree.
     */
    readonly objectProperties: readonly PropertyItem[]
    readonly objectPropertyHierarchy: readonly PropertyItem[]
    readonly dataProperties: readonly PropertyItem[]
    readonly dataPropertyHierarchy: readonly PropertyItem[]
    readonly annotationProperties: readonly PropertyItem[]
    readonly annotationPropertyHierarchy: readonly PropertyItem[]
    /** At most 10,000; `metadata` knows how many there are. */
    readonly individuals: readonly IndividualItem[]
    readonly datatypes: readonly DatatypeItem[]
    /** Why lists could not be read the last time. */
    readonly listFailures: Readonly<Partial<Record<EntityList, string>>>
  }
  readonly operations: {
    /** Reads everything but the class tree of an ontology that is being opened. */
    loadEntityLists(opening: ScreenRequest, isForced: boolean): Promise<void>
    /** Reads how many individuals each class has, and puts it into the class tree; never throws. */
    loadInstanceCounts(): Promise<void>
    /** Reads the object and data properties anew; never throws. */
    refreshProperties(): Promise<void>
    /** Gives the new list; empty when the server still prepares it. */
    refreshAnnotationProperties(): Promise<readonly PropertyItem[]>
    /**
     * Rejects when the list could not be read, unlike `refreshProperties`. After a successful read
     * it also starts loading the instance counts, without waiting for them.
     */
    refreshIndividuals(): Promise<void>
    refreshDatatypes(): Promise<void>
    /**
     * Puts what has changed of an entity into its tree or list and, when it is selected, into the selection; fields
     * that `changes` does not name stay. `previousId` is its former IRI. Pass `kind` for whatever comes late: the user
     * may look at another kind by then.
     */
    updateItemInState(
      changes: EntityChanges,
      markChanged?: boolean,
      previousId?: string,
      kind?: EntityKind,
    ): void
  }
}

/**
 * Keys of `listFailures`. Object and data properties share one key because a single request brings
 * both.
 */
export type EntityList = "properties" | "annotationProperties" | "individuals" | "datatypes"

type SectionFlag = keyof ReturnType<typeof sectionsLoading>

/** The list is cut there; the search finds all. */
export const individualsListed = 10_000

export const entityListGroup: ScreenGroup<EntityListGroup> = {
  ofOntology: {
    instanceCounts: new Map(),
    objectProperties: [],
    objectPropertyHierarchy: [],
    dataProperties: [],
    dataPropertyHierarchy: [],
    annotationProperties: [],
    annotationPropertyHierarchy: [],
    individuals: [],
    datatypes: [],
    listFailures: {},
  },
  operations: (set, get) => {
    // A function rather than a value, so that each request takes the imports scope that is set
    // when it starts.
    const inScope = () => ({ scope: get().importsScope })

    /** Null when the server still warms up after all attempts or nobody needs the list any more. */
    async function readList<Answer>(
      request: ScreenRequest,
      list: EntityList,
      url: RouteAddress<Answer>,
    ): Promise<Answer | null> {
      // A request that has been overtaken before it starts asks nothing and leaves the noted
      // failures alone.
      if (!request.isCurrent()) return null
      // Taking the former entry out first lets one function both set and clear. With {
      // individuals: "broken" } stored, `note()` leaves {} while `note("full")` leaves {
      // individuals: "full" }; entries of other lists stay in both cases.
      const note = (failure?: string) =>
        request.set(({ listFailures: { [list]: _former, ...others } }) => ({
          listFailures: failure === undefined ? others : { ...others, [list]: failure },
        }))
      const reading = getWithWarmupRetry(url, { signal: request.signal })
      const answer = await request.answer(reading).catch(error => {
        // The text is stored for the screen, and the error is thrown on, because callers differ in
        // what they do with it: some log it, others let it reach their own caller.
        note(apiErrorText(error, "The server did not answer."))
        throw error
      })
      // Reached whenever the read did not fail, even if the server is still warming up, so an old
      // failure text does not outlive a later attempt.
      note()
      if (answer === undefined) {
        console.warn(`[Dashboard] ${url} is still warming after retries — keeping the current list`)
      }
      // Turns a missing answer into null. Readers write to the store only when they get an answer,
      // which is what keeps the current list in place.
      return answer ?? null
    }

    async function readProperties(request: ScreenRequest): Promise<void> {
      const answer = await readList(
        request,
        "properties",
        requestAddress("GET /api/ontology/properties/{pid}", { copy: request.copy, query: inScope() }),
      )
      if (answer) request.set(buildPropertyHierarchies(answer))
    }

    async function readAnnotationProperties(request: ScreenRequest): Promise<readonly PropertyItem[]> {
      const url = requestAddress("GET /api/ontology/annotation-properties/{pid}", {
        copy: request.copy,
        query: inScope(),
      })
      const answer = await readList(request, "annotationProperties", url)
      // The empty result says only that there was no answer. The list in the store is untouched,
      // so callers must not take this for an ontology without annotation properties.
      if (!answer) return []
      const built = buildAnnotationProperties(listIn(answer, "annotationProperties") ?? [])
      request.set(built)
      return built.annotationProperties
    }

    async function readIndividuals(request: ScreenRequest): Promise<void> {
      const url = requestAddress("GET /api/ontology/individuals/{pid}", {
        copy: request.copy,
        query: { limit: individualsListed, ...inScope() },
      })
      const answer = await readList(request, "individuals", url)
      // Two cases differ here: no answer keeps the old individuals, while an answer without such a
      // list empties them.
      if (answer) request.set({ individuals: listIn(answer, "individuals") ?? [] })
    }

    async function readDatatypes(request: ScreenRequest): Promise<void> {
      const answer = await readList(
        request,
        "datatypes",
        requestAddress("GET /api/ontology/datatypes/{pid}", { copy: request.copy, query: inScope() }),
      )
      if (answer) request.set({ datatypes: listIn(answer, "datatypes") ?? [] })
    }

    return {
      async loadEntityLists(opening, isForced) {
        // Wraps one read in its loading flag. The error is caught before the flag is cleared, so a
        // failed read neither leaves its section loading nor rejects the `Promise.all` below and
        // hides the outcome of the others.
        const load = async (flag: SectionFlag, read: () => Promise<unknown>) => {
          opening.set({ [flag]: true })
          await read().catch(error => console.error(`[Dashboard] Load failed (${flag}):`, error))
          opening.set({ [flag]: false })
        }
        // Each list gets a request under the same name that its refresh method uses, rather than
        // sharing `opening`. The loading flags, in contrast, are written through `opening`.
        const start = (name: string) => get().startRequest({ name })
        await Promise.all([
          load("isLoadingMetadata", () => get().loadMetadataAndCounts(opening, isForced)),
          load("isLoadingProperties", () => readProperties(start("properties"))),
          load("isLoadingIndividuals", () => readIndividuals(start("individuals"))),
          load("isLoadingAnnotationProperties", () =>
            readAnnotationProperties(start("annotationProperties")),
          ),
          load("isLoadingDatatypes", () => readDatatypes(start("datatypes"))),
        ])
      },

      async loadInstanceCounts() {
        const request = get().startRequest({ name: "instanceCounts" })
        const question = {
          copy: request.copy,
          signal: request.signal,
        }
        try {
          const answer = await request.answer(
            apiClient.request("GET /api/ontology/classes/instance-counts/{pid}", question),
          )
          const counts = unwrapInnermost<Record<string, InstanceCount>>(answer)
          // Without counts in the answer the former ones stay, both in the map and in the tree.
          if (!counts) return
          const instanceCounts = new Map(Object.entries(counts))
          // The tree is taken from the store when the counts arrive, not when they were asked for,
          // so nodes that were loaded or changed in between are not overwritten by an older tree.
          request.set(({ classHierarchy }) => ({
            instanceCounts,
            classHierarchy: mergeInstanceCounts(classHierarchy, instanceCounts),
          }))
        } catch (error) {
          console.warn("[Dashboard] Instance counts fetch failed (non-blocking):", error)
        }
      },

      async refreshProperties() {
        // With no project open there is nothing to ask for, and the current lists stay as they
        // are.
        if (!get().copy.projectId) return
        const request = get().startRequest({ name: "properties" })
        // Logging is enough here, since `readList` has already put the failure text into the
        // store.
        await readProperties(request).catch(error => console.error("Failed to refresh properties:", error))
      },

      async refreshAnnotationProperties() {
        if (!get().copy.projectId) return []
        const request = get().startRequest({ name: "annotationProperties" })
        return readAnnotationProperties(request)
      },

      async refreshIndividuals() {
        if (!get().copy.projectId) return
        const request = get().startRequest({ name: "individuals" })
        await readIndividuals(request)
        // A failed read throws above and never gets here. The check comes after the wait because
        // the request may have been overtaken meanwhile. The promise can be dropped with `void`,
        // as `loadInstanceCounts` catches its own errors.
        if (request.isCurrent()) void get().loadInstanceCounts()
      },

      async refreshDatatypes() {
        if (!get().copy.projectId) return
        const request = get().startRequest({ name: "datatypes" })
        await readDatatypes(request)
      },

      // Defaults are worked out at the moment of the call. An omitted `previousId` means the IRI
      // did not change, and an omitted `kind` is taken from the entity's type or else from the tab
      // shown right then.
      updateItemInState(
        changes,
        markChanged = true,
        previousId = changes.id,
        kind = kindOf(changes, get().entitiesTab),
      ) {
        // Everything goes into one `set`, so nobody sees a renamed entity in the tree while the
        // selection or the expanded nodes still hold its former IRI. A condition that is false
        // spreads nothing and leaves its field alone.
        set(model => {
          // The id alone is not enough: the same IRI can stand in two kinds, for example as a
          // class and as an individual. Only the one on the shown tab is the selection.
          const isSelected = model.entitiesTab === kind && model.selectedItem?.id === previousId
          // Compared by id alone, whatever `kind` is. No selected instance means no match, because
          // `previousId` is a string.
          const { selectedInstance: instance } = model
          return {
            ...withChanges(model, kind, changes, previousId),
            ...(isSelected && {
              selectedItem: {
                ...model.selectedItem,
                id: changes.id,
                label: changes.label ?? model.selectedItem.label,
              },
            }),
            ...(instance?.id === previousId && {
              selectedInstance: { id: changes.id, label: changes.label ?? instance.label },
            }),
            ...(changes.id !== previousId && {
              expandedNodes: model.expandedNodes.map(id => (id === previousId ? changes.id : id)),
            }),
            ...(markChanged && !isPublicEditing(get()) && { hasUnsavedChanges: true }),
          }
        })
      },
    }
  },
}

/**
 * Translates the type an entity carries into the kind that names its tab and lists.
 */
const kindsByType = {
  ObjectProperty: "ObjectProperties",
  DatatypeProperty: "DataProperties",
  AnnotationProperty: "AnnotationProperties",
} as const

/**
 * The entity's own type wins over the tab. A change with type "DatatypeProperty" goes to
 * "DataProperties" even while classes are shown; one without a type goes to the shown kind, which
 * is why late changes of classes or individuals need an explicit kind.
 */
function kindOf(item: EntityChanges, shownKind: EntityKind): EntityKind {
  return "type" in item && item.type ? kindsByType[item.type] : shownKind
}

/**
 * Returns only the fields that hold this kind of entity, for the caller to merge into the model.
 * `id` is the former IRI by which the entry is found, while `changes.id` is the one it gets.
 */
function withChanges(
  model: EditorScreenModel,
  kind: EntityKind,
  changes: EntityChanges,
  id: string,
): Partial<EditorScreenModel> {
  // The tree alone knows what stands below a node: the editor's record was copied from it when it was selected,
  // and entities may have been added there since.
  const { children: _children, hasChildren: _hasChildren, ...content } = changes
  // Fields missing from `content` keep their values, and other entries stay the same objects. An
  // id that is not in the list adds nothing.
  const inList = <Item extends EntityItem>(list: readonly Item[]) =>
    list.map(entry => (entry.id === id ? { ...entry, ...content } : entry))
  const inTree = <Node extends TreeNode<Node>>(tree: readonly Node[]) => {
    // A search may have brought it under its new name already.
    const isThere = changes.id !== id && findNode(tree, changes.id) !== undefined
    return changeNode(tree, id, node => (isThere ? null : { ...node, ...content }))
  }

  switch (kind) {
    case "Classes":
      return { classHierarchy: inTree(model.classHierarchy) }
    case "ObjectProperties":
      return {
        objectProperties: inList(model.objectProperties),
        objectPropertyHierarchy: inTree(model.objectPropertyHierarchy),
      }
    case "DataProperties":
      return {
        dataProperties: inList(model.dataProperties),
        dataPropertyHierarchy: inTree(model.dataPropertyHierarchy),
      }
    case "AnnotationProperties": {
      // The tree is built again from the changed flat list instead of being patched, so the flat
      // list is the one source for both.
      const annotationProperties = inList(model.annotationProperties)
      return {
        annotationProperties,
        annotationPropertyHierarchy: buildAnnotationPropertyTree(annotationProperties),
      }
    }
    case "Individuals":
      return { individuals: inList(model.individuals) }
    case "Datatypes":
      return { datatypes: inList(model.datatypes) }
  }
}
