/*
 * Answers a SELECT query with a small table of plain texts. The wording of the query is checked
 * before it is run, then the result is cut to size and its terms are turned into text, with IRIs
 * shortened.
 */
import type { FoundRows } from "../../protocol/routes/assistant.ts"
import type { SparqlResult, SparqlTerm } from "../../protocol/routes/sparql.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { Refusal } from "../Refusal.ts"
import type { SparqlQueries, SparqlQuery } from "../sparql/SparqlQueries.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"

const mostRows = 200
const longest = 5_000

/** One question for rows, which never leaves this server. `beside` are further ontologies that it is about. */
export async function askSparql(
  sparql: SparqlQueries,
  open: OpenOntology,
  beside: readonly Ontology[],
  { query, asker, signal }: Pick<SparqlQuery, "query" | "asker" | "signal">,
): Promise<FoundRows> {
  // IRIs, quoted strings and comments are blanked out first, so that a word inside them is not
  // taken for a keyword: a filter on "service" does not count as SERVICE.
  const bare = query.replace(/<[^<>\s]*>|"[^"\n]*"|'[^'\n]*'|#.*/g, " ")
  const [form = ""] = /\b(?:select|ask|construct|describe)\b/i.exec(bare) ?? []
  if (form.toLowerCase() !== "select") throw new Refusal("invalid", "Only SELECT queries are answered.")
  if (/\bservice\b/i.test(bare))
    throw new Refusal("invalid", "Other servers are not asked: leave SERVICE out.")
  const answer = await sparql.ask(open, { query, asker, beside, isComplete: false, limit: longest, signal })
  const result: SparqlResult = JSON.parse(Buffer.from(answer).toString())
  if (result.kind !== "table") throw new Refusal("invalid", "Only SELECT queries are answered.")
  const { columns, rows, truncated } = result
  // A result of 350 rows comes back as the first 200, marked as truncated.
  return {
    columns,
    rows: rows.slice(0, mostRows).map(row => columns.map(column => termText(open, row[column]))),
    truncated: truncated || rows.length > mostRows,
  }
}

function termText({ names }: OpenOntology, term: SparqlTerm | undefined): string {
  // A variable without a value in this row gives an empty cell, which keeps the cells in step with
  // the columns.
  if (!term) return ""
  return term.type === "uri" ? names.short(term.value) : term.value
}
