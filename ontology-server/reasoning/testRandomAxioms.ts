/*
 * Makes up axioms as text from a seed, over a handful of names and literals. One generator draws
 * by weight from many kinds of axioms, one from forms that hold a choice, and one sets up linked
 * individuals and then axioms that restrict them. Each starts its own random numbers, and every
 * draw uses up the next one. So a changed weight, an added form or another order of draws gives
 * other axioms for the same seeds.
 */
import { randomNumbers } from "../testRandomNumbers.ts"

/** Few names, so that axioms meet. */
const names = {
  classes: [":A", ":B", ":C", ":D", ":E"],
  individuals: [":a", ":b", ":c"],
  properties: [":r", ":s", ":t"],
  dataProperties: [":p", ":q"],
}
/**
 * The two long integers differ by one but lie beyond 2^53, where both round to the same JavaScript
 * number, so they stay apart only if read exactly. The two times differ in nothing but the time
 * zone.
 */
const values = [
  '"1"^^xsd:integer',
  '"2.0"^^xsd:decimal',
  '"3/2"^^owl:rational',
  '"12345678901234567890"^^xsd:integer',
  '"12345678901234567891"^^xsd:integer',
  '"2020-02-29"^^xsd:date',
  '"2021-03-01"^^xsd:date',
  '"2021-03-01T12:00:00Z"^^xsd:dateTime',
  '"2021-03-01T12:00:00"^^xsd:dateTime',
  '"1.5"^^xsd:double',
  '"one"',
  '"true"^^xsd:boolean',
]

