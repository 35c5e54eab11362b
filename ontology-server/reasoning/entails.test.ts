/*
 * Checks the reasoner from the outside: axioms and a statement are written in OWL functional
 * syntax, parsed, and handed to `entails` or `decide`, whose answer is compared with the expected
 * one. The first table demands that each axiom is needed for its conclusion, the tables on data
 * ask whether axioms contradict each other, and a later one needs reasoning by cases or an answer
 * that stays open. Two tests look at which axioms `outside` reports. The last one checks random
 * axioms against a small world in which they hold, so a conclusion that is false there exposes a
 * wrong inference.
 */
import { expect, test } from "vitest"
import { isLogicalAxiom, type OwlAxiom } from "../owl/axioms.ts"
import { readFunctional } from "../owl/readFunctional.ts"
import { testSeeds } from "../testSeeds.ts"
import { canDecide, decide, entails, outside } from "./entails.ts"
import { inclusionsOf } from "./rules/inclusionsOf.ts"
import { randomAxioms } from "./testRandomAxioms.ts"
import { SmallWorld } from "./testSmallWorld.ts"

/**
 * The default prefix is declared here, so `:A` becomes `x:A`; `owl:`, `xsd:` and `rdf:` are used
 * without a declaration. What is not a logical axiom is dropped without notice. Each call parses
 * anew, so axioms from two calls can be compared by content but not by identity.
 */
const read = (axioms: string): OwlAxiom[] =>
  [...readFunctional(`Prefix(:=<x:>) Ontology(${axioms})`).axioms()].filter(isLogicalAxiom)

/**
 * OWL worlds have at least one thing in them, so this can follow only from axioms that cannot be
 * true together. Asking `decide` for it is how the data tests ask for a contradiction.
 */
const contradiction = read("SubClassOf(owl:Thing owl:Nothing)")[0]!

