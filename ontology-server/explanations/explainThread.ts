/*
 * Answers the one question in its `workerData`: it narrows the ontologies to the module for the
 * statement's names, searches that for an explanation and posts the result as "done".
 */
import { once } from "node:events"
import { parentPort, workerData } from "node:worker_threads"
import { Ontology } from "../owl/Ontology.ts"
import { extractModule } from "../reasoning/extractModule.ts"
import { namesIn } from "../reasoning/namesIn.ts"
import type { ExplanationTask, ThreadMessage } from "./explain.ts"
import { type Decider, findExplanation } from "./findExplanation.ts"

const { ontologies, hasKonclude, ...question }: ExplanationTask = workerData

/**
 * Takes the next message as the answer. Messages carry no id, so only one question may be open at
 * a time.
 */
const askKonclude: Decider = async (axioms, statement) => {
  tell({ type: "ask", axioms, statement })
  return (await once(parentPort!, "message"))[0]
}

const module = extractModule(
  ontologies.map(packed => new Ontology(packed)),
  namesIn(question.statement),
)
tell({
  type: "done",
  explanation: await findExplanation(module, question, hasKonclude ? askKonclude : undefined),
})

function tell(message: ThreadMessage): void {
  parentPort?.postMessage(message)
}
