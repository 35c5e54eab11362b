/*
 * Sets the functions that shorten and recognise IRIs side by side on the same inputs, because they
 * differ mainly at the edges. Each row holds an input and then the expected results, in the order
 * in which the test body calls the functions.
 */
import { expect, test } from "vitest"
import {
  compactIri,
  entityShortName,
  iriLocalName,
  isEntityId,
  isIriText,
  lastSegment,
  localName,
  prefixedName,
  shortIriName,
} from "./iriNames.ts"

const pizza = "http://x.org/pizza"
const terms = "http://purl.org/dc/terms/"

// For "#a/b" `localName` cuts at the "#" and gives "a/b", while `lastSegment` cuts at the later
// "/" and gives "b".
test.each([
  // IRI, localName, shortIriName, lastSegment, iriLocalName
  [`${pizza}#Tomato`, "Tomato", "Tomato", "Tomato", "Tomato"],
  [`${pizza}#`, "", `${pizza}#`, "", `${pizza}#`],
  [`${pizza}#a/b`, "a/b", "a/b", "b", "b"],
  [`${pizza}/`, "", `${pizza}/`, "", `${pizza}/`],
  ["urn:isbn:1", "urn:isbn:1", "urn:isbn:1", "urn:isbn:1", "urn:isbn:1"],
])("the short forms of %s", (iri, ...names) => {
  expect([localName(iri), shortIriName(iri), lastSegment(iri), iriLocalName(iri)]).toEqual(names)
})

// The bare dcterms namespace leaves `prefixedName` an empty rest, `compactIri` skips it, and
// `entityShortName` drops the final slash first.
test.each([
  // IRI, prefixedName, compactIri, entityShortName
  ["http://www.w3.org/2000/01/rdf-schema#label", "rdfs:label", "rdfs:label", "rdfs:label"],
  ["http://www.w3.org/2001/XMLSchema#integer", "xsd:integer", "integer", "xsd:integer"],
  ["http://www.w3.org/2002/07/owl#Thing", "owl:Thing", "owl:Thing", "owl:Thing"],
  ["http://x.org/my.owl#hasTopping", "hasTopping", "hasTopping", "hasTopping"],
  [`${terms}creator`, "dcterms:creator", "dcterms:creator", "creator"],
  [terms, "dcterms:", terms, "terms"],
])("the names of %s", (iri, ...names) => {
  expect([prefixedName(iri), compactIri(iri), entityShortName(iri)]).toEqual(names)
})

// "http:relative" lacks the "//" that `isIriText` demands after http, but `isEntityId` needs only
// the colon.
test.each([
  // text, isIriText, isEntityId
  ["https://x.org/a", true, true],
  ["urn:isbn:1", true, true],
  ["http:relative", false, true],
  ["ex:Pizza", false, false],
  ["_:ax-12", false, false],
  ["hasTopping some Cheese", false, false],
])("whether %s is an IRI", (text, ...answers) => {
  expect([isIriText(text), isEntityId(text)]).toEqual(answers)
})
