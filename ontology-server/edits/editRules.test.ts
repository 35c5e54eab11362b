/*
 * Runs the edit rules on a SharedOntology in a temporary folder and compares its axioms before and
 * after as text in functional syntax. Tests send operations in a short form; the helpers expand
 * IRIs and row ids and pass the batch to applyOps. The ontology in open is shared by all helpers
 * and set anew before each test, so no test sees the edits of another. Tables cover the changes,
 * the refusals and the replacements, and single tests follow renamings, other users, imports, OBO
 * files and nodes without a name.
 */
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { axiomText } from "../entities/axiomText.ts"
import { classDetails } from "../entities/classRecords.ts"
import { propertyItem } from "../entities/propertyItem.ts"
import {
  annotationPropertyUsages,
  classUsages,
  datatypeUsages,
  individualUsages,
  propertyUsages,
} from "../entities/usages.ts"
import { Fields } from "../http/Fields.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"
import { ontologyText } from "../owl/ontologyText.ts"
import { Prefixes } from "../owl/Prefixes.ts"
import { readOntology } from "../owl/readOntology.ts"
import { isStandardIri, owl } from "../owl/vocabulary.ts"
import { functionalWriter } from "../owl/writeFunctional.ts"
import { desktopUser } from "../projects/User.ts"
import type { RefusalKind } from "../Refusal.ts"
import { SharedOntology } from "../store/SharedOntology.ts"
import { applyOps } from "./applyOps.ts"
import { deletionRules } from "./deleting.ts"
import { readOp } from "./EditRule.ts"
import { type EditType, editRules } from "./editRules.ts"
import { renameEntity } from "./renameEntity.ts"

/**
 * Some entities are used here without a declaration, among them :meal, :guest, :snack, :Beverage
 * and :toppedWith. With them a case can show that an entity is declared when the last axiom that
 * names it goes. The labels "Red Tomato" and "has_topping" differ from the IRIs, and the
 * expressions in the cases go by these labels. The text has to end with the bracket that closes
 * the ontology, because some tests replace exactly that one to append further axioms.
 */
const stored = `
Prefix(:=<http://x.org/p#>)
Prefix(xsd:=<http://www.w3.org/2001/XMLSchema#>)
Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Prefix(owl:=<http://www.w3.org/2002/07/owl#>)
Ontology(<http://x.org/p>
Declaration(Class(:Food)) Declaration(Class(:Pizza)) Declaration(Class(:Cheese)) Declaration(Class(:Tomato))
Declaration(Class(:Drink)) Declaration(Class(:Margherita))
AnnotationAssertion(rdfs:label :Pizza "Pizza"@it)
AnnotationAssertion(rdfs:label :Tomato "Red Tomato")
AnnotationAssertion(rdfs:comment :Pizza "Round")
AnnotationAssertion(rdfs:label :hasTopping "has_topping")
SubClassOf(Annotation(:source "me") :Pizza :Food)
SubClassOf(:Drink DataAllValuesFrom(:price xsd:integer))
SubClassOf(:Pizza ObjectSomeValuesFrom(:hasTopping :Cheese))
EquivalentClasses(:Margherita ObjectIntersectionOf(:Pizza ObjectSomeValuesFrom(:hasTopping :Tomato)))
EquivalentClasses(:Drink :Beverage :Liquid)
DisjointClasses(:Food :Drink)
DisjointClasses(:Pizza :Cheese :Tomato)
DisjointUnion(:Food :Pizza :Cheese)
HasKey(:Pizza (:hasTopping) (:price))
SubClassOf(ObjectIntersectionOf(:Food :Drink) :Cheese)
Declaration(ObjectProperty(:hasTopping)) Declaration(ObjectProperty(:contains)) Declaration(ObjectProperty(:isIn))
SubObjectPropertyOf(:hasTopping :contains)
InverseObjectProperties(:contains :isIn)
EquivalentObjectProperties(:hasTopping :toppedWith)
DisjointObjectProperties(:contains :isIn)
TransitiveObjectProperty(:contains)
ObjectPropertyDomain(:hasTopping :Pizza)
ObjectPropertyRange(:hasTopping ObjectUnionOf(:Cheese :Tomato))
SubObjectPropertyOf(ObjectPropertyChain(:contains :hasTopping) :contains)
Declaration(DataProperty(:price))
DataPropertyRange(:price xsd:integer)
Declaration(AnnotationProperty(:source))
Declaration(Datatype(:Size))
Declaration(NamedIndividual(:lunch)) Declaration(NamedIndividual(:dinner))
ClassAssertion(:Pizza :lunch)
ClassAssertion(:Pizza :snack)
ClassAssertion(:Food :guest)
ObjectPropertyAssertion(:hasTopping :lunch :dinner)
NegativeObjectPropertyAssertion(:hasTopping :dinner :lunch)
DataPropertyAssertion(:price :lunch "9"^^xsd:integer)
NegativeDataPropertyAssertion(:price :lunch "8"^^xsd:integer)
SameIndividual(:lunch :meal)
DifferentIndividuals(:lunch :dinner :snack)
)`

let folder: string
/**
 * openText replaces it, also in the middle of a test. The helpers read it when they are called, so
 * a test must not hold on to an older one and expect edits to show there.
 */
let open: SharedOntology
let write: (axiom: Parameters<ReturnType<typeof functionalWriter>["axiom"]>[0]) => string

// Reading the stored text here serves the prefixes alone; the ontology that is edited is read
// again for each test.
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "edits-"))
  write = functionalWriter(Prefixes.of((await readOntology(stored)).ontology)).axiom
})
afterAll(() => rm(folder, { recursive: true }))
beforeEach(() => openText(stored))

async function openText(text: string) {
  // All tests share one folder, and a log left by the one before would tell of changes to another
  // text. With force a missing file is no error, which is the case on the first run.
  await rm(join(folder, "changes.log"), { force: true })
  const file = {
    ontologyId: "p--f",
    projectId: "p",
    fileId: "f",
    folder,
    path: join(folder, "content"),
    name: "p.ofn",
  }
  // Spread last, so these win over fields of the same name that readOntology returns. The text is
  // read from memory and nothing is written to the content path here.
  const read = { path: file.path, storedBytes: 0, sign: "", beginnings: [] }
  open = await SharedOntology.restore(file, { ...(await readOntology(text)), ...read })
}

/**
 * The order is the one in which the ontology gives its axioms. Comparing two such lists with
 * toEqual thus checks the order too; tests that do not care about it sort them first.
 */
const axioms = (ontology: Ontology) => [...ontology.axioms()].map(write)
/** Changes as "+ axiom" and "- axiom". */
function changesSince(before: readonly string[]): string[] {
  // Compares by text alone: an axiom that merely moved does not show, nor does a second copy of
  // the same one. Lines with a minus come first, each group in the order of its own list.
  const after = axioms(open.ontology)
  return [
    ...before.filter(axiom => !after.includes(axiom)).map(axiom => `- ${axiom}`),
    ...after.filter(axiom => !before.includes(axiom)).map(axiom => `+ ${axiom}`),
  ]
}
/** ":Pizza" stands for its full IRI, and "row …" for the id under which the editor shows a class axiom. */
function sent(op: Record<string, string>): Record<string, string> {
  const full = (text: string) => text.replace(/(?<![\w/]):(?=\w)/g, "http://x.org/p#")
  // Rows are looked up on the page of this class. When an axiom is deleted by its row, iri holds
  // the row itself and ancestorIri the class, so the latter goes first.
  const iri = full(op.ancestorIri ?? op.iri ?? "")
  return Object.fromEntries(
    Object.entries(op).map(([name, value]) => [
      name,
      value.startsWith("row ") ? rowId(iri, value.slice(4)) : full(value),
    ]),
  )
}
/**
 * Searches all lists in the details of the class, whatever section they belong to, for a row whose
 * definition reads exactly like the text. It looks at the ontology as it is now, so the row must
 * exist when the operation is put together, not just when it is applied.
 */
function rowId(iri: string, text: string): string {
  const rows = Object.values(classDetails(open, iri) ?? {}).flatMap(value =>
    Array.isArray(value) ? value : [],
  )
  // The sentence goes on as if it were the id, so a row that is missing shows up in the edit that
  // uses it and not here.
  return rows.find(row => row.definition === text)?.id ?? `There is no row “${text}”.`
}
/**
 * All operations given in one call are one batch, with one entry in the history. They are
 * translated before applyOps starts, so a row that the first operation makes cannot be named by
 * the second; that takes two calls.
 */
const edit = (...ops: Record<string, string>[]) =>
  applyOps(
    open,
    ops.map(op => readOp(new Fields(sent(op)))),
    desktopUser,
  )
async function step(direction: "undo" | "redo") {
  // Takes the nearest entry in the given direction and counts on there being one. Its content is
  // fetched separately because the entry alone is not enough for the step.
  const [entry] = direction === "undo" ? open.history.nextUndos(1) : open.history.nextRedos(1)
  return open.step(direction, entry!, await open.contentOf(entry!), { user: desktopUser })
}

/**
 * The lines of the expected changes are split and sorted later, so their order and indentation are
 * free. Some rows hold rules that are easy to miss: "Hot Dish" becomes :Hot_Dish; a label equal to
 * the IRI, as for :tea, is not stated; owl:topDataProperty as a parent adds no axiom; a new label
 * keeps the language "it"; a replaced superclass keeps the annotation of the old axiom; and
 * parting :Pizza from :Cheese among three disjoint classes leaves two pairs.
 */
