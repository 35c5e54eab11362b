import { kindOf } from "../owl/AxiomTable.ts"
import type { EntityKind, Iri } from "../owl/axioms.ts"
import { subjectIn } from "../owl/entityBlocks.ts"
import { axiomFormats, type OntologyFormat } from "../owl/formats.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { isBuiltIn, isImplied } from "./isImplied.ts"
import { mostNames } from "./mentioning.ts"
import { isOfHeader } from "./rdfStatements.ts"
import { isReadInParts, statedIn } from "./statedIn.ts"
import type { BlockText, TextDifference } from "./TextBlock.ts"
import type { TextEdit } from "./TextEdit.ts"

const DECLARATION = kindOf("Declaration")
/** The text itself must say of these what they are, unless they are used as such elsewhere. */
const typedKinds: readonly EntityKind[] = ["Class", "Datatype", "ObjectProperty", "DataProperty"]
/** They stand in no block. */
const unread: ReadonlySet<number> = new Set((["Prefix", "OntologyIri", "VersionIri"] as const).map(kindOf))

/**
 * Whether some edits of a long text change what it says by just this difference, told from the blocks about the names in it. That is
 * seldom enough when the text leaves it to its readers what a name is: then all of it has to be read.
 */
export function isProved(
  blocks: BlockText,
  edits: readonly TextEdit[],
  format: OntologyFormat,
  ontology: Ontology,
  { surplus, missing }: TextDifference,
  which: ReadonlySet<Iri>,
): boolean {
  const { table } = ontology
  // Axioms say themselves what they name, RDF leaves it to declarations.
  const tellsKinds = axiomFormats.includes(format)
  const axioms = [...surplus, ...missing]
  if (!isReadInParts(format) || axioms.some(axiom => unread.has(table.nodes.kind(axiom)))) return false
  // RDF may tell such an axiom by nodes that name nothing, which are not found by its names.
  const isGeneral = (axiom: number) => !isOfHeader(ontology, axiom) && subjectIn(ontology, axiom) < 0
  if (!tellsKinds && axioms.some(isGeneral)) return false
  const names = new Set<number>()
  for (const axiom of axioms)
    table.eachNameIn(axiom, name => {
      const iri = table.nameAt(name)
      if (!isStandardIri(iri)) names.add(name)
    })
  const iris = [...names].map(name => table.nameAt(name))
  // Only its own declaration can still say what such a name is.
  const isLonely = (iri: Iri) => entityKinds.some(kind => ontology.countUses(iri, kind) === 1)
  const about = tellsKinds ? new Set([...which, ...iris.filter(isLonely)]) : which
  // All of it is read, then.
  if (tellsKinds && about.size > mostNames) return false
  const { before, after } = blocks.excerpt(edits, about, new Set(tellsKinds ? [] : iris), ontology)
  const [said, says] = [before, after].map(part => readQuietly(part, format, ontology))
  if (!said || !says) return false
  const isNew = new Set(missing)
  const isGone = new Set(surplus)
  return (
    missing.every(axiom => says.has(axiom) && !said.has(axiom)) &&
    surplus.every(axiom => said.has(axiom) && !says.has(axiom)) &&
    [...says].every(
      axiom => said.has(axiom) || isNew.has(axiom) || isImplied(ontology.read(axiom), format, ontology),
    ) &&
    [...said].every(
      axiom => says.has(axiom) || isGone.has(axiom) || isBuiltIn(ontology.read(axiom), format),
    ) &&
    [...names].every(name => isKnown(name, says))
  )

  function isKnown(name: number, says: ReadonlySet<number>): boolean {
    return entityKinds.every(kind => {
      const declaration = table.nodes.find(DECLARATION, [table.text(kind), name])
      if (!typedKinds.includes(kind))
        return (
          declaration < 0 ||
          !ontology.isStated(declaration) ||
          says.has(declaration) ||
          ontology.countUses(table.nameAt(name), kind) > 1
        )
      if (!ontology.isUsedAs(name, kind)) return !says.has(declaration)
      return (
        says.has(declaration) ||
        ((kind === "Class" || tellsKinds) && ontology.countUses(table.nameAt(name), kind) > 1)
      )
    })
  }
}

/** Nothing for what cannot be read: that proves nothing, and must not keep anybody from the text. */
function readQuietly(
  part: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
): ReadonlySet<number> | undefined {
  try {
    return statedIn(part, format, ontology)
  } catch (error) {
    if (error instanceof SyntaxFault) return undefined
    throw error
  }
}
