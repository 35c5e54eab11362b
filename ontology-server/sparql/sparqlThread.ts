import { parentPort } from "node:worker_threads"
import { Store } from "oxigraph"
import type { SparqlResult, SparqlTerm } from "../../protocol/routes/sparql.ts"

/** First the ontology as N-Triples, then queries, each answered before the next. */
export type SparqlRequest = { readonly triples: Uint8Array } | { readonly query: string }
export type SparqlReply = { readonly result: SparqlResult } | { readonly error: string }

const mostRows = 10_000

let store = new Store()

parentPort?.on("message", (request: SparqlRequest) => {
  if ("triples" in request) {
    store = new Store()
    store.load(request.triples, { format: "application/n-triples", no_transaction: true, lenient: true })
    return
  }
  parentPort?.postMessage(ask(request.query))
})

function ask(query: string): SparqlReply {
  try {
    return { result: resultOf(query) }
  } catch (error) {
    if (isBeyondMemory(error)) throw error // This thread ends.
    return { error: error instanceof Error ? error.message : String(error) }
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

function resultOf(query: string): SparqlResult {
  if (isForGraph(query)) {
    return { kind: "graph", text: String(store.query(query, { results_format: "text/turtle" })) }
  }
  const text = firstRows(query)
  const { head, boolean, results }: JsonResults = JSON.parse(text)
  if (boolean !== undefined) return { kind: "yesNo", value: boolean }
  const rows = results?.bindings ?? []
  return {
    kind: "table",
    columns: head.vars ?? [],
    rows: rows.slice(0, mostRows),
    truncated: rows.length > mostRows,
  }
}

/** A question without a limit of its own gets one, so that nobody waits for rows that nobody sees. */
function firstRows(query: string): string {
  const ask = (text: string) =>
    String(store.query(text, { results_format: "application/sparql-results+json" }))
  try {
    return ask(`${query}\nLIMIT ${mostRows + 1}`)
  } catch (error) {
    if (isBeyondMemory(error)) throw error
    return ask(query) // It has one, or its fault is told in its own lines.
  }
}

/** The first of the four words outside of comments, addresses and texts says what is asked. */
function isForGraph(query: string): boolean {
  const bare = query.replace(/<[^<>\s]*>|"[^"\n]*"|'[^'\n]*'|#.*/g, " ")
  return /^(construct|describe)$/i.test(/\b(select|ask|construct|describe)\b/i.exec(bare)?.[1] ?? "")
}
