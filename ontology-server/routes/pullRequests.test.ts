/*
 * Plays whole stories of drafts and pull requests over HTTP and checks after the decisive steps
 * what the users see. By what the tests expect, dora may draft and raise requests but not publish,
 * eve and olga may also review, olga may change the draft settings, and vera may not even draft.
 * Edits with inDraft go to the user's own draft, those with an empty place to the ontology that
 * all share. Most steps build on the ones before, so their order matters.
 */
import { readdir, rm, writeFile } from "node:fs/promises"
import { basename, join } from "node:path"
import { expect, test } from "vitest"
import { tokenFor, tokenSecret } from "../testPeople.ts"
import { testServer } from "../testServer.ts"
import { create, inDraft, iri, pets, teamWithPets } from "../testTeam.ts"

const label = (name: string, text: string) => ({ type: "updateClassLabel", iri: iri(name), label: text })

/**
 * get, list and raise hand out the body or a part of it and drop the status. Steps that expect a
 * refusal therefore go through post or ask.
 */
async function team() {
  const server = await teamWithPets()
  const { ask } = server
  const requests = "/api/ontology/{pid}/draft-prs"
  const get = async (user: string, path: string) =>
    (await ask(user, "GET", `/api/ontology/{pid}/${path}`)).body
  const post = (user: string, path: string, body: object = {}) =>
    ask(user, "POST", `/api/ontology/{pid}/${path}`, body)
  const list = async (user: string) => (await ask(user, "GET", requests)).body.prs
  const raise = async (user: string, title: string) => (await ask(user, "POST", requests, { title })).body.pr
  return { ...server, get, post, list, raise }
}

