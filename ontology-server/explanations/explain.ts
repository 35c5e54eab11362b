import type { OwlAxiom } from "../owl/axioms.ts"
import type { PackedOntology } from "../owl/Ontology.ts"
import { Inquiry } from "../reasoning/konclude/Inquiry.ts"
import { KoncludeError } from "../reasoning/konclude/Konclude.ts"
import type { ReasonedOntology } from "../reasoning/ReasonedOntology.ts"
import { startThread } from "../startThread.ts"
import type { Justification } from "./findJustifications.ts"

export interface Question {
  readonly statement: OwlAxiom
  /** Leaves out the parts of axioms that play no role. */
  readonly isLaconic: boolean
  readonly mostJustifications: number
}

export interface Explanation {
  readonly justifications: readonly Justification[]
  /** The time was up before all were found. */
  readonly isLate: boolean
  /** Axioms that matter here and that nobody could take into account. */
  readonly leftOut: readonly OwlAxiom[]
}

/** What the thread is given. */
export interface ExplanationTask extends Question {
  readonly ontologies: readonly PackedOntology[]
  readonly hasKonclude: boolean
}

/** The thread asks Konclude through us, who can end it. */
export type ThreadMessage =
  | { readonly type: "ask"; readonly axioms: readonly OwlAxiom[]; readonly statement: OwlAxiom }
  | { readonly type: "done"; readonly explanation: Explanation }

/** Finds out from which axioms a statement follows, in a thread of its own that ends with the signal. */
export async function explain(
  reasoned: ReasonedOntology,
  question: Question,
  signal: AbortSignal,
): Promise<Explanation> {
  await reasoned.readImports()
  signal.throwIfAborted()
  const { ontologies, konclude } = reasoned
  const packed = ontologies.map(ontology => ontology.pack(false))
  const task: ExplanationTask = { ...question, ontologies: packed, hasKonclude: konclude !== undefined }
  const thread = startThread(new URL("./explainThread.ts", import.meta.url), { workerData: task })
  let cancel = () => {}
  /** Without an answer to one of its questions the thread goes on as if it were no. */
  let isUnsure = false
  try {
    return await new Promise((resolve, reject) => {
      cancel = () => reject(signal.reason)
      signal.addEventListener("abort", cancel)
      thread.once("error", reject)
      thread.on("message", (message: ThreadMessage) => {
        if (message.type === "done")
          resolve({ ...message.explanation, isLate: message.explanation.isLate || isUnsure })
        else
          new Inquiry(message.axioms, konclude!, { signal })
            .follows(message.statement)
            .catch(error => {
              if (!(error instanceof KoncludeError)) throw error
              return undefined
            })
            .then(follows => {
              isUnsure ||= follows === undefined
              thread.postMessage(follows === true)
            })
            .catch(reject)
      })
    })
  } finally {
    signal.removeEventListener("abort", cancel)
    await thread.terminate()
  }
}
