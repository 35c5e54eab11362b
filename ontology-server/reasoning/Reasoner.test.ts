/*
 * Checks the Reasoner against slower ways to the same answers: `entails` and `decide`, which take
 * one question at a time, and Konclude where it is installed. Axioms in text form go through
 * `axiomsIn` into an Ontology, whose snapshot a Reasoner classifies; `concluded` and `placed` then
 * turn the numbered results back into lists that can be compared. The random tests share one small
 * vocabulary, so that a fixed list of statements covers what is compared. Other tests state a few
 * axioms by hand for a single effect. Several tests deliberately go on with one reasoner through
 * edits or queries, because what it remembers from before must not change later answers.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { type Axiom, type ClassExpression, isLogicalAxiom, type OwlAxiom } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { owl, xsd } from "../owl/vocabulary.ts"
import { axiomsIn } from "../testAxioms.ts"
import { testSeeds } from "../testSeeds.ts"
import { canDecide, decide, entails, outside } from "./entails.ts"
import { Individuals } from "./Individuals.ts"
import { findMissing } from "./konclude/findMissing.ts"
import { Inquiry } from "./konclude/Inquiry.ts"
import { Konclude } from "./konclude/Konclude.ts"
import { packConclusions, unpackConclusions } from "./packConclusions.ts"
import { Reasoner } from "./Reasoner.ts"
import type { PackedConclusions } from "./ReasoningEngine.ts"
import { BOTTOM, Taxonomy } from "./Taxonomy.ts"
import { disjunctiveAxioms, excludingAxioms, randomAxioms } from "./testRandomAxioms.ts"

const classes = ["A", "B", "C", "D", "E"].map(name => `http://x#${name}`)
const individuals = ["a", "b", "c"].map(name => `http://x#${name}`)
/**
 * Gives each name a group or number even if the random axioms never mention it; the lookups below
 * rely on that with their `!`.
 */
const declarations: readonly Axiom[] = [
  ...classes.map(entity => ({ type: "Declaration" as const, kind: "Class" as const, entity })),
  ...individuals.map(entity => ({ type: "Declaration" as const, kind: "NamedIndividual" as const, entity })),
]

/** All that can be said about them without expressions. */
const statements: readonly OwlAxiom[] = [
  ...[owl("Thing"), ...classes].flatMap(subClass =>
    [...classes, owl("Nothing")].map(superClass => ({ type: "SubClassOf" as const, subClass, superClass })),
  ),
  ...individuals.flatMap(individual =>
    classes.map(each => ({ type: "ClassAssertion" as const, class: each, individual })),
  ),
  { type: "SameIndividual", individuals: individuals.slice(0, 2) },
]

/** Which of the statements a classified ontology holds. */
function concluded({ conclusions }: { readonly conclusions: PackedConclusions }): readonly OwlAxiom[] {
  // From a contradiction everything follows, so all 52 statements count: 36 about subclasses, 15
  // about members and one about equality.
  if (!conclusions.isConsistent) return statements
  const taxonomy = new Taxonomy(conclusions.classes)
  const people = new Individuals(conclusions.individuals)
  // Equivalent classes share one group number, which the first comparison covers. A class that can
  // have no members is in BOTTOM and thus lies below everything.
  const isBelow = (lower: number, upper: number) =>
    lower === upper || lower === BOTTOM || taxonomy.ancestors(lower).has(upper)
  // Filtering keeps the order of `statements` and returns the very same objects. So results can be
  // compared with `toEqual` to another filtered list, or looked up in a Set.
  return statements.filter(statement => {
    // Individuals that are the same share one number. Both must be known, as two missing numbers
    // would look equal, too.
    if (statement.type === "SameIndividual")
      return new Set(statement.individuals.map(name => people.numberOf(name))).size === 1
    if (statement.type === "ClassAssertion") {
      // Only the most specific types are listed, so membership is found by climbing: if `a` has
      // the direct type A and A lies below B, `a` belongs to B as well.
      const types = people.directTypes(people.numberOf(statement.individual)!)
      return types.some(type => isBelow(type, taxonomy.groupOf(String(statement.class))!))
    }
    if (statement.type !== "SubClassOf") return false
    return isBelow(
      taxonomy.groupOf(String(statement.subClass))!,
      taxonomy.groupOf(String(statement.superClass))!,
    )
  })
}

