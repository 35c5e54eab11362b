/*
 * Collects from Manchester syntax the entities that frames declare and the names used in their
 * sections. Prefixes and the ontology's IRI are read first; then one pass over the lines keeps the
 * current frame and section, which decide whether a line's words count as references.
 */
import { characteristics, facetWords, manchesterKeywords } from "../../../protocol/expressionNames.ts"
import type { FoundIris, IriOccurrence } from "./checkDeclaredIris.ts"

const MANCHESTER_LINT_KEYWORDS: ReadonlySet<string> = new Set([
  ...manchesterKeywords,
  ...characteristics,
  ...facetWords,
  ...["true", "false"],
])
const MANCHESTER_REFERENCE_SECTIONS = new Set([
  ...["SubClassOf", "EquivalentTo", "DisjointWith", "Types", "SubPropertyOf", "Domain", "Range"],
  ...["InverseOf", "SameAs", "DifferentFrom", "Facts"],
])
/**
 * Sections without references must be recognised too, so that they end the one before: the lines
 * below "Annotations:" would otherwise still count for "SubClassOf:".
 */
const MANCHESTER_SECTION_KEYWORDS = [
  ...MANCHESTER_REFERENCE_SECTIONS,
  ...["Annotations", "Characteristics", "HasKey", "SubPropertyChain", "DisjointUnionOf"],
]

/**
 * A frame has to start in the first column, while a section may be indented.
 */
const frameStart = /^(?:Class|ObjectProperty|DataProperty|AnnotationProperty|Individual|Datatype):\s*(\S+)/
const sectionStart = new RegExp(`^\\s*(${MANCHESTER_SECTION_KEYWORDS.join("|")}):(.*)$`)
/** A literal, the start of annotations, an IRI in angle brackets, a name of the default prefix, or any other word. */
const words =
  /"(?:[^"\\]|\\.)*(?:"(?:@[\w-]+)?|$)|Annotations:(?!\S)|<[^>\s]*>|(?<![\p{L}\p{N}_.-]):[\p{L}\p{N}_.-]+|[\p{L}\p{N}_][\p{L}\p{N}_.-]*(?::[\p{L}\p{N}_.-]+)?/gu
/** Literals, annotations, anonymous individuals and numbers. */
const noName = /^"|:$|^_:|^\d[\d.]*(?:e[+-]?\d+)?f?$/i

export function findManchesterIris(text: string): FoundIris {
  const prefixes = new Map<string, string>()
  for (const [, prefix, namespace] of text.matchAll(/^\s*Prefix:\s*([^\s:]*):\s*=?\s*<([^>]*)>/gm))
    prefixes.set(prefix!, namespace!)
  const ontology = ontologyNamespace(/\bOntology:\s*<([^>]*)>/.exec(text)?.[1])

  const resolve = (name: string): string => {
    if (name.startsWith("<")) return name.slice(1, -1)
    const colon = name.indexOf(":")
    const namespace = colon < 0 ? undefined : prefixes.get(name.slice(0, colon))
    return namespace === undefined ? (ontology ?? "") + name : namespace + name.slice(colon + 1)
  }

  const declared: IriOccurrence[] = []
  const referenced: IriOccurrence[] = []
  // The line where the current frame starts, which its references are reported at as well;
  // undefined outside a frame.
  let frame: number | undefined
  let section: string | undefined
  text.split("\n").forEach((content, index) => {
    const name = frameStart.exec(content)?.[1]
    if (name) {
      frame = index + 1
      // Cleared so that lines before the new frame's first section do not count for the old
      // frame's last one.
      section = undefined
      declared.push({ iri: resolve(name), line: frame })
      return
    }
    const start = sectionStart.exec(content)
    if (start) section = start[1]
    // A rule, or an axiom about several entities.
    else if (/^[A-Z]\w*:/.test(content)) frame = undefined
    // After an axiom such as "DisjointClasses:" nothing is collected until the next frame starts.
    if (frame === undefined || !section || !MANCHESTER_REFERENCE_SECTIONS.has(section)) return
    // On a section's own line the values follow the colon; a further line counts if it is indented
    // by at least two blanks.
    const values = start ? start[2]! : /^\s{2,}\S/.test(content) ? content : ""
    for (const [word] of values.matchAll(words))
      if (!MANCHESTER_LINT_KEYWORDS.has(word) && !noName.test(word))
        referenced.push({ iri: resolve(word), line: frame })
  })
  return {
    declared,
    referenced,
    knownNamespaces: new Set([...prefixes.values(), ...(ontology ? [ontology] : [])]),
  }
}

/** Where the names of an ontology live whose IRI does not say it. */
export function ontologyNamespace(iri: string | undefined): string | undefined {
  // An IRI that already ends in "#" or "/" stays as it is, and undefined is passed through for a
  // text that names no ontology.
  return iri === undefined || /[#/]$/.test(iri) ? iri : `${iri}#`
}
