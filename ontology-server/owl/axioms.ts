import type { characteristics } from "../../protocol/expressionNames.ts"

/**
 * What an ontology consists of, named as in the functional syntax of OWL 2.
 *
 * A named thing is its full IRI as a plain string; an anonymous individual is a string that starts with "_:".
 * Everything else is an object whose `type` tells its kind. Literals and annotations have no `type`.
 */
export type Iri = string

/** A named individual's IRI, or "_:" and a label for one without a name. */
export type Individual = string

/** Without language and datatype it is plain text (xsd:string). */
export interface Literal {
  readonly value: string
  readonly language?: string
  readonly datatype?: Iri
}

export type AnnotationValue = Iri | Individual | Literal

type Annotated = {
  readonly annotations?: readonly Annotation[]
}

export type Annotation = Annotated & {
  readonly property: Iri
  readonly value: AnnotationValue
}

export type EntityKind =
  "Class" | "ObjectProperty" | "DataProperty" | "AnnotationProperty" | "Datatype" | "NamedIndividual"

export type ObjectPropertyExpression = Iri | { readonly type: "ObjectInverseOf"; readonly property: Iri }

export type ClassExpression =
  | Iri
  | {
      readonly type: "ObjectIntersectionOf" | "ObjectUnionOf"
      readonly operands: readonly ClassExpression[]
    }
  | { readonly type: "ObjectComplementOf"; readonly operand: ClassExpression }
  | { readonly type: "ObjectOneOf"; readonly individuals: readonly Individual[] }
  | {
      readonly type: "ObjectSomeValuesFrom" | "ObjectAllValuesFrom"
      readonly property: ObjectPropertyExpression
      readonly filler: ClassExpression
    }
  | {
      readonly type: "ObjectHasValue"
      readonly property: ObjectPropertyExpression
      readonly value: Individual
    }
  | { readonly type: "ObjectHasSelf"; readonly property: ObjectPropertyExpression }
  | {
      /** Without a class of its own the number counts members of owl:Thing. */
      readonly type: "ObjectMinCardinality" | "ObjectMaxCardinality" | "ObjectExactCardinality"
      readonly cardinality: number
      readonly property: ObjectPropertyExpression
      readonly filler: ClassExpression
    }
  | {
      readonly type: "DataSomeValuesFrom" | "DataAllValuesFrom"
      readonly property: Iri
      readonly filler: DataRange
    }
  | { readonly type: "DataHasValue"; readonly property: Iri; readonly value: Literal }
  | {
      /** Without a data range of its own the number counts values of rdfs:Literal. */
      readonly type: "DataMinCardinality" | "DataMaxCardinality" | "DataExactCardinality"
      readonly cardinality: number
      readonly property: Iri
      readonly filler: DataRange
    }

export type DataRange =
  | Iri
  | { readonly type: "DataIntersectionOf" | "DataUnionOf"; readonly operands: readonly DataRange[] }
  | { readonly type: "DataComplementOf"; readonly operand: DataRange }
  | { readonly type: "DataOneOf"; readonly values: readonly Literal[] }
  | { readonly type: "DatatypeRestriction"; readonly datatype: Iri; readonly facets: readonly Facet[] }

export interface Facet {
  readonly type: "Facet"
  /** xsd:minInclusive and so on. */
  readonly facet: Iri
  readonly value: Literal
}

export interface Variable {
  readonly type: "Variable"
  readonly name: Iri
}

export type RuleAtom =
  | { readonly type: "ClassAtom"; readonly class: ClassExpression; readonly argument: Individual | Variable }
  | { readonly type: "DataRangeAtom"; readonly range: DataRange; readonly argument: Literal | Variable }
  | {
      readonly type: "ObjectPropertyAtom"
      readonly property: ObjectPropertyExpression
      readonly first: Individual | Variable
      readonly second: Individual | Variable
    }
  | {
      readonly type: "DataPropertyAtom"
      readonly property: Iri
      readonly first: Individual | Variable
      readonly second: Literal | Variable
    }
  | {
      readonly type: "BuiltInAtom"
      readonly builtIn: Iri
      readonly arguments: readonly (Literal | Variable)[]
    }
  | {
      readonly type: "SameIndividualAtom" | "DifferentIndividualsAtom"
      readonly first: Individual | Variable
      readonly second: Individual | Variable
    }

export type ObjectPropertyCharacteristic = `${(typeof characteristics)[number]}ObjectProperty`

