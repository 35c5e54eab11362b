/*
 * Carries the title comments of an old text over to one that was written anew. The titles and
 * their subjects come from the old text, the blocks of these subjects are sought in the new one,
 * and each title goes in before its subject's first block. Without a patcher or titles, the new
 * text is returned as it is.
 */
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { atOnce } from "../timeSlices.ts"
import { patchers } from "./patchers.ts"
import { blocksOf } from "./placeComments.ts"
import { TextComments } from "./TextComments.ts"
import { applyEdits, type TextEdit } from "./TextEdit.ts"

/** A text that was written anew, with the comments that did nothing but name what stands below them in the old one. */
export function withTitles(old: Buffer, now: Buffer, format: OntologyFormat, ontology: Ontology): Buffer {
  const patcher = patchers[format]
  if (!patcher) return now
  const former = atOnce(patcher(old))
  const { titles } = new TextComments(former, ontology)
  if (titles.size === 0) return now
  const text = atOnce(patcher(now))
  const { starts } = text.outline
  const bySubject = new Map(Array.from(titles, ([title, subject]) => [subject, title]))
  const edits: TextEdit[] = []
  for (const [subject, [first]] of blocksOf(text, new Set(bySubject.keys()), ontology)) {
    const { start, end, block } = bySubject.get(subject)!
    const space = old.toString("latin1", end, former.outline.starts[block])
    // The old space between title and block is kept, but if anything else stood there, one line
    // break takes its place.
    const gap = space.trim() === "" ? space : "\n"
    edits.push({ at: starts[first!]!, removed: "", added: old.toString("utf8", start, end) + gap })
  }
  return applyEdits(
    now,
    edits.sort((one, other) => one.at - other.at),
  )
}