test("a draft is pulled, reviewed, published, reverted, restored and published again", async () => {
  const { ask, edit, classes, get, post, list, raise } = await team()
  const settings = "/api/ontology/{pid}/draft/settings"
  // Reviewing does not entitle eve to change settings. Once olga has set this one, eve's direct
  // edit is refused, while olga's own below still go through.
  expect((await ask("eve", "PUT", settings, { requireDraftForMembers: true })).status).toBe(403)
  expect((await ask("olga", "PUT", settings, { requireDraftForMembers: true })).status).toBe(200)
  expect((await edit("eve", "", create("Dog"))).body.code).toBe("PUBLIC_EDIT_DISABLED")

  // Sets up the three cases of a pull: both sides relabel Cat, which is a conflict; Horse is only
  // in the shared ontology and comes along unasked; Dog is only in the draft.
  await edit("dora", inDraft, create("Dog", "Pet"), label("Cat", "House cat"))
  await edit("olga", "", label("Cat", "Domestic cat"), create("Horse"))
  expect(await get("dora", "draft/pull-status")).toEqual({ pending: true })
  const analysis = (await post("dora", "pull-from-public/analyze")).body
  expect(analysis).toMatchObject({
    safeChanges: [{ entityIri: iri("Horse"), kind: "public_only" }],
    conflicts: [{ entityIri: iri("Cat"), kind: "different" }],
    draftOnlyCount: 1,
  })
  // A conflict without a choice refuses the whole pull, so Horse does not arrive yet either.
  expect((await post("dora", "pull-from-public/apply")).status).toBe(409)
  const pulled = await post("dora", "pull-from-public/apply", { resolutions: { [iri("Cat")]: "keep_draft" } })
  expect(pulled.body).toMatchObject({ success: true, change: { iris: [iri("Horse")] } })
  // The classes are listed by label: Cat appears as "House cat" because the draft's label was
  // kept.
  expect(await classes("dora", inDraft)).toEqual(["Dog", "Horse", "House cat", "Pet"])
  expect(await get("dora", "draft/pull-status")).toEqual({ pending: false })

  const request = await raise("dora", "Dogs")
  // The pulled Horse is not counted. The two changes are the new Dog and Cat's label.
  expect(request).toMatchObject({ status: "OPEN", changeCount: 2, draftChanged: false })
  expect((await post("dora", "draft-prs")).status).toBe(409)
  // Fish comes after the request was raised. From here on the request holds two changes and the
  // draft three.
  await edit("dora", inDraft, create("Fish"))
  // A revision other than the request's own means that the reviewer looked at another state, so
  // the approval is refused.
  const outdated = { revision: "an older one" }
  expect((await post("eve", `draft-prs/${request.id}/approve`, outdated)).body.error).toContain("up to date")
  // Given as userId, the snapshot key opens the request as it was raised. That is why Fish is
  // missing from the changes and the diff below.
  const key = `?userId=${request.snapshotKey}`
  expect(await list("eve")).toMatchObject([{ changeCount: 2, currentChangeCount: 3, draftChanged: true }])
  const { drafts } = await get("eve", `draft-prs/${request.id}/changes`)
  expect(drafts.map(({ operationType }: { operationType: string }) => operationType).sort()).toEqual([
    "createClass",
    "updateClassLabel",
  ])
  expect((await get("eve", `drafts/full-diff${key}`)).changes).toMatchObject([
    { entityIri: iri("Dog"), change: "added", conflict: false },
    { entityIri: iri("Cat"), change: "changed", conflict: false },
  ])

  // The conflict settled by the pull is back, because olga relabels Cat once more after it.
  await edit("olga", "", label("Cat", "Cat"))
  expect(await get("eve", `drafts/publish-preview${key}`)).toEqual({
    conflictType: "IRI_OVERLAP",
    mainChangedSinceDraft: true,
    conflicts: [{ entityIRI: iri("Cat"), entityLabel: "House cat", changedBy: "olga" }],
  })
  const approve = (resolutions = {}) =>
    post("eve", `draft-prs/${request.id}/approve`, { resolutions, reviewNote: "Fine" })
  // Without a choice for Cat nothing is published, not even Dog, which is in nobody's way.
  const refused = await approve()
  expect([refused.status, refused.body.conflicts.changes]).toMatchObject([409, [{ entityIri: iri("Cat") }]])
  expect(await classes("olga")).toEqual(["Cat", "Horse", "Pet"])
  expect((await approve({ [iri("Cat")]: "keep_draft" })).body.change.iris).toContain(iri("Dog"))
  expect(await classes("olga")).toEqual(["Dog", "Horse", "House cat", "Pet"])
  expect((await approve()).status).toBe(409)

  // What was published is no change of the draft any more, and what came later still is.
  expect(await get("dora", "drafts/stats")).toMatchObject({ unappliedDrafts: 1 })
  expect(await get("dora", "drafts/publish-preview")).toMatchObject({ conflictType: "NONE" })
  // Dog and "House cat" now come from the shared ontology; Fish is the one step that is still the
  // draft's own.
  expect(await classes("dora", inDraft)).toEqual(["Dog", "Fish", "Horse", "House cat", "Pet"])

  const revert = (query: string, reason = "") =>
    post("eve", `draft-prs/${request.id}/revert${query}`, { reason })
  // A dry run needs no reason. Its items tell what the request did and not what the revert would
  // do, hence "Create Dog" although Dog would go.
  expect((await revert("?dryRun=true")).body.changeSets).toMatchObject([
    {
      canRevert: true,
      items: [
        { label: "Create Dog" },
        { label: "Add: 'House cat' rdfs:label \"House cat\"" },
        { label: "Remove: 'House cat' rdfs:label \"Cat\"" },
      ],
    },
  ])
  expect((await revert("")).status).toBe(400)
  expect((await revert("", "Too early")).status).toBe(200)
  // Cat has the label again that olga gave it just before the approval, not the older "House cat"
  // or "Domestic cat".
  expect(await classes("olga")).toEqual(["Cat", "Horse", "Pet"])
  expect(await list("dora")).toMatchObject([
    { status: "REVERTED", revertReason: "Too early", reviewNote: "Fine" },
  ])
  // Restoring writes into the author's draft, so eve is refused although she may revert. A second
  // restore is refused as well, as it would bring the same changes twice.
  expect((await post("eve", `draft-prs/${request.id}/restore`)).status).toBe(403)
  expect((await post("dora", `draft-prs/${request.id}/restore`)).status).toBe(200)
  expect((await post("dora", `draft-prs/${request.id}/restore`)).status).toBe(409)
  expect((await list("dora"))[0].restoredAt).toBeDefined()

  // The new request covers the restored changes together with Fish, which had been waiting in the
  // draft. Nothing stays unapplied afterwards.
  const again = await raise("dora", "Dogs, again")
  expect((await post("eve", `draft-prs/${again.id}/approve`)).status).toBe(200)
  expect(await classes("olga")).toEqual(["Dog", "Fish", "Horse", "House cat", "Pet"])
  expect(await get("dora", "drafts/stats")).toMatchObject({ unappliedDrafts: 0 })
})

