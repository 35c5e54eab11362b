import { kindOf } from "../owl/AxiomTable.ts"
import type { Iri } from "../owl/axioms.ts"
import { hasComments, type OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { atOnce } from "../timeSlices.ts"
import { findRenames } from "./findRenames.ts"
import { isImplied } from "./isImplied.ts"
import { isProved } from "./isProved.ts"
import { patchers } from "./patchers.ts"
import { placeComments } from "./placeComments.ts"
import { namesIn, readBack } from "./readBack.ts"
import { renamePrefixes } from "./renamePrefixes.ts"
import type { BlockText, TextDifference } from "./TextBlock.ts"
import { TextComments } from "./TextComments.ts"
import { applyEdits, type TextEdit, withoutOverlaps } from "./TextEdit.ts"

const COMMENT = kindOf("Comment")
const PREFIX = kindOf("Prefix")
/** What is still missing after an edit is the edit of the next round. */
const mostRounds = 4
/** Longer texts are only read as a whole when their edited blocks do not prove an edit. */
const shortText = 300_000

/**
 * The edits, round after round, that make the text of an ontology's file say what the ontology says, and leave all else as it
 * is. `changed` are the numbers of the axioms in which the two differ. Undefined when the result cannot be proved: then the text
 * has to be written anew.
 */
export function patchText(
  text: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
  changed: Iterable<number>,
): TextEdit[][] | undefined {
  const difference = split(ontology, changed)
  const rounds = isSame(difference)
    ? []
    : patchRounds(text, format, ontology, difference, namesIn(ontology, difference, false))
  return rounds && withComments(rounds, text, format, ontology)
}

/** Comments come and go with the ontology, and what was edited may have taken some along. */
function withComments(
  rounds: TextEdit[][],
  text: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
): TextEdit[][] {
  const patcher = patchers[format]
  if (!patcher || !hasComments(format)) return rounds
  const now = atOnce(patcher(rounds.reduce(applyEdits, text)))
  const edits = placeComments(now, new TextComments(now, ontology), ontology)
  return edits.length > 0 ? [...rounds, edits] : rounds
}

/** Adds what a text that was written from the ontology does not say, such as what its readers would misunderstand. */
export function completeText(text: Buffer, format: OntologyFormat, ontology: Ontology): Buffer {
  return (
    bringUpToDate(text, format, ontology) ?? withComments([], text, format, ontology).reduce(applyEdits, text)
  )
}

/** Makes any text of an ontology say what the ontology says; undefined when that cannot be proved. */
export function bringUpToDate(text: Buffer, format: OntologyFormat, ontology: Ontology): Buffer | undefined {
  const left = readBack(text, format, ontology)
  if (!left) return undefined
  const rounds = isSame(left) ? [] : patchRounds(text, format, ontology, left, left.names)
  return rounds && withComments(rounds, text, format, ontology).reduce(applyEdits, text)
}

function patchRounds(
  text: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
  first: TextDifference,
  about: ReadonlySet<Iri>,
): TextEdit[][] | undefined {
  const patcher = patchers[format]
  if (!patcher) return undefined
  let blocks = atOnce(patcher(text))
  let names = about
  let now = text
  const rounds: TextEdit[][] = []
  const isPrefix = (axiom: number) => ontology.table.nodes.kind(axiom) === PREFIX
  const isKept = (axiom: number) => isPrefix(axiom) && isImplied(ontology.read(axiom), format, ontology)
  const prefixes = first.missing.filter(isPrefix)
  if (prefixes.length > 0) {
    // What else is new can then be called by them.
    const renaming = renamePrefixes(text, format, ontology, first)
    const edits =
      renaming.length > 0 ? renaming : blocks.edit({ surplus: [], missing: prefixes }, new Set(), ontology)
    rounds.push(edits)
    now = applyEdits(now, edits)
    blocks = atOnce(patcher(now))
  }
  let difference: TextDifference = {
    surplus: first.surplus.filter(axiom => !isKept(axiom)),
    missing: first.missing.filter(axiom => !isPrefix(axiom)),
  }
  for (let round = 0; round < mostRounds; round++) {
    const { edits, isCertain } = editsFor(blocks, format, ontology, difference, names)
    // Some texts have to say what nobody wants in them, or can't say what is missing. Others say it in another way.
    if (edits.length === 0 && round > 0) return undefined
    if (edits.length > 0) rounds.push(edits)
    if (edits.length > 0 && rounds.length === 1 && text.length > shortText && isCertain()) return rounds
    now = applyEdits(now, edits)
    const left = readBack(now, format, ontology, names)
    if (!left) return undefined
    if (isSame(left)) return rounds
    difference = left
    names = left.names
    blocks = atOnce(patcher(now))
  }
  return undefined
}

function isSame(left: TextDifference | undefined): boolean {
  return left !== undefined && left.surplus.length === 0 && left.missing.length === 0
}

/** The edits for a few changes of a long text, when its edited blocks prove them: quick enough to wait for. */
export function patchBlocks(
  blocks: BlockText,
  format: OntologyFormat,
  ontology: Ontology,
  changed: Iterable<number>,
): TextEdit[] | undefined {
  const isLeftOut = (axiom: number) => [COMMENT, PREFIX].includes(ontology.table.nodes.kind(axiom))
  if ([...changed].some(isLeftOut)) return undefined
  const difference = split(ontology, changed)
  const names = namesIn(ontology, difference, false)
  const { edits, isCertain } = editsFor(blocks, format, ontology, difference, names)
  return edits.length > 0 && !takesComments(blocks, edits, names) && isCertain() ? edits : undefined
}

/** Whether edits cut out more comments than those that name what is edited. */
function takesComments({ outline }: BlockText, edits: readonly TextEdit[], names: ReadonlySet<Iri>): boolean {
  const isTitle = ({ text }: { readonly text: string }) =>
    [...names].some(name => outline.isTitle(text, name))
  return edits.some(({ removed }) =>
    outline.signs.find(Buffer.from(removed)).some(({ lines }) => !lines.every(isTitle)),
  )
}

interface Attempt {
  readonly edits: TextEdit[]
  /** Whether they are all that the text needs, as far as that can be told without reading it. */
  readonly isCertain: () => boolean
}

function editsFor(
  blocks: BlockText,
  format: OntologyFormat,
  ontology: Ontology,
  difference: TextDifference,
  names: ReadonlySet<Iri>,
): Attempt {
  const { names: renames, isAll } = findRenames(ontology, difference)
  const renaming = renames.size > 0 ? blocks.rename(renames) : []
  const edits = renaming.length > 0 ? renaming : withoutOverlaps(blocks.edit(difference, names, ontology))
  const isRenamed = renaming.length > 0 && isAll && !blocks.hidesNames
  return {
    edits,
    isCertain: () => isRenamed || isProved(blocks, edits, format, ontology, difference, names),
  }
}

/** What the blocks of a text have to say otherwise; `placeComments` sees to the rest. */
export function split(ontology: Ontology, changed: Iterable<number>): TextDifference {
  const surplus: number[] = []
  const missing: number[] = []
  for (const axiom of changed)
    if (ontology.table.nodes.kind(axiom) !== COMMENT)
      (ontology.isStated(axiom) ? missing : surplus).push(axiom)
  return { surplus, missing }
}
