/*
 * Holds the state of a merge and runs its requests. A file is analyzed against the chosen
 * destination, the user settles strategy and conflicts, and the merge sends these along with the
 * version that was analyzed, so that a change made since can be refused. `busy` keeps analysis,
 * merge and download from being started over one another. Analyses are numbered, and an answer
 * about an earlier file or destination is dropped. Merging goes through `useSubmission`, which
 * leads to step 4 when it succeeds and otherwise supplies the failure text.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react"
import type { AppliedChange } from "../../../protocol/changes.ts"
import {
  changedSinceAnalysis,
  type MergeResult,
  type MergeStrategy,
} from "../../../protocol/routes/merging.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { noteTakenIn } from "../../core/desktop/desktopFiles.ts"
import { downloadBlob } from "../../core/downloadBlob.ts"
import { type OntologyCopy, sharedCopy } from "../../core/ontologyCopy.ts"
import { readField } from "../../core/readField.ts"
import { useSubmission } from "../../editing/useSubmission.ts"
import { type ChosenActions, defaultSuffix } from "./mergeConflicts.ts"
import {
  analyzeMerge,
  downloadMerged,
  executeMerge,
  type MergeDestination,
  type ReadAnalysis,
  storedFileName,
  uploadMerged,
} from "./mergeRequests.ts"

export interface MergeTargets {
  /** Of the open ontology. */
  readonly copy: OntologyCopy
  readonly projectTitle: string
  /** Of the project that a new file goes to. */
  readonly initialProjectId?: string | undefined
  /** Told of every merge, also when the wizard was closed meanwhile. */
  readonly onMergeComplete?: (
    target: OntologyCopy,
    isNewFile: boolean,
    change?: AppliedChange,
  ) => Promise<void> | void
}

/**
 * A finished analysis leads to 2 and a finished merge to 4; other moves are made by the caller
 * through `setStep`.
 */
export type MergeStep = 1 | 2 | 3 | 4

/** The next opening starts with what was chosen last. */
let lastStrategy: MergeStrategy = "SIMPLE_UNION"
let lastSuffix = defaultSuffix

