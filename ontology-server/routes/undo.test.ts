/*
 * Tries undo and redo through the HTTP routes, both for the next step and for a change set named
 * by its id. Most tests start with an ontology that has only the class Food, make a chain of edits
 * and compare the class labels or the error text afterwards. In these chains the order of the
 * edits is what is tested, so moving a line changes the case. The tests about several users start
 * from a team's ontology with Cat and Pet, because there it matters who made a step.
 */
import { expect, test } from "vitest"
import { serverWith, testServer } from "../testServer.ts"
import { create, iri, teamWithPets } from "../testTeam.ts"

const x = (name: string) => `http://x.org/p#${name}`
const food = "Prefix(:=<http://x.org/p#>)\nOntology(<http://x.org/p> Declaration(Class(:Food)))"

async function serverWithEdits() {
  const server = await serverWith(food)
  // All ops of one call make one change set. Its id is what the tests use later to name the edit.
  const edit = async (...ops: object[]) =>
    (await server.ask("POST", "/api/ontology/mutations/{pid}", { ops })).body.changeSetId as string
  // The options of an undo travel in the query, so the body stays an empty object.
  const post = (path: string, query: Record<string, string> = {}) =>
    server.ask("POST", `/api/ontology/{pid}/${path}?${new URLSearchParams(query)}`, {})
  // Joined to one string, so that a single comparison finds missing, surplus and wrongly ordered
  // labels.
  const labels = async () =>
    (await server.read("/api/ontology/classes/all/{pid}"))
      .map((item: { label: string }) => item.label)
      .join(" ")
  // An empty parent is passed on as it is instead of being turned into an IRI. Inside the tests
  // this function hides the imported one of the same name, which only the team tests use.
  const create = (name: string, parent = "") =>
    edit({ type: "createClass", iri: x(name), parent: parent && x(parent) })
  return { ...server, edit, post, labels, create }
}

test("steps are undone and redone in order, each named for the user", async () => {
  const { read, post, labels, create, edit } = await serverWithEdits()
  const first = await create("Pizza", "Food")
  const second = await edit(
    { type: "deleteClass", iri: x("Pizza") },
    { type: "createClass", iri: x("Pasta") },
  )
  const { steps, serverTime } = await read("/api/ontology/{pid}/undo/queue", { count: "9" })
  // The latest step comes first. Two ops make a changeCount of 2, and the label names the first
  // and counts the other. The text of restoring counts removed axioms instead: deleting Pizza
  // removed two, so one is shown and “1 more” added.
  expect(steps).toMatchObject([
    {
      changeId: second,
      label: "Delete class Pizza and 1 more",
      changeCount: 2,
      restoring: "Class: :Pizza and 1 more",
    },
    {
      changeId: first,
      label: "Create class Pizza",
      entityIRI: x("Pizza"),
      affected: "Pizza",
      source: "Editor",
    },
  ])
  expect(Date.parse(steps[0].timestamp)).toBeLessThanOrEqual(Date.parse(serverTime))
  const undone = await post("undo", { expectedChangeId: second })
  expect(undone.body).toMatchObject({
    success: true,
    state: { undo: { changeId: first }, redo: { available: true, changeId: second } },
  })
  expect(await labels()).toBe("Food Pizza")
  // Takes back the creation of Pizza as well, so that two steps wait to be redone, this one first.
  await post("undo")
  // The first audit id comes from asking for the next step, the second from the state in the
  // answer to the redo. A client may use either, so both have to name the step that is really
  // next.
  const { redo } = (
    await post("redo", { expectedAuditId: (await read("/api/ontology/{pid}/undo/next")).redo.auditId })
  ).body.state
  await post("redo", { expectedAuditId: redo.auditId })
  expect(await labels()).toBe("Food Pasta")
  expect((await post("redo")).body).toMatchObject({ success: false, error: "There is nothing to redo." })
})

test("a value that is replaced is one change for the user", async () => {
  const { read, edit, create } = await serverWithEdits()
  await create("Pizza", "Food")
  // Two ops, a removal and an addition of the same kind on the same class, are shown as one
  // “Change” instead of “and 1 more”.
  await edit(
    { type: "deleteSubClassOf", iri: x("Pizza"), target: x("Food") },
    { type: "addSubClassOf", iri: x("Pizza"), target: x("Dish") },
  )
  expect((await read("/api/ontology/{pid}/undo/next")).undo.label).toBe("Change superclass of Pizza")
})

