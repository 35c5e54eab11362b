/*
 * Shows the answer to a SPARQL query by its kind: a word for yes or no, plain text for a graph, a
 * table for rows. Graphs and tables can be saved as files, whose content is made only on a click.
 * A table may hold just the first rows, so its exports first fetch the rest through `readAll`,
 * while the screen keeps to the rows it has.
 */
import { Download } from "lucide-react"
import { useState } from "react"
import type { SparqlAnswer, SparqlTerm } from "../../protocol/routes/sparql.ts"
import { Button } from "../../renderer/ui/Button.tsx"
import { csvOf, textOf } from "./csvOf.ts"

/**
 * Both the first portion and the step of the button: 450 rows appear as 200, then 400, then all
 * 450. This bounds the elements drawn at first.
 */
const rowsAtOnce = 200

interface ResultProps<Answer> {
  readonly answer: Answer
  /** Asks again for all rows, of which the answer may have the first only. */
  readonly readAll: () => Promise<SparqlAnswer>
}

export function ResultView({ answer, readAll }: ResultProps<SparqlAnswer>) {
  if (answer.kind === "yesNo") {
    return (
      <p role="status" className="text-lg font-semibold">
        {answer.value ? "Yes" : "No"}
      </p>
    )
  }
  if (answer.kind === "graph") {
    return (
      <>
        <div>
          <ExportButton name="answer.ttl" type="text/turtle" content={() => answer.text} />
        </div>
        <pre className="min-h-0 flex-1 overflow-auto rounded border border-line bg-sunken p-3 font-mono text-sm">
          {answer.text || "# nothing"}
        </pre>
      </>
    )
  }
  // The two returns above leave only the table kind, which is what lets the type checker accept
  // `answer` here.
  return <ResultTable answer={answer} readAll={readAll} />
}

type TableAnswer = SparqlAnswer & { readonly kind: "table" }

function ResultTable({ answer, readAll }: ResultProps<TableAnswer>) {
  const { columns, rows, truncated, executionTime } = answer
  // Asks again only if the answer was cut off. Should the second answer be of another kind, the
  // rows at hand are exported instead.
  const allRows = async () => {
    const whole = truncated ? await readAll() : answer
    return whole.kind === "table" ? whole.rows : rows
  }
  const [shown, setShown] = useState(rowsAtOnce)
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <span role="status" className="mr-auto text-muted">
          {rows.length === 1 ? "1 row" : `${rows.length.toLocaleString("en")} rows`}
          {truncated && ", the first of more"} in {executionTime} ms
          {truncated && "; files have them all"}
        </span>
        <ExportButton
          name="answer.csv"
          type="text/csv"
          content={async () => csvOf(columns, await allRows())}
        />
        <ExportButton
          name="answer.json"
          type="application/json"
          content={async () => JSON.stringify(await allRows(), null, 2)}
        />
      </div>
      <div className="min-h-0 flex-1 overflow-auto rounded border border-line">
        <table className="w-full border-collapse text-sm">
          <thead className="sticky top-0 bg-raised text-left">
            <tr>
              {columns.map(column => (
                <th key={column} className="border-b border-line px-2.5 py-1.5 font-medium">
                  {column}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.slice(0, shown).map((row, index) => (
              <tr key={index} className="border-b border-line last:border-0 hover:bg-hover">
                {columns.map(column => (
                  <td key={column} className="max-w-96 px-2.5 py-1 align-top wrap-anywhere">
                    <Term term={row[column]} />
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
        {shown < rows.length && (
          <div className="p-2 text-center">
            <Button onClick={() => setShown(shown + rowsAtOnce)}>Show {rowsAtOnce} more</Button>
          </div>
        )}
      </div>
    </>
  )
}

function Term({ term }: { readonly term: SparqlTerm | undefined }) {
  // A variable left unbound, as by OPTIONAL, has no entry in its row and gives an empty cell.
  if (!term) return null
  if (term.type === "uri") return <span title={term.value}>{nameIn(term.value)}</span>
  const language = term["xml:lang"]
  return (
    <>
      {textOf(term)}
      {language && <span className="ml-1.5 text-xs text-faint">{language}</span>}
    </>
  )
}

/** The part that people know; the whole IRI is one hover away and in every export. */
function nameIn(iri: string): string {
  // Cuts up to the last `#` or `/` that still has something behind it: `zoo/animals#Cat` becomes
  // `Cat`, but `zoo/animals/` becomes `animals/` rather than nothing. An IRI with neither sign
  // stays whole.
  return iri.replace(/.*[#/](?=.)/, "")
}

function ExportButton({
  name,
  type,
  content,
}: {
  readonly name: string
  readonly type: string
  /**
   * A function, so that large texts are not built at each drawing.
   */
  readonly content: () => string | Promise<string>
}) {
  // Each change replaces the whole state, so a new attempt also clears the last error.
  const [{ isBusy, error }, setState] = useState<{ readonly isBusy?: boolean; readonly error?: string }>({})
  const save = async () => {
    setState({ isBusy: true })
    try {
      const link = document.createElement("a")
      // Awaited within the `try`, so that a failed fetch of the remaining rows shows up as a
      // message beside the button.
      link.href = URL.createObjectURL(new Blob([await content()], { type }))
      link.download = name
      link.click()
      // The click returns before the browser has necessarily read the blob, so its address is kept
      // for a minute and then released to free the memory.
      setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
      setState({})
    } catch (failure) {
      setState({ error: failure instanceof Error ? failure.message : String(failure) })
    }
  }
  return (
    <>
      {error && <span className="text-error">{error}</span>}
      <Button size="small" icon={<Download size={12} />} busy={isBusy ?? false} onClick={() => void save()}>
        {name.replace(/.*\./, "").toUpperCase()}
      </Button>
    </>
  )
}
