/*
 * Shows a static help text on the syntax of class expressions, with a closing hint that depends on
 * the tabs the caller offers. With no restriction tabs that hint is left out; with two, their
 * names are joined by "or".
 */
import type { ReactNode } from "react"

/**
 * Each word is drawn with a comma after it, the last one too, because the sentence goes on with
 * "cardinality".
 */
const words = ["and", "or", "not", "some", "only"]

/** What the field for class expressions understands. */
export function SyntaxHelp({ restrictionTabs }: { readonly restrictionTabs: readonly string[] }) {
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
      {restrictionTabs.length > 0 && (
        <p>
          To put a restriction together from lists, use <b>{restrictionTabs.join(" or ")}</b>.
        </p>
      )}
    </section>
  )
}

/**
 * Gives keywords and key names within the help text one common look.
 */
function Code({ children }: { readonly children: ReactNode }) {
  return <code className="font-mono text-ink">{children}</code>
}
