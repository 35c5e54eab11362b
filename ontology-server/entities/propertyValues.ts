import type { DataRange, Iri, Literal } from "../owl/axioms.ts"
import { owl, rdf, rdfs, xsd } from "../owl/vocabulary.ts"
import { readValue, valuesOfDatatype } from "../reasoning/rules/dataValues.ts"
import { ValueSet } from "../reasoning/rules/ValueSet.ts"
import { valuesInRange } from "../reasoning/rules/valuesInRange.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { findStated } from "./findStated.ts"

/** What an ontology says that the values of its data properties are. */

/** The datatype in which a value of a property is written; undefined when any text will do. */
export function datatypeOfValues(open: NamedOntology, property: Iri): Iri | undefined {
  for (const ranges of rangesUpwards(open, property))
    if (ranges.length > 0) return ranges.map(range => writtenAs(open, range)).find(Boolean)
  return undefined
}

/** Why a literal is no value of a property. One of another kind than the range asks for is the reasoner's business. */
export function faultInValue(open: NamedOntology, property: Iri, literal: Literal): string | undefined {
  const value = readValue(literal)
  const kind = valuesOfDatatype(literal.language ? rdf("langString") : (literal.datatype ?? xsd("string")))
  if (!value || !kind) return undefined
  const own = ValueSet.of(value.region, value.point)
  const valuesOf = (datatype: Iri, above: readonly Iri[]): ValueSet | undefined => {
    const [range] = above.includes(datatype) ? [] : definitionsOf(open, datatype)
    return range
      ? valuesInRange(range, next => valuesOf(next, [...above, datatype]))
      : valuesOfDatatype(datatype)
  }
  const missed = [...rangesUpwards(open, property)].flat().find(range => {
    const values = valuesInRange(range, datatype => valuesOf(datatype, []))
    return values && !values.and(kind).isEmpty && !own.isWithin(values)
  })
  return (
    missed &&
    `“${literal.value}” is not in the range of ${open.names.label(property)}: ${meant(open, missed)}`
  )
}

/** What a datatype of the ontology's own stands for. */
function definitionsOf(open: NamedOntology, datatype: Iri): readonly DataRange[] {
  return findStated(open, "DatatypeDefinition", "datatype", datatype).map(({ axiom }) => axiom.range)
}

/** All datatypes that a range names, also within definitions. */
export function datatypesIn(open: NamedOntology, range: DataRange): ReadonlySet<Iri> {
  const found = new Set(namedIn(range))
  for (const datatype of found)
    for (const definition of definitionsOf(open, datatype))
      for (const each of namedIn(definition)) found.add(each)
  return found
}

function namedIn(range: DataRange): readonly Iri[] {
  if (typeof range === "string") return [range]
  if ("datatype" in range) return [range.datatype]
  if ("operand" in range) return namedIn(range.operand)
  return "operands" in range ? range.operands.flatMap(namedIn) : []
}

/** The ranges of a property, then those of the properties above it, level by level. */
function* rangesUpwards(open: NamedOntology, property: Iri): Generator<readonly DataRange[]> {
  const seen = new Set([property])
  for (let level = [property]; level.length > 0; ) {
    yield level.flatMap(iri =>
      findStated(open, "DataPropertyRange", "property", iri).map(({ axiom }) => axiom.range),
    )
    const above = level.flatMap(iri =>
      findStated(open, "SubDataPropertyOf", "subProperty", iri).map(({ axiom }) => axiom.superProperty),
    )
    level = [...new Set(above)].filter(iri => !seen.has(iri))
    for (const iri of level) seen.add(iri)
  }
}

function writtenAs(open: NamedOntology, range: DataRange, above: readonly Iri[] = []): Iri | undefined {
  const firstOf = (ranges: readonly DataRange[], names = above) =>
    ranges.map(each => writtenAs(open, each, names)).find(Boolean)
  if (typeof range === "string") {
    const definitions = above.includes(range) ? [] : definitionsOf(open, range)
    if (definitions.length > 0) return firstOf(definitions, [...above, range])
    if (range === owl("real")) return xsd("decimal")
    return [rdfs("Literal"), rdf("PlainLiteral")].includes(range) ? undefined : range
  }
  switch (range.type) {
    case "DatatypeRestriction":
      return writtenAs(open, range.datatype, above)
    case "DataOneOf":
      return range.values[0]?.language ? rdf("langString") : range.values[0]?.datatype
    case "DataComplementOf":
      return undefined
    default:
      return firstOf(range.operands)
  }
}

/** A datatype of the ontology's own with what it stands for. */
function meant(open: NamedOntology, range: DataRange): string {
  const [definition] = typeof range === "string" ? definitionsOf(open, range) : []
  const text = open.names.expression(range)
  return definition ? `${text}, which is ${open.names.expression(definition)}` : text
}
