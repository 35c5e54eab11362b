import { apiClient } from "../core/apiClient.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import type { CodeFormat } from "./codeFormats.ts"

/** Lines asked for at a time. */
export const CONTENT_PAGE_LINES = 10_000
const PREVIEW_MAX_LINES = 10_000

/** The part of a large text that is shown. */
export interface CodeViewPage {
  /** Counted from 0 in the whole text. */
  readonly startLine: number
  readonly lineCount: number
  readonly totalLines: number
  readonly totalBytes: number
}

/** The beginning of a text that was sent whole but is too large to edit. */
export interface CodeViewPreview {
  readonly totalChars: number
  readonly previewLines: number
}

export function fetchContentPage(
  copy: OntologyCopy,
  format: CodeFormat,
  startLine: number,
  signal?: AbortSignal,
) {
  return apiClient.request("GET /api/ontology/{pid}/content-page", {
    copy,
    query: { format, startLine, lineCount: CONTENT_PAGE_LINES },
    ...(signal && { signal }),
  })
}

/** Some servers send the figures as texts. */
export function toContentPageInfo(
  answer: Partial<Record<keyof CodeViewPage, unknown>>,
  startLine: number,
): CodeViewPage {
  const figure = (value: unknown) => Number(value) || 0
  return {
    startLine,
    lineCount: figure(answer.lineCount),
    totalLines: figure(answer.totalLines),
    totalBytes: figure(answer.totalBytes),
  }
}

/** Cuts a text that is longer than the limit to its first lines. */
export function previewOf(
  text: string,
  limit: number,
): { readonly text: string; readonly preview: CodeViewPreview | null } {
  if (text.length <= limit) return { text, preview: null }
  let lines = 0
  let cut = 0
  for (
    let at = text.indexOf("\n");
    at >= 0 && at < limit && lines < PREVIEW_MAX_LINES;
    at = text.indexOf("\n", at + 1)
  ) {
    lines++
    cut = at
  }
  return {
    text: text.slice(0, cut || limit),
    preview: { totalChars: text.length, previewLines: Math.max(1, lines) },
  }
}

/** Tells which lines a search covers when not all are shown. */
export function buildSearchScopeNote(
  page: CodeViewPage | null,
  preview: CodeViewPreview | null,
): string | null {
  if (page) return `Searching ${pageLines(page)} only`
  return preview && `Searching the first ${preview.previewLines.toLocaleString()} lines only`
}

/** "lines 10,001–20,000 of 34,567" */
export function pageLines({ startLine, lineCount, totalLines }: CodeViewPage): string {
  const [first, last, all] = [startLine + 1, startLine + lineCount, totalLines].map(line =>
    line.toLocaleString(),
  )
  return `lines ${first}–${last} of ${all}`
}
