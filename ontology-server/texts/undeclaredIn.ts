import type { AxiomOf } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { parseStated } from "../owl/parseOntology.ts"
import { isBuiltIn } from "./isImplied.ts"

type Declaration = AxiomOf<"Declaration">

/** Which of some declarations a text leaves out. Its readers know what a name is from its use, while other programs take relations for annotations. */
export function undeclaredIn(
  text: Buffer,
  format: OntologyFormat,
  declarations: readonly Declaration[],
): readonly Declaration[] {
  const { ontology } = parseStated(text, format)
  return declarations.filter(each => !isBuiltIn(each, format) && ontology.variants(each).length === 0)
}
