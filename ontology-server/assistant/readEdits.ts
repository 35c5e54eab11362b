import type { Axiom, AxiomChanges, AxiomOf, Iri } from "../owl/axioms.ts"
import { axiomFormats, type OntologyFormat } from "../owl/formats.ts"
import { inPairs } from "../owl/inPairs.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { namesIn } from "../texts/readBack.ts"
import { statedIn } from "../texts/statedIn.ts"
import type { BlockText, TextBlock } from "../texts/TextBlock.ts"
import { applyEdits, rangesWith, type TextEdit } from "../texts/TextEdit.ts"
import type { KeptText } from "./KeptText.ts"
import { commentsBetween, readWhole } from "./readWhole.ts"

/** What is said of these stands in several places of a text, or changes what everything else means. */
const farReaching: Readonly<Partial<Record<OntologyFormat, RegExp>>> = {
  turtle: /_:|swrl|(?:^|\s)@?(?:prefix\s+[^\s:]*:|base)\s*</i,
  rdfxml: /nodeID|swrl|xmlns|xml:base/i,
  owlxml: /<(?:\w+:)?(?:Prefix|Import)\b/,
  manchester: /^[^\S\n]*(?:Prefix|Ontology|Import):/m,
  functional: /^[^\S\n]*(?:Prefix|Annotation|Import)\s*\(/m,
}
/** Lines that begin with "#|" say something in Manchester syntax. */
const isComment = /<!--|#/
const comment = /<!--[\s\S]*?-->|#(?!\|).*/g

/**
 * What edits of a text change in what it says. Only the statements that they touch are read, as they were and as they are;
 * where that is not enough, all of it. `now` is the ontology as it stands, `stored` the format of its file. What the text names
 * without declaring it gets no declaration. Throws a `SyntaxFault` when the edited text cannot be read.
 */
export async function readEdits(
  text: KeptText,
  edits: readonly TextEdit[],
  now: Ontology,
  stored: OntologyFormat,
): Promise<AxiomChanges> {
  const { bytes, format } = text
  // Other formats do not keep them.
  const hasComments = format === stored && edits.some(({ removed, added }) => isComment.test(removed + added))
  const { added, removed } =
    readTouched(text, edits, now, hasComments) ??
    (await readWhole(bytes, applyEdits(bytes, edits), format, hasComments))
  const pairs = axiomFormats.includes(stored) ? added : added.flatMap(inPairs)
  return { added: pairs.filter(axiom => !now.has(axiom)), removed }
}

function readTouched(
  text: KeptText,
  edits: readonly TextEdit[],
  now: Ontology,
  hasComments: boolean,
): AxiomChanges | undefined {
  const { blocks, bytes, format } = text
  const isFar = farReaching[format]
  if (!blocks || !isFar) return undefined
  // In Manchester syntax a frame goes on until the next one begins.
  const startOf = (at: number) => (format === "manchester" ? (signBefore(text, at) ?? at) : at)
  const touched = edits.flatMap(({ at, removed }) =>
    blocks.blocksAbout({ start: startOf(at), end: at + Buffer.byteLength(removed) }, now),
  )
  // Where a comment stands is told by those around it.
  const spaces = hasComments
    ? edits.map(({ at, removed }) => ({
        start: (signBefore(text, at) ?? -1) + 1,
        end: at + Buffer.byteLength(removed),
      }))
    : []
  const regions = rangesWith(edits, [...touched, ...spaces]).map(({ start, end, inside }) => {
    const part = bytes.subarray(start, end)
    return { at: start, removed: part.toString(), added: applyEdits(part, inside).toString() }
  })
  const isNear = regions.every(
    ({ at, removed, added }) =>
      !isFar.test(removed) &&
      !isFar.test(added) &&
      isBlank(outside(touched, at, bytes.subarray(at, at + Buffer.byteLength(removed)))) &&
      (!isBlank(removed) || isBesideBlock(text, blocks, at, now)),
  )
  if (!isNear) return undefined
  try {
    // A comment belongs to what stands right below it.
    const below = hasComments ? edits.flatMap(edit => blockBelow(text, blocks, edit, now)) : []
    const { before, after } = blocks.excerpt(regions, subjectsOf([...touched, ...below], now), new Set(), now)
    const said = statedIn(before, format, now)
    const says = statedIn(after, format, now)
    const added = [...says].filter(axiom => !said.has(axiom)).map(axiom => now.read(axiom))
    const removed = [...said].filter(axiom => !says.has(axiom)).map(axiom => now.read(axiom))
    const comments = hasComments ? commentsBetween(before, after, format, now) : { added: [], removed: [] }
    return {
      added: [...added, ...comments.added],
      removed: [...removed, ...forgotten(blocks, { added, removed }, says, now), ...comments.removed],
    }
  } catch (error) {
    // Read as a whole, the text tells on which line it is wrong.
    if (error instanceof SyntaxFault) return undefined
    throw error
  }
}

/** What stands between the blocks of a region. */
function outside(blocks: readonly TextBlock[], at: number, region: Buffer): string {
  const rest = Buffer.from(region)
  for (const { start, end } of blocks)
    if (start >= at && end <= at + rest.length) rest.fill(32, start - at, end - at)
  return rest.toString()
}

function isBlank(space: string): boolean {
  return space.replace(comment, "").trim() === ""
}

/** Whether new statements may stand here: not in the middle of the head, and not behind the end. */
function isBesideBlock(text: KeptText, blocks: BlockText, at: number, now: Ontology): boolean {
  const before = signBefore(text, at)
  const isBehind =
    before !== undefined && blocks.blocksAbout({ start: before, end: before + 1 }, now).length > 0
  return isBehind || blockBelow(text, blocks, { at, removed: "" }, now).length > 0
}

/** The block that begins below an edit, with nothing but space and comments between. */
function blockBelow(
  text: KeptText,
  blocks: BlockText,
  { at, removed }: Pick<TextEdit, "at" | "removed">,
  now: Ontology,
): readonly TextBlock[] {
  let line = text.lineAt(at + Buffer.byteLength(removed))
  while (line < text.lineCount && isBlank(text.lines(line, 1))) line++
  if (line === text.lineCount) return []
  const start = text.startOf(line) + /^\s*/.exec(text.lines(line, 1))![0].length
  return blocks.blocksAbout({ start, end: start + 1 }, now)
}

/** The last place before a line that is neither space nor comment. */
function signBefore(text: KeptText, at: number): number | undefined {
  let line = text.lineAt(at) - 1
  while (line >= 0 && isBlank(text.lines(line, 1))) line--
  return line < 0 ? undefined : text.startOf(line) + Buffer.byteLength(text.lines(line, 1).trimEnd()) - 1
}

/** What the blocks are about, whether they say so at their beginning or not. */
function subjectsOf(blocks: readonly TextBlock[], now: Ontology): ReadonlySet<Iri> {
  const nameless = blocks.filter(({ subject }) => subject === "")
  const told = nameless.flatMap(({ pieces }) => pieces.flatMap(({ axioms }) => axioms))
  const subjects = blocks.map(({ subject }) => subject).filter(subject => subject !== "")
  return new Set([...subjects, ...namesIn(now, { surplus: told, missing: [] }, false)])
}

/** The declarations of what the text has named without one, and names no more: they came with the name and go with it. */
function forgotten(
  blocks: BlockText,
  { added, removed }: AxiomChanges,
  says: ReadonlySet<number>,
  now: Ontology,
): Axiom[] {
  const gone = new Set(removed.map(axiom => now.table.find(axiom)))
  const kept = new Set<number>()
  for (const axiom of added) now.table.eachNameIn(now.table.intern(axiom), name => kept.add(name))
  const named = new Set<number>()
  for (const axiom of gone) now.table.eachNameIn(axiom, name => named.add(name))
  return [...named].flatMap(name => {
    const entity = now.table.nameAt(name)
    if (kept.has(name) || isStandardIri(entity) || entity.startsWith("_:")) return []
    const declarations = entityKinds
      .map((kind): AxiomOf<"Declaration"> => ({ type: "Declaration", kind, entity }))
      .filter(axiom => now.has(axiom) && !gone.has(now.table.find(axiom)))
    const numbers = declarations.map(axiom => now.table.find(axiom))
    if (numbers.length === 0 || now.isNamedBeside(name, new Set([...gone, ...numbers]))) return []
    const stated = new Set([
      ...says,
      ...blocks
        .blocksAbout(new Set([entity]), now)
        .flatMap(({ pieces }) => pieces.flatMap(({ axioms }) => axioms)),
    ])
    return declarations.filter((_, index) => !stated.has(numbers[index]!))
  })
}