const cases: [op: Record<string, string> & { type: EditType }, changes: string][] = [
  [
    { type: "createClass", iri: "Hot Dish", label: "Hot Dish", parent: ":Food" },
    `+ Declaration(Class(:Hot_Dish))
     + AnnotationAssertion(rdfs:label :Hot_Dish "Hot Dish")
     + SubClassOf(:Hot_Dish :Food)`,
  ],
  [
    { type: "createObjectProperty", iri: ":isPartOf", label: ":isPartOf", parent: ":contains" },
    `+ Declaration(ObjectProperty(:isPartOf))
     + SubObjectPropertyOf(:isPartOf :contains)`,
  ],
  [
    { type: "createDataProperty", iri: ":weight", parent: owl("topDataProperty") },
    "+ Declaration(DataProperty(:weight))",
  ],
  [
    { type: "createAnnotationProperty", iri: ":page", parent: ":source" },
    `+ Declaration(AnnotationProperty(:page))
     + SubAnnotationPropertyOf(:page :source)`,
  ],
  [
    { type: "createDatatype", iri: ":Grams", label: "pH:7" },
    `+ Declaration(Datatype(:Grams))
     + AnnotationAssertion(rdfs:label :Grams "pH:7")`,
  ],
  [
    { type: "createIndividual", iri: ":tea", label: ":tea", classIri: "Drink" },
    `+ Declaration(NamedIndividual(:tea))
     + ClassAssertion(:Drink :tea)`,
  ],
  [
    { type: "deleteClass", iri: ":Tomato" },
    `- Declaration(Class(:Tomato))
     - AnnotationAssertion(rdfs:label :Tomato "Red Tomato")
     - EquivalentClasses(:Margherita ObjectIntersectionOf(:Pizza ObjectSomeValuesFrom(:hasTopping :Tomato)))
     - ObjectPropertyRange(:hasTopping ObjectUnionOf(:Cheese :Tomato))
     - DisjointClasses(:Pizza :Cheese :Tomato)
     + DisjointClasses(:Pizza :Cheese)`,
  ],
  [
    { type: "deleteObjectProperty", iri: ":isIn" },
    `- Declaration(ObjectProperty(:isIn))
     - InverseObjectProperties(:contains :isIn)
     - DisjointObjectProperties(:contains :isIn)`,
  ],
  [
    { type: "deleteDataProperty", iri: ":price" },
    `- Declaration(DataProperty(:price))
     - HasKey(:Pizza (:hasTopping) (:price))
     - SubClassOf(:Drink DataAllValuesFrom(:price xsd:integer))
     - DataPropertyRange(:price xsd:integer)
     - DataPropertyAssertion(:price :lunch "9"^^xsd:integer)
     - NegativeDataPropertyAssertion(:price :lunch "8"^^xsd:integer)`,
  ],
  [
    { type: "deleteAnnotationProperty", iri: ":source" },
    `- Declaration(AnnotationProperty(:source))
     - SubClassOf(Annotation(:source "me") :Pizza :Food)
     + SubClassOf(:Pizza :Food)`,
  ],
  [{ type: "deleteDatatype", iri: ":Size" }, "- Declaration(Datatype(:Size))"],
  [
    // Whoever is only known through it stays.
    { type: "deleteIndividual", iri: ":lunch" },
    `- Declaration(NamedIndividual(:lunch))
     - ClassAssertion(:Pizza :lunch)
     - ObjectPropertyAssertion(:hasTopping :lunch :dinner)
     - NegativeObjectPropertyAssertion(:hasTopping :dinner :lunch)
     - DataPropertyAssertion(:price :lunch "9"^^xsd:integer)
     - NegativeDataPropertyAssertion(:price :lunch "8"^^xsd:integer)
     - SameIndividual(:lunch :meal)
     - DifferentIndividuals(:lunch :dinner :snack)
     + DifferentIndividuals(:dinner :snack)
     + Declaration(NamedIndividual(:meal))`,
  ],
  [
    { type: "updateClassLabel", iri: ":Pizza", label: "La pizza" },
    `- AnnotationAssertion(rdfs:label :Pizza "Pizza"@it)
     + AnnotationAssertion(rdfs:label :Pizza "La pizza"@it)`,
  ],
  [
    {
      type: "addAnnotation",
      iri: ":Pizza",
      property: "rdfs:seeAlso",
      value: ":Food",
      datatype: "xsd:anyURI",
    },
    "+ AnnotationAssertion(rdfs:seeAlso :Pizza :Food)",
  ],
  [
    {
      type: "addAnnotation",
      iri: ":Pizza",
      property: "rdfs:seeAlso",
      value: " rdfs:label\u200b",
      datatype: "xsd:anyURI",
    },
    "+ AnnotationAssertion(rdfs:seeAlso :Pizza rdfs:label)",
  ],
  [
    {
      type: "addAnnotation",
      iri: ":Pizza",
      property: "rdfs:seeAlso",
      value: "http://x.org/a",
      datatype: "xsd:anyURI",
      valueType: "literal",
    },
    '+ AnnotationAssertion(rdfs:seeAlso :Pizza "http://x.org/a"^^xsd:anyURI)',
  ],
  [
    { type: "deleteAnnotation", iri: ":Pizza", property: "rdfs:label", value: "Pizza" },
    '- AnnotationAssertion(rdfs:label :Pizza "Pizza"@it)',
  ],
  [
    {
      type: "updateAnnotation",
      iri: ":Pizza",
      property: "rdfs:comment",
      value: "Flat",
      oldValue: "Round",
      language: "en",
    },
    `- AnnotationAssertion(rdfs:comment :Pizza "Round")
     + AnnotationAssertion(rdfs:comment :Pizza "Flat"@en)`,
  ],
  [
    { type: "addSubClassOf", iri: ":Pizza", target: "has_topping some 'Red Tomato'" },
    "+ SubClassOf(:Pizza ObjectSomeValuesFrom(:hasTopping :Tomato))",
  ],
  [
    { type: "deleteSubClassOf", iri: ":Pizza", target: ":Food" },
    '- SubClassOf(Annotation(:source "me") :Pizza :Food)',
  ],
  [
    { type: "updateSubClassOf", iri: ":Pizza", value: ":Food", target: ":Drink" },
    `- SubClassOf(Annotation(:source "me") :Pizza :Food)
     + SubClassOf(Annotation(:source "me") :Pizza :Drink)`,
  ],
  [
    { type: "addEquivalentClass", iri: ":Pizza", target: ":Pie" },
    "+ Declaration(Class(:Pie))\n+ EquivalentClasses(:Pizza :Pie)",
  ],
  [
    { type: "deleteEquivalentClass", iri: ":Drink", target: ":Liquid" },
    `- EquivalentClasses(:Drink :Beverage :Liquid)
     + EquivalentClasses(:Drink :Beverage)`,
  ],
  [
    {
      type: "updateEquivalentClass",
      iri: ":Margherita",
      value: "row Pizza and (has_topping some 'Red Tomato')",
      target: ":Pie",
    },
    `- EquivalentClasses(:Margherita ObjectIntersectionOf(:Pizza ObjectSomeValuesFrom(:hasTopping :Tomato)))
     + EquivalentClasses(:Margherita :Pie)
     + Declaration(Class(:Pie))`,
  ],
  [{ type: "addDisjointWith", iri: ":Pizza", target: ":Drink" }, "+ DisjointClasses(:Pizza :Drink)"],
  [
    { type: "deleteDisjointWith", iri: ":Pizza", target: ":Cheese" },
    `- DisjointClasses(:Pizza :Cheese :Tomato)
     + DisjointClasses(:Cheese :Tomato)
     + DisjointClasses(:Pizza :Tomato)`,
  ],
  [
    { type: "updateDisjointWith", iri: ":Food", value: ":Drink", target: ":Tomato" },
    `- DisjointClasses(:Food :Drink)
     + DisjointClasses(:Food :Tomato)`,
  ],
  [
    { type: "deleteFromAllDisjointClasses", iri: ":Pizza", target: ":Cheese" },
    `- DisjointClasses(:Pizza :Cheese :Tomato)
     + DisjointClasses(:Cheese :Tomato)
     + DisjointClasses(:Pizza :Tomato)`,
  ],
  [
    { type: "addIntersection", iri: ":Pizza", value: ":Food,:Cheese", axiomType: "EquivalentTo" },
    "+ EquivalentClasses(:Pizza ObjectIntersectionOf(:Food :Cheese))",
  ],
  [
    { type: "addUnion", iri: ":Pizza", value: ":Food,http://x.org/a,b", axiomType: "SubClassOf" },
    "+ Declaration(Class(<http://x.org/a,b>))\n+ SubClassOf(:Pizza ObjectUnionOf(:Food <http://x.org/a,b>))",
  ],
  [
    {
      type: "addObjectRestriction",
      iri: ":Pizza",
      property: ":hasTopping",
      restrictionType: "min",
      cardinality: "2",
      target: ":Cheese",
      axiomType: "SubClassOf",
    },
    "+ SubClassOf(:Pizza ObjectMinCardinality(2 :hasTopping :Cheese))",
  ],
  [
    {
      type: "addDataRestriction",
      iri: ":Pizza",
      property: ":price",
      restrictionType: "value",
      target: "7",
      axiomType: "EquivalentTo",
    },
    '+ EquivalentClasses(:Pizza DataHasValue(:price "7"^^xsd:integer))',
  ],
  [
    {
      type: "deleteObjectRestriction",
      iri: ":Pizza",
      property: ":hasTopping",
      restrictionType: "some",
      target: ":Cheese",
      axiomType: "SubClassOf",
    },
    "- SubClassOf(:Pizza ObjectSomeValuesFrom(:hasTopping :Cheese))",
  ],
  [
    {
      type: "deleteDataRestriction",
      iri: ":Drink",
      property: ":price",
      restrictionType: "only",
      target: "xsd:integer",
      axiomType: "SubClassOf",
    },
    "- SubClassOf(:Drink DataAllValuesFrom(:price xsd:integer))",
  ],
  [
    { type: "addDisjointUnion", iri: ":Drink", value: ":Beer,:Wine" },
    "+ Declaration(Class(:Beer))\n+ Declaration(Class(:Wine))\n+ DisjointUnion(:Drink :Beer :Wine)",
  ],
  [
    { type: "deleteDisjointUnion", iri: ":Food", target: "row Pizza, Cheese" },
    "- DisjointUnion(:Food :Pizza :Cheese)",
  ],
  [{ type: "addHasKey", iri: ":Drink", value: ":price,:contains" }, "+ HasKey(:Drink (:contains) (:price))"],
  [
    { type: "deleteHasKey", iri: ":Pizza", target: "row has_topping, price" },
    "- HasKey(:Pizza (:hasTopping) (:price))",
  ],
  [
    { type: "addGCAIntersection", iri: ":Pizza", value: ":Food,:Cheese" },
    "+ SubClassOf(ObjectIntersectionOf(:Food :Cheese) :Pizza)",
  ],
  [
    { type: "addGCAUnion", iri: ":Pizza", value: ":Food,:Cheese" },
    "+ SubClassOf(ObjectUnionOf(:Food :Cheese) :Pizza)",
  ],
  [
    { type: "deleteAxiom", iri: "row Food and Drink SubClassOf Cheese", ancestorIri: ":Cheese" },
    "- SubClassOf(ObjectIntersectionOf(:Food :Drink) :Cheese)",
  ],
  [
    { type: "addAxiom", iri: ":Pizza", classIri: ":Pizza", target: ":Pie", value: "EquivalentTo" },
    "+ Declaration(Class(:Pie))\n+ EquivalentClasses(:Pizza :Pie)",
  ],
  [
    {
      type: "addPropertyDomain",
      iri: ":contains",
      property: ":price",
      restrictionType: "some",
      target: "xsd:integer",
      axiomType: "DataRestriction",
    },
    "+ ObjectPropertyDomain(:contains DataSomeValuesFrom(:price xsd:integer))",
  ],
  [
    { type: "deletePropertyDomain", iri: ":hasTopping", target: ":Pizza" },
    "- ObjectPropertyDomain(:hasTopping :Pizza)",
  ],
  [
    { type: "addPropertyRange", iri: ":price", target: "integer[>= 0]" },
    '+ DataPropertyRange(:price DatatypeRestriction(xsd:integer xsd:minInclusive "0"^^xsd:integer))',
  ],
  [
    { type: "deletePropertyRange", iri: ":hasTopping", target: "'Red Tomato' or Cheese" },
    "- ObjectPropertyRange(:hasTopping ObjectUnionOf(:Cheese :Tomato))",
  ],
  [
    { type: "addSubPropertyOf", iri: ":isIn", target: "inverse(:hasTopping)" },
    "+ SubObjectPropertyOf(:isIn ObjectInverseOf(:hasTopping))",
  ],
  [
    { type: "deleteSubPropertyOf", iri: ":hasTopping", target: ":contains" },
    "- SubObjectPropertyOf(:hasTopping :contains)",
  ],
  [
    { type: "addInverseProperty", iri: ":hasTopping", target: ":hasTopping" },
    "+ InverseObjectProperties(:hasTopping :hasTopping)",
  ],
  [
    { type: "deleteInverseProperty", iri: ":isIn", target: ":contains" },
    "- InverseObjectProperties(:contains :isIn)",
  ],
  [
    { type: "addEquivalentProperty", iri: ":price", target: ":cost" },
    `+ Declaration(DataProperty(:cost))
     + EquivalentDataProperties(:price :cost)`,
  ],
  [
    { type: "deleteEquivalentProperty", iri: ":hasTopping", target: ":toppedWith" },
    "- EquivalentObjectProperties(:hasTopping :toppedWith)",
  ],
  [
    { type: "addDisjointProperty", iri: ":hasTopping", target: ":isIn" },
    "+ DisjointObjectProperties(:hasTopping :isIn)",
  ],
  [
    { type: "deleteDisjointProperty", iri: ":isIn", target: ":contains" },
    "- DisjointObjectProperties(:contains :isIn)",
  ],
  [
    { type: "addCharacteristic", iri: ":price", target: owl("FunctionalProperty") },
    "+ FunctionalDataProperty(:price)",
  ],
  [
    { type: "deleteCharacteristic", iri: ":contains", target: owl("TransitiveProperty") },
    "- TransitiveObjectProperty(:contains)",
  ],
  [
    { type: "addPropertyChain", iri: ":isIn", value: ":isIn o :isIn" },
    "+ SubObjectPropertyOf(ObjectPropertyChain(:isIn :isIn) :isIn)",
  ],
  [
    { type: "deletePropertyChain", iri: ":contains", value: ":contains o :hasTopping" },
    "- SubObjectPropertyOf(ObjectPropertyChain(:contains :hasTopping) :contains)",
  ],
  [
    {
      type: "addAnnotation",
      iri: ":Pizza",
      property: "owl:deprecated",
      value: "true",
      datatype: "xsd:string",
    },
    '+ AnnotationAssertion(owl:deprecated :Pizza "true"^^xsd:boolean)',
  ],
  [
    { type: "addClassAssertion", iri: ":lunch", classIri: "not Drink" },
    "+ ClassAssertion(ObjectComplementOf(:Drink) :lunch)",
  ],
  [
    { type: "removeClassAssertion", iri: ":guest", classIri: ":Food" },
    `- ClassAssertion(:Food :guest)
     + Declaration(NamedIndividual(:guest))`,
  ],
  [
    { type: "addObjectPropertyAssertion", iri: ":lunch", property: ":contains", target: ":snack" },
    "+ ObjectPropertyAssertion(:contains :lunch :snack)",
  ],
  [
    {
      type: "addObjectPropertyAssertion",
      iri: ":lunch",
      property: "inverse(http://x.org/p#contains)",
      target: ":snack",
    },
    "+ ObjectPropertyAssertion(ObjectInverseOf(:contains) :lunch :snack)",
  ],
  [
    { type: "deleteObjectPropertyAssertion", iri: ":lunch", property: ":hasTopping", target: ":dinner" },
    "- ObjectPropertyAssertion(:hasTopping :lunch :dinner)",
  ],
  [
    { type: "addNegativeObjectPropertyAssertion", iri: ":lunch", property: ":contains", target: ":snack" },
    "+ NegativeObjectPropertyAssertion(:contains :lunch :snack)",
  ],
  [
    {
      type: "deleteNegativeObjectPropertyAssertion",
      iri: ":dinner",
      property: ":hasTopping",
      target: ":lunch",
    },
    "- NegativeObjectPropertyAssertion(:hasTopping :dinner :lunch)",
  ],
  [
    {
      type: "addDataPropertyAssertion",
      iri: ":lunch",
      property: ":price",
      value: "9",
      datatype: "xsd:decimal",
    },
    '+ DataPropertyAssertion(:price :lunch "9"^^xsd:decimal)',
  ],
  [
    { type: "deleteDataPropertyAssertion", iri: ":lunch", property: ":price", value: "9" },
    '- DataPropertyAssertion(:price :lunch "9"^^xsd:integer)',
  ],
  [
    { type: "addNegativeDataPropertyAssertion", iri: ":lunch", property: ":price", value: "7" },
    '+ NegativeDataPropertyAssertion(:price :lunch "7"^^xsd:integer)',
  ],
  [
    { type: "deleteNegativeDataPropertyAssertion", iri: ":lunch", property: ":price", value: "8" },
    '- NegativeDataPropertyAssertion(:price :lunch "8"^^xsd:integer)',
  ],
  [{ type: "addSameIndividual", iri: ":lunch", target: ":snack" }, "+ SameIndividual(:lunch :snack)"],
  [
    { type: "deleteSameIndividual", iri: ":lunch", target: ":meal" },
    "- SameIndividual(:lunch :meal)\n+ Declaration(NamedIndividual(:meal))",
  ],
  [
    { type: "addDifferentIndividual", iri: ":lunch", target: ":meal" },
    "+ DifferentIndividuals(:lunch :meal)",
  ],
  [
    { type: "deleteDifferentIndividual", iri: ":lunch", target: ":snack" },
    `- DifferentIndividuals(:lunch :dinner :snack)
     + DifferentIndividuals(:dinner :snack)
     + DifferentIndividuals(:lunch :dinner)`,
  ],
]

