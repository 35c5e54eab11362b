import { isRecord } from "../../protocol/checks.ts"
import { type Axiom, type AxiomChanges, type CommentLine, type Iri, wholeFile } from "./axioms.ts"
import type { Ontology } from "./Ontology.ts"
import { isStandardIri } from "./vocabulary.ts"

/** What the notes of a line say that stood above everything else in its text. */
export const inHead = "head"
/** What they begin with when the line before it belongs to the same comment. */
export const inComment = "in "

/** What changes do beside comments. */
export function withoutComments({ added, removed }: AxiomChanges): AxiomChanges {
  const isSaid = ({ type }: Axiom) => type !== "Comment"
  return { added: added.filter(isSaid), removed: removed.filter(isSaid) }
}

/** Changes without comments about entities of which nothing else is said: others have deleted these meanwhile. */
export function withoutLostComments(ontology: Ontology, { added, removed }: AxiomChanges): AxiomChanges {
  if (!added.some(({ type }) => type === "Comment")) return { added, removed }
  const { table } = ontology
  const named = new Set<number>()
  for (const axiom of added)
    if (axiom.type !== "Comment") table.eachNameIn(table.intern(axiom), name => named.add(name))
  const isThere = (entity: Iri) =>
    entity === wholeFile ||
    isStandardIri(entity) ||
    named.has(table.findName(entity)) ||
    ontology.isNamedBeside(table.findName(entity), new Set())
  return { added: added.filter(axiom => axiom.type !== "Comment" || isThere(axiom.subject)), removed }
}

/** The comments for the head of a new text, each with its lines. */
export function headComments(ontology: Ontology): readonly (readonly string[])[] {
  const comments: string[][] = []
  if (ontology.count("Comment") === 0) return comments
  for (const { subject, text, near = "" } of ontology.axioms("Comment")) {
    if (subject !== wholeFile || !near.split("\n").includes(inHead)) continue
    const last = near.startsWith(inComment) ? comments.at(-1) : undefined
    if (last) last.push(text)
    else comments.push([text])
  }
  return comments
}

/** The same for formats whose comments go from "#" to the end of the line. */
export function headLines(ontology: Ontology, write = hashLine): string {
  return headComments(ontology)
    .flat()
    .map(text => `${write(text)}\n`)
    .join("")
}

export function hashLine(text: string): string {
  return text === "" || text.startsWith("#") ? `#${text}` : `# ${text}`
}

/** What logs call the comment above everything else, from when ontologies knew no others. */
interface FormerComment {
  readonly type: "HeadComment"
  readonly text: string
}

export function isFormerComment(part: unknown): part is FormerComment {
  return isRecord(part) && part.type === "HeadComment" && typeof part.text === "string"
}

export function linesOf({ text }: FormerComment): CommentLine[] {
  const copies = new Map<string, number>()
  return text.split("\n").map((line, index, lines) => {
    const copy = (copies.get(line) ?? 0) + 1
    const above = lines[index - 1]
    const near = above === undefined ? inHead : `after ${copies.get(above)} ${above}\n${inHead}`
    copies.set(line, copy)
    return { type: "Comment", subject: wholeFile, text: line, copy, near }
  })
}
