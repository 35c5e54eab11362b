/*
 * Shows a single difference of a proposal as removed and inserted text, under a line that names
 * the format and the place. Long texts are cut to a preview until the user asks for the whole,
 * which is the only state held here. Both texts go through LabelledText, so entity names may
 * appear as labels, and the place can be opened in the code view through the editor.
 */
import { useState } from "react"
import type { ProposalDifference, ProposalGroup } from "../../../protocol/routes/assistant.ts"
import { TextButton } from "../../ui/TextButton.tsx"
import { readEditor } from "../assistantEditor.ts"
import { countLines } from "../history.ts"
import { LabelledText } from "./LabelledText.tsx"

const DIFF_PREVIEW_LINES = 12

const FORMAT_DISPLAY_NAMES: Readonly<Record<string, string>> = {
  turtle: "Turtle",
  ttl: "Turtle",
  rdfxml: "RDF/XML",
  rdf: "RDF/XML",
  owl: "RDF/XML",
  xml: "RDF/XML",
  owlxml: "OWL/XML",
  functional: "OWL Functional",
  manchester: "Manchester",
  ntriples: "N-Triples",
  jsonld: "JSON-LD",
}

/** One place that changes: the lines as they are, and as they would be. */
export function DiffEntryView({
  difference,
  labels,
}: { readonly difference: ProposalDifference } & Pick<ProposalGroup, "labels">) {
  const [isWhole, setIsWhole] = useState(false)
  const { targetPath, startLine, lineCount, before, after } = difference
  // The lookup ignores case, so "TTL" is shown as "Turtle". A targetPath that is not in the table
  // is shown as it is.
  const format = FORMAT_DISPLAY_NAMES[targetPath.toLowerCase()] ?? targetPath
  // Tests the type and not the truth of the value, because startLine counts from zero and 0 is the
  // first line of the document.
  const hasPlace = typeof startLine === "number"
  // The longer side decides. With 5 lines before and 20 after, 20 - 12 = 8 are hidden; with 10 on
  // the longer side the result is -2, and the button stays away because it needs more than 0.
  const hidden = isWhole ? 0 : Math.max(0, countLines(before), countLines(after)) - DIFF_PREVIEW_LINES
  // Cuts each side on its own to its first 12 lines.
  const shown = (text: string) => (isWhole ? text : text.split("\n").slice(0, DIFF_PREVIEW_LINES).join("\n"))
  return (
    <div className="min-w-0">
      <div className="flex flex-wrap items-baseline gap-x-2 text-sm text-muted">
        <span>
          {format}
          {hasPlace && ` · ${describeLineRange(startLine, lineCount, format)}`}
        </span>
        {hasPlace && (
          <TextButton onClick={() => readEditor().onShowInCodeView(targetPath, startLine)}>
            Show in Code View
          </TextButton>
        )}
      </div>
      <div className="mt-1 overflow-hidden rounded border border-line font-mono text-sm wrap-anywhere whitespace-pre-wrap">
        {before && (
          <del className="block bg-error/8 px-2 py-1 text-error">
            <LabelledText text={shown(before)} labels={labels} />
          </del>
        )}
        {after ? (
          <ins className="block bg-success/8 px-2 py-1 text-success no-underline">
            <LabelledText text={shown(after)} labels={labels} />
          </ins>
        ) : (
          <p className="px-2 py-1 font-sans text-muted italic">Removes these lines</p>
        )}
      </div>
      {hidden > 0 && (
        <TextButton className="text-sm" onClick={() => setIsWhole(true)}>
          {`Show ${hidden} more ${hidden === 1 ? "line" : "lines"}`}
        </TextButton>
      )}
    </div>
  )
}

function describeLineRange(startLine: number, lineCount = 1, format: string): string {
  const first = startLine + 1
  if (lineCount === 0) return `insert at line ${first} of the ${format} file`
  const last = startLine + lineCount
  return `${first === last ? `line ${first}` : `lines ${first}–${last}`} of the ${format} file`
}
