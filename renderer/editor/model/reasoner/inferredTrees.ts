/*
 * Loads and shows the inferred trees of classes, object properties and data properties, and the
 * inferred lists of annotation properties, datatypes and individuals. A tree is taken from the
 * snapshot of everything the reasoner found, or asked for alone where there is no snapshot; the
 * lists are plain requests. The table inferredTrees ties each kind of tree to its route, its field
 * in the model and its conversion, and the loaders, the effect and the exported functions all go
 * through it. An empty tree counts as not loaded, which is how the effect and loadMissingTrees
 * decide what to ask for.
 */
import type { HierarchyAnswer, ReasonerType } from "../../../../protocol/routes/reasoning.ts"
import { notifyUser } from "../../../collaboration/notifyUser.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { failureStatus, listIn } from "../../../core/serverAnswers.ts"
import {
  classTreeOf,
  dataPropertyTreeOf,
  inconsistencyMessage,
  objectPropertyTreeOf,
  type ReasonerSnapshot,
} from "../../../editing/reasoning/ReasonerSnapshot.ts"
import { ReasonerSnapshotError } from "../../../editing/reasoning/reasonerSnapshots.ts"
import { normalizeReasonerType } from "../../../editing/reasoning/reasoners.ts"
import {
  isReasoningCancelled,
  ReasoningJobFailedError,
  ReasoningJobTimeoutError,
  resolveReasoningAnswer,
} from "../../../editing/reasoning/reasoningJobs.ts"
import { type ClassItem, owlNothing, owlThing } from "../../../ontology/classItem.ts"
import { markStale, mergeInstanceCounts } from "../../../ontology/classTree.ts"
import type { DatatypeItem } from "../../../ontology/datatypeItem.ts"
import type { EntityKind } from "../../../ontology/entityItem.ts"
import type { IndividualItem } from "../../../ontology/individualItem.ts"
import type { PropertyItem, PropertyType } from "../../../ontology/propertyItem.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { viewModeOf } from "../trees/hierarchySources.ts"
import type { EditorScreenModel } from "../types.ts"
import { contradictsItself } from "./consistency.ts"
import { currentReasonerSnapshot, startReasoning, tellingHowLong } from "./reasoningWork.ts"

/** The tree or list of each kind of entity as the chosen reasoner sees it. */
interface InferredTreeGroup {
  readonly ofOntology: {
    readonly inferredClassHierarchy: readonly ClassItem[]
    readonly inferredObjectPropertyHierarchy: readonly PropertyItem[]
    readonly inferredDataPropertyHierarchy: readonly PropertyItem[]
    readonly inferredAnnotationPropertyHierarchy: readonly PropertyItem[]
    readonly inferredIndividuals: readonly IndividualItem[]
    readonly inferredDatatypes: readonly DatatypeItem[]
    /**
     * True while at least one tree is on its way; the plain lists do not touch it.
     */
    readonly isLoadingInferredTree: boolean
    /** What the shown trees may lack, in words. */
    readonly inferenceGaps: Readonly<Partial<Record<EntityKind, string>>>
  }
  readonly operations: {
    loadInferredClassHierarchy(): Promise<void>
    loadInferredObjectPropertyHierarchy(): Promise<void>
    loadInferredDataPropertyHierarchy(): Promise<void>
    loadInferredAnnotationProperties(): Promise<void>
    loadInferredDatatypes(): Promise<void>
    loadInferredIndividuals(): Promise<void>
  }
}

/**
 * The kinds that a reasoner returns as a tree of their own. Each needs a row in inferredTrees,
 * which the Record type enforces.
 */
type TreeKind = "Classes" | "ObjectProperties" | "DataProperties"

/** A node as servers write it: an entity's IRI may be its id. */
interface SentNode
  extends Partial<Pick<ClassItem, "id" | "label" | "hasChildren" | "isUnsatisfiable" | "equivalentClasses">> {
  readonly iri?: string
  readonly children?: readonly SentNode[]
}

/**
 * All three kinds must be given; an empty list stands for a tree that was not sent.
 */
export type InferredTrees = Readonly<Record<TreeKind, readonly SentNode[]>>