export function useMergeWizard({
  copy,
  projectTitle,
  initialProjectId,
  onMergeComplete = () => {},
}: MergeTargets) {
  const [step, setStep] = useState<MergeStep>(1)
  const [file, setFile] = useState<File | null>(null)
  const [destination, setDestination] = useState<MergeDestination>({ kind: "current" })
  const [analysis, setAnalysis] = useState<ReadAnalysis | null>(null)
  const [result, setResult] = useState<MergeResult | null>(null)
  const [reading, setReading] = useState<"analyzing" | "downloading" | null>(null)
  const [strategy, setStrategy] = useState(lastStrategy)
  const [suffix, setSuffix] = useState(lastSuffix)
  const [chosen, setChosen] = useState<ChosenActions>({})
  const [error, setError] = useState<string | null>(null)
  /** Others have changed meanwhile what the merge would change. */
  const [isOutdated, setOutdated] = useState(false)
  /** Grows with each choice that makes an answer under way one about something else. */
  const question = useRef(0)
  const tellEditor = useEffectEvent(onMergeComplete)
  const merging = useSubmission(() => setStep(4), "Merge failed", "Unknown error")
  // One value for all three activities, so that a single check blocks whatever is started
  // meanwhile.
  const busy = merging.isRunning ? "merging" : reading

  // The two variables lie outside the hook and so outlast the component. A later mount reads them
  // as its initial state.
  useEffect(() => {
    lastStrategy = strategy
    lastSuffix = suffix
  }, [strategy, suffix])

  // Without a conflict there is nothing to choose, whatever was chosen last.
  const usedStrategy =
    strategy === "MANUAL_RESOLUTION" && analysis?.conflicts.length === 0 ? "SIMPLE_UNION" : strategy

  // Raising the number cuts off an analysis under way, which will then leave the state alone,
  // `reading` included. That is why the busy mark is cleared here. A merge or a download keeps its
  // mark.
  const changeSource = (change: () => void) => {
    question.current++
    if (busy === "analyzing") setReading(null)
    change()
  }

  // Failures lie in two places: `error` for analysis and download, the submission for merging. The
  // latter is shown first, so an old one would hide a newer message if it were not cleared.
  const forgetFailures = () => {
    setError(null)
    merging.forgetFailure()
  }

  async function analyze(): Promise<void> {
    if (!file || busy) return
    // With the counter at 0 this analysis becomes number 1. If the user picks another file, the
    // counter goes to 2, and the answer to 1 is ignored.
    const own = ++question.current
    forgetFailures()
    setReading("analyzing")
    try {
      const found = await analyzeMerge(copy, file, destination)
      if (question.current !== own) return
      setAnalysis(found)
      // The new analysis carries the current target version, so the earlier refusal no longer
      // applies.
      setOutdated(false)
      setStep(2)
    } catch (failure) {
      console.error("Error analyzing ontologies:", failure)
      if (question.current === own) setError(`Analysis failed: ${apiErrorText(failure, "Unknown error")}`)
    } finally {
      // An analysis that was overtaken must not clear the mark, which may by now belong to a newer
      // one.
      if (question.current === own) setReading(null)
    }
  }

  // Runs inside `merging.submit`. Failures are logged and thrown on, because the submission has to
  // see them to report them.
  async function merge(): Promise<void> {
    if (!file) return
    try {
      const merged = await executeMerge(copy, file, destination, {
        strategy: usedStrategy,
        suffix,
        chosen,
        targetVersion: analysis?.targetVersion,
      })
      // Noted as soon as the server has merged, before a new file is stored or the editor is told.
      noteTakenIn(file)
      // For a new file the editor is told about the copy it already has open, otherwise about the
      // place the result names. Both calls are awaited before the result is set, so step 4 waits
      // for the editor to finish.
      if (destination.kind === "newFile") {
        await storeNewFile(merged.targetProjectId, destination.fileName)
        await tellEditor(copy, true)
      } else await tellEditor(targetOf(merged), false, merged.change)
      setResult(merged)
    } catch (failure) {
      console.error("Error merging ontologies:", failure)
      // The failure is of unknown shape, so its code is read field by field. A failure with
      // another code clears the mark.
      setOutdated(readField(readField(failure, "data"), "code") === changedSinceAnalysis)
      throw failure
    }
  }

  /** Where the merged ontology is. A new file is nobody's draft. */
  function targetOf(merged: MergeResult | null): OntologyCopy {
    // Before there is a result, or when it names no project, the open one is meant.
    const projectId = merged?.targetProjectId || copy.projectId
    return { projectId, isDraft: copy.isDraft && destination.kind !== "newFile" }
  }

  // The merged ontology lies in a project of its own on the server. It is fetched from there and
  // uploaded to the project that the user works in, under a name that `storedFileName` has
  // completed: “merged.jsonld” becomes “merged.jsonld.owl”. Both ids are checked before anything
  // is fetched.
  async function storeNewFile(mergedId: string | undefined, typedName: string): Promise<void> {
    if (!initialProjectId || !mergedId)
      throw new Error("The server has not said where the merged ontology lies, so no file was stored.")
    console.log("[MergeWizard] Downloading merged file from temp project:", mergedId)
    const { content } = await downloadMerged(
      sharedCopy(mergedId),
      "Failed to download merged file from server",
    )
    const fileName = storedFileName(typedName)
    console.log("[MergeWizard] Uploading merged file to project:", initialProjectId, "as:", fileName)
    await uploadMerged(initialProjectId, content, fileName)
    console.log("[MergeWizard] Upload complete — new file added to project")
  }

  async function downloadMergedOntology(): Promise<void> {
    if (busy) return
    forgetFailures()
    setReading("downloading")
    try {
      const { content, fileName } = await downloadMerged(targetOf(result), "the server refused it.")
      downloadBlob(content, fileName ?? `${projectTitle}-merged.owl`)
    } catch (failure) {
      console.error("Error downloading merged ontology:", failure)
      setError(`Download failed: ${apiErrorText(failure, "Unknown error")}`)
    } finally {
      // No number is compared here, since choosing another source does not cut off a download.
      setReading(null)
    }
  }

  return {
    step,
    setStep,
    file,
    // File and destination decide what an analysis is about, so both setters go through
    // `changeSource`; strategy, suffix and choices do not.
    setFile: (next: File) => changeSource(() => setFile(next)),
    destination,
    setDestination: (next: MergeDestination) => changeSource(() => setDestination(next)),
    analysis,
    result,
    busy,
    strategy: usedStrategy,
    setStrategy,
    suffix,
    setSuffix,
    chosen,
    setChosen,
    error: merging.failure ? `Merge failed: ${merging.failure}` : error,
    isOutdated,
    analyze,
    merge: () => {
      if (busy) return
      setError(null)
      merging.submit(merge)
    },
    downloadMergedOntology,
  }
}

export type MergeWizardState = ReturnType<typeof useMergeWizard>
