/*
 * Makes up ontologies as text, piece by piece, in Turtle or in functional syntax, each with its
 * own mix of axioms. Every generator has its own random numbers from a fixed seed, so its text
 * depends on its arguments and on the order in which it draws: one more draw anywhere changes what
 * follows. The generators in functional syntax open a bracket in their first piece and close it in
 * the last, so they have to be read to the end. Only the Turtle one is also kept as a file, which
 * later runs use again.
 */
import { mkdir, rename, stat, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { randomNumbers } from "../ontology-server/testRandomNumbers.ts"

const usualClasses = 84_000

/**
 * Words are picked by their position, so adding, removing or moving one changes the generated
 * text.
 */
const words = {
  adjective:
    "anterior posterior lateral medial dorsal ventral primary secondary acute chronic cellular nuclear neural renal hepatic cardiac pulmonary muscular vascular lymphatic epithelial embryonic juvenile mature abnormal regulated".split(
      " ",
    ),
  noun: "membrane cortex fiber duct gland nerve artery vein tissue cell nucleus receptor pathway process assembly complex transport binding secretion development differentiation morphology response signal junction vesicle".split(
    " ",
  ),
  place:
    "brain heart liver kidney lung stomach skin retina spleen thymus tongue larynx pancreas intestine femur tibia skull spine hand foot".split(
      " ",
    ),
  verb: "contains surrounds supports produces regulates connects".split(" "),
}

/**
 * The Turtle text of an ontology like a large biomedical one: 84,000 classes, 1.1 million triples, 37 MB, with labels,
 * definitions, synonyms, restrictions and cross-references. Every run gives the same text.
 */
export function* largeOntology(classes = usualClasses): Generator<string> {
  const random = randomNumbers(20_260_101)
  // Needs a list that is not empty and random numbers from 0 up to but not including 1, or the
  // index falls outside the list.
  const pick = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!
  // 42 becomes "bio:B_0000042".
  const name = (index: number) => `bio:B_${String(index).padStart(7, "0")}`
  // The factor lies between 0.05 and 0.35, so a parent always has a smaller number than its child
  // and no circle can arise. Class 1000 gets one from 50 to 349, and the first few classes all get
  // 0.
  const parent = (index: number) => name(Math.floor(index * (0.05 + random() * 0.3)))
  // The index in base 36 keeps titles apart when the same words are drawn twice: 1000 ends in
  // "rs".
  const title = (index: number) =>
    `${pick(words.adjective)} ${pick(words.noun)} of ${pick(words.place)} ${index.toString(36)}`

  yield `@prefix : <http://example.org/bio.owl#> .
@prefix bio: <http://example.org/bio/> .
@prefix meta: <http://example.org/meta#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdf: <http://www.w3.org/1999/02/22-rdf-syntax-ns#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
@prefix xsd: <http://www.w3.org/2001/XMLSchema#> .

<http://example.org/bio.owl> a owl:Ontology ;
    owl:versionIRI <http://example.org/bio/2026/bio.owl> ;
    rdfs:comment "A made-up ontology of the size of a real one." .

${["definition", "synonym", "xref", "source", "group"].map(property => `meta:${property} a owl:AnnotationProperty .\n`).join("\n")}
bio:partOf a owl:ObjectProperty , owl:TransitiveProperty ;
    rdfs:label "part of" .

bio:regulates a owl:ObjectProperty ;
    rdfs:label "regulates" .

bio:developsFrom a owl:ObjectProperty ;
    rdfs:label "develops from" .
`
  // "bio:partOf" stands here twice, so about half of the restrictions use it.
  const property = () => pick(["bio:partOf", "bio:partOf", "bio:regulates", "bio:developsFrom"])
  const restriction = (index: number) =>
    `[ a owl:Restriction ; owl:onProperty ${property()} ; owl:someValuesFrom ${parent(index)} ]`

  for (let index = 0; index < classes; index++) {
    // Drawn once and kept, because the definition below repeats it and a second call would give
    // another title.
    const label = title(index)
    const lines = [`rdfs:label "${label}"`, `meta:group "${pick(words.place)}"`]
    let annotation = ""
    if (random() < 0.75) {
      const definition = `The ${label} that ${pick(words.verb)} the ${pick(words.noun)}.`
      lines.push(`meta:definition "${definition}"`)
      // Lies within the branch of the definition, since an annotation of an axiom has to repeat
      // the annotated text exactly.
      if (random() < 0.2)
        annotation = `\n[] a owl:Axiom ;\n  owl:annotatedSource ${name(index)} ;\n  owl:annotatedProperty meta:definition ;\n  owl:annotatedTarget "${definition}" ;\n  meta:source "BOOK:${index}" .\n`
    }
    // None to three synonyms. With seven numbers for each class they do not meet: class 10 uses 71
    // to 73, class 11 uses 78 to 80.
    for (let count = Math.floor(random() * 4); count > 0; count--)
      lines.push(
        `meta:synonym "${pick(words.place)} ${pick(words.noun)} ${(index * 7 + count).toString(36)}"`,
      )
    // None to four, with five numbers for each class: class 10 uses 51 to 54, class 11 begins at
    // 56.
    for (let count = Math.floor(random() * 5); count > 0; count--)
      lines.push(`meta:xref "${pick(["MESH", "ICD", "UMLS"])}:${index * 5 + count}"`)
    // Class 0 is the root and has no parent.
    if (index > 0) lines.push(`rdfs:subClassOf ${parent(index)}`)
    // About three in ten get a second parent, which may turn out to be the first one again.
    if (index > 0 && random() < 0.3) lines.push(`rdfs:subClassOf ${parent(index)}`)
    // The first ten classes stay plain, so that the top of the hierarchy has neither restrictions
    // nor definitions.
    if (index > 9 && random() < 0.62) lines.push(`rdfs:subClassOf ${restriction(index)}`)
    if (index > 9 && random() < 0.12)
      lines.push(
        `owl:equivalentClass [ a owl:Class ; owl:intersectionOf ( ${parent(index)} ${restriction(index)} ) ]`,
      )
    // All lines belong to one subject and are joined by semicolons. The annotation is a statement
    // of its own and has to come after the full stop.
    yield `\n${name(index)} a owl:Class ;\n  ${lines.join(" ;\n  ")} .\n${annotation}`
  }
}

/**
 * Counts :P0 too, which is only ever a parent, so the loop starts at 1.
 */
const processes = 45_000

/**
 * The text in functional syntax of an ontology like one of biological processes: 45,000 classes, 70,000 subclass axioms and 15,000
 * restrictions over four properties, a third of them in definitions. Links of "regulates" add up along "part of".
 */
export function* processOntology(): Generator<string> {
  const random = randomNumbers(20_260_202)
  // The factor stays below 0.5, so a parent comes before its child here as well: :P1 always gets
  // :P0.
  const parent = (index: number) => `:P${Math.floor(index * (0.05 + random() * 0.45))}`
  const properties = [":partOf", ":regulates", ":promotes", ":inhibits"]
  const restriction = (index: number) =>
    `ObjectSomeValuesFrom(${properties[Math.floor(random() * 4)]} ${parent(index)})`
  yield `Prefix(:=<http://example.org/process#>)
Ontology(<http://example.org/process>
TransitiveObjectProperty(:partOf)
SubObjectPropertyOf(:promotes :regulates)
SubObjectPropertyOf(:inhibits :regulates)
SubObjectPropertyOf(ObjectPropertyChain(:regulates :partOf) :regulates)
`
  for (let index = 1; index < processes; index++) {
    yield `SubClassOf(:P${index} ${parent(index)})\n`
    // Of nine classes in a row five get a second parent, two a restriction, one a definition and
    // one nothing more. For 45,000 that makes 45,000 + 25,000 subclass axioms and 10,000 + 5,000
    // restrictions.
    if (index % 9 < 5) yield `SubClassOf(:P${index} ${parent(index)})\n`
    if (index % 9 === 6 || index % 9 === 7) yield `SubClassOf(:P${index} ${restriction(index)})\n`
    if (index % 9 === 8)
      yield `EquivalentClasses(:P${index} ObjectIntersectionOf(${parent(index)} ${restriction(index)}))\n`
  }
  yield ")\n"
}

/**
 * Diseases, each with a place in the body, and kinds of them that go by the place: a tenth of the classes are defined as "Disease and
 * (site some …)", as in ontologies of diseases and of what can be observed.
 */
export function* diseaseOntology(classes: number): Generator<string> {
  const random = randomNumbers(20_260_505)
  const pick = (count: number) => Math.floor(random() * count)
  // 1,000 classes make 100 organs, 100 kinds and 800 diseases.
  const [organs, kinds] = [Math.ceil(classes / 10), Math.ceil(classes / 10)]
  yield `Prefix(:=<http://example.org/disease#>)
Ontology(<http://example.org/disease>
TransitiveObjectProperty(:partOf) SubObjectPropertyOf(ObjectPropertyChain(:site :partOf) :site)
`
  for (let index = 0; index < organs; index++) {
    // Each organ but the first goes below an earlier one, so they form a tree under :BodyPart.
    yield `SubClassOf(:Organ${index} ${index === 0 ? ":BodyPart" : `:Organ${pick(index)}`})\n`
    // The remainder 1 also keeps organ 0 out, which has no earlier organ to be part of.
    if (index % 4 === 1)
      yield `SubClassOf(:Organ${index} ObjectSomeValuesFrom(:partOf :Organ${pick(index)}))\n`
  }
  // There are as many kinds as organs, so each organ has its kind. A disease with its site in
  // :Organ7 falls under :Kind7, and also under the kinds of all organs that :Organ7 is a kind or a
  // part of.
  for (let index = 0; index < kinds; index++)
    yield `EquivalentClasses(:Kind${index} ObjectIntersectionOf(:Disease ObjectSomeValuesFrom(:site :Organ${index})))\n`
  for (let index = 0; index < classes - organs - kinds; index++) {
    // Parents come from the first tenth of the numbers so far, which keeps the tree flat and wide:
    // :Disease500 gets one from 0 to 49.
    yield `SubClassOf(:Disease${index} ${index < 100 ? ":Disease" : `:Disease${pick(index / 10)}`})\n`
    // Every other disease has a site of its own. The others can only inherit one.
    if (index % 2 === 0)
      yield `SubClassOf(:Disease${index} ObjectSomeValuesFrom(:site :Organ${pick(organs)}))\n`
  }
  yield ")\n"
}

/**
 * Relations as biologists use them: 400 properties and few classes, 130 ways in which links add up, and some rules in SWRL, which no
 * reasoner here takes in.
 */
export function* relationOntology(): Generator<string> {
  const random = randomNumbers(20_260_606)
  const pick = (count: number) => Math.floor(random() * count)
  const [properties, classes] = [400, 58]
  // A property with a higher number: after 10 comes one from 11 to 399. It takes at most 398,
  // since nothing follows 399.
  const later = (than: number) => `:r${than + 1 + pick(properties - than - 1)}`
  yield `Prefix(:=<http://example.org/relations#>)
Ontology(<http://example.org/relations>
EquivalentClasses(:C40 ObjectUnionOf(:C41 :C42))
`
  for (let index = 1; index < classes; index++) {
    // Each class goes below an earlier one, so all of them end up under :C0.
    yield `SubClassOf(:C${index} :C${pick(index)})\n`
    if (index % 5 === 0)
      yield `SubClassOf(:C${index} ObjectSomeValuesFrom(:r${pick(properties)} :C${pick(classes)}))\n`
  }
  for (let index = 1; index < properties; index++) {
    // The property above comes from the lower half of the numbers so far: :r100 goes below one of
    // :r0 to :r49. Higher numbers are thus always the more special ones.
    yield `SubObjectPropertyOf(:r${index} :r${pick(index / 2)})\n`
    if (index % 9 === 0) yield `TransitiveObjectProperty(:r${index})\n`
    if (index % 3 === 0) yield `InverseObjectProperties(:r${index} :inverse${index})\n`
    if (index % 4 === 0) yield `ObjectPropertyDomain(:r${index} :C${pick(classes)})\n`
    if (index % 4 === 1) yield `ObjectPropertyRange(:r${index} :C${pick(classes)})\n`
  }
  for (let index = 0; index < 130; index++) {
    // From 1 to 398, which leaves at least one later property for the links.
    const sum = 1 + pick(properties - 2)
    // Links add up to what stands before them, so that nothing runs in circles.
    const links = [`:r${sum} ${later(sum)}`, `${later(sum)} :r${sum}`, `${later(sum)} ${later(sum)}`]
    // The three forms take turns. For :r100 they are :r100 with a later one, a later one with
    // :r100, and two later ones.
    yield `SubObjectPropertyOf(ObjectPropertyChain(${links[index % 3]}) :r${sum})\n`
  }
  const [x, y] = ["Variable(<urn:x>)", "Variable(<urn:y>)"]
  // Each rule turns a link around: :r0 from x to y gives :r9 from y to x. The rules lead from :r0
  // to :r8 into :r9 to :r17.
  for (let index = 0; index < 9; index++)
    yield `DLSafeRule(Body(ObjectPropertyAtom(:r${index} ${x} ${y})) Head(ObjectPropertyAtom(:r${index + 9} ${y} ${x})))\n`
  yield ")\n"
}

/**
 * Organs and cells as anatomists describe them: parts and wholes in both directions, what develops from what, regions that share no part,
 * and definitions by what something has no part of. Two thousand of these classes are among the hardest ontologies of their size.
 */
export function* anatomyOntology(classes: number): Generator<string> {
  const random = randomNumbers(20_260_707)
  const pick = (count: number) => Math.floor(random() * count)
  // The remainder of a number by 8 is its region, for organs and cells alike: :Organ13 and :Cell21
  // both lie in region 5.
  const regions = 8
  // 2,000 classes make 1,200 organs and 800 cells. The components come on top, as do the defined
  // tissues and bare organs.
  const [organs, cells, components] = [Math.ceil(classes * 0.6), Math.ceil(classes * 0.4), 50]
  /** One of the first so many that lies in the same region as another one. */
  const near = (kind: "Organ" | "Cell", index: number, count: number) =>
    `:${kind}${(index % regions) + regions * pick(Math.floor(count / regions))}`
  const some = (property: string, filler: string) => `ObjectSomeValuesFrom(:${property} ${filler})`
  yield `Prefix(:=<http://example.org/anatomy#>)
Ontology(<http://example.org/anatomy>
InverseObjectProperties(:partOf :hasPart) TransitiveObjectProperty(:partOf) TransitiveObjectProperty(:hasPart)
SubObjectPropertyOf(:partOf :overlaps) SubObjectPropertyOf(:hasPart :overlaps) SymmetricObjectProperty(:overlaps)
SubObjectPropertyOf(ObjectPropertyChain(:hasPart :partOf) :overlaps)
InverseObjectProperties(:developsFrom :developsInto) TransitiveObjectProperty(:developsFrom)
SubObjectPropertyOf(:developsFrom :comesFrom) SubObjectPropertyOf(ObjectPropertyChain(:developsFrom :partOf) :comesFrom)
SymmetricObjectProperty(:adjacentTo) DisjointClasses(:Organ :Cell :Component)
`
  for (let index = 0; index < organs; index++) {
    const organ = `:Organ${index}`
    // The first organ of each region has no earlier one there, so it goes directly below :Organ
    // and gets nothing else.
    if (index < regions) {
      yield `SubClassOf(${organ} :Organ)\n`
      continue
    }
    // With its own index as the count only earlier organs of the region come up: 29 gives 5, 13 or
    // 21. As a function it draws anew at each use, so an organ can be a kind of one and a part of
    // another.
    const earlier = () => near("Organ", index, index)
    const cell = () => near("Cell", index, cells)
    yield `SubClassOf(${organ} ${earlier()}) SubClassOf(${organ} ${some("partOf", earlier())})\n`
    if (index % 3 === 0) yield `SubClassOf(${organ} ${some("hasPart", cell())})\n`
    // Drawn from all organs, later ones and other regions included, so these links may run in
    // circles, unlike the kinds and parts above.
    if (index % 4 === 0) yield `SubClassOf(${organ} ${some("developsFrom", `:Organ${pick(organs)}`)})\n`
    if (index % 5 === 0) yield `SubClassOf(${organ} ${some("adjacentTo", `:Organ${pick(organs)}`)})\n`
    // A definition besides the plain axioms above, so that other organs may be found to belong
    // below this one.
    if (index % 6 === 0)
      yield `EquivalentClasses(${organ} ObjectIntersectionOf(${earlier()} ${some("partOf", earlier())}))\n`
    if (index % 12 === 0)
      yield `EquivalentClasses(:Tissue${index} ObjectIntersectionOf(${earlier()} ${some("hasPart", cell())}))\n`
    // Asks for what has no such part. As nothing says that the listed parts are all there are, an
    // organ does not fall under it merely for lack of an axiom.
    if (index % 10 === 1)
      yield `EquivalentClasses(:Bare${index} ObjectIntersectionOf(${earlier()} ObjectComplementOf(${some("hasPart", cell())})))\n`
  }
  // Pairs region 0 with 4, 1 with 5 and so on. Kinds and parts are drawn within one region, so
  // they do not cross these borders.
  for (let region = 0; region < regions / 2; region++)
    yield `DisjointClasses(${some("partOf", `:Organ${region}`)} ${some("partOf", `:Organ${region + regions / 2}`)})\n`
  for (let index = 0; index < cells; index++) {
    const cell = `:Cell${index}`
    // A value and not a function, unlike the one for organs: the definition below has to name the
    // same parent as the plain axiom.
    const earlier = index < regions ? ":Cell" : near("Cell", index, index)
    // Stays in the region, 8 to 32 numbers further on: for cell 3 it is 11, 19, 27 or 35.
    const later = () => `:Cell${index + regions * (1 + pick(4))}`
    const component = () => `:Component${pick(components)}`
    yield `SubClassOf(${cell} ${earlier})\n`
    if (index % 2 === 1) yield `SubClassOf(${cell} ${some("partOf", near("Organ", index, organs))})\n`
    if (index % 6 === 1) yield `SubClassOf(${cell} ${some("hasPart", component())})\n`
    if (index % 20 === 2)
      yield `EquivalentClasses(${cell} ObjectIntersectionOf(${earlier} ObjectComplementOf(${some("hasPart", component())})))\n`
    // Runs against the usual direction: here an earlier cell is made up of later ones.
    if (index % 20 === 3) yield `EquivalentClasses(${cell} ObjectUnionOf(${later()} ${later()}))\n`
  }
  for (let index = 0; index < components; index++) yield `SubClassOf(:Component${index} :Component)\n`
  yield ")\n"
}

/**
 * 400 people of a village with parents, brothers and sisters. Everybody is a man or a woman, but of a third nobody says which, and
 * some classes go by the number of children.
 */
export function* villageOntology(): Generator<string> {
  const random = randomNumbers(20_260_303)
  yield `Prefix(:=<http://example.org/village#>)
Ontology(<http://example.org/village>
DisjointUnion(:Person :Man :Woman) InverseObjectProperties(:hasParent :hasChild)
SubObjectPropertyOf(:hasFather :hasParent) SubObjectPropertyOf(:hasMother :hasParent)
FunctionalObjectProperty(:hasFather) FunctionalObjectProperty(:hasMother)
ObjectPropertyRange(:hasFather :Man) ObjectPropertyRange(:hasMother :Woman) ObjectPropertyDomain(:hasParent :Person)
SubObjectPropertyOf(ObjectPropertyChain(:hasParent :hasParent) :hasGrandparent)
SubObjectPropertyOf(:hasParent :hasAncestor) TransitiveObjectProperty(:hasAncestor)
EquivalentClasses(:Father ObjectIntersectionOf(:Man ObjectSomeValuesFrom(:hasChild :Person)))
EquivalentClasses(:Mother ObjectIntersectionOf(:Woman ObjectSomeValuesFrom(:hasChild :Person)))
EquivalentClasses(:ManyChildren ObjectIntersectionOf(:Person ObjectMinCardinality(4 :hasChild :Person)))
EquivalentClasses(:FewChildren ObjectIntersectionOf(:Person ObjectMaxCardinality(2 :hasChild :Person)))
EquivalentClasses(:Parent ObjectUnionOf(:Father :Mother))
`
  const people = Array.from({ length: 400 }, (_, index) => `:p${index}`)
  // In OWL two names may mean the same person. Without this axiom four named children would not
  // count as four.
  yield `DifferentIndividuals(${people.join(" ")})\n`
  for (const [index, person] of people.entries()) {
    // Of three people one is only a :Person, the next a :Man and the third a :Woman. Parents are
    // chosen by the same remainder.
    yield `ClassAssertion(${["Person", "Man", "Woman"].map(name => `:${name}`)[index % 3]} ${person})\n`
    // Person 100 gets couple 10 or 11, and both lead to father :p10 and mother :p11. Below person
    // 53 the number is always negative, so the eldest have no parents. Parents have smaller
    // numbers than their children, so nobody is their own ancestor.
    const couple = Math.floor((index - 60) / 4 + random() * 2)
    // Of three that follow each other the second is a man and the third a woman.
    if (couple >= 0)
      yield `ObjectPropertyAssertion(:hasFather ${person} :p${couple - (couple % 3) + 1})
ObjectPropertyAssertion(:hasMother ${person} :p${couple - (couple % 3) + 2})\n`
  }
  yield ")\n"
}

/** The first ontology as a file in the system's temporary folder, written on first use. */
export async function largeOntologyFile(): Promise<string> {
  const folder = join(tmpdir(), "kelvarin-bench")
  // A file of this name is used as it stands. After a change to the generator it takes a new name
  // here for the new text to be written.
  const file = join(folder, "large-2.ttl")
  if (await stat(file).catch(() => undefined)) return file
  await mkdir(folder, { recursive: true })
  // Written under another name first, so that a run that is cut short leaves no half file for the
  // check above to accept.
  await writeFile(`${file}.part`, [...largeOntology()].join(""))
  await rename(`${file}.part`, file)
  return file
}

/**
 * The menu of a restaurant as people write it by hand: dishes with what is on them and nothing else, kinds that are divided into
 * others, and definitions with "not", "or", "only" and numbers. A third of the classes are dishes. Each guest has a meal, and dishes come
 * from one of four countries.
 */
export function* menuOntology(classes: number, guests = 0): Generator<string> {
  const random = randomNumbers(20_260_404)
  const pick = (count: number) => Math.floor(random() * count)
  // 300 classes make 10 kinds, 150 toppings and 100 dishes.
  const [kinds, toppings, dishes] = [Math.ceil(classes / 30), Math.ceil(classes / 2), Math.ceil(classes / 3)]
  const topping = () => `:Topping${pick(toppings)}`
  // Closes a dish: it has nothing but these. Without that no reasoner could conclude that a dish
  // is :Vegetarian, since something unsaid might still be on it.
  const only = (fillers: readonly string[]) => `ObjectAllValuesFrom(:has ObjectUnionOf(${fillers.join(" ")}))`
  yield `Prefix(:=<http://example.org/menu#>)
Ontology(<http://example.org/menu>
DisjointClasses(:Dish :Topping :Spiciness) DisjointUnion(:Spiciness :Hot :Medium :Mild)
InverseObjectProperties(:has :isOn) FunctionalObjectProperty(:isOn) FunctionalObjectProperty(:hasSpiciness)
ObjectPropertyDomain(:has :Dish) ObjectPropertyRange(:has :Topping) ObjectPropertyRange(:hasSpiciness :Spiciness)
EquivalentClasses(:Vegetarian ObjectIntersectionOf(:Dish ObjectComplementOf(ObjectSomeValuesFrom(:has :Kind0))))
EquivalentClasses(:NotVegetarian ObjectIntersectionOf(:Dish ObjectComplementOf(:Vegetarian)))
EquivalentClasses(:Simple ObjectIntersectionOf(:Dish ObjectMaxCardinality(2 :has)))
EquivalentClasses(:Interesting ObjectIntersectionOf(:Dish ObjectMinCardinality(3 :has)))
EquivalentClasses(:Spicy ObjectIntersectionOf(:Dish ObjectSomeValuesFrom(:has ObjectSomeValuesFrom(:hasSpiciness :Hot))))
`
  const all = Array.from({ length: kinds }, (_, kind) => `:Kind${kind}`)
  // Kinds share no topping, so a topping of another kind is certain not to be of :Kind0, on which
  // :Vegetarian depends.
  yield `DisjointClasses(${all.join(" ")})\n`
  for (const kind of all) yield `SubClassOf(${kind} :Topping)\n`
  for (let index = 0; index < toppings; index++) {
    // Deals the toppings out evenly: with 10 kinds :Topping23 goes to :Kind3.
    yield `SubClassOf(:Topping${index} ${all[index % kinds]})\n`
    // Every third topping says nothing about its spiciness. For the others the remainder by five
    // picks hot, mild, either hot or medium, hot, mild.
    if (index % 3 > 0)
      yield `SubClassOf(:Topping${index} ObjectSomeValuesFrom(:hasSpiciness ${[":Hot", ":Mild", "ObjectUnionOf(:Hot :Medium)"][(index % 5) % 3]}))\n`
  }
  for (let index = 0; index < dishes; index++) {
    // One to four toppings, the same one perhaps twice. Drawn once, because the closing axiom and
    // the single ones have to agree.
    const used = Array.from({ length: 1 + pick(4) }, topping)
    yield `SubClassOf(:Dish${index} :Dish) SubClassOf(:Dish${index} ${only(used)})\n`
    for (const each of used) yield `SubClassOf(:Dish${index} ObjectSomeValuesFrom(:has ${each}))\n`
  }
  // Odd choices say what a dish may have at most, even ones what it has to have. There are never
  // more than 30.
  for (let index = 0; index < Math.min(classes / 10, 30); index++)
    yield `EquivalentClasses(:Choice${index} ObjectIntersectionOf(:Dish ${index % 2 ? only([topping(), topping(), `:Kind${pick(kinds)}`]) : `ObjectSomeValuesFrom(:has ObjectUnionOf(${topping()} :Kind${pick(kinds)}))`}))\n`
  // Without guests the text has no individuals at all, which spares a reasoner the countries
  // listed by name.
  if (guests > 0)
    yield `FunctionalObjectProperty(:from) ObjectPropertyRange(:from :Country) DifferentIndividuals(:italy :france :india :mexico)
EquivalentClasses(:Country ObjectOneOf(:italy :france :india :mexico))
EquivalentClasses(:Italian ObjectIntersectionOf(:Dish ObjectHasValue(:from :italy)))\n`
  for (let guest = 0; guest < guests; guest++)
    yield `SubClassOf(:Dish${guest % dishes} ObjectHasValue(:from ${[":italy", ":france", ":india"][guest % 3]}))
ClassAssertion(:Dish${guest % dishes} :meal${guest}) ClassAssertion(ObjectUnionOf(:Regular :Tourist) :guest${guest})
ObjectPropertyAssertion(:eats :guest${guest} :meal${guest})\n`
  yield ")\n"
}
