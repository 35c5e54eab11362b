import type { AxiomChanges, Iri } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { replaceIris } from "../owl/replaceIri.ts"
import { findRenames } from "../texts/findRenames.ts"
import type { Renames } from "./ChangeSet.ts"
import type { MadeEdits } from "./makeEdits.ts"

/** So much has to be said of both names, the declaration included: else one class went and another came. */
const leastAlike = 2
/** Whoever gives everything other names has made another ontology, and comparing would take everybody's time. */
const mostRenames = 1_000

/** What somebody has renamed by editing the text, who only says what there is. All that was said has to be said of the new name. */
export function renamesInText(
  ontology: Ontology,
  { parts, made }: Pick<MadeEdits, "parts" | "made">,
): Renames {
  const [part, ...others] = parts
  const isTyped = part?.operations.some(({ operationType }) => operationType === "editSource")
  if (!isTyped || others.length > 0) return []
  const { added, removed } = made[0]!
  const numbers = (axioms: AxiomChanges["added"]) => axioms.map(axiom => ontology.table.find(axiom))
  const { names } = findRenames(ontology, { surplus: numbers(removed), missing: numbers(added) })
  if (names.size === 0 || names.size > mostRenames) return []
  const [former, latter] = [Ontology.of(removed), Ontology.of(added)]
  const isCertain = ([name]: readonly [Iri, Iri]) => {
    const said = former.naming(name)
    return said.length >= leastAlike && said.every(axiom => latter.has(replaceIris(axiom, names)))
  }
  return [...names].filter(isCertain)
}