test("an edit ends what could be redone", async () => {
  const { post, create } = await serverWithEdits()
  await create("Pizza")
  await post("undo")
  await create("Pasta")
  // Pizza was undone and could have been redone, but creating Pasta came in between, so the plain
  // redo finds nothing.
  expect((await post("redo")).status).toBe(409)
})

test("a request that is sent again is not made again, also after a restart", async () => {
  const { post, create, labels, pid, close, dataFolder } = await serverWithEdits()
  await create("Pizza")
  await create("Pasta")
  // The refusal is remembered under opId a, which matters at the end of the test.
  const refused = await post("undo", { opId: "a", expectedChangeId: "other" })
  expect(refused.body).toMatchObject({ success: false, error: "Your history changed. Try again." })
  const first = await post("undo", { opId: "b" })
  // The repeat gets the audit id of the first answer and undoes nothing: only Pasta is gone, while
  // a second undo would have taken Pizza too.
  expect((await post("undo", { opId: "b" })).body.auditId).toBe(first.body.auditId)
  expect(await labels()).toBe("Food Pizza")
  // The second server starts from the same data folder, so it can know the earlier answers only
  // from what was stored there.
  await close()
  const { ask } = await testServer({ dataFolder })
  const again = await ask("POST", `/api/ontology/${pid}/undo?opId=b`, {})
  expect(again.body.auditId).toBe(first.body.auditId)
  // No expectedChangeId is sent this time, and Pizza could be undone. The 409 is the refusal that
  // was stored for a.
  expect((await ask("POST", `/api/ontology/${pid}/undo?opId=a`, {})).status).toBe(409)
  // Two classes were created and one undo was made in spite of all the repeats, so one step is
  // left.
  expect((await ask("GET", `/api/ontology/${pid}/undo/queue?count=9`)).body.steps).toHaveLength(1)
})

test("any change set can be taken back as far as later ones allow", async () => {
  const { post, create, edit, labels } = await serverWithEdits()
  // One change set with two parts that can be undone independently: Margherita will hang on Pizza,
  // and nothing on Pasta.
  const both = await edit({ type: "createClass", iri: x("Pizza") }, { type: "createClass", iri: x("Pasta") })
  const used = await create("Margherita", "Pizza")
  // A dry run tells what would be applied and skipped, and the labels after it are still all
  // there.
  const preview = await post(`change-sets/${both}/undo`, { dryRun: "true" })
  expect(preview.body).toMatchObject({
    success: true,
    dryRun: true,
    applied: [{ label: "Create class Pasta" }],
    skipped: [{ reason: "Later changes still refer to “Pizza”." }],
  })
  expect(await labels()).toBe("Food Margherita Pasta Pizza")
  await post(`change-sets/${both}/undo`)
  expect(await labels()).toBe("Food Margherita Pizza")
  // Pasta has already gone, and Pizza is still in use. With nothing applied and one part skipped,
  // the answer is a conflict.
  expect((await post(`change-sets/${both}/undo`)).status).toBe(409)
  // Once Margherita is gone nothing refers to Pizza any more, so the rest of the first change set
  // can follow.
  await post(`change-sets/${used}/undo`)
  await post(`change-sets/${both}/undo`)
  expect(await labels()).toBe("Food")
  // Nothing is left to undo and nothing stands in the way, which counts as success and not as a
  // conflict.
  expect((await post(`change-sets/${both}/undo`)).body).toMatchObject({ alreadyReverted: true, applied: [] })
  // What it builds on has to come back first.
  expect((await post(`change-sets/${used}/redo`)).body).toMatchObject({ error: "“Pizza” no longer exists." })
  // The class that is built upon comes back before the one below it, the reverse of how they were
  // undone.
  await post(`change-sets/${both}/redo`)
  await post(`change-sets/${used}/redo`)
  expect(await labels()).toBe("Food Margherita Pasta Pizza")
  expect((await post("change-sets/unknown/undo")).status).toBe(404)
})

// Each row has a first edit, a second one that touches the same class, and a part of the expected
// error. Undoing the first would overwrite what the second has done, so it has to be refused and
// the labels must stay as they are.
test.each([
  [
    "changed since",
    [{ type: "updateClassLabel", iri: x("Food"), label: "A" }],
    [{ type: "updateClassLabel", iri: x("Food"), label: "B" }],
    "was changed since",
  ],
  [
    "created again",
    [{ type: "deleteClass", iri: x("Food") }],
    [{ type: "createClass", iri: x("Food") }],
    "was created again",
  ],
])("a change that was %s stays", async (_, first, second, reason) => {
  const { post, edit, labels } = await serverWithEdits()
  const id = await edit(...first)
  await edit(...second)
  const before = await labels()
  const { status, body } = await post(`change-sets/${id}/undo`)
  expect({ status, error: body.error }).toEqual({ status: 409, error: expect.stringContaining(reason) })
  expect(await labels()).toBe(before)
})