// A rule added to editRules fails here until the table has a row for it. The set is needed because
// some types, such as addAnnotation, have several rows.
test("every type of edit has its case", () => {
  const types = new Set(cases.map(([{ type }]) => type))
  expect([...types].toSorted()).toEqual(Object.keys(editRules).toSorted())
})

// One row goes through the whole life of an edit: made, undone, made again, and sent a second
// time. The steps build on each other, as the redo needs the undo right before it.
test.each(cases)("$type, undone exactly and made again", async (op, changes) => {
  const before = axioms(open.ontology)
  await edit(op)
  const after = axioms(open.ontology)
  // Sorted on both sides, since a row says what changes and not in which order.
  expect(changesSince(before).toSorted()).toEqual(changes.split(/\n\s*/).toSorted())
  await step("undo")
  // Not sorted: undoing has to put removed axioms back in their old places, not just bring them
  // back.
  expect(axioms(open.ontology)).toEqual(before)
  await step("redo")
  expect(axioms(open.ontology)).toEqual(after)
  // Sending the same edit twice must leave no trace. Either it finds nothing left to do or it is
  // refused, and the refusal is swallowed because only the state afterwards matters.
  await edit(op).catch(() => {}) // What is created is there now.
  expect(axioms(open.ontology)).toEqual(after)
})

/**
 * The usages are asked for by kind, and both kinds of properties with logical axioms share one
 * function. The keys have to cover entityKinds, since the test below looks up each kind here.
 */
const usagesByKind = {
  Class: classUsages,
  ObjectProperty: propertyUsages,
  DataProperty: propertyUsages,
  AnnotationProperty: annotationPropertyUsages,
  Datatype: datatypeUsages,
  NamedIndividual: individualUsages,
}
/**
 * Written out with as const so that the values are keys of deletionRules and the lookup below
 * type-checks.
 */
const deletionOf = {
  Class: "deleteClass",
  ObjectProperty: "deleteObjectProperty",
  DataProperty: "deleteDataProperty",
  AnnotationProperty: "deleteAnnotationProperty",
  Datatype: "deleteDatatype",
  NamedIndividual: "deleteIndividual",
} as const

// Keeps two pieces of code in step: the list of usages that a user sees and the axioms that a
// deletion touches. If deleting learns to remove something new, the usages must show it as well.
test("whatever the deletion of an entity would change is one of its usages", async () => {
  // Adds kinds of axioms that the stored text lacks: a rule, a datatype definition, a subproperty
  // among annotation properties and a restriction to an individual. The pattern matches the last
  // bracket of the text, and the replacement ends with a new one in its place.
  await openText(
    stored.replace(
      /\)$/,
      `DLSafeRule(Body(ClassAtom(:Food Variable(:x))) Head(ObjectPropertyAtom(:contains Variable(:x) :lunch)))
       DatatypeDefinition(:Price DataOneOf("1"^^:Size)) SubClassOf(:Soup ObjectHasValue(:hasTopping :meal))
       SubAnnotationPropertyOf(:source rdfs:comment))`,
    ),
  )
  // Collected instead of asserted one by one, so a failure lists all gaps with the entity and the
  // axiom.
  const missing: string[] = []
  // Standard entities are left out because their deletion is refused, which would end the loop
  // with an error.
  for (const kind of entityKinds)
    for (const iri of [...open.ontology.entities(kind)].filter(iri => !isStandardIri(iri))) {
      // Usages carry texts and not axioms, so the comparison below has to turn each removed axiom
      // into the same kind of text with axiomText.
      const shown = new Set((await usagesByKind[kind](open, iri)).map(({ context }) => context))
      // The rule is called directly and its result is not applied. The ontology therefore stays
      // the same through the loop, and each entity is judged with all others still there. The rule
      // does not look at the type, so an empty one will do.
      const { removed } = deletionRules[deletionOf[kind]].changes(open, readOp(new Fields({ type: "", iri })))
      // Declarations are passed over: the entity's own one goes with each deletion and is not
      // expected among its usages.
      for (const axiom of removed)
        if (axiom.type !== "Declaration" && !shown.has(axiomText(open, axiom)))
          missing.push(`${iri}: ${write(axiom)}`)
    }
  expect(missing).toEqual([])
})

/** A class that is an individual too. */
const spaniel = `
  Declaration(Class(:Spaniel)) SubClassOf(:Spaniel :Dog) DisjointClasses(:Spaniel :Poodle :Pug)
  ClassAssertion(:Spaniel :rex) ClassAssertion(:Breed :Spaniel) AnnotationAssertion(:note :Spaniel "Soft")`
