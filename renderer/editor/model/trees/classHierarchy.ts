import { isLost } from "../../../core/ApiError.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { failureStatus, isNotReady, listIn, numberIn } from "../../../core/serverAnswers.ts"
import { type ClassItem, owlThing } from "../../../ontology/classItem.ts"
import {
  childNodes,
  markStale,
  readTopLevelClasses,
  type TopLevelClasses,
  thingNode,
  topLevelNodes,
} from "../../../ontology/classTree.ts"
import type { EntityItem } from "../../../ontology/entityItem.ts"
import { changeNode, findNode, pathToNode } from "../../../ontology/entityTree.ts"
import { needsReading } from "../../../ontology/HierarchyNode.ts"
import { topDataProperty, topObjectProperty } from "../../../ontology/propertyItem.ts"
import { isFileOpenInProgress } from "../files/isFileOpenInProgress.ts"
import { readParameters } from "../readParameters.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"
import { sourceData, viewModeOf } from "./hierarchySources.ts"
import { fetchInferredSubclasses } from "./inferredSubclasses.ts"

interface ClassHierarchyGroup {
  readonly ofOntology: {
    /** One root, owl:Thing, whose descendants load when they are expanded. */
    readonly classHierarchy: readonly ClassItem[]
    /** For lists that end with a way to the rest; the tree counts what it lacks. */
    readonly hasMoreTopLevelClasses: boolean
    readonly isLoadingMoreTopLevel: boolean
    readonly topLevelClassTotal: number
    /** When the class tree was last read; 0 lets the next refresh run at once. */
    readonly lastClassRefreshAt: number
    readonly classesChangedAt: number
    /** The expanded nodes of all trees, in the order of their expansion. */
    readonly expandedNodes: readonly string[]
    readonly loadingNodes: ReadonlySet<string>
    /** The open classes of which the user sees the row or a subclass. */
    readonly parentsInSight: readonly string[]
  }
  readonly ofScreen: {
    /** Whether class trees cover the open ontology alone or its imports too. */
    readonly importsScope: "active" | "closure"
  }
  readonly operations: {
    /** Loads the subclasses of a class unless they are there. */
    loadChildren(classIri: string, force?: boolean): Promise<void>
    /** Reads the subclasses of those classes of which they are not all there or not the latest. */
    readClasses(classIris: readonly string[]): Promise<void>
    /** The same in the tree that is shown, which may be the inferred one. */
    readShownClasses(classIris: readonly string[]): Promise<void>
    /**
     * Reads what is out of date of the subclasses that the user sees, and above the selected class. During a search
     * what leads to its matches shows nothing else, and is read only when a change concerns it.
     */
    readClassesInSight(changed?: ReadonlySet<string>): Promise<void>
    /** Reads the tree anew as far as it is in sight, the rest later; calls that come close together count as one. */
    refreshClassHierarchy(): Promise<void>
    loadMoreTopLevel(): Promise<void>
    /** Expands or collapses a node of the shown tree, loading what stands below it. */
    toggleNode(nodeId: string): Promise<void>
    /** Loads what stands below a node of the shown tree, unless it is there. */
    loadBelow(nodeId: string): Promise<void>
    /** Takes note of the open nodes of the panel of which the user sees the row or a child. */
    showParents(nodeIds: readonly string[]): void
    loadInferredChildren(classIri: string): Promise<void>
    /** Asks for the top-level classes; null while the server still prepares them. */
    fetchTopLevelClasses(request: ScreenRequest, page?: TopLevelPage): Promise<TopLevelClasses | null>
    /** Makes them the class tree and reads what is in sight below them. */
    setTopLevelClasses(request: ScreenRequest, page: TopLevelClasses): Promise<void>
  }
}

interface TopLevelPage {
  readonly limit?: number
  readonly offset?: number
  readonly isForced?: boolean
}

const pageSize = 5000
const refreshInterval = 2000
/** With the lists that are read beside them these are eight; more would only wait for each other. */
const requestsAtOnce = 5
/** So many classes above the matches of a search are read when all may have changed. */
const mostAbove = 40
/** Whoever scrolls on does not need what came into sight on the way. */
const scrollPause = 80