const seeds = testSeeds(30)

test("after edits and queries follows what single questions find, in an ontology, its draft and an import", () => {
  for (const seed of seeds) {
    const texts = randomAxioms(seed, 14)
    // Another seed makes the queries differ from the axioms. There may be fewer than five of them,
    // hence the `query?.` below.
    const queries = axiomsIn(randomAxioms(seed + 500, 12).join("\n")).filter(
      ({ type }) => type === "SubClassOf",
    )
    const imported = Ontology.of([])
    // The same eight texts that edit 0 states again, so the first round compares a plain
    // classification before anything has changed.
    const shared = Ontology.of([...declarations, ...axiomsIn(texts.slice(2, 10).join("\n"))])
    const draft = shared.copy()
    // Brings an ontology to the given range of texts by the smallest change: what is in both
    // ranges is not touched, and declarations stay. The axioms are copied into an array first
    // because the loop removes some of them.
    const state = (ontology: Ontology, from: number, to: number) => {
      const stated = Ontology.of(axiomsIn(texts.slice(from, to).join("\n")))
      for (const axiom of [...ontology.axioms()])
        if (axiom.type !== "Declaration" && !stated.has(axiom)) ontology.remove(axiom)
      for (const axiom of stated.axioms()) ontology.add(axiom)
    }
    let reasoner = new Reasoner([shared.snapshot(), imported.snapshot()])
    // One axiom comes, an older one goes, and sometimes the import changes.
    for (let edit = 0; edit <= 4; edit++) {
      const ontology = edit % 2 === 0 ? shared : draft
      // The range moves by one text per round: 2 to 9, then 3 to 10, and at last 6 to 13, the end
      // of the 14 texts. As shared and draft take turns, the reasoner sees a small difference
      // although each of the two jumps by two texts.
      state(ontology, 2 + edit, 10 + edit)
      // Within these five rounds this happens only at edit 2, when text 0 comes into the import.
      if (edit % 3 === 2) state(imported, 0, edit - 1)
      const snapshots = [ontology.snapshot(), imported.snapshot()]
      // An update that returns false has not taken in the change, so a new reasoner has to start
      // from the snapshots.
      if (!reasoner.update(snapshots)) reasoner = new Reasoner(snapshots)
      const axioms = [ontology, imported].flatMap(each => [...each.axioms()]).filter(isLogicalAxiom)
      const expected = statements.filter(statement => entails(axioms, statement))
      expect(concluded(reasoner), `seed ${seed}, edit ${edit}`).toEqual(expected)
      const query = queries[edit]
      // The answer does not matter here; asking leaves traces in the reasoner that the next edit
      // has to cope with.
      if (reasoner.conclusions.isConsistent && query?.type === "SubClassOf") reasoner.query(query.subClass)
    }
  }
})

// In the last case the link to `:b` can come from one individual only, so there is at most one
// `:A`. Once `:a` is a `:B`, it needs two of them, and the ontology contradicts itself.
// `concluded` then returns all statements, among them that everything is nothing.
test.each([
  {
    name: "a new domain counts for what is related to itself",
    stated: "ClassAssertion(ObjectHasSelf(:r) :a) SubClassOf(:C ObjectMaxCardinality(1 :s :D))",
    added: "ObjectPropertyDomain(:r :B)",
    follows: "ClassAssertion(:B :a)",
  },
  {
    name: "an edit may contradict what only mattered to a query before",
    stated: "SubClassOf(:A ObjectAllValuesFrom(:r :B)) DisjointClasses(:B :C)",
    asked: { type: "ObjectSomeValuesFrom", property: "http://x#r", filler: "http://x#C" } as const,
    added: "SubClassOf(:A ObjectSomeValuesFrom(:r :C))",
    follows: "SubClassOf(:A owl:Nothing)",
  },
  {
    name: "what two others must be is one when somebody meets them",
    stated: `InverseFunctionalObjectProperty(:r) SubClassOf(:A ObjectHasValue(:r :b))
      SubClassOf(:B ObjectMinCardinality(2 :s :A)) ClassAssertion(:C :a)`,
    added: "ClassAssertion(:B :a)",
    follows: "SubClassOf(owl:Thing owl:Nothing)",
  },
])("$name", ({ stated, asked, added, follows }) => {
  const ontology = Ontology.of([...declarations, ...axiomsIn(stated)])
  const reasoner = new Reasoner([ontology.snapshot()])
  if (asked) reasoner.query(asked)
  for (const axiom of axiomsIn(added)) ontology.add(axiom)
  // Must be true: with a new reasoner instead, the test would say nothing about what an edit does
  // to earlier thoughts.
  expect(reasoner.update([ontology.snapshot()])).toBe(true)
  expect(concluded(reasoner)).toContainEqual(axiomsIn(follows)[0])
})