interface InferredTree {
  readonly route: `GET /api/ontology/{pid}/reasoner/inferred-${"class" | "object-property" | "data-property"}-hierarchy`
  readonly ofSnapshot: (snapshot: ReasonerSnapshot) => readonly SentNode[]
  /**
   * Used only to see whether there is anything yet, hence the unknown items.
   */
  readonly shown: (model: EditorScreenModel) => readonly unknown[]
  readonly load: (model: EditorScreenModel) => Promise<void>
  /** What the model shows for the nodes. */
  readonly show: (nodes: readonly SentNode[], model: EditorScreenModel) => Partial<EditorScreenModel>
}

const inferredTrees: Readonly<Record<TreeKind, InferredTree>> = {
  Classes: {
    route: "GET /api/ontology/{pid}/reasoner/inferred-class-hierarchy",
    ofSnapshot: classTreeOf,
    shown: model => model.inferredClassHierarchy,
    load: model => model.loadInferredClassHierarchy(),
    // The former children are put back before the counts are merged, so that they get current
    // counts too.
    show: (nodes, { instanceCounts, inferredClassHierarchy }) => ({
      inferredClassHierarchy: mergeInstanceCounts(
        withFormer(classNodes(nodes), inferredClassHierarchy),
        instanceCounts,
      ),
    }),
  },
  ObjectProperties: {
    route: "GET /api/ontology/{pid}/reasoner/inferred-object-property-hierarchy",
    ofSnapshot: objectPropertyTreeOf,
    shown: model => model.inferredObjectPropertyHierarchy,
    load: model => model.loadInferredObjectPropertyHierarchy(),
    show: nodes => ({ inferredObjectPropertyHierarchy: propertyNodes(nodes, "ObjectProperty") }),
  },
  DataProperties: {
    route: "GET /api/ontology/{pid}/reasoner/inferred-data-property-hierarchy",
    ofSnapshot: dataPropertyTreeOf,
    shown: model => model.inferredDataPropertyHierarchy,
    load: model => model.loadInferredDataPropertyHierarchy(),
    show: nodes => ({ inferredDataPropertyHierarchy: propertyNodes(nodes, "DatatypeProperty") }),
  },
}

/** HermiT would take too long for more triples than this. */
const mostTriplesForHermit = 500_000

