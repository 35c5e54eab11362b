/*
 * Drives the assistant's routes through a test server, from opening a session and reading with its
 * tools to proposing, checking, applying and undoing groups of edits. begin opens a session and
 * returns helpers bound to it; asking puts a server with one small ontology in front of that, and
 * edit builds the groups that propose sends. propose waits until no check of a group is pending,
 * so the tests see final results. Line numbers in edits and ranges count from zero, while messages
 * for people count from one.
 */
import { expect, test } from "vitest"
import type { ProposalCheck, ProposalGroup } from "../../protocol/routes/assistant.ts"
import { Repeats } from "../assistant/Repeats.ts"
import { serverWith, testServer } from "../testServer.ts"
import { teamWithPets } from "../testTeam.ts"

/**
 * Many tests rest on the lines of this text, counted from zero: :Food stands on 6, :Pizza on 8 to
 * 10, an empty line on 11, :Drink on 12 and 13, and :tea on 15. A line added or removed here
 * shifts the numbers in the edits and expected ranges below.
 */
const food = `@prefix : <http://x.org/#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .

<http://x.org/> a owl:Ontology .

:Food a owl:Class .

:Pizza a owl:Class ;
    rdfs:label "Pizza" ;
    rdfs:subClassOf :Food .

:Drink a owl:Class ;
    owl:disjointWith :Food .

:tea a :Drink .
`
const label = '    rdfs:label "Pizza" ;'
const root = "/api/v1/code-assistant"
type Ask = Awaited<ReturnType<typeof serverWith>>["ask"]

/** One question of a language model. */
async function begin(ask: Ask, projectId: string, more: object = {}) {
  // These defaults come first and the argument more is spread last, so a test can override the
  // mode or the budgets, or ask for a draft.
  const asked = { projectId, documentPath: "food.ttl", actionType: "local-edit", actionContext: "{}" }
  const budgets = { tokenBudget: 8000, retrievalAttempts: 8 }
  const { body } = await ask("POST", `${root}/sessions`, { ...asked, ...budgets, ...more })
  const session = `${root}/sessions/${body.sessionId}`
  const tool = async (name: string, sent: object = {}) =>
    (await ask("POST", `${session}/tools/${name}`, sent)).body
  /** The group with its check of consistency, which the page asks for again when it takes long. */
  const checked = async (group: ProposalGroup): Promise<ProposalGroup> => {
    const isPending = ({ status }: ProposalCheck) => status === "pending"
    if (!group.validation.checks.some(isPending)) return group
    const path = `${session}/groups/${group.serverGroupId}/consistency-check`
    const { ok, ...check } = (await ask("GET", path)).body
    // A refusal has to fail here; otherwise its body would be taken for the finished check.
    expect(ok).toBe(true)
    const checks = group.validation.checks.map(known => (isPending(known) ? check : known))
    // The fresh check takes the place of the pending one, passed is worked out anew from all
    // checks, and the group goes round again until nothing is pending.
    return checked({ ...group, validation: { passed: checks.every(({ passed }) => passed), checks } })
  }
  return {
    session,
    tool,
    // Hands out the bare result, which a refused call lacks; tests that expect a refusal call tool
    // itself.
    read: async (type: string, value: string, kind = "definitions") =>
      (await tool("read_context", { targets: [{ type, value }], kind })).result,
    // Gives a list of groups when the server accepts the request, and the body of the refusal
    // otherwise, so a test either takes the list apart or matches errorCode. A group that fails
    // its checks is still in the list, with passed false.
    propose: async (...groups: object[]) => {
      const { status, body } = await ask("POST", `${session}/propose`, { groups })
      return status === 200 ? Promise.all((body.groups as ProposalGroup[]).map(checked)) : body
    },
    // Gives status and body together. shownWith holds the ids of groups applied before, whose
    // lines the answer shall tell as well.
    apply: (group: ProposalGroup, summary = "", shownWith: readonly string[] = []) =>
      ask("POST", `${session}/groups/${group.serverGroupId}/apply`, { summary, shownWith }),
  }
}

