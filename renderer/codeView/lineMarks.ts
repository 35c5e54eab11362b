import { searchPattern } from "../../protocol/searchWords.ts"
import { escapeHtml, mapText } from "./escapeHtml.ts"

/** What has changed in a line: all of it, or the columns from `startCol` up to `endCol`, counted from 0. */
export type ChangedLineMark = "full" | { readonly startCol: number; readonly endCol: number }

/** Marks every occurrence of a search term. */
export function markTerm(html: string, term: string, isCaseSensitive: boolean): string {
  if (term === "") return html
  let line = ""
  mapText(html, text => {
    line += text
    return ""
  })
  const found = [...line.matchAll(searchPattern(term, isCaseSensitive))]
  if (found.length === 0) return html
  // "owl:Class" has three colours: each part of it is marked.
  let start = 0
  return mapText(html, text => {
    const end = start + text.length
    let at = start
    let marked = ""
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
  return (doiPattern.exec(line)?.slice(1).find(Boolean) ?? "").trim()
}