/** Axioms that the engine takes in whole, or nearly always, in functional syntax. For tests: each seed gives the same ones every time. */
export function randomAxioms(seed: number, count: number): string[] {
  // The generators turn a seed into different starting numbers: seed 1 becomes 7920 here, 6012 in
  // `disjunctiveAxioms` and 4004 in `excludingAxioms`.
  const random = randomNumbers(seed * 7919 + 1)
  const pick = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!
  /** One of the texts, each as likely as its weight says. */
  const choose = (choices: readonly (readonly [weight: number, text: () => string])[]): string => {
    // With weights 8, 4 and 6 a draw of 0.5 makes `rest` 9; the first weight leaves 1, the second
    // -3, so the second text is taken. A weight of 0 can't bring `rest` below 0 and so is never
    // taken in the loop. The texts are functions because building all of them would make `range`
    // call itself without end.
    let rest = random() * choices.reduce((sum, [weight]) => sum + weight, 0)
    for (const [weight, text] of choices) {
      rest -= weight
      if (rest < 0) return text()
    }
    // Rounding in the subtractions may leave `rest` at 0 or just above after the last weight.
    return choices[0]![1]()
  }
  const aClass = () => pick(names.classes)
  const individual = () => pick(names.individuals)
  const property = () => pick(names.properties)
  const either = () => (random() < 0.2 ? `ObjectInverseOf(${property()})` : property())
  // Individuals in class expressions make hard work of everything else.
  const withIndividuals = seed % 2

  // Used as a factor in weights, so that 0 turns a choice off. With `withIndividuals` this gives
  // four mixes: seed 1 has individuals in class expressions, seed 2 neither, seed 3 both and seed
  // 6 data alone.
  const withData = seed % 3 === 0 ? 1 : 0
  const dataProperty = () => pick(names.dataProperties)
  const value = () => pick(values)
  const facet = () => pick(["xsd:minInclusive", "xsd:minExclusive", "xsd:maxInclusive", "xsd:maxExclusive"])
  // Nothing limits the depth, but the weights do: of 11.5 in all, 0.5 leads to two more ranges and
  // 1 to one more, about 0.17 further ranges for each, so it soon ends. Heavier weights for these
  // two could make it run away.
  const range = (): string =>
    choose([
      [3, () => pick(["xsd:integer", "xsd:decimal", "xsd:boolean", "xsd:date", "xsd:string", ":size"])],
      [2, () => `DataOneOf(${value()} ${value()})`],
      [1, () => `DataOneOf(${value()} ${value()} ${value()})`],
      [2, () => `DatatypeRestriction(${pick(["xsd:integer", "xsd:decimal"])} ${facet()} "2"^^xsd:integer)`],
      [1, () => `DatatypeRestriction(xsd:date ${facet()} "2020-06-30"^^xsd:date)`],
      [1, () => `DatatypeRestriction(xsd:dateTime ${facet()} "2021-03-01T11:00:00Z"^^xsd:dateTime)`],
      [0.5, () => `DataUnionOf(${range()} ${range()})`],
      [1, () => `DataComplementOf(${range()})`],
    ])

  // Expressions for the left side of an inclusion. A union does no harm here, as it splits into
  // one inclusion for each operand. Each nested expression has one level less, and at depth 0 only
  // a class name is left.
  const lower = (depth: number): string =>
    depth === 0
      ? aClass()
      : choose([
          [8, aClass],
          [4, () => `ObjectIntersectionOf(${lower(depth - 1)} ${lower(depth - 1)})`],
          [6, () => `ObjectSomeValuesFrom(${either()} ${lower(depth - 1)})`],
          [withIndividuals, () => `ObjectHasValue(${either()} ${individual()})`],
          [withIndividuals / 2, () => `ObjectOneOf(${individual()})`],
          [withIndividuals / 2, () => `ObjectOneOf(${individual()} ${individual()})`],
          [0.2, () => `ObjectMinCardinality(2 ${either()} ${lower(depth - 1)})`],
          [0.4, () => `ObjectHasSelf(${property()})`],
          [0.6, () => `ObjectUnionOf(${lower(depth - 1)} ${lower(depth - 1)})`],
          [0.4, () => "owl:Thing"],
          [withData * 3, () => `DataHasValue(${dataProperty()} ${value()})`],
          [withData * 2, () => `DataSomeValuesFrom(${dataProperty()} ${range()})`],
        ])
  // Expressions for the right side. A union or a list of two individuals would be a choice between
  // several things here, so neither is offered. What stands inside a complement changes sides and
  // therefore comes from `lower`.
  const upper = (depth: number): string =>
    depth === 0
      ? aClass()
      : choose([
          [8, aClass],
          [2, () => `ObjectIntersectionOf(${upper(depth - 1)} ${upper(depth - 1)})`],
          [6, () => `ObjectSomeValuesFrom(${either()} ${upper(depth - 1)})`],
          [withIndividuals, () => `ObjectHasValue(${either()} ${individual()})`],
          [withIndividuals / 2, () => `ObjectOneOf(${individual()})`],
          [0.2, () => `ObjectHasSelf(${property()})`],
          [1.4, () => `ObjectAllValuesFrom(${either()} ${upper(depth - 1)})`],
          [0.4, () => `ObjectMaxCardinality(1 ${either()})`],
          [0.6, () => `ObjectMaxCardinality(1 ${either()} ${aClass()})`],
          [0.4, () => `ObjectMinCardinality(2 ${either()} ${upper(depth - 1)})`],
          [0.6, () => `ObjectComplementOf(${lower(depth - 1)})`],
          [0.4, () => "owl:Nothing"],
          [withData * 3, () => `DataHasValue(${dataProperty()} ${value()})`],
          [withData * 2, () => `DataSomeValuesFrom(${dataProperty()} ${range()})`],
          [withData, () => `DataAllValuesFrom(${dataProperty()} ${range()})`],
          [withData, () => `DataMaxCardinality(1 ${dataProperty()})`],
          [withData, () => `DataMinCardinality(2 ${dataProperty()} ${range()})`],
        ])
  // The weights add up to 100.5 without data and 119.5 with it, so an inclusion comes up in about
  // 45 or 38 of 100 axioms. Names are drawn independently, and an axiom may well name the same
  // class or property twice.
  const axiom = () =>
    choose([
      [45, () => `SubClassOf(${lower(2)} ${upper(2)})`],
      [
        10,
        () =>
          `EquivalentClasses(${aClass()} ObjectIntersectionOf(${aClass()} ObjectSomeValuesFrom(${either()} ${aClass()})))`,
      ],
      [3, () => `DisjointClasses(${aClass()} ${aClass()})`],
      [5, () => `ObjectPropertyDomain(${property()} ${aClass()})`],
      [4, () => `ObjectPropertyRange(${property()} ${aClass()})`],
      [4, () => `SubObjectPropertyOf(${property()} ${property()})`],
      [3, () => `TransitiveObjectProperty(${property()})`],
      [3, () => `SubObjectPropertyOf(ObjectPropertyChain(${property()} ${property()}) ${property()})`],
      [
        1,
        () => `${pick(["Reflexive", "Irreflexive", "Symmetric", "Asymmetric"])}ObjectProperty(${property()})`,
      ],
      [2, () => `${pick(["Functional", "InverseFunctional"])}ObjectProperty(${property()})`],
      [1, () => `InverseObjectProperties(${property()} ${property()})`],
      [1, () => "DisjointObjectProperties(:r :s)"],
      [8, () => `ClassAssertion(${aClass()} ${individual()})`],
      [8, () => `ObjectPropertyAssertion(${property()} ${individual()} ${individual()})`],
      [1, () => pick(["SameIndividual(:a :b)", "DifferentIndividuals(:b :c)"])],
      [withData * 8, () => `DataPropertyAssertion(${dataProperty()} ${individual()} ${value()})`],
      [withData, () => `NegativeDataPropertyAssertion(${dataProperty()} ${individual()} ${value()})`],
      [withData, () => `DataPropertyRange(${dataProperty()} ${range()})`],
      [withData, () => `FunctionalDataProperty(${dataProperty()})`],
      [withData, () => "SubDataPropertyOf(:p :q)"],
      [withData, () => "DisjointDataProperties(:p :q)"],
      [withData, () => "EquivalentDataProperties(:p :q)"],
      [withData, () => `DataPropertyDomain(${dataProperty()} ${aClass()})`],
      [withData, () => `DatatypeDefinition(:size ${range()})`],
      [withData * 2, () => `HasKey(${aClass()} () (${dataProperty()}))`],
      [withData, () => `HasKey(${aClass()} (${either()}) (${dataProperty()}))`],
      [0.5, () => `HasKey(${aClass()} (${either()}) ())`],
      [1, () => `NegativeObjectPropertyAssertion(${property()} ${individual()} ${individual()})`],
    ])
  // Axioms are drawn one after the other, so a larger count keeps the earlier ones and adds to the
  // end.
  return Array.from({ length: count }, axiom)
}