/**
 * Gives A with B, A with C and B with C: each pair of the three classes once.
 */
const pairs = ["A B", "A C", "B C"].map(pair => pair.split(" "))

// Each row opens an ontology of its own, small enough to show what an edit does to entities that
// nothing declares. In the first row :Dog gets a declaration because it is new, whereas :Pug needs
// none, as the second operation names it again. The rows about :Spaniel show both halves of an IRI
// with two roles: without the class, its membership in :Breed and the note stay; without the
// individual, the class axioms stay, and so does the note.
test.each<[what: string, text: string, ops: Record<string, string>[], changes: string]>([
  [
    "a class without a declaration moves to another parent",
    "SubClassOf(:Pug :Cat)",
    [
      { type: "deleteSubClassOf", iri: ":Pug", target: ":Cat" },
      { type: "addSubClassOf", iri: ":Pug", target: ":Dog" },
    ],
    `- SubClassOf(:Pug :Cat)
     + SubClassOf(:Pug :Dog)
     + Declaration(Class(:Dog))`,
  ],
  [
    "both ends of the only relation between two individuals stay",
    "ObjectPropertyAssertion(:likes :rex :max)",
    [{ type: "deleteObjectPropertyAssertion", iri: ":rex", property: ":likes", target: ":max" }],
    `- ObjectPropertyAssertion(:likes :rex :max)
     + Declaration(NamedIndividual(:max))
     + Declaration(NamedIndividual(:rex))`,
  ],
  [
    "an annotation property stays when its last annotation goes",
    'Declaration(Class(:Dog)) AnnotationAssertion(:note :Dog "Barks")',
    [{ type: "deleteAnnotation", iri: ":Dog", property: ":note", value: "Barks" }],
    `- AnnotationAssertion(:note :Dog "Barks")
     + Declaration(AnnotationProperty(:note))`,
  ],
  [
    "a deleted class stays an individual",
    spaniel,
    [{ type: "deleteClass", iri: ":Spaniel" }],
    `- Declaration(Class(:Spaniel))
     - SubClassOf(:Spaniel :Dog)
     - DisjointClasses(:Spaniel :Poodle :Pug)
     + DisjointClasses(:Poodle :Pug)
     - ClassAssertion(:Spaniel :rex)
     + Declaration(NamedIndividual(:rex))`,
  ],
  [
    "a deleted individual stays a class",
    spaniel,
    [{ type: "deleteIndividual", iri: ":Spaniel" }],
    "- ClassAssertion(:Breed :Spaniel)",
  ],
  [
    "of four disjoint classes only the pair is parted",
    "DisjointClasses(:A :B :C :D)",
    [{ type: "deleteFromAllDisjointClasses", iri: ":A", target: ":B" }],
    `- DisjointClasses(:A :B :C :D)
     + DisjointClasses(:B :C :D)
     + DisjointClasses(:A :C :D)`,
  ],
  [
    "all pairs of several classes are one statement",
    "SubClassOf(:A :D) SubClassOf(:B :D) SubClassOf(:C :D)",
    pairs.map(([iri, target]) => ({ type: "addDisjointWith", iri: `:${iri}`, target: `:${target}` })),
    "+ DisjointClasses(:A :B :C)",
  ],
])("%s", async (_, text, ops, changes) => {
  // No other prefix is declared here, so the texts and operations in the rows get by with ":"
  // names.
  await openText(`Prefix(:=<http://x.org/p#>)\nOntology(<http://x.org/p> ${text})`)
  const before = axioms(open.ontology)
  // The operations of a row form one batch, and the expected changes are those of the whole. That
  // matters for the last row: three operations, each for a pair, end up as one axiom with three
  // members.
  await edit(...ops)
  expect(changesSince(before).toSorted()).toEqual(changes.split(/\n\s*/).toSorted())
  // One step takes all of them back, however many operations the row has.
  await step("undo")
  expect(axioms(open.ontology)).toEqual(before)
})

// X:9 has no stanza of its own here; it is known through the property_value line of X:1 alone.
// When that term goes, nothing may be left that names the property, not even a declaration. In the
// table above, a property in functional syntax stays in a like case.
test("OBO: a property goes with the last term that uses it", async () => {
  const obo = "http://purl.obolibrary.org/obo/X_"
  // The alt_id line gives the term a second id, so its deletion also has to cope with more than
  // the axioms of the stanza's own IRI.
  await openText('ontology: x\n\n[Term]\nid: X:1\nalt_id: X:2\nproperty_value: X:9 "x" xsd:string\n')
  await edit({ type: "deleteClass", iri: `${obo}1` })
  expect(open.ontology.naming(`${obo}9`)).toEqual([])
})

test("OBO: a new subset is defined in the header, as others are", async () => {
  await openText("ontology: x\ndefault-namespace: y\n\n[Term]\nid: X:1\n")
  const iri = "http://purl.obolibrary.org/obo/x#slim"
  // Having this parent is what makes the annotation property a subset.
  const parent = "http://www.geneontology.org/formats/oboInOwl#SubsetProperty"
  await edit({ type: "createAnnotationProperty", iri, parent })
  await edit({ type: "addAnnotation", iri, property: "rdfs:comment", value: "A few" })
  // The whole line is checked: the IRI ending in x#slim is written as the bare name, and the
  // comment becomes the quoted description behind it.
  expect(ontologyText(open.ontology, "obo")).toContain('\nsubsetdef: slim "A few"\n')
})

// Merging is no operation of its own. The surviving term first gets the other id as an alternative
// one, then the other term is deleted, and what remains must look as if the file had been written
// that way from the start.
test("OBO: two terms are merged by deleting one after the other one has got its id", async () => {
  const [one, two] = ["1", "2"].map(number => `http://purl.obolibrary.org/obo/X_${number}`)
  // Used for the opened text and for the expected one, so that the two differ in the merged term
  // alone.
  const stanza = "[Term]\nid: X:1\nname: one\n"
  await openText(`ontology: x\n\n${stanza}\n[Term]\nid: X:2\nname: two\nis_a: X:1\n`)
  const id = "http://www.geneontology.org/formats/oboInOwl#hasAlternativeId"
  await edit({ type: "addAnnotation", iri: one!, property: id, value: "X:2" })
  // Taken after the alternative id was added, because the undo below takes back just the deletion.
  const before = axioms(open.ontology)
  await edit({ type: "deleteClass", iri: two! })
  // The expectation is read from text with an alt_id line instead of being listed, so it follows
  // whatever the reader makes of such a line.
  const { ontology } = await readOntology(`ontology: x\n\n${stanza}alt_id: X:2\n`)
  // Compares what names the deleted IRI, not the whole ontology. The is_a line of X:2 is gone by
  // then, while the traces of an alternative id have to be there.
  expect(open.ontology.naming(two!)).toEqual(ontology.naming(two!))
  await step("undo")
  expect(axioms(open.ontology)).toEqual(before)
  // The redo restores the merged state, on which the second deletion builds.
  await step("redo")
  // Deleting the IRI once more now means the alternative id, as no term of its own is left.
  // Afterwards no annotation with that property may remain.
  await edit({ type: "deleteClass", iri: two! })
  expect(open.ontology.find("AnnotationAssertion", "property", id)).toEqual([])
})

// Checks first that new terms come with the same axioms as terms read from a file, then that the
// id cannot be edited by hand, and last that a renaming brings it along.
test("OBO: a new term has its id and namespace as others have them, and the id goes with the IRI", async () => {
  const iri = "http://purl.obolibrary.org/obo/X_2"
  const id = "http://www.geneontology.org/formats/oboInOwl#id"
  // The default namespace belongs to the test: terms that are created later have to state it in
  // the same way as X:1 does after reading.
  const ofFile = "ontology: x\ndefault-namespace: cells\n\n[Term]\nid: X:1\nname: one\n"
  await openText(ofFile)
  await edit({ type: "createClass", iri, label: "two", parent: "http://purl.obolibrary.org/obo/X_1" })
  // Replacing the first "2" in the IRI changes its last character, as no other "2" occurs before
  // it. This way the neighbours X_8, X_9 and X_3 are made from the one IRI.
  await edit({ type: "createAnnotationProperty", iri: iri.replace("2", "8"), label: "note" })
  // Its first use declares a class.
  await edit({ type: "addSubClassOf", iri, target: iri.replace("2", "9") })
  // What the edits should amount to, written as a file. X:9 has a stanza without a name: it came
  // about by being named as a parent and has no label.
  const added = "[Term]\nid: X:2\nname: two\nis_a: X:1\nis_a: X:9\n\n[Term]\nid: X:9\n"
  const note = "[Typedef]\nid: X:8\nname: note\nis_metadata_tag: true\n"
  // Both sides are sorted, since edits append their axioms in another order than a reader meets
  // them in the file.
  const { ontology } = await readOntology([ofFile, added, note].join("\n"))
  expect(axioms(open.ontology).toSorted()).toEqual(axioms(ontology).toSorted())
  // The stated id of the new term, shared by the three attempts below. Where an attempt needs
  // another value, it is written after the spread so that it wins.
  const row = { iri, property: id, value: "X:2" }
  // Changing, deleting and adding are tried one by one, as each is an operation of its own that
  // could let the id drift away from the IRI.
  for (const op of [
    { type: "updateAnnotation", ...row, oldValue: "X:2", value: "X:3" },
    { type: "deleteAnnotation", ...row },
    { type: "addAnnotation", ...row, value: "X:3" },
  ])
    await expect(edit(op)).rejects.toThrow("The id of a term follows from its IRI.")
  await renameEntity(open, iri, iri.replace("2", "3"), desktopUser)
  // Other terms have an id annotation too. The last one found is taken, so this counts on the
  // renamed term's axioms coming after theirs.
  const [renamed] = open.ontology.find("AnnotationAssertion", "property", id).slice(-1)
  // The exact object is compared: a plain value without language or datatype.
  expect(renamed?.value).toEqual({ value: "X:3" })
})

// The same edit is made in two surroundings. In the stored text the property is unknown, so its
// first use brings a declaration. In the second text it is already used without one, and the edit
// leaves that as it is.
test("an annotation property is declared by the first edit that uses it, but for files that go on without", async () => {
  const entity = "http://purl.org/dc/elements/1.1/title"
  // Makes the edit and then asks for the declaration. It changes the ontology, so the text is
  // opened anew between the two calls.
  const isDeclared = async () => {
    await edit({ type: "addAnnotation", iri: ":Pizza", property: entity, value: "Pizza" })
    return open.ontology.has({ type: "Declaration", kind: "AnnotationProperty", entity })
  }
  expect(await isDeclared()).toBe(true)
  // Puts an annotation with the undeclared property before the closing bracket. The property has
  // to stand outside the declared prefixes' reach as a full IRI, hence the angle brackets.
  await openText(stored.replace(/\)$/, `AnnotationAssertion(<${entity}> :Food "Food"))`))
  expect(await isDeclared()).toBe(false)
})