test("properties that can only have the same links lie below each other", () => {
  // `:a` is the only thing there is, and `:r` already links it to itself. Whatever `:s` may link
  // is therefore in `:r`, but `:s` may also be empty, so the two are not equivalent. The domain is
  // there to mention `:s`.
  const axioms = axiomsIn(`SubClassOf(owl:Thing ObjectOneOf(:a)) ObjectPropertyAssertion(:r :a :a)
    ObjectPropertyDomain(:s :A)`)
  const { objectProperties } = new Reasoner([Ontology.of(axioms).snapshot()]).conclusions
  const properties = new Taxonomy(objectProperties)
  expect([...properties.parents(properties.groupOf("http://x#s")!)]).toEqual([
    properties.groupOf("http://x#r"),
  ])
})

/** Each state links to the next one, which is one more in binary numbers: a few axioms speak of 2 to the power of `bits` things. */
function counter(bits: number): string {
  const only = (state: string, next: string) => `SubClassOf(${state} ObjectAllValuesFrom(:next ${next}))`
  const both = (one: string, other: string) => `ObjectIntersectionOf(${one} ${other})`
  const digits = Array.from({ length: bits }, (_, bit) => {
    const [zero, one, carries, rests] = [`:Zero${bit}`, `:One${bit}`, `:Carry${bit}`, `:Rest${bit}`]
    // The lowest bit always receives a carry, which adds the one; each higher bit depends on what
    // the bit below passes on.
    const [carried, rested] =
      bit === 0 ? ["owl:Thing", "owl:Nothing"] : [`:Carry${bit - 1}`, `:Rest${bit - 1}`]
    // A bit that receives a carry flips in the next state, otherwise it stays. The carry goes on
    // only from a one. From 01, the low bit turns to zero and carries, the high bit turns to one:
    // 10.
    return `SubClassOf(:Start ${zero}) ${only(both(carried, zero), one)} ${only(both(carried, one), zero)}
      ${only(both(rested, zero), zero)} ${only(both(rested, one), one)} SubClassOf(${both(carried, one)} ${carries})
      SubClassOf(${both(carried, zero)} ${rests}) SubClassOf(${rested} ${rests})`
  })
  // Start has zero in each bit, and as each state needs a next one, counting never stops by
  // itself.
  return `SubClassOf(:Start :State) SubClassOf(:State ObjectSomeValuesFrom(:next :State)) ${digits.join("\n")}`
}

test("what would take for ever is left out, and said to be", () => {
  const classify = (text: string) => new Reasoner([Ontology.of(axiomsIn(text)).snapshot()]).conclusions
  // 256 states are still few enough to leave nothing out.
  expect(classify(counter(8)).outside).toEqual([])
  const { outside, classes } = classify(`${counter(17)} SubClassOf(:State :Thing)`)
  // 131072 states are too many. As many axioms are left out as the counter has rules about the
  // next state, four for each bit.
  expect(outside).toHaveLength(4 * 17)
  const taxonomy = new Taxonomy(classes)
  // `:Thing` is an ordinary class here, not `owl:Thing`. That Start lies below it by way of State
  // must still be found, although other axioms were left out.
  expect(taxonomy.ancestors(taxonomy.groupOf("http://x#Start")!)).toContain(
    taxonomy.groupOf("http://x#Thing"),
  )
})

