/*
 * Gives the vocabulary words that graph reading compares with their numbers in one axiom table.
 * The constant lists supply both the keys of the type and the entries of the record, so the two
 * stay in step. `graphWords` enters each IRI in the table once, after which a check such as `type
 * === words.Imp` compares two numbers instead of strings.
 */
import type { AxiomTable } from "../AxiomTable.ts"
import { owl, rdf, rdfs, swrl } from "../vocabulary.ts"

const owlNames = [
  "Thing",
  "Nothing",
  "Ontology",
  "Class",
  "ObjectProperty",
  "DatatypeProperty",
  "AnnotationProperty",
  "NamedIndividual",
  "DataRange",
  "Restriction",
  "Axiom",
  "Annotation",
  "AllDisjointClasses",
  "AllDisjointProperties",
  "AllDifferent",
  "NegativePropertyAssertion",
  "FunctionalProperty",
  "InverseFunctionalProperty",
  "TransitiveProperty",
  "SymmetricProperty",
  "AsymmetricProperty",
  "ReflexiveProperty",
  "IrreflexiveProperty",
  "DeprecatedClass",
  "DeprecatedProperty",
  "imports",
  "versionIRI",
  "annotatedSource",
  "annotatedProperty",
  "annotatedTarget",
  "equivalentClass",
  "disjointWith",
  "disjointUnionOf",
  "hasKey",
  "equivalentProperty",
  "propertyDisjointWith",
  "propertyChainAxiom",
  "inverseOf",
  "sameAs",
  "differentFrom",
  "members",
  "distinctMembers",
  "sourceIndividual",
  "assertionProperty",
  "targetIndividual",
  "targetValue",
  "intersectionOf",
  "unionOf",
  "complementOf",
  "oneOf",
  "datatypeComplementOf",
  "onDatatype",
  "withRestrictions",
  "onProperty",
  "onClass",
  "onDataRange",
  "someValuesFrom",
  "allValuesFrom",
  "hasValue",
  "hasSelf",
  "minCardinality",
  "maxCardinality",
  "cardinality",
  "minQualifiedCardinality",
  "maxQualifiedCardinality",
  "qualifiedCardinality",
] as const
/**
 * All four lists end up in one flat record, so a local name may stand in only one of them. Names
 * are case-sensitive: `DataRange` and `dataRange` are two words.
 */
const rdfNames = ["type", "first", "rest", "nil", "List"] as const
const rdfsNames = ["Datatype", "Literal", "subClassOf", "subPropertyOf", "domain", "range"] as const
const swrlNames = [
  "Imp",
  "Variable",
  "Builtin",
  "AtomList",
  "body",
  "head",
  "argument1",
  "argument2",
  "arguments",
  "classPredicate",
  "dataRange",
  "propertyPredicate",
  "builtin",
  "ClassAtom",
  "DataRangeAtom",
  "IndividualPropertyAtom",
  "DatavaluedPropertyAtom",
  "BuiltinAtom",
  "SameIndividualAtom",
  "DifferentIndividualsAtom",
] as const

type Word =
  | (typeof owlNames)[number]
  | (typeof rdfNames)[number]
  | (typeof rdfsNames)[number]
  | (typeof swrlNames)[number]

/** The standard vocabulary by local name, as numbers in a table of axioms. */
export type GraphWords = Readonly<Record<Word, number>>

/**
 * The numbers hold only for the table passed in; a graph on another table needs words of its own.
 */
export function graphWords(table: AxiomTable): GraphWords {
  const numbers = [
    ...owlNames.map(name => [name, table.name(owl(name))]),
    ...rdfNames.map(name => [name, table.name(rdf(name))]),
    ...rdfsNames.map(name => [name, table.name(rdfs(name))]),
    ...swrlNames.map(name => [name, table.name(swrl(name))]),
  ]
  // `Object.fromEntries` returns `any` for these entries, so the compiler does not check the
  // result. A list added above must be added both to `Word` and to `numbers`.
  return Object.fromEntries(numbers)
}