// Each row has a datatype, a value that does not fit it and the example that the message should
// offer. The values are near misses: a decimal comma, a date in another notation, a number that is
// not negative, a word for true and an IRI with a blank.
test.each([
  ["decimal", "2,50", "2.50"],
  ["dateTime", "1.2.2024", "2024-02-29T14:30:00"],
  ["negativeInteger", "7", "-42"],
  ["boolean", "yes", "true"],
  ["anyURI", "my wine", "http://example.org/wine"],
])("a refused %s says how it is written", async (datatype, value, written) => {
  const op = { type: "addAnnotation", iri: ":Pizza", property: ":source", value, datatype: `xsd:${datatype}` }
  // The message repeats the value as it was typed and names the datatype in its short form, so
  // both show up in the expected text.
  await expect(edit(op)).rejects.toThrow(`“${value}” is no xsd:${datatype}: write it like ${written}.`)
})

// One limit for names, reached on many ways: as a plain name, a short or a full IRI, a label, a
// parent, a datatype, an annotation that is a label, and a renaming.
test("names are as long as people can read them, however they are given", async () => {
  // One letter more than is allowed, so that the limit itself is tested and not merely something
  // far beyond it.
  const long = "x".repeat(1001)
  const tries = [
    edit({ type: "createClass", iri: long }),
    edit({ type: "createClass", iri: `:${long}` }),
    edit({ type: "createClass", iri: ":X", label: long }),
    edit({ type: "createClass", iri: ":X", parent: `http://x.org/p#${long}` }),
    edit({ type: "updateClassLabel", iri: ":Pizza", label: long }),
    edit({ type: "addAnnotation", iri: ":Food", property: "rdfs:comment", value: "1", datatype: `:${long}` }),
    edit({ type: "addAnnotation", iri: ":Food", property: "rdfs:label", value: long }),
    edit({
      type: "updateAnnotation",
      iri: ":Tomato",
      property: "rdfs:label",
      oldValue: "Red Tomato",
      value: long,
    }),
    renameEntity(open, "http://x.org/p#Food", `http://x.org/p#${long.repeat(2)}`, desktopUser),
  ]
  // The edits were all started above and are awaited here one after the other. They can share one
  // ontology because a refused edit changes nothing.
  for (const refused of tries) await expect(refused).rejects.toThrow("can have up to 1,000 letters")
  // Without its first letter the text has exactly 1,000 letters, which is still allowed.
  await edit({ type: "createClass", iri: ":X", label: long.slice(1) })
  // The limit is for names. A comment with 1,001 letters is accepted, although the same text as
  // rdfs:label was refused above.
  await edit({ type: "addAnnotation", iri: ":X", property: "rdfs:comment", value: long })
})

const stale = "This was changed or removed meanwhile. Reload and try again."
/**
 * The end of several messages that begin differently for classes, individuals and properties; the
 * tests look for a part of the message, so the end suffices.
 */
const itself = "cannot be put in relation to itself."
/**
 * The kind tells two situations apart. Mostly "invalid" is for input that could not be right as it
 * is sent, and "conflict" for input that clashes with what the ontology holds or no longer holds.
 * The rows on :Margherita belong together: :Pizza and the topping are shown as conditions of the
 * class, but they are parts of one EquivalentClasses axiom, so neither can be deleted alone in
 * whichever way it is named.
 */
const refusals: [op: Record<string, string> & { type: EditType }, kind: RefusalKind, text: string][] = [
  [{ type: "createClass", iri: "other:Soup" }, "invalid", "The prefix “other:” is not declared."],
  [{ type: "createClass", iri: ":lunch" }, "conflict", "“lunch” is an individual."],
  [{ type: "createClass", iri: ":Pizza" }, "conflict", "An entity with this IRI already exists."],
  [{ type: "createClass", iri: "http://x.org/a b" }, "invalid", "An IRI cannot hold blanks."],
  [{ type: "createClass", iri: "http://x.org/a|b" }, "invalid", "An IRI cannot hold “|”."],
  [
    { type: "createClass", iri: "http://x.org/50%" },
    "invalid",
    "In an IRI two hexadecimal digits follow each “%”. Write “%25” for the sign itself.",
  ],
  [
    { type: "createClass", iri: "http://x.org/a#b#c" },
    "invalid",
    "An IRI holds only one “#”. Write “%23” for another one.",
  ],
  [
    { type: "createClass", iri: owl("Pizza") },
    "invalid",
    "Entities of the standard vocabulary exist already.",
  ],
  [
    { type: "deleteClass", iri: owl("Thing") },
    "invalid",
    "Entities of the standard vocabulary cannot be deleted.",
  ],
  [{ type: "updateClassLabel", iri: ":Pizza", label: " " }, "invalid", "A label cannot be empty."],
  [{ type: "updateClassLabel", iri: ":Pizza", label: "Piz\u0002za" }, "invalid", "control characters"],
  [{ type: "createDatatype", iri: "http://x.org/a\u0002b" }, "invalid", "control characters"],
  [
    { type: "addAnnotation", iri: ":Pizza", property: "rdfs:label", value: "Pizza", language: "en_US" },
    "invalid",
    "“en_US” is no language tag.",
  ],
  [
    {
      type: "addAnnotation",
      iri: ":Pizza",
      property: "rdfs:label",
      value: "Pizza",
      language: "a".repeat(200),
    },
    "invalid",
    "a…” is no language tag.",
  ],
  [{ type: "addSubClassOf", iri: ":Pizza", target: ":Pizza" }, "invalid", itself],
  [{ type: "addSameIndividual", iri: ":lunch", target: ":lunch" }, "invalid", itself],
  [{ type: "addSubPropertyOf", iri: ":isIn", target: ":isIn" }, "invalid", itself],
  [
    { type: "addSubClassOf", iri: ":Pizza", target: "Bread" },
    "invalid",
    "“Bread” is not the name of a class (line 1, column 1)",
  ],
  [
    { type: "addObjectPropertyAssertion", iri: ":lunch", property: ":price", target: ":dinner" },
    "invalid",
    "“price” is a data property.",
  ],
  [{ type: "addSubClassOf", iri: ":Pizza", target: "xsd:integer" }, "invalid", "is a datatype, not a class"],
  [{ type: "addSubClassOf", iri: ":Pizza", target: ":Size" }, "invalid", "“Size” is a datatype."],
  [
    { type: "addUnion", iri: ":Pizza", value: ":Food,:hasTopping", axiomType: "SubClassOf" },
    "invalid",
    "is an object property.",
  ],
  [{ type: "addHasKey", iri: ":Drink", value: ":Food" }, "invalid", "“Food” is a class."],
  [{ type: "addSubClassOf", iri: ":price", target: ":Food" }, "invalid", "“price” is a data property."],
  [
    { type: "addObjectPropertyAssertion", iri: ":lunch", property: "dish:eats", target: ":dinner" },
    "invalid",
    "The prefix “dish:” is not declared.",
  ],
  [
    {
      type: "addDataPropertyAssertion",
      iri: ":lunch",
      property: ":price",
      value: "abc",
      datatype: "xsd:integer",
    },
    "invalid",
    "“abc” is no xsd:integer: write it like 42.",
  ],
  [{ type: "addSubClassOf", iri: ":Gone", target: ":Food" }, "conflict", "Gone does not exist any more."],
  [
    { type: "addAnnotation", iri: "_:nobody", property: "rdfs:label", value: "x" },
    "conflict",
    "does not exist",
  ],
  [{ type: "addAnnotation", iri: owl("a b"), property: "rdfs:label", value: "x" }, "invalid", "is no IRI"],
  [{ type: "updateSubClassOf", iri: ":Pizza", value: ":Cheese", target: ":Drink" }, "conflict", stale],
  [
    { type: "updateAnnotation", iri: ":Pizza", property: "rdfs:comment", oldValue: "Oval", value: "Flat" },
    "conflict",
    stale,
  ],
  [
    { type: "deleteAxiom", iri: "row has_topping some 'Red Tomato'", ancestorIri: ":Margherita" },
    "conflict",
    "This condition is part of the definition of Margherita. Edit the definition.",
  ],
  [
    { type: "deleteSubClassOf", iri: ":Margherita", target: ":Pizza" },
    "conflict",
    "This condition is part of the definition of Margherita. Edit the definition.",
  ],
  [
    { type: "deleteAxiom", iri: ":Pizza", ancestorIri: ":Margherita" },
    "conflict",
    "This condition is part of the definition of Margherita. Edit the definition.",
  ],
  [
    {
      type: "deleteObjectRestriction",
      iri: ":Margherita",
      property: ":hasTopping",
      restrictionType: "some",
      target: ":Tomato",
    },
    "conflict",
    "This condition is part of the definition of Margherita. Edit the definition.",
  ],
  [
    {
      type: "addObjectRestriction",
      iri: ":Pizza",
      property: ":hasTopping",
      restrictionType: "value",
      target: ":Cheese",
    },
    "invalid",
    "Cheese is a class. “value” needs an individual.",
  ],
  [
    { type: "addCharacteristic", iri: ":price", target: owl("TransitiveProperty") },
    "invalid",
    "Only object properties have this characteristic.",
  ],
  [
    { type: "addInverseProperty", iri: ":price", target: ":isIn" },
    "invalid",
    "Properties of this kind have no inverse properties.",
  ],
  [
    { type: "addGCAUnion", iri: "Pizza and Food", value: ":Food,:Cheese" },
    "invalid",
    "“Pizza and Food” is no IRI.",
  ],
]

test.each(refusals)("$type of $iri is refused", async (op, kind, text) => {
  const before = axioms(open.ontology)
  // The class "New" is a valid edit placed before the one to be refused, which gives the batch
  // something to take back. The catch returns the error as a value; had nothing been thrown, the
  // message check below would fail.
  const refused = await edit({ type: "createClass", iri: "New" }, op).catch(error => error)
  expect(refused.message).toContain(text)
  expect(refused.kind).toBe(kind)
  // A batch is made as a whole or not at all.
  expect(axioms(open.ontology)).toEqual(before)
  // The history has to stay empty too, or an undo would offer an edit that never took place.
  expect(open.history.nextUndos(1)).toEqual([])
})

/**
 * Three or four declared names of each kind used below, so that no replacement has to declare
 * anything by itself. The closing bracket of the ontology is missing here: whoever opens this text
 * adds axioms and then the bracket.
 */