/** What a query says of each class and individual: whether it lies above or below the expression, or belongs to it. */
function placed(reasoner: Reasoner, expression: ClassExpression): readonly boolean[] {
  const taxonomy = new Taxonomy(reasoner.conclusions.classes)
  const people = new Individuals(reasoner.conclusions.individuals)
  const { equivalent, directSuperclasses, directSubclasses, instances } = reasoner.query(expression)
  const same = equivalent === undefined ? [] : [equivalent]
  // A query names only the nearest classes, so the taxonomy supplies those further up, and in the
  // next line those further down.
  const above = new Set([...same, ...directSuperclasses].flatMap(each => [each, ...taxonomy.ancestors(each)]))
  const below = new Set([...same, ...directSubclasses].flatMap(each => [each, ...taxonomy.descendants(each)]))
  const groups = classes.map(each => taxonomy.groupOf(each)!)
  // Five values for classes above, five for classes below, three for members; tests that only care
  // about members take the last three. An expression equivalent to BOTTOM has each class above it.
  return [
    ...groups.map(group => equivalent === BOTTOM || above.has(group)),
    ...groups.map(group => below.has(group)),
    ...individuals.map(name => instances.includes(people.numberOf(name)!)),
  ]
}

test("a query finds what single questions find, whatever was asked before", () => {
  let count = 0
  for (const seed of seeds) {
    const axioms = axiomsIn(randomAxioms(seed, 10).join("\n"))
    const reasoner = new Reasoner([Ontology.of([...declarations, ...axioms]).snapshot()])
    if (!reasoner.conclusions.isConsistent) continue
    for (const other of axiomsIn(randomAxioms(seed + 1000, 12).join("\n"))) {
      if (other.type !== "SubClassOf") continue
      // Takes the two sides of the axioms in turn, so that expressions from both positions are
      // tried.
      const expression = count++ % 2 === 0 ? other.subClass : other.superClass
      // Skips expressions that single questions cannot decide, since there would be nothing to
      // compare with.
      if (!canDecide({ ...other, subClass: expression, superClass: expression })) continue
      const isBelow = (subClass: ClassExpression, superClass: ClassExpression) =>
        entails(axioms, { type: "SubClassOf", subClass, superClass })
      // Membership is asked as a subclass question, too: `a` belongs to the expression if the
      // class of just `a` lies below it.
      expect(placed(reasoner, expression), `seed ${seed}, ${JSON.stringify(expression)}`).toEqual([
        ...classes.map(each => isBelow(expression, each)),
        ...classes.map(each => isBelow(each, expression)),
        ...individuals.map(each => isBelow({ type: "ObjectOneOf", individuals: [each] }, expression)),
      ])
    }
  }
})

test('"not" finds everybody who cannot be what others are not linked to', () => {
  const meat = "http://x#A"
  const operands: readonly ClassExpression[] = [
    meat,
    { type: "ObjectIntersectionOf", operands: [meat, "http://x#B"] },
    { type: "ObjectSomeValuesFrom", property: "http://x#r", filler: meat },
  ]
  let count = 0
  for (const seed of testSeeds(150)) {
    const axioms = axiomsIn(excludingAxioms(seed, 4).join("\n"))
    const reasoner = new Reasoner([Ontology.of([...declarations, ...axioms]).snapshot()])
    if (!reasoner.conclusions.isConsistent) continue
    for (const operand of operands) {
      const expression = { type: "ObjectComplementOf", operand } as const
      const belongs = individuals.map(individual =>
        entails(axioms, { type: "ClassAssertion", class: expression, individual }),
      )
      expect(placed(reasoner, expression).slice(-3), `seed ${seed}, ${JSON.stringify(operand)}`).toEqual(
        belongs,
      )
      if (belongs.includes(true)) count++
    }
  }
  // Makes sure that there was something to find; if nobody ever belonged to a "not", finding
  // nobody would pass as well.
  expect(count).toBeGreaterThan(50)
})

test("who was only supposed to belong to a class does not count as one of its members later", () => {
  const axioms =
    axiomsIn(`ObjectPropertyAssertion(:r :c :c) ObjectPropertyAssertion(:r :b :c) DifferentIndividuals(:a :b :c)
    SubClassOf(ObjectMinCardinality(2 ObjectInverseOf(:r) :A) :B)`)
  const reasoner = new Reasoner([Ontology.of([...declarations, ...axioms]).snapshot()])
  const [one, other] = classes as [string, string]
  // These two queries come first to make the reasoner suppose members of `:A`. If `:b` and `:c`
  // stayed in it, `:c` would have two of them linked to it and wrongly count as a `:B` in the
  // union asked about last.
  reasoner.query({ type: "ObjectComplementOf", operand: one })
  reasoner.query({ type: "ObjectSomeValuesFrom", property: "http://x#r", filler: one })
  expect(placed(reasoner, { type: "ObjectUnionOf", operands: [one, other] }).slice(-3)).not.toContain(true)
})