async function asking(more: object = {}, source = food) {
  const server = await serverWith(source, "food.ttl")
  const text = async () => (await server.read("/api/ontology/{pid}/content", { format: "turtle" })).content
  await text()
  // The order matters: the question's read replaces the server's read, which text goes on using.
  return { ...server, ...(await begin(server.ask, server.pid, more)), text }
}

/**
 * Builds a group with one edit. A lineCount of 0 with an empty originalText inserts at startLine,
 * and an empty newText deletes: edit(9, 1, label, "") takes the label out. targetPath names a text
 * format, not a file. Groups made here share one clientGroupId, so tests tell them apart by
 * serverGroupId.
 */
function edit(
  startLine: number,
  lineCount: number,
  originalText: string,
  newText: string,
  targetPath = "turtle",
) {
  const edits = [{ targetPath, range: { startLine, lineCount }, originalText, newText }]
  return { clientGroupId: "grp", edits }
}

const iri = "http://x.org/#Calzone"
const calzone = ":Calzone a owl:Class ; rdfs:subClassOf :Pizza ."

test("a question reads statements, lines, axioms, uses, notes and rows", async () => {
  const { read, tool } = await asking()
  expect(await read("statement", ":Pizza")).toEqual({
    items: [
      { target: ":Pizza", format: "turtle", range: "8-3", text: food.split("\n").slice(8, 11).join("\n") },
    ],
    notFound: [],
  })
  // The format's name may differ in case, and 0-2 means the first two lines.
  expect((await read("range", "Turtle:0-2")).items[0].text).toBe(food.split("\n").slice(0, 2).join("\n"))
  expect((await read("identifier", "http://x.org/#Food", "references")).items[0].text).toBe(
    "SubClassOf(:Pizza :Food)\nDisjointClasses(:Drink :Food)",
  )
  expect((await read("identifier", "Rename", "guidance")).items[0].text).toContain("propose_rename")
  // An unknown name is no error; it comes back in notFound.
  expect(await read("statement", ":Soup")).toEqual({ items: [], notFound: [":Soup"] })
  const query = "SELECT ?class WHERE { ?class rdfs:subClassOf :Food }"
  expect((await tool("run_sparql", { query })).result).toEqual({
    columns: ["class"],
    rows: [[":Pizza"]],
    truncated: false,
  })
  expect((await tool("check_consistency")).result.consistent).toBe(true)
})

// The three files are three cases: the one asked about, one that builds on it by naming :Pizza,
// and one that cannot be parsed. The question in the mode ask at the end sees the first file
// alone.
test("a question about the whole project reads its other files, too", async () => {
  const server = await testServer()
  const { id, fileIds } = await server.project("Tests", {
    "food.ttl": food,
    "bakery.ttl": `@prefix b: <http://bakery.org/#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
b:Q7 a owl:Class ; rdfs:label "Oven" .
b:Stone a owl:Class ; rdfs:subClassOf <http://x.org/#Pizza> .`,
    "broken.ttl": "@prefix : <",
  })
  const pid = `${id}--${fileIds[0]}`
  const project = await begin(server.ask, pid, { actionType: "project-findings" })
  const texts = async (type: string, value: string, kind?: string) =>
    (await project.read(type, value, kind)).items.map(({ text }: { text: string }) => text)
  const own = ':Pizza a owl:Class ;\n    rdfs:label "Pizza" ;\n    rdfs:subClassOf :Food .'
  expect(await texts("statement", ":Pizza")).toEqual([
    own,
    "# In the file “bakery.ttl”\nDeclaration(Class(:Pizza))",
  ])
  expect(await texts("identifier", ":Pizza", "references")).toEqual([
    "# In the file “bakery.ttl”\nSubClassOf(<http://bakery.org/#Stone> :Pizza)",
  ])
  // The IRI of this class ends in Q7, so its label is what leads to it.
  expect(await texts("statement", "Oven")).toEqual([
    expect.stringContaining('<http://bakery.org/#Q7> "Oven")'),
  ])
  // The plus follows a chain of subclasses: b:Stone is below :Pizza, which is below :Food, and
  // these two steps lie in different files.
  const query = "SELECT ?class { ?class rdfs:subClassOf+ :Food }"
  expect((await project.tool("run_sparql", { query })).result).toEqual({
    columns: ["class"],
    rows: expect.arrayContaining([[":Pizza"], ["<http://bakery.org/#Stone>"]]),
    truncated: false,
    unreadFiles: ["broken.ttl"],
  })

  const { read, tool } = await begin(server.ask, pid, { actionType: "ask" })
  expect(await read("statement", "Oven")).toEqual({ items: [], notFound: ["Oven"] })
  expect((await tool("run_sparql", { query })).result.rows).toEqual([[":Pizza"]])
})

