/*
 * Drives the change routes through a test server: listing, rolling back whole changes or single
 * axioms, comments and reviews. Most tests start from `feed`, which loads a small ontology and
 * wraps the requests, and then read the newest-first list to see what an edit or rollback left
 * there. The steps within a test build on each other, so their order counts. The last test needs
 * several people with different roles and therefore uses the web server instead.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { serverWith, testServer, uploadForm } from "../testServer.ts"
import { webServer } from "../testWebServer.ts"

const x = (name: string) => `http://x.org/#${name}`
const food = `Prefix(:=<http://x.org/#>) Ontology(<http://x.org/>
Declaration(Class(:Food)) Declaration(Class(:Pizza)) SubClassOf(:Pizza :Food))`

/**
 * Each call starts a server of its own, so tests share no history. `edit` gives the id of the new
 * change, and `act` gives only the body, because these routes report a refusal there as `success:
 * false`.
 */
async function feed() {
  const server = await serverWith(food)
  const edit = async (...ops: object[]) =>
    (await server.ask("POST", "/api/ontology/mutations/{pid}", { ops })).body.changeSetId as string
  const recent = async () => (await server.read("/api/ontology/{pid}/changes/recent")).changes
  const act = async (path: string, body: object = {}) =>
    (await server.ask("POST", `/api/ontology/{pid}/changes/${path}`, body)).body
  const textOf = async () => String((await server.ask("GET", "/api/ontology/files/{pid}/download")).body)
  return { ...server, edit, recent, act, textOf }
}

test("the feed tells what was changed, newest first, and a change is rolled back as a whole", async () => {
  const { edit, recent, act, ask } = await feed()
  const created = await edit({ type: "createClass", iri: x("Soup"), label: "Soup", parent: x("Food") })
  const named = await edit({ type: "updateClassLabel", iri: x("Soup"), label: "Stew" })
  // A new label is one axiom removed and one added, hence two sub-changes. The older change
  // already says "Stew", since its texts use the label the class has now and not the one it was
  // created with.
  expect(await recent()).toMatchObject([
    {
      id: named,
      changeType: "updateClassLabel",
      entityIRI: x("Soup"),
      entityType: "class",
      oldValue: "Soup",
      newValue: "Stew",
      reverted: false,
      subChanges: [{ addition: false }, { addition: true }],
    },
    { id: created, changeType: "createClass", subChanges: [{}, {}, { predicate: "Stew SubClassOf Food" }] },
  ])
  // The creation cannot go while the later renaming stands on it, and the refusal names the class
  // by its present label.
  expect(await act("rollback", { changeId: created })).toMatchObject({
    success: false,
    error: expect.stringContaining("Stew"),
  })
  // The route goes by `changeId` alone; the unrelated `entityIRI` in the body has no effect, and
  // the answer names Soup.
  expect(await act("rollback", { changeId: named, entityIRI: x("Food") })).toMatchObject({
    success: true,
    change: { direction: "UNDO", iris: [x("Soup")] },
  })
  expect(await act("rollback", { changeId: named })).toMatchObject({ success: false })
  // Rolling back a whole change adds no entry of its own: the same one stays on top and is marked,
  // and a redo clears the mark.
  expect((await recent())[0]).toMatchObject({ id: named, reverted: true, revertedBy: "Desktop User" })
  await ask("POST", "/api/ontology/{pid}/redo", {})
  expect((await recent())[0]).toMatchObject({ id: named, reverted: false })
  await edit({ type: "addSubClassOf", iri: x("Soup"), target: x("Pizza") })
  expect((await recent())[0].subChanges).toMatchObject([
    { predicate: "Stew SubClassOf Pizza", addition: true, reverted: false },
  ])
})

test("an edit under a wrong clock spoils no time but its own, also after a restart", async () => {
  // Registered before the clock is changed, so the real time returns even if an expectation fails
  // halfway.
  onTestFinished(() => void vi.useRealTimers())
  const { edit, recent, act, close, dataFolder, pid } = await feed()
  const now = new Date().getFullYear()
  // Gives the year made and the year reverted for each change; one that was not reverted shows the
  // year made twice.
  const years = (changes: readonly { timestamp: string; revertedAt?: string }[]) =>
    changes.map(({ timestamp, revertedAt = timestamp }) =>
      [timestamp, revertedAt].map(time => new Date(time).getFullYear()),
    )
  // Only `Date` is replaced. With faked timers as well, whatever the server waits for by timer
  // would stand still.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.UTC(2099, 5) })
  const wrong = await edit({ type: "createClass", iri: x("Soup") })
  vi.useRealTimers()
  await edit({ type: "createClass", iri: x("Stew") })
  await act("rollback", { changeId: wrong })
  const told = years(await recent())
  // Soup was created in 2099 but rolled back under the right clock, so only its first year is
  // wrong, and Stew, made afterwards, is not drawn along.
  expect(told).toEqual([
    [now, now],
    [2099, now],
  ])
  // The first server has to be closed before a second one opens the same data folder.
  await close()

  const again = await testServer({ dataFolder })
  const read = async (path: string) => (await again.ask("GET", `/api/ontology/${path}`)).body
  expect(years((await read(`${pid}/changes/recent`)).changes)).toEqual(told)
  // `updatedAt` follows the right clock again, while `sourceVersion` stays at 2099 and does not
  // fall back behind a version already given out.
  const { updatedAt, sourceVersion } = await read(`metadata/${pid}`)
  expect([new Date(updatedAt).getFullYear(), new Date(sourceVersion).getFullYear()]).toEqual([now, 2099])
})

