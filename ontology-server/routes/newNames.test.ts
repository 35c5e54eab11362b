/*
 * Follows names from what somebody types to an IRI, into an ontology and out again in the export
 * formats. nameToIriLocalPart makes the local part, the new-iri route says which IRI to use,
 * whether it is taken and what may go wrong with it, and a mutation then creates the entity.
 * serverForNames bundles these requests for the tests. The exports are read back, or their
 * warnings and refusals compared, to see that a name survives the whole way.
 */
import { SaxesParser } from "saxes"
import { expect, test } from "vitest"
import { NAME_RE as olderName } from "xmlchars/xml/1.0/ed4.js"
import { nameToIriLocalPart } from "../../protocol/ontologyNames.ts"
import { EntityNames } from "../indexes/EntityNames.ts"
import type { Iri } from "../owl/axioms.ts"
import { formats, type OntologyFormat } from "../owl/formats.ts"
import { readOntology } from "../owl/readOntology.ts"
import { growth } from "../testGrowth.ts"
import { serverWith } from "../testServer.ts"

/**
 * The first row has characters that mean something in IRIs, XML or other syntaxes; the second has
 * other scripts, a combining accent and a zero-width space. The rows are split at "|", so a name
 * with that character would have to stand apart.
 */
const names = [
  ..."Sieve|Weight (kg)|Price in €|Ethanol 70%|p<0.05|R&D|it's|a\\b|x^2|A/B|C|C#|C++|ISO:9001|📏|..|🍷 {red}".split(
    "|",
  ),
  ..."Größe|定義|ФИО|हिन्दी|مرحبا|Ὀδυσσεύς|e\u0301tude|Name\u200bless".split("|"),
  'The "big" one',
]

async function serverForNames(text = "", fileName = "names.ttl") {
  const server = await serverWith(text, fileName)
  const question = async (iri: Iri, type: string, name?: string) =>
    (await server.ask("POST", "/api/ontology/{pid}/new-iri", { iri, type, name })).body
  const edit = async (...ops: object[]) =>
    (await server.ask("POST", "/api/ontology/mutations/{pid}", { ops })).body
  const written = (format: string) => server.ask("GET", `/api/ontology/export/{pid}?format=${format}`)
  return { ...server, question, edit, written }
}

test("whatever a class, a property or an individual is called, every file carries it", async () => {
  const { question, edit, written } = await serverForNames()
  const created = new Map<Iri, string>()
  const create = async (type: string, name: string, rest: object = {}) => {
    const wanted = `http://x.org/${type}#${nameToIriLocalPart(name)}`
    const { iri, isTaken, advice } = await question(wanted, type, name)
    // toEqual passes over undefined properties, so this also demands that no advice came.
    expect({ isTaken, advice }).toEqual({ isTaken: false })
    // Only the first letter is raised: "objectProperty" becomes "createObjectProperty".
    const op = `create${type[0]!.toUpperCase()}${type.slice(1)}`
    expect(await edit({ type: op, iri, label: name, ...rest })).toMatchObject({ success: true })
    created.set(iri, name)
    return iri
  }
  // One name after the other, because the answer for "C#" depends on "C" being there already.
  for (const name of names) {
    const classIri = await create("class", name)
    const property = await create("objectProperty", name)
    const individual = await create("individual", name, { classIri })
    // Uses the property in a statement, since a property that is merely declared does not become
    // an element name in RDF/XML.
    await edit({ type: "addObjectPropertyAssertion", iri: individual, property, target: individual })
  }
  // The map is keyed by IRI, so two entities that were given the same one would make it smaller
  // than three per name.
  expect(created.size).toBe(names.length * 3)
  for (const format of Object.keys(formats) as OntologyFormat[]) {
    const text: string = (await written(format)).body
    if (format === "rdfxml" || format === "owlxml") {
      const strict = new SaxesParser({ xmlns: true })
      // The fourth edition of XML 1.0 allows fewer characters in names than the fifth, so element
      // names that pass here suit older parsers too.
      strict.on("opentag", ({ local }) => expect(local).toMatch(olderName))
      strict.write(text).close()
    }
    const { ontology } = await readOntology(text, format)
    const read = new EntityNames(ontology)
    // Format and IRI stand on both sides only so that a failure shows where the label was lost.
    for (const [iri, name] of created) expect([format, iri, read.label(iri)]).toEqual([format, iri, name])
    expect(ontology.count("ObjectPropertyAssertion")).toBe(names.length)
  }
})

