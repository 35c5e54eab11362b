import type { SparqlTerm } from "../../protocol/routes/sparql.ts"

type Row = Readonly<Record<string, SparqlTerm>>

/** As queries write it: a nameless node is told from a name. */
export function textOf(term: SparqlTerm | undefined): string {
  return term?.type === "bnode" ? `_:${term.value}` : (term?.value ?? "")
}

export function csvOf(columns: readonly string[], rows: readonly Row[]): string {
  const lines = [columns, ...rows.map(row => columns.map(column => textOf(row[column])))]
  return lines.map(line => `${line.map(quoted).join()}\r\n`).join("")
}

/** Spreadsheets take a text that begins like a formula for one. */
function quoted(text: string): string {
  const safe = /^[=+@\t\r]|^-(?!\d)/.test(text) ? `'${text}` : text
  return /[",\r\n]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe
}