const alphabet = `
Prefix(:=<http://x.org/p#>) Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Prefix(xsd:=<http://www.w3.org/2001/XMLSchema#>)
Ontology(<http://x.org/p>
Declaration(Class(:A)) Declaration(Class(:B)) Declaration(Class(:C)) Declaration(Class(:D))
Declaration(ObjectProperty(:o)) Declaration(ObjectProperty(:p)) Declaration(ObjectProperty(:q))
Declaration(DataProperty(:d)) Declaration(DataProperty(:e)) Declaration(DataProperty(:f))
Declaration(AnnotationProperty(:m)) Declaration(AnnotationProperty(:n)) Declaration(AnnotationProperty(:l))
Declaration(NamedIndividual(:i)) Declaration(NamedIndividual(:j)) Declaration(NamedIndividual(:k))`
/**
 * Stands for what somebody has noted about an axiom. It must move from the old axiom to its
 * replacement.
 */
const why = 'Annotation(rdfs:comment "why")'
/** The same relation to another end, as the page replaces it. */
const toward = (relation: string, iri: string, old: string, next: string) => [
  { type: `delete${relation}`, iri, target: old },
  { type: `add${relation}`, iri, target: next },
]
/**
 * The same for statements about the individual :i, where the two halves may differ in more than
 * the target, such as the property, the value or the language.
 */
const told = (assertion: string, old: object, next: object) => [
  { type: `delete${assertion}`, iri: ":i", ...old },
  { type: `add${assertion}`, iri: ":i", ...next },
]

// Replacing has no operation of its own for most relations; it is sent as a deletion and an
// addition in one batch. A row gives the axiom before, the axioms after and that batch. In the
// third row one axiom is replaced by two, and both have to carry the annotation.
test.each<[before: string, after: string, ops: Record<string, string>[]]>([
  ["SubClassOf(:A :B)", "SubClassOf(:A :C)", toward("SubClassOf", ":A", ":B", ":C")],
  ["EquivalentClasses(:A :B)", "EquivalentClasses(:A :C)", toward("EquivalentClass", ":A", ":B", ":C")],
  [
    "DisjointClasses(:A :B)",
    "DisjointClasses(:A :C)\nDisjointClasses(:A :D)",
    [...toward("DisjointWith", ":A", ":B", ":C"), { type: "addDisjointWith", iri: ":A", target: ":D" }],
  ],
  [
    "DisjointUnion(:A :B :C)",
    "DisjointUnion(:A :B :D)",
    [
      { type: "deleteDisjointUnion", iri: ":A", target: "row B, C" },
      { type: "addDisjointUnion", iri: ":A", value: ":B,:D" },
    ],
  ],
  [
    "HasKey(:A (:o) ())",
    "HasKey(:A (:p) (:d))",
    [
      { type: "deleteHasKey", iri: ":A", target: "row o" },
      { type: "addHasKey", iri: ":A", value: ":p,:d" },
    ],
  ],
  ["SubObjectPropertyOf(:o :p)", "SubObjectPropertyOf(:o :q)", toward("SubPropertyOf", ":o", ":p", ":q")],
  ["SubDataPropertyOf(:d :e)", "SubDataPropertyOf(:d :f)", toward("SubPropertyOf", ":d", ":e", ":f")],
  [
    "SubAnnotationPropertyOf(:m :n)",
    "SubAnnotationPropertyOf(:m :l)",
    toward("SubPropertyOf", ":m", ":n", ":l"),
  ],
  [
    "SubObjectPropertyOf(ObjectPropertyChain(:p :q) :o)",
    "SubObjectPropertyOf(ObjectPropertyChain(:q :p) :o)",
    [
      { type: "deletePropertyChain", iri: ":o", value: ":p o :q" },
      { type: "addPropertyChain", iri: ":o", value: ":q o :p" },
    ],
  ],
  ["ObjectPropertyDomain(:o :A)", "ObjectPropertyDomain(:o :B)", toward("PropertyDomain", ":o", ":A", ":B")],
  ["ObjectPropertyRange(:o :A)", "ObjectPropertyRange(:o :B)", toward("PropertyRange", ":o", ":A", ":B")],
  ["DataPropertyDomain(:d :A)", "DataPropertyDomain(:d :B)", toward("PropertyDomain", ":d", ":A", ":B")],
  [
    "DataPropertyRange(:d xsd:int)",
    "DataPropertyRange(:d xsd:long)",
    toward("PropertyRange", ":d", "xsd:int", "xsd:long"),
  ],
  [
    "AnnotationPropertyDomain(:m :A)",
    "AnnotationPropertyDomain(:m :B)",
    toward("PropertyDomain", ":m", ":A", ":B"),
  ],
  [
    "AnnotationPropertyRange(:m :A)",
    "AnnotationPropertyRange(:m :B)",
    toward("PropertyRange", ":m", ":A", ":B"),
  ],
  [
    "InverseObjectProperties(:o :p)",
    "InverseObjectProperties(:o :q)",
    toward("InverseProperty", ":o", ":p", ":q"),
  ],
  [
    "EquivalentDataProperties(:d :e)",
    "EquivalentDataProperties(:d :f)",
    toward("EquivalentProperty", ":d", ":e", ":f"),
  ],
  [
    "DisjointObjectProperties(:o :p)",
    "DisjointObjectProperties(:o :q)",
    toward("DisjointProperty", ":o", ":p", ":q"),
  ],
  [
    "ClassAssertion(:A :i)",
    "ClassAssertion(:A :j)",
    [
      { type: "removeClassAssertion", iri: ":i", classIri: ":A" },
      { type: "addClassAssertion", iri: ":j", classIri: ":A" },
    ],
  ],
  [
    "ObjectPropertyAssertion(:o :i :j)",
    "Declaration(NamedIndividual(:new))\nObjectPropertyAssertion(:p :i :new)",
    [
      { type: "createIndividual", iri: ":new", classIri: owl("Thing") },
      ...told(
        "ObjectPropertyAssertion",
        { property: ":o", target: ":j" },
        { property: ":p", target: ":new" },
      ),
    ],
  ],
  [
    'DataPropertyAssertion(:d :i "1")',
    'DataPropertyAssertion(:e :i "2")',
    told("DataPropertyAssertion", { property: ":d", value: "1" }, { property: ":e", value: "2" }),
  ],
  ["SameIndividual(:i :j)", "SameIndividual(:i :k)", toward("SameIndividual", ":i", ":j", ":k")],
  [
    "DifferentIndividuals(:i :j)",
    "DifferentIndividuals(:i :k)",
    toward("DifferentIndividual", ":i", ":j", ":k"),
  ],
  [
    'AnnotationAssertion(rdfs:label :i "eye")',
    'AnnotationAssertion(rdfs:label :i "eye"@en)',
    told(
      "Annotation",
      { property: "rdfs:label", value: "eye" },
      { property: "rdfs:label", value: "eye", language: "en" },
    ),
  ],
])("%s, replaced by %s, keeps what was said about it", async (before, after, ops) => {
  // Inserts the annotation behind the first bracket: SubClassOf(:A :B) becomes
  // SubClassOf(Annotation(rdfs:comment "why") :A :B). Declarations are exempt, as the new
  // individual in one row is declared without any.
  const annotated = (axiom: string) =>
    axiom.startsWith("Declaration") ? axiom : axiom.replace("(", `(${why} `)
  await openText(`${alphabet} ${annotated(before)})`)
  const all = axioms(open.ontology)
  // Kept as JSON because axioms are objects and would not be found again by identity. The test
  // uses it further down to tell what the edit has added.
  const former = new Set([...open.ontology.axioms()].map(axiom => JSON.stringify(axiom)))
  await edit(...ops)
  // The expected list is not sorted, so it has to be in order already. That works because "+"
  // sorts before "-" and because rows with two resulting axioms name them in alphabetical order.
  expect(changesSince(all).toSorted()).toEqual([
    ...after.split("\n").map(axiom => `+ ${annotated(axiom)}`),
    `- ${annotated(before)}`,
  ])
  // The second half is skipped for the row that also creates an individual and for the one about
  // an annotation; what follows is checked for the remaining ones.
  if (/^(Declaration|AnnotationAssertion)/.test(after)) return
  // Whoever still sees what was there before may say the same, but puts nothing else beside what others do.
  const now = axioms(open.ontology)
  // Somebody with an outdated page sends the same replacement. The old axiom is gone but the new
  // one is there, so there is nothing to do and no second copy.
  await edit(...ops)
  expect(changesSince(now)).toEqual([])
  // Everything the replacement added, found as what was not there before it.
  const removed = [...open.ontology.axioms()].filter(axiom => !former.has(JSON.stringify(axiom)))
  // Acts as a later deletion. Now neither the old axiom nor its replacement is there, and the old
  // one cannot be replaced any more.
  await open.commit({ added: [], removed }, { user: desktopUser, label: "Delete", operations: [] })
  // Applying just the addition would put a statement beside what others have decided meanwhile, so
  // the whole batch has to fail.
  await expect(edit(...ops)).rejects.toThrow("meanwhile")
})

// Follows one comment through changes by another user and deletions. What is sent names the old
// value, and that is how an outdated edit is noticed.
test("who edits an annotation that others have changed meanwhile hears of it, and can replace that", async () => {
  const ann = { ...desktopUser, id: "ann", name: "Ann" }
  // Like edit, but with a choice of user, since the messages say who made the change in between.
  const change = (oldValue: string, value: string, user = desktopUser) =>
    applyOps(
      open,
      [
        readOp(
          new Fields(
            sent({ type: "updateAnnotation", iri: ":Pizza", property: "rdfs:comment", oldValue, value }),
          ),
        ),
      ],
      user,
    )
  // Two changes in a row. The refusal below has to speak of "Thin", the value at the end of the
  // chain, and not of "Flat", which came directly after "Round".
  await change("Round", "Flat", ann)
  await change("Flat", "Thin", ann)
  const literal = expect.objectContaining({ value: "Thin" })
  // Besides the message, the current literal is handed over, which a caller needs to send a
  // replacement for it.
  await expect(change("Round", "Hot")).rejects.toMatchObject({
    message: "Ann changed this meanwhile. It now says “Thin”. Confirm again to replace that.",
    extra: { now: { literal } },
  })
  // A new language makes it a deletion and an addition.
  const comment = { iri: ":Pizza", property: "rdfs:comment" }
  // The form sends this when the language changes, so a deletion together with an addition has to
  // be treated like an update and not put a second comment beside "Thin".
  const inFrench = edit(
    { type: "deleteAnnotation", ...comment, value: "Round" },
    { type: "addAnnotation", ...comment, value: "Rond", language: "fr" },
  )
  await expect(inFrench).rejects.toThrow("Ann changed this meanwhile.")
  const remove = (value: string) => edit({ type: "deleteAnnotation", ...comment, value })
  // A deletion gets the shorter message: there is no new value to put in place, so nothing is
  // offered for confirmation.
  await expect(remove("Round")).rejects.toMatchObject({
    message: "Ann changed this meanwhile. It now says “Thin”.",
  })
  // With the value that is there now the deletion works. After that "Round" is deleted without an
  // error, as nothing is left that its deletion could hit by mistake.
  await remove("Thin")
  await remove("Round")
  // Updating what has been deleted is refused as well, this time in the name of the default user,
  // who deleted it. The empty object says that there is no current value.
  await expect(change("Thin", "Hot")).rejects.toMatchObject({
    message: `${desktopUser.name} deleted this meanwhile. Confirm again to add it anew.`,
    extra: { now: {} },
  })
})

