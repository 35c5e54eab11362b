/*
 * Kills a real server process at random moments and looks at what a new server finds in the same
 * data folder. The first test compares this with the answers that clients received, the second
 * expects a change that touches many files to be finished after the restart, and the third allows
 * only the state before or after a step. Each data folder is handed from one server to the next,
 * so a server must be closed or have exited before another one opens it.
 */
import { once } from "node:events"
import { statSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { expect, test } from "vitest"
import { tokenFor, tokenSecret } from "./testPeople.ts"
import { desktop, startProcess } from "./testProcess.ts"
import { temporaryFolder, testServer } from "./testServer.ts"
import { create, inDraft, iri, teamWithPets } from "./testTeam.ts"

const x = (name: string) => `http://x.org/p#${name}`
const kills = 4

test("nothing that was answered is lost when the server is killed while people edit, undo and save", async () => {
  const dataFolder = await temporaryFolder()
  const first = await testServer({ dataFolder })
  // Food comes with the file and not from an edit, so it has no step in the undo queue and is the
  // one class beyond its own children.
  const content = "Prefix(:=<http://x.org/p#>)\nOntology(<http://x.org/p> Declaration(Class(:Food)))"
  const { id, fileIds } = await first.project("Tests", { "food.ofn": content })
  const path = `/api/ontology/${id}--${fileIds[0]}`
  await first.close()

  /** What the server has said about each class; `undefined` while an answer is missing. */
  const expected = new Map<string, boolean | undefined>([["Food", true]])
  // The rounds share one folder and one map of expectations, so later kills must not harm what
  // survived the earlier ones.
  for (let round = 0; round < kills; round++) {
    const { child, address } = await startProcess(dataFolder, desktop)
    // Between 10 and 69 answers, counted over all clients together. The count passes zero once, so
    // only one kill is scheduled.
    let answersLeft = 10 + Math.floor(Math.random() * 60)
    const post = async (to: string, sent: object = {}) => {
      const init = {
        method: "POST",
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify(sent),
      }
      const answer = await fetch(address + to, init)
      const body = await answer.json()
      // At any moment, but not before there was something to lose.
      if (--answersLeft === 0) setTimeout(() => child.kill("SIGKILL"), Math.random() * 20)
      return { ok: answer.ok, body }
    }
    const edits = async (person: number) => {
      for (let number = 0; ; number++) {
        const name = `C${round}_${person}_${number}`
        // Unknown from before the request is sent until its answer is read. If the kill comes in
        // between, the entry stays `undefined` and either outcome is accepted.
        expected.set(name, undefined)
        const iri = x(name)
        const ops = [{ type: "createClass", iri, label: `Label ${name}`, parent: x("Food") }]
        const created = await post(path.replace("ontology/", "ontology/mutations/"), { ops })
        expected.set(name, created.ok)
        // The classes numbered 0, 3, 6 and so on are undone right after they were made, the others
        // stay.
        if (number % 3 > 0) continue
        expected.set(name, undefined)
        const undone = await post(`${path}/change-sets/${created.body.changeSetId}/undo`)
        // An undo that succeeded means that the class must be gone, one that was refused that it
        // is still there.
        expected.set(name, !undone.ok)
      }
    }
    const saves = async () => {
      // Ends only when a request fails because the server is gone, as the loops of the edits do.
      for (;;) await post(path.replace("ontology/", "desktop/save/"))
    }
    // The clients end by rejection, which `allSettled` accepts. Waiting for the exit as well makes
    // sure that the old process has let go of the folder.
    await Promise.all([once(child, "exit"), Promise.allSettled([edits(0), edits(1), edits(2), saves()])])

    const restarted = await testServer({ dataFolder })
    const ask = async (to: string) => (await restarted.ask("GET", to)).body
    const children = await ask(
      `${path.replace("ontology/", "ontology/classes/children/")}?parentIri=${encodeURIComponent(x("Food"))}`,
    )
    const labels = new Set(children.data.map((node: { label: string }) => node.label))
    const all = await ask(`${path.replace("ontology/", "ontology/classes/all/")}?limit=100000`)
    for (const [name, isThere] of expected) {
      if (name === "Food") continue
      const isFound = labels.has(`Label ${name}`)
      // Without an answer, `isFound` is compared with itself and passes. The name is in the text
      // so that a failure tells which class it was.
      expect(`${name} ${isFound}`).toBe(`${name} ${isThere ?? isFound}`)
      // What was open is settled now: an unanswered edit that was found in this round must still
      // be there after the next kill, and one that was not found must not appear later.
      expected.set(name, isFound)
    }
    // An edit whose answer was cut off was made as a whole or not at all.
    expect(all.data).toHaveLength(1 + labels.size)
    // Each surviving class has exactly one step, its creation. An undone one has neither class nor
    // step.
    const { steps } = await ask(`${path}/undo/queue?count=100000`)
    expect(steps).toHaveLength(labels.size)
    await restarted.close()
  }
})

test("a new IRI reaches everybody who imports the ontology, also when a kill comes in between", async () => {
  const dataFolder = await temporaryFolder()
  const first = await testServer({ dataFolder })
  const importers = Array.from({ length: 12 }, (_, number) => `menu${number}.ofn`)
  const { id, fileIds } = await first.project("Tests", {
    "food.ofn": "Ontology(<http://x.org/food>)",
    ...Object.fromEntries(importers.map(name => [name, "Ontology(Import(<http://x.org/food>))"])),
  })
  const [food, ...menus] = fileIds.map(fileId => `/api/ontology/metadata/${id}--${fileId}`)
  for (const menu of menus) await first.ask("GET", menu)
  await first.close()

  const logs = fileIds
    .slice(1)
    .map(fileId => join(dataFolder, "projects", id, "files", fileId, "changes.log"))
  // A log that does not exist yet has the size `undefined`, so its creation counts as a change
  // too.
  const sizes = () => logs.map(log => statSync(log, { throwIfNoEntry: false })?.size)
  let ontologyIri = ""
  // Now and then the server is done before the kill arrives.
  for (let reached = importers.length; reached === importers.length; ) {
    // The text grows with every attempt, so that each one is a real change of the IRI, even after
    // an attempt that was completed.
    ontologyIri += "http://x.org/meals"
    const { child, address } = await startProcess(dataFolder, desktop)
    const before = sizes()
    const changed = () => sizes().filter((size, index) => size !== before[index]).length
    const renaming = fetch(`${address}${food}/iri`, {
      method: "PUT",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ ontologyIri, versionIri: "" }),
    }).catch(() => undefined)
    // The kill waits for the first importer's log to change, so the renaming is surely under way.
    while (changed() === 0) await wait(1)
    child.kill("SIGKILL")
    await Promise.all([renaming, once(child, "exit")])
    // Counted after the exit, when nothing writes any more. With 5 of 12 logs changed the loop
    // ends; with all 12 the kill was too late and another attempt follows.
    reached = changed()
  }

  const restarted = await testServer({ dataFolder })
  const importsOf = async (menu: string) => (await restarted.ask("GET", `${menu}/imports`)).body.data
  // Asked repeatedly, as the importers may be brought up to date only after the server has
  // started. A set of one IRI means that no importer kept the old one.
  await expect
    .poll(async () => new Set((await Promise.all(menus.map(importsOf))).flat()))
    .toEqual(new Set([ontologyIri]))
})

