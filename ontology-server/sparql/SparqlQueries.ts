import { once } from "node:events"
import type { Worker } from "node:worker_threads"
import type { Ontology } from "../owl/Ontology.ts"
import { writeOntology } from "../owl/writeOntology.ts"
import { Refusal } from "../Refusal.ts"
import { SharedRoom } from "../SharedRoom.ts"
import { startThread } from "../startThread.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { timeLimit } from "../timeLimit.ts"
import type { SparqlQuestion, SparqlReply, SparqlRequest } from "./sparqlThread.ts"
import { knownPrefixes } from "./withPrefixes.ts"

const longestQuery = 30_000
/** The store of an ontology that nobody asks any more gives its memory back. */
const keptFor = 5 * 60_000
/** Each holds a whole ontology. */
const mostThreads = 6
/** So that a long query does not keep its asker waiting for the next, nor anybody else. */
const threadsEach = 2

export interface SparqlQuery extends Pick<SparqlQuestion, "query" | "isComplete"> {
  /** The id of whoever asks. */
  readonly asker: string
  /** Nobody waits for the answer any more. */
  readonly signal: AbortSignal
  /** How long it may take once the store is filled. */
  readonly limit?: number
  /** Further ontologies that are asked. */
  readonly beside?: readonly Ontology[]
}

/**
 * Answers SPARQL over open ontologies and what they import, the latest edits included. Each query has a thread with a store of its own,
 * which can only be read and is ended when that takes too long or is given up.
 */
export class SparqlQueries {
  readonly #stores = new Set<StoreThread>()
  readonly #threads = new SharedRoom({ all: { size: mostThreads }, each: { size: threadsEach } })

  /** Gives a `SparqlResult` in JSON. */
  async ask(open: OpenOntology, query: SparqlQuery): Promise<Uint8Array> {
    return this.#threads.within(query.asker, 1, () => this.#freeStore(open).ask(open, query))
  }

  #freeStore(open: OpenOntology): StoreThread {
    const free = [...this.#stores].filter(({ isBusy }) => !isBusy)
    // Filling one takes longer than most queries.
    const filled =
      free.find(store => store.holds(open)) ?? free.find(({ ontologyId }) => ontologyId === open.id)
    if (filled) return filled
    if (this.#stores.size >= mostThreads) free[0]?.end()
    const store: StoreThread = new StoreThread(open.id, () => this.#stores.delete(store))
    this.#stores.add(store)
    return store
  }

  close(): void {
    for (const store of this.#stores) store.end()
  }
}

class StoreThread {
  readonly ontologyId: string
  isBusy = false
  readonly #ended: () => void
  #thread: Worker | undefined
  #loaded: { readonly open: OpenOntology; readonly state: string } | undefined
  #idle: NodeJS.Timeout | undefined

  constructor(ontologyId: string, ended: () => void) {
    this.ontologyId = ontologyId
    this.#ended = ended
  }

  holds(open: OpenOntology): boolean {
    return this.#loaded?.open === open
  }

  async ask(open: OpenOntology, query: SparqlQuery): Promise<Uint8Array> {
    this.isBusy = true
    try {
      return await this.#answer(open, query)
    } finally {
      this.isBusy = false
    }
  }

  async #answer(
    open: OpenOntology,
    { query, isComplete, signal: givenUp, limit = longestQuery, beside = [] }: SparqlQuery,
  ): Promise<Uint8Array> {
    if (givenUp.aborted) throw tooMuch()
    clearTimeout(this.#idle)
    const thread = this.#thread ?? this.#start()
    try {
      const isLoaded = await this.#load(thread, open, beside, givenUp)
      // The limit is for the query alone.
      const inTime = AbortSignal.any([givenUp, timeLimit(limit)])
      const request = { query, isComplete, prefixes: knownPrefixes(open) }
      const answer = isLoaded ? await replyOf(thread, request, inTime) : undefined
      if (answer && "result" in answer) return answer.result
      if (answer && "error" in answer) throw new Refusal("invalid", answer.error)
      this.end()
      throw tooMuch()
    } finally {
      this.#idle = setTimeout(() => this.end(), keptFor).unref()
    }
  }

  end(): void {
    void this.#thread?.terminate()
    this.#thread = undefined
    this.#loaded = undefined
    this.#ended()
  }

  #start(): Worker {
    const thread = startThread(new URL("./sparqlThread.ts", import.meta.url))
    thread.unref()
    thread.once("error", error => {
      console.error("A SPARQL query ended its thread:", error)
      if (this.#thread === thread) this.end()
    })
    this.#thread = thread
    return thread
  }

  /** False when the thread has ended, or nobody waits any more. */
  async #load(
    thread: Worker,
    open: OpenOntology,
    beside: readonly Ontology[],
    signal: AbortSignal,
  ): Promise<boolean> {
    const all = [open.ontology, ...open.imports.map(({ ontology }) => ontology), ...beside]
    const state = all.map(({ fingerprint }) => fingerprint).join(" ")
    if (this.#loaded?.open === open && this.#loaded.state === state) return true
    const triples: Uint8Array[] = []
    for (const ontology of all) triples.push(await writeOntology(ontology, "ntriples"))
    const reply = await replyOf(thread, { triples }, signal)
    if (reply) this.#loaded = { open, state }
    return reply !== undefined
  }
}

/** What a thread answers; undefined when it ends before, or when nobody waits any more. */
async function replyOf(
  thread: Worker,
  request: SparqlRequest,
  signal: AbortSignal,
): Promise<SparqlReply | undefined> {
  const over = new AbortController()
  const either = { signal: AbortSignal.any([signal, over.signal]) }
  try {
    const reply = once(thread, "message", either) as Promise<[SparqlReply]>
    const ended = once(thread, "exit", either).then((): [undefined] => [undefined])
    thread.postMessage(request)
    const [answer] = await Promise.race([reply, ended])
    return answer
  } catch {
    // Given up, or a fault that the thread has told already.
    return undefined
  } finally {
    over.abort()
  }
}

function tooMuch(): Refusal {
  return new Refusal("invalid", "This query is too much for the server. Ask for less, or add a LIMIT.")
}
