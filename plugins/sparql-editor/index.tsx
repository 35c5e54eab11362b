/*
 * Lets the user write a SPARQL query, run it and stop it, and hands the answer to `ResultView`.
 * The query text belongs to the owner, who is told of each edit; answer, error and the running
 * query's `stop` come from `useOutcome` under the project's id. A `stop` being there is what marks
 * a query as running.
 */
import { Play, Square } from "lucide-react"
import type { KeyboardEvent } from "react"
import type { PrefixMapping } from "../../protocol/routes/header.ts"
import type { RouteRequest } from "../../protocol/routes/routes.ts"
import type { SparqlAnswer } from "../../protocol/routes/sparql.ts"
import { Button } from "../../renderer/ui/Button.tsx"
import { Notice } from "../../renderer/ui/Notice.tsx"
import { Spinner } from "../../renderer/ui/Spinner.tsx"
import { useOutcome } from "./outcomes.ts"
import { ResultView } from "./ResultView.tsx"

const sparqlRoute = "POST /api/ontology/{pid}/sparql"

interface SparqlEditorProps {
  readonly projectId: string
  readonly prefixes: readonly PrefixMapping[]
  /** Null until something is typed. */
  readonly query: string | null
  readonly onQueryChange: (query: string) => void
  readonly context: {
    readonly apiClient: {
      request(
        route: typeof sparqlRoute,
        request: RouteRequest<typeof sparqlRoute> & { readonly signal?: AbortSignal },
      ): Promise<SparqlAnswer>
    }
  }
}

/**
 * Stands in the field, and is what Run sends, until the owner passes a query of its own.
 */
const example = `# Ctrl+Enter runs the query
SELECT ?class ?label
WHERE {
  ?class a owl:Class
  FILTER(isIRI(?class))
  OPTIONAL { ?class rdfs:label ?label }
}
ORDER BY ?class
LIMIT 100`

export default function SparqlEditor({
  projectId,
  prefixes,
  query: typed,
  onQueryChange,
  context,
}: SparqlEditorProps) {
  // `??` rather than `||`: a field that was emptied stays empty instead of filling with the
  // example again.
  const query = typed ?? example
  const [{ answer, question, error, stop }, setOutcome] = useOutcome(projectId)

  // Serves both the first run and the later request for all rows. The latter passes no signal, so
  // the Stop button does not reach it.
  const ask = (question: string, options: { readonly isComplete?: boolean; readonly signal?: AbortSignal }) =>
    context.apiClient.request(sparqlRoute, {
      params: { pid: projectId },
      body: { query: question, isComplete: options.isComplete ?? false },
      ...(options.signal && { signal: options.signal }),
    })

  async function run() {
    const stopped = new AbortController()
    // Set before the request goes out, so that Stop can be used while it is pending.
    setOutcome({ stop: () => stopped.abort() })
    try {
      // `question` keeps the text that led to this answer, since the field can be edited
      // afterwards: an export then asks for the rows of the table shown, not those of the new
      // text. The controller itself serves as the options, of which `ask` finds `signal`.
      setOutcome({ answer: await ask(query, stopped), question: query })
    } catch (failure) {
      const error = failure instanceof Error ? failure.message : String(failure)
      // An abort rejects the request too, but the user wanted that, so it leaves no error.
      setOutcome(stopped.signal.aborted ? {} : { error })
    }
  }

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault()
    // The shortcut has no button to hide, so it checks for itself that no query is running.
    if (!stop) void run()
  }

  return (
    <section aria-label="SPARQL query" className="flex h-full min-h-0 flex-col gap-2.5 px-4 py-2.5">
      <div className="flex flex-wrap items-center gap-3">
        {stop ? (
          <Button icon={<Square size={13} />} onClick={stop}>
            Stop
          </Button>
        ) : (
          <Button look="primary" icon={<Play size={13} />} onClick={() => void run()}>
            Run
          </Button>
        )}
        <span className="text-sm text-faint">
          The ontology's prefixes are known:{" "}
          <span className="font-mono">
            {prefixes.map(({ prefix }) => `${prefix}:`).join(" ") || "none yet"}
          </span>
        </span>
      </div>
      <textarea
        aria-label="Query"
        spellCheck={false}
        value={query}
        onChange={event => onQueryChange(event.target.value)}
        onKeyDown={onKeyDown}
        className="h-48 max-h-[60%] min-h-24 shrink-0 resize-y rounded border border-field-line bg-sunken p-2.5 font-mono text-sm outline-offset-0"
      />
      {stop && (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner size={14} /> The ontology and its imports are being asked…
        </p>
      )}
      {error && <Notice tone="error">{error}</Notice>}
      {answer && <ResultView answer={answer} readAll={() => ask(question ?? query, { isComplete: true })} />}
    </section>
  )
}
