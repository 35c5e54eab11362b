import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { OntologyFigures } from "./ImportQueue.ts"

/** What is remembered of an ontology for the time when it is not open. */
export function figuresOf(open: OpenOntology): OntologyFigures {
  const header = OntologyHeader.of(open)
  const [ontologyIri] = header.statements("OntologyIri")
  const [versionIri] = header.statements("VersionIri")
  return {
    ...header.counts,
    tripleCount: header.tripleCount,
    topLevelClasses: open.entities.topLevelCount,
    ...(ontologyIri && { ontologyIri: ontologyIri.iri }),
    imports: header.statements("Import").map(({ iri }) => iri),
    ...(versionIri && { versionIri: versionIri.iri }),
  }
}
