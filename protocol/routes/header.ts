import type { Edited } from "./answers.ts"
import type { EntityCounts } from "./opening.ts"

/** What an ontology says about itself. */
export interface HeaderRoutes {
  "GET /api/ontology/metadata/{pid}": { answer: OntologyMetadata }
  "GET /api/ontology/metadata/{shared}/timestamp": { answer: { updatedAt: string } }

  "GET /api/ontology/metadata/{pid}/annotations": { answer: { data: readonly HeaderAnnotation[] } }
  "POST /api/ontology/metadata/{pid}/annotations": {
    body: LiteralTags & { propertyIri: string; value: string }
    answer: Edited
  }
  "PUT /api/ontology/metadata/{pid}/annotations": {
    body: LiteralTags & {
      propertyIri: string
      originalPropertyIri?: string
      oldValue: string
      /** Its language or datatype. With it, the tags that are sent are the new ones in full. */
      oldDatatype?: string
      newValue: string
    }
    answer: Edited
  }
  "DELETE /api/ontology/metadata/{pid}/annotations": {
    query: LiteralTags & { propertyIri: string; value: string }
    answer: Edited
  }

  /** Other ontologies that import this one follow its new IRI, where the asker may edit them. */
  "PUT /api/ontology/metadata/{pid}/iri": {
    body: { ontologyIri: string; versionIri?: string }
    answer: Edited & {
      updatedImports: readonly MovedImport[]
      skippedImports: readonly (MovedImport & { owner: string; reason: string })[]
    }
  }

  "GET /api/ontology/metadata/{pid}/imports": { answer: { data: readonly string[] } }
  "POST /api/ontology/metadata/{pid}/imports": {
    body: { importIri: string }
    answer: Edited & { resolution: ImportOutcome }
  }
  "DELETE /api/ontology/metadata/{pid}/imports": { query: { importIri: string }; answer: Edited }
  "GET /api/ontology/metadata/{pid}/imports/closure": {
    answer: { closure: Readonly<Record<string, readonly ImportClosureNode[]>> }
  }

  "GET /api/ontology/metadata/{pid}/prefixes": { answer: { data: readonly PrefixMapping[] } }
  "POST /api/ontology/metadata/{pid}/prefixes": {
    body: { prefix: string; iri: string; oldPrefix?: string }
    answer: Edited
  }
  "DELETE /api/ontology/metadata/{pid}/prefixes": { query: { prefix?: string }; answer: Edited }

  /** Class axioms that are about no single class. */
  "GET /api/ontology/metadata/{pid}/gci": { answer: { data: readonly GeneralClassAxiom[] } }
  "POST /api/ontology/metadata/{pid}/gci": { body: { subClass: string; superClass: string }; answer: Edited }
  "PUT /api/ontology/metadata/{pid}/gci/{index}": {
    body: { subClass: string; superClass: string; oldValue: string }
    answer: Edited
  }
  "DELETE /api/ontology/metadata/{pid}/gci": { query: { value: string }; answer: Edited }
  "POST /api/ontology/{pid}/expression/add-gca": {
    body: { subClassExpression: string; superClassExpression: string }
    answer: Edited
  }
}

interface LiteralTags {
  readonly language?: string
  readonly datatype?: string
}

/** How many axioms there are of single types. */
export type AxiomTypeCount = `${
  | "declaration"
  | "subClassOf"
  | "equivalentClasses"
  | "disjointClasses"
  | "subObjectPropertyOf"
  | "inverseObjectProperties"
  | `${"object" | "data"}Property${"Domain" | "Range" | "Assertion"}`
  | "classAssertion"
  | "annotationAssertion"}AxiomCount`

export interface OntologyMetadata extends EntityCounts, Readonly<Record<AxiomTypeCount, number>> {
  readonly ontologyIRI?: string
  readonly versionIRI?: string
  readonly filename: string
  readonly annotations: readonly HeaderAnnotation[]
  readonly prefixes: readonly PrefixMapping[]
  readonly imports: readonly string[]
  readonly axioms: readonly GeneralClassAxiom[]
  readonly importResolution: ImportResolution
  readonly updatedAt: string
  /** What people should know about how the ontology is kept. */
  readonly warnings: readonly string[]
  readonly sourceVersion: number
  readonly axiomCount: number
  readonly logicalAxiomCount: number
  readonly datatypeCount: number
  readonly importsCount: number
  readonly prefixCount: number
  readonly tripleCount: number
}

export interface HeaderAnnotation {
  /** Both names of the property's IRI. */
  readonly propertyIri: string
  readonly property: string
  readonly value: string
  readonly language?: string
  /** The language, when there is one. */
  readonly datatype?: string
}

export interface PrefixMapping {
  readonly prefix: string
  readonly namespace: string
}

export interface GeneralClassAxiom {
  readonly id: string
  readonly value: string
  readonly subClass: string
  readonly superClass: string
  readonly type: "SubClassOf" | "EquivalentClasses" | "DisjointClasses"
}

/** The imports whose content is there, those of which only the IRI is known, and the reasons of the others. */
export interface ImportResolution {
  readonly loaded: readonly string[]
  readonly declaredOnly: readonly string[]
  readonly failed: Readonly<Record<string, string>>
  /** They took so long to read that lists may lack the names which they give. The answer with their closure waits for them. */
  readonly isLate?: boolean
}

/** What became of an import that has just been declared. */
export interface ImportOutcome {
  readonly status: "loaded" | "declaredOnly" | "tooLarge" | "failed"
  readonly tripleCount?: number
  readonly reason?: string
}

export interface ImportClosureNode {
  readonly iri: string
  readonly children: readonly ImportClosureNode[]
}

interface MovedImport {
  readonly name: string
  readonly projectId: string
}
