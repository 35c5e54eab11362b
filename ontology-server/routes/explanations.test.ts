/*
 * Checks the explanation routes from outside, by starting a server with a small ontology and
 * posting questions to it. Most tests share one family of classes and add the axioms they need to
 * it. The first tests ask why single statements follow, the later ones what makes a whole ontology
 * inconsistent. The last one swaps the Konclude program for one that fails, to see that the answer
 * admits a gap.
 */
import { writeFile } from "node:fs/promises"
import { delimiter, join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { serverWith, temporaryFolder } from "../testServer.ts"

/**
 * Centaur is the deliberate clash: it is a Person, and through Horse also an Animal, while those
 * two are disjoint. It can have no members, yet the ontology stays consistent until something is
 * said to be a Centaur. MORE marks where a test puts its own axioms.
 */
const family = `Prefix(:=<http://x.org/f#>)
Ontology(<http://x.org/f>
  AnnotationAssertion(rdfs:label :hasPet "has pet")
  SubClassOf(:Cat :Animal) SubClassOf(:Person :Being) SubClassOf(:Animal :Being)
  DisjointClasses(:Animal :Person)
  SubClassOf(:Centaur :Person) SubClassOf(:Centaur :Horse) SubClassOf(:Horse :Animal)
  SubClassOf(:CatLover ObjectIntersectionOf(:Person ObjectSomeValuesFrom(:hasPet :Cat)))
  ObjectPropertyDomain(:hasPet :Person)
MORE)`

interface Axiom {
  readonly text: string
  readonly membershipNote?: string
  readonly role?: string
}

const isClash = ({ role }: Axiom) => role === "CONFLICT"
/**
 * Sorting makes the comparison independent of the order in which the server lists the axioms. Each
 * pair is compared as joined text, so the axiom's words decide first.
 */
const texts = ({ axioms }: { readonly axioms: readonly Axiom[] }) =>
  axioms.map(({ text, membershipNote }) => [text, membershipNote]).sort()

async function serverWithFamily(more = "") {
  const server = await serverWith(family.replace("MORE", more))
  // Extra fields are spread last, so a test can override the mode or the maximum. Without a target
  // the field is left out altogether, which is how the missing-field case below is produced.
  const explain = async (entailmentType: string, subject: string, target?: string, fields: object = {}) => {
    const { status, body } = await server.ask(
      "POST",
      "/plugin-service/api/reasoner/{pid}/explain-entailment",
      {
        entailmentType,
        subjectIri: `http://x.org/f#${subject}`,
        ...(target && { targetIri: `http://x.org/f#${target}` }),
        mode: "regular",
        maxJustifications: 10,
        ...fields,
      },
    )
    // Success gives the bare body, so tests can compare it whole; a failure also carries its
    // status.
    return status === 200 ? body : { status, ...body }
  }
  return { ...server, explain }
}

test("tells why something follows, with what its names stand for", async () => {
  const { explain } = await serverWithFamily()
  const answer = await explain("SUBCLASS_OF", "CatLover", "Person")
  expect(answer.warnings).toEqual([])
  expect(answer.justifications).toEqual([
    {
      label: "Justification 1",
      axioms: [
        {
          text: "CatLover SubClassOf Person and ('has pet' some Cat)",
          entities: [
            { label: "CatLover", iri: "http://x.org/f#CatLover", kind: "class" },
            { label: "Person", iri: "http://x.org/f#Person", kind: "class" },
            { label: "has pet", iri: "http://x.org/f#hasPet", kind: "objectProperty" },
            { label: "Cat", iri: "http://x.org/f#Cat", kind: "class" },
          ],
        },
      ],
    },
  ])
  // There are two independent reasons. Cat is an Animal and Centaur a Person, which are disjoint.
  // Centaur is also an Animal through Horse, so it is empty and therefore disjoint with every
  // class. The axioms found in both reasons carry the note.
  const several = await explain("DISJOINT_CLASSES", "Centaur", "Cat")
  expect(several.justifications.map(texts)).toEqual([
    [
      ["Animal DisjointWith Person", "in all justifications"],
      ["Cat SubClassOf Animal", undefined],
      ["Centaur SubClassOf Person", "in all justifications"],
    ],
    [
      ["Animal DisjointWith Person", "in all justifications"],
      ["Centaur SubClassOf Horse", undefined],
      ["Centaur SubClassOf Person", "in all justifications"],
      ["Horse SubClassOf Animal", undefined],
    ],
  ])
  // Laconic mode trims axioms to the part that matters: CatLover is defined as a Person with a pet
  // cat, but just the Person half is needed to reach Being.
  const laconic = await explain("SUBCLASS_OF", "CatLover", "Being", { mode: "laconic", maxJustifications: 1 })
  expect(laconic.justifications.map(texts)).toEqual([
    [
      ["CatLover SubClassOf Person", undefined],
      ["Person SubClassOf Being", undefined],
    ],
  ])
  // A statement that does not follow is a valid question with an empty answer, while a missing
  // target or an unknown kind is refused with 400.
  expect(await explain("SUBCLASS_OF", "Person", "Cat")).toEqual({ justifications: [], warnings: [] })
  expect(await explain("SUBCLASS_OF", "Person")).toMatchObject({
    status: 400,
    error: "“targetIri” is missing.",
  })
  expect(await explain("BROTHER_OF", "Person")).toMatchObject({ status: 400 })
})

test("tells why everything belongs to a class, which its description says", async () => {
  // Everything knows itself, and whoever knows something is an Agent, so everything is an Agent
  // and the class equals owl:Thing.
  const { ask } = await serverWithFamily(
    "ReflexiveObjectProperty(:knows) ObjectPropertyDomain(:knows :Agent)",
  )
  // The IRI contains a “#”, which would cut the query short if it were not encoded.
  const query = `reasonerType=ELK&classIri=${encodeURIComponent("http://x.org/f#Agent")}`
  const details = await ask("GET", `/api/ontology/{pid}/reasoner/inferred-class-details?${query}`)
  const [row, ...others] = details.body.inferredEquivalentClassesAxioms
  expect([row.definition, others]).toEqual(["owl:Thing", []])
  // The id of the row goes back as the target, so this also checks that what one route hands out
  // is understood by the other.
  const answer = await ask("POST", "/plugin-service/api/reasoner/{pid}/explain-entailment", {
    entailmentType: "EQUIVALENT_CLASSES",
    subjectIri: "http://x.org/f#Agent",
    targetIri: row.id,
  })
  const [reason] = answer.body.justifications
  expect(texts(reason).map(([text]) => text)).toEqual(["knows Domain Agent", "knows Reflexive"])
})

test("marks what clashes in a class that can have no members", async () => {
  const { explain } = await serverWithFamily()
  const { justifications } = await explain("UNSATISFIABLE_CLASS", "Centaur")
  expect(justifications).toHaveLength(1)
  // The justification also needs Horse SubClassOf Animal to reach the clash, but that link is
  // expected to stay unmarked.
  expect(
    justifications[0].axioms
      .filter(isClash)
      .map(({ text }: Axiom) => text)
      .sort(),
  ).toEqual(["Animal DisjointWith Person", "Centaur SubClassOf Horse", "Centaur SubClassOf Person"])
})

test("reports what makes an ontology inconsistent", async () => {
  // Each call starts a fresh server, so the added axioms of one report cannot affect the next.
  const report = async (more: string) => {
    const { ask } = await serverWithFamily(more)
    const path = "/plugin-service/api/reasoner/{pid}/explain-inconsistency"
    return (await ask("POST", path, { reasonerType: "HERMIT" })).body
  }
  // Centaur alone is no contradiction: a class without members is allowed in a consistent
  // ontology.
  expect(await report("")).toMatchObject({ isConsistent: true, totalIssues: 0, causes: [] })
  expect(await report("ClassAssertion(:Centaur :chiron)")).toMatchObject({
    isConsistent: false,
    message: "The ontology is inconsistent. One cause was found.",
    totalIssues: 1,
    causes: [
      {
        type: "DISJOINT_CLASSES",
        violations: [
          {
            individual: "chiron",
            individualIri: "http://x.org/f#chiron",
            disjointClasses: ["Animal", "Person"],
            typeDerivations: [
              { class: "Animal", via: "Centaur" },
              { class: "Person", via: "Centaur" },
            ],
          },
        ],
      },
    ],
  })
  // The same clash in two ways is one cause.
  const twice =
    "ClassAssertion(:Centaur :chiron) ClassAssertion(:Animal :chiron) ClassAssertion(:Person :chiron)"
  // chiron is an Animal and a Person both by direct assertion and through Centaur, which gives
  // several justifications for one clash.
  expect((await report(twice)).totalIssues).toBe(1)
  // The domain of hasPet makes tom a Person because he has a pet, which clashes with his being an
  // Animal. jerry plays no part in it.
  const used = await report("ClassAssertion(:Animal :tom) ObjectPropertyAssertion(:hasPet :tom :jerry)")
  expect(used.causes[0].violations).toEqual([
    {
      property: "has pet",
      propertyIri: "http://x.org/f#hasPet",
      individual: "tom",
      constraintKind: "domain",
      requiredClass: "Person",
      conflictingClass: "Animal",
    },
  ])
})

test("an ontology is not called consistent without a warning when Konclude fails", async () => {
  const folder = await temporaryFolder()
  await writeFile(join(folder, "Konclude"), "#!/bin/sh\nexit 1", { mode: 0o700 })
  vi.stubEnv("PATH", [folder, process.env.PATH].join(delimiter))
  // Registered right after the stub, so PATH is restored even when an expectation below fails.
  onTestFinished(() => void vi.unstubAllEnvs())
  const { ask } = await serverWithFamily(`ClassAssertion(:Pack :p)
    SubClassOf(:Pack ObjectMinCardinality(1000000 :has :Cat)) SubClassOf(:Pack ObjectUnionOf(:Cat :Horse))
    DisjointClasses(:Cat :Horse)`)
  const path = "/plugin-service/api/reasoner/{pid}/explain-inconsistency"
  const report = (await ask("POST", path, { reasonerType: "HERMIT" })).body
  // The exact match matters: no statements are reported as left out, so the warning consists of
  // the introduction and the sentence about time.
  expect(report.downgradedWarning).toBe("Something may be missing. The reasoner gave no answer in time.")
})