type Team = Awaited<ReturnType<typeof teamWithPets>>
type Ask = (...request: Parameters<Team["as"]>) => Promise<Pick<Awaited<ReturnType<Team["as"]>>, "body">>

/** What goes from drafts to everybody and back; `request` is the latest pull request. */
const story: readonly (readonly [user: string, method: string, path: string, body?: object])[] = [
  ["dora", "POST", `mutations/{pid}${inDraft}`, { ops: [create("Dog"), label("Cat", "Tomcat")] }],
  ["olga", "POST", "mutations/{pid}", { ops: [create("Horse"), label("Cat", "House cat")] }],
  ["dora", "POST", "{pid}/pull-from-public/apply", { resolutions: { [iri("Cat")]: "keep_draft" } }],
  ["dora", "POST", "{pid}/draft-prs", {}],
  ["dora", "POST", `mutations/{pid}${inDraft}`, { ops: [create("Fish")] }],
  ["eve", "POST", "{pid}/draft-prs/{request}/approve", {}],
  ["eve", "POST", "{pid}/draft-prs/{request}/revert", { reason: "Too early" }],
  ["dora", "POST", "{pid}/draft-prs/{request}/restore", {}],
  ["eve", "POST", "{pid}/draft-prs/{request}/reapply", {}],
  ["dora", "POST", `{pid}/undo${inDraft}`, {}],
  ["eve", "POST", `mutations/{pid}${inDraft}`, { ops: [create("Bird")] }],
  ["eve", "POST", "{pid}/drafts/apply", {}],
  ["dora", "DELETE", "{pid}/drafts"],
]

