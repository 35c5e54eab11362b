/*
 * Keeps the session with a reasoner in the editor's store, from the first classification through
 * reruns after edits to its end. startReasoner and rerunReasonerAfterEdit both open a request,
 * wait for classify and hand the answer to show, which stores it and decides whether the remaining
 * lists are loaded. followEdit counts edits and, after a pause, leads to a rerun or to a new
 * consistency check. The operations share two debounces, the count of edits and a note that a
 * rerun is due. Those that start, stop or switch the session call cancelAutoSync first, so that no
 * waiting rerun gets in between.
 */
import type { InferredAxiom } from "../../../../protocol/routes/reasoning.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { notificationService } from "../../../core/notificationService.ts"
import type { ClassificationResult } from "../../../editing/reasoning/ReasonerSnapshot.ts"
import {
  invalidateReasonerSnapshots,
  watchReasonerSnapshotInvalidation,
} from "../../../editing/reasoning/reasonerSnapshots.ts"
import { hermitSizeAdvice, slowReasonerAdvice } from "../../../editing/reasoning/reasoners.ts"
import {
  isReasoningCancelled,
  ReasoningJobTimeoutError,
  reasoningFailureText,
} from "../../../editing/reasoning/reasoningJobs.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { viewModeOf } from "../trees/hierarchySources.ts"
import { allAsserted } from "../trees/shownKind.ts"
import type { EditorScreenModel } from "../types.ts"
import { type Classified, classify, findInferredAxioms, type InferredAxioms } from "./classify.ts"
import { contradictsItself } from "./consistency.ts"
import { createEditDebounce } from "./createEditDebounce.ts"
import { hasInferredTrees, loadMissingTrees, showInferredTrees } from "./inferredTrees.ts"
import { abortReasonerRequests, startReasoning, tellingHowLong } from "./reasoningWork.ts"

/** A session with a reasoner: it begins with a classification and can follow the user's edits until it is stopped. */
interface ReasonerGroup {
  readonly ofOntology: {
    /** The statements that follow and that nobody has made; perhaps only the first of them. */
    readonly inferredAxioms: readonly InferredAxiom[]
    /**
     * May be greater than the length of the list above.
     */
    readonly inferredAxiomsTotal: number
    /** The reasoner has looked, and nothing follows that nobody has made. */
    readonly isNothingNew: boolean
    /** A session is active. */
    readonly isReasonerRunning: boolean
    /** The user waits for a classification. */
    readonly isReasonerLoading: boolean
    /**
     * The latest classification, also one that found a contradiction. While it is set, an edit
     * makes the results outdated.
     */
    readonly reasonerBundle: ClassificationResult | null
    /** The ontology has been edited since the reasoner looked. */
    readonly isReasonerOutdated: boolean
    /** It is about to take in edits, or does so. */
    readonly isReasonerFollowing: boolean
    /** Which reasoner might do better. */
    readonly reasonerAdvice: string | null
    /** How long a reasoner has been at work, once that is minutes. */
    readonly longRunAdvice: string | null
  }
  readonly ofScreen: {
    readonly selectedReasoner: string
    /** The reasoner runs again after edits. */
    readonly isReasonerSynced: boolean
  }
  readonly operations: {
    startReasoner(): Promise<void>
    stopReasoner(): Promise<void>
    selectReasoner(name: string): void
    toggleReasonerSync(): void
    /** Lets the reasoner take in an edit, once the user pauses. */
    followEdit(): void
    /**
     * Does nothing without the sync and an active session. During a classification it only notes
     * that a rerun is due.
     */
    rerunReasonerAfterEdit(): Promise<void>
    clearReasonerCache(): Promise<void>
    /** Forgets everything that a reasoner has found. */
    resetReasonerState(): void
    /** Another version is shown, or the screen is left. What was found stays while another page only covers it. */
    leaveReasonerResults(of: Pick<EditorScreenModel, "copy">): void
  }
}

/**
 * What ends together with a session. Inferred trees and axioms are not part of it, so they remain
 * after a stop.
 */