test("what two requests say stays until both are reverted", async () => {
  const { edit, classes, post, raise } = await team()
  const approved: string[] = []
  // Both drafts say that Dog is a Pet, so two requests come to stand behind the same statements.
  // Poodle is in eve's alone.
  await edit("dora", inDraft, create("Dog", "Pet"))
  await edit("eve", inDraft, create("Dog", "Pet"), create("Poodle", "Dog"))
  for (const user of ["dora", "eve"]) {
    const { id } = await raise(user, `Dogs of ${user}`)
    expect((await post("olga", `draft-prs/${id}/approve`)).status).toBe(200)
    approved.push(id)
  }
  // Gives the error, or the number of items in the one change set, together with the classes olga
  // sees afterwards.
  const take = async (place: number, action = "revert", query = "") => {
    const answer = await post("olga", `draft-prs/${approved[place]}/${action}${query}`, { reason: "No" })
    return [answer.body.error ?? answer.body.changeSets[0].items.length, await classes("olga")]
  }
  const [none, all] = [
    ["Cat", "Pet"],
    ["Cat", "Dog", "Pet", "Poodle"],
  ]
  // Reverting dora's request would change nothing, hence 0 items: eve's request still says all of
  // it.
  expect(await take(0, "revert", "?dryRun=true")).toEqual([0, all])
  expect((await take(0))[1]).toEqual(all)
  expect((await post("dora", `draft-prs/${approved[0]}/restore`)).body.error).toContain("already")
  // Now eve's request is the last to speak for Dog, so reverting it would take back two things,
  // Dog and Poodle. A dry run leaves both in place.
  expect(await take(1, "revert", "?dryRun=true")).toEqual([2, all])
  expect((await take(1))[1]).toEqual(none)
  expect((await take(1, "reapply"))[1]).toEqual(all)
  expect((await take(0, "reapply"))[1]).toEqual(all)
  // Both requests were applied again just before. Without eve's, Dog stays because dora's still
  // says it, and Poodle goes.
  expect((await take(1))[1]).toEqual(["Cat", "Dog", "Pet"])
  expect((await take(0))[1]).toEqual(none)
})

test("a request stays published or reverted when somebody deletes the change log", async () => {
  const { edit, classes, post, list, raise, dataFolder, projectId, pid } = await team()
  const approved: string[] = []
  for (const name of ["Dog", "Fish"]) {
    await edit("dora", inDraft, create(name))
    const { id } = await raise("dora", name)
    approved.push(id)
    expect((await post("eve", `draft-prs/${id}/approve`, { reviewNote: "Fine" })).status).toBe(200)
  }
  const [dog, fish] = approved
  await post("eve", `draft-prs/${fish}/revert`, { reason: "Too early" })
  // Taken while the log still exists. The same list must come back once the requests' own records
  // are all that is left.
  const known = await list("eve")
  // The part of the id after the two dashes names the folder of the file within its project.
  await rm(join(dataFolder, "projects", projectId, "files", pid.split("--")[1]!, "changes.log"))
  // Starts a log that knows neither of the two requests.
  await edit("eve", "", create("Horse"))
  expect(await list("eve")).toEqual(known)
  // The request raised last comes first, so Fish stands before Dog.
  expect(known).toMatchObject([{ status: "REVERTED", revertReason: "Too early" }, { status: "APPROVED" }])
  // The status is checked before the change set is needed. Approving Fish therefore fails because
  // it is reverted, while the other two have the right status and fail for want of the log.
  const answers = [
    await post("eve", `draft-prs/${fish}/approve`),
    await post("eve", `draft-prs/${fish}/reapply`),
    await post("eve", `draft-prs/${dog}/revert`, { reason: "Too late" }),
  ]
  expect(answers.map(({ body }) => body.error)).toEqual([
    expect.stringContaining("is reverted"),
    expect.stringContaining("log was deleted"),
    expect.stringContaining("log was deleted"),
  ])
  expect(await classes("eve")).toEqual(["Cat", "Dog", "Horse", "Pet"])
})