// The first operation stands for the change made by others and the text for the end of the
// message. Both ways of editing the condition are then tried against it.
test.each([
  [
    "changed",
    { type: "updateSubClassOf", target: "o some B" },
    "changed this meanwhile. It now says “o some B”. Open it again to change that.",
  ],
  ["deleted", { type: "deleteSubClassOf" }, "deleted this meanwhile."],
])(
  "who edits a condition that others have %s meanwhile hears of it, as a text or in its parts",
  async (_, op, told) => {
    await openText(`${alphabet} SubClassOf(:A ObjectSomeValuesFrom(:o :C)))`)
    // The id is taken while the condition still reads "o some C". Later it names a row that is no
    // longer there, like a page that was loaded earlier.
    const [id, on] = [
      rowId("http://x.org/p#A", "o some C"),
      { iri: ":A", property: ":o", restrictionType: "some" },
    ]
    const asText = [{ type: "updateSubClassOf", iri: ":A", value: id, target: "o some D" }]
    const inParts = [
      { type: "deleteObjectRestriction", ...on, target: ":C" },
      { type: "addObjectRestriction", ...on, target: ":D" },
    ]
    // The shared fields fit both rows: for the update, target is overwritten by the new text, and
    // for the deletion it stays the id of the row. Spreading the row last is what makes this work.
    await edit({ iri: ":A", value: id, target: id, ...op })
    // The refused batch changes nothing, so the second way of editing meets the same state as the
    // first.
    for (const ops of [asText, inParts])
      await expect(edit(...ops)).rejects.toThrow(`${desktopUser.name} ${told}`)
  },
)

const outside = (value: string, range: string) => `“${value}” is not in the range of p: ${range}.`

// Each value maps either to the literal that is stored or to the message that refuses it. An
// example with two definitions: :small allows integers up to 9, so 500 is refused; :tiny is :small
// without 7, so 1 is stored and 7 is refused although it is below 9. The message for :tiny spells
// out its definition.
test.each<[range: string, values: Readonly<Record<string, string>>]>([
  ["", { "7": '"7"' }],
  ["rdfs:Literal", { "7": '"7"', abc: '"abc"' }],
  ["xsd:integer", { "7": '"7"^^xsd:integer', abc: "“abc” is no xsd:integer: write it like 42." }],
  [
    ":small",
    {
      "7": '"7"^^xsd:integer',
      "500": outside("500", "small, which is xsd:integer[<= 9]"),
      abc: "“abc” is no xsd:integer: write it like 42.",
    },
  ],
  [":tiny", { "1": '"1"^^xsd:integer', "7": outside("7", "tiny, which is small and (not {7})") }],
  ["DataComplementOf(xsd:integer)", { "7": '"7"' }],
  ["rdf:langString", { "7": "“7” needs a language." }],
  ['DataOneOf("S" "M")', { S: '"S"', XL: outside("XL", '{"S", "M"}') }],
  ["DataUnionOf(xsd:date xsd:gYear)", { "2020-02-29": '"2020-02-29"^^xsd:date' }],
  ["owl:real", { "1.5": '"1.5"^^xsd:decimal' }],
])("a value typed for the range “%s”", async (range, values) => {
  // The range is stated for :q, and :p is merely a subproperty of it, so all rows also check that
  // a range is inherited. The empty first row leaves out the axiom altogether.
  await openText(`Prefix(:=<http://x.org/p#>) Prefix(xsd:=<http://www.w3.org/2001/XMLSchema#>)
    Prefix(rdf:=<http://www.w3.org/1999/02/22-rdf-syntax-ns#>) Prefix(owl:=<http://www.w3.org/2002/07/owl#>)
    Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
    Ontology(<http://x.org/p> Declaration(NamedIndividual(:i)) SubDataPropertyOf(:p :q)
    DatatypeDefinition(:small DatatypeRestriction(xsd:integer xsd:maxInclusive "9"^^xsd:integer))
    DatatypeDefinition(:tiny DataIntersectionOf(:small DataComplementOf(DataOneOf("7"^^xsd:integer))))
    ${range && `DataPropertyRange(:q ${range})`})`)
  // Sends the datatype that the property item suggests, as a page would do for a value typed
  // without further choice. If there is no suggestion, it is xsd:string.
  const { valueDatatype = "xsd:string" } = propertyItem(open, "http://x.org/p#p") ?? {}
  const results: Record<string, string> = {}
  for (const value of Object.keys(values)) {
    // Taken anew for each value, because an accepted one stays in the ontology while the next is
    // tried.
    const before = axioms(open.ontology)
    const op = { iri: ":i", property: ":p", value, datatype: valueDatatype }
    // Both outcomes become a string. On success the text around the literal is cut off, so +
    // DataPropertyAssertion(:p :i "7"^^xsd:integer) leaves "7"^^xsd:integer. If more had changed
    // than this one axiom, the pattern would not match and the full text would show up in the
    // comparison.
    results[value] = await edit({ type: "addDataPropertyAssertion", ...op }).then(
      () =>
        changesSince(before)
          .join("")
          .replace(/^\+ DataPropertyAssertion\(:p :i (.*)\)$/, "$1"),
      error => error.message,
    )
  }
  expect(results).toEqual(values)
})

// :small is defined through xsd:byte. New values are refused when they are tagged with such a
// datatype, while a value that is in the file can be deleted and comes back by an undo exactly as
// it was.
test("a datatype with a definition has no values of its own, but what a file says stays", async () => {
  await openText(`Prefix(:=<http://x.org/p#>) Prefix(xsd:=<http://www.w3.org/2001/XMLSchema#>)
    Ontology(<http://x.org/p> DatatypeDefinition(:small xsd:byte) DataPropertyAssertion(:p :i "7"^^:small))`)
  const op = { type: "addDataPropertyAssertion", iri: ":i", property: ":p", datatype: ":small" }
  await expect(edit({ ...op, value: "8" })).rejects.toThrow(
    "“8” has to be written in the datatype that small stands for.",
  )
  const before = axioms(open.ontology)
  // The same fields with another type and value. The rule against new values must not stand in the
  // way here, as the datatype serves to find the stated value.
  await edit({ ...op, type: "deleteDataPropertyAssertion", value: "7" })
  await step("undo")
  expect(changesSince(before)).toEqual([])
})

// Whoever has loaded a page before a renaming keeps sending old IRIs and old row ids. These have
// to be led to the present names, while mere text that happens to look like an old name is left
// alone.
test("an edit follows a renaming that whoever sends it has not heard of", async () => {
  // The id of the row is fetched before the renamings, so it stems from the time when the class
  // was called :Pizza.
  const row = sent({ type: "", iri: ":Pizza", value: "row has_topping some Cheese" }).value!
  const union = { type: "addUnion", iri: ":Drink", value: ":Food,:Cheese", axiomType: "SubClassOf" }
  const before = axioms(open.ontology)
  const x = (name: string) => `http://x.org/p#${name}`
  await renameEntity(open, x("Pizza"), x("Pitsa"), desktopUser)
  // :Food is renamed twice, so its old name has to be followed through :Dish to :Meal.
  await renameEntity(open, x("Food"), x("Dish"), desktopUser)
  await renameEntity(open, x("Dish"), x("Meal"), desktopUser)
  const renamed = axioms(open.ontology)
  // Both operations use outdated names, in three places: the class itself, the row to replace and
  // a member of a list.
  await edit(
    { type: "updateSubClassOf", iri: ":Pizza", value: row, target: "has_topping some 'Red Tomato'" },
    union,
  )
  // As the value of a comment the old IRI is a string and no reference, so it stays unchanged in
  // the expected text, whereas the annotated class is led to its new name.
  await edit({ type: "addAnnotation", iri: ":Pizza", property: "rdfs:comment", value: ":Food" })
  expect(changesSince(renamed).toSorted()).toEqual([
    '+ AnnotationAssertion(rdfs:comment :Pitsa "http://x.org/p#Food")',
    "+ SubClassOf(:Drink ObjectUnionOf(:Meal :Cheese))",
    "+ SubClassOf(:Pitsa ObjectSomeValuesFrom(:hasTopping :Tomato))",
    "- SubClassOf(:Pitsa ObjectSomeValuesFrom(:hasTopping :Cheese))",
  ])
  // An outdated name within a typed expression is followed as well. The next edit has "Food"
  // inside a quoted string, where it must not be replaced.
  const typed = "has_topping only (Food or 'Red Tomato')"
  await edit({ type: "addSubClassOf", iri: ":Drink", target: typed })
  await edit({ type: "addSubClassOf", iri: ":Drink", target: 'price value "All Food"' })
  expect(axioms(open.ontology)).toContain('SubClassOf(:Drink DataHasValue(:price "All Food"))')
  expect(axioms(open.ontology)).toContain(
    "SubClassOf(:Drink ObjectAllValuesFrom(:hasTopping ObjectUnionOf(:Meal :Tomato)))",
  )
  // Seven steps in all: three renamings, the batch of two operations as one, the annotation and
  // the two typed expressions.
  for (let steps = 0; steps < 7; steps++) await step("undo")
  expect(changesSince(before)).toEqual([])
  // A free name can be given again.
  await renameEntity(open, x("Food"), x("Dish"), desktopUser)
  // After :Food has become :Dish, a new class takes the free name. From then on :Food means this
  // class, already for the second operation of the same batch, and no longer leads to :Dish.
  await edit({ type: "createClass", iri: ":Food" }, { type: "addSubClassOf", iri: ":Drink", target: ":Food" })
  expect(axioms(open.ontology)).toContain("SubClassOf(:Drink :Food)")
})

// A single undo takes back both the IRI and the label; as two entries in the history, one of them
// would still be there afterwards.
test("a new IRI and a new label are one step", async () => {
  const before = axioms(open.ontology)
  const [from, to] = ["http://x.org/p#Pizza", "http://x.org/p#Pitsa"]
  await renameEntity(open, from, to, desktopUser, { newLabel: "Pitsa" })
  // Looked up under the new IRI, which shows that the label was set on the renamed class.
  expect(open.names.label(to)).toBe("Pitsa")
  await step("undo")
  expect(changesSince(before)).toEqual([])
})