const idle = {
  isReasonerRunning: false,
  isReasonerLoading: false,
  reasonerBundle: null,
  longRunAdvice: null,
} as const
/**
 * Empties all that was inferred, for a contradiction or a full reset.
 */
const nothingInferred = {
  inferredClassHierarchy: [],
  inferredObjectPropertyHierarchy: [],
  inferredDataPropertyHierarchy: [],
  inferredAnnotationPropertyHierarchy: [],
  inferredDatatypes: [],
  inferredIndividuals: [],
  inferredAxioms: [],
  inferredAxiomsTotal: 0,
  isNothingNew: false,
  inferenceGaps: {},
} as const

/**
 * Looked up by the name of the reasoner; selectReasoner has a general text for names that are not
 * listed.
 */
const descriptions: Readonly<Record<string, string>> = {
  HermiT: "Hypertableau-based reasoner with full OWL 2 DL support - best for complex ontologies",
  ELK: "High-performance reasoner optimized for EL++ profile - best for large taxonomies",
  Structural: "Lightweight structural reasoner - fast but limited inference",
}

/**
 * An impossible class is news too: with 0 axioms and 1 unsatisfiable class, isNothingNew is false.
 */
const known = ({ unsatisfiableClasses = [] }: ClassificationResult, axioms: InferredAxioms) => ({
  ...axioms,
  isNothingNew: axioms.inferredAxiomsTotal === 0 && unsatisfiableClasses.length === 0,
})