// A new row has to be minimal, since the test leaves out each axiom in turn. The least obvious row
// is the one that ends in `SubClassOf(:A :B)`: an `:A` called x has an `:r` link to some y in
// `:B`, and y has a predecessor z in `:B`. Because z is in `:B`, y is in `:C`, so both x and z are
// in `:D`. As y allows one such predecessor, x is z and therefore in `:B`.
test.each([
  // Classes
  [
    "EquivalentClasses(:C ObjectIntersectionOf(:A :B)) SubClassOf(:D :A) SubClassOf(:D :B)",
    "SubClassOf(:D :C)",
  ],
  [
    "SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(:B :C)",
    "SubClassOf(:A ObjectSomeValuesFrom(:r :C))",
  ],
  ["SubClassOf(ObjectUnionOf(:A :B) :C)", "SubClassOf(:B :C)"],
  ["DisjointClasses(:Woman :Man) ClassAssertion(:Man :a)", "ClassAssertion(ObjectComplementOf(:Woman) :a)"],
  ["SubClassOf(:A :B)", "SubClassOf(:A ObjectUnionOf(:B :C))"],
  ["SubClassOf(:A ObjectUnionOf())", "SubClassOf(:A owl:Nothing)"],
  ["SubClassOf(:A ObjectOneOf())", "SubClassOf(:A owl:Nothing)"],
  ["DisjointClasses(:A :B) SubClassOf(:C :A) SubClassOf(:C :B)", "SubClassOf(:C owl:Nothing)"],
  [
    "DisjointClasses(:A :B :C :D :E :F :G :H :I :J) SubClassOf(:X :F) SubClassOf(:X :J)",
    "SubClassOf(:X owl:Nothing)",
  ],
  ["SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(:B owl:Nothing)", "SubClassOf(:A owl:Nothing)"],
  // Properties
  [
    "TransitiveObjectProperty(:r) SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(:B ObjectSomeValuesFrom(:r :C))",
    "SubClassOf(:A ObjectSomeValuesFrom(:r :C))",
  ],
  [
    "SubObjectPropertyOf(ObjectPropertyChain(:r :s) :r) SubClassOf(:A ObjectSomeValuesFrom(:r ObjectSomeValuesFrom(:s ObjectSomeValuesFrom(:s :B))))",
    "SubClassOf(:A ObjectSomeValuesFrom(:r :B))",
  ],
  ["SubObjectPropertyOf(:r :s) ObjectPropertyRange(:s :B)", "ObjectPropertyRange(:r :B)"],
  ["SubObjectPropertyOf(:r :s) SubObjectPropertyOf(:s :t)", "SubObjectPropertyOf(:r :t)"],
  [
    "FunctionalObjectProperty(:r) InverseObjectProperties(:r :s) ReflexiveObjectProperty(:s)",
    "SubObjectPropertyOf(:s :r)",
  ],
  ["InverseObjectProperties(:r :s) SymmetricObjectProperty(:s)", "EquivalentObjectProperties(:r :s)"],
  ["ReflexiveObjectProperty(:r) SubClassOf(ObjectSomeValuesFrom(:r :A) :B)", "SubClassOf(:A :B)"],
  // "Only", inverses and "at most one"
  [
    "SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(:A ObjectAllValuesFrom(:r :C)) DisjointClasses(:B :C)",
    "SubClassOf(:A owl:Nothing)",
  ],
  [
    "SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(ObjectSomeValuesFrom(ObjectInverseOf(:r) :A) :C) SubClassOf(ObjectSomeValuesFrom(:r :C) :D)",
    "SubClassOf(:A :D)",
  ],
  [
    "FunctionalObjectProperty(:r) SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(:A ObjectSomeValuesFrom(:r :C))",
    "SubClassOf(:A ObjectSomeValuesFrom(:r ObjectIntersectionOf(:B :C)))",
  ],
  [
    "SubClassOf(:A ObjectMinCardinality(2 :r :B)) ObjectPropertyRange(:r :C) SubClassOf(:A ObjectMaxCardinality(1 :r :C))",
    "SubClassOf(:A owl:Nothing)",
  ],
  [
    "SubClassOf(:A ObjectMaxCardinality(1 :r :B)) SubClassOf(:A ObjectSomeValuesFrom(:r ObjectIntersectionOf(:B :C))) SubClassOf(:A ObjectSomeValuesFrom(:r ObjectIntersectionOf(:B :D)))",
    "SubClassOf(:A ObjectSomeValuesFrom(:r ObjectIntersectionOf(:C :D)))",
  ],
  [
    "SubClassOf(:A ObjectSomeValuesFrom(:r :B)) SubClassOf(:B ObjectMaxCardinality(1 ObjectInverseOf(:r) :D)) SubClassOf(:B ObjectSomeValuesFrom(ObjectInverseOf(:r) :B)) SubClassOf(:B ObjectAllValuesFrom(:r :C)) SubClassOf(:C ObjectAllValuesFrom(ObjectInverseOf(:r) :D))",
    "SubClassOf(:A :B)",
  ],
  // Individuals
  [
    "InverseFunctionalObjectProperty(:r) SubClassOf(:A ObjectHasValue(:r :a)) SubClassOf(:A ObjectSomeValuesFrom(:s :A)) ReflexiveObjectProperty(:t)",
    "SubClassOf(:A ObjectIntersectionOf(ObjectHasSelf(:s) ObjectHasSelf(:t)))",
  ],
  [
    "DisjointObjectProperties(:r :s) InverseFunctionalObjectProperty(:r) SymmetricObjectProperty(:s) SubClassOf(:A ObjectSomeValuesFrom(:r ObjectSomeValuesFrom(:s :A))) SubClassOf(:A ObjectHasValue(:r :a))",
    "SubClassOf(:A owl:Nothing)",
  ],
  [
    "FunctionalObjectProperty(:r) ObjectPropertyAssertion(:r :a :b) ObjectPropertyAssertion(:r :a :c)",
    "SameIndividual(:b :c)",
  ],
  [
    "InverseFunctionalObjectProperty(:r) SubClassOf(:A ObjectHasValue(:r :a)) ClassAssertion(:A :b) ClassAssertion(:A :c) ClassAssertion(:B :b)",
    "ClassAssertion(:B :c)",
  ],
  ["ClassAssertion(:A :a) ClassAssertion(:B :b) DisjointClasses(:A :B)", "DifferentIndividuals(:a :b)"],
  [
    'HasKey(:A (:r) (:n)) ClassAssertion(:A :a) ClassAssertion(:A :b) ObjectPropertyAssertion(:r :a :c) ObjectPropertyAssertion(:r :b :d) SameIndividual(:c :d) DataPropertyAssertion(:n :a "7"^^xsd:int) DataPropertyAssertion(:n :b "7"^^xsd:long)',
    "SameIndividual(:a :b)",
  ],
  // Counting
  [
    "SubClassOf(ObjectMinCardinality(2 :r :C) :Big) ObjectPropertyAssertion(:r :a :b) ObjectPropertyAssertion(:r :a :c) ClassAssertion(:C :b) ClassAssertion(:C :c) DifferentIndividuals(:b :c)",
    "ClassAssertion(:Big :a)",
  ],
  [
    "SubClassOf(ObjectMinCardinality(2 :r) :Big) SubClassOf(:A ObjectMinCardinality(3 :s :C)) SubObjectPropertyOf(:s :r)",
    "SubClassOf(:A :Big)",
  ],
  [
    "SubClassOf(:A ObjectMaxCardinality(2 :r)) SubClassOf(:A ObjectMinCardinality(3 :r :C))",
    "SubClassOf(:A owl:Nothing)",
  ],
  // What only holds because the class has members: then :a belongs to :B, and whatever has it does, too.
  [
    "SubClassOf(:A ObjectSomeValuesFrom(:r ObjectIntersectionOf(:B ObjectOneOf(:a)))) SubClassOf(:A ObjectHasValue(:s :a))",
    "SubClassOf(:A ObjectSomeValuesFrom(:s :B))",
  ],
  // Data values
  [
    'EquivalentClasses(:Adult DataSomeValuesFrom(:age DatatypeRestriction(xsd:integer xsd:minInclusive "18"^^xsd:integer))) DataPropertyAssertion(:age :ann "18.0"^^xsd:decimal)',
    "ClassAssertion(:Adult :ann)",
  ],
  [
    'SubClassOf(:A DataHasValue(:age "5"^^xsd:int)) DataPropertyRange(:age xsd:string)',
    "SubClassOf(:A owl:Nothing)",
  ],
  [
    'FunctionalDataProperty(:age) SubClassOf(:A DataHasValue(:age "5"^^xsd:int)) SubClassOf(:A DataHasValue(:age "6"^^xsd:int))',
    "SubClassOf(:A owl:Nothing)",
  ],
  ["DataPropertyRange(:age xsd:byte)", "DataPropertyRange(:age xsd:decimal)"],
  [
    'DataPropertyRange(:age xsd:integer) SubClassOf(:A DataSomeValuesFrom(:age DatatypeRestriction(xsd:decimal xsd:minExclusive "4.5"^^xsd:decimal xsd:maxExclusive "5.5"^^xsd:decimal)))',
    'SubClassOf(:A DataHasValue(:age "5"^^xsd:integer))',
  ],
  ["ClassAssertion(:A :a) SubClassOf(:A owl:Nothing)", "SubClassOf(owl:Thing owl:Nothing)"],
])("%s makes %s true", (axioms, statement) => {
  // Just the first axiom is asked for, so a row's statement has to be a single one.
  const [asked] = read(statement)
  // The axioms must lie within what `outside` accepts, but the statement need not: a union on the
  // right is asked for in one row, though as an axiom it is reported as outside further down.
  expect(outside(read(axioms))).toEqual([])
  expect(canDecide(asked!)).toBe(true)
  expect(entails(read(axioms), asked!)).toBe(true)
  // And no axiom is there for nothing.
  const all = read(axioms)
  // The axiom is left out by identity, which works because `all` comes from one parse. An axiom
  // written twice in a row would fail here, as its copy would still carry the conclusion. In the
  // first row, without `SubClassOf(:D :B)` nothing puts `:D` into `:B`, and so not into `:C`
  // either.
  for (const axiom of all)
    expect(
      entails(
        all.filter(other => other !== axiom),
        asked!,
      ),
      JSON.stringify(axiom),
    ).toBe(false)
})

