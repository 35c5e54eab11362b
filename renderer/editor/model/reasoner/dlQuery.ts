/*
 * Keeps the state of one DL query per screen and makes classes out of such queries. runDlQuery
 * checks the input, starts a request and leaves the outcome in dlQueryRun, whether the server
 * answers at once or hands out a job to wait for. Progress and results are written through the
 * request rather than straight to the store, and stopDlQuery cancels that request by its name.
 * addDlQueryClass lets the server define the class and turns to plain edits where the server
 * answers 404.
 */
import { nameToIriLocalPart } from "../../../../protocol/ontologyNames.ts"
import type { DlQueryResult, DlQueryType } from "../../../../protocol/routes/reasoning.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import type { OntologyCopy } from "../../../core/ontologyCopy.ts"
import { readField } from "../../../core/readField.ts"
import { failureStatus } from "../../../core/serverAnswers.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import {
  describeDlQueryQueue,
  friendlyDlQueryError,
  waitForDlQueryJob,
} from "../../../editing/reasoning/dlQueries.ts"
import { flattenTree } from "../../../ontology/entityTree.ts"
import { nameEntity } from "../../../ontology/newEntityName.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { namingIn } from "../trees/heldEntities.ts"

/** What has become of the query. */
export type DlQueryRun =
  | { readonly state: "none" }
  | { readonly state: "running"; readonly progress: string }
  | { readonly state: "failed"; readonly query: string; readonly error: string }
  | { readonly state: "done"; readonly result: DlQueryResult }

/** Queries about a class expression. */
interface DlQueryGroup {
  readonly ofOntology: {
    /** Null until something is typed or picked. */
    readonly dlQueryText: string | null
    /**
     * May be empty; runDlQuery then refuses to ask.
     */
    readonly dlQueryTypes: readonly DlQueryType[]
    readonly dlQueryRun: DlQueryRun
    /** The name for the class that is to be made of the query, kept when its dialog is given up. */
    readonly dlQueryClassName: string
  }
  readonly operations: {
    /** Takes the place of the query; what was found for the one before goes. */
    replaceDlQuery(text: string): void
    /**
     * Resolves also when the query fails, with the error in dlQueryRun. A call while another query
     * is running does nothing.
     */
    runDlQuery(expression: string): Promise<void>
    stopDlQuery(): void
    /** Rejects with a text for the user. */
    addDlQueryClass(expression: string, className: string): Promise<void>
  }
}

const running = "Running your query…"

