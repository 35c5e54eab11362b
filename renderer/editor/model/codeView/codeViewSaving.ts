import { firePageEvent } from "../../../../protocol/pageEvents.ts"
import type { CodeViewSaveFailure } from "../../../../protocol/routes/source.ts"
import { friendlyAiError } from "../../../assistant/friendlyAiError.ts"
import { isRecoveryLocked } from "../../../assistant/recoveryLock.ts"
import type { CodeFormat } from "../../../codeView/codeFormats.ts"
import { describeJsonError } from "../../../codeView/describeJsonError.ts"
import { findXmlError } from "../../../codeView/findXmlError.ts"
import { lineNaming } from "../../../codeView/lineNaming.ts"
import type { LintIssue } from "../../../codeView/linter/checkDeclaredIris.ts"
import { lintOntologyText } from "../../../codeView/linter/ontologyLinter.ts"
import type { SourceText } from "../../../codeView/SourceText.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { resolveUserIdentity } from "../../../core/hostEnvironment.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { OutcomeNotice } from "../../../core/OutcomeNotice.ts"
import { readField } from "../../../core/readField.ts"
import { failureStatus } from "../../../core/serverAnswers.ts"
import { isViewOnly } from "../access.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { forgetSavedSource } from "./keptSources.ts"

/** Writes the edited text back to the ontology. */
interface CodeViewSavingGroup {
  readonly ofOntology: {
    /** What the panel below the source lists. */
    readonly preSaveIssues: readonly LintIssue[]
    /** The issues were found after a save, so that there is nothing to save any more. */
    readonly issuesAreSaveWarnings: boolean
    /** The text in which the issues were found. */
    readonly pendingSaveText: SourceText | null
    /** Classes that can have no members and were reported after an earlier save. */
    readonly reportedUnsatisfiable: ReadonlySet<string>
  }
  readonly operations: {
    /** Saves the text, or the given one, after those saves that are under way. Tells whether it is saved. */
    saveCodeView(source?: SourceText, options?: SaveOptions): Promise<boolean>
    /**
     * Whether the ontology still says what the text was made from. The server may call that another version, as after a
     * restart or in a draft: nobody's edits are lost then.
     */
    isCodeViewBaseLatest(): Promise<boolean>
  }
}

interface SaveOptions {
  readonly skipLint?: boolean
  /** The user knows that most of the ontology goes. */
  readonly confirmLargeReduction?: boolean
}

/** What one attempt is about, whatever the screen shows by the time of the answer. */
interface Attempt extends SaveOptions {
  readonly source: SourceText
  readonly format: CodeFormat
}