// SERVICE would have part of the query sent on to another address, so it is refused even within a
// SELECT.
test.each([
  ["ASK { ?a ?b ?c }", "Only SELECT"],
  ["SELECT * { SERVICE <http://127.0.0.1:9/> { ?a ?b ?c } }", "leave SERVICE out"],
])("the query %s is refused", async (query, text) => {
  expect((await (await asking()).tool("run_sparql", { query })).error).toContain(text)
})

// The repeated word with its space is five characters long, so the comment alone has 20000, which
// the note reports as 20 and three more digits. With three attempts granted, the long statement,
// the missing plugin and :Pizza come first, and the fourth call is turned down.
test("no tool takes more than its share, and a used up budget is told", async () => {
  const long = `:Long a owl:Class ; rdfs:comment "${"much ".repeat(4000)}" .`
  const { read, tool } = await asking({ tokenBudget: 2000, retrievalAttempts: 3 }, `${food}\n${long}\n`)
  const { items, note } = await read("statement", ":Long")
  expect(items[0].text.length).toBeLessThan(2000)
  expect(note).toMatch(/of 20\d\d\d characters/)
  expect((await tool("run_swrl_rule")).errorCode).toBe("PLUGIN_NOT_INSTALLED")
  expect((await read("statement", ":Pizza")).items).toHaveLength(1)
  expect(await tool("check_consistency")).toMatchObject({ errorCode: "BUDGET_EXHAUSTED" })
})

// The eight calls start together, before any has its answer. A call turned away because the
// reasoner is busy would show as ok false.
test("a model may ask the reasoner many things at once", async () => {
  const { tool } = await asking({ retrievalAttempts: 30 })
  const answers = await Promise.all(Array.from({ length: 8 }, () => tool("explain_inconsistency")))
  expect(answers.map(({ ok }) => ok)).toEqual(answers.map(() => true))
})

// Follows one group through being proposed, applied, undone and applied again. The second group
// stays pending beside it, to show that it is carried along and does not become stale.
test("a proposal changes nothing until it is applied, is one step of the history, and is applied once", async () => {
  const { propose, apply, text, ask, read } = await asking()
  const [added, renamed] = await propose(
    edit(11, 0, "", calzone),
    edit(9, 1, label, label.replace("Pizza", "Pie")),
  )
  expect(await text()).toBe(food)
  expect(added.validation.passed && renamed.validation.passed).toBe(true)

  const applied = await apply(added, "Add a calzone")
  expect(applied.body).toEqual({
    change: expect.objectContaining({ changeSetId: added.serverGroupId, lists: ["classes"] }),
    appliedRanges: [{ format: "turtle", startLine: 15, lineCount: 2 }],
    remappedPendingGroups: [{ serverGroupId: renamed.serverGroupId, stale: false }],
  })
  expect(await text()).toContain(":Calzone a owl:Class")
  const undo = `/api/ontology/{pid}/change-sets/${added.serverGroupId}/undo`
  // The dry run lists what would be undone and leaves the text alone. The label is made of “Ask
  // AI: ” and the summary given to apply.
  expect((await ask("POST", `${undo}?dryRun=true`, {})).body.applied).toEqual([
    { label: "Ask AI: Add a calzone" },
  ])
  // A group that was proposed but not applied is no step of the history, so there is nothing to
  // undo.
  expect((await ask("POST", undo.replace(added.serverGroupId, renamed.serverGroupId), {})).status).toBe(404)

  // This second apply must not add a second step: one undo is then enough to remove :Calzone.
  // After the undo the same group can be applied again.
  await apply(added)
  await ask("POST", undo, {})
  expect(await text()).not.toContain(":Calzone")
  await apply(added)
  expect(await text()).toContain(":Calzone")
  // The question goes on with the lines that it has read.
  expect((await read("range", "turtle:8-1")).items[0].text).toBe(":Pizza a owl:Class ;")
})

