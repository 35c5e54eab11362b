/*
 * Puts typed source texts through checking, revising and applying, and compares what the ontology
 * holds afterwards. The cases cover an edit by somebody else that lands while a large text is
 * still being applied, comments typed in another format than the stored one, a comment above an
 * XML declaration, and the deletion of statements that were read before a declaration gave their
 * property another meaning.
 */
import { setImmediate } from "node:timers/promises"
import { expect, test } from "vitest"
import { newTeamStore } from "../drafts/testDraftStore.ts"
import type { Axiom } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { rdfs } from "../owl/vocabulary.ts"
import { SourceTexts } from "../store/SourceTexts.ts"
import { sourceOf, typeSource } from "../testTyping.ts"
import { applySource, checkSource } from "./editSource.ts"
import { threadTasks } from "./revisions.ts"

const user = { id: "eve", name: "Eve" }
const label = (value: string): Axiom => ({
  type: "AnnotationAssertion",
  property: rdfs("label"),
  subject: "x:A",
  value: { value },
})

const manyClasses = Array.from({ length: 6000 }, (_, index) => `Declaration(Class(<x:C${index}>))\n`).join("")
/**
 * One literal of 2.5 million characters. The class name at its very end lets the last expectation
 * serve both cases: it is found only if the text was kept to its end.
 */
const longComment = `AnnotationAssertion(rdfs:comment <x:A> "${"long ".repeat(500_000)}<x:C5999>")\n`

test.each([
  ["many statements come", manyClasses],
  ["a very long one comes", longComment],
])("what others edit while %s in stands in the text, too", async (_, many) => {
  const { start } = await newTeamStore(
    "x.ofn",
    'Ontology(<http://x>\nDeclaration(Class(<x:A>))\nAnnotationAssertion(rdfs:label <x:A> "old")\n)',
  )
  const open = await start().shared()
  const shown = await new SourceTexts().written(open, open.format)
  // The last character goes and a closing parenthesis comes back, so that the added statements
  // stand inside Ontology(...).
  const text = `${shown.bytes.toString().slice(0, -1)}# many\n${many})`
  const checked = await checkSource(open, shown, { text, format: open.format, version: open.sourceVersion })
  // Not awaited yet, because the other commit has to come while this one is under way.
  const typing = applySource(open, checked, shown, { user, label: "Type", operations: [] })
  await setImmediate()
  // Typing must not have finished here, or the commit below would follow it instead of overlapping
  // with it.
  expect(open.sourceVersion).toBe(shown.sourceVersion)
  await open.commit(
    { added: [label("new")], removed: [label("old")] },
    { user, label: "Edit", operations: [] },
  )
  await typing
  const now = await sourceOf(open)
  expect(now).toContain('"new"')
  expect(now).toContain("# many")
  expect(now).toContain("<x:C5999>")
})

test("a comment that is typed in another format is kept as the file can hold it", () => {
  const before = Buffer.from("<x:A> a <http://www.w3.org/2002/07/owl#Class> .\n")
  const commentsIn = (stored: OntologyFormat) => {
    const { changes } = threadTasks.revise(
      before,
      Buffer.from(`#   a -- b\n#\n\n${before}`),
      "turtle",
      stored,
    )
    return "isPacked" in changes ? [] : changes.added.map(axiom => axiom.type === "Comment" && axiom.text)
  }
  // One blank after the sign is dropped, so three leave two, and the bare "#" is an empty comment.
  expect(commentsIn("functional")).toEqual(["  a -- b", ""])
  // XML allows no "--" within a comment, so the hyphens are parted; outer blanks and the empty
  // comment go.
  expect(commentsIn("rdfxml")).toEqual(["a - - b"])
  // JSON has no comments, so nothing is added.
  expect(commentsIn("jsonld")).toEqual([])
})

test("a comment that is typed above the declaration of an XML file stands below it", async () => {
  const declaration = '<?xml version="1.0"?>\n'
  const rest = '<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">\n</rdf:RDF>\n'
  const { start } = await newTeamStore("x.owl", declaration + rest)
  const open = await start().shared()
  // An XML declaration may stand only at the very start of a file, so what is typed above it moves
  // below, along with its blank line.
  await typeSource(open, text => `<!-- mine -->\n\n${text}`)
  expect(await sourceOf(open)).toBe(`${declaration}<!-- mine -->\n\n${rest}`)
})

test("what was said with a property before its declaration can be deleted in the text", async () => {
  const knows = "http://xmlns.com/foaf/0.1/knows"
  const fact = `<x:Kim> <${knows}> <x:Tom> .\n`
  const old = `${fact}<${knows}> <${rdfs("domain")}> <x:Person> .\n`
  const { start } = await newTeamStore("x.ttl", `@prefix x: <x:> .\n${old}`)
  const open = await start().shared()
  const relation: Axiom = {
    type: "ObjectPropertyAssertion",
    property: knows,
    subject: "x:Ann",
    target: "x:Kim",
  }
  // This relation makes the property an object property, after the fact and the domain were read
  // without knowing that.
  await open.commit({ added: [relation], removed: [] }, { user, label: "Relate", operations: [] })
  const related = await sourceOf(open)
  expect(related).toContain(fact)
  // The domain now stands in a list of predicates, so the semicolon after it is cut as well.
  const left = related.replace(fact, "").replace(/<\S+domain> <x:Person> ;\s*/, "")
  await typeSource(open, () => left)
  expect(await sourceOf(open)).toBe(left)
  // Had the removals not been matched by their earlier reading, the old fact and domain would
  // still be listed here.
  expect(open.ontology.naming(knows)).toEqual([
    { type: "Declaration", kind: "ObjectProperty", entity: knows },
    relation,
  ])
})
