import type { ReactNode } from "react"

const words = ["and", "or", "not", "some", "only"]

/** What the field for class expressions understands. */
export function SyntaxHelp({ hasRestrictionTab }: { readonly hasRestrictionTab: boolean }) {
  return (
    <section className="flex flex-col gap-1.5 rounded bg-sunken px-3 py-2 text-sm text-muted">
      <h3 className="text-xs font-semibold text-faint">MANCHESTER OWL SYNTAX</h3>
      <p>
        Full Manchester syntax is validated against your ontology signature (OWLAPI parser). Supports{" "}
        {words.map(word => (
          <span key={word}>
            <Code>{word}</Code>,{" "}
          </span>
        ))}
        cardinality, and <Code>{"{a, b}"}</Code> enumerations.
      </p>
      <p>
        Separate multiple expressions with a <b>blank line</b> to add them all at once — a single newline
        still just formats one expression. Press <Code>Ctrl+Enter</Code> (<Code>Cmd+Enter</Code> on Mac) to
        confirm without leaving the keyboard.
      </p>
      {hasRestrictionTab && (
        <p>
          Use the <b>Restriction</b> tab for guided restriction building with pickers.
        </p>
      )}
    </section>
  )
}

function Code({ children }: { readonly children: ReactNode }) {
  return <code className="font-mono text-ink">{children}</code>
}
