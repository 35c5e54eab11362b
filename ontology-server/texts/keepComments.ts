/*
 * Carries comments over when a text is written anew, and tells which lines of comment differ
 * between two texts. The comments of the old text that the new one lacks are tied to the entity
 * whose block they stood at, and that entity is then looked up in the new text to find where they
 * go. Comments are found as byte ranges, and compared by their words rather than their layout.
 */
import type { Iri } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { atOnce } from "../timeSlices.ts"
import type { TextRange } from "./comments.ts"
import { patchers } from "./patchers.ts"
import { applyEdits, type TextEdit } from "./TextEdit.ts"
import { endOfToken } from "./turtleStatements.ts"

export interface ChangedComments {
  readonly added: readonly string[]
  readonly removed: readonly string[]
}

/**
 * The comments of a text that was written anew: each above the entity it stood with, all others at the end. Those that stand in a
 * text of `before` are left out.
 */
export function keepComments(
  old: Buffer,
  now: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
  before: Buffer = now,
): Buffer {
  const patcher = patchers[format]
  if (!patcher) return now
  const written = new Set(
    [now, before].flatMap(text => commentsIn(text, format).map(range => wordsOf(text, range))),
  )
  const comments = commentsIn(old, format).filter(range => !written.has(wordsOf(old, range)))
  if (comments.length === 0) return now
  // Lines are trimmed here as they are below, so indentation does not make a line look new.
  const lines = new Set([now, before].flatMap(text => text.toString().split(/\s*\n\s*/)))
  const range = { start: comments[0]!.start, end: old.length }
  const former = atOnce(patcher(old))
    .blocksAbout(range, ontology)
    .sort((one, other) => one.start - other.start)
  const subjects = comments.map(subjectOf)
  const places = new Map<Iri, number>()
  // Of several blocks about one entity the first in the text wins.
  for (const { subject, start } of atOnce(patcher(now)).blocksAbout(new Set(subjects), ontology))
    if (start < (places.get(subject) ?? now.length)) places.set(subject, start)
  // An empty subject stands for a comment that belongs to no block. Without a place it goes to the
  // end.
  places.delete("")
  const edits = comments.map((comment, index): TextEdit => {
    const place = places.get(subjects[index]!)
    const whole = old.toString("utf8", comment.start, comment.end).trimEnd().split("\n")
    // Somebody may have written on below a comment that was there.
    const first = whole[0]?.startsWith("<!--") ? 0 : whole.findIndex(line => !lines.has(line.trim()))
    // Leading lines that a text already has are dropped: of `# a` and `# b`, with `# a` present,
    // only `# b` is added. An XML comment stays whole, as it would lose its opening sign.
    const text = whole.slice(Math.max(0, first)).join("\n")
    if (place === undefined) return { at: now.length, removed: "", added: `\n${text}\n` }
    // The comment lands behind the block's indentation, which is therefore repeated for the block
    // itself.
    const indent = /[ \t]*$/.exec(now.toString("latin1", Math.max(0, place - 100), place))![0]
    return { at: place, removed: "", added: `${text}\n${indent}` }
  })
  // Sorting is stable, so comments for the same place keep their old order.
  return applyEdits(
    now,
    edits.sort((one, other) => one.at - other.at),
  )

  /** Of what stands below a comment, or before it on the same line. */
  function subjectOf({ start, end }: TextRange): Iri {
    const line = old.toString("latin1", old.lastIndexOf(10, start - 1) + 1, start)
    const isBehind = line.trim() !== ""
    const block = isBehind
      ? former.findLast(each => each.start <= start)
      : former.find(each => each.end > end)
    return block?.subject ?? ""
  }
}

/** The lines of comment that only one of two texts has. */
export function changedComments(before: Buffer, now: Buffer, format: OntologyFormat): ChangedComments {
  // Lines are compared as sets: one that merely moved, or stands there twice, is no change.
  const linesIn = (text: Buffer) =>
    commentsIn(text, format)
      .flatMap(({ start, end }) => text.toString("utf8", start, end).split("\n"))
      .map(line => line.trim())
      .filter(line => line !== "")
  const [old, latest] = [new Set(linesIn(before)), new Set(linesIn(now))]
  return {
    added: [...latest].filter(line => !old.has(line)),
    removed: [...old].filter(line => !latest.has(line)),
  }
}

/** Lines of comment that follow each other are one. */
function commentsIn(bytes: Buffer, format: OntologyFormat): TextRange[] {
  if (format === "rdfxml" || format === "owlxml" || format === "obo") {
    const comment = format === "obo" ? /^!.*(?:\n!.*)*/gm : /<!--[\s\S]*?-->/g
    // In latin1 each byte is one letter, so the index of a match is also its place in the bytes.
    return [...bytes.toString("latin1").matchAll(comment)].map(({ 0: { length }, index }) => ({
      start: index,
      end: index + length,
    }))
  }
  const comments: { start: number; end: number }[] = []
  let isNext = false
  for (let place = 0; place < bytes.length; ) {
    const code = bytes[place]!
    // Strings and IRIs are passed as whole tokens, so a `#` in them begins no comment. An
    // apostrophe opens a string only in Turtle and N-Triples.
    const isQuote = code === 34 || (code === 39 && (format === "turtle" || format === "ntriples"))
    const isToken = isQuote || code === 35 || code === 60
    const end = isToken ? Math.max(endOfToken(bytes, place), place + 1) : place + 1
    // Lines marked with `#| ` hold statements, not comments, and also end a run of comments.
    if (code === 35 && bytes.toString("latin1", place, place + 3) !== "#| ") {
      const last = comments.at(-1)
      if (isNext && last) last.end = end
      else comments.push({ start: place, end })
      isNext = true
    } else if (code > 32 || (code === 10 && bytes[place - 1] === 10)) isNext = false
    place = end
  }
  return comments
}

/** The same however it is laid out. */
function wordsOf(bytes: Buffer, { start, end }: TextRange): string {
  // `# a` above `# b` gives the same words as `# a b`.
  return bytes
    .toString("latin1", start, end)
    .replace(/^\s*[#!]+|<!--|-->/gm, "")
    .replace(/\s+/g, " ")
    .trim()
}