export const codeViewSavingGroup: ScreenGroup<CodeViewSavingGroup> = {
  ofOntology: {
    preSaveIssues: [],
    issuesAreSaveWarnings: false,
    pendingSaveText: null,
    reportedUnsatisfiable: new Set(),
  },
  operations: (set, get) => {
    const failure = new OutcomeNotice()
    let lastSave: Promise<boolean> = Promise.resolve(false)
    let lastSaved: SourceText | undefined
    /** The version that the last save has made. */
    let lastVersion: number | null = null

    /** Why nothing can be saved now; null when it can. */
    function obstacle(): readonly [title: string, message: string] | null {
      const { currentProjectId, codeViewPage, codeViewPreview } = get()
      if (!currentProjectId) return ["Save Failed", "No project selected"]
      if (isRecoveryLocked(currentProjectId))
        return [
          "Save Disabled",
          "This project is locked for recovery. Restore the previous version or confirm it looks right before saving.",
        ]
      if (codeViewPage || codeViewPreview)
        return [
          "Save Disabled",
          "This file is too large to edit in Code View — only a preview is shown. Export the file, edit it externally, and re-upload.",
        ]
      return null
    }

    async function save(request: ScreenRequest, attempt: Attempt): Promise<boolean> {
      const { source, format, skipLint } = attempt
      const fault = findFault(source.text, format)
      if (fault) {
        request.set({ codeViewSyntaxError: fault.message })
        failure.tell(fault.title, fault.notice)
        return false
      }
      if (!skipLint) {
        const preSaveIssues = lintOntologyText(source.text, format, get().codeViewBase?.text)
        if (preSaveIssues.length > 0) {
          request.set({ preSaveIssues, issuesAreSaveWarnings: false, pendingSaveText: source })
          return false
        }
      }
      if (!request.set({ preSaveIssues: [] })) return false
      const sent = send(request, attempt)
      notificationService.notify({
        title: "Saving…",
        message: "Checking consistency and syncing changes.",
        type: "info",
        during: sent,
      })
      return sent
    }

    async function send(
      request: ScreenRequest,
      { source, format, confirmLargeReduction }: Attempt,
    ): Promise<boolean> {
      const model = get()
      const { user, codeViewHistory, codeViewSourceVersion, isCodeViewDraft } = model
      const { userId } = resolveUserIdentity(user?.userId, user?.username)
      // Whoever leaves the ontology has not taken the save back.
      const answer = await apiClient.request("POST /api/ontology/{pid}/code-view-save", {
        // The text goes to the copy that it was read from.
        copy: { ...request.copy, isDraft: isCodeViewDraft },
        query: { userId, username: user?.username || "Anonymous" },
        body: {
          content: source.text,
          format,
          ...(codeViewSourceVersion !== null && { expectedSourceVersion: codeViewSourceVersion }),
          ...(confirmLargeReduction && { confirmLargeReduction }),
        },
        edit: [{ type: "codeViewSave" }],
      })
      if (readField(answer, "success") !== true) throw new RefusedSave(answer)
      notificationService.success("Saved", "Code content saved and synced across all formats")
      if (get().codeViewHistory !== codeViewHistory) void forgetSavedSource(model, source)
      if (!request.isCurrent()) return true
      lastSaved = source
      firePageEvent("ontologyChangesSaved", { projectId: request.projectId, draft: isCodeViewDraft })
      const answered = readField(answer, "sourceVersion")
      const version = answered == null ? codeViewSourceVersion : Number(answered)
      lastVersion = version
      request.set(model =>
        // A text that was loaded meanwhile does not know of this save.
        model.codeViewHistory !== codeViewHistory || model.codeViewSourceVersion !== codeViewSourceVersion
          ? { codeViewStale: true }
          : {
              codeViewSyntaxError: null,
              codeViewStale: false,
              codeViewBase: source,
              isCodeViewAsTyped: true,
              sourceOnServer: null,
              // What was typed during the save is still to be saved.
              hasUnsavedCodeViewChanges: model.codeViewContent !== source,
              codeViewSourceVersion: version,
            },
      )
      void checkUnsatisfiableAfterSave(request, source, userId)
      return true
    }

    function explainFailure(error: unknown, attempt: Attempt): void {
      // The notice about drafts has told, and offers a way on.
      if (readField(error, "publicEditNotified") === true) return
      const refusal = (readField(error, "data") ?? {}) as CodeViewSaveFailure
      const again = (options: SaveOptions) => () => void get().saveCodeView(attempt.source, options)
      if (refusal.errorType === "SUSPICIOUS_SIZE_REDUCTION") {
        get().openDialog("confirm", {
          title: "Delete most of this ontology?",
          message: largeReductionMessage(
            Number(refusal.oldAxiomCount) || 0,
            Number(refusal.newAxiomCount) || 0,
          ),
          confirmLabel: "Save anyway",
          cancelLabel: "Cancel",
          onConfirm: again({ skipLint: true, confirmLargeReduction: true }),
        })
        return
      }
      if (refusal.errorType === "SYNTAX_ERROR" && !isConflict(error)) {
        set({
          codeViewSyntaxError: refusal.error || "Invalid content — fix the highlighted error before saving.",
        })
        failure.tell("Syntax Error", "Fix the highlighted error before saving.")
        return
      }
      console.error("[Dashboard] The source was not saved:", error)
      get().openDialog("sourceNotSaved", {
        error: isConflict(error) ? null : failureText(error, refusal),
        onRetry: again({}),
      })
    }

    /** Tells about classes that the save has made impossible. What fails here is no fault of the save. */
    async function checkUnsatisfiableAfterSave(request: ScreenRequest, source: SourceText, userId: string) {
      const answer = await request
        .answer(
          apiClient.request("GET /api/ontology/{pid}/unsatisfiable-classes-quick", {
            copy: request.copy,
            query: { userId },
          }),
        )
        .catch(() => null)
      if (!answer || answer.skipped) return
      const classes = Array.isArray(answer.unsatisfiableClasses) ? answer.unsatisfiableClasses : []
      const fresh = classes.filter(iri => !get().reportedUnsatisfiable.has(iri))
      request.set({ reportedUnsatisfiable: new Set(classes) })
      if (fresh.length === 0) return
      const text = get().codeViewContent ?? source
      request.set({
        issuesAreSaveWarnings: true,
        preSaveIssues: fresh.map(iri => ({
          line: lineNaming(text, iri),
          severity: "warning",
          message: `${iri.replace(/^.*[#/]/, "")} is unsatisfiable (equivalent to owl:Nothing) — it can never have any instances.`,
          iri,
        })),
      })
    }

    return {
      async isCodeViewBaseLatest() {
        if (get().isCodeViewDraft !== get().copy.isDraft) return false
        const request = get().startRequest()
        const asked = apiClient.request("GET /api/ontology/{pid}/content", {
          copy: request.copy,
          query: { format: get().codeViewFormat, forceRefresh: "false" },
          signal: request.signal,
        })
        const latest = await request.answer(asked).catch(() => null)
        if (!latest?.success || latest.content !== get().codeViewBase?.text) return false
        return request.set({ codeViewSourceVersion: latest.sourceVersion })
      },

      async saveCodeView(source = get().codeViewContent ?? undefined, options = {}) {
        const { codeViewArrival, codeViewHistory } = get()
        await codeViewArrival
        if (get().codeViewHistory !== codeViewHistory) return false
        const request = get().startRequest()
        const { codeViewFormat: format, codeViewSourceVersion: version, isCodeViewDraft } = get()
        if (isViewOnly(get())) {
          get().showViewOnlyNotice()
          return false
        }
        failure.end()
        const reason = obstacle()
        if (reason) {
          failure.tell(...reason)
          return false
        }
        if (!source) return false
        // The next save starts with the version that this one makes.
        lastSave = lastSave.then(async () => {
          if (!request.isCurrent() || get().isCodeViewDraft !== isCodeViewDraft) return false
          // The user has turned to the draft, and the text is on its way there.
          if (isCodeViewDraft !== get().copy.isDraft) return false
          if (source === lastSaved && !get().hasUnsavedCodeViewChanges) return true
          // The user has discarded this text for another one while it waited, or put it together with a later one.
          if (get().codeViewHistory !== codeViewHistory) return false
          if (![version, lastVersion].includes(get().codeViewSourceVersion)) return false
          const attempt = { source, format, ...options }
          return save(request, attempt)
            .catch(async error => {
              if (isConflict(error) && (await get().isCodeViewBaseLatest())) return save(request, attempt)
              throw error
            })
            .catch(error => {
              if (request.isCurrent()) explainFailure(error, attempt)
              return false
            })
        })
        return lastSave
      },
    }
  },
}

