/*
 * Finds where the stanzas of an OBO text stand, and reads from some of their lines what its
 * relations are called. findStanzas goes through the whole text once and keeps byte places and
 * ids; linesOf cuts a range of bytes into tagged lines when somebody needs them. relationsIn
 * collects the naming lines of the Typedef stanzas in the form that namesIn looks for in its
 * context.
 */
import type { Iri } from "../owl/axioms.ts"
import { OboNames } from "../owl/obo/OboNames.ts"
import { Prefixes } from "../owl/Prefixes.ts"
import { obo } from "../owl/vocabulary.ts"
import type { Steps } from "../timeSlices.ts"

/** The stanzas of an OBO text, and its header, which has number -1. Places are bytes. */
export interface OboStanzas {
  readonly starts: readonly number[]
  readonly ends: readonly number[]
  readonly ids: readonly string[]
  readonly headerEnd: number
}

export interface OboLine {
  readonly start: number
  /** With its comment, without the line end. */
  readonly end: number
  readonly tag: string
}

const stanzasAtOnce = 2000

export function* findStanzas(bytes: Buffer): Steps<OboStanzas> {
  const starts: number[] = []
  const ends: number[] = []
  const ids: string[] = []
  // A search without a hit gives -1, so that start becomes 0. That is a stanza only when the text
  // itself begins with a bracket; otherwise the next line moves start to the end, and the whole
  // text counts as header.
  let start = bytes[0] === 91 ? 0 : bytes.indexOf("\n[") + 1
  if (start === 0 && bytes[0] !== 91) start = bytes.length
  const headerEnd = lastSign(bytes, start)
  while (start < bytes.length) {
    const next = bytes.indexOf("\n[", start) + 1 || bytes.length
    // The hit may belong to a later stanza, so it counts only up to next. A stanza without an id
    // gets an empty one, and the three lists keep the same length.
    const id = bytes.indexOf("\nid:", start)
    const idEnd = bytes.indexOf(10, id + 1)
    starts.push(start)
    ends.push(lastSign(bytes, next))
    ids.push(
      id < 0 || id > next ? "" : idIn(bytes.toString("utf8", id + 4, idEnd < 0 ? bytes.length : idEnd)),
    )
    start = next
    if (starts.length % stanzasAtOnce === 0) yield
  }
  return { starts, ends, ids, headerEnd }
}

function idIn(value: string): string {
  return value.replace(/\s[!{].*/, "").trim()
}

/** Without the blank lines at the end, and the comments that stand among these. */
export function lastSign(bytes: Buffer, end: number): number {
  let place = end
  while (place > 0) {
    const start = bytes.lastIndexOf(10, place - 1) + 1
    let first = start
    while (first < place && bytes[first]! <= 32) first++
    // Blank lines and lines that begin with an exclamation mark (33) are passed; the first other
    // line ends the walk.
    if (first < place && bytes[first] !== 33) break
    place = Math.max(start - 1, 0)
  }
  return bytes[place - 1] === 13 ? place - 1 : place
}

export function linesOf(bytes: Buffer, start: number, end: number): OboLine[] {
  const lines: OboLine[] = []
  for (let place = start; place < end; ) {
    const found = bytes.indexOf(10, place)
    const next = found < 0 || found > end ? end : found
    // One letter for each byte keeps the length of the string in step with the places.
    const text = bytes.toString("latin1", place, next)
    const tag = /^([\w-]+):/.exec(text)?.[1]
    if (tag !== undefined) lines.push({ start: place, end: next - (text.endsWith("\r") ? 1 : 0), tag })
    place = next + 1
  }
  return lines
}

/** Lines that tell what a relation is called, and what kind of relation it is. */
export function isNaming({ tag }: OboLine): boolean {
  return tag === "id" || tag === "xref" || tag === "is_metadata_tag"
}

/** What the readers of a stanza have to know of the rest: what the relations are called. */
export function relationsIn(bytes: Buffer, { starts, ends }: OboStanzas): ReadonlyMap<number, string> {
  const relations = new Map<number, string>()
  for (const [index, start] of starts.entries()) {
    if (bytes.toString("latin1", start, start + 9) !== "[Typedef]") continue
    const lines = linesOf(bytes, start, ends[index]!).filter(isNaming)
    relations.set(
      index,
      ["[Typedef]", ...lines.map(line => bytes.toString("utf8", line.start, line.end))].join("\n"),
    )
  }
  return relations
}

export function namesIn(context: string): OboNames {
  const prefixes = new Prefixes()
  for (const [, prefix = "", namespace = ""] of context.matchAll(/^idspace:[ \t]*(\S+)[ \t]+(\S+)/gm))
    prefixes.set(prefix === ":" ? "" : prefix, namespace)
  const name = /^ontology:[ \t]*(\S+)/m.exec(context)?.[1]
  const ontology: Iri | undefined = name === undefined || name.includes(":") ? name : obo(`${name}.owl`)
  const names = new OboNames(ontology, prefixes)
  for (const [, content = ""] of context.matchAll(/^\[Typedef\]\n((?:(?!\[).*(?:\n|$))*)/gm)) {
    const values = (tag: string) =>
      [...content.matchAll(new RegExp(`^${tag}:[ \\t]*(\\S+)`, "gm"))].map(([, value = ""]) => value)
    const [id] = values("id")
    // An id with a colon needs no relation. For the id part_of with the xref BFO:0000050, the
    // relation is found by the xref.
    const iri = id === undefined || id.includes(":") ? undefined : names.relationOf(values("xref"))
    if (iri !== undefined) names.addRelation(id!, iri)
  }
  return names
}
