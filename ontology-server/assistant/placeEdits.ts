import type { ProposedEdit } from "../../protocol/routes/assistant.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { statedIn } from "../texts/statedIn.ts"
import type { BlockText } from "../texts/TextBlock.ts"
import type { TextEdit } from "../texts/TextEdit.ts"
import { nextTag } from "../texts/xmlElements.ts"
import type { KeptText } from "./KeptText.ts"

export interface PlacedEdit extends TextEdit {
  readonly startLine: number
  readonly lineCount: number
  readonly newText: string
  /** The line for which it was meant. */
  readonly askedLine: number
  /** Why it is not put there. */
  readonly move?: "insertion_moved_to_statement_boundary" | "insertion_moved_past_sibling_edit"
}

/**
 * Where edited lines stand in the bytes of a text, in its order. A new statement never goes inside another one, unless a list there takes it: it
 * moves behind it. Left where it is it would mean something else, often without any error.
 */
export function placeEdits(
  text: KeptText,
  edits: readonly ProposedEdit[],
  now: Ontology,
): readonly PlacedEdit[] {
  const replacing = edits.filter(({ range }) => range.lineCount > 0)
  const placed = edits.map(({ range, newText }): PlacedEdit => {
    const { lineCount, startLine: askedLine } = range
    const ends = newText === "" || newText.endsWith("\n") ? newText : `${newText}\n`
    if (lineCount > 0) {
      const removed = text.lines(askedLine, lineCount)
      return { at: text.startOf(askedLine), removed, added: ends, ...range, newText, askedLine }
    }
    const common = { removed: "", lineCount, newText, askedLine }
    const at = Math.min(text.startOf(askedLine), endOf(text))
    const startLine = text.lineAt(at)
    const block = text.blocks?.blocksAbout({ start: at, end: at }, now)[0]
    if (
      !block ||
      !text.blocks ||
      !isStatement(text.blocks, text.format, block.end, newText, now) ||
      isInList(text, block.start, at)
    )
      return { ...common, at, added: withLineBefore(text, at, ends), startLine }
    const blockEnd = text.lineAt(block.end - 1) + 1
    const sibling = replacing.find(
      ({ range }) => range.startLine < blockEnd && blockEnd <= range.startLine + range.lineCount,
    )
    const line = sibling ? sibling.range.startLine + sibling.range.lineCount : blockEnd
    // Something else may begin on the line where the statement ends.
    const place = sibling || isFree(text, block.end, line, now) ? text.startOf(line) : block.end
    return {
      ...common,
      at: place,
      added: withLineBefore(text, place, ends),
      startLine: line,
      move: sibling ? "insertion_moved_past_sibling_edit" : "insertion_moved_to_statement_boundary",
    }
  })
  return placed.toSorted((one, other) => one.at - other.at)
}

/** What is put behind something else on its line gets a line of its own. */
function withLineBefore({ bytes }: KeptText, at: number, added: string): string {
  return at > 0 && bytes[at - 1] !== 10 ? `\n${added}` : added
}

/** What closes a text, with all that may stand behind it. */
const closings: Readonly<Partial<Record<OntologyFormat, RegExp>>> = {
  functional: /\)[^\S\n]*(?:#.*)?(?:\n[^\S\n]*(?:#.*)?)*$/,
  rdfxml: /<\/[^<>]*>\s*(?:<!--[^<>]*-->\s*)*$/,
  owlxml: /<\/[^<>]*>\s*(?:<!--[^<>]*-->\s*)*$/,
}
const longestClosing = 10_000

/** Behind this place a text takes no more statements. */
function endOf({ bytes, format }: KeptText): number {
  const start = Math.max(bytes.length - longestClosing, 0)
  const closing = closings[format]?.exec(bytes.toString("latin1", start))
  return closing ? start + closing.index : bytes.length
}

/** Whether nothing but space and comments stands from a place up to a line. */
function isFree(text: KeptText, from: number, line: number, now: Ontology): boolean {
  const to = text.startOf(line)
  return (
    to >= from &&
    text.blocks?.blocksAbout({ start: from, end: to }, now).length === 0 &&
    !/^\s*(?:<\/|\))/.test(text.bytes.toString("utf8", from, to))
  )
}

/** Whether a text says something by itself, with the names that are known at this place. */
function isStatement(
  blocks: BlockText,
  format: OntologyFormat,
  at: number,
  newText: string,
  now: Ontology,
): boolean {
  // By itself that would be about the ontology.
  if (format === "manchester" && /^\s*Annotations:/.test(newText)) return false
  try {
    const alone = { at, removed: "", added: `\n${newText}\n` }
    const { before, after } = blocks.excerpt([alone], new Set(), new Set(), now)
    return statedIn(after, format, now).size > statedIn(before, format, now).size
  } catch (error) {
    if (error instanceof SyntaxFault) return false
    throw error
  }
}

/** Only RDF/XML has lists that take what also stands by itself. */
function isInList({ format, bytes }: KeptText, from: number, to: number): boolean {
  if (format !== "rdfxml") return false
  const open: string[] = []
  for (let tag = nextTag(bytes, from); tag && tag.end <= to; tag = nextTag(bytes, tag.end))
    if (tag.kind === "open") open.push(bytes.toString("utf8", tag.start, tag.end))
    else if (tag.kind === "close") open.pop()
  return /parseType\s*=\s*["']Collection/.test(open.at(-1) ?? "")
}