test("whoever may change the ontology publishes at once, and is asked about what others have changed", async () => {
  const { ask, edit, classes, get, post } = await team()
  // An empty draft is no error here, unlike raising a request for one.
  expect((await post("eve", "drafts/apply")).body).toEqual({ success: true, appliedDrafts: 0 })
  await edit("eve", inDraft, create("Dog"), label("Cat", "Eve's cat"), label("Pet", "Eve's pet"))
  await edit("olga", "", label("Cat", "Olga's cat"), label("Pet", "Olga's pet"), create("Horse"))
  // Cat and Pet were relabelled on both sides. The refusal holds back Dog too, as the check
  // further down shows.
  const refused = await post("eve", "drafts/apply")
  expect(refused).toMatchObject({
    status: 409,
    body: {
      conflictType: "IRI_OVERLAP",
      conflicts: [{ entityIRI: iri("Cat"), changedBy: "olga" }, { entityIRI: iri("Pet") }],
    },
  })
  expect(refused.body.conflicts[0].yourAxioms).toContain("Eve's cat")
  expect(await classes("olga")).not.toContain("Dog")
  // KEEP_SOURCE takes the draft's side and KEEP_TARGET that of the shared ontology, so eve's label
  // wins for Cat and olga's for Pet.
  const choices = { [iri("Cat")]: { action: "KEEP_SOURCE" }, [iri("Pet")]: { action: "KEEP_TARGET" } }
  const published = await post("eve", "drafts/apply?merge=true", choices)
  // The page may show the draft or what everybody sees: both have changed.
  expect(published.body.appliedDrafts).toBe(3)
  expect(published.body.change.iris).toEqual(expect.arrayContaining(["Dog", "Cat", "Pet", "Horse"].map(iri)))
  // Publishing also brings the draft level with the shared ontology: Horse and olga's label appear
  // in both places.
  for (const where of ["", inDraft])
    expect(await classes("eve", where)).toEqual(["Dog", "Eve's cat", "Horse", "Olga's pet"])
  expect(await get("eve", "drafts/stats")).toMatchObject({ unappliedDrafts: 0 })

  await edit("eve", inDraft, create("Fish"))
  expect((await ask("eve", "DELETE", "/api/ontology/{pid}/drafts")).body.change.iris).toEqual([iri("Fish")])
  expect(await classes("eve", inDraft)).not.toContain("Fish")
  // Discarding leaves no step behind that undo could offer.
  expect((await get("eve", `undo/next${inDraft}`)).undo.available).toBe(false)
})

// With take_public Hamster stays but loses its parent. With keep_draft the draft brings Pet back,
// and approval carries it into the shared ontology.
test.each([
  ["take_public", ["Cat", "Hamster"]],
  ["keep_draft", ["Cat", "Hamster", "Pet"]],
])("whoever uses a class that others have deleted is asked; %s", async (choice, expected) => {
  const { edit, classes, post, raise } = await team()
  await edit("dora", inDraft, create("Hamster", "Pet"))
  await edit("olga", "", { type: "deleteClass", iri: iri("Pet") })
  // The draft never changed Pet itself. Naming it as Hamster's parent is enough for a conflict
  // when it is deleted.
  expect((await post("dora", "pull-from-public/analyze")).body.conflicts).toMatchObject([
    { entityIri: iri("Pet") },
  ])
  await post("dora", "pull-from-public/apply", { resolutions: { [iri("Pet")]: choice } })
  expect(await classes("dora", inDraft)).toEqual(expected)
  // The choice touches the draft alone; others see its effect only after the approval.
  expect(await classes("olga")).toEqual(["Cat"])
  await post("eve", `draft-prs/${(await raise("dora", "Hamsters")).id}/approve`)
  expect(await classes("olga")).toEqual(expected)
})