export const inferredTreeGroup: ScreenGroup<InferredTreeGroup> = {
  ofOntology: {
    inferredClassHierarchy: [],
    inferredObjectPropertyHierarchy: [],
    inferredDataPropertyHierarchy: [],
    inferredAnnotationPropertyHierarchy: [],
    inferredIndividuals: [],
    inferredDatatypes: [],
    isLoadingInferredTree: false,
    inferenceGaps: {},
  },
  operations: (set, get) => {
    // Kept outside the model, since promises are no state to show; its size drives
    // isLoadingInferredTree.
    const underWay = new Map<string, Promise<void>>()

    /** Whoever asks for a tree that is on its way waits for that one. */
    function load(kind: TreeKind): Promise<void> {
      const { copy, selectedReasoner, metadata } = get()
      // Without a project there is nothing to ask, and callers still get a promise to wait for.
      if (!copy.projectId) return Promise.resolve()
      // The reasoner is part of the key: after a change from ELK to HermiT the same tree must be
      // read again, not shared with the load for ELK.
      const key = `${copy.projectId} ${kind} ${selectedReasoner}`
      const loading =
        underWay.get(key) ??
        readTree(kind, selectedReasoner, Number(metadata?.tripleCount)).finally(() => {
          // Removed before the size is read, or the last load would count itself and the loading
          // sign would stay on.
          underWay.delete(key)
          set({ isLoadingInferredTree: underWay.size > 0 })
        })
      // Runs before the finally above, even for a load that ends at once, because promise
      // callbacks wait for the current code to finish. A caller that joins just stores the same
      // promise again.
      underWay.set(key, loading)
      return loading
    }

    // Deals with failures itself, so those who wait for the tree need not catch them. What stays
    // on screen depends on the ending: an answer that is given up or cancelled leaves the tree as
    // it was, while an error or refusal empties it.
    async function readTree(kind: TreeKind, reasoner: string, tripleCount: number): Promise<void> {
      const request = startReasoning(get(), `inferred${kind}`)
      request.set({ isLoadingInferredTree: true })
      // Works on the model at the time of writing, not at the start, so that class children and
      // gaps which changed during the wait are kept. Without a gap the old note for this kind is
      // blanked.
      const show = (nodes: readonly SentNode[], gap?: string) =>
        request.set(model => ({
          ...inferredTrees[kind].show(nodes, model),
          inferenceGaps: withGap(model, [kind], gap),
        }))
      const type = normalizeReasonerType(reasoner)
      // An unknown triple count becomes NaN, and NaN > 500,000 is false, so HermiT is then kept.
      // ELK replaces it only when the tree is asked for alone; the snapshot is still requested for
      // the chosen reasoner.
      const isTooMuch = type === "HERMIT" && tripleCount > mostTriplesForHermit
      try {
        const answer = await request.answer(
          tellingHowLong(request, reasoner, findTree(request, kind, reasoner, isTooMuch ? "ELK" : type)),
        )
        // Nothing to show and nothing to clear; the loading sign is handled by load.
        if (!answer) return
        const reason = refusal(answer)
        if (answer.inconsistent) {
          // The pane says so itself; one notice is enough.
          if (!contradictsItself(get())) {
            request.set({ consistencyResult: { consistent: false, isConsistent: false } })
            get().tellInconsistency(inconsistencyMessage({ inconsistency: answer }))
          }
        } else if (reason) notifyUser(reason, "error")
        // An inconsistent ontology, a refusal and a timeout all leave no tree to believe in, so
        // the old one goes rather than look current.
        if (answer.inconsistent || reason || answer.timeout) show([])
        else show(listIn(answer, "hierarchy") ?? [], answer.downgradedWarning)
      } catch (error) {
        // A cancelled run is no failure: no message, and the tree stays.
        if (isReasoningCancelled(error)) return
        console.error(`[Dashboard] Failed to load the inferred tree of ${kind}:`, error)
        show([])
        if (error instanceof ReasonerSnapshotError) notifyUser(error.message, "error")
        // A full queue passes by itself, so it is a warning. Errors other than this and a failed
        // snapshot go to the console only.
        if (failureStatus(error) === 429) notifyUser(apiErrorText(error, busyText), "warning")
      }
    }

    // One request for each list, without jobs, snapshot or sharing. The caller's show turns an
    // answer into model fields and must cope with an empty object, which is what it gets after a
    // failure to empty the list.
    async function readList(
      path: "annotation-property-hierarchy" | "datatypes" | "individuals",
      show: (answer: unknown) => Partial<EditorScreenModel>,
    ): Promise<void> {
      const request = get().startRequest({ name: `inferred ${path}` })
      const question = {
        copy: request.copy,
        query: { reasonerType: normalizeReasonerType(get().selectedReasoner) },
        signal: request.signal,
      }
      try {
        const route = `GET /api/ontology/{pid}/reasoner/inferred-${path}` as const
        const answer = await request.answer(apiClient.request(route, question))
        if (answer) request.set(show(answer))
      } catch (error) {
        console.error(`[Dashboard] Failed to load the inferred ${path}:`, error)
        request.set(show({}))
      }
    }

    return {
      loadInferredClassHierarchy: () => load("Classes"),
      loadInferredObjectPropertyHierarchy: () => load("ObjectProperties"),
      loadInferredDataPropertyHierarchy: () => load("DataProperties"),
      loadInferredAnnotationProperties: () =>
        readList("annotation-property-hierarchy", answer => ({
          inferredAnnotationPropertyHierarchy: listIn(answer, "hierarchy") ?? [],
        })),
      loadInferredDatatypes: () =>
        readList("datatypes", answer => ({ inferredDatatypes: listIn(answer, "datatypes") ?? [] })),
      loadInferredIndividuals: () =>
        readList("individuals", answer => ({ inferredIndividuals: listIn(answer, "individuals") ?? [] })),
    }
  },
  effects: [
    {
      // The trees are not listed, though run looks at them: a load that ends with an empty tree
      // should not set off the next one.
      reads: model => [
        model.copy,
        model.activeEditorTab,
        model.entitiesTab,
        model.selectedReasoner,
        viewModeOf(model),
      ],
      run(model) {
        const { entitiesTab: kind } = model
        if (model.activeEditorTab !== "Entities" || viewModeOf(model) === "asserted") return
        // What follows about individuals comes with a whole run.
        if (kind === "Individuals" && model.individuals.length > 0 && model.inferredIndividuals.length === 0)
          void model.startReasoner()
        // Datatypes, annotation properties and individuals have no row in the table and end here.
        if (!isTreeKind(kind)) return
        const { shown, load } = inferredTrees[kind]
        // Only an empty tree is loaded, so going back and forth between tabs does not ask again.
        if (shown(model).length === 0) void load(model)
      },
    },
  ],
}