/** Axioms that say "either … or" in one way or another. */
export function disjunctiveAxioms(seed: number, count: number): string[] {
  const random = randomNumbers(seed * 6007 + 5)
  const pick = (items: readonly string[]) => items[Math.floor(random() * items.length)]!
  const aClass = () => pick(names.classes)
  const either = () =>
    random() < 0.3 ? `ObjectInverseOf(${pick(names.properties)})` : pick(names.properties)
  const link = () => `ObjectSomeValuesFrom(${either()} ${aClass()})`
  // In some forms the choice is hidden. A complement on the left means that whatever is not in the
  // first class is in the second; "all values" on the left means that a thing has a link to
  // something outside the class or belongs to the class on the right.
  const forms = [
    () => `SubClassOf(${aClass()} ObjectUnionOf(${aClass()} ${aClass()}))`,
    () => `SubClassOf(ObjectAllValuesFrom(${pick(names.properties)} ${aClass()}) ${aClass()})`,
    () => `SubClassOf(ObjectComplementOf(${aClass()}) ${aClass()})`,
    () => `DisjointUnion(${aClass()} :D :E)`,
    () => `SubClassOf(${aClass()} ObjectOneOf(:a :b))`,
    () => `EquivalentClasses(${aClass()} ObjectIntersectionOf(${aClass()} ObjectComplementOf(${link()})))`,
    () => `SubClassOf(${aClass()} ObjectUnionOf(${link()} ObjectAllValuesFrom(${either()} ${aClass()})))`,
    () =>
      `SubClassOf(${aClass()} Object${pick(["Max", "Min", "Exact"])}Cardinality(2 ${either()} ${aClass()}))`,
    () => `SubClassOf(Object${pick(["Max", "Min"])}Cardinality(2 ${either()} ${aClass()}) ${aClass()})`,
  ]
  return Array.from({ length: count }, () => forms[Math.floor(random() * forms.length)]!())
}

/** Individuals with links between them, and axioms that keep some from being linked to what belongs to a class. */
export function excludingAxioms(seed: number, count: number): string[] {
  const random = randomNumbers(seed * 4001 + 3)
  const pick = (items: readonly string[]) => items[Math.floor(random() * items.length)]!
  const aClass = () => pick(names.classes)
  const individual = () => pick(names.individuals)
  // The property :t comes up only inverted, :r and :s either way.
  const either = () => (random() < 0.3 ? `ObjectInverseOf(${pick(names.properties)})` : pick([":r", ":s"]))
  // All arguments are built before `pick` chooses, so three classes are drawn each time, though
  // only one or two of them are used.
  const link = () =>
    `ObjectSomeValuesFrom(${either()} ${pick([aClass(), `ObjectIntersectionOf(${aClass()} ${aClass()})`])})`
  // A limit of 0 says the same as the complement of a link. Limits of 1 or 2 exclude a further
  // link only where the individuals are known to differ, since two names may mean the same one;
  // the last form tells them apart.
  const forms = [
    () => `SubClassOf(${aClass()} ObjectComplementOf(${link()}))`,
    () => `SubClassOf(${aClass()} ObjectMaxCardinality(${pick(["0", "1", "2"])} ${either()} ${aClass()}))`,
    () => `DisjointClasses(${aClass()} ${link()})`,
    () => `SubClassOf(${link()} ${aClass()})`,
    () => `SubClassOf(${aClass()} ObjectAllValuesFrom(${either()} ${aClass()}))`,
    () => "DifferentIndividuals(:a :b :c)",
  ]
  // The result has eight axioms more than `count`: five links and three memberships come first, so
  // that the restrictions have something to act on.
  return [
    ...Array.from(
      { length: 5 },
      () => `ObjectPropertyAssertion(${either()} ${individual()} ${individual()})`,
    ),
    ...Array.from({ length: 3 }, () => `ClassAssertion(${aClass()} ${individual()})`),
    ...Array.from({ length: count }, () => forms[Math.floor(random() * forms.length)]!()),
  ]
}