test("nobody sees the draft of somebody else, or decides about what they may not", async () => {
  const { ask, edit, get, post, raise } = await team()
  await edit("dora", inDraft, create("Dog"))
  const request = await raise("dora", "Dogs")
  // Gives eve a draft of her own, so that her attempt to publish further down has something to
  // publish.
  const eves = await post("eve", "drafts", { ops: [create("Horse")] })
  expect(eves.status).toBe(200)
  // A user's name opens nobody else's live draft, not even for a reviewer. The last row shows that
  // reviewing does not include bringing somebody's request up to date.
  for (const [user, method, path] of [
    ["eve", "GET", "drafts/full-diff?userId=dora"],
    ["olga", "GET", "drafts/publish-preview?userId=dora"],
    ["vera", "GET", `drafts/full-diff?userId=${request.snapshotKey}`],
    ["vera", "GET", `draft-prs/${request.id}/changes`],
    ["vera", "POST", "draft-prs"],
    ["dora", "POST", "drafts/apply"],
    ["dora", "POST", `draft-prs/${request.id}/approve`],
    ["vera", "POST", `draft-prs/${request.id}/reject`],
    ["eve", "POST", `draft-prs/${request.id}/update`],
  ] as const)
    expect([
      path,
      (await ask(user, method, `/api/ontology/{pid}/${path}`, method === "POST" ? {} : undefined)).status,
    ]).toEqual([path, 403])
  // With drafts required, eve may no longer publish her own draft at once, yet she still decides
  // about the requests of others. The refusal carries no code, unlike the one for a direct edit.
  await ask("olga", "PUT", "/api/ontology/{pid}/draft/settings", { requireDraftForMembers: true })
  const { status, body } = await post("eve", "drafts/apply")
  expect([status, body.code]).toEqual([403, undefined])
  expect((await post("eve", `draft-prs/${request.id}/reject`, { reviewNote: "No dogs" })).status).toBe(200)
  expect(await get("dora", "draft-prs")).toMatchObject({
    prs: [{ status: "REJECTED", reviewNote: "No dogs" }],
    openCount: 0,
  })
})

test("a reviewer reads names in place of IRIs, and what an edit of the source has changed", async () => {
  const { ask, edit, get, raise } = await team()
  await edit("olga", "", label("Cat", "House cat"), label("Pet", "Companion"))
  await edit("dora", inDraft, { type: "addSubClassOf", iri: iri("Pet"), target: iri("Cat") })
  // The draft deletes Cat, yet the reviewer is expected to read its label "House cat" below.
  await edit("dora", inDraft, { type: "deleteClass", iri: iri("Cat") })
  const source = `/api/ontology/{pid}/content${inDraft}&format=functional`
  const { content } = (await ask("dora", "GET", source)).body
  // Replaces the closing bracket of the ontology, so that the typed lines stand inside it, and
  // closes it again.
  const typed = content.replace(/\)\s*$/, "# Who barks?\nDeclaration(Class(:Dog))\nSubClassOf(:Dog :Pet)\n)")
  const saved = await ask("dora", "POST", `/api/ontology/{pid}/code-view-save${inDraft}`, {
    content: typed,
    format: "functional",
  })
  expect(saved.status).toBe(200)
  const { id } = await raise("dora", "Dogs")
  const { drafts } = await get("eve", `draft-prs/${id}/changes`)
  // The comment typed into the source counts as something added, and :Pet is shown by its label
  // "Companion".
  expect(drafts.map(({ operationData }: { operationData: object }) => operationData)).toMatchObject([
    { label: "House cat" },
    { added: ["Class: Dog", "Dog SubClassOf Companion", "# Who barks?"], removed: [] },
  ])
})

test("who discards a draft leaves the request open for all to see, or closes it", async () => {
  const { ask, edit, list, post, raise } = await team()
  await edit("dora", inDraft, create("Dog"))
  const { id } = await raise("dora", "Dogs")
  // The request keeps its one change although the draft is now empty. Dora and eve are shown the
  // same.
  await ask("dora", "DELETE", "/api/ontology/{pid}/drafts")
  for (const user of ["dora", "eve"])
    expect(await list(user)).toMatchObject([{ changeCount: 1, currentChangeCount: 0, draftChanged: true }])
  await edit("dora", inDraft, create("Fish"))
  // The counts are equal again, 1 and 1, but Fish is not what the request holds, so the draft
  // still counts as changed.
  expect(await list("eve")).toMatchObject([{ currentChangeCount: 1, draftChanged: true }])
  const withdrawn = { reviewNote: "Withdrawn by its author" }
  // Dora may not review, but as the author she may withdraw her request this way. After that
  // nobody can approve it.
  expect((await post("dora", `draft-prs/${id}/reject`, withdrawn)).status).toBe(200)
  expect(await list("eve")).toMatchObject([{ status: "REJECTED", ...withdrawn }])
  expect((await post("eve", `draft-prs/${id}/approve`)).status).toBe(409)
})