test("a moved class is never below its old and its new place, whatever is undone and made again", async () => {
  const { post, edit, create, read } = await serverWithEdits()
  for (const name of ["X", "Y", "Z"]) await create(name)
  await create("E", "Food")
  // A move is a removal and an addition in one change set. It always starts from Food, also when E
  // stands elsewhere.
  const move = (to: string) =>
    edit(
      { type: "deleteSubClassOf", iri: x("E"), target: x("Food") },
      { type: "addSubClassOf", iri: x("E"), target: x(to) },
    )
  const parents = async () => {
    const { subClassOfAxioms } = await read("/api/ontology/classes/details/{pid}", { classIri: x("E") })
    return subClassOfAxioms.map((row: { definition: string }) => row.definition)
  }
  const first = await move("Y")
  await post("undo")
  const second = await move("X")
  await post("undo")
  await post(`change-sets/${second}/redo`)
  expect(await parents()).toEqual(["X"])
  // This move would take E away from Food and put it below Y. E stands below X by now, so making
  // it again would leave E with two places.
  expect((await post(`change-sets/${first}/redo`)).status).toBe(409)
  expect(await parents()).toEqual(["X"])
  // What others put beside it is in nobody's way.
  await edit({ type: "addSubClassOf", iri: x("E"), target: x("Z") })
  // Undoing the move exchanges X for Food and leaves Z alone, since the move never touched Z. The
  // redo then exchanges them back.
  await post(`change-sets/${second}/undo`)
  expect((await parents()).toSorted()).toEqual(["Food", "Z"])
  await post(`change-sets/${second}/redo`)
  expect((await parents()).toSorted()).toEqual(["X", "Z"])
})

/**
 * Food is declared without a superclass, so the move names owl:Thing, the top of every hierarchy,
 * as its old place.
 */
const moved = (to: string) => [
  { type: "deleteSubClassOf", iri: x("Food"), target: "http://www.w3.org/2002/07/owl#Thing" },
  { type: "addSubClassOf", iri: x("Food"), target: x(to) },
]
// The first edit here replaces nothing that was written down before. Its redo therefore cannot be
// refused for a missing old value, only because another value has taken the place.
test.each([
  [
    "label",
    [{ type: "updateClassLabel", iri: x("New"), label: "A" }],
    [{ type: "updateClassLabel", iri: x("New"), label: "B" }],
  ],
  ["place", moved("New"), moved("Other")],
])("a first %s is not made again beside another one", async (_, first, second) => {
  const { post, edit, create } = await serverWithEdits()
  for (const name of ["New", "Other"]) await create(name)
  const id = await edit(...first)
  await post("undo")
  await edit(...second)
  expect((await post(`change-sets/${id}/redo`)).body.error).toContain("was changed since")
})

test("an old name that is in use again is not taken back", async () => {
  const { post, ask, create } = await serverWithEdits()
  const renamed = await ask("POST", "/api/ontology/entity/{pid}/rename", {
    oldIri: x("Food"),
    newIri: x("Meal"),
  })
  // A new class takes the name that the renamed one has left. Undoing the rename would make two
  // classes share one IRI.
  await create("Food")
  const { body } = await post(`change-sets/${renamed.body.changeSetId}/undo`)
  expect(body.error).toBe("The old name is in use again.")
})

test("what was renamed since keeps its last name", async () => {
  const { post, ask, labels } = await serverWithEdits()
  const rename = async (name: string, latter: string) =>
    (await ask("POST", "/api/ontology/entity/{pid}/rename", { oldIri: x(name), newIri: x(latter) })).body
      .changeSetId
  const first = await rename("Food", "Meal")
  await rename("Meal", "Food")
  await rename("Food", "Meal")
  // The class was called Food, Meal, Food and Meal again. Undoing the first rename would fit by
  // name alone, but later renames have decided the name since, so it stays Meal.
  await post(`change-sets/${first}/undo`)
  expect(await labels()).toBe("Meal")
  const last = await rename("Meal", "Dish")
  await post("undo")
  await rename("Meal", "Snack")
  // The error uses the name the class has now, although it was called Meal when the rename to Dish
  // was made.
  expect((await post(`change-sets/${last}/redo`)).body.error).toBe("“Snack” was changed since.")
})

