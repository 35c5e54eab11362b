/*
 * Turns changed prefixes into edits of a Turtle text's directives, or of the comments that keep
 * them in N-Triples. The ontology decides about each: a prefix that it has replaces its own
 * declaration, or goes behind the last one, or to the start of a text that has none. A prefix that
 * is gone is taken out.
 */
import type { AxiomOf } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { TextRange } from "./comments.ts"
import { isDeclared } from "./isDeclared.ts"
import { lineEndOf } from "./lineEndOf.ts"
import { endOfTrail } from "./parseSentence.ts"
import { type TextEdit, textEdit } from "./TextEdit.ts"

interface Declaration extends TextRange {
  readonly prefix: string
}

const declaration = /^(@?prefix\s*(?!\s))([^\s:]*)(\s*:\s*)<[^>]*>/i
/** N-Triples know no prefixes; a comment keeps them for their owner. */
const kept = /^# @prefix ([^\s:]*): <[^<>]*> \.$/gm
const longestHead = 100_000

/** The edits that declare prefixes as the ontology has them, in the way of the declarations that are there. */
export function changePrefixes(
  bytes: Buffer,
  directives: readonly TextRange[],
  isFlat: boolean,
  changed: readonly AxiomOf<"Prefix">[],
  ontology: Ontology,
): TextEdit[] {
  const text = ({ start, end }: TextRange) => bytes.toString("utf8", start, end)
  const known = isFlat
    ? keptPrefixes(bytes)
    : directives.flatMap(range => {
        const prefix = declaration.exec(text(range))?.[2]
        return prefix === undefined ? [] : [{ ...range, prefix }]
      })
  const last = known.at(-1)
  const lineEnd = lineEndOf(bytes)
  const write = ({ prefix, namespace }: AxiomOf<"Prefix">, like: Declaration | undefined) => {
    if (isFlat) return `# @prefix ${prefix}: <${namespace}> .`
    if (!like) return `@prefix ${prefix}: <${namespace}> .`
    // The keyword, spacing and colon are copied from the example, and what follows the IRI stays.
    // A function gives the replacement, because a dollar sign in a namespace could have a special
    // meaning in a plain string.
    return text(like).replace(declaration, (_, start, __, colon) => `${start}${prefix}${colon}<${namespace}>`)
  }
  return changed.flatMap(axiom => {
    const own = known.find(({ prefix }) => prefix === axiom.prefix)
    if (ontology.has(axiom)) {
      if (own) return [textEdit(own.start, text(own), write(axiom, own))]
      return last
        ? [{ at: endOfTrail(bytes, last.end), removed: "", added: lineEnd + write(axiom, last) }]
        : [{ at: 0, removed: "", added: write(axiom, undefined) + lineEnd }]
    }
    if (!own || isDeclared(axiom.prefix, ontology)) return []
    const trailEnd = endOfTrail(bytes, own.end)
    // If no line break follows, the -1 of indexOf becomes 0, and the end of the text is taken. The
    // line break is removed only with a declaration that has nothing else behind it on its line.
    const nextLine = bytes.indexOf(10, trailEnd) + 1 || bytes.length
    const isAlone = bytes.toString("latin1", trailEnd, nextLine).trim() === ""
    const end = isAlone ? nextLine : trailEnd
    return [{ at: own.start, removed: text({ start: own.start, end }), added: "" }]
  })
}

function keptPrefixes(bytes: Buffer): Declaration[] {
  // With a letter for each byte, the places of the matches are places in the bytes.
  const head = bytes.toString("latin1", 0, longestHead)
  return [...head.matchAll(kept)].map(({ 0: line, 1: prefix = "", index }) => ({
    start: index,
    end: index + line.length,
    prefix,
  }))
}
