/*
 * Checks that comments typed into the text of an ontology are kept like other edits, in drafts and
 * in public, across restarts, pulls and publishing. The tests work through `teamWithFile`, which
 * reads a text, changes it and saves it under the version it was read with. Olga works on the
 * public text, Eve and Dora on drafts. Texts are compared whole where nothing may change, and by
 * their lines where edits of several people meet.
 */
import { expect, test } from "vitest"
import type { OntologyFormat } from "../owl/formats.ts"
import { ontologyText } from "../owl/ontologyText.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { tokenFor } from "../testPeople.ts"
import { testServer } from "../testServer.ts"
import { create, inDraft, pets, teamWithPets } from "../testTeam.ts"

const label = 'AnnotationAssertion(<http://www.w3.org/2000/01/rdf-schema#label> :Cat "Cat")'
/**
 * The label is put before the first SubClassOf only. It gives Cat a name that formats such as OBO
 * write on a line of its own, which the patterns below look for.
 */
const { ontology } = parseOntology(pets.replace("SubClassOf", `${label} SubClassOf`), "functional")

/** Olga's project with the pets in one format. Texts are read and typed in it, and `restart` comes as after a kill. */
async function teamWithFile(format: OntologyFormat) {
  const team = await teamWithPets({ "pets.owl": ontologyText(ontology, format) })
  // This variable is replaced on a restart. The helpers reach it through `ask`, so they speak to
  // the new server without being made again.
  let { as } = team
  const ask = (user: string, method: string, path: string, body?: unknown) =>
    as(user, method, path.replace("{pid}", team.pid), body)
  const source = async (user: string, where = inPublic) =>
    (await ask(user, "GET", `/api/ontology/{pid}/content${where}&format=${format}`)).body
  return {
    ask,
    text: async (user: string, where?: string): Promise<string> => (await source(user, where)).content,
    /** Types a text into the one that is shown, or into one from earlier. */
    async type(user: string, where: string, change: (text: string) => string, shown = source(user, where)) {
      const { content, sourceVersion: expectedSourceVersion } = await shown
      const typed = change(content)
      // A pattern that matches nothing would leave the text as it was, and the test would then
      // prove nothing.
      expect(typed).not.toBe(content)
      const body = { content: typed, format, expectedSourceVersion }
      const { status } = await ask(user, "POST", `/api/ontology/{pid}/code-view-save${where}`, body)
      return { typed, status }
    },
    source,
    edit: (user: string, where: string, ...ops: object[]) =>
      ask(user, "POST", `/api/ontology/mutations/{pid}${where}`, { ops }),
    // A new server starts on the same data folder, so whatever is read afterwards must have been
    // stored there. `close` is replaced as well, so that the team closes the server that is
    // running now.
    async restart() {
      await team.close()
      const server = await testServer({ dataFolder: team.dataFolder, web: { tokenSecret: "secret" } })
      team.close = server.close
      as = (user, method, path, body) =>
        server.ask(method, path, body, { Authorization: `Bearer ${tokenFor(user)}` })
    },
  }
}

const inPublic = "?draft=false"
const lines = (text: string) => text.split("\n")
/** The lines that only the second text has. */
const added = (before: string, after: string) => {
  // Order and repetition of lines are ignored. Used as `added(edited, typed)`, an empty result
  // says that no typed line has been lost in the edited text.
  const known = new Set(lines(before))
  return lines(after).filter(line => !known.has(line))
}

/**
 * Each row holds a format, the comments that Eve and Olga type, and patterns for the lines of Cat
 * and Pet above which these go. The patterns have to match the start of a line, as the comment is
 * put in front of it with `$&`.
 */