/** The ontology is not what it was when the text was loaded. */
function isConflict(error: unknown): boolean {
  return failureStatus(error) === 409 || readField(readField(error, "data"), "conflictBlocked") === true
}

/** An answer that says that nothing was saved. */
class RefusedSave extends Error {
  readonly data: unknown
  constructor(answer: unknown) {
    super("The save was refused")
    this.data = answer
  }
}

function failureText(error: unknown, { errorType, error: reason }: CodeViewSaveFailure): string {
  if (error instanceof RefusedSave)
    return (reason || "Failed to save content").replace("Failed to save and sync code view: ", "")
  if (errorType === "INCONSISTENT_ONTOLOGY")
    return reason || "Inconsistent: this change makes the ontology inconsistent."
  return friendlyAiError((error instanceof Error && error.message) || "Failed to reach the save endpoint")
}

function largeReductionMessage(oldCount: number, newCount: number): string {
  const start =
    oldCount > 0
      ? `This save keeps ${newCount} of ${oldCount} axioms.`
      : "This save would delete most of the ontology."
  return `${start} If Code View hadn't finished loading the whole file, saving now would delete the rest. Cancel and reload Code View if you're not sure.`
}

interface Fault {
  readonly message: string
  readonly title: string
  readonly notice: string
}

/** What the page itself can tell to be wrong with a text. */
function findFault(text: string, format: CodeFormat): Fault | null {
  const notice = "Fix the highlighted error before saving."
  if (format === "rdfxml" || format === "owlxml") {
    const message = text.trim() === "" ? null : findXmlError(text)
    return message === null ? null : { message, title: "XML Validation Error", notice }
  }
  if (format === "jsonld") {
    const message = describeJsonError(text)
    return message === null ? null : { message, title: "JSON-LD Validation Error", notice }
  }
  const needsDot = format === "turtle" || format === "ntriples"
  if (!needsDot || text.trim() === "" || text.includes(".")) return null
  const message = "Turtle/N-Triples content appears malformed: no statement-terminating dot (.) found."
  return { message, title: "Validation Error", notice: message }
}