/** The statements that OWL 2 calls axioms. */
export type OwlAxiom = Annotated &
  (
    | { readonly type: "Declaration"; readonly kind: EntityKind; readonly entity: Iri }
    | {
        readonly type: "SubClassOf"
        readonly subClass: ClassExpression
        readonly superClass: ClassExpression
      }
    | {
        readonly type: "EquivalentClasses" | "DisjointClasses"
        readonly classes: readonly ClassExpression[]
      }
    | { readonly type: "DisjointUnion"; readonly class: Iri; readonly classes: readonly ClassExpression[] }
    | {
        readonly type: "HasKey"
        readonly class: ClassExpression
        readonly objectProperties: readonly ObjectPropertyExpression[]
        readonly dataProperties: readonly Iri[]
      }
    | {
        readonly type: "SubObjectPropertyOf"
        readonly subProperty: ObjectPropertyExpression
        readonly superProperty: ObjectPropertyExpression
      }
    | {
        /** SubObjectPropertyOf with a chain on its left side. */
        readonly type: "SubPropertyChainOf"
        readonly chain: readonly ObjectPropertyExpression[]
        readonly superProperty: ObjectPropertyExpression
      }
    | {
        /** InverseObjectProperties always has two members. */
        readonly type: "EquivalentObjectProperties" | "DisjointObjectProperties" | "InverseObjectProperties"
        readonly properties: readonly ObjectPropertyExpression[]
      }
    | {
        readonly type: "ObjectPropertyDomain"
        readonly property: ObjectPropertyExpression
        readonly domain: ClassExpression
      }
    | {
        readonly type: "ObjectPropertyRange"
        readonly property: ObjectPropertyExpression
        readonly range: ClassExpression
      }
    | { readonly type: ObjectPropertyCharacteristic; readonly property: ObjectPropertyExpression }
    | { readonly type: "SubDataPropertyOf"; readonly subProperty: Iri; readonly superProperty: Iri }
    | {
        readonly type: "EquivalentDataProperties" | "DisjointDataProperties"
        readonly properties: readonly Iri[]
      }
    | { readonly type: "DataPropertyDomain"; readonly property: Iri; readonly domain: ClassExpression }
    | { readonly type: "DataPropertyRange"; readonly property: Iri; readonly range: DataRange }
    | { readonly type: "FunctionalDataProperty"; readonly property: Iri }
    | { readonly type: "DatatypeDefinition"; readonly datatype: Iri; readonly range: DataRange }
    | { readonly type: "ClassAssertion"; readonly class: ClassExpression; readonly individual: Individual }
    | {
        readonly type: "SameIndividual" | "DifferentIndividuals"
        readonly individuals: readonly Individual[]
      }
    | {
        readonly type: "ObjectPropertyAssertion" | "NegativeObjectPropertyAssertion"
        readonly property: ObjectPropertyExpression
        readonly subject: Individual
        readonly target: Individual
      }
    | {
        readonly type: "DataPropertyAssertion" | "NegativeDataPropertyAssertion"
        readonly property: Iri
        readonly subject: Individual
        readonly value: Literal
      }
    | {
        readonly type: "AnnotationAssertion"
        readonly property: Iri
        readonly subject: Iri | Individual
        readonly value: AnnotationValue
      }
    | { readonly type: "SubAnnotationPropertyOf"; readonly subProperty: Iri; readonly superProperty: Iri }
    | { readonly type: "AnnotationPropertyDomain"; readonly property: Iri; readonly domain: Iri }
    | { readonly type: "AnnotationPropertyRange"; readonly property: Iri; readonly range: Iri }
    | { readonly type: "Rule"; readonly body: readonly RuleAtom[]; readonly head: readonly RuleAtom[] }
  )

/** Header, prefixes and plain data stand in the same set as the axioms, so that one change set can change them all. */
type HeaderStatement =
  | { readonly type: "OntologyIri" | "VersionIri" | "Import"; readonly iri: Iri }
  | { readonly type: "Prefix"; readonly prefix: string; readonly namespace: string }
  | ({ readonly type: "OntologyAnnotation" } & Annotation)
  | CommentLine

/**
 * A line of comment in the file, without its signs. It belongs to an entity, and comes and goes with that, or to `wholeFile`. Of equal
 * lines each has its number. `near` says where it stood: no part of what it is, or nobody could remove a line whose neighbour changed.
 */
export interface CommentLine {
  readonly type: "Comment"
  readonly subject: Iri
  readonly text: string
  readonly copy: number
  readonly near?: string
}

export const wholeFile: Iri = "http://www.w3.org/2002/07/owl#Ontology"

/** An RDF statement that says nothing in OWL. */
export type TripleStatement = {
  readonly type: "Triple"
  readonly subject: Iri | Individual
  readonly predicate: Iri
  readonly object: AnnotationValue
}

export type Axiom = OwlAxiom | HeaderStatement | TripleStatement
export type AxiomType = Axiom["type"]
/** The axioms of one type, or of several. */
export type AxiomOf<Type extends AxiomType> = Axiom & { readonly type: Type }

