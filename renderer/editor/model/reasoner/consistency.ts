/*
 * Asks the chosen reasoner whether the ontology contradicts itself, keeps the answer in
 * `consistencyResult` and tells the user. `checkConsistency` is the full check with its loading
 * flag and notices; `recheckConsistency` runs quietly while a contradiction is on record and
 * speaks up only when it is gone. `explainInconsistency` fills the dialog with the causes. The
 * operations share one open notice through `endNotice`, and the effect at the end closes it once
 * the state no longer holds a contradiction.
 */
import type { InconsistencyReport } from "../../../../protocol/routes/reasoning.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { notificationService } from "../../../core/notificationService.ts"
import {
  type ConsistencyResult,
  snapshotToConsistency,
  unsureVerdict,
} from "../../../editing/reasoning/ReasonerSnapshot.ts"
import {
  cachedReasonerSnapshot,
  invalidateReasonerSnapshots,
  reasonerSnapshotScope,
} from "../../../editing/reasoning/reasonerSnapshots.ts"
import { normalizeReasonerType } from "../../../editing/reasoning/reasoners.ts"
import {
  dlQueryJobUrl,
  isReasoningCancelled,
  reasoningFailureText,
  resolveReasoningAnswer,
} from "../../../editing/reasoning/reasoningJobs.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"
import { startReasoning, tellingHowLong } from "./reasoningWork.ts"

/** Whether the ontology contradicts itself, and why. */
interface ConsistencyGroup {
  readonly ofOntology: {
    /**
     * Null before any check. After a failed check it holds only `error`, which counts neither as
     * consistent nor as contradictory.
     */
    readonly consistencyResult: (Partial<ConsistencyResult> & { readonly error?: string }) | null
    readonly isConsistencyLoading: boolean
    /** What the dialog "inconsistency" shows; it waits while there is neither. */
    readonly inconsistencyExplanation: {
      readonly data?: Partial<InconsistencyReport>
      readonly error?: string
    }
  }
  readonly operations: {
    checkConsistency(): Promise<void>
    /** Finds out whether an edit has mended the contradiction. Only that is told. */
    recheckConsistency(): Promise<void>
    explainInconsistency(): Promise<void>
    /** With a way to the explanation; stays until the contradiction is gone, or the notice is closed. */
    tellInconsistency(message: string): void
    endInconsistencyNotice(): void
  }
}