test("an edit of a class that is gone again reaches no other one that had its name", async () => {
  const { post, ask, create, edit, labels } = await serverWithEdits()
  await create("Soup")
  const deletion = await edit({ type: "deleteClass", iri: x("Soup") })
  // Food bears the name Soup for one step. The two undos then take back this rename and the
  // deletion, so that both classes exist under their first names before the deletion is redone by
  // its id.
  await ask("POST", "/api/ontology/entity/{pid}/rename", { oldIri: x("Food"), newIri: x("Soup") })
  await post("undo")
  await post("undo")
  expect((await post(`change-sets/${deletion}/redo`)).status).toBe(200)
  const ops = [{ type: "updateClassLabel", iri: x("Soup"), label: "Broth" }]
  const late = await ask("POST", "/api/ontology/mutations/{pid}", { ops })
  // Soup is deleted, and Food was called Soup for a while. An edit of Soup must fail here and not
  // follow the old name to Food, whose label would become Broth.
  expect(late.body.error).toBe("Soup does not exist any more.")
  expect(await labels()).toBe("Food")
})

test("a class gets its old name back though another one has had its present name meanwhile", async () => {
  const { post, ask, create, edit, labels } = await serverWithEdits()
  const rename = async (name: string, latter: string) =>
    (await ask("POST", "/api/ontology/entity/{pid}/rename", { oldIri: x(name), newIri: x(latter) })).body
      .changeSetId
  await create("Soup")
  const first = await rename("Soup", "Broth")
  const deletion = await edit({ type: "deleteClass", iri: x("Broth") })
  // The other class passes through the name Broth on its way to Meal. Undoing the deletion and
  // then the first rename must still reach the class that began as Soup.
  await rename("Food", "Broth")
  await rename("Broth", "Meal")
  expect((await post(`change-sets/${deletion}/undo`)).status).toBe(200)
  expect((await post(`change-sets/${first}/undo`)).status).toBe(200)
  expect(await labels()).toBe("Meal Soup")
})

test("no class comes to stand below itself, by a drag or by an undo", async () => {
  const { post, ask, create, edit } = await serverWithEdits()
  await create("A", "Food")
  await create("B", "A")
  const move = (name: string, from: string, to: string) => [
    { type: "deleteSubClassOf", iri: x(name), target: x(from) },
    { type: "addSubClassOf", iri: x(name), target: x(to) },
  ]
  // The hierarchy starts as Food, A, B from top to bottom. B moves up below Food, then A moves
  // below B, which gives Food, B, A.
  const id = await edit(...move("B", "A", "Food"))
  await edit(...move("A", "Food", "B"))
  // Dragging B below A would close a circle, as A is already below B. Undoing the first move would
  // put B in the same place, so it gets the same error.
  const dragged = await ask("POST", "/api/ontology/mutations/{pid}", { ops: move("B", "Food", "A") })
  expect([dragged.status, dragged.body.error]).toEqual([409, "“A” stands below “B” by now."])
  expect((await post(`change-sets/${id}/undo`)).body.error).toBe("“A” stands below “B” by now.")
})

test("everybody undoes and redoes their own steps first, and those of others only with their consent", async () => {
  const { ask, edit, classes } = await teamWithPets()
  // A username is given only for a step of somebody else, so undefined means that the step is the
  // asker's own.
  const next = async (user: string) => {
    const { undo, redo } = (await ask(user, "GET", "/api/ontology/{pid}/undo/next")).body
    return [undo.label, undo.username, redo.label, redo.username]
  }
  const step = (user: string, direction: string, query = "") =>
    ask(user, "POST", `/api/ontology/{pid}/${direction}?${query}`, {})
  await edit("olga", "", create("Dog"))
  await edit("olga", "", create("Fish"))
  await edit("eve", "", create("Horse"))
  // Horse is the latest edit of all, but Eve made it. Olga is offered her own latest one.
  expect(await next("olga")).toEqual(["Create class Fish", undefined, "", undefined])
  const queue = (await ask("olga", "GET", "/api/ontology/{pid}/undo/queue?count=9")).body.steps
  expect(queue.map(({ affected }: { affected: string }) => affected)).toEqual(["Fish", "Dog", "Horse"])
  for (const _ of [1, 2]) expect((await step("olga", "undo")).status).toBe(200)
  expect(await classes("olga")).toEqual(["Cat", "Horse", "Pet"])

  // What others do meanwhile takes nothing from her.
  await edit("eve", "", create("Bird"))
  // Eve has undone nothing, so the redo she is offered is Olga's, and it bears her name. It is Dog
  // because Olga undid that last.
  expect(await next("eve")).toEqual(["Create class Bird", undefined, "Create class Dog", "olga"])
  for (const _ of [1, 2]) expect((await step("olga", "redo")).status).toBe(200)
  expect(await classes("olga")).toEqual(["Bird", "Cat", "Dog", "Fish", "Horse", "Pet"])
  for (const _ of [1, 2]) await step("olga", "undo")
  // Olga has none of her own left to undo. Of Eve's two steps the latest comes first, so Bird is
  // offered before Horse.
  expect(await next("olga")).toEqual(["Create class Bird", "eve", "Create class Dog", undefined])
  // Without confirmTarget the step is only described, so that she can be asked. The next request
  // confirms it.
  expect((await step("olga", "undo")).body).toMatchObject({
    foreignTarget: { username: "eve", label: "Create class Bird", changes: 1 },
  })
  expect((await step("olga", "undo", "confirmTarget=true")).status).toBe(200)
  expect(await classes("olga")).toEqual(["Cat", "Horse", "Pet"])
})

