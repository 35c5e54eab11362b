import { localName } from "../indexes/EntityIndex.ts"
import type { AxiomChanges, Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { writeOntology } from "../owl/writeOntology.ts"
import { UnwritableFault } from "../owl/xmlText.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { SourceText } from "../store/SourceTexts.ts"
import type { TextRange } from "../texts/comments.ts"
import { namesIn } from "../texts/readBack.ts"
import type { TextDifference } from "../texts/TextBlock.ts"
import { withoutOverlaps } from "../texts/TextEdit.ts"
import { KeptText } from "./KeptText.ts"
import type { PlacedEdit } from "./placeEdits.ts"

/** Where something new will stand, and whom it is about. */
interface NewPlace {
  readonly line: number
  readonly subjects: readonly Iri[]
}

/**
 * The lines, counted from 0, on which edits will be found once they are applied. What is applied is a difference of axioms, for which
 * each text has a place of its own. `after` is the ontology with the changes.
 */
export async function finalLines(
  open: OpenOntology,
  text: KeptText,
  edits: readonly PlacedEdit[],
  { added, removed }: AxiomChanges,
  after: Ontology,
): Promise<readonly number[]> {
  if (edits.every(({ lineCount }) => lineCount > 0)) return edits.map(({ startLine }) => startLine)
  const numbered = (axioms: AxiomChanges["added"]) => axioms.map(axiom => after.table.find(axiom))
  const difference = { missing: numbered(added), surplus: numbered(removed) }
  const places =
    text.format === open.format
      ? placesInFile(text, difference, after)
      : await placesAnew(text, difference, after)
  return edits.map(({ startLine, lineCount, newText }) => {
    if (lineCount > 0) return startLine
    // Its own name comes first in a statement.
    const [first] = places
      .flatMap(({ line, subjects }) => subjects.map(iri => ({ line, at: newText.indexOf(localName(iri)) })))
      .filter(({ at }) => at >= 0)
      .toSorted((one, other) => one.at - other.at)
    // A line of a statement need not name it.
    const [nearest] = places.toSorted(
      (one, other) => Math.abs(one.line - startLine) - Math.abs(other.line - startLine),
    )
    return (first ?? nearest)?.line ?? startLine
  })
}

/** The file's own text is only edited. */
function placesInFile(text: KeptText, difference: TextDifference, after: Ontology): readonly NewPlace[] {
  const names = namesIn(after, difference, false)
  const edits = withoutOverlaps(text.blocks?.edit(difference, names, after) ?? [])
  return edits.map(({ at, added }) => {
    // Behind the end of what stands there.
    const before = /^[\s;,.]*/.exec(added)![0]
    const line = text.lineAt(at) + before.split("\n").length - 1
    const around = text.blocks?.blocksAbout({ start: at - 1, end: at }, after).map(({ subject }) => subject)
    const subjects = [...names].filter(iri => added.includes(localName(iri)) || around?.includes(iri))
    return { line, subjects }
  })
}

/** All others are written anew. */
async function placesAnew(
  { format, sourceVersion }: KeptText,
  difference: TextDifference,
  after: Ontology,
): Promise<readonly NewPlace[]> {
  try {
    const source = await SourceText.of(await writeOntology(after, format), sourceVersion)
    const text = await KeptText.of(source, format)
    return newParts(text, difference.missing, after).flatMap(({ subject, ...part }) =>
      text.linesOf([part]).map(({ startLine: line }) => ({ line, subjects: [subject] })),
    )
  } catch (error) {
    // The format cannot say it: nothing will stand there.
    if (error instanceof UnwritableFault) return []
    throw error
  }
}

/** The parts of a text that say some axioms: whole blocks, where these say nothing else. */
export function newParts(
  text: KeptText,
  added: readonly number[],
  ontology: Ontology,
): readonly (TextRange & { readonly subject: Iri })[] {
  const isAdded = new Set(added)
  const blocks =
    text.blocks?.blocksAbout(namesIn(ontology, { surplus: [], missing: added }, false), ontology) ?? []
  return blocks.flatMap(({ subject, start, end, pieces }) => {
    const fresh = pieces.filter(({ axioms }) => axioms.some(axiom => isAdded.has(axiom)))
    const parts = fresh.length > 0 && fresh.length === pieces.length ? [{ start, end }] : fresh
    return parts.map(part => ({ start: part.start, end: part.end, subject }))
  })
}
