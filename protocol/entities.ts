/** What the server tells of an ontology's entities, and the page shows. */

/** The kinds of entities as axiom rows, links and marks name them. */
export type EntityWord =
  "class" | "objectProperty" | "dataProperty" | "individual" | "datatype" | "annotationProperty"

/** An entity that a text names. */
export interface NamedEntity {
  readonly iri: string
  readonly type: EntityWord
  /** Tells it from others of the same name. */
  readonly label: string
}

/** What the texts of a record stand for: an entity by its IRI, and the names inside expressions. */
export type TextNames = Readonly<Record<string, NamedEntity>>

/** A literal of an annotation with all that its text alone does not tell. */
export interface AnnotationLiteral {
  readonly property: string
  readonly value: string
  readonly language?: string
  readonly datatype?: string
  /** Set where the datatype is `xsd:anyURI`, which otherwise stands for an IRI or a node without a name. */
  readonly valueType?: "literal"
}

/** What is said about an entity. */
export interface Annotations {
  /** By the IRI of the property; a list when the property has several values. */
  readonly annotations: Readonly<Record<string, string | readonly string[]>>
  readonly annotationLiterals: readonly AnnotationLiteral[]
  /** By the IRI of the property: its label, where it has one. */
  readonly annotationNames?: Readonly<Record<string, string>>
}

/** An entity where no more than its name is needed. */
export interface EntityName {
  readonly id: string
  readonly label: string
}

/** One row of the class editor. */
export interface AxiomEntry {
  /** The IRI on the other side of the axiom, or an id that edits and deletions take back. */
  readonly id: string
  readonly type: "SubClassOf" | "EquivalentTo" | "DisjointWith" | "DisjointUnion" | "HasKey"
  /** The text shown: Manchester syntax, or the label of a named target. */
  readonly definition: string
  readonly names?: TextNames
  readonly isRestriction?: boolean
  readonly propertyIri?: string
  readonly restrictionType?: string
  readonly fillerIri?: string
  readonly cardinality?: number
  readonly isComplex?: boolean
  readonly expressionType?: string
  readonly isAllDisjointClasses?: boolean
  readonly members?: readonly string[]
  readonly properties?: readonly string[]
  /** The axiom carries annotations of its own. */
  readonly isAnnotated?: boolean
  /** The imported ontology that states it. */
  readonly ontologyIri?: string
  /** The class on which a condition of an ancestor is stated. */
  readonly ancestorIri?: string
  readonly ancestorLabel?: string
  readonly manchester?: string
  readonly fromDefinition?: boolean
  readonly navigable?: boolean
}

export interface ClassDetails extends EntityName, Annotations {
  readonly iri: string
  readonly subClassOfAxioms: readonly AxiomEntry[]
  readonly equivalentClassesAxioms: readonly AxiomEntry[]
  readonly disjointClassesAxioms: readonly AxiomEntry[]
  readonly disjointUnionAxioms: readonly AxiomEntry[]
  readonly hasKeyAxioms: readonly AxiomEntry[]
  readonly generalClassAxioms: readonly AxiomEntry[]
  /** Conditions stated on the class or on one of its ancestors. */
  readonly anonymousAncestorAxioms: readonly AxiomEntry[]
  readonly isUnsatisfiable: boolean
}

/** A class as a node of the tree. */
export interface ClassNode extends EntityName {
  readonly hasChildren: boolean
  readonly isUnsatisfiable?: boolean
  /** Stated to be equivalent to an expression. */
  readonly isDefined?: boolean
}

export interface PropertyItem extends EntityName, Annotations {
  readonly type: "ObjectProperty" | "DatatypeProperty" | "AnnotationProperty"
  readonly characteristics: readonly string[]
  /** Class IRIs or class expressions. */
  readonly domains: readonly string[]
  /** Class or datatype IRIs, class expressions or prefixed datatype names. */
  readonly ranges: readonly string[]
  /** The IRI of the datatype in which a value is written; none where any text will do. */
  readonly valueDatatype?: string
  /** IRIs here and in the next three lists may also read `inverse(IRI)`. */
  readonly superProperties: readonly string[]
  readonly inverseProperties: readonly string[]
  readonly equivalentProperties: readonly string[]
  readonly disjointProperties: readonly string[]
  /** The IRIs of each chain in order, joined by " o ". */
  readonly propertyChains: readonly string[]
  readonly names: TextNames
}

/** An individual as lists show it. */
export interface IndividualItem extends EntityName, Pick<Annotations, "annotations"> {
  readonly iri: string
  /** Class IRIs or class expressions. */
  readonly types: readonly string[]
  readonly names: TextNames
}

export interface IndividualDetails extends IndividualItem, Annotations {
  readonly propertyAssertions: readonly PropertyAssertion[]
  readonly sameIndividualAs: readonly string[]
  readonly differentIndividualFrom: readonly string[]
  readonly fuzzyMemberships: readonly { readonly classIri: string; readonly degree: number }[]
}

export interface PropertyAssertion {
  readonly id: string
  readonly propertyIri: string
  readonly propertyLabel: string
  readonly isObjectProperty: boolean
  readonly targetIri?: string
  readonly targetLabel?: string
  readonly targetLiteral?: string
  /** With the datatype, what tells two literals of the same text apart. */
  readonly language?: string
  readonly datatype?: string
  readonly isNegative?: boolean
  readonly isInferred?: boolean
  readonly isAnnotated?: boolean
}

/** One stored definition of a datatype. */
export interface DatatypeDefinition {
  readonly id: string
  readonly datatypeIri: string
  /** A built-in datatype's name or a data range in Manchester syntax. */
  readonly expression: string
  readonly names: TextNames
  readonly definitionType: "builtin" | "restriction" | "enumeration" | "union" | "intersection"
}

/** One place where an entity is used. */
export interface UsageEntry {
  readonly type: string
  readonly subject: string
  readonly subjectLabel: string
  /** The kind of the subject, when it is an entity. */
  readonly subjectType?: EntityWord
  readonly target?: string
  readonly targetLabel?: string
  readonly targetType?: EntityWord
  readonly value?: string
  /** The axiom as a text. */
  readonly context?: string
}
