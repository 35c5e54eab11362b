import { memo } from "react"
import { classNames } from "../ui/classNames.ts"
import type { CodeFormat } from "./codeFormats.ts"
import { escapeHtml } from "./escapeHtml.ts"
import { lineHighlighters } from "./lineHighlighters.ts"
import { type ChangedLineMark, isCitationLine, lineDoi, markChangedText, markTerm } from "./lineMarks.ts"
import { continuation } from "./selection.ts"

export type CitationMode = "insert" | "remove" | null

interface SourceLineProps {
  /** Counted from 0. */
  readonly line: number
  /** What the user knows the line by. */
  readonly number: number
  readonly text: string
  /** It goes on with the line of the row before it. */
  readonly isContinued: boolean
  /** It holds only a part of its line, of which the colours cannot be told. */
  readonly isPart: boolean
  readonly format: CodeFormat
  readonly term: string
  readonly isCaseSensitive: boolean
  /** The one at which the search stands. */
  readonly isCurrentMatch: boolean
  readonly mark: ChangedLineMark | undefined
  readonly isError: boolean
  /** The last line of the region that begins here. */
  readonly foldEnd: number | undefined
  readonly isFolded: boolean
  readonly citationMode: CitationMode
  /** Whether the line belongs to a citation that can be removed. */
  readonly isInCitation: boolean
  /** The line lies below a text field, whose letters it must match one by one. */
  readonly isEdited: boolean
}

/** One line of the source. Other code finds it by `data-line-idx`. */
export const SourceLine = memo(function SourceLine({
  line,
  number,
  text,
  isContinued,
  isPart,
  format,
  term,
  isCaseSensitive,
  isCurrentMatch,
  mark,
  isError,
  foldEnd,
  isFolded,
  citationMode,
  isInCitation,
  isEdited,
}: SourceLineProps) {
  const isCitation = citationMode === "remove" ? isInCitation : isCitationLine(text)
  const doi = lineDoi(text)
  const highlight = isPart || (isEdited && doi) ? escapeHtml : lineHighlighters[format]
  const html =
    text.trim() === ""
      ? "\u00A0"
      : markChangedText(markTerm(highlight(text), term, isCaseSensitive), text, mark)
  return (
    <div
      className={classNames(
        "code-line",
        isCitation && "citation-line",
        doi && "doi-line",
        isError && !isContinued && "error-line",
        mark && "changed-line",
        isCurrentMatch && "current-match",
      )}
      data-line={line}
      data-line-idx={line}
      data-is-citation={isCitation}
      data-has-doi={doi !== ""}
      data-doi={doi}
    >
      <span className="line-gutter">
        <span className="line-number" data-line-idx={line} title={numberTitle()}>
          {isError && !isContinued && "⚠"}
          {!isContinued && number}
        </span>
        {foldEnd === undefined ? (
          <span className="fold-space" />
        ) : (
          <span
            className="fold-indicator"
            data-fold-line={line}
            data-folded={isFolded}
            title={isFolded ? "Unfold" : "Fold"}
          >
            ▶
          </span>
        )}
      </span>
      <span className="line-content" data-line-idx={line}>
        {isContinued && !isEdited && continuation}
        {/* biome-ignore lint/security/noDangerouslySetInnerHtml: the highlighters escape every character of the line */}
        <span dangerouslySetInnerHTML={{ __html: html }} />
        {isFolded && foldEnd !== undefined && (
          <span className="fold-marker" data-fold-line={line}>
            {` ⋯ ${foldEnd - line} lines `}
          </span>
        )}
      </span>
    </div>
  )

  function numberTitle(): string {
    if (isError) return "Syntax error on this line — click to navigate"
    if (citationMode === "insert") return "Click to insert citation here"
    if (citationMode === "remove" && isCitation) return "Click to remove this citation"
    return doi ? `DOI: ${doi}` : `Line ${number}`
  }
})