export const dlQueryGroup: ScreenGroup<DlQueryGroup> = {
  ofOntology: {
    dlQueryText: null,
    dlQueryTypes: ["subclasses", "instances"],
    dlQueryRun: { state: "none" },
    dlQueryClassName: "",
  },
  operations: (set, get) => {
    // Returns the final run instead of setting it, so that the caller can drop it when the request
    // no longer counts. The types are read before the first wait, so the result names those that
    // were asked for even if the user picks others meanwhile.
    async function ask(request: ScreenRequest, expression: string): Promise<DlQueryRun> {
      const { copy, signal } = request
      const queryTypes = get().dlQueryTypes
      const answer = await apiClient
        .request("POST /api/ontology/{pid}/dl-query", {
          copy,
          body: { expression, queryTypes },
          signal,
        })
        .catch(error => {
          // Turned into a text for the user here, because runDlQuery shows the message of whatever
          // is thrown.
          throw new Error(friendlyDlQueryError(apiErrorText(error, "")))
        })
      // The "async" key alone tells a job from a finished answer.
      if (!("async" in answer)) {
        // It takes both an error text and a lack of success to make a failed run; anything else is
        // shown as a result.
        return answer.error && !answer.success
          ? { state: "failed", query: expression, error: answer.error }
          : { state: "done", result: { ...answer, query: expression } }
      }
      const job = await waitForDlQueryJob(answer.jobId, {
        signal,
        onUpdate: update =>
          request.set({ dlQueryRun: { state: "running", progress: describeDlQueryQueue(update) } }),
      })
      // A live message may hold nothing but the lists.
      const found = (job.result ?? {}) as Partial<DlQueryResult>
      // A queryType marks a full result, whose lists lie under results. So { instances: [] } is
      // itself taken as the lists, while a full result without results gives {}.
      const isWhole = readField(found, "queryType") !== undefined
      return {
        state: "done",
        result: {
          success: true,
          query: expression,
          queryType: queryTypes,
          results: found.results ?? (isWhole ? {} : (found as DlQueryResult["results"])),
          executionTime: job.executionTimeMs ?? found.executionTime ?? 0,
          ...(found.downgradedWarning !== undefined && { downgradedWarning: found.downgradedWarning }),
        },
      }
    }

    /** For servers that cannot define a class by an expression: makes it equal to the class that the text names. */
    async function addByEdits(copy: OntologyCopy, expression: string, className: string): Promise<void> {
      const name = expression.trim()
      const named = flattenTree(get().classHierarchy).find(
        ({ label }) => label.toLowerCase() === name.toLowerCase(),
      )
      const target = /^https?:\/\//.test(name) ? name : named?.id
      if (!target) throw new Error("Only simple class names are supported for Add to Ontology right now.")
      const iri = namespaceOf(target) + nameToIriLocalPart(className)
      await mutationService.addDlQueryClassViaMutations(copy, iri, className, target)
    }

    return {
      replaceDlQuery(dlQueryText) {
        // Stopping also sets the run to none, which is what clears the former result.
        get().stopDlQuery()
        set({ dlQueryText })
      },

      async runDlQuery(expression) {
        const { dlQueryRun, dlQueryTypes } = get()
        if (dlQueryRun.state === "running") return
        const missing = !expression.trim()
          ? "Please enter a class expression"
          : dlQueryTypes.length === 0
            ? "Please select at least one query type"
            : undefined
        // Refused before a request is started, so nothing has to be cancelled or cleaned up.
        if (missing) return set({ dlQueryRun: { state: "failed", query: expression, error: missing } })
        // stopDlQuery cancels by this same name; the two must stay alike.
        const request = get().startRequest({ name: "dlQuery" })
        request.set({ dlQueryRun: { state: "running", progress: running } })
        try {
          const run = await request.answer(ask(request, expression))
          // ask never resolves to nothing, so an empty run means that the request gave its answer
          // up, and the screen is left alone.
          if (run) request.set({ dlQueryRun: run })
        } catch (error) {
          console.error("DL Query API failed:", error)
          request.set({
            dlQueryRun: {
              state: "failed",
              query: expression,
              error: apiErrorText(error, friendlyDlQueryError("")),
            },
          })
        }
      },

      stopDlQuery() {
        // Cancelled before the state is cleared, so that the run does not write its progress over
        // "none".
        get().cancelRequest("dlQuery")
        set({ dlQueryRun: { state: "none" } })
      },

      async addDlQueryClass(expression, className) {
        const request = get().startRequest()
        const { copy } = request
        try {
          // Inside the try, so a name that is turned down reaches the dialog the same way as a
          // refusal by the server.
          const named = await nameEntity(namingIn(get(), "Classes"), className)
          await mutationService.addDlQueryClass(copy, expression, className, named).catch(error => {
            // A 404 is read as a server without this route. Other errors go on, since edits could
            // then make a class that the server has just refused.
            if (failureStatus(error) !== 404) throw error
            return addByEdits(copy, expression, className)
          })
        } catch (error) {
          console.error("DL add failed:", error)
          // Thrown again with a readable text for the dialog. The lines after the try are then
          // skipped, so the typed class name is kept for another attempt.
          throw new Error(apiErrorText(error, `Failed to create class: ${className}`))
        }
        get().addCollaborationNotice(`Created class "${className}"`, "success")
        request.set({ dlQueryClassName: "" })
      },
    }
  },
}

const dlAddFallbackNamespace = "http://example.org/ontology#"

function namespaceOf(iri: string): string {
  if (iri.includes("#")) return iri.slice(0, iri.indexOf("#") + 1)
  return iri.includes("/") ? iri.slice(0, iri.lastIndexOf("/") + 1) : dlAddFallbackNamespace
}
