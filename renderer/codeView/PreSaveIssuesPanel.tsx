/*
 * Shows the warnings found in a text as a list, with a way to jump to each of them and to go on.
 * The exported panel decides whether there is anything to show, and the inner one draws it.
 * Whether the save is still to come is read from one thing, the presence of the save callback: it
 * changes the heading, the label of the close button, the hint and the row of buttons together.
 * The panel keeps no state of its own, so the caller has to take it away after a dismissal or a
 * save.
 */
import { TriangleAlert, X } from "lucide-react"
import { countOf } from "../core/countOf.ts"
import { Button } from "../ui/Button.tsx"
import { IconButton } from "../ui/IconButton.tsx"
import { useClaimedPlace } from "../ui/useFreePlace.ts"
import type { LintIssue } from "./linter/checkDeclaredIris.ts"

/**
 * The caller must leave onSaveAnyway undefined once the text is saved. A callback passed then
 * would bring back the heading "before saving" and a button that saves again.
 */
interface PreSaveIssuesPanelProps {
  readonly issues: readonly LintIssue[]
  /** Counted from 1. */
  readonly onJumpToLine: (line: number) => void
  /** Missing when the text was saved before they were found. */
  readonly onSaveAnyway: (() => void) | undefined
  /**
   * Both the cross in the header and "Keep Editing" end here, and neither of them saves.
   */
  readonly onDismiss: () => void
}

/** What looks suspicious in the text. It never forbids a save. */
export function PreSaveIssuesPanel(props: PreSaveIssuesPanelProps) {
  return props.issues.length === 0 ? null : <Issues {...props} />
}

/**
 * Kept apart from the exported panel because a hook cannot be called conditionally: this way the
 * place is claimed only while there are issues to show.
 */
function Issues({ issues, onJumpToLine, onSaveAnyway, onDismiss }: PreSaveIssuesPanelProps) {
  // A notice would lie on its buttons.
  useClaimedPlace()
  return (
    <section aria-label="Issues" className="flex shrink-0 flex-col border-t border-line-strong bg-surface">
      <header className="flex items-center gap-2 px-3 pt-2">
        <TriangleAlert size={15} aria-hidden className="text-warning" />
        <h3 role="status" className="flex-1 font-semibold">
          {countOf(issues.length, "issue")} found {onSaveAnyway ? "before" : "after"} saving
        </h3>
        <IconButton
          size="small"
          label={onSaveAnyway ? "Close (does not save)" : "Close"}
          icon={<X size={14} />}
          onClick={onDismiss}
        />
      </header>
      <ul className="my-1 max-h-36 overflow-y-auto">
        {issues.map((issue, index) => (
          <li key={index}>
            <button
              type="button"
              className="flex w-full gap-2 px-3 py-0.5 text-left hover:bg-hover"
              onClick={() => onJumpToLine(issue.line)}
            >
              <span aria-hidden className="text-warning">
                ⚠
              </span>
              <span className="shrink-0 font-medium tabular-nums">Line {issue.line}:</span>
              <span className="min-w-0 wrap-anywhere text-muted">{issue.message}</span>
            </button>
          </li>
        ))}
      </ul>
      <footer className="flex flex-wrap items-center gap-2 border-t border-line px-3 py-1.5">
        <span className="flex-1 text-sm text-muted">
          {onSaveAnyway
            ? "Click an issue to jump to it. These are warnings — you can still save if intentional."
            : "The save has succeeded. Click an issue to jump to it."}
        </span>
        <Button size="small" onClick={onDismiss}>
          Keep Editing
        </Button>
        {onSaveAnyway && (
          <Button size="small" look="warning" onClick={onSaveAnyway}>
            Save Anyway
          </Button>
        )}
      </footer>
    </section>
  )
}
