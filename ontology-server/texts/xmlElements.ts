import { endOfDocumentType } from "../owl/documentType.ts"
import type { Steps } from "../timeSlices.ts"
import type { TextRange } from "./comments.ts"

/** The elements right below the root of an XML text, in bytes. */
export interface XmlElements {
  /** The tag that opens the root. */
  readonly root: TextRange
  readonly starts: readonly number[]
  readonly ends: readonly number[]
  /** Where the tag that closes the root begins. */
  readonly end: number
}

export interface XmlTag extends TextRange {
  readonly kind: "open" | "close" | "single" | "other"
}

const elementsAtOnce = 2000
const [EXCLAMATION, QUOTE, HYPHEN, APOSTROPHE, SLASH, LESS, GREATER, QUESTION, OPEN] = [
  33, 34, 45, 39, 47, 60, 62, 63, 91,
] as const

/** `noteInner` is given the tags within these elements, with the number of elements around each. */
export function* findElements(
  bytes: Buffer,
  noteInner?: (tag: XmlTag, depth: number) => void,
): Steps<XmlElements> {
  const starts: number[] = []
  const ends: number[] = []
  let root: TextRange | undefined
  let depth = 0
  let end = bytes.length
  for (let tag = nextTag(bytes, 0); tag; tag = nextTag(bytes, tag.end)) {
    if (tag.kind === "other") continue
    if (tag.kind !== "close") {
      if (depth === 1) starts.push(tag.start)
      else if (depth > 1) noteInner?.(tag, depth)
      root ??= tag
      if (tag.kind === "open") depth++
      else if (depth === 1) ends.push(tag.end)
    } else if (--depth === 1) {
      ends.push(tag.end)
      if (ends.length % elementsAtOnce === 0) yield
    } else if (depth === 0) end = tag.start
  }
  return { root: root ?? { start: bytes.length, end: bytes.length }, starts, ends, end }
}

/** Where the element ends that this tag opens. */
export function endOfElement(bytes: Buffer, opening: XmlTag): number {
  let depth = 0
  for (let tag: XmlTag | undefined = opening; tag; tag = nextTag(bytes, tag.end)) {
    if (tag.kind === "open") depth++
    else if (tag.kind === "close") depth--
    if (depth === 0) return tag.end
  }
  return bytes.length
}

/** The next tag, comment or the like; the text was read before, so that there is no fault in it. */
export function nextTag(bytes: Buffer, from: number): XmlTag | undefined {
  let start = from
  while (start < bytes.length && bytes[start] !== LESS) start++
  if (start >= bytes.length) return undefined
  const next = bytes[start + 1]
  if (next === QUESTION) return { kind: "other", start, end: behind(bytes, "?>", start) }
  if (next === EXCLAMATION) {
    if (bytes[start + 2] === HYPHEN) return { kind: "other", start, end: behind(bytes, "-->", start + 4) }
    if (bytes[start + 2] === OPEN) return { kind: "other", start, end: behind(bytes, "]]>", start) }
    return { kind: "other", start, end: endOfDocumentType(bytes, start) ?? bytes.length }
  }
  let end = start + 1
  for (; end < bytes.length && bytes[end] !== GREATER; end++) {
    const quote = bytes[end]
    if (quote === QUOTE || quote === APOSTROPHE)
      for (end++; end < bytes.length && bytes[end] !== quote; ) end++
  }
  const kind = next === SLASH ? "close" : bytes[end - 1] === SLASH ? "single" : "open"
  return { kind, start, end: end + 1 }
}

function behind(bytes: Buffer, sign: string, start: number): number {
  const end = bytes.indexOf(sign, start)
  return end < 0 ? bytes.length : end + sign.length
}

/** Behind the declaration, which must stand first. */
export function topOfXml(bytes: Buffer): number {
  const declaration = /^(?:\u00ef\u00bb\u00bf)?(?:<\?xml[^>]*>[ \t]*(?:\r?\n)?)?/
  return declaration.exec(bytes.toString("latin1", 0, 1000))![0].length
}

/** Where somebody has typed a comment above the declaration: other programs refuse a file that does not begin with it. */
export function withDeclarationFirst(bytes: Buffer): Buffer {
  const late =
    /^(\u00ef\u00bb\u00bf)?((?:[ \t\r\n]|<!--(?:(?!-->)[\s\S])*-->)+)(<\?xml\s[^>]*>[ \t]*(?:\r?\n)?)/
  const found = late.exec(bytes.toString("latin1", 0, 100_000))
  if (!found) return bytes
  const [whole, mark = "", above, declaration] = found
  return Buffer.concat([Buffer.from(mark + declaration + above, "latin1"), bytes.subarray(whole.length)])
}

const isComment = /^\s*<!--(?:(?!-->)[\s\S])*-->\s*$/

export const xmlComments = {
  isComment: (line: string) => isComment.test(line),
  /** A comment of several lines counts as one: the text keeps its length. */
  joined: (space: string) => space.replace(/<!--[\s\S]*?-->/g, comment => comment.replaceAll("\n", "\v")),
  textOf: (line: string) => /<!--([\s\S]*?)-->/.exec(line)?.[1]?.trim() ?? "",
}
