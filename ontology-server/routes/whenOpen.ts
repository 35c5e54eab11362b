import { setTimeout as wait } from "node:timers/promises"
import type { NotReady } from "../../protocol/routes/answers.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"

const stillReading: NotReady & Readonly<Record<string, unknown>> = { warming: true, hierarchyReady: false }

/** The page itself gives up after 30 s. */
const patience = 20_000

/** The open ontology or draft of a request. One that is still being read is waited for, but not for ever. */
export async function whenOpen({ ontologies, ontologyImports }: Services, id: string): Promise<OpenOntology> {
  const open = await whenRead(ontologies, id)
  await ontologyImports.whenNamed(open)
  await open.renewLog()
  await open.catchUp()
  ontologyImports.hideClosed(open)
  return open
}

async function whenRead(ontologies: Services["ontologies"], id: string): Promise<OpenOntology> {
  const open = ontologies.get(id)
  if (open) return open
  const ended = new AbortController()
  const opened = await Promise.race([
    ontologies.open(id),
    wait(patience, undefined, { signal: ended.signal }).catch(() => undefined),
  ]).finally(() => ended.abort())
  if (opened) return opened
  throw new Refusal("notReady", "The ontology is still being read. Please wait a moment.", stillReading)
}

/** For lists and search, which say that they are not ready yet instead of failing. */
export async function orWarming<Answer>(answer: Promise<Answer>): Promise<Answer | NotReady> {
  return answer.catch(error => {
    if (error instanceof Refusal && error.extra === stillReading) return stillReading
    throw error
  })
}