/** The kinds of class axioms that need not be about a named class. */
export type GeneralAxiom = AxiomOf<"SubClassOf" | "EquivalentClasses" | "DisjointClasses">

/** What one edit does to an ontology. The opposite edit swaps the two lists. */
export interface AxiomChanges {
  readonly added: readonly Axiom[]
  readonly removed: readonly Axiom[]
}

/** What stands in a field of an axiom or expression: decides which kind of entity an IRI there is. */
export type Role =
  | "class"
  | "objectProperty"
  | "dataProperty"
  | "annotationProperty"
  | "range"
  | "individual"
  /** The entity of a declaration: its kind stands beside it. */
  | "declared"
  /** Subject or value of an annotation: may name any entity. */
  | "any"
  | "literal"
  | "annotation"
  | "atom"
  | "facet"
  | "argument"
  /** An IRI that names no entity of the ontology. */
  | "iri"
  | "text"
  | "number"

/** One field: its name, what stands there, and whether it is a list (`list`) or a list without order (`set`). */
export type Field = readonly [name: string, role: Role, many?: "list" | "set"]

const naryClass: readonly Field[] = [["classes", "class", "set"]]
const objectRestriction: readonly Field[] = [
  ["property", "objectProperty"],
  ["filler", "class"],
]
const objectCardinality: readonly Field[] = [["cardinality", "number"], ...objectRestriction]
const dataRestriction: readonly Field[] = [
  ["property", "dataProperty"],
  ["filler", "range"],
]
const dataCardinality: readonly Field[] = [["cardinality", "number"], ...dataRestriction]
const characteristic: readonly Field[] = [["property", "objectProperty"]]
const objectProperties: readonly Field[] = [["properties", "objectProperty", "set"]]
const dataProperties: readonly Field[] = [["properties", "dataProperty", "set"]]
const individuals: readonly Field[] = [["individuals", "individual", "set"]]
const objectAssertion: readonly Field[] = [
  ["property", "objectProperty"],
  ["subject", "individual"],
  ["target", "individual"],
]
const dataAssertion: readonly Field[] = [
  ["property", "dataProperty"],
  ["subject", "individual"],
  ["value", "literal"],
]
const annotation: readonly Field[] = [
  ["property", "annotationProperty"],
  ["value", "any"],
]
const individualPair: readonly Field[] = [
  ["first", "argument"],
  ["second", "argument"],
]

/** The fields of every expression, in the order of the functional syntax. */
export const expressionFields = {
  ObjectInverseOf: [["property", "objectProperty"]],
  ObjectIntersectionOf: [["operands", "class", "set"]],
  ObjectUnionOf: [["operands", "class", "set"]],
  ObjectComplementOf: [["operand", "class"]],
  ObjectOneOf: individuals,
  ObjectSomeValuesFrom: objectRestriction,
  ObjectAllValuesFrom: objectRestriction,
  ObjectHasValue: [
    ["property", "objectProperty"],
    ["value", "individual"],
  ],
  ObjectHasSelf: [["property", "objectProperty"]],
  ObjectMinCardinality: objectCardinality,
  ObjectMaxCardinality: objectCardinality,
  ObjectExactCardinality: objectCardinality,
  DataSomeValuesFrom: dataRestriction,
  DataAllValuesFrom: dataRestriction,
  DataHasValue: [
    ["property", "dataProperty"],
    ["value", "literal"],
  ],
  DataMinCardinality: dataCardinality,
  DataMaxCardinality: dataCardinality,
  DataExactCardinality: dataCardinality,
  DataIntersectionOf: [["operands", "range", "set"]],
  DataUnionOf: [["operands", "range", "set"]],
  DataComplementOf: [["operand", "range"]],
  DataOneOf: [["values", "literal", "set"]],
  DatatypeRestriction: [
    ["datatype", "range"],
    ["facets", "facet", "set"],
  ],
  Facet: [
    ["facet", "iri"],
    ["value", "literal"],
  ],
  Variable: [["name", "iri"]],
  ClassAtom: [
    ["class", "class"],
    ["argument", "argument"],
  ],
  DataRangeAtom: [
    ["range", "range"],
    ["argument", "argument"],
  ],
  ObjectPropertyAtom: [["property", "objectProperty"], ...individualPair],
  DataPropertyAtom: [["property", "dataProperty"], ...individualPair],
  BuiltInAtom: [
    ["builtIn", "iri"],
    ["arguments", "argument", "list"],
  ],
  SameIndividualAtom: individualPair,
  DifferentIndividualsAtom: individualPair,
} as const satisfies Record<string, readonly Field[]>