// menu.ttl imports the ontology and is warmed up first, so the change also concerns an importing
// file. Both requests are answered with 200, but just one of them carries a change.
test("a proposal that is applied twice at once is one step, also where others import the ontology", async () => {
  const server = await testServer()
  const importing = "<http://x.org/menu> a owl:Ontology ; owl:imports <http://x.org/> ."
  const prefix = "@prefix owl: <http://www.w3.org/2002/07/owl#> .\n"
  const { id, fileIds } = await server.project("Tests", { "food.ttl": food, "menu.ttl": prefix + importing })
  const [pid, menu] = fileIds.map(file => `${id}--${file}`)
  await server.ask("POST", `/api/ontology/warm/${menu}`, {})
  const { propose, apply } = await begin(server.ask, pid!)
  const [added] = await propose(edit(11, 0, "", calzone))
  const answers = await Promise.all([apply(added), apply(added)])
  expect(answers.map(({ status }) => status)).toEqual([200, 200])
  expect(answers.filter(({ body }) => body.change)).toHaveLength(1)
})

// The second server starts on the data folder of the first. It still finds the groups, whereas the
// session is gone, as the last expectation shows.
test("proposals survive a restart, and nothing that others have done since is written over", async () => {
  const first = await testServer()
  const { id, fileIds } = await first.project("Tests", { "food.ttl": food })
  const pid = `${id}--${fileIds[0]}`
  const { session, propose } = await begin(first.ask, pid)
  const pie = edit(9, 1, label, label.replace("Pizza", "Pie"))
  const groups: ProposalGroup[] = await propose(pie, edit(9, 1, label, ""), edit(11, 0, "", calzone))
  await first.close()

  const { ask } = await testServer({ dataFolder: first.dataFolder })
  const apply = async (index: number) => {
    const { status, body } = await ask("POST", `${session}/groups/${groups[index]!.serverGroupId}/apply`, {})
    return status === 200 ? "applied" : body.errorCode
  }
  expect(await apply(0)).toBe("applied")
  // Group 0 has turned the label into “Pie”, so the text that group 1 quotes is no longer there.
  expect(await apply(1)).toBe("STALE_GROUP")
  await ask("POST", `/api/ontology/mutations/${pid}`, {
    ops: [{ type: "deleteClass", iri: "http://x.org/#Pizza" }],
  })
  // With :Pizza deleted, the parent that group 2 names is missing.
  expect(await apply(2)).toBe("CONFLICT")
  // Applying a group again counts as done, even though the class that it changed has been deleted
  // since.
  expect(await apply(0)).toBe("applied")
  expect((await ask("POST", `${session}/tools/check_consistency`, {})).body.errorCode).toBe(
    "SESSION_NOT_FOUND",
  )
})

// The question has read :Pizza, and what counts is whether that statement has changed since. The
// new class :Apple leaves it alone, so the proposal passes. The new label touches it, and then the
// request itself is refused instead of returning a group with a failed check.
test("a proposal for what somebody has changed since it was read says so; other edits do not matter", async () => {
  const { read, propose, ask } = await asking()
  await read("statement", ":Pizza")
  const mutate = (op: object) => ask("POST", "/api/ontology/mutations/{pid}", { ops: [op] })
  await mutate({ type: "createClass", iri: "http://x.org/#Apple", parent: "http://x.org/#Food" })
  const pie = edit(9, 1, label, label.replace("Pizza", "Pie"))
  expect((await propose(pie))[0].validation.passed).toBe(true)
  await mutate({ type: "updateClassLabel", iri: "http://x.org/#Pizza", label: "Flatbread" })
  expect(await propose(pie)).toMatchObject({ errorCode: "REVISION_STALE" })
})

