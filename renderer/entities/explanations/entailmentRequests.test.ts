/*
 * Tests which question, if any, can be put to a reasoner about an axiom's row and about an item in
 * a section. Most expectations name only the fields that matter to their case, and undefined
 * stands for nothing that can be asked.
 */
import { expect, test } from "vitest"
import { type AxiomEntry, owlNothing } from "../../ontology/classItem.ts"
import { entailmentForAxiomRow, entailmentForSectionItem } from "./entailmentRequests.ts"

const pizza = "http://x.org/menu#Pizza"
const other = "http://x.org/menu#Other"
const has = "http://x.org/menu#has"
/**
 * A blank node as the id, so that these rows can't pass for a relation to a named class; the cases
 * add the type and the kind of restriction.
 */
const restriction = { id: "_:ax-1", isRestriction: true, propertyIri: has, fillerIri: other } as const
/**
 * `has` isn't among the data properties, so its restrictions come out as OBJECT ones.
 */
const place = {
  parentEntityIri: pizza,
  dataProperties: [{ id: "http://x.org/menu#price" }],
}
const named = (iri: string) => ({ iri, type: "class", label: iri }) as const
/**
 * The keys are spelled as in the definitions, quotes included.
 */
const names = { "'Hot dish'": named("A"), B: named("B"), C: named("C") }

// A few cases guard details: the suffix after "|||" is dropped, a cardinality of 0 isn't taken for
// a missing one, and the shortened "xsd:int" isn't accepted as a filler.
test.each<[string, AxiomEntry, object | undefined]>([
  [
    "an instance",
    { id: other, type: "Instance" },
    { entailmentType: "CLASS_ASSERTION", subjectIri: other, targetIri: pizza },
  ],
  [
    "a superclass with a suffix",
    { id: `${other}|||1`, type: "SubClassOf" },
    { entailmentType: "SUBCLASS_OF", subjectIri: pizza, targetIri: other },
  ],
  [
    "a class without members",
    { id: owlNothing, type: "EquivalentTo" },
    { entailmentType: "UNSATISFIABLE_CLASS", subjectIri: pizza },
  ],
  [
    "some",
    { ...restriction, type: "EquivalentTo", restrictionType: "some" },
    { entailmentType: "EQUIVALENT_OBJECT_RESTRICTION", literalValue: "some", propertyIri: has },
  ],
  [
    "at most none",
    { ...restriction, type: "SubClassOf", restrictionType: "max", cardinality: 0 },
    { entailmentType: "SUBCLASS_OF_OBJECT_CARDINALITY", literalValue: "max:0" },
  ],
  [
    "a short filler",
    { ...restriction, type: "SubClassOf", restrictionType: "some", fillerIri: "xsd:int" },
    undefined,
  ],
  [
    "a general axiom",
    { id: "_:ax-2", type: "SubClassOf", definition: "('Hot dish' and B) SubClassOf C", names },
    { entailmentType: "INTERSECTION_SUBCLASS_OF", subjectIri: "A", targetIri: "C", propertyIri: "B" },
  ],
  [
    "a general axiom with more than names",
    { id: "_:ax-3", type: "SubClassOf", definition: "B and (has some B) SubClassOf C", names },
    undefined,
  ],
])("what can be asked about %s", (_, axiom, request) => {
  const found = entailmentForAxiomRow(axiom, place)
  if (request) expect(found).toMatchObject(request)
  else expect(found).toBeUndefined()
})

// The small "i" in the second title is enough to find nothing. In the third the IRI is taken out
// of `inverse(…)`, and the last holds no IRI at all.
test.each([
  ["Domains (Intersection)", other, "DATA_PROPERTY_DOMAIN"],
  ["Domains (intersection)", other, undefined],
  ["SubProperty Of", `inverse(${other})`, "SUB_DATA_PROPERTY_OF"],
  ["SubProperty Of", "has some Cheese", undefined],
])("an item of %s: %s", (sectionName, item, type) => {
  const request = entailmentForSectionItem(item, {
    parentEntityIri: pizza,
    sectionName,
    kind: "class",
    themeColor: "green",
  })
  expect(request?.entailmentType).toBe(type)
  if (type) expect(request?.targetIri).toBe(other)
})