/**
 * A functional property has at most one value for `:a`, so both literals must mean the same value.
 * If they do not, the axioms contradict each other. The arguments are whole literals with quotes
 * and type, as they go into the text unchanged.
 */
const twice = (one: string, other: string) =>
  `FunctionalDataProperty(:p) DataPropertyAssertion(:p :a ${one}) DataPropertyAssertion(:p :a ${other})`

test.each([
  ['"2020-01-01"^^xsd:date', '"2020-01-02"^^xsd:date', false],
  ['"2020-01-01T12:00:00Z"^^xsd:dateTime', '"2020-01-01T12:00:00.0+00:00"^^xsd:dateTimeStamp', true],
  ['"2020-01-01T12:00:00Z"^^xsd:dateTime', '"2020-01-01T13:00:00+01:00"^^xsd:dateTime', false],
  ['"http://a"^^xsd:anyURI', '"http://b"^^xsd:anyURI', false],
  ['"12345678901234567890"^^xsd:integer', '"12345678901234567891"^^xsd:integer', false],
  ['"12345678901234567890"^^xsd:integer', '"+12345678901234567890.00"^^xsd:decimal', true],
  ['"3/6"^^owl:rational', '"0.5"^^xsd:decimal', true],
  ['"0.0"^^xsd:float', '"-0.0"^^xsd:float', false],
  ['"1.0"^^xsd:float', '"1.0"^^xsd:double', false],
  ['"0aff"^^xsd:hexBinary', '"0AFF"^^xsd:hexBinary', true],
  ['"a  b"^^xsd:token', '"a b"', true],
  ['"a\u00a0b"^^xsd:token', '"a b"', false],
  ['"a"@en', '"a@EN"^^rdf:PlainLiteral', true],
  ['"true"^^xsd:boolean', '"0"^^xsd:boolean', false],
])("%s and %s: one value? %s", (one, other, isSame) => {
  // The expectation is turned round, since different values are what makes a contradiction. For
  // equal values the answer has to be a definite false; undefined would fail.
  expect(decide(read(twice(one, other)), contradiction)).toBe(!isSame)
})