/** What the model shows of what a reasoner has found; a tree that it did not send stays as it was. */
export function showInferredTrees(
  trees: InferredTrees,
  gap: string | undefined,
  model: EditorScreenModel,
): Partial<EditorScreenModel> {
  // Kinds without nodes are dropped here, so both their tree and their gap note stay untouched.
  const kinds = Object.keys(inferredTrees)
    .filter(isTreeKind)
    .filter(kind => trees[kind].length > 0)
  const shown = kinds.map(kind => inferredTrees[kind].show(trees[kind], model))
  // Each kind fills a field of its own, so the order of merging does not matter. With no kinds at
  // all only the unchanged gaps come back.
  return Object.assign({ inferenceGaps: withGap(model, kinds, gap) }, ...shown)
}

function withGap(
  { inferenceGaps }: EditorScreenModel,
  kinds: readonly TreeKind[],
  gap = "",
): EditorScreenModel["inferenceGaps"] {
  // Replaces the notes of the given kinds and keeps the rest. A missing gap is written as "", so
  // an outdated note does not outlive the tree it was about.
  return { ...inferenceGaps, ...Object.fromEntries(kinds.map(kind => [kind, gap])) }
}

/** Asks for the trees that a reasoner's result did not hold. */
export async function loadMissingTrees(model: EditorScreenModel): Promise<void> {
  // Settled before any load starts; the loads then run side by side, and one that is already under
  // way is joined rather than doubled.
  const missing = Object.values(inferredTrees).filter(({ shown }) => shown(model).length === 0)
  await Promise.all(missing.map(({ load }) => load(model)))
}

/** Also without a whole run: whoever turns to an inferred tree gets that alone. */
export function hasInferredTrees(model: EditorScreenModel): boolean {
  // A tree on its way counts too, before the first node is there.
  return (
    model.isLoadingInferredTree || Object.values(inferredTrees).some(({ shown }) => shown(model).length > 0)
  )
}

const busyText = "Too many reasoning jobs are queued for this project. Try again shortly."

/**
 * The table decides, so a new row is enough to make a kind loadable here and in the effect.
 */
function isTreeKind(kind: string): kind is TreeKind {
  return kind in inferredTrees
}

/** A tree from everything that the reasoner has found, or asked for alone where the server has no such thing. */
async function findTree(
  request: ScreenRequest,
  kind: TreeKind,
  reasoner: string,
  type: ReasonerType,
): Promise<Partial<HierarchyAnswer>> {
  // When the chosen reasoner runs out of time, the structural one gets a try. If that was the
  // choice already, or it times out as well, the error goes to readTree.
  const snapshot = await currentReasonerSnapshot(request, reasoner).catch(error => {
    if (!(error instanceof ReasoningJobTimeoutError) || type === "STRUCTURAL") throw error
    return currentReasonerSnapshot(request, "STRUCTURAL")
  })
  // No snapshot is not a failure: the route of this one tree is asked instead.
  if (!snapshot) return askForTree(request, kind, type)
  // Only an explicit false counts; a snapshot that says nothing about consistency is used. The
  // flag comes after the spread so that the details cannot override it.
  if (snapshot.consistent === false) return { ...snapshot.inconsistency, inconsistent: true }
  return {
    hierarchy: inferredTrees[kind].ofSnapshot(snapshot) as HierarchyAnswer["hierarchy"],
    ...(snapshot.downgradedWarning !== undefined && { downgradedWarning: snapshot.downgradedWarning }),
  }
}

/**
 * Asks once more with the structural reasoner when the first has given up. That second call can't
 * ask again, since its type is STRUCTURAL, so there are at most two rounds.
 */
async function askForTree(
  request: ScreenRequest,
  kind: TreeKind,
  reasonerType: ReasonerType,
): Promise<Partial<HierarchyAnswer>> {
  const { copy, signal } = request
  // A failure of this first request is not caught here, so a 429 reaches readTree, which warns
  // about the full queue.
  const sent = await apiClient.request(inferredTrees[kind].route, {
    copy,
    query: { reasonerType },
    signal,
  })
  // A job that times out or fails becomes an answer, so that the lines below can weigh it. Other
  // errors, cancellation among them, go on.
  const answer: Partial<HierarchyAnswer> = await resolveReasoningAnswer(copy, sent, { signal }).catch(
    error => {
      if (error instanceof ReasoningJobTimeoutError) return { timeout: true }
      if (error instanceof ReasoningJobFailedError) return { success: false, error: error.message }
      throw error
    },
  )
  // The size limit counts for classes alone. { timeout: true } from HermiT leads to the structural
  // round, but the same from the structural reasoner is returned, and readTree shows an empty
  // tree.
  const hasGivenUp = answer.timeout || (kind === "Classes" && answer.tooLargeForReasoner)
  // A refusal with a text is passed on instead of retried, so that the user reads the reason.
  return hasGivenUp && !refusal(answer) && reasonerType !== "STRUCTURAL"
    ? askForTree(request, kind, "STRUCTURAL")
    : answer
}