test.each<[fault: string, group: object, check: string, detail: RegExp]>([
  ["nothing", { clientGroupId: "g", edits: [] }, "has_edits", /empty/],
  ["an empty line only", edit(11, 0, "", " "), "has_edits", /change nothing/],
  ["an unknown format", edit(9, 1, label, "", "pdf"), "single_target_path", /“pdf” is none of turtle/],
  ["lines that do not exist", edit(90, 1, "", "x"), "range_well_formed", /has 16 lines/],
  [
    "other lines than it says",
    edit(8, 1, label, ""),
    "original_text_matches_live",
    /Line 9 is “:Pizza a owl:Class ;”/,
  ],
  ["broken syntax", edit(9, 1, label, "    rdfs:label Pizza ;"), "syntax_valid", /line 10/],
  [
    "a value that its datatype lacks",
    edit(11, 0, "", ':tea rdfs:comment "x"^^<http://www.w3.org/2001/XMLSchema#int> .'),
    "syntax_valid",
    /int/,
  ],
  [
    "a misspelt class",
    edit(11, 0, "", calzone.replace(":Pizza", ":Piza")),
    "references_resolve",
    /Nothing declares :Piza/,
  ],
  [
    "a word that does not exist",
    edit(9, 1, label, label.replace("label", "lable")),
    "references_resolve",
    /rdfs:lable/,
  ],
  [
    "a class as relation",
    edit(11, 0, "", ":Food a owl:ObjectProperty ."),
    "no_conflicting_declaration",
    /:Food is a class already/,
  ],
  [
    "a class that is still named",
    edit(6, 1, ":Food a owl:Class .", ""),
    "complete_reference_coverage",
    /:Food is gone, but 2 other/,
  ],
  ["a contradiction", edit(11, 0, "", ":tea a :Pizza ."), "consistency_preserved", /tea/],
])("a group with %s is refused", async (_, group, name, detail) => {
  const { propose, apply } = await asking()
  const [refused] = await propose(group)
  expect(refused.validation.passed).toBe(false)
  expect(refused.validation.checks.at(-1)).toMatchObject({
    name,
    passed: false,
    detail: expect.stringMatching(detail),
  })
  // A refused group still has an id, but the server holds to its verdict when it is applied.
  expect((await apply(refused)).body.errorCode).toBe("VALIDATION_FAILED")
})

// The signs are written as escapes because they cannot be seen: a zero width space, a
// right-to-left override, a zero width joiner and a word joiner. The last name holds a zero width
// non-joiner between letters of the Arabic script, where spelling can need it, and passes.
test("names are refused that read otherwise than they are written", async () => {
  const { propose } = await asking()
  // A rename is sent as an operation and not as edits, so the rule is tested on both ways by which
  // a name comes in.
  const rename = (replacementIdentifier: string) => ({
    clientGroupId: "grp",
    operation: {
      type: "rename_identifier",
      targetPath: "turtle",
      targetIdentifier: ":Pizza",
      replacementIdentifier,
    },
  })
  const named = (name: string) => edit(11, 0, "", `:Dish a owl:Class ; rdfs:label "${name}" .`)
  const groups = await propose(
    named("Foo\u200bd"),
    named("\u202edooF"),
    edit(11, 0, "", ":Foo\u200dd a owl:Class ."),
    rename("Pi\u2060zza"),
    named("\u0646\u0645\u06cc\u200c\u062e\u0648\u0627\u0647\u0645"),
  )
  expect(groups.map(({ validation }: ProposalGroup) => validation.passed)).toEqual([
    false,
    false,
    false,
    false,
    true,
  ])
  expect(groups[0].validation.checks.at(-1).detail).toBe(
    "The name “Food” holds invisible or direction-changing signs. Leave them out.",
  )
})

test("lines are told as they stand after all groups that were applied together", async () => {
  const { propose, apply, text } = await asking()
  const [added, longer] = await propose(
    edit(11, 0, "", calzone),
    edit(9, 1, label, `${label}\n    rdfs:comment "Baked in an oven." ;`),
  )
  await apply(added)
  const { appliedRanges } = (await apply(longer, "", [added.serverGroupId])).body
  const lines = (await text()).split("\n")
  const shown = appliedRanges.map(({ startLine, lineCount }: { startLine: number; lineCount: number }) =>
    lines.slice(startLine, startLine + lineCount).join("\n"),
  )
  expect(shown).toEqual(
    expect.arrayContaining([expect.stringContaining(":Calzone"), expect.stringContaining("oven")]),
  )
})