const formats = [
  ["turtle", "# purrs", "# all", /^:Cat a/m, /^:Pet a/m],
  [
    "rdfxml",
    "    <!-- purrs -->",
    "<!-- all -->",
    /^ *<owl:Class rdf:about=.*Cat"/m,
    /^ *<owl:Class .*Pet"/m,
  ],
  ["functional", "# purrs", "# all", /^SubClassOf.:Cat/m, /^Declaration.Class.:Pet/m],
  ["obo", "! purrs", "! all", /^name: Cat/m, /^id: .*Pet/m],
  ["manchester", "# purrs", "# all", /^Class: :Cat/m, /^Class: :Pet/m],
  ["owlxml", "    <!-- purrs -->", "<!-- all -->", /^ *<SubClassOf>/m, /^ *<Declaration>\n.*Pet/m],
] as const

test.each(formats)(
  "comments typed into a draft of a %s file last, and are public with it",
  async (format, purrs, all, cat, pet) => {
    const { ask, edit, text, type, restart } = await teamWithFile(format)
    const before = await text("olga")
    const { typed } = await type("eve", inDraft, shown => shown.replace(cat, `${purrs}\n$&`))
    // The text has to come back exactly as typed, with the same layout, not just with the comment
    // in it.
    expect(await text("eve", inDraft)).toBe(typed)
    // A comment changes no axiom, but still counts as one draft change.
    expect((await ask("eve", "GET", "/api/ontology/{pid}/drafts/stats")).body.unappliedDrafts).toBe(1)
    await edit("eve", inDraft, create("Dog", "Pet"))
    await edit("eve", inDraft, create("Fish"))
    // The undo takes back Fish alone. The comment and Dog remain, which are the two changes
    // applied further down.
    await ask("eve", "POST", `/api/ontology/{pid}/undo${inDraft}`, {})
    await restart()
    const edited = await text("eve", inDraft)
    expect(added(edited, typed)).toEqual([])
    expect(edited).toContain("Dog")
    expect(edited).not.toContain("Fish")
    expect(await text("olga")).toBe(before)

    // Meanwhile others type and edit, too.
    await type("olga", inPublic, shown => shown.replace(pet, `${all}\n$&`))
    await edit("olga", inPublic, create("Horse"))
    const shared = await text("olga")
    // What Olga has published in the meantime must not reach the draft before Eve pulls it.
    expect(await text("eve", inDraft)).toBe(edited)
    expect((await ask("eve", "POST", "/api/ontology/{pid}/pull-from-public/apply", {})).status).toBe(200)
    const pulled = await text("eve", inDraft)
    // The pulled text has lost no line of the public text and none of the draft.
    expect([added(pulled, shared), added(pulled, edited)]).toEqual([[], []])
    expect((await ask("eve", "POST", "/api/ontology/{pid}/drafts/apply", {})).body.appliedDrafts).toBe(2)
    await restart()
    // Publishing must neither lay the text out anew nor reorder it: the public text equals the
    // pulled draft to the letter, even after a restart.
    expect(await text("olga")).toBe(pulled)
    expect(await text("eve", inDraft)).toBe(pulled)
    expect((await ask("eve", "GET", "/api/ontology/{pid}/drafts/stats")).body.unappliedDrafts).toBe(0)
  },
)