function label(name: string, text: string) {
  return { type: "updateClassLabel", iri: iri(name), label: text }
}

async function tell(
  ask: Ask,
  pid: string,
  [user, method, path, body]: (typeof story)[number],
): Promise<void> {
  // The id of a request differs between the two teams, so it is looked up before each step. Before
  // the first request there is none, which does no harm as those steps have no `{request}` in
  // their path.
  const { prs } = (await ask("dora", "GET", `/api/ontology/${pid}/draft-prs`)).body
  const address = path.replace("{pid}", pid).replace("{request}", prs[0]?.id)
  await ask(user, method, `/api/ontology/${address}`, body)
}

/**
 * Holds labels, states and counts but no ids, so that two separate teams can be compared.
 */
async function seen(ask: Ask, pid: string) {
  const get = async (user: string, path: string) => (await ask(user, "GET", `/api/ontology/${path}`)).body
  const classes = async (user: string, where = "") =>
    (await get(user, `classes/all/${pid}${where}`)).data.map((node: { label: string }) => node.label).join()
  const [request] = (await get("dora", `${pid}/draft-prs`)).prs
  return {
    everybody: await classes("olga"),
    drafts: [await classes("dora", inDraft), await classes("eve", inDraft)],
    request: [request?.status, request?.restoredAt !== undefined],
    preview: await get("dora", `${pid}/drafts/publish-preview`),
    count: (await get("dora", `${pid}/drafts/stats`)).unappliedDrafts,
    undo: (await get("dora", `${pid}/undo/next${inDraft}`)).undo.label,
  }
}

test("what goes from drafts to everybody and back happens whole or not at all, whenever the server is killed", async () => {
  const undisturbed = await teamWithPets()
  // `expected[index]` is the state before the step with that index and `expected[index + 1]` the
  // one after it, so there is one entry more than there are steps.
  const expected = [await seen(undisturbed.as, undisturbed.pid)]
  for (const step of story) {
    await tell(undisturbed.as, undisturbed.pid, step)
    expected.push(await seen(undisturbed.as, undisturbed.pid))
  }

  const { dataFolder, close, pid } = await teamWithPets()
  await close()
  for (const [index, step] of story.entries()) {
    const { child, address } = await startProcess(dataFolder)
    const ask: Ask = async (user, method, path, body) => {
      const headers = { Authorization: `Bearer ${tokenFor(user)}`, "Content-Type": "application/json" }
      const answer = await fetch(address + path, {
        method,
        headers,
        ...(body !== undefined && { body: JSON.stringify(body) }),
      })
      return { body: await answer.json() }
    }
    // Also checks the end of the previous round, through a new process. The index is there to tell
    // in a failure which step it was.
    expect([index, await seen(ask, pid)]).toEqual([index, expected[index]])
    // Not awaited, so that the kill can hit it at work. The request may fail at any point, and
    // even before the step itself was sent, since `tell` first asks for the pull requests.
    const cut = tell(ask, pid, step).catch(() => {})
    await wait(Math.random() * 25)
    child.kill("SIGKILL")
    await Promise.all([cut, once(child, "exit")])

    const restarted = await testServer({ dataFolder, web: { tokenSecret } })
    const again: Ask = (user, method, path, body) =>
      restarted.ask(method, path, body, { Authorization: `Bearer ${tokenFor(user)}` })
    const found = await seen(again, pid)
    // If nothing has happened the step is told again, so that the next one starts from the right
    // state. Anything else must be the complete result; a state in between fails.
    if (JSON.stringify(found) === JSON.stringify(expected[index])) await tell(again, pid, step)
    else expect([index, found]).toEqual([index, expected[index + 1]])
    await restarted.close()
  }
})