// Several rows go wrong if values are compared as text or piece by piece: the year 12024 sorts
// before 2024 as text, and .25 is less than .3 although 25 is more than 3. 24:00:00 on 29 February
// is the first moment of 1 March, and 13:00 at +02:00 is exactly 11:00Z. Without a time zone,
// midnight is only 12 hours after the limit, which is less than 14 and so not surely later; noon
// is 24 hours after it.
test.each([
  ["date", "2000-01-01", "min", "2000-01-01", true],
  ["date", "1999-12-31", "min", "2000-01-01", false],
  ["date", "-0044-03-15", "max", "0001-01-01", true],
  ["gYear", "12024", "min", "2024", true],
  ["dateTime", "2020-02-29T24:00:00", "min", "2020-03-01T00:00:00", true],
  ["dateTime", "2020-01-01T12:00:00.25", "min", "2020-01-01T12:00:00.3", false],
  ["dateTime", "2020-01-01T13:00:00+02:00", "max", "2020-01-01T11:00:00Z", true],
  // It may lie up to 14 hours from there.
  ["dateTime", "2020-01-02T00:00:00", "min", "2020-01-01T12:00:00Z", false],
  ["dateTime", "2020-01-02T12:00:00", "min", "2020-01-01T12:00:00Z", true],
])("the %s %s is %s %s: %s", (type, value, side, limit, isWithin) => {
  // The limit belongs to the range, so the first row, where value and limit are the same day, lies
  // within.
  const range = `DatatypeRestriction(xsd:${type} xsd:${side}Inclusive "${limit}"^^xsd:${type})`
  const axioms = `DataPropertyAssertion(:p :a "${value}"^^xsd:${type}) DataPropertyRange(:p ${range})`
  // The range axiom forces the asserted value into the range, so a contradiction means that it
  // lies outside. A value that cannot be compared with the limit for sure counts as outside, too.
  expect(decide(read(axioms), contradiction)).toBe(!isWithin)
})