test("one axiom of a change is taken back alone, unless something builds on it", async () => {
  const { edit, recent, act, textOf } = await feed()
  const created = await edit({ type: "createClass", iri: x("Soup"), label: "Soup", parent: x("Food") })
  const subChanges: { id: string; predicate: string }[] = (await recent())[0].subChanges
  const rollBack = (text: string) =>
    act(`${created}/subchanges/${subChanges.find(({ predicate }) => predicate.includes(text))?.id}/rollback`)
  // The declaration cannot go alone, because the label and the SubClassOf axiom of the same change
  // still refer to the class.
  expect(await rollBack("Class: Soup")).toMatchObject({
    success: false,
    error: expect.stringContaining("refer to"),
  })
  expect(await rollBack("SubClassOf")).toMatchObject({
    success: true,
    alreadyReverted: false,
    entityIRI: x("Soup"),
  })
  // Asking a second time is no failure: the answer tells that it was done already, and by whom.
  expect(await rollBack("SubClassOf")).toMatchObject({ alreadyReverted: true, revertedBy: "Desktop User" })
  // Unlike a whole rollback, taking back one axiom is a change of its own and comes first in the
  // list.
  const [rollback, change] = await recent()
  expect(rollback).toMatchObject({ operationType: "ROLLBACK_AXIOM", entityIRI: x("Soup") })
  expect(change.subChanges.filter(({ reverted }: { reverted: boolean }) => reverted)).toMatchObject([
    { predicate: "Soup SubClassOf Food", revertedBy: "Desktop User" },
  ])
  // Rolling back the whole change takes the single rollback along, so both entries end up reverted
  // and no axiom about Soup returns.
  expect(await act("rollback", { changeId: created })).toMatchObject({ success: true })
  expect((await recent()).map(({ reverted }: { reverted: boolean }) => reverted)).toEqual([true, true])
  expect((await textOf()).includes("Soup")).toBe(false)
})

test("a part that was changed later is not taken back, and says why it cannot be", async () => {
  const { edit, recent, act } = await feed()
  const created = await edit({ type: "createClass", iri: x("Soup"), label: "Soup", parent: x("Food") })
  await edit({ type: "updateClassLabel", iri: x("Soup"), label: "Stew" })
  // The renaming is the newest entry, so the creation is at index 1.
  const { subChanges } = (await recent())[1]
  // A label that was replaced later is not a reverted one, so all three parts still count as
  // standing.
  expect(subChanges.map(({ reverted }: { reverted: boolean }) => reverted)).toEqual([false, false, false])
  const label = subChanges.find(({ predicate }: { predicate: string }) => predicate.includes("label"))
  expect(await act(`${created}/subchanges/${label.id}/rollback`)).toEqual({
    success: false,
    error: "“Stew” was changed since.",
  })
})

test("what was deleted goes by its own name, whatever has its IRI by now", async () => {
  const { edit, recent, ask } = await feed()
  for (const name of ["Soup", "Stew"])
    await edit({ type: "createClass", iri: x(name), label: `${name} of the day` })
  // Deleting Soup frees its IRI, which the renaming then gives to Stew. A text that looked up the
  // label by IRI alone would now call the deleted class "Stew of the day".
  await edit({ type: "deleteClass", iri: x("Soup") })
  await ask("POST", "/api/ontology/entity/{pid}/rename", { oldIri: x("Stew"), newIri: x("Soup") })
  const [renaming, deletion] = await recent()
  const texts = (change: { subChanges: { predicate: string }[] }) =>
    change.subChanges.map(({ predicate }) => predicate).filter(text => text.startsWith("Class"))
  expect(texts(deletion)).toEqual(["Class: 'Soup of the day'"])
  // The label has moved to the new IRI, so the removed declaration can only be told by its old
  // short name.
  expect(texts(renaming)).toEqual(["Class: :Stew", "Class: 'Stew of the day'"])
})

test("a merge is rolled back as a whole, and tells when it has more parts than are listed", async () => {
  const { ask, recent, act, textOf } = await feed()
  const before = await textOf()
  // One class more than the 100 parts that are listed, so `hasMoreSubChanges` has to be true.
  const classes = Array.from({ length: 101 }, (_, number) => `Declaration(Class(:C${number}))`)
  // `replace` with a plain string changes the first match only, so the new classes go in once,
  // ahead of the first declaration.
  const form = uploadForm("more.ofn", food.replace("Declaration", `${classes.join(" ")} Declaration`))
  await ask("POST", "/api/projects/{pid}/merge/execute", form)
  const [{ id, entityIRI, subChanges, hasMoreSubChanges }] = await recent()
  expect([entityIRI, subChanges.length, hasMoreSubChanges]).toEqual([`urn:kelvarin:merge:${id}`, 100, true])
  expect(await act("rollback", { changeId: id, entityIRI })).toMatchObject({ success: true })
  // The rollback has to cover all that was merged, not just the listed parts, for the text to be
  // the same again.
  expect(await textOf()).toBe(before)
})

