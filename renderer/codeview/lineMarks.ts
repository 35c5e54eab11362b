/*
 * Marks search hits and changes in highlighted HTML, and finds the lines that make up a citation.
 * The marking works on the text pieces between the tags, so the colouring stays whole; each piece
 * is escaped again when it is put back. Citation blocks grow from a line with a citation IRI, up
 * to its heading and down to the end that its format gives it.
 */
import type { CodeFormat } from "./codeFormats.ts"
import { escapeHtml, mapText } from "./escapeHtml.ts"
import { escapeRegExp } from "./searchLines.ts"

/** What has changed in a line: all of it, or the columns from `startCol` up to `endCol`, counted from 0. */
export type ChangedLineMark = "full" | { readonly startCol: number; readonly endCol: number }

/** Marks every occurrence of a search term. */
export function markTerm(html: string, term: string, isCaseSensitive: boolean): string {
  // An empty pattern would match at every position.
  if (term === "") return html
  let line = ""
  // This pass only gathers the text of all pieces, so that a term may run across them; its HTML is
  // thrown away.
  mapText(html, text => {
    line += text
    return ""
  })
  const found = [...line.matchAll(new RegExp(escapeRegExp(term), isCaseSensitive ? "g" : "gi"))]
  if (found.length === 0) return html
  // "owl:Class" has three colours: each part of it is marked.
  let start = 0
  return mapText(html, text => {
    const end = start + text.length
    let at = start
    let marked = ""
    // Matches are cut to the piece at hand. For "l:C" in "owl", ":" and "Class", the match from 2
    // to 5 gives "l", ":" and "C", each in its own mark. `at` is where the text not yet written
    // begins.
    for (const match of found) {
      const from = Math.max(at, match.index)
      const to = Math.min(end, match.index + match[0].length)
      if (from >= to) continue
      const part = escapeHtml(text.slice(from - start, to - start))
      marked += `${escapeHtml(text.slice(at - start, from - start))}<mark class="search-mark">${part}</mark>`
      at = to
    }
    marked += escapeHtml(text.slice(at - start))
    start = end
    return marked
  })
}

/** Marks the changed part of a line where it stands in one piece. */
export function markChangedText(html: string, line: string, mark: ChangedLineMark | undefined): string {
  // No mark, a full mark and an empty column range all end up as "" and leave the HTML alone.
  const changed = mark && mark !== "full" ? line.slice(mark.startCol, mark.endCol) : ""
  if (changed === "") return html
  let isDone = false
  return mapText(html, text => {
    const at = isDone ? -1 : text.indexOf(changed)
    if (at < 0) return escapeHtml(text)
    isDone = true
    const after = escapeHtml(text.slice(at + changed.length))
    return `${escapeHtml(text.slice(0, at))}<mark class="changed-mark">${escapeHtml(changed)}</mark>${after}`
  })
}

export function isCitationLine(line: string): boolean {
  return /urn:citation:|Zotero Citation/i.test(line)
}

const doiPattern = /bibo:doi\s+"([^"]*)"|dc:identifier\s+"doi:([^"]*)"|<bibo:doi>([^<]*)|bibo:doi="([^"]*)"/i

/** The DOI that a line states; "" for none. */
export function lineDoi(line: string): string {
  // Only the group of the form that matched is filled, so the first non-empty one is the DOI;
  // empty quotes give "".
  return (doiPattern.exec(line)?.slice(1).find(Boolean) ?? "").trim()
}

const sectionStarts = [
  "Class:",
  "Individual:",
  "ObjectProperty:",
  "DataProperty:",
  "AnnotationProperty:",
  "Datatype:",
]
const elementEnds = [
  "</owl:NamedIndividual>",
  "</Declaration>",
  "</ClassAssertion>",
  "</AnnotationAssertion>",
]

/** The lines that belong to a citation, with its heading and the blank line behind it. */
export function citationBlockLines(lines: readonly string[], format: CodeFormat): ReadonlySet<number> {
  // A set, since several lines of one citation find the same block.
  const found = new Set<number>()
  lines.forEach((line, index) => {
    if (!/urn:citation:[a-z0-9]/i.test(line)) return
    const end = blockEnd(lines, index, format)
    for (let at = blockStart(lines, index, format); at <= end; at++) found.add(at)
  })
  return found
}

function isXml(format: CodeFormat): boolean {
  return format === "rdfxml" || format === "owlxml"
}

/**
 * A line beyond either end of the text is not blank, which stops the callers there.
 */
function isBlank(line: string | undefined): boolean {
  return line !== undefined && line.trim() === ""
}

function blockStart(lines: readonly string[], index: number, format: CodeFormat): number {
  let start = index
  // Looks at no more than 15 lines above. Outside XML, other content ends the search, and the
  // block then begins with the citation line itself.
  for (let at = index - 1; at >= Math.max(0, index - 15); at--) {
    const line = lines[at]!.trim()
    if (line.includes("Zotero Citation") || line.startsWith("###") || line.startsWith("<!--")) {
      start = at
      // Up to two blank lines above the heading go with it.
      for (let blank = 0; blank < 2 && isBlank(lines[start - 1]); blank++) start--
      return start
    }
    if (isXml(format)) {
      if (/^<(?:Declaration>|owl:NamedIndividual|ClassAssertion>)/.test(line)) start = at
    } else if (line !== "" && !line.includes("urn:citation:")) return start
  }
  return start
}

function blockEnd(lines: readonly string[], index: number, format: CodeFormat): number {
  const withBlank = (at: number) => (isBlank(lines[at + 1]) ? at + 1 : at)
  // When no end turns up within 50 lines, the block ends with the citation line.
  for (let at = index; at <= Math.min(lines.length - 1, index + 50); at++) {
    const line = lines[at]!.trim()
    if (isXml(format)) {
      if (elementEnds.includes(line)) return withBlank(at)
    } else if (format === "turtle" || format === "ntriples") {
      // Prefix lines and comments may end in a full stop too, but close no statement.
      if (line.endsWith(".") && !line.startsWith("@") && !line.startsWith("#")) return withBlank(at)
    } else if (format === "manchester" || format === "functional") {
      if (line === "") return at
      // The citation's own line may start with a section word, so only later ones end the block.
      if (format === "manchester" && at > index && sectionStarts.some(start => line.startsWith(start)))
        return at - 1
    } else return index
  }
  return index
}