export const classHierarchyGroup: ScreenGroup<ClassHierarchyGroup> = {
  ofOntology: {
    classHierarchy: [],
    hasMoreTopLevelClasses: false,
    isLoadingMoreTopLevel: false,
    topLevelClassTotal: 0,
    lastClassRefreshAt: 0,
    classesChangedAt: 0,
    // Every tree shows what stands below its root at once.
    expandedNodes: [owlThing, topObjectProperty, topDataProperty],
    loadingNodes: new Set(),
    parentsInSight: [],
  },
  ofScreen: { importsScope: "active" },
  operations: (set, get) => {
    let isRefreshing = false
    let isRefreshWanted = false
    let isRefreshDue = false
    const inTurn = takeTurns(requestsAtOnce)
    const beingRead = new Map<string, Promise<void>>()

    /** As many top-level classes as the user has loaded, so that a reload takes none away. */
    const loadedSize = () => Math.max(pageSize, topLevelNodes(get().classHierarchy).length)

    return {
      async loadChildren(classIri, force = false) {
        const { copy, classHierarchy } = get()
        if (!copy.projectId) return
        const former = findNode(classHierarchy, classIri)
        if (!force && former?.children?.length && !former.isStale) return
        const request = get().startRequest()
        try {
          const page = await whenReady(request, classIri, () =>
            fetchChildren(request, classIri).catch(error => {
              // Nobody would see that these rows are not the latest.
              if (former?.isStale && isLost(error)) return null
              throw error
            }),
          )
          if (!page) return
          request.set(model => ({
            ...(classIri === owlThing && { hasMoreTopLevelClasses: page.truncated }),
            classHierarchy: changeNode(model.classHierarchy, classIri, node => {
              const known = new Set(node.children?.map(({ id }) => id))
              // A class that has moved here brings along what stands below it.
              const moved = page.classes.flatMap(({ id }) =>
                known.has(id) ? [] : (findNode(model.classHierarchy, id) ?? []),
              )
              const parent = { ...node, children: [...(node.children ?? []), ...moved] }
              const children = childNodes(page.classes, parent, model.instanceCounts)
              const isStale = isOvertaken(request, model)
              if (classIri === owlThing) return { ...thingNode(children, page.truncated), isStale }
              return { ...node, children, hasChildren: children.length > 0, isStale }
            }),
          }))
        } catch (error) {
          console.error(`Failed to load children for ${classIri}`, error)
        }
      },

      readClasses: classIris =>
        readEach("", classIris, async id => {
          const node = findNode(get().classHierarchy, id)
          if (node && (node.isStale || needsReading(node))) await get().loadChildren(id, true)
        }),

      readShownClasses: classIris =>
        viewModeOf(get(), "Classes") === "asserted"
          ? get().readClasses(classIris)
          : readEach("inferred ", classIris, async id => {
              const node = findNode(get().inferredClassHierarchy, id)
              if (node && needsReading(node)) await get().loadInferredChildren(id)
            }),

      async refreshClassHierarchy() {
        if (!get().copy.projectId || isFileOpenInProgress(get())) return
        if (isRefreshing) {
          isRefreshWanted = true
          return
        }
        const wait = get().lastClassRefreshAt + refreshInterval - Date.now()
        if (wait > 0) {
          if (isRefreshDue) return
          isRefreshDue = true
          const isStillOpen = await get().startRequest().pause(wait)
          isRefreshDue = false
          if (isStillOpen) await get().refreshClassHierarchy()
          return
        }
        isRefreshing = true
        set({ lastClassRefreshAt: Date.now() })
        await reloadClassTree()
        isRefreshing = false
        if (!isRefreshWanted) return
        isRefreshWanted = false
        set({ lastClassRefreshAt: 0 })
        await get().refreshClassHierarchy()
      },

      async loadMoreTopLevel() {
        if (get().isLoadingMoreTopLevel || !get().copy.projectId) return
        const request = get().startRequest()
        request.set({ isLoadingMoreTopLevel: true })
        try {
          // A search may have added single ones from further pages.
          const loaded = topLevelNodes(get().classHierarchy).length
          const offset = loaded - (loaded % pageSize)
          const page = await get().fetchTopLevelClasses(request, { offset })
          if (!page) return
          request.set(model => {
            const { classHierarchy, instanceCounts } = model
            const [root] = classHierarchy
            if (root?.id !== owlThing) return {}
            const loaded = topLevelNodes(classHierarchy)
            const known = new Set(loaded.map(({ id }) => id))
            const added = childNodes(page.classes, root, instanceCounts).filter(({ id }) => !known.has(id))
            return {
              classHierarchy: changeNode(classHierarchy, owlThing, ({ isStale = false }) => ({
                ...thingNode([...loaded, ...added], page.truncated),
                isStale: isStale || isOvertaken(request, model),
              })),
              hasMoreTopLevelClasses: page.truncated,
            }
          })
        } catch (error) {
          console.error("[Dashboard] loadMoreTopLevel failed:", error)
        } finally {
          request.set({ isLoadingMoreTopLevel: false })
        }
      },

      async toggleNode(nodeId) {
        const { expandedNodes } = get()
        if (expandedNodes.includes(nodeId)) return collapse(nodeId)
        set({ expandedNodes: [...expandedNodes, nodeId] })
        await get().loadBelow(nodeId)
        // An open class without rows would seem to have no subclasses; closed, it can be tried again.
        const node = shownNode(nodeId)
        if (node?.hasChildren && !node.children?.length) collapse(nodeId)
      },

      showParents(nodeIds) {
        const { entitiesTab, parentsInSight } = get()
        const leading = get().findInShownTree()?.leading
        const parents = entitiesTab === "Classes" ? nodeIds.filter(id => !leading?.has(id)) : []
        const isSame =
          parents.length === parentsInSight.length && parents.every(id => parentsInSight.includes(id))
        if (!isSame) set({ parentsInSight: parents })
      },

      async loadBelow(nodeId) {
        const inShownTree = findNode<EntityItem>(sourceData(get()), nodeId)
        const node = shownNode(nodeId)
        const isClass = !inShownTree || get().entitiesTab === "Classes"
        if (!node || !needsReading(node) || !isClass) return

        markLoading(nodeId, true)
        const guard = setTimeout(() => markLoading(nodeId, false), 30_000)
        const isInferred = inShownTree !== undefined && viewModeOf(get()) === "inferred"
        await (isInferred ? get().loadInferredChildren(nodeId) : get().loadChildren(nodeId))
        clearTimeout(guard)
        markLoading(nodeId, false)
      },

      async loadInferredChildren(classIri) {
        if (!get().copy.projectId) return
        const request = get().startRequest()
        const records = await fetchInferredSubclasses(request, get(), classIri)
        if (!records) return
        request.set(({ inferredClassHierarchy, instanceCounts }) => ({
          inferredClassHierarchy: changeNode(inferredClassHierarchy, classIri, node => {
            const children = childNodes(records, node, instanceCounts)
            return { ...node, children, hasChildren: children.length > 0, isStale: false }
          }),
        }))
      },

      async fetchTopLevelClasses(request, { limit = pageSize, offset, isForced = false } = {}) {
        const answer = await request.answer(
          apiClient.request("GET /api/ontology/classes/top-level/{pid}", {
            copy: request.copy,
            query: { limit, offset, scope: get().importsScope, ...readParameters(get(), isForced) },
            signal: request.signal,
          }),
        )
        const version = numberIn(answer, "sourceVersion")
        if (version !== undefined)
          get().collaboration?.noteVersion(request.copy, version, numberIn(answer, "sharedVersion"))
        return answer ? readTopLevelClasses(answer) : null
      },

      async setTopLevelClasses(request, { classes, truncated, total }) {
        const isSet = request.set(model => {
          const former = markStale(model.classHierarchy[0]?.children ?? [])
          const formerRoot = { ...thingNode([], false), children: former }
          const root = thingNode(childNodes(classes, formerRoot, model.instanceCounts), truncated)
          return {
            classHierarchy: [{ ...root, isStale: isOvertaken(request, model) }],
            hasMoreTopLevelClasses: truncated,
            topLevelClassTotal: total ?? 0,
          }
        })
        if (isSet) await get().readClassesInSight()
      },

      async readClassesInSight(changed) {
        const { classHierarchy, selectedItem, parentsInSight } = get()
        const aboveSelection = pathToNode(classHierarchy, selectedItem?.id ?? "").slice(0, -1)
        const above = [...(get().findInShownTree()?.above ?? [])]
        await get().readClasses([
          owlThing,
          ...aboveSelection.map(({ id }) => id),
          ...(viewModeOf(get(), "Classes") === "asserted" ? parentsInSight : []),
          ...(changed ? above.filter(id => changed.has(id)) : above.slice(0, mostAbove)),
          // Below one of them may stand what the user has made and redo has brought back.
          ...(get().madeInSearch.size > 0 ? (changed ?? []) : []),
        ])
      },
    }

    function collapse(nodeId: string): void {
      set(({ expandedNodes }) => ({ expandedNodes: expandedNodes.filter(id => id !== nodeId) }))
    }

    function shownNode(nodeId: string): EntityItem | undefined {
      return findNode<EntityItem>(sourceData(get()), nodeId) ?? findNode(get().classHierarchy, nodeId)
    }

    /** Each once, however many ask for it. */
    async function readEach(
      tree: string,
      classIris: readonly string[],
      read: (id: string) => Promise<void>,
    ): Promise<void> {
      for (const id of classIris) {
        const key = tree + id
        if (!beingRead.has(key))
          beingRead.set(
            key,
            inTurn(() => read(id)).finally(() => beingRead.delete(key)),
          )
      }
      await Promise.all(classIris.map(id => beingRead.get(tree + id)))
    }

    async function fetchChildren(request: ScreenRequest, classIri: string): Promise<TopLevelClasses | null> {
      if (classIri === owlThing) return get().fetchTopLevelClasses(request, { limit: loadedSize() })
      const answer = await request.answer(
        apiClient.request("GET /api/ontology/classes/children/{pid}", {
          copy: request.copy,
          query: { parentIri: classIri, scope: get().importsScope, ...readParameters(get()) },
          signal: request.signal,
        }),
      )
      return !answer || isNotReady(answer)
        ? null
        : { classes: listIn(answer, "classes") ?? [], truncated: false }
    }

    /** Asks up to nine times; null when the server was never ready or nobody waits any more. */
    async function whenReady<Answer>(
      request: ScreenRequest,
      classIri: string,
      ask: () => Promise<Answer | null>,
    ): Promise<Answer | null> {
      for (let attempt = 1; ; attempt++) {
        const answer = await ask()
        if (answer || attempt > 8) return answer
        console.warn(
          `[loadChildren] Class hierarchy not ready for ${classIri} (attempt ${attempt}) — keeping current tree and retrying`,
        )
        if (!(await request.pause(1500))) return null
      }
    }

    /** Keeps the shown tree until there is a new one. */
    async function reloadClassTree(): Promise<void> {
      const request = get().startRequest({ name: "classTree" })
      for (let attempt = 1; attempt <= 61; attempt++) {
        try {
          const page = await get().fetchTopLevelClasses(request, { limit: loadedSize(), isForced: true })
          if (page) {
            request.set({ isLoadingClasses: false, loadingStatusMessage: "" })
            await get().setTopLevelClasses(request, page)
            return
          }
        } catch (error) {
          if (failureStatus(error) !== 503) {
            console.error("[Dashboard] Failed to refresh class hierarchy:", error)
            request.set({ isLoadingClasses: false })
            return
          }
          request.set({
            isLoadingClasses: true,
            loadingStatusMessage: "Ontology editor is busy — still loading…",
          })
        }
        console.warn(
          `[Dashboard] Class hierarchy snapshot not ready yet (attempt ${attempt}) — keeping current tree and retrying`,
        )
        if (!(await request.pause(refreshInterval))) return
      }
      console.error("[Dashboard] Class hierarchy snapshot never became ready after retries — giving up")
      request.set({ isLoadingClasses: false })
    }

    function markLoading(nodeId: string, isLoading: boolean): void {
      const loadingNodes = new Set(get().loadingNodes)
      if (isLoading) loadingNodes.add(nodeId)
      else loadingNodes.delete(nodeId)
      set({ loadingNodes })
    }
  },
  effects: [
    {
      reads: model => [model.parentsInSight, model.classHierarchy, model.inferredClassHierarchy],
      run({ startRequest }, store) {
        const request = startRequest({ name: "parentsInSight" })
        void request.pause(scrollPause).then(async isCurrent => {
          if (isCurrent) await store.getState().readShownClasses(store.getState().parentsInSight)
        })
      },
    },
    {
      reads: model => [model.classHierarchy],
      run({ classHierarchy: [root], expandedNodes }, store) {
        if (root?.id !== owlThing || !root.children?.length || expandedNodes.includes(owlThing)) return
        store.setState({ expandedNodes: [...expandedNodes, owlThing] })
      },
    },
    {
      reads: () => [],
      run({ toggleNode }) {
        window.toggleNode = toggleNode
        return () => {
          // A newer screen may have put its own there.
          if (window.toggleNode === toggleNode) delete window.toggleNode
        }
      },
    },
  ],
}

/** Whether something was changed while the answer was on its way. */
function isOvertaken({ startedAt }: ScreenRequest, { classesChangedAt }: EditorScreenModel): boolean {
  return startedAt < classesChangedAt
}

/** Runs tasks in the order in which they come, only so many at a time. */
function takeTurns(atOnce: number): (task: () => Promise<void>) => Promise<void> {
  const waiting: (() => void)[] = []
  let running = 0
  return async task => {
    if (running === atOnce) await new Promise<void>(resolve => waiting.push(resolve))
    else running++
    try {
      await task()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else running--
    }
  }
}