test("no part of a new name is taken back alone, or the ontology would have two", async () => {
  const { ask, act, recent, read } = await feed()
  await ask("PUT", "/api/ontology/metadata/{pid}/iri", { ontologyIri: "http://x.org/new" })
  const [{ id, subChanges }] = await recent()
  // Adding the old name back alone would give two names, and removing the new one alone would
  // leave none.
  for (const subChange of subChanges)
    expect(await act(`${id}/subchanges/${subChange.id}/rollback`)).toMatchObject({ success: false })
  expect((await read("/api/ontology/metadata/{pid}")).ontologyIRI).toBe("http://x.org/new")
})

test("comments stay with their change", async () => {
  const { edit, act, read, recent } = await feed()
  const change = await edit({ type: "updateClassLabel", iri: x("Pizza"), label: "Pie" })
  // Blank text is trimmed to nothing and refused, so only the second comment is counted at the
  // end.
  expect(await act(`${change}/comments`, { text: " " })).toMatchObject({ success: false })
  // The `userId` sent along is ignored; the comment belongs to whoever is asking.
  expect(await act(`${change}/comments`, { text: "Why?", userId: "somebody" })).toEqual({ success: true })
  expect((await read(`/api/ontology/{pid}/changes/${change}/details`)).change.comments).toMatchObject([
    { text: "Why?", username: "Desktop User" },
  ])
  expect((await recent()).map(({ commentCount }: { commentCount?: number }) => commentCount)).toEqual([1])
})

test("changes of members are reviewed afterwards, by somebody else or the owner", async () => {
  const { as } = await webServer({ ann: "OWNER", ben: "ADMIN" })
  const project = { workspaceId: "lab", name: "Food", shareWith: "all" }
  const { projectId } = (await as("ann", "POST", "/api/projects", project)).body.project
  const { fileId } = (await as("ann", "POST", `/api/projects/${projectId}/files`, uploadForm("f.ofn", food)))
    .body
  const pid = `${projectId}--${fileId}`
  const edit = async (person: string, op: object) =>
    (await as(person, "POST", `/api/ontology/mutations/${pid}`, { ops: [op] })).body.changeSetId
  // The review routes answer a refusal with a real HTTP status, so the status is what gets
  // compared here.
  const review = async (person: string, change: string, decision: string) =>
    (await as(person, "POST", `/api/ontology/${pid}/changes/${change}/${decision}`, {})).status
  const listed = async (status = "") => {
    const { body } = await as("ann", "GET", `/api/ontology/${pid}/changes/synced?status=${status}`)
    return body.changes.map((change: { status: string; hasConflict: boolean; description: string }) =>
      [change.status, change.hasConflict && "conflict", change.description].filter(Boolean).join(" "),
    )
  }
  // Ann owns the project, so her two changes count as approved at once, while Ben's wait. Her
  // "Broth" replaces his "Stew", which gives his renaming a conflict; nothing touches his Tea.
  await edit("ann", { type: "createClass", iri: x("Soup"), label: "Soup" })
  const renamed = await edit("ben", { type: "updateClassLabel", iri: x("Soup"), label: "Stew" })
  const noted = await edit("ben", { type: "createClass", iri: x("Tea"), label: "Tea" })
  await edit("ann", { type: "updateClassLabel", iri: x("Soup"), label: "Broth" })
  const [pending, approved] = [await listed("PENDING"), await listed("APPROVED")]
  expect(pending).toEqual([
    expect.stringMatching(/^PENDING \w+.*Tea/),
    expect.stringMatching(/^PENDING conflict/),
  ])
  expect(approved).toHaveLength(2)
  expect(await review("ben", noted, "approve")).toBe(403)
  // The undo fails because of "Broth", and no decision is noted, so the same change can still be
  // approved next.
  expect(await review("ann", renamed, "reject")).toBe(409)
  expect([await review("ann", renamed, "approve"), await review("ann", noted, "reject")]).toEqual([200, 200])
  expect([await listed("PENDING"), await listed("REJECTED")]).toEqual([[], [expect.stringContaining("Tea")]])

  // The history also keeps what was undone: the rejected Tea still appears as a CREATE, right
  // after Ann's renaming.
  const history = await as("ben", "GET", `/api/collaboration/history/${pid}?limit=2`)
  expect(history.body).toMatchObject([
    {
      type: "UPDATE",
      property: "label",
      previousValue: "Stew",
      value: "Broth",
      nodeId: x("Soup"),
      username: "ann",
    },
    { type: "CREATE", nodeId: x("Tea"), username: "ben" },
  ])
})
