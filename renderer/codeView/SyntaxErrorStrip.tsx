/*
 * Shows the syntax errors of a text in two steps: an alert strip with their count and line
 * numbers, then a dialog with the full message and a button for each line. Line numbers are
 * counted from 1 throughout, and only shortLine turns them into the 0-based ones of SourceText.
 * Neither component keeps state, so opening, closing and moving to a line are left to the
 * callbacks.
 */
import { CircleAlert } from "lucide-react"
import { countOf } from "../core/countOf.ts"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import type { SourceText } from "./SourceText.ts"

const longestRow = 80

interface SyntaxErrorProps {
  readonly error: string
  /** Counted from 1, ascending. */
  readonly lines: readonly number[]
  readonly source: SourceText
  readonly onGoToLine: (line: number) => void
}

/** Says what is wrong with the text, and where. */
export function SyntaxErrorStrip({
  lines,
  onShowErrors,
}: Pick<SyntaxErrorProps, "lines"> & { readonly onShowErrors: () => void }) {
  // Shown only when there are line numbers; with an empty list the strip still reports an error,
  // but without a place.
  const count = countOf(lines.length, "syntax error")
  return (
    <div
      role="alert"
      className="flex shrink-0 items-center gap-2 border-b border-line bg-error/10 px-3 py-1 text-error"
    >
      <CircleAlert size={14} aria-hidden className="shrink-0" />
      <span className="min-w-0 flex-1 truncate">
        {lines.length === 0 ? "Syntax error — fix before saving" : `${count} — lines: ${lines.join(", ")}`}
      </span>
      <Button size="small" onClick={onShowErrors}>
        Show Errors
      </Button>
    </div>
  )
}

/**
 * The line number is the key of its list item, so `lines` must not hold duplicates.
 */
export function SyntaxErrorDialog({
  error,
  lines,
  source,
  onGoToLine,
  onClose,
}: SyntaxErrorProps & { readonly onClose: () => void }) {
  return (
    <DialogFrame title="Syntax Errors" onClose={onClose} footer={<Button onClick={onClose}>Close</Button>}>
      <pre className="max-h-48 overflow-auto rounded border border-line bg-sunken p-2 font-mono text-sm whitespace-pre-wrap">
        {error}
      </pre>
      {lines.length > 0 && (
        <>
          <p className="text-muted">Click a line to navigate there:</p>
          <ul className="flex flex-col gap-1">
            {lines.map(line => (
              <li key={line}>
                <button
                  type="button"
                  className="flex w-full gap-3 rounded px-2 py-1 text-left hover:bg-hover"
                  onClick={() => onGoToLine(line)}
                >
                  <span className="shrink-0 font-medium text-error">Line {line}</span>
                  <span className="truncate font-mono text-sm">{shortLine(source, line)}</span>
                </button>
              </li>
            ))}
          </ul>
        </>
      )}
    </DialogFrame>
  )
}

function shortLine(source: SourceText, line: number): string {
  // Trimmed first, so that indentation uses up none of the 80 characters.
  const text = source.line(line - 1).trim()
  return text.length > longestRow ? `${text.slice(0, longestRow)}…` : text || "empty line"
}