// The value “b” does not fit the pattern “a+”, yet the check passes, as the reasoner does not take
// such a restriction in. The detail has to say so, or the result would look more certain than it
// is.
test("a group that the reasoner cannot take in whole is checked with a warning", async () => {
  const { propose } = await asking()
  const xsd = (name: string) => `<http://www.w3.org/2001/XMLSchema#${name}>`
  const code = `:code a owl:DatatypeProperty ; rdfs:range [ a rdfs:Datatype ; owl:onDatatype ${xsd("string")} ; owl:withRestrictions ( [ ${xsd("pattern")} "a+" ] ) ] .
:tea :code "b" .`
  const [checked] = await propose(edit(11, 0, "", code))
  expect(checked.validation.checks).toContainEqual({
    name: "consistency_preserved",
    passed: true,
    detail: expect.stringContaining("Some conclusions may be missing."),
  })
})

test("a new statement never goes inside another one", async () => {
  const { propose, apply, text } = await asking()
  const [moved] = await propose(edit(9, 0, "", calzone))
  expect(moved.diff).toEqual([
    { targetPath: "turtle", startLine: 15, lineCount: 0, before: "", after: calzone },
  ])
  expect(moved.validation.checks).toContainEqual({
    name: "insertion_moved_to_statement_boundary",
    passed: true,
    detail: expect.stringContaining("from line 10, inside another statement, to line 16"),
  })
  const { appliedRanges } = (await apply(moved)).body
  expect(appliedRanges).toMatchObject([{ startLine: 15 }])
  expect(await text()).toContain(food.split("\n").slice(8, 11).join("\n"))
})

test.each([
  ["turtle", 9, '    rdfs:comment "Flat" ;'],
  ["turtle", 99, `# Folded\n${calzone}`],
  [
    "rdfxml",
    9,
    `<owl:Class rdf:about="${iri}"><rdfs:subClassOf rdf:resource="http://x.org/#Pizza"/></owl:Class>`,
  ],
  ["functional", 9, "Declaration(Class(:Calzone))\nSubClassOf(:Calzone :Pizza)"],
  ["manchester", 99, "Class: :Calzone\n    SubClassOf: :Pizza"],
])(
  "a review names the line in the %s text on which something inserted at %i will stand",
  async (format, line, newText) => {
    // serverWith and begin are called apart here, because the server's own read is needed for
    // formats other than Turtle.
    const { ask, pid, read } = await serverWith(food, "food.ttl")
    const lines = async () => (await read("/api/ontology/{pid}/content", { format })).content.split("\n")
    const before = await lines()
    const { propose, apply } = await begin(ask, pid)
    const [group] = await propose(edit(line, 0, "", newText, format))
    await apply(group)
    const after = await lines()
    // The first line that differs from before is where the new text begins. The diff, made before
    // applying, must have named this same line.
    const firstNew = after.findIndex((text: string, index: number) => text !== before[index])
    expect(after[firstNew]).toMatch(/Flat|Folded|Calzone/)
    expect(group.diff[0].startLine).toBe(firstNew)
  },
)

test("a comment that is proposed stands with what it is about, and can be changed", async () => {
  const source = food.replace(":Food a", "# What people\n:Food a")
  const { propose, apply, text } = await asking({}, source)
  const [more, other] = await propose(edit(7, 0, "", "# eat"), edit(6, 1, "# What people", "# What animals"))
  await apply(more)
  expect(await text()).toContain("\n\n# What people\n# eat\n:Food a owl:Class .")
  await apply(other)
  expect(await text()).toContain("\n\n# What animals\n# eat\n:Food a owl:Class .")
})