test("an own step on which others have built names theirs, and takes just these along", async () => {
  const { ask, edit, classes } = await teamWithPets()
  const undo = (query = "") => ask("olga", "POST", `/api/ontology/{pid}/undo?${query}`, {})
  await edit("olga", "", create("Dog"))
  await edit("eve", "", create("Fish"))
  await edit("eve", "", create("Poodle", "Dog"))
  await edit("eve", "", { type: "updateClassLabel", iri: iri("Poodle"), label: "Puddle" })
  // Two of Eve's three edits rest on Dog: the creation of Poodle and, through it, the new label.
  // They are listed latest first. Fish rests on nothing of Olga's and is not named.
  const refused = await undo("opId=a")
  expect([refused.status, refused.body.othersOnTop]).toMatchObject([
    409,
    [{ username: "eve" }, { label: "Create class Poodle", username: "eve" }],
  ])
  expect(await classes("olga")).toEqual(["Cat", "Dog", "Fish", "Pet", "Puddle"])
  // What came after she was asked is not taken along unnoticed.
  const known = `confirmOther=true&newestOnTop=${refused.body.othersOnTop[0].changeId}`
  await edit("eve", "", create("Setter", "Dog"))
  // Each attempt has an opId of its own, because a repeated one would only bring back the stored
  // refusal. This one agrees to a list headed by the new label, but Setter heads it now.
  const more = await undo(`opId=b&${known}`)
  expect([more.status, more.body.othersOnTop[0].label]).toEqual([409, "Create class Setter"])
  expect(await classes("olga")).toEqual(["Cat", "Dog", "Fish", "Pet", "Puddle", "Setter"])
  const all = `confirmOther=true&newestOnTop=${more.body.othersOnTop[0].changeId}`
  // The agreement now covers Setter, so Dog goes with all that stands on it, and Fish stays.
  expect((await undo(`opId=c&${all}`)).status).toBe(200)
  expect(await classes("olga")).toEqual(["Cat", "Fish", "Pet"])
})

test("what comes back with others' changes is undone with them", async () => {
  const { ask, edit, classes } = await teamWithPets()
  await edit("olga", "", create("Widget"))
  await edit("eve", "", { type: "addSubClassOf", iri: iri("Cat"), target: iri("Widget") })
  await edit("eve", "", { type: "deleteClass", iri: iri("Widget") })
  // Undoing Eve's deletion brings Widget back for a moment, and with it whatever the deletion
  // removed. The undo has to reach that too, or Cat would be left tied to a class that is gone.
  const undone = await ask("olga", "POST", "/api/ontology/{pid}/undo?confirmOther=true", {})
  expect([undone.status, await classes("olga")]).toEqual([200, ["Cat", "Pet"]])
})

test("edits and undos that come at once neither mix nor get lost", async () => {
  const { post, create, read } = await serverWithEdits()
  const names = Array.from({ length: 20 }, (_, index) => `C${index}`)
  // An undo may overtake the creations and find nothing to take back, so how many succeed differs
  // from run to run. The test checks only that all are answered and the history agrees with the
  // classes.
  const answers = await Promise.all(names.flatMap(name => [create(name), post("undo", { opId: name })]))
  expect(answers).toHaveLength(40)
  const { steps } = await read("/api/ontology/{pid}/undo/queue", { count: "99" })
  const classes = await read("/api/ontology/classes/all/{pid}")
  // Food was there before.
  expect(classes).toHaveLength(steps.length + 1)
})