export const reasonerGroup: ScreenGroup<ReasonerGroup> = {
  ofOntology: {
    ...idle,
    isReasonerOutdated: false,
    isReasonerFollowing: false,
    reasonerAdvice: null,
    inferredAxioms: [],
    inferredAxiomsTotal: 0,
    isNothingNew: false,
  },
  ofScreen: { selectedReasoner: "HermiT", isReasonerSynced: false },
  operations: (set, get) => {
    // Waits for a pause in the edits of a synchronized session.
    const edits = createEditDebounce(() => void get().rerunReasonerAfterEdit())
    // Waits likewise when no synchronized session is active, to see whether a contradiction is
    // gone. It is separate, so cancelAutoSync does not drop a pending check.
    const mends = createEditDebounce(() => void get().recheckConsistency())
    /** An edit came while a classification ran, which may not have taken it in. */
    let isRerunDue = false
    // Only ever grows. A run remembers its value at the start and compares it at the end to learn
    // whether edits came in between.
    let editsHeard = 0

    // Drops a rerun in each of its stages: waiting for a pause, due after a classification, or
    // already under way.
    function cancelAutoSync(): void {
      edits.cancel()
      isRerunDue = false
      get().cancelRequest("reclassification")
      set({ isReasonerFollowing: false })
    }

    /** False when the ontology contradicts itself: nothing sensible follows then. */
    function show(request: ScreenRequest, found: Classified, editsBefore: number): boolean {
      const { result, trees, axioms } = found
      // With 3 edits heard at the start and 4 now, the result is outdated on arrival. It is stored
      // all the same.
      request.set({ reasonerBundle: result, isReasonerOutdated: editsHeard > editsBefore })
      get().reportDowngradedWarning(result)
      if (result.inconsistent) {
        const { issues = [], message } = result
        const { selectedReasoner: reasonerType } = get()
        const { projectId } = request
        // Anything follows from a contradiction, so earlier trees and axioms must not stay on
        // view. The verdict is stored under both names that answers use for it.
        request.set({
          ...nothingInferred,
          consistencyResult: { consistent: false, isConsistent: false, reasonerType, projectId, issues },
        })
        get().tellInconsistency(
          message ||
            "Classification found the ontology is inconsistent. Open Explain Inconsistency to inspect the causes.",
        )
        // Keeps the callers from loading further lists and from announcing success.
        return false
      }
      // Without axioms in the answer, isNothingNew stays false until loadInferredAxioms has
      // looked. An earlier verdict of inconsistency is dropped, as this classification refutes it;
      // any other verdict is kept.
      request.set(model => ({
        ...showInferredTrees(trees, result.downgradedWarning, model),
        ...(axioms ? known(result, axioms) : { isNothingNew: false }),
        ...(model.consistencyResult?.consistent === false && { consistencyResult: null }),
      }))
      return true
    }

    /** What the trees do without. */
    const loadInferredLists = (request: ScreenRequest, { result, axioms }: Classified) =>
      Promise.all([
        ...(axioms ? [] : [loadInferredAxioms(request, result)]),
        get().loadInferredAnnotationProperties(),
        get().loadInferredDatatypes(),
        get().loadInferredIndividuals(),
      ])

    // Handles its own failure, so that missing axioms neither fail the run nor stop the lists that
    // load beside them.
    async function loadInferredAxioms(request: ScreenRequest, result: ClassificationResult): Promise<void> {
      try {
        const axioms = await request.answer(findInferredAxioms(request, get().selectedReasoner))
        if (axioms) request.set(known(result, axioms))
      } catch (error) {
        console.warn("[Dashboard] Inferred axioms fetch failed (non-fatal):", error)
        // An empty list after a failure does not mean that nothing follows, hence isNothingNew is
        // false.
        request.set({ inferredAxioms: [], inferredAxiomsTotal: 0, isNothingNew: false })
      }
    }

    return {
      // Classifies the ontology, shows the result, loads what it lacks and announces success at
      // the end. It can also be called in an active session, to classify anew.
      async startReasoner() {
        const { copy, isReasonerLoading, selectedReasoner, metadata } = get()
        if (!copy.projectId) {
          notificationService.error("No Ontology Loaded", "Please load an ontology first")
          return
        }
        // A second start during a classification is ignored without a notice.
        if (isReasonerLoading) return
        // Has to come before the new request: a rerun still waiting would classify the same
        // ontology a second time.
        cancelAutoSync()
        const request = startReasoning(get(), "classification")
        // The session counts as active from the beginning, so that followEdit can note edits made
        // during this first classification.
        request.set({
          isReasonerLoading: true,
          isReasonerRunning: true,
          reasonerAdvice: hermitSizeAdvice(
            selectedReasoner,
            metadata?.axiomCount ?? metadata?.logicalAxiomCount,
          ),
        })
        // Read before the classification is asked for. Read any later, it could include an edit
        // that the reasoner never saw.
        const editsBefore = editsHeard
        try {
          const found = await request.answer(
            tellingHowLong(request, selectedReasoner, classify(request, selectedReasoner)),
          )
          // Either the request no longer counts, or show has already told of a contradiction. The
          // finally block runs in both cases.
          if (!found || !show(request, found, editsBefore)) return
          // Trees and lists load side by side, and the notice of success waits for them all.
          await Promise.all([loadMissingTrees(get()), loadInferredLists(request, found)])
          // Whoever looks at what follows about some kind has found it.
          const isFound = viewModeOf(get()) === "inferred"
          // Switches Classes to the inferred view unless the user is looking at an inferred one
          // already. The result tells whether the request still counts; if not, the notice is left
          // out as well.
          const isShown = request.set(({ hierarchyViewModes }) =>
            isFound ? {} : { hierarchyViewModes: { ...hierarchyViewModes, Classes: "inferred" } },
          )
          if (!isShown) return
          notificationService.success(
            "Classification Complete",
            `${selectedReasoner} reasoner completed successfully.${isFound ? "" : " View inferred hierarchy in Entities > Classes tab."}`,
          )
        } catch (error) {
          // An interruption and a failure both end the session. The bundle of an earlier
          // successful run is left in place.
          request.set({ isReasonerRunning: false })
          if (isReasoningCancelled(error)) {
            notificationService.info(
              "Reasoner Stopped",
              "The reasoning run was interrupted before it finished.",
            )
            return
          }
          console.error("[Dashboard] Reasoner error:", error)
          const text =
            error instanceof ReasoningJobTimeoutError
              ? "Classification timed out after 30 minutes"
              : reasoningFailureText(error, "Classification failed for an unknown reason.")
          // Some failures suggest another reasoner; their text decides. Otherwise the advice given
          // at the start remains.
          const advice = slowReasonerAdvice(selectedReasoner, text)
          if (advice) request.set({ reasonerAdvice: advice })
          notificationService.error("Classification Failed", text)
        } finally {
          // The loading flag must fall first, because the rerun returns early while it is set. A
          // request that no longer counts starts nothing, and after a failure the rerun does
          // nothing, as no session is active.
          if (request.set({ isReasonerLoading: false }) && isRerunDue) void get().rerunReasonerAfterEdit()
        }
      },

      async stopReasoner() {
        const { copy } = get()
        cancelAutoSync()
        abortReasonerRequests(get())
        // The editor is free again before the server answers, so a slow or failing stop holds
        // nobody up. Consistency checks and tree loads end here too.
        set({ ...idle, isConsistencyLoading: false, isLoadingInferredTree: false })
        if (!copy.projectId) return
        // Waits for both answers even if one fails. A single failure is enough for the warning, as
        // part of the server may still be at work.
        const answers = await Promise.allSettled([
          apiClient.request("POST /api/ontology/{pid}/reasoner/stop", { copy }),
          apiClient.request("POST /plugin-service/api/reasoner/{pid}/stop", { copy }),
        ])
        const failures = answers.filter(({ status }) => status === "rejected")
        if (failures.length === 0) {
          notificationService.success("Reasoner Stopped", "Reasoner session has been disposed")
          return
        }
        console.warn("[Dashboard] Stop reasoner API failed (local state cleared):", failures)
        notificationService.warning(
          "Reasoner Stopped",
          "The editor no longer waits for the reasoner, but the server could not be told. It may go on for a while.",
        )
      },

      selectReasoner(selectedReasoner) {
        const { currentProjectId, isReasonerRunning } = get()
        cancelAutoSync()
        invalidateReasonerSnapshots(currentProjectId ? { projectId: currentProjectId } : undefined)
        // Ends the session in the editor without calling the two stop routes, and starts no new
        // one with the reasoner just chosen.
        if (isReasonerRunning) {
          abortReasonerRequests(get())
          set(idle)
          notificationService.info("Reasoner Stopped", "Previous reasoner stopped due to type change")
        }
        // The advice was about the reasoner chosen before.
        set({ selectedReasoner, reasonerAdvice: null })
        notificationService.info(
          "Reasoner Selected",
          descriptions[selectedReasoner] ?? `${selectedReasoner} reasoner is now active`,
        )
      },

      toggleReasonerSync() {
        // Needed both ways: switched off, no waiting rerun may still go out; switched on, the run
        // below takes its place.
        cancelAutoSync()
        const isReasonerSynced = !get().isReasonerSynced
        set({ isReasonerSynced })
        if (isReasonerSynced) {
          notificationService.success("Auto-sync Enabled", "Reasoner will automatically re-run on changes")
          // Edits made while the sync was off are caught up with at once. This is a full start,
          // since a rerun would do nothing without an active session.
          if (get().isReasonerOutdated) void get().startReasoner()
        } else {
          notificationService.info("Auto-sync Disabled", "Reasoner will only run manually")
        }
      },

      // Called for every edit, with or without a session. It sends nothing itself, but only sets
      // flags and begins a wait.
      followEdit() {
        // Comes before any return, as a manual run without the sync also needs the count.
        editsHeard++
        const { isReasonerSynced, isReasonerRunning, reasonerBundle } = get()
        // Before anything has been found, nothing can be outdated.
        if (reasonerBundle || hasInferredTrees(get())) set({ isReasonerOutdated: true })
        if (!isReasonerSynced || !isReasonerRunning) {
          // Without a synchronized session no rerun follows, but an edit may have removed a known
          // contradiction, so a check is planned.
          if (contradictsItself(get())) mends.noteEdit()
          return
        }
        // A rerun under way began without this edit, so it is given up and the wait starts over.
        get().cancelRequest("reclassification")
        edits.noteEdit()
        set({ isReasonerFollowing: true })
      },

      async rerunReasonerAfterEdit() {
        const { isReasonerSynced, isReasonerRunning, isReasonerLoading, selectedReasoner } = get()
        if (!isReasonerSynced || !isReasonerRunning) return
        // Set during a classification, so that its end calls this operation again. On that second
        // call the flag is cleared and the rerun goes ahead.
        isRerunDue = isReasonerLoading
        if (isReasonerLoading) return
        const request = startReasoning(get(), "reclassification")
        request.set({ isReasonerFollowing: true })
        const editsBefore = editsHeard
        try {
          const found = await request.answer(
            tellingHowLong(request, selectedReasoner, classify(request, selectedReasoner)),
          )
          // Unlike startReasoner, this neither switches the view nor announces success.
          if (found && show(request, found, editsBefore)) await loadInferredLists(request, found)
        } catch (error) {
          if (isReasoningCancelled(error)) return
          console.error("[Dashboard] Auto-sync: Reasoner update failed", error)
          // The session stays active and the results stay outdated, so the next edit leads to
          // another try.
          notificationService.warning(
            "Auto-sync Failed",
            reasoningFailureText(error, "The reasoner could not refresh after your last change."),
          )
        } finally {
          request.set({ isReasonerFollowing: false })
        }
      },

      async clearReasonerCache() {
        const { copy, addCollaborationNotice } = get()
        if (!copy.projectId) {
          addCollaborationNotice("Open an ontology first — there is no reasoner cache to clear yet.")
          return
        }
        const request = get().startRequest({ name: "clearReasonerCache" })
        try {
          const route = "POST /plugin-service/api/reasoner/clear-cache/{pid}"
          // Without an answer nothing is announced and the local results are left alone.
          if (!(await request.answer(apiClient.request(route, { copy })))) return
          addCollaborationNotice(
            "Reasoner cache cleared — the next run reloads the ontology fresh.",
            "success",
          )
          // Local copies have to go as well, or the next run could be served from them instead of
          // the fresh ontology.
          request.set({ reasonerBundle: null })
          invalidateReasonerSnapshots({ projectId: copy.projectId })
          // Not waited for, as the cache is already cleared; the check shows its own outcome.
          void get().checkConsistency()
        } catch (error) {
          const reason = reasoningFailureText(error, "Failed to clear the reasoner cache.")
          addCollaborationNotice(`Clear cache failed: ${reason}`, "error")
        }
      },

      // Goes further than stopReasoner: it also drops the planned consistency check, the verdict
      // and everything inferred. It shows no notice and calls neither stop route itself.
      resetReasonerState() {
        cancelAutoSync()
        mends.cancel()
        abortReasonerRequests(get())
        invalidateReasonerSnapshots()
        get().closeDialog("inconsistency")
        // The inferred trees are now empty, so kinds that showed them return to the asserted view.
        // If none did, the view modes are left untouched.
        set(({ hierarchyViewModes }) => ({
          ...idle,
          ...nothingInferred,
          isReasonerOutdated: false,
          consistencyResult: null,
          isConsistencyLoading: false,
          isLoadingInferredTree: false,
          ...(Object.values(hierarchyViewModes).includes("inferred") && { hierarchyViewModes: allAsserted }),
        }))
      },

      // Decides between forgetting everything and merely ceasing to follow edits.
      leaveReasonerResults({ copy }) {
        const model = get()
        const isShown = model.copy === copy
        const isAtWork = model.isReasonerLoading || model.isConsistencyLoading || model.isLoadingInferredTree
        // Results of another copy must not be shown with this one, and work that is still going on
        // would deliver into a screen that has been left.
        if (!isShown || isAtWork) return model.resetReasonerState()
        cancelAutoSync()
        invalidateReasonerSnapshots()
      },
    }
  },
  effects: [
    { reads: () => [], run: watchReasonerSnapshotInvalidation },
    {
      // The results are about one version of one ontology.
      reads: model => [model.copy],
      // Nothing happens at the start; the returned function runs when the copy changes or the
      // effects end. It holds the earlier model, whose copy leaveReasonerResults compares with the
      // one shown by then.
      run: model => () => model.leaveReasonerResults(model),
    },
  ],
}