export const consistencyGroup: ScreenGroup<ConsistencyGroup> = {
  ofOntology: { consistencyResult: null, isConsistencyLoading: false, inconsistencyExplanation: {} },
  operations: (_set, get) => {
    const question = ({ copy, signal }: ScreenRequest) => ({
      copy,
      body: { reasonerType: normalizeReasonerType(get().selectedReasoner) },
      signal,
    })
    // Closes the notice that is open now. It does nothing before the first notice, and calling it
    // twice does no harm, since a promise resolves only once.
    let endNotice = () => {}
    const isOntologyOpen = () => {
      if (get().currentProjectId) return true
      notificationService.error("No Ontology Loaded", "Please load an ontology first")
      return false
    }

    async function findConsistency(request: ScreenRequest): Promise<Partial<ConsistencyResult>> {
      const { projectId, copy, signal } = request
      // A snapshot that is already there answers without a request to the server, so an outdated
      // one has to be invalidated before a check can find anything new.
      const snapshot = cachedReasonerSnapshot(reasonerSnapshotScope(copy, get().selectedReasoner))
      if (snapshot) return snapshotToConsistency(snapshot, projectId)
      const route = "POST /plugin-service/api/reasoner/{pid}/consistency"
      const answer = await apiClient.request(route, question(request))
      return resolveReasoningAnswer(copy, answer, { signal, jobUrl: dlQueryJobUrl })
    }

    return {
      async checkConsistency() {
        if (!isOntologyOpen()) return
        // Kept from the start, so that the notice names the reasoner that was asked even if the
        // user picks another meanwhile.
        const { selectedReasoner } = get()
        const request = startReasoning(get(), "consistency")
        request.set({ isConsistencyLoading: true })
        try {
          const result = await request.answer(
            tellingHowLong(request, selectedReasoner, findConsistency(request)),
          )
          // Without an answer, or with a stale one, the verdict on record stays and nobody is
          // told.
          if (!result || result.stale) return
          // Three ways on: true is told as consistent, false opens the lasting notice, and
          // undefined is thrown so that the catch below records it as a failed check.
          const verdict = verdictOf(result)
          // Neither a failure nor silence means that all is well.
          if (verdict === undefined) throw new Error(reasonIn(result))
          request.set({ consistencyResult: result })
          if (verdict) tellConsistency(result, selectedReasoner)
          else get().tellInconsistency("Open the explanation to inspect the causes.")
        } catch (error) {
          if (isReasoningCancelled(error)) return
          console.error("[Dashboard] Consistency check failed:", error)
          const text = reasoningFailureText(error, "Consistency check failed for an unknown reason.")
          // Takes the place of the former verdict, so `contradictsItself` no longer holds and the
          // effect closes an open notice.
          request.set({ consistencyResult: { error: text } })
          notificationService.error("Consistency Check Failed", text)
        } finally {
          request.set({ isConsistencyLoading: false })
        }
      },

      async recheckConsistency() {
        const { isConsistencyLoading, isReasonerLoading, selectedReasoner } = get()
        // Runs only when there is a contradiction to be mended and neither a check nor the
        // reasoner is at work.
        if (isConsistencyLoading || isReasonerLoading || !contradictsItself(get())) return
        const request = startReasoning(get(), "consistency")
        try {
          const result = await request.answer(findConsistency(request))
          // Covers both "still contradictory" and "the server did not say": in either case the
          // contradiction on record stays.
          if (!result || result.stale || !verdictOf(result)) return
          request.set({ consistencyResult: result })
          tellConsistency(result, selectedReasoner)
        } catch (error) {
          // A failure goes to the console alone, because the user did not ask for this check.
          if (!isReasoningCancelled(error))
            console.warn("[Dashboard] The contradiction was not checked:", error)
        }
      },

      async explainInconsistency() {
        if (!isOntologyOpen()) return
        // The notice exists to offer this explanation, so it closes as the dialog opens.
        endNotice()
        const request = startReasoning(get(), "inconsistency")
        const { projectId, copy, signal } = request
        // Emptied before the dialog opens; otherwise it would show the former report instead of
        // waiting.
        request.set({ inconsistencyExplanation: {} })
        get().openDialog("inconsistency")
        try {
          const route = "POST /plugin-service/api/reasoner/{pid}/explain-inconsistency"
          const report = await request.answer(
            apiClient
              .request(route, question(request))
              .then(answer => resolveReasoningAnswer(copy, answer, { signal, jobUrl: dlQueryJobUrl })),
          )
          if (!report) return
          // The server finds no contradiction, so what is on record is out of date. The bundle and
          // the project's snapshots have to go before the new check starts, or `findConsistency`
          // could answer from the old snapshot. The report is still shown below.
          if (report.isConsistent) {
            request.set({ reasonerBundle: null })
            invalidateReasonerSnapshots({ projectId })
            void get().checkConsistency()
          }
          request.set({ inconsistencyExplanation: { data: report } })
          notificationService.info("Explanation Ready", "Review the inconsistency report.")
        } catch (error) {
          if (isReasoningCancelled(error)) return
          console.error("[Dashboard] Explain inconsistency failed:", error)
          const text = reasoningFailureText(error, "Failed to explain inconsistency for an unknown reason.")
          request.set({ inconsistencyExplanation: { error: text } })
          notificationService.error("Explain Inconsistency Failed", text)
        }
      },

      tellInconsistency(message) {
        // Ends the former notice first. The line that sets `endNotice` below overwrites the only
        // way to close it, and it would stay open beside the new one.
        endNotice()
        notificationService.notify({
          title: "Ontology Inconsistent",
          message,
          type: "error",
          during: new Promise<void>(resolve => {
            // A promise runs this function at once, so `endNotice` already belongs to the new
            // notice when `notify` is called.
            endNotice = resolve
          }),
          actions: [{ label: "Explain", run: () => void get().explainInconsistency() }],
        })
      },
      // Looks up `endNotice` at the time of the call; handing over the variable itself would keep
      // the empty function it starts with.
      endInconsistencyNotice: () => endNotice(),
    }
  },
  effects: [
    {
      reads: model => [contradictsItself(model)],
      // While there is a contradiction, closing the notice is the effect's cleanup, which runs
      // when the value changes back. A second check that finds the contradiction again leaves the
      // value as it is, and `tellInconsistency` replaces the notice itself.
      run: model => (contradictsItself(model) ? model.endInconsistencyNotice : undefined),
    },
  ],
}

function tellConsistency({ downgradedWarning }: Partial<ConsistencyResult>, reasoner: string): void {
  // A reasoner that fell back to less than was asked for gives a weaker verdict, so it is told as
  // a warning and not as a success.
  if (downgradedWarning) notificationService.warning("Consistency Checked", unsureVerdict(downgradedWarning))
  else notificationService.success("Consistency Checked", `${reasoner} reports the ontology is consistent`)
}

/** The last reasoner that looked has found a contradiction. */
export function contradictsItself({ consistencyResult }: EditorScreenModel): boolean {
  // False also when nothing was checked or the check failed, so it must not be read as
  // "consistent".
  return verdictOf(consistencyResult ?? {}) === false
}

/** Undefined when the server did not say. */
function verdictOf({ consistent, isConsistent }: Partial<ConsistencyResult>): boolean | undefined {
  // A `false` in either field wins: `{ consistent: true, isConsistent: false }` is a
  // contradiction. `{ isConsistent: true }` gives true, and an answer with neither field gives
  // undefined.
  if (consistent === false || isConsistent === false) return false
  return consistent || isConsistent || undefined
}

function reasonIn(answer: { readonly error?: unknown; readonly message?: unknown }): string | undefined {
  // Anything but text is dropped, so that an object does not end up as the message of an error.
  const reason = answer.error || answer.message
  return typeof reason === "string" ? reason : undefined
}