function refusal({ success, message, error }: Partial<HierarchyAnswer>): string | undefined {
  // A missing success is no refusal, and neither is a false one without any text. An empty message
  // gives way to error.
  return success === false ? message || error : undefined
}

/** Most servers leave nothing to be added, and a copy of 84,000 nodes takes its time. */
function classNodes(nodes: readonly SentNode[]): readonly ClassItem[] {
  // One incomplete node anywhere makes the whole forest be rebuilt; otherwise the server's own
  // array is used as it is.
  return nodes.every(isWhole) ? nodes : nodes.map(normalizeInferredNode)
}

/** What was loaded below the classes stays in sight until it is read again, when the server sends only the first level. */
function withFormer(nodes: readonly ClassItem[], former: readonly ClassItem[]): readonly ClassItem[] {
  // Looks only at the classes directly below the first former root. If A held B there and now
  // comes with hasChildren but no children, A gets B back, marked stale.
  const known = new Map(markStale(former[0]?.children ?? []).map(node => [node.id, node.children]))
  const withChildren = (node: ClassItem): ClassItem => {
    const children = known.get(node.id)
    // Children that the server did send win, and a class that no longer has any does not get the
    // old ones back.
    return node.hasChildren && !node.children?.length && children?.length
      ? { ...node, children, isStale: true }
      : node
  }
  // Roots and their child lists are copied, so the server's nodes are not changed; a root without
  // children stays without.
  return nodes.map(root => ({ ...root, children: root.children?.map(withChildren) }))
}

/**
 * An empty id or label counts as missing, as does an undefined hasChildren, all the way down.
 * Missing children are accepted.
 */
function isWhole(node: SentNode): node is ClassItem {
  return (
    Boolean(node.id && node.label) && node.hasChildren !== undefined && (node.children ?? []).every(isWhole)
  )
}

function normalizeInferredNode({ id, iri, label, children = [], ...node }: SentNode): ClassItem {
  // The id goes first and an empty one falls back to the IRI. A bare node with the IRI of
  // owl:Nothing thus gets that label and is unsatisfiable even if the server does not say so.
  const classIri = id || iri || ""
  const names = { [owlNothing]: "owl:Nothing", [owlThing]: "owl:Thing" }
  return {
    ...node,
    id: classIri,
    label: label || names[classIri as keyof typeof names] || "",
    children: children.map(normalizeInferredNode),
    hasChildren: node.hasChildren ?? children.length > 0,
    isUnsatisfiable: node.isUnsatisfiable === true || classIri === owlNothing,
  }
}

/** What lies below a property with several parents is sent only under the first one. */
function propertyNodes(
  nodes: readonly SentNode[],
  type: PropertyType,
  branches = new Map<string, readonly PropertyItem[]>(),
): readonly PropertyItem[] {
  // The default of hasChildren uses children, so it must come after it in the pattern. A node that
  // claims children but brings none keeps its claim.
  return nodes.map(({ id, iri, label = "", children = [], hasChildren = children.length > 0, ...node }) => {
    const propertyIri = id || iri || ""
    // If P comes under A with child Q, and later under B with hasChildren but no children, it gets
    // Q from the map. This needs the filled branch to come earlier in the walk.
    const known = hasChildren && children.length === 0 ? branches.get(propertyIri) : undefined
    // The same map goes down with each call, so a branch found deep under one parent is known
    // under the next.
    const below = known ?? propertyNodes(children, type, branches)
    // Stored after the recursion, once the branch is complete. Both places then share one array,
    // so it must be treated as read-only.
    branches.set(propertyIri, below)
    return {
      id: propertyIri,
      label,
      type,
      hasChildren,
      children: below,
      isUnsatisfiable: node.isUnsatisfiable === true,
      equivalentClasses: node.equivalentClasses ?? [],
    }
  })
}
