import type { Axiom, AxiomChanges, AxiomOf, CommentLine, EntityKind, Iri } from "../owl/axioms.ts"
import { withoutComments } from "../owl/comments.ts"
import { differenceOf } from "../owl/differenceOf.ts"
import { saysNothing, subjectsOf } from "../owl/entityBlocks.ts"
import { axiomFormats, type OntologyFormat } from "../owl/formats.ts"
import { Ontology } from "../owl/Ontology.ts"
import { mergedTerm } from "../owl/obo/mergedTerm.ts"
import { replacedByProperty } from "../owl/obo/oboTags.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { withoutEarlyReadings } from "./earlyReading.ts"
import { isByStanza, isImplied, isLeftOut, otherReading, saidByStanzas } from "./isImplied.ts"
import { headerOf } from "./rdfStatements.ts"
import { commentsIn } from "./readWithComments.ts"
import type { TextDifference } from "./TextBlock.ts"
import { keyOf } from "./TextComments.ts"

interface ReadBack extends TextDifference {
  /** Whom the difference is about. */
  readonly names: ReadonlySet<Iri>
}

/**
 * What a text says otherwise than the ontology; undefined when it cannot be read. What is misunderstood in it comes first, as far as
 * that is about the names that were edited `lately`: the others may follow.
 */
export function readBack(
  text: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
  lately: ReadonlySet<Iri> = new Set(),
): ReadBack | undefined {
  const said = read(text, format)
  if (!said) return undefined
  const { added, removed } = differenceFrom(said, format, ontology)
  const surplus = format === "obo" ? [...added, ...saidOfMerged(added, said, ontology)] : added
  const number = (axiom: Axiom) => ontology.table.intern(axiom)
  const misunderstood = findMisunderstood([...surplus, ...removed], ontology, said)
  const first = misunderstood.filter(({ entity }) => lately.has(entity))
  const undeclared = first.length > 0 ? first : misunderstood
  if (undeclared.length > 0)
    return {
      surplus: [],
      missing: undeclared.map(number),
      names: new Set(undeclared.map(({ entity }) => entity)),
    }
  const difference = { surplus: surplus.map(number), missing: removed.map(number) }
  const others = { surplus: surplus.map(axiom => said.table.find(axiom)), missing: [] }
  return {
    ...difference,
    names: new Set([...namesIn(ontology, difference, true), ...namesIn(said, others, true)]),
  }
}

/** A term that lives on as an alternative id needs no stanza any more: what that says by being there is too much as well. */
function saidOfMerged(surplus: readonly Axiom[], said: Ontology, ontology: Ontology): Axiom[] {
  const annotations = (of: Ontology, term: Iri) => of.find("AnnotationAssertion", "subject", term)
  const terms = new Set(surplus.flatMap(axiom => (axiom.type === "AnnotationAssertion" ? axiom.subject : [])))
  return [...terms].flatMap(term => {
    const left = annotations(ontology, term)
    const into = left.find(({ property }) => property === replacedByProperty)?.value
    if (typeof into !== "string") return []
    const merged = Ontology.of(mergedTerm(term, into))
    if (!left.every(axiom => merged.has(axiom))) return []
    return annotations(said, term).filter(axiom => isByStanza(axiom) && !ontology.has(axiom))
  })
}

/** What a text has said beyond the ontology, and what is missing there, without what its readers add by themselves and without comments. */
export function differenceFrom(said: Ontology, format: OntologyFormat, ontology: Ontology): AxiomChanges {
  const { added, removed } = withoutComments(differenceOf(ontology, said))
  const header = headerOf(ontology)?.iri
  const isReadBy = (other: Ontology, axiom: Axiom) => {
    const reading = otherReading(axiom, format, header)
    return reading !== undefined && other.has(reading)
  }
  /** In RDF notes stand beside an axiom, which is there only once: with them. */
  const isAlsoNoted = (axiom: Axiom) =>
    !axiomFormats.includes(format) && !("annotations" in axiom) && said.variants(axiom).length > 0
  const isIdle = (axiom: Axiom) =>
    saysNothing(ontology.table, ontology.table.bare(ontology.table.find(axiom)))
  const difference = {
    added: added.filter(axiom => !isImplied(axiom, format, ontology) && !isReadBy(ontology, axiom)),
    removed: removed.filter(
      axiom =>
        !isLeftOut(axiom, format, said) && !isReadBy(said, axiom) && !isAlsoNoted(axiom) && !isIdle(axiom),
    ),
  }
  return axiomFormats.includes(format) ? difference : withoutEarlyReadings(difference, ontology)
}

/**
 * Whether an earlier text will do again. What was only declared because a text in between had to say it, nobody misses: the
 * earlier one tells it in other ways.
 */
export function saysTheSame(text: Buffer, format: OntologyFormat, ontology: Ontology): boolean {
  const said = read(text, format)
  if (!said) return false
  const { added, removed } = differenceFrom(said, format, ontology)
  // The same change sets in another order may leave other comments.
  if (linesIn(commentsIn(text, format, said)) !== linesIn(ontology.axioms("Comment"))) return false
  const isByStanza = format === "obo" ? saidByStanzas(ontology) : () => false
  const isUsed = (axiom: Axiom) =>
    axiom.type === "Declaration" && !axiom.annotations && said.countUses(axiom.entity, axiom.kind) > 0
  return added.length === 0 && removed.every(axiom => isByStanza(axiom) || isUsed(axiom))
}

function linesIn(comments: Iterable<CommentLine>): string {
  return Array.from(comments, keyOf).sort().join("\n")
}

/** The comments that lead from one ontology to another. */
export function commentsBetween(before: Ontology, after: Ontology): AxiomChanges {
  return {
    added: [...after.axioms("Comment")].filter(line => !before.has(line)),
    removed: [...before.axioms("Comment")].filter(line => !after.has(line)),
  }
}

function read(text: Buffer, format: OntologyFormat): Ontology | undefined {
  try {
    return parseOntology(text, format).ontology
  } catch (error) {
    if (error instanceof SyntaxFault) return undefined
    throw error
  }
}

const typedKinds: readonly EntityKind[] = ["Class", "Datatype", "ObjectProperty", "DataProperty"]

/**
 * The declarations without which the text's readers take a name for something else: some texts leave it to other statements what a
 * name is, and these may be gone.
 */
function findMisunderstood(
  axioms: readonly Axiom[],
  ontology: Ontology,
  said: Ontology,
): AxiomOf<"Declaration">[] {
  const names = new Set<Iri>()
  for (const axiom of axioms)
    ontology.table.eachNameIn(ontology.table.intern(axiom), name => names.add(ontology.table.nameAt(name)))
  return [...names]
    .filter(name => !name.startsWith("_:") && !isStandardIri(name) && said.kindsOf(name).length > 0)
    .flatMap(entity =>
      typedKinds
        .filter(kind => ontology.countUses(entity, kind) > 0 && said.countUses(entity, kind) === 0)
        .map(kind => ({ type: "Declaration" as const, kind, entity })),
    )
}

/** The names that axioms are about; all that they name, when they are about none or were not found by these. */
export function namesIn(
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
  return names
}