/** The fields of every axiom, in the order of the functional syntax; `annotations` comes on top. */
export const axiomFields: Readonly<Record<AxiomType, readonly Field[]>> = {
  OntologyIri: [["iri", "iri"]],
  VersionIri: [["iri", "iri"]],
  Import: [["iri", "iri"]],
  Prefix: [
    ["prefix", "text"],
    ["namespace", "text"],
  ],
  Comment: [
    ["subject", "any"],
    ["text", "text"],
    ["copy", "number"],
  ],
  OntologyAnnotation: annotation,
  Declaration: [
    ["kind", "text"],
    ["entity", "declared"],
  ],
  SubClassOf: [
    ["subClass", "class"],
    ["superClass", "class"],
  ],
  EquivalentClasses: naryClass,
  DisjointClasses: naryClass,
  DisjointUnion: [["class", "class"], ...naryClass],
  HasKey: [
    ["class", "class"],
    ["objectProperties", "objectProperty", "set"],
    ["dataProperties", "dataProperty", "set"],
  ],
  SubObjectPropertyOf: [
    ["subProperty", "objectProperty"],
    ["superProperty", "objectProperty"],
  ],
  SubPropertyChainOf: [
    ["chain", "objectProperty", "list"],
    ["superProperty", "objectProperty"],
  ],
  EquivalentObjectProperties: objectProperties,
  DisjointObjectProperties: objectProperties,
  InverseObjectProperties: objectProperties,
  ObjectPropertyDomain: [
    ["property", "objectProperty"],
    ["domain", "class"],
  ],
  ObjectPropertyRange: [
    ["property", "objectProperty"],
    ["range", "class"],
  ],
  FunctionalObjectProperty: characteristic,
  InverseFunctionalObjectProperty: characteristic,
  TransitiveObjectProperty: characteristic,
  SymmetricObjectProperty: characteristic,
  AsymmetricObjectProperty: characteristic,
  ReflexiveObjectProperty: characteristic,
  IrreflexiveObjectProperty: characteristic,
  SubDataPropertyOf: [
    ["subProperty", "dataProperty"],
    ["superProperty", "dataProperty"],
  ],
  EquivalentDataProperties: dataProperties,
  DisjointDataProperties: dataProperties,
  DataPropertyDomain: [
    ["property", "dataProperty"],
    ["domain", "class"],
  ],
  DataPropertyRange: [
    ["property", "dataProperty"],
    ["range", "range"],
  ],
  FunctionalDataProperty: [["property", "dataProperty"]],
  DatatypeDefinition: [
    ["datatype", "range"],
    ["range", "range"],
  ],
  ClassAssertion: [
    ["class", "class"],
    ["individual", "individual"],
  ],
  SameIndividual: individuals,
  DifferentIndividuals: individuals,
  ObjectPropertyAssertion: objectAssertion,
  NegativeObjectPropertyAssertion: objectAssertion,
  DataPropertyAssertion: dataAssertion,
  NegativeDataPropertyAssertion: dataAssertion,
  AnnotationAssertion: [
    ["property", "annotationProperty"],
    ["subject", "any"],
    ["value", "any"],
  ],
  SubAnnotationPropertyOf: [
    ["subProperty", "annotationProperty"],
    ["superProperty", "annotationProperty"],
  ],
  AnnotationPropertyDomain: [
    ["property", "annotationProperty"],
    ["domain", "any"],
  ],
  AnnotationPropertyRange: [
    ["property", "annotationProperty"],
    ["range", "any"],
  ],
  Rule: [
    ["body", "atom", "set"],
    ["head", "atom", "set"],
  ],
  Triple: [
    ["subject", "any"],
    ["predicate", "iri"],
    ["object", "any"],
  ],
}

const headerTypes: ReadonlySet<AxiomType> = new Set([
  "OntologyIri",
  "VersionIri",
  "Import",
  "Prefix",
  "OntologyAnnotation",
  "Comment",
])

export function isOwlAxiom(axiom: Axiom): axiom is OwlAxiom {
  return isOwlType(axiom.type)
}

function isOwlType(type: AxiomType): boolean {
  return type !== "Triple" && !headerTypes.has(type)
}

const annotationTypes: ReadonlySet<AxiomType> = new Set([
  "Declaration",
  "AnnotationAssertion",
  "SubAnnotationPropertyOf",
  "AnnotationPropertyDomain",
  "AnnotationPropertyRange",
])

/** Whether a reasoner draws conclusions from it. */
export function isLogicalAxiom(axiom: Axiom): axiom is OwlAxiom {
  return isLogicalType(axiom.type)
}

export function isLogicalType(type: AxiomType): boolean {
  return isOwlType(type) && !annotationTypes.has(type)
}