const konclude = Konclude.find()

test.skipIf(!konclude)("single questions are answered as by Konclude", async () => {
  let count = 0
  for (const seed of seeds.slice(0, 3)) {
    const axioms = axiomsIn(randomAxioms(seed, 9).join("\n"))
    const isWhole = outside(axioms).length === 0
    const inquiry = new Inquiry(axioms, konclude!, {})
    const found = await inquiry.whichFollow(statements)
    // Without all answers from Konclude a missing statement could mean either no or unknown.
    if (inquiry.isCut) continue
    count++
    for (const statement of statements) {
      const isTrue = entails(axioms, statement)
      // Nothing is ever false; everything is found where all axioms are taken in.
      if (isTrue || isWhole)
        expect([statement, isTrue], `seed ${seed}`).toEqual([statement, found.has(statement)])
    }
  }
  // Fails if each seed was skipped, as the loop would then have compared nothing.
  expect(count).toBeGreaterThan(0)
})

/** Axioms of which some say "either … or" in one way or another. */
const withChoices = (seed: number, count: number) =>
  axiomsIn([...randomAxioms(seed, count), ...disjunctiveAxioms(seed, 3)].join("\n")).sort(
    (one, other) => (JSON.stringify(one).length % 7) - (JSON.stringify(other).length % 7),
  )

test("trying out all cases after an edit finds what single questions find, nearly always all of it", () => {
  let [needed, complete] = [0, 0]
  for (const seed of seeds) {
    const axioms = withChoices(seed, 8)
    // The first three axioms are held back. Edits 1 to 3 add numbers 0, 1 and 2 and remove 6, 7
    // and 8, so the list needs at least nine entries.
    const ontology = Ontology.of([...declarations, ...axioms.slice(3)])
    let reasoner = new Reasoner([ontology.snapshot()])
    for (let edit = 0; edit <= 3; edit++) {
      if (edit > 0) {
        ontology.add(axioms[edit - 1]!)
        ontology.remove(axioms[edit + 5]!)
        if (!reasoner.update([ontology.snapshot()])) reasoner = new Reasoner([ontology.snapshot()])
      }
      // Has to be read before `considerCases`, which changes the conclusions.
      const isOpen = reasoner.conclusions.isConsistent && reasoner.conclusions.outside.length > 0
      reasoner.considerCases()
      const isComplete = reasoner.conclusions.outside.length === 0
      if (isOpen) needed++
      if (isOpen && isComplete) complete++
      const stated = [...ontology.axioms()].filter(isLogicalAxiom)
      const found = new Set(concluded(reasoner))
      for (const statement of statements) {
        const answer = decide(stated, statement)
        // Undefined means that the question could not be decided. Where axioms are still left out,
        // a true statement may be missing, but a false one must not be found.
        if (answer !== undefined && (isComplete || !answer))
          expect([statement, found.has(statement)], `seed ${seed}, edit ${edit}`).toEqual([statement, answer])
      }
    }
  }
  // What is left mostly counts links that chains add up to, which OWL 2 DL does not allow.
  expect(complete / needed).toBeGreaterThan(0.85)
})

test("a busy computer finds out as much", () => {
  let now = 0
  // An hour passes with each look at the clock, so a limit measured by `Date.now` would be over at
  // once. The union must be worked out nevertheless.
  vi.spyOn(Date, "now").mockImplementation(() => (now += 3_600_000))
  onTestFinished(() => void vi.restoreAllMocks())
  const axioms = axiomsIn("SubClassOf(:A ObjectUnionOf(:B :C)) SubClassOf(:B :D) SubClassOf(:C :D)")
  const reasoner = new Reasoner([Ontology.of(axioms).snapshot()])
  reasoner.considerCases()
  expect(reasoner.conclusions.outside).toEqual([])
})

