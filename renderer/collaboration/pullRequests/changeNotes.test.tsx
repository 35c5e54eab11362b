import { render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test } from "vitest"
import type { DraftOperation } from "../../../protocol/routes/drafts.ts"
import { describeMergeSummary } from "../mergeSummary.ts"
import { ChangeNotes } from "./ChangeNotes.tsx"
import { describeDraftOperation } from "./describeDraftOperation.ts"
import { changeSymbol, draftOperationCategory, humanizeOperationType } from "./draftOperations.ts"
import { formatPullRequestDate } from "./pullRequestTexts.ts"

const rdfs = "http://www.w3.org/2000/01/rdf-schema#"
const cat = "http://x.org/p#Cat"

test.each<[type: string, data: DraftOperation["operationData"], label: string, ...lines: string[]]>([
  ["updateOntologyIri", { value: "a", oldValue: "a" }, "Ontology IRI", "Ontology IRI: a"],
  [
    "updateOntologyIri",
    { value: "b", oldValue: "a", versionIri: "2" },
    "Ontology IRI",
    "Ontology IRI: a → b",
    "Version IRI: (none) → 2",
  ],
  [
    "addOntologyAnnotation",
    { property: `${rdfs}label`, value: "Pets", language: "en" },
    "Annotation rdfs:label",
    'Added "Pets"@en',
  ],
  [
    "updateOntologyAnnotation",
    { property: `${rdfs}label`, value: "Pets", oldValue: "Animals", language: "en" },
    "Annotation rdfs:label",
    '"Animals" → "Pets"@en',
  ],
  [
    "updateOntologyAnnotation",
    { property: `${rdfs}label`, oldProperty: `${rdfs}comment`, value: "Pets", oldValue: "Animals" },
    "Annotation rdfs:label",
    'rdfs:comment "Animals" → rdfs:label "Pets"',
  ],
  ["deleteOntologyImport", { value: "http://x.org/food" }, "Import removed", "http://x.org/food"],
  [
    "updatePrefix",
    { prefix: "p", oldPrefix: "p", value: "n", oldValue: "m" },
    "Prefix p:",
    "Renamed p: → p:",
    "<m> → <n>",
  ],
  ["updatePrefix", { prefix: "p", oldPrefix: "", value: "n", oldValue: "n" }, "Prefix p:", "<n>"],
  ["deletePrefix", { prefix: "p", value: "n" }, "Prefix p:", "Removed <n>"],
  ["deletePrefix", { prefix: "p", value: "n", oldValue: "" }, "Prefix p:", "Removed (none)"],
  ["deleteGCI", { oldValue: "A SubClassOf B" }, "GCI", "Removed: A SubClassOf B"],
  ["deletePropertyRange", { iri: "http://x.org/p#owns", value: "Pet" }, "owns", "Range removed: Pet"],
  [
    "addPropertyDomain",
    { iri: "http://x.org/p#1", label: "owns", value: "Pet" },
    "owns",
    "Domain added: Pet",
  ],
  [
    "editSource",
    { added: ["Class: Dog", "Dog SubClassOf Pet"], removed: ["Class: Cat"], further: 3 },
    "Source text",
    "Removed: Class: Cat",
    "Added: Class: Dog",
    "Added: Dog SubClassOf Pet",
    "… and 3 more",
  ],
  [
    "addAxiomAnnotation",
    {
      iri: cat,
      property: `${rdfs}comment`,
      value: "Why",
      axiomType: "SubClassOf",
      target: "http://x.org/p#Pet",
    },
    "Cat",
    'Added axiom annotation rdfs:comment "Why" on SubClassOf Pet',
  ],
  ["deleteCitation", { iri: cat }, "Citation", `Removed ${cat}`],
  ["bulkGraphEdit", { label: "Edited the source text" }, "Edited the source text"],
])("%s of %o is told", (type, data, label, ...lines) =>
  expect(describeDraftOperation(type, data)).toEqual({ label, lines }),
)

test.each([
  ["deleteObjectPropertyAssertion", "Object Properties", "−"],
  ["deleteDataPropertyAssertion", "Data Properties", "−"],
  ["addDataPropertyAssertion", "Other", "+"],
  ["updateClassLabel", "Classes", "~"],
  ["removeClassAssertion", "Individuals", "−"],
  ["addAxiomAnnotation", "Annotations", "+"],
  ["addOntologyAnnotation", "Ontology header", "+"],
  ["somethingNew", "Other", "~"],
])("%s stands under %s", (type, category, sign) => {
  expect([draftOperationCategory(type), changeSymbol(type).sign]).toEqual([category, sign])
})

test("a merge is told in a sentence, with as many names as fit", () => {
  const kinds = [
    { kind: "class", added: ["A", "B", "C", "D"], changed: ["E"], removedCount: 2 },
    { kind: "individual", copies: ["x", "y"] },
  ]
  expect(describeMergeSummary({ kinds }, "food.owl")).toBe(
    "Ontology merge — food.owl: 4 classes added (A, B, C, …), 1 changed, 2 removed; 2 individual copies added (x, y)",
  )
  expect(describeMergeSummary(undefined)).toBe("Ontology merge")
})

test("the notes name what conflicts, five at most, and open by category", async () => {
  const note = (id: string, operationType: string, operationData: DraftOperation["operationData"]) => ({
    id,
    operationType,
    operationData,
  })
  const kinds = [{ kind: "class", removed: ["A", "B", "C"], removedCount: 12 }]
  const notes = [
    note("1", "addSubClassOf", { iri: cat, parent: "http://x.org/p#Pet" }),
    note("2", "ontologyMerge", { value: "food.owl", mergeSummary: { kinds } }),
    note("3", "ontologyMerge", { value: "none.owl" }),
  ]
  const conflicts = Array.from({ length: 7 }, (_, id) => ({
    entityIRI: id === 0 ? cat : `http://x.org/p#${id}`,
  }))
  const preview = { conflictType: "IRI_OVERLAP", conflicts }
  const { container } = render(<ChangeNotes notes={notes} preview={preview} author="dora" />)
  expect(container.textContent).toContain(
    "7 merge conflicts — same entities changed publicly· Cat· 1· 2· 3· 4…and 2 more3 changes by dora",
  )
  await userEvent.click(screen.getByRole("button", { name: /^Class Axioms/ }))
  expect(container.textContent).toContain("+Cat⊂ PetAdd Sub Class Of")
  await userEvent.click(screen.getByRole("button", { name: /^Ontology merge/ }))
  expect(screen.getByRole("button", { name: /none.owl/ })).toHaveProperty("disabled", true)
  await userEvent.click(screen.getByRole("button", { name: /food.owl/ }))
  expect(container.textContent).toContain("Classes — removed (12): A, B, C +9 more")
})

test("names and days are written for people", () => {
  expect(humanizeOperationType("addSubClassOf")).toBe("Add Sub Class Of")
  const day = formatPullRequestDate("2027-01-05T12:00:00Z")
  const time = Date.parse("2027-01-05T12:00:00Z")
  expect([time, time / 1000, String(time)].map(formatPullRequestDate)).toEqual([day, day, day])
  expect([undefined, "", "soon"].map(formatPullRequestDate)).toEqual(["—", "—", "soon"])
})