// Several rows count values: `xsd:boolean` has two, so three different ones are impossible, and
// the enumeration of three cannot supply four. A minimum of two with one value known is fine,
// because that value counts towards the two.
test.each([
  [
    'DisjointDataProperties(:p :q) DataPropertyAssertion(:p :a "1"^^xsd:int) DataPropertyAssertion(:q :a "1.0"^^xsd:decimal)',
    true,
  ],
  ["ClassAssertion(DataMinCardinality(3 :p xsd:boolean) :a)", true],
  // A known value is one of them.
  ['ClassAssertion(DataMinCardinality(2 :p) :a) DataPropertyAssertion(:p :a "x")', false],
  [
    'ClassAssertion(DataMinCardinality(3 :p xsd:boolean) :a) DataPropertyAssertion(:p :a "true"^^xsd:boolean)',
    true,
  ],
  [
    'ClassAssertion(DataMinCardinality(4 :p) :a) DataPropertyRange(:p DataOneOf("0.5"^^xsd:decimal "1.5"^^xsd:decimal "x"))',
    true,
  ],
  ['ClassAssertion(DataSomeValuesFrom(:p DataOneOf("0.5"^^xsd:decimal "1.5"^^xsd:decimal)) :a)', false],
  ['DataPropertyAssertion(:p :a "a b") DataPropertyRange(:p xsd:NCName)', true],
  // Either value leads to the contradiction.
  [
    'ClassAssertion(DataSomeValuesFrom(:p xsd:boolean) :a) SubClassOf(DataHasValue(:p "true"^^xsd:boolean) owl:Nothing) SubClassOf(DataHasValue(:p "false"^^xsd:boolean) owl:Nothing)',
    true,
  ],
  // Nobody knows which other literals mean the same.
  [twice('"<a/>"^^rdf:XMLLiteral', '"<a></a>"^^rdf:XMLLiteral'), undefined],
])("%s: a contradiction? %s", (axioms, answer) => {
  // Undefined is an answer of its own, and `toBe` keeps it apart from false: it says that nothing
  // is known, not that the axioms agree.
  expect(decide(read(axioms), contradiction)).toBe(answer)
})

/**
 * Names may stand for the same thing in OWL, so a second link from `:a` to `:c` does not yet make
 * two. Only when `:b` and `:c` cannot be one, as with `:B` and its complement, is `:a` in `:Big`.
 */
const few = "SubClassOf(ObjectMinCardinality(2 :r) :Big) ObjectPropertyAssertion(:r :a :b)"
/**
 * A topping of a Margherita is tomato or cheese, and neither can be meat, so both cases must be
 * gone through to find it vegetarian. A hot pizza has salami, which is meat, and so falls under
 * `:Other`. A mere pizza may have any topping, hence the false in the third of its rows.
 */
const pizza = `SubClassOf(:Margherita :Pizza) SubClassOf(:Margherita ObjectAllValuesFrom(:has ObjectUnionOf(:Tomato :Cheese)))
  DisjointClasses(:Meat :Tomato :Cheese) SubClassOf(:Salami :Meat) SubClassOf(:Hot ObjectSomeValuesFrom(:has :Salami))
  EquivalentClasses(:Vegetarian ObjectIntersectionOf(:Pizza ObjectComplementOf(ObjectSomeValuesFrom(:has :Meat))))
  EquivalentClasses(:Other ObjectIntersectionOf(:Pizza ObjectComplementOf(:Vegetarian)))`