test("no world is made of a million cells", () => {
  const axioms = axiomsIn(`SubClassOf(:Animal ObjectMinCardinality(1000000 :has :Cell))
    SubClassOf(:Animal ObjectUnionOf(:Cat :Dog)) SubClassOf(:Cat :Pet) SubClassOf(:Dog :Pet)`)
  const reasoner = new Reasoner([Ontology.of(axioms).snapshot()])
  reasoner.considerCases()
  // One axiom may stay outside; the choice between cat and dog needs no more than small worlds.
  expect(reasoner.conclusions.outside).toHaveLength(1)
})

test.each(["1.5", "2020-01-01"])("the only value that two limits leave is written as they are: %s", value => {
  // Lower and upper limit are equal, so just one value is left. It must come back with the text
  // and datatype of the limits.
  const datatype = xsd(value === "1.5" ? "double" : "date")
  const limit = (name: string) => `xsd:${name}Inclusive "${value}"^^<${datatype}>`
  const axioms = axiomsIn(
    `ClassAssertion(DataSomeValuesFrom(:p DatatypeRestriction(<${datatype}> ${limit("min")} ${limit("max")})) :a)`,
  )
  const { toValues } = new Reasoner([Ontology.of(axioms).snapshot()]).relationsOf("http://x#a")
  expect(toValues).toEqual([{ property: "http://x#p", value: { value, datatype } }])
})

test("a stated value stays as it is written when a limit writes it in another way", () => {
  const axioms =
    axiomsIn(`SubClassOf(:Adult DataSomeValuesFrom(:age DatatypeRestriction(xsd:integer xsd:minInclusive "18"^^xsd:integer)))
    DataPropertyAssertion(:age :a "18"^^xsd:int)`)
  const { toValues } = new Reasoner([Ontology.of(axioms).snapshot()]).relationsOf("http://x#a")
  // Both literals mean the number 18. There must be a single entry, with the datatype of the
  // statement rather than that of the limit.
  expect(toValues.map(({ value }) => value.datatype)).toEqual([xsd("int")])
})

test("somebody is related to whom they are related to in every case", () => {
  const axioms =
    axiomsIn(`ClassAssertion(ObjectUnionOf(ObjectHasValue(:likes :b) ObjectHasValue(:loves :b)) :a)
    SubObjectPropertyOf(:loves :knows) SubObjectPropertyOf(:likes :knows)`)
  const { toIndividuals } = new Reasoner([Ontology.of(axioms).snapshot()]).relationsOf("http://x#a")
  // Neither `:likes` nor `:loves` is certain, as either may be the one that holds; `:knows`
  // follows from both. No call of `considerCases` is needed before.
  expect(toIndividuals).toEqual([{ property: "http://x#knows", target: "http://x#b" }])
})

test.skipIf(!konclude)("of either … or nothing is missing, with Konclude and without", async () => {
  let count = 0
  for (const seed of seeds.slice(0, 4)) {
    const axioms = withChoices(seed, 5)
    // `findMissing` may call this again with statements that Konclude has confirmed; each call
    // classifies everything anew with those added.
    const classify = async (confirmed: readonly OwlAxiom[]) =>
      unpackConclusions(
        new Reasoner([Ontology.of([...declarations, ...axioms, ...confirmed]).snapshot()]).conclusions,
      )
    const inquiry = new Inquiry(axioms, konclude!, {})
    const conclusions = packConclusions(await findMissing(await classify([]), axioms, inquiry, classify))
    // The expected answers come from an inquiry of their own, one statement at a time, instead of
    // the one that `findMissing` has used.
    const single = new Inquiry(axioms, konclude!, {})
    const answers = await Promise.all(statements.map(statement => single.follows(statement)))
    if (inquiry.isCut || answers.includes(undefined)) continue
    count++
    const expected = statements.filter((_, index) => answers[index])
    expect(concluded({ conclusions }), `seed ${seed}`).toEqual(expected)
    const alone = new Reasoner([Ontology.of([...declarations, ...axioms]).snapshot()])
    alone.considerCases()
    // Without Konclude, completeness is only expected where trying out cases has left no axiom
    // outside.
    if (alone.conclusions.outside.length === 0) expect(concluded(alone), `seed ${seed}`).toEqual(expected)
  }
  expect(count).toBeGreaterThan(0)
})