// Naming an unknown entity normally declares it. For one that was here and is gone this would
// bring it back by accident, so such an edit is refused.
test("who was deleted or renamed does not come back by being named", async () => {
  const x = (name: string) => `http://x.org/p#${name}`
  await edit({ type: "deleteClass", iri: ":Tomato" })
  // The individual is created and the step undone, which makes :party a name that has existed once
  // without any deletion. It counts as gone just the same.
  await edit({ type: "createIndividual", iri: ":party" })
  await step("undo")
  await renameEntity(open, x("Food"), x("Meal"), desktopUser)
  const before = axioms(open.ontology)
  // One name comes from a deletion and the other from the undone creation, each used as the second
  // entity of an otherwise valid edit.
  for (const [op, text] of [
    [{ type: "createClass", iri: ":Salsa", parent: ":Tomato" }, "Tomato does not exist any more."],
    [{ type: "addSameIndividual", iri: ":lunch", target: ":party" }, "party does not exist any more."],
  ] as const)
    await expect(edit(op)).rejects.toMatchObject({
      kind: "conflict",
      message: text,
      extra: { outdated: true },
    })
  // Neither :Salsa nor a declaration of the missing names has slipped in.
  expect(axioms(open.ontology)).toEqual(before)
  // Who is created anew, was never here or gets its old name back is welcome.
  await edit(
    { type: "createClass", iri: ":Tomato" },
    { type: "addSubClassOf", iri: ":Drink", target: ":Tomato" },
  )
  // An IRI that never belonged to this ontology is no trace of something deleted, so it is
  // accepted.
  await edit({ type: "addSubClassOf", iri: ":Drink", target: "http://elsewhere.org/Liquid" })
  // There and back again: the old name is in use once more and must not be taken for outdated or
  // block the second renaming.
  await renameEntity(open, x("snack"), x("bite"), desktopUser)
  await renameEntity(open, x("bite"), x("snack"), desktopUser)
})

// In Turtle, the square brackets are nodes without a name, here up to two levels deep. After each
// edit the ontology has to equal a fresh reading of the text with the same edit made by hand.
test("nodes without a name go along when what they name is renamed or deleted", async () => {
  const x = (name: string) => `http://x.org/p#${name}`
  const text = `@prefix : <${x("")}> . @prefix owl: <http://www.w3.org/2002/07/owl#> .
    <http://x.org/p> a owl:Ontology . :by a owl:AnnotationProperty . :age a owl:AnnotationProperty .
    :Pizza a owl:Class ; :by [ :of [ :name "Ann" ; :age 30 ] ] , [ :name "Bo" ] .
    :Soup a owl:Class ; :by [ :name "Cy" ; :age 7 ] .`
  // Sorts the axioms, as an edited ontology need not have the order of a newly read one. The nodes
  // are compared as they are written, so their names have to agree with a fresh reading too.
  const saidBy = async (turtle: string) => axioms((await readOntology(turtle)).ontology).sort()
  await openText(text)
  await renameEntity(open, x("Pizza"), x("Pie"), desktopUser)
  const renamed = text.replaceAll(":Pizza", ":Pie")
  expect(axioms(open.ontology).sort()).toEqual(await saidBy(renamed))
  await edit({ type: "deleteAnnotationProperty", iri: ":age" })
  // Takes away the declaration of :age and the statements with it. The nodes themselves stay,
  // because :name still says something about them.
  const younger = renamed.replace(":age a owl:AnnotationProperty .", "").replace(/; :age \d+/g, "")
  expect(axioms(open.ontology).sort()).toEqual(await saidBy(younger))
  // Nothing else leads to the node of :Soup, so what is said about it must go along. The dot in
  // the pattern does not match a line break, hence just the line of :Soup is cut from the expected
  // text.
  await edit({ type: "deleteClass", iri: ":Soup" })
  expect(axioms(open.ontology).sort()).toEqual(await saidBy(younger.replace(/:Soup .*/, "")))
})

// The two operations are of different types and name the superclass in different ways, as a class
// and as a restriction in parts. The label still has to speak of one change.
test("a replaced statement is one change in the history", async () => {
  const restriction = { axiomType: "SubClassOf", property: ":hasTopping", restrictionType: "some" }
  await edit(
    { type: "deleteSubClassOf", iri: ":Pizza", target: ":Food" },
    { type: "addObjectRestriction", iri: ":Pizza", ...restriction, target: ":Tomato" },
  )
  expect(open.history.nextUndos(1)).toMatchObject([{ set: { label: "Change superclass of Pizza" } }])
})

// The second edit uses a row that exists because of the first: as a subclass of :Pizza,
// :Margherita inherits its topping. They are two calls since the row is looked up before the edit
// runs.
test("a condition can be named by the row that shows it, also an inherited one", async () => {
  const before = axioms(open.ontology)
  await edit({ type: "addSubClassOf", iri: ":Margherita", target: ":Pizza" })
  await edit({ type: "addEquivalentClass", iri: ":Margherita", target: "row has_topping some Cheese" })
  // This comparison is not sorted, so it also relies on the new axioms coming in the order of the
  // edits.
  expect(changesSince(before)).toEqual([
    "+ SubClassOf(:Margherita :Pizza)",
    "+ EquivalentClasses(:Margherita ObjectSomeValuesFrom(:hasTopping :Cheese))",
  ])
})

// The import repeats none of the statements of the edited ontology, so each deletion below finds
// nothing to remove there and has to point to the import.
test("what only an import says is refused by its name", async () => {
  const { ontology } = await readOntology(`
    Prefix(:=<http://x.org/p#>) Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
    Ontology(<http://x.org/menu> SubClassOf(:Pizza :Dish) Declaration(Class(:Soup)) ClassAssertion(:Dish :lunch)
    AnnotationAssertion(rdfs:comment :Pizza "Hot") ObjectPropertyDomain(:contains :Dish)
    SubClassOf(ObjectUnionOf(:Pizza :Soup) :Dish))`)
  // Set directly on the open ontology, without files or loading. The next test opens a new one, so
  // the import does not reach it.
  open.imports = [{ iri: "http://x.org/menu", ontology }]
  // One operation for each way in which a statement is looked up: superclass, whole entity,
  // annotation, domain, type and a row of the class page.
  const ops: Record<string, string>[] = [
    { type: "deleteSubClassOf", iri: ":Pizza", target: ":Dish" },
    { type: "deleteClass", iri: ":Soup" },
    { type: "deleteAnnotation", iri: ":Pizza", property: "rdfs:comment", value: "Hot" },
    { type: "deletePropertyDomain", iri: ":contains", target: ":Dish" },
    { type: "removeClassAssertion", iri: ":lunch", classIri: ":Dish" },
    { type: "deleteAxiom", ancestorIri: ":Pizza", iri: "row Pizza or Soup SubClassOf Dish" },
  ]
  for (const op of ops)
    await expect(edit(op)).rejects.toThrow("This is stated in the imported ontology http://x.org/menu.")
  // Renaming is refused for another reason than deleting: the edited ontology does name :Pizza,
  // but the import would go on using the old IRI and the two would fall apart.
  const renaming = renameEntity(open, "http://x.org/p#Pizza", "http://x.org/p#Pie", desktopUser)
  await expect(renaming).rejects.toThrow(
    "The imported ontology http://x.org/menu names Pizza too and would keep the old IRI.",
  )
  // An entity that an import declares counts as existing, so creating it here is a conflict.
  await expect(edit({ type: "createClass", iri: ":Soup" })).rejects.toThrow(
    "An entity with this IRI already exists.",
  )
})

// Big enough that a renaming takes a while, during which another edit comes in. At the end the
// counts and the history have to add up, and three undos have to restore the start.
test("a class that thousands of axioms name is renamed, deleted and brought back like any other", async () => {
  const subclasses = Array.from({ length: 4_000 }, (_, number) => `SubClassOf(:Dish${number} :Dish)`)
  await openText(`Prefix(:=<http://x.org/p#>) Ontology(<http://x.org/p> ${subclasses.join("\n")})`)
  const before = axioms(open.ontology)
  // Not awaited yet, so that the next edit is sent while the renaming is under way.
  const renaming = renameEntity(open, "http://x.org/p#Dish", "http://x.org/p#Food", desktopUser)
  // Somebody else does not know of that yet.
  await edit({ type: "createClass", iri: ":Last", parent: ":Dish" })
  await renaming
  // The 4,000 subclasses from the text and :Last, whose parent was sent under the old name.
  expect(axioms(open.ontology).filter(axiom => axiom.endsWith(" :Food)"))).toHaveLength(4_001)
  // Deleting and creating the same IRI in one batch: the new class must come out without the old
  // subclass axioms.
  await edit({ type: "deleteClass", iri: ":Food" }, { type: "createClass", iri: ":Food" })
  expect(open.ontology.count("SubClassOf")).toBe(0)
  // Without any superclass axiom all classes are at the top: 4,000 from the text, :Last and the
  // new :Food.
  expect(open.entities.topLevelCount).toBe(4_002)
  // The newest entry comes first. The renaming lies directly below the deletion, so :Last was
  // recorded before it, although it was sent after the renaming had begun.
  expect(open.history.nextUndos(2).map(({ set }) => set)).toMatchObject([
    { label: "Delete class Food and 1 more" },
    { label: "Rename Dish", previousIri: "http://x.org/p#Dish" },
  ])
  // One step each for the batch, the renaming and the creation of :Last.
  for (let steps = 0; steps < 3; steps++) await step("undo")
  expect(changesSince(before)).toEqual([])
})

// Checks that the heavy work does not run in the call itself. The counts are taken right after the
// call, before anything is awaited.
test("nobody waits while a class with very long texts is renamed or deleted", async () => {
  // Five characters 500,000 times: a text of 2.5 million characters in a single axiom.
  const comment = `AnnotationAssertion(rdfs:comment :Dish "${"long ".repeat(500_000)}")`
  await openText(
    `Prefix(:=<http://x.org/p#>) Ontology(<http://x.org/p> Declaration(Class(:Dish)) ${comment})`,
  )
  const uses = (name: string) => open.ontology.naming(`http://x.org/p#${name}`).length
  const renaming = renameEntity(open, "http://x.org/p#Dish", "http://x.org/p#Food", desktopUser)
  // Two axioms name the class, its declaration and the comment. Right after the start both still
  // have the old name, so readers meanwhile see the state before and nothing in between.
  expect([uses("Dish"), uses("Food")]).toEqual([2, 0])
  await renaming
  expect([uses("Dish"), uses("Food")]).toEqual([0, 2])
  const deleting = edit({ type: "deleteClass", iri: ":Food" })
  // The same for the deletion: the axioms are still there when the call returns and are gone once
  // it has been awaited.
  expect(uses("Food")).toBe(2)
  await deleting
  expect(uses("Food")).toBe(0)
})