// These go through `decide`, which has to try out the cases. In the row about Iokaste, if
// Polynices is a killer, he is the child sought, with Thersander as the one who is not; if he is
// none, it is Oedipus, with Polynices. The statement holds both ways, although nobody can tell
// which.
test.each([
  ["SubClassOf(:A ObjectUnionOf(:B :C)) SubClassOf(:B :D) SubClassOf(:C :D)", "SubClassOf(:A :D)", true],
  ["SubClassOf(:A ObjectUnionOf(:B :C)) SubClassOf(:B :D)", "SubClassOf(:A :D)", false],
  [pizza, "SubClassOf(:Margherita :Vegetarian)", true],
  [pizza, "SubClassOf(ObjectIntersectionOf(:Hot :Pizza) :Other)", true],
  [pizza, "SubClassOf(:Pizza :Vegetarian)", false],
  // Whoever is not the same as the other one is different from it.
  [`${few} ObjectPropertyAssertion(:r :a :c)`, "ClassAssertion(:Big :a)", false],
  [
    `${few} ObjectPropertyAssertion(:r :a :c) ClassAssertion(:B :b) ClassAssertion(ObjectComplementOf(:B) :c)`,
    "ClassAssertion(:Big :a)",
    true,
  ],
  // Oedipus killed his father and married his mother; their son Polynices has a son who killed nobody.
  [
    `ObjectPropertyAssertion(:child :iokaste :oedipus) ObjectPropertyAssertion(:child :iokaste :polynices)
     ObjectPropertyAssertion(:child :oedipus :polynices) ObjectPropertyAssertion(:child :polynices :thersander)
     ClassAssertion(:Killer :oedipus) ClassAssertion(ObjectComplementOf(:Killer) :thersander)`,
    "ClassAssertion(ObjectSomeValuesFrom(:child ObjectIntersectionOf(:Killer ObjectSomeValuesFrom(:child ObjectComplementOf(:Killer)))) :iokaste)",
    true,
  ],
  // Everybody has a parent, who has a parent, and so on.
  [
    `SubClassOf(:Person ObjectSomeValuesFrom(:parent :Person)) SubClassOf(:Person ObjectUnionOf(:Rich :Poor))
     InverseObjectProperties(:parent :child) InverseFunctionalObjectProperty(:parent) SubClassOf(:Rich ObjectAllValuesFrom(:child :Rich))`,
    "SubClassOf(:Poor ObjectSomeValuesFrom(:parent :Poor))",
    false,
  ],
  ["HasKey(:A () (:n)) SubClassOf(:B ObjectOneOf(:a :b))", "SubClassOf(:B :A)", false],
  // Of two numbers one is not 2; the engine does not find that, and must not say that it is false.
  [
    "ClassAssertion(DataMinCardinality(2 :p xsd:integer) :a)",
    'ClassAssertion(DataSomeValuesFrom(:p DataComplementOf(DataOneOf("2"^^xsd:integer))) :a)',
    undefined,
  ],
])("%s makes %s true in every case: %s", (axioms, statement, answer) => {
  expect(decide(read(axioms), read(statement)[0]!)).toBe(answer)
})

// The limit stands on the right of the inclusion here; the next table has one on the left, which
// does lie outside.
test("at most a thousand million is no condition", () => {
  expect(outside(read("SubClassOf(:A ObjectMaxCardinality(1000000000 :r))"))).toEqual([])
})

// Most of these hide an "or". That whatever is not in `:A` is in `:B` means that everything is in
// one of the two, and a limit of two on the left means being in `:A` or having at least three
// links. Lying outside does not stop `decide`, which is given unions above.
test.each([
  "SubClassOf(:A ObjectUnionOf(:B :C))",
  "SubClassOf(ObjectAllValuesFrom(:r :A) :B)",
  "SubClassOf(ObjectComplementOf(:A) :B)",
  "SubClassOf(:A ObjectSomeValuesFrom(:r ObjectOneOf(:a :b)))",
  "SubClassOf(ObjectMaxCardinality(2 :r) :A)",
  "HasKey(:A () ())",
])("%s lies outside", axiom => {
  // Both sides are parsed separately, so the axioms are compared by structure.
  expect(outside(read(axiom))).toEqual(read(axiom))
})

// This tests in one direction only: what is said to follow must be true. A conclusion that the
// engine misses goes unnoticed here.
test("nothing follows that is false in a world where the axioms hold", () => {
  // Counts the conclusions that were really checked, as the loop would also pass if nothing ever
  // followed.
  let count = 0
  for (const seed of testSeeds(300)) {
    const world = new SmallWorld(seed)
    // Each third seed speaks of data.
    const possible = read(randomAxioms(seed * 3, 60).join("\n")).filter(axiom => world.holds(axiom))
    // Since they all hold in this world, so must whatever follows from them. Which eight are taken
    // depends on the seed alone.
    const axioms = possible.slice(0, 8)
    // As 3000 is a multiple of 3, the statements stay in the same third of the seeds as the
    // axioms: seed 7 gives 21 and 3021.
    for (const statement of read(randomAxioms(seed * 3 + 3000, 20).join("\n"))) {
      // A statement that does not follow may still be true in this world by chance, so it is
      // skipped and not expected to be false.
      if (!inclusionsOf(statement) || !entails(axioms, statement)) continue
      count++
      // The seed in the message is enough to build the world and its axioms again.
      expect(world.holds(statement), `seed ${seed}, ${JSON.stringify(statement)}`).toBe(true)
    }
  }
  expect(count).toBeGreaterThan(100)
})
