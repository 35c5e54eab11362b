import type { ActionContext } from "../../protocol/routes/assistant.ts"

/** What the user has selected in the source view. */
export interface EditorSelection {
  /** Counted from 0 within the shown text. */
  readonly startLine: number
  readonly endLine: number
  readonly text: string
  readonly format: string
  /** The first line of the shown page in the whole text, counted from 0. */
  readonly pageStartLine: number
}

const SELECTION_CONTEXT_MAX_CHARS = 4000

/** Adds the selection to a question. */
export function withCodeSelectionContext(
  text: string,
  selection: EditorSelection | null,
): { readonly loopText: string; readonly actionContext: string } {
  if (!selection) return { loopText: text, actionContext: "{}" }
  const { format, startLine, endLine, pageStartLine } = selection
  const context: ActionContext = {
    selection: { format, startLine: startLine + pageStartLine, endLine: endLine + pageStartLine },
  }
  return {
    loopText: `${text}\n\n${buildSelectionContext(selection)}`,
    actionContext: JSON.stringify(context),
  }
}

function buildSelectionContext(selection: EditorSelection): string {
  const { startLine, endLine, text, format, pageStartLine } = selection
  const range = `"${format}:${startLine + pageStartLine}-${endLine - startLine + 1}"`
  const note =
    text.length > SELECTION_CONTEXT_MAX_CHARS
      ? ` The selection is longer than ${SELECTION_CONTEXT_MAX_CHARS} characters, so only the start is shown; use read_context with range ${range} for the rest.`
      : ""
  return `The user has selected ${selectedLines(selection, "-")} of the ${format} Code View (zero-based range ${range}).${note}\nSelected text:\n${text.slice(0, SELECTION_CONTEXT_MAX_CHARS)}`
}

/** The lines as the user counts them, in the whole text. */
export function selectedLines({ startLine, endLine, pageStartLine }: EditorSelection, dash = "–"): string {
  const first = startLine + pageStartLine + 1
  return startLine === endLine ? `line ${first}` : `lines ${first}${dash}${endLine + pageStartLine + 1}`
}
