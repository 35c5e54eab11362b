import type { OntologyFigures } from "./ImportQueue.ts"
import { OntologyHeader } from "./OntologyHeader.ts"
import type { OpenOntology } from "./OpenOntology.ts"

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
