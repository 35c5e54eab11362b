import type { AxiomChanges, Iri } from "../owl/axioms.ts"
import { differenceOf } from "../owl/differenceOf.ts"
import { subjectsOf } from "../owl/entityBlocks.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { atOnce } from "../timeSlices.ts"
import { findRenames } from "./findRenames.ts"
import { patchers } from "./patchers.ts"
import type { BlockText, TextDifference } from "./TextBlock.ts"
import { applyEdits, type TextEdit } from "./TextEdit.ts"

/** What is still missing after an edit is the edit of the next round. */
const mostRounds = 4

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
  const patcher = patchers[format]
  if (!patcher) return undefined
  let difference = split(ontology, changed)
  let names = namesIn(ontology, difference, false)
  let now = text
  const rounds: TextEdit[][] = []
  for (let round = 0; round < mostRounds; round++) {
    const edits = editsFor(atOnce(patcher(now)), ontology, difference, names)
    if (edits.length === 0) return undefined
    rounds.push(edits)
    now = applyEdits(now, edits)
    const said = read(now, format)
    if (!said) return undefined
    const { added, removed } = differenceOf(ontology, said)
    if (added.length === 0 && removed.length === 0) return rounds
    const number = said.table.find.bind(said.table)
    difference = {
      surplus: added.map(axiom => ontology.table.intern(axiom)),
      missing: removed.map(axiom => ontology.table.intern(axiom)),
    }
    names = new Set([
      ...namesIn(ontology, difference, true),
      ...namesIn(said, { surplus: added.map(number), missing: [] }, true),
    ])
  }
  return undefined
}

function editsFor(
  blocks: BlockText,
  ontology: Ontology,
  difference: TextDifference,
  names: ReadonlySet<Iri>,
): TextEdit[] {
  const renames = findRenames(ontology, difference)
  const renaming = renames.size > 0 ? blocks.rename(renames) : []
  return renaming.length > 0 ? renaming : blocks.edit(difference, names, ontology)
}

function split(ontology: Ontology, changed: Iterable<number>): TextDifference {
  const surplus: number[] = []
  const missing: number[] = []
  for (const axiom of changed) (ontology.isStated(axiom) ? missing : surplus).push(axiom)
  return { surplus, missing }
}

/** The names that axioms are about; all that they name, when they are about none or were not found by these. */
function namesIn(
  ontology: Ontology,
  { surplus, missing }: TextDifference,
  isThorough: boolean,
): ReadonlySet<Iri> {
  const { table } = ontology
  const names = new Set<Iri>()
  const waiting = [...surplus, ...missing]
  const add = (node: number) => {
    const name = table.nameAt(node)
    if (names.has(name)) return
    names.add(name)
    // It may have no name in the text, only a place in what is said about others.
    if (name.startsWith("_:")) waiting.push(...ontology.nodesNaming(node))
  }
  for (let axiom = waiting.pop(); axiom !== undefined; axiom = waiting.pop()) {
    const subjects = subjectsOf(table, table.bare(axiom))
    subjects.forEach(add)
    if (subjects.length === 0 || isThorough)
      table.eachNameIn(axiom, node => {
        if (!isStandardIri(table.nameAt(node))) add(node)
      })
  }
  const [header] = ontology.axioms("OntologyIri")
  if (header) names.add(header.iri)
  return names
}

export function saysTheSame(text: Buffer, format: OntologyFormat, ontology: Ontology): boolean {
  const said = read(text, format)
  return said !== undefined && isNothing(differenceOf(ontology, said))
}

function isNothing({ added, removed }: AxiomChanges): boolean {
  return added.length === 0 && removed.length === 0
}

function read(text: Buffer, format: OntologyFormat): Ontology | undefined {
  try {
    return parseOntology(text, format).ontology
  } catch (error) {
    if (error instanceof SyntaxFault) return undefined
    throw error
  }
}