test("whoever reads a text while comments come into it never keeps the former one for the latest", async () => {
  const { ask, source, type } = await teamWithFile("turtle")
  const add = (name: string) => (shown: string) => `${shown}\n# ${name}\n:${name} a owl:Class .\n`
  const reads: { content: string; sourceVersion: number }[] = []
  // The first read is sent before the work begins, and reading goes on until the work is done, so
  // some reads can fall into the middle of a save. The last one is awaited before the next step.
  const whileOthersRead = async (work: () => Promise<unknown>) => {
    let isDone = false
    const reading = (async () => {
      while (!isDone) reads.push(await source("eve"))
    })()
    await work()
    isDone = true
    await reading
  }
  for (const round of [1, 2, 3]) {
    await type("eve", inDraft, add(`Draft${round}`))
    await whileOthersRead(() => ask("eve", "POST", "/api/ontology/{pid}/drafts/apply", {}))
    await whileOthersRead(() => type("olga", inPublic, add(`Public${round}`)))
  }
  const latest = await source("olga")
  // Three rounds with one comment from the draft and one typed in public make six.
  expect(latest.content.match(/^# .*$/gm)).toHaveLength(6)
  const texts = new Map<number, string>()
  for (const { content, sourceVersion } of [...reads, latest]) {
    // The first text seen for a version is compared with itself, every later one with that first.
    // Two different texts under one version would let somebody save on top of a text they never
    // saw.
    expect(texts.get(sourceVersion) ?? content).toBe(content)
    texts.set(sourceVersion, content)
  }
})

test("comments are reviewed, published, reverted and restored like any other change", async () => {
  const { ask, text, type, restart } = await teamWithFile("turtle")
  const before = await text("olga")
  // The comment goes directly above Cat, so a later one stands below those typed before it.
  const comment = (words: string) => (shown: string) => shown.replace(/^:Cat a/m, `# ${words}\n$&`)
  const prs = "/api/ontology/{pid}/draft-prs"
  const raise = async () => (await ask("dora", "POST", prs, { title: "Notes" })).body.pr
  const decide = async (id: string, what: string, user = "olga") =>
    (await ask(user, "POST", `${prs}/${id}/${what}`, { reason: "Too early" })).status
  const comments = async (user: string, where?: string) => (await text(user, where)).match(/^# .*$/gm)

  await type("dora", inDraft, comment("one"))
  const request = await raise()
  expect(request).toMatchObject({ changeCount: 1, draftChanged: false })
  const path = `/api/ontology/{pid}/drafts/full-diff?userId=${request.snapshotKey}`
  // A comment belongs to no entity, so the review lists it among the other axioms.
  expect((await ask("olga", "GET", path)).body.otherAxioms).toEqual({
    added: 1,
    removed: 0,
    items: [{ axiom: "# one", change: "added" }],
  })
  // This comes after the request was raised. The request is marked as outdated, but approving it
  // publishes only what it held: the first comment is public, and the second stays in the draft.
  await type("dora", inDraft, comment("two"))
  expect((await ask("olga", "GET", prs)).body.prs).toMatchObject([{ draftChanged: true }])
  expect(await decide(request.id, "approve")).toBe(200)
  expect(await comments("olga")).toEqual(["# one"])
  expect(await comments("dora", inDraft)).toEqual(["# one", "# two"])

  expect(await decide(request.id, "revert")).toBe(200)
  // Reverting brings back the former text exactly, with no trace of the comment's line.
  expect(await text("olga")).toBe(before)
  expect(await decide(request.id, "restore", "dora")).toBe(200)
  await restart()
  // After the restoring, a new request carries both comments, the one that was reverted and the
  // one that was never published.
  const again = await raise()
  expect(await decide(again.id, "approve")).toBe(200)
  expect(await comments("olga")).toEqual(["# one", "# two"])

  // What others type can be pulled.
  const pending = async () => (await ask("dora", "GET", "/api/ontology/{pid}/draft/pull-status")).body.pending
  await type("dora", inDraft, comment("three"))
  // Olga deletes a public comment that the draft still has, so the pull must carry a removal and
  // not just additions.
  await type("olga", inPublic, shown => shown.replace("# two\n", ""))
  expect(await pending()).toBe(true)
  const { safeChanges } = (await ask("dora", "POST", "/api/ontology/{pid}/pull-from-public/analyze", {})).body
  expect(safeChanges).toMatchObject([{ entityLabel: "Other axioms" }])
  await ask("dora", "POST", "/api/ontology/{pid}/pull-from-public/apply", {})
  expect(await pending()).toBe(false)
  // The pull takes out the second comment and keeps the third, which exists in the draft alone.
  // Discarding the draft then leaves the public text with the first.
  expect(await comments("dora", inDraft)).toEqual(["# one", "# three"])
  await ask("dora", "DELETE", "/api/ontology/{pid}/drafts")
  expect(await comments("dora", inDraft)).toEqual(["# one"])
})