test("a rename takes along whatever names the entity by then", async () => {
  const { propose, apply, text, ask } = await asking()
  const operation = { type: "rename_identifier", targetPath: "turtle", targetIdentifier: ":Food" }
  const rename = (replacementIdentifier: string) =>
    propose({ clientGroupId: "g", operation: { ...operation, replacementIdentifier } })
  // A name already in use is refused. toMatchObject also compares the length of a list, so this is
  // the one check reported.
  const [taken] = await rename(":Pizza")
  expect(taken.validation.checks).toMatchObject([{ name: "rename_occurrences_complete", passed: false }])
  const [renamed] = await rename(":Meal")
  expect(renamed.diff.map(({ after }: { after: string }) => after)).toEqual([
    ":Meal a owl:Class .",
    "    rdfs:subClassOf :Meal .",
    "    owl:disjointWith :Meal .",
  ])
  // :Apple comes to name :Food after the rename was proposed, so it is not in the diff above.
  // Applying has to reach it all the same, or :Apple would keep the old name as its parent.
  await ask("POST", "/api/ontology/mutations/{pid}", {
    ops: [{ type: "createClass", iri: "http://x.org/#Apple", parent: "http://x.org/#Food" }],
  })
  await apply(renamed)
  expect(await text()).not.toContain(":Food")
  expect(await text()).toMatch(/:Apple a owl:Class ;\s+rdfs:subClassOf :Meal/)
})

test("the same request sent again gets the first answer, and one that is still worked on says so", async () => {
  const { port, pid } = await asking()
  const send = async () => {
    const answer = await fetch(`http://127.0.0.1:${port}${root}/sessions`, {
      method: "POST",
      headers: { "Content-Type": "application/json", "Idempotency-Key": "one" },
      body: JSON.stringify({ projectId: pid }),
    })
    return answer.json()
  }
  // Equal answers mean equal session ids, so the repeated key has not begun a second session.
  expect(await send()).toEqual(await send())

  const repeats = new Repeats<number>(1000)
  // Not awaited, so the next call meets a key whose work is still going on. That call is rejected,
  // and the first one keeps its own value.
  const first = repeats.once("key", async () => 1)
  await expect(repeats.once("key", async () => 2)).rejects.toMatchObject({
    extra: { errorCode: "IDEMPOTENCY_KEY_REUSED" },
  })
  expect(await first).toBe(1)
})

// vera may only look, dora is pointed to a draft, and eve is stopped by the mode ask. Flags and
// error codes differ so that the three cases can be told apart.
test("in a team everybody may ask; proposals need the right to edit, and go where their author works", async () => {
  const { ask, pid, classes } = await teamWithPets()
  const askAs = async (user: string, more: object = {}) =>
    begin((method, path, body) => ask(user, method, path, body), pid, more)
  const dog = {
    clientGroupId: "g",
    edits: [
      {
        targetPath: "functional",
        range: { startLine: 3, lineCount: 0 },
        originalText: "",
        newText: "Declaration(Class(:Dog)) SubClassOf(:Dog :Pet)",
      },
    ],
  }
  const vera = await askAs("vera")
  expect((await vera.read("identifier", ":Cat")).items).toHaveLength(1)
  expect(await vera.propose(dog)).toMatchObject({ errorCode: "FORBIDDEN", viewOnly: true })
  expect(await (await askAs("dora")).propose(dog)).toMatchObject({
    errorCode: "FORBIDDEN",
    draftAllowed: true,
  })
  expect(await (await askAs("eve", { actionType: "ask" })).propose(dog)).toMatchObject({
    errorCode: "PROPOSALS_NOT_ALLOWED",
  })

  const dora = await askAs("dora", { draft: true })
  const [group] = await dora.propose(dog)
  // A session belongs to whoever began it; for eve it does not exist, hence 404 instead of a
  // refusal for lack of rights.
  expect((await ask("eve", "POST", `${dora.session}/groups/${group.serverGroupId}/apply`, {})).status).toBe(
    404,
  )
  expect((await ask("eve", "POST", `${dora.session}/tools/check_consistency`, {})).status).toBe(404)
  expect((await dora.apply(group)).status).toBe(200)
  // The class arrives in the draft, while the shared ontology stays as it was.
  expect(await classes("dora", "?draft=true")).toContain("Dog")
  expect(await classes("dora")).not.toContain("Dog")
})