test("an approved request is undone as a whole, and a published step is undone by nobody alone", async () => {
  const { edit, post, raise, get } = await team()
  const { changeSetId } = (await edit("dora", inDraft, create("Dog"))).body
  const request = await raise("dora", "Dogs")
  await post("eve", `draft-prs/${request.id}/approve`)
  // The latest step of the shared ontology is a whole request. Undo refuses to take it back and
  // names the request to revert instead.
  const undo = await post("eve", "undo?confirmTarget=true")
  expect(undo).toMatchObject({
    status: 409,
    body: { revertPr: { prId: request.id, title: "Dogs", mode: "revert" } },
  })
  // The step was made in dora's draft but is published by now, so her draft can no longer undo it
  // alone.
  expect((await post("dora", `change-sets/${changeSetId}/undo${inDraft}`)).status).toBe(409)
  // Puts Cat under Dog, so that a later change depends on what the request created. Even the dry
  // run then answers 409, and the status stays as it was.
  await edit("olga", "", { type: "addSubClassOf", iri: iri("Cat"), target: iri("Dog") })
  const blocked = await post("eve", `draft-prs/${request.id}/revert?dryRun=true`)
  expect(blocked).toMatchObject({ status: 409, body: { changeSets: [{ canRevert: false }] } })
  expect((await get("olga", "draft-prs")).prs[0].status).toBe("APPROVED")
})

test("a deleted account takes its drafts along, but for what others are asked to publish", async () => {
  const { edit, post, raise, classes, dataFolder, as } = await team()
  // Finds the folders directly below any drafts folder, which are named after their users. The
  // pattern takes any separator between the two.
  const drafts = async () =>
    (await readdir(dataFolder, { recursive: true }))
      .filter(path => /drafts.\w+$/.test(path))
      .map(path => basename(path))
  await edit("dora", inDraft, create("Dog"))
  const request = await raise("dora", "Dogs")
  await edit("eve", inDraft, create("Horse"))
  expect((await drafts()).sort()).toEqual(["dora", "eve"])
  // Dora leaves with an open request, eve with a draft that nobody was asked about. Only eve's
  // folder goes.
  for (const user of ["dora", "eve"])
    expect((await as(user, "POST", "/api/auth/account/delete", { resolutions: [] })).status).toBe(200)
  expect(await drafts()).toEqual(["dora"])
  // The draft that was kept is enough to approve the request, although its author's account is
  // gone.
  expect((await post("olga", `draft-prs/${request.id}/approve`)).status).toBe(200)
  expect(await classes("olga")).toContain("Dog")
})

test("a deleted account takes its drafts along though one ontology can no longer be read", async () => {
  const { ids, as, close, dataFolder } = await teamWithPets({ "a.ofn": pets, "b.ofn": pets })
  for (const id of ids)
    await as("dora", "POST", `/api/ontology/mutations/${id}${inDraft}`, { ops: [create("Dog")] })
  await as("dora", "POST", `/api/ontology/${ids[0]}/draft-prs`, { title: "Dogs" })
  // The files are changed only after the server has stopped. The new server must read them from
  // disk and so meets the broken one.
  await close()
  const files = join(dataFolder, "projects", ids[0]!.split("--")[0]!, "files")
  const [broken = "", other = ""] = ids.map(id => join(files, id.split("--")[1]!))
  await writeFile(join(broken, "content"), "no ontology")
  const server = await testServer({ dataFolder, web: { tokenSecret } })
  const headers = { Authorization: `Bearer ${tokenFor("dora")}` }
  const deleted = await server.ask("POST", "/api/auth/account/delete", { resolutions: [] }, headers)
  expect(deleted.status).toBe(200)
  // One unreadable ontology must neither fail the deletion nor keep the draft in the other from
  // being removed.
  expect(await readdir(join(other, "drafts"))).toEqual([])
})