test("a name that only looks like another one gets a number, the same name is taken", async () => {
  const own = "http://x.org/lab#"
  const { question, edit } = await serverForNames(
    `@prefix : <${own}> . @prefix owl: <http://www.w3.org/2002/07/owl#> . @prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
     <${own}main> a owl:Ontology . :C a owl:Class . :RedWine a owl:Class ; rdfs:label "red wine" . :Sieve a owl:Class ; rdfs:label "Strainer" .
     <${own}Weight_(kg)> a owl:DatatypeProperty ; rdfs:label "Weight (kg)" . <${own}e\u0301tude> a owl:Class .`,
  )
  // The IRI "C" is in use by a class of another name, so this one ends up as C_2, as the answers
  // below show.
  const created = await edit({ type: "createClass", iri: "C#", label: "C#" })
  expect(created.change).toBeDefined()
  // A name is taken when an entity goes by it, and gets a number when only the IRI is in use.
  // "C++" finds C and C_2 in use and gets C_3. "Sieve" gets Sieve_2 because the existing Sieve is
  // labelled "Strainer". "main" gets a number because the ontology itself has that IRI. "Weight
  // (kg)" is taken although it is a property and a class is asked for.
  const answers: [name: string, iri: string, isTaken: boolean][] = [
    ["C", "C", true],
    ["C#", "C_2", true],
    ["C++", "C_3", false],
    ["RedWine", "RedWine", true],
    ["Sieve", "Sieve_2", false],
    ["Weight (kg)", "Weight_(kg)", true],
    ["étude", "e\u0301tude", true],
    ["main", "main_2", false],
  ]
  for (const [name, iri, isTaken] of answers)
    expect(await question(own + nameToIriLocalPart(name), "class", name)).toEqual({ iri: own + iri, isTaken })
  // Without a name there is nothing to compare labels with, so the IRI in use is itself reported
  // as taken.
  expect(await question(`${own}C`, "class")).toEqual({ iri: `${own}C`, isTaken: true })
})

// The last column is the status of the export once the property is used: 422 where RDF/XML cannot
// hold the name at all, 200 where the file is written but some programs may not read it. The third
// column is the local part that the advice proposes.
test.each([
  ["2020", "cannot hold", "2020_value", 422],
  ["Weight_(kg)", "cannot hold", "Weight_kg", 422],
  ["Price_in_€", "Some programs", "Price_in", 200],
  ["ዋጋ", "Some programs", "ዋጋ_value", 200],
])("whoever calls a property %s hears what becomes of it in RDF/XML", async (name, fault, help, status) => {
  const { question, edit, written, read } = await serverForNames()
  const iri = `http://x.org/p#${name}`
  const { advice } = await question(iri, "dataProperty")
  expect(advice).toContain(fault)
  expect(advice).toContain(`“${help}”`)
  const check = async () =>
    (await read("/api/ontology/{pid}/rules/export-check", { format: "rdfxml" })).warning
  await edit({ type: "createDataProperty", iri, label: "It" })
  // A declaration writes the IRI as an attribute value, where such a name does no harm, so there
  // is neither warning nor refusal yet.
  expect([await check(), (await written("rdfxml")).status]).toEqual([undefined, 200])
  // The assertion turns the property into an element name, and from here on its local part
  // matters.
  await edit(
    { type: "createIndividual", iri: "http://x.org/p#a" },
    { type: "addDataPropertyAssertion", iri: "http://x.org/p#a", property: iri, value: "1" },
  )
  const answer = await written("rdfxml")
  expect(answer.status).toBe(status)
  // Where the export succeeds, the warning comes from the check; where it is refused, the same
  // help has to be in the error. The warning names the property by its label, the error by its
  // IRI.
  const told = status === 200 ? await check() : answer.body.error
  for (const part of [status === 200 ? "“It”" : iri, `“${help}”`, "“Edit IRI and Label”"])
    expect(told).toContain(part)
})

test("whatever is typed as a name, nobody waits for what it becomes", () => {
  // A long run of one character before a different one is what makes a backtracking pattern slow.
  // The expected length, size + 1, shows that nothing of the run is dropped.
  const name = (size: number) => expect(nameToIriLocalPart(`${"_".repeat(size)}a`)).toHaveLength(size + 1)
  expect(growth(name, 100_000)).toBeLessThan(10)
})
