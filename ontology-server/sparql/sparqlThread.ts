import { createRequire } from "node:module"
import { parentPort } from "node:worker_threads"
import type { Store } from "oxigraph"
import type { SparqlResult, SparqlTerm } from "../../protocol/routes/sparql.ts"
import { explainFault } from "./explainFault.ts"
import { limitStoreMemory } from "./limitStoreMemory.ts"
import { withPrefixes } from "./withPrefixes.ts"

export interface SparqlQuestion {
  readonly query: string
  /** Those that the ontology knows, by name. */
  readonly prefixes: Readonly<Record<string, string>>
  /** For a file: all rows, however many there are. */
  readonly isComplete: boolean
}

/** First an ontology and what it imports as N-Triples, then questions, each answered before the next. */
export type SparqlRequest = { readonly triples: readonly Uint8Array[] } | SparqlQuestion
/** The store is filled, or the result as a `SparqlResult` in JSON. */
export type SparqlReply =
  { readonly isLoaded: true } | { readonly result: Uint8Array } | { readonly error: string }

const mostRows = 10_000

/** Bytes that a query may take beside the store, which takes some itself, and so many for each triple. */
const queryMemory = 700 * 2 ** 20
const memoryOfTriple = 700

const require = createRequire(import.meta.url)
let store: FreeStore | undefined
let mostTriples = 0

/** Its types don't mention how it gives its memory back. */
type FreeStore = Store & { free(): void }

/** An empty one, with enough memory for so many triples and a query. */
function newStore(triples: number): FreeStore {
  // The memory of two would be too much.
  store?.free()
  if (triples > mostTriples) {
    // Edits make it a little larger.
    mostTriples = triples * 1.2
    limitStoreMemory(queryMemory + mostTriples * memoryOfTriple)
    delete require.cache[require.resolve("oxigraph")]
  }
  const { Store }: { readonly Store: new () => FreeStore } = require("oxigraph")
  return new Store()
}

/** Each has a line of its own. */
function countTriples(text: Uint8Array): number {
  let count = 0
  for (let end = text.indexOf(10); end >= 0; end = text.indexOf(10, end + 1)) count++
  return count
}

parentPort?.on("message", (request: SparqlRequest) => {
  if ("triples" in request) {
    store = newStore(request.triples.reduce((sum, text) => sum + countTriples(text), 0))
    for (const triples of request.triples)
      store.load(triples, { format: "application/n-triples", no_transaction: true, lenient: true })
    parentPort?.postMessage({ isLoaded: true } satisfies SparqlReply)
    return
  }
  parentPort?.postMessage(ask(request))
})

function ask(question: SparqlQuestion): SparqlReply {
  const { query, prefixes } = question
  try {
    return { result: Buffer.from(JSON.stringify(resultOf(question))) }
  } catch (error) {
    if (isBeyondMemory(error)) throw error // This thread ends.
    return { error: explainFault(query, prefixes, error instanceof Error ? error.message : String(error)) }
  }
}

/** Too deep or too large for the store's memory, which cannot be trusted any more. */
function isBeyondMemory(error: unknown): boolean {
  return error instanceof WebAssembly.RuntimeError || error instanceof RangeError
}

interface JsonResults {
  readonly head: { readonly vars?: readonly string[] }
  readonly boolean?: boolean
  readonly results?: { readonly bindings: readonly Readonly<Record<string, SparqlTerm>>[] }
}

function resultOf({ query, prefixes, isComplete }: SparqlQuestion): SparqlResult {
  const whole = withPrefixes(query, prefixes)
  if (isForGraph(query)) {
    return { kind: "graph", text: String(store?.query(whole, { results_format: "text/turtle" })) }
  }
  const { text, limit = Number.POSITIVE_INFINITY } = isComplete ? { text: read(whole) } : readFirst(whole)
  const { head, boolean, results }: JsonResults = JSON.parse(text)
  if (boolean !== undefined) return { kind: "yesNo", value: boolean }
  const rows = results?.bindings ?? []
  return {
    kind: "table",
    columns: head.vars ?? [],
    rows: rows.slice(0, limit),
    truncated: rows.length > limit,
  }
}

function read(query: string): string {
  return String(store?.query(query, { results_format: "application/sparql-results+json" }))
}

/** A question without a limit of its own gets one, so that nobody waits for rows that nobody sees. */
function readFirst(query: string): { readonly text: string; readonly limit?: number } {
  try {
    return { text: read(`${query}\nLIMIT ${mostRows + 1}`), limit: mostRows }
  } catch (error) {
    if (isBeyondMemory(error)) throw error
    return { text: read(query) } // It has one, or its fault is told in its own lines.
  }
}

/** The first of the four words outside of comments, addresses and texts says what is asked. */
function isForGraph(query: string): boolean {
  const bare = query.replace(/<[^<>\s]*>|"[^"\n]*"|'[^'\n]*'|#.*/g, " ")
  return /^(construct|describe)$/i.test(/\b(select|ask|construct|describe)\b/i.exec(bare)?.[1] ?? "")
}
