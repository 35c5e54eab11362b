/*
 * Runs real servers with pages connected to them and checks who is told what, in which order and
 * with which words. Most tests start from a server with one shared ontology, open a page per
 * person, subscribe, cause something over HTTP or from another page, and then compare the
 * messages. The list that listen() returns fills as messages arrive, so the tests poll it instead
 * of reading it at once. settled() is awaited before the cause, so that the subscription is in
 * force, and before checks that nothing came, where there is no message to wait for.
 */
import { cp } from "node:fs/promises"
import { expect, test } from "vitest"
import { cursorColorFor } from "../../protocol/cursorColorFor.ts"
import { type LiveTopic, liveAddress, topicChecks } from "../../protocol/liveTopics.ts"
import type { WorkspaceRole } from "../../protocol/roles.ts"
import { openTestPage, type TestPage } from "../testLive.ts"
import { tokenFor, tokenSecret } from "../testPeople.ts"
import { temporaryFolder, testServer, uploadForm } from "../testServer.ts"
import { webServer } from "../testWebServer.ts"

/** A server on which Ann has an ontology that all of the workspace see. */
async function annsServer(people: Readonly<Record<string, WorkspaceRole | null>> = {}) {
  // The roles passed in are added to Ann and Ben, or replace theirs. A null gives a person without
  // a role in the workspace, whom the test about strangers expects to be refused its topics.
  const server = await webServer({ ann: "OWNER", ben: "ADMIN", ...people })
  const { projectId } = (
    await server.as("ann", "POST", "/api/projects", { workspaceId: "lab", name: "Food", shareWith: "all" })
  ).body.project
  // The ontology starts with the single class Soup, which addClass uses as the parent of whatever
  // it creates.
  const file = uploadForm(
    "food.ofn",
    "Ontology(<http://x.org/food> Declaration(Class(<http://x.org/food#Soup>)))",
  )
  const { fileId } = (await server.as("ann", "POST", `/api/projects/${projectId}/files`, file)).body
  // The id of an ontology joins those of its project and file with "--". The test that deletes a
  // file splits it there to get the file's id back.
  const pid = `${projectId}--${fileId}`
  await server.as("ann", "POST", `/api/ontology/warm/${pid}`)
  // The status is checked here, so an edit that the server refuses fails at its cause and not
  // later as a message that never came. The query is what sends an edit to a draft, as
  // "?draft=true".
  const edit = async (person: string, ops: readonly object[], query = "") => {
    const { status, body } = await server.as(person, "POST", `/api/ontology/mutations/${pid}${query}`, {
      ops,
    })
    expect(status).toBe(200)
    return body
  }
  // The name serves both as the end of the IRI and as the label, so a test can recognise the class
  // by nodeId or by metadata.label.
  const addClass = (person: string, name: string, query = "") =>
    edit(
      person,
      [
        {
          type: "createClass",
          iri: `http://x.org/food#${name}`,
          label: name,
          parent: "http://x.org/food#Soup",
        },
      ],
      query,
    )
  return {
    ...server,
    projectId,
    pid,
    edit,
    addClass,
    // Each call opens another connection, so calling it twice for one person gives two pages of
    // the same user.
    openPage: (person: string) => openTestPage(server.port, person),
  }
}

test("everybody hears of an edit, with what differs since and the words for a notice", async () => {
  const { pid, addClass, openPage } = await annsServer()
  const [ann, ben] = [await openPage("ann"), await openPage("ben")]
  const [toAnn, toBen] = [ann, ben].map(page => page.listen("/topic/ontology/{pid}", pid))
  // Both pages must be subscribed before the edit. Without a since header the server sends nothing
  // from before the subscription, and a late page would wait in vain.
  await ben.settled()
  await ann.settled()
  const { change } = await addClass("ann", "Borscht")
  await expect.poll(() => toBen).toHaveLength(1)
  // Ann's own page gets the same message as Ben's: whoever edits is not left out.
  expect(toBen).toEqual(toAnn)
  // The change in the message has to match the one in the HTTP answer, so the page that made an
  // edit can tie the two together.
  expect(toBen?.[0]).toMatchObject({
    type: "CLASS_ADDED",
    userId: "ann",
    username: "ann",
    projectId: pid,
    nodeId: "http://x.org/food#Borscht",
    parent: "http://x.org/food#Soup",
    metadata: { label: "Borscht" },
    change,
  })
})

test("whoever made a change hears what others write about it, while they may see it", async () => {
  const { projectId, pid, as, addClass, openPage } = await annsServer()
  const [ann, ben] = [await openPage("ann"), await openPage("ben")]
  // The topic has no id in its address, hence the empty one. The server picks the receiver by the
  // author of the change.
  const [toAnn, toBen] = [ann, ben].map(page => page.listen("/user/queue/comments", ""))
  for (const page of [ann, ben]) await page.settled()
  const { change } = await addClass("ann", "Borscht")
  const comments = `/api/ontology/${pid}/changes/${change.changeSetId}/comments`
  // Ann's note to herself is sent first on purpose. If it were told to her, it would be the first
  // entry in her list and fail the match with Ben's comment.
  await as("ann", "POST", comments, { text: "A note to myself" })
  await as("ben", "POST", comments, { text: "Which beets?" })
  await expect.poll(() => toAnn).toHaveLength(1)
  expect(toAnn).toMatchObject([{ username: "ben", text: "Which beets?", about: "Create class Borscht" }])
  const hers = (await addClass("ben", "Ramen")).change.changeSetId
  // Ben made the Ramen change, so as its author he would be told of the comment. Only the check of
  // his right to read, made at the moment of telling, keeps it from him.
  await as("ann", "DELETE", `/api/projects/${projectId}/members/ben`)
  await as("ann", "POST", `/api/ontology/${pid}/changes/${hers}/comments`, { text: "Among ourselves" })
  await ben.settled()
  expect(toBen).toEqual([])
})

test("what is done in a draft reaches only its author", async () => {
  const { pid, addClass, openPage } = await annsServer()
  // Ann has two pages because a draft belongs to a person and not to a connection: both must hear
  // of it.
  const [ann, other, ben] = [await openPage("ann"), await openPage("ann"), await openPage("ben")]
  const [toAnn, toOther, toBen] = [ann, other, ben].map(page => page.listen("/topic/ontology/{pid}", pid))
  for (const page of [ann, other, ben]) await page.settled()
  // The draft edit goes first, so a Secret that reached Ben would stand before Borscht in his
  // list.
  await addClass("ann", "Secret", "?draft=true")
  await addClass("ben", "Borscht")
  await expect.poll(() => toAnn).toHaveLength(2)
  // Cuts a message down to the end of its IRI and its draft flag, which is undefined for edits
  // that everybody sees.
  const told = (messages: typeof toAnn) =>
    messages?.map(({ nodeId, draft }) => [nodeId?.split("#")[1], draft])
  expect(told(toAnn)).toEqual([
    ["Secret", true],
    ["Borscht", undefined],
  ])
  expect([told(toOther), told(toBen)]).toEqual([told(toAnn), [["Borscht", undefined]]])
})

test("what a reviewer has approved is told as its author's, and names the reviewer", async () => {
  const { pid, addClass, as, openPage } = await annsServer()
  // The draft is made before Ben listens, so the two messages awaited below come from the approval
  // and the revert alone.
  await addClass("ann", "Borscht", "?draft=true")
  const requests = `/api/ontology/${pid}/draft-prs`
  const { pr } = (await as("ann", "POST", requests, { title: "Soups" })).body
  const ben = await openPage("ben")
  const messages = ben.listen("/topic/ontology/{pid}", pid)
  await ben.settled()
  await as("ben", "POST", `${requests}/${pr.id}/approve`)
  await as("ben", "POST", `${requests}/${pr.id}/revert`, { reason: "Too early" })
  await expect.poll(() => messages).toHaveLength(2)
  // The approval counts as Ann's edit with Ben as reviewer. The revert is an edit of Ben's own, so
  // it has no reviewer.
  expect(messages.map(({ userId, reviewerId }) => [userId, reviewerId])).toEqual([
    ["ann", "ben"],
    ["ben", undefined],
  ])
})

test("a draft without changes follows what everybody sees", async () => {
  const { pid, addClass, as, openPage } = await annsServer()
  await addClass("ann", "Secret", "?draft=true")
  // Undoing the only edit leaves a draft that exists but changes nothing, which is the case under
  // test. Deleting the draft comes later and is a different case.
  await as("ann", "POST", `/api/ontology/${pid}/undo?draft=true`)
  const ann = await openPage("ann")
  const messages = ann.listen("/topic/ontology/{pid}", pid)
  await ann.settled()
  const { change } = await addClass("ben", "Borscht")
  // Ben's edit may reach Ann both as a shared change and as one of her draft, so only the messages
  // with the draft flag are counted.
  await expect.poll(() => messages?.filter(({ draft }) => draft)).toHaveLength(1)
  expect(messages?.find(({ draft }) => draft)?.change).toMatchObject({
    iris: change.iris,
    lists: change.lists,
  })
  await as("ann", "DELETE", `/api/ontology/${pid}/drafts`)
  // Ann's pages may not know at once that the draft is over.
  for (const name of ["Solyanka", "Shchi", "Ukha"]) await addClass("ben", name)
  // Ukha is the last edit, so once it is at the end of the list the earlier two have been told as
  // well and the count below is final.
  await expect.poll(() => messages?.at(-1)?.metadata?.label).toBe("Ukha")
  // One draft message was for Borscht, and one more is accepted after the draft is gone. Had the
  // deleted draft gone on following, the three edits would have brought the number to four.
  expect(messages?.filter(({ draft }) => draft)).toHaveLength(2)
})

test("whoever comes back hears what was missed, each change once, also after a restart", async () => {
  const { dataFolder, close, pid, addClass, as, openPage } = await annsServer()
  // The version of this first change stands for what the page has already seen. It is not
  // repeated: the list of missed edits starts with Two.
  const { change } = await addClass("ann", "One")
  await addClass("ben", "Two")
  const late = await openPage("ben")
  // There is no settled() here, so the next edits may fall before, during or after the catching
  // up. Whichever way they come, Two, Three and the undo must each arrive once and in order.
  const messages = late.listen("/topic/ontology/{pid}", pid, { since: String(change.version) })
  await addClass("ann", "Three")
  await as("ann", "POST", `/api/ontology/${pid}/undo`)
  await expect.poll(() => messages).toHaveLength(3)
  const names = (told: typeof messages) => told.map(({ type, metadata }) => `${type} ${metadata?.label}`)
  // Undoing the creation of Three is told as its deletion, not taken out of the history.
  const missed = ["CLASS_ADDED Two", "CLASS_ADDED Three", "CLASS_DELETED Three"]
  expect(names(messages)).toEqual(missed)
  // A page without a live connection asks over HTTP and must get the very same messages.
  const asked = await as("ben", "GET", `/api/ontology/${pid}/changes/missed?since=${change.version}`)
  expect(asked.body.edits).toEqual(messages)
  await close()

  // The second server has the same folder and token secret but none of the first one's memory, so
  // what it tells Ben must come from what was stored.
  const again = await testServer({ dataFolder, web: { tokenSecret } })
  const back = await openTestPage(again.port, "ben")
  const caughtUp = back.listen("/topic/ontology/{pid}", pid, { since: String(change.version) })
  // Presence has no history: the server greets a subscriber to it with nothing, and nobody has
  // joined since the restart.
  const knowsAll = back.listen("/topic/presence/{pid}", pid)
  await expect.poll(() => caughtUp).toHaveLength(3)
  expect(caughtUp).toEqual(messages)
  expect(knowsAll).toEqual([])
})

test("whoever has seen what a restored backup lacks is told that anything may differ", async () => {
  const { dataFolder, close, pid, addClass } = await annsServer()
  const { change: kept } = await addClass("ann", "Kept")
  const backup = await temporaryFolder()
  // The copy is taken between the two edits, so it holds Kept but not Lost.
  await cp(dataFolder, backup, { recursive: true })
  const { change: lost } = await addClass("ann", "Lost")
  await close()
  const again = await testServer({ dataFolder: backup, web: { tokenSecret } })
  const body = { ops: [{ type: "createClass", iri: "http://x.org/food#New" }] }
  // The helper named as still speaks to the server that was closed, so the request to the new one
  // carries its token by hand.
  const headers = { Authorization: `Bearer ${tokenFor("ann")}` }
  expect((await again.ask("POST", `/api/ontology/mutations/${pid}`, body, headers)).status).toBe(200)
  // Comes back as a page that last saw the given change and returns the IRIs it is told about,
  // undefined when the message names none.
  const missedSince = async ({ version }: typeof kept) => {
    const page = await openTestPage(again.port, "ben")
    const messages = page.listen("/topic/ontology/{pid}", pid, { since: String(version) })
    await expect.poll(() => messages).toHaveLength(1)
    return messages[0]?.change.iris
  }
  // Kept is in the backup, so the server can say exactly what came after it: the class New.
  expect(await missedSince(kept)).toEqual(["http://x.org/food#New"])
  // Whoever saw Lost knows a change that the restored data lacks. A list with only New would leave
  // that class standing on the page, so no IRIs are given and the page must take anything as
  // changed.
  expect(await missedSince(lost)).toBeUndefined()
})

test("whoever was away too long is told that anything may differ", async () => {
  const { pid, edit, openPage } = await annsServer()
  const many = (step: number) =>
    Array.from({ length: 400 }, (_, number) => ({
      type: "createClass",
      iri: `http://x.org/food#C${step}_${number}`,
    }))
  // Nine edits of 400 classes make 3,600 new IRIs, from C0_0 to C8_399, with none used twice.
  for (let step = 0; step < 9; step++) await edit("ann", many(step))
  const page = await openPage("ben")
  const messages = page.listen("/topic/ontology/{pid}", pid, { since: "1" })
  await expect.poll(() => messages).toHaveLength(1)
  // One message replaces the whole series. It names no single person, and the missing iris say
  // that anything may differ.
  expect(messages[0]).toMatchObject({ type: "CHANGE_SET_APPLIED", username: "Others" })
  expect(messages[0]?.change.iris).toBeUndefined()
})

/** Every topic and every report, about Ann's things. */
const topics = Object.keys(topicChecks) as LiveTopic[]
/**
 * These are the topics that mayHear opens to any user, because what is sent there is for one
 * person or for all. The list of topics is taken from topicChecks, so a new one is tested at once
 * and expected to be closed to strangers unless it is added here.
 */
const forEverybody: readonly LiveTopic[] = [
  "/topic/queue/stats",
  "/user/queue/shares",
  "/user/queue/comments",
  "/user/queue/errors",
]

test("no topic gives strangers anything, and whoever loses a right hears nothing more", async () => {
  const server = await annsServer({ cleo: "MEMBER", stranger: null })
  const { pid, projectId, as, addClass, openPage } = server
  const other = (await as("stranger", "POST", "/api/workspaces", { name: "Other" })).body.workspace
    .workspaceId
  // The stranger must really have a workspace elsewhere, so that the refusals below concern Ann's
  // things and not an account that belongs nowhere.
  expect(other).toBeTruthy()
  // Chooses the id by the placeholder in the topic. What is left gets "job", which is no job of
  // these people, so the topics of jobs are refused even to members.
  const idFor = (topic: LiveTopic) =>
    topic.includes("{pid}") ? pid : topic.includes("workspace") ? "lab" : "job"
  const [ann, cleo, stranger] = [await openPage("ann"), await openPage("cleo"), await openPage("stranger")]
  const heard = (page: TestPage) =>
    topics
      .filter(topic => topic !== "/user/queue/errors")
      .map(topic => [topic, page.listen(topic, idFor(topic))] as const)
  const [toAnn, toCleo, toStranger] = [heard(ann), heard(cleo), heard(stranger)]
  // Tries both kinds of report that a page can send, so that rights are tested for speaking as
  // well as for listening.
  const speak = (page: TestPage) => {
    page.say("/app/collab/{pid}/presence", pid, { type: "USER_JOINED" })
    page.say("/app/collab/{pid}/lock", pid, { type: "LOCK_REQUEST", nodeId: "http://x.org/food#Soup" })
  }
  // The stranger asks for the lock on Soup before Cleo does. If that counted, the stranger would
  // show up among those Ann hears of.
  speak(stranger)
  speak(cleo)
  for (const page of [ann, cleo, stranger]) await page.settled()
  // Sorted, because only the set of refused addresses matters and not the order in which refusals
  // arrive.
  const refusedTo = (page: TestPage) => page.errors.map(({ destination }) => destination).sort()
  const about = (topic: LiveTopic) => liveAddress(topic, idFor(topic))
  const closed = topics
    .filter(topic => !forEverybody.includes(topic))
    .map(about)
    .sort()
  // An exact match: each closed topic is refused once, and the stranger's two reports add no
  // refusal of their own.
  expect(refusedTo(stranger)).toEqual(closed)
  // Somebody else's job, or none.
  expect(refusedTo(cleo)).toEqual(closed.filter(address => address.includes("job")))
  // Gathers each user id once over all topics, passing over messages that have no userId.
  const who = (messages: typeof toAnn) => [
    ...new Set(
      messages.flatMap(([, told]) => told).flatMap(message => ("userId" in message ? message.userId : [])),
    ),
  ]
  expect(who(toAnn)).toEqual(["cleo"])

  // Cleo's page stays connected with all its subscriptions while she loses her role, so the rights
  // have to be checked when something is told and not just when she subscribed.
  await as("ann", "DELETE", "/api/workspaces/lab/members/cleo")
  const before = toCleo.map(([, told]) => told.length)
  await addClass("ann", "Secret")
  ann.say("/app/collab/{pid}/presence", pid, { type: "USER_JOINED" })
  ann.say("/app/collab/{pid}/lock", pid, { type: "LOCK_REQUEST", nodeId: "http://x.org/food#Soup" })
  // Deleting the project is news for the workspace topic too, which Cleo must no longer hear
  // either.
  await as("ann", "DELETE", `/api/projects/${projectId}`)
  speak(cleo)
  for (const page of [ann, cleo, stranger]) await page.settled()
  expect(toCleo.map(([, told]) => told.length)).toEqual(before)
  expect(toStranger.flatMap(([, told]) => told)).toEqual([])
  // Her page is told that these subscriptions have ended. The earlier refusals for jobs are still
  // in the list, so it is only searched for the two addresses.
  expect(refusedTo(cleo)).toEqual(
    expect.arrayContaining([about("/topic/ontology/{pid}"), about("/topic/workspace/{workspaceId}")]),
  )
})

// An old token and a forged one get different words: for the old one the session still yields its
// user but the token is no longer accepted, while a forged one yields no user at all. The last
// token is signed correctly but names no account on this server.
test.each<[string, string, string]>([
  ["no session", "", "AUTH_MISSING"],
  ["an old one", tokenFor("ann", tokenSecret, 7200), "AUTH_EXPIRED"],
  ["a forged one", tokenFor("ann", "guessed"), "AUTH_INVALID"],
  ["somebody who is gone", tokenFor("nobody"), "AUTH_INVALID"],
])("%s is refused with a word that the page knows", async (_, token, word) => {
  const { port } = await webServer({ ann: "OWNER" })
  expect((await openTestPage(port, "ann", token)).refused).toEqual([word])
})

test("the connections of an account end with it", async () => {
  const { pid, addClass, as, openPage } = await annsServer({ cleo: "MEMBER" })
  const page = await openPage("cleo")
  const messages = page.listen("/topic/ontology/{pid}", pid)
  await page.settled()
  const account = { password: "Correct=Horse1" }
  expect((await as("cleo", "POST", "/api/auth/account/delete", account)).status).toBe(200)
  await addClass("ann", "Secret")
  // The function that enter returns looks up the user afresh whenever it is called, so a
  // connection opened with a valid token is still refused once the account is gone.
  await expect.poll(() => page.refused).toEqual(["AUTH_INVALID"])
  expect(messages).toEqual([])
})

test("people see who is there and where, once a person and in one colour, and who edits what", async () => {
  const { pid, as, openPage } = await annsServer()
  const soup = "http://x.org/food#Soup"
  const [ann, ben, other] = [await openPage("ann"), await openPage("ben"), await openPage("ben")]
  const presence = ann.listen("/topic/presence/{pid}", pid)
  const locks = ann.listen("/topic/locks/{pid}", pid)
  await ann.settled()
  // Ben joins from two pages, one after the other, so Ann's list has a fixed order.
  for (const page of [ben, other]) {
    page.say("/app/collab/{pid}/presence", pid, { type: "USER_JOINED" })
    await page.settled()
  }
  // Three moves are sent in a row, but the list below has room for one CURSOR_MOVED. With the two
  // joins that makes five reports and three messages, and the last position, Soup, is the one that
  // counts.
  for (const cursorPosition of ["a", "b", soup])
    ben.say("/app/collab/{pid}/presence", pid, { type: "CURSOR_MOVED", cursorPosition })
  await expect.poll(() => presence.at(-1)?.cursorPosition).toBe(soup)
  const color = cursorColorFor("ben")
  // After a start all come back, which is no news.
  expect(presence).toMatchObject([
    { type: "USER_ACTIVE", userId: "ben", color },
    { type: "USER_ACTIVE", userId: "ben", color },
    { type: "CURSOR_MOVED", userId: "ben", color },
  ])
  // Ben is listed once although two of his pages are there.
  expect((await as("ann", "GET", `/api/collab-graph/${pid}/active-users`)).body.users).toMatchObject([
    { userId: "ben", username: "ben", color, cursorPosition: soup },
  ])

  ben.say("/app/collab/{pid}/lock", pid, { type: "LOCK_REQUEST", nodeId: soup })
  // Ben's request must be dealt with before Ann's. They come over separate connections, so without
  // this wait either could be first.
  await ben.settled()
  ann.say("/app/collab/{pid}/lock", pid, { type: "LOCK_REQUEST", nodeId: soup })
  // Ann does not hold the lock, so her release must change nothing. The page that subscribes next
  // still finds the lock to be Ben's.
  ann.say("/app/collab/{pid}/lock", pid, { type: "LOCK_RELEASED", nodeId: soup })
  await ann.settled()
  const late = other.listen("/topic/locks/{pid}", pid)
  await other.settled()
  expect(late).toMatchObject([{ type: "LOCK_ACQUIRED", nodeId: soup, userId: "ben" }])
  // A lock belongs to the page that took it. Closing this one frees it, though Ben's other page
  // remains open.
  await ben.client.deactivate()
  await expect.poll(() => locks).toHaveLength(3)
  // In a denial userId is the person who asked and username the one who holds the lock.
  expect(locks).toMatchObject([
    { type: "LOCK_ACQUIRED", userId: "ben" },
    { type: "LOCK_DENIED", userId: "ann", username: "ben" },
    { type: "LOCK_RELEASED", userId: "ben" },
  ])
})

test("a notice has its words from what an edit has changed, however it was made", async () => {
  const { pid, edit, as, openPage } = await annsServer()
  const page = await openPage("ben")
  const messages = page.listen("/topic/ontology/{pid}", pid)
  await page.settled()
  const iri = (name: string) => `http://x.org/food#${name}`
  const soup = { iri: iri("Soup") }
  const note = { ...soup, property: "http://www.w3.org/2000/01/rdf-schema#comment" }
  const send = (path: string, body: object) =>
    as("ann", "POST", `/api/ontology/${path.replace("{pid}", pid)}`, body)
  // The steps share one ontology and depend on their order: the new label Soup! appears in the
  // steps after it, the links need Stew, the undo takes back the edit just before it, and the new
  // source text, which drops everything, comes last.
  const steps: [expected: string, step: () => Promise<unknown>][] = [
    ["CLASS_ADDED Stew", () => edit("ann", [{ type: "createClass", iri: iri("Stew"), label: "Stew" }])],
    [
      "PROPERTY_ADDED eats",
      () => edit("ann", [{ type: "createObjectProperty", iri: iri("eats"), label: "eats" }]),
    ],
    [
      "INDIVIDUAL_ADDED Lunch",
      () =>
        edit("ann", [
          { type: "createIndividual", iri: iri("Lunch"), label: "Lunch", ...{ classIri: iri("Soup") } },
        ]),
    ],
    ["CLASS_MODIFIED Soup!", () => edit("ann", [{ type: "updateClassLabel", ...soup, label: "Soup!" }])],
    ["SUBCLASS_ADDED Soup!", () => edit("ann", [{ type: "addSubClassOf", ...soup, target: iri("Stew") }])],
    [
      "SUBCLASS_REMOVED Soup!",
      () => edit("ann", [{ type: "deleteSubClassOf", ...soup, target: iri("Stew") }]),
    ],
    [
      "EQUIVALENT_ADDED Soup!",
      () => edit("ann", [{ type: "addEquivalentClass", ...soup, target: "eats some Stew" }]),
    ],
    ["ANNOTATION_ADDED Soup!", () => edit("ann", [{ type: "addAnnotation", ...note, value: "hot" }])],
    [
      "ANNOTATION_MODIFIED Soup!",
      () => edit("ann", [{ type: "updateAnnotation", ...note, value: "cold", oldValue: "hot" }]),
    ],
    [
      "PROPERTY_MODIFIED eats",
      () => edit("ann", [{ type: "addPropertyDomain", iri: iri("eats"), target: iri("Soup") }]),
    ],
    ["CLASS_RENAMED Stew", () => send("entity/{pid}/rename", { oldIri: iri("Stew"), newIri: iri("Ragout") })],
    ["HEADER_CHANGED", () => send("metadata/{pid}/prefixes", { prefix: "f", iri: iri("") })],
    [
      "CHANGE_SET_APPLIED Made 2 changes",
      () =>
        edit(
          "ann",
          ["A", "B"].map(name => ({ type: "createClass", iri: iri(name), label: name })),
        ),
    ],
    ["CHANGE_SET_APPLIED Undid “Create class A and 1 more”", () => send("{pid}/undo", {})],
    [
      "CHANGE_SET_APPLIED Edited the source text",
      () => send("{pid}/content", { content: "Ontology(<http://x.org/food>)", format: "functional" }),
    ],
  ]
  for (const [expected, step] of steps) {
    // Each step must bring exactly one message before the next begins, so that a missing or extra
    // one is reported under the step that caused it.
    const before = messages.length
    await step()
    await expect.poll(() => messages.length, { message: expected }).toBe(before + 1)
  }
  // The words are the type and then the label, or the description where there is no label:
  // "SUBCLASS_ADDED Soup!", but "CHANGE_SET_APPLIED Made 2 changes". The header has neither, so
  // its type stands alone. A renamed class keeps its label, hence Stew and not Ragout.
  expect(
    messages.map(({ type, metadata }) =>
      [type, metadata?.label ?? metadata?.description].filter(Boolean).join(" "),
    ),
  ).toEqual(steps.map(([expected]) => expected))
})

test("an ontology that was deleted tells nothing more, which its pages hear", async () => {
  const { projectId, pid, as, openPage } = await annsServer()
  const ben = await openPage("ben")
  await as("ann", "DELETE", `/api/projects/${projectId}/files/${pid.split("--")[1]}`)
  // Ben subscribes after the deletion. For this topic the right to read is not enough, the
  // ontology must also be there, and the refusal is how his page learns that it is gone.
  ben.listen("/topic/ontology/{pid}", pid)
  await expect.poll(() => ben.errors).toMatchObject([{ code: "WS_FORBIDDEN" }])
})

test("an import tells how far it is, and people hear of projects and files that are shared with them", async () => {
  const { projectId, as, openPage } = await annsServer({ cleo: "MEMBER" })
  const [ben, cleo] = [await openPage("ben"), await openPage("cleo")]
  const figures = ben.listen("/topic/queue/stats")
  const [toBen, toCleo] = [ben, cleo].map(page => page.listen("/topic/workspace/{workspaceId}", "lab"))
  const shares = cleo.listen("/user/queue/shares")
  await ben.settled()
  await cleo.settled()
  const file = uploadForm("new.ofn", "Ontology(<http://x.org/new>)")
  const { fileId } = (await as("ann", "POST", `/api/projects/${projectId}/files`, file)).body
  const pid = `${projectId}--${fileId}`
  // The id is known only after the upload, and the import is started by the warm request below, so
  // this is the moment to subscribe without losing any step.
  const progress = ben.listen("/topic/import/{pid}", pid)
  const places = ben.listen("/topic/queue/{pid}", pid)
  await ben.settled()
  await as("ann", "POST", `/api/ontology/warm/${pid}`)
  // Only the last message is compared, since how many come before it depends on how long the
  // import takes.
  await expect.poll(() => progress.at(-1)).toMatchObject({ type: "IMPORT_COMPLETED", filename: "new.ofn" })
  expect(places.at(-1)).toMatchObject({ status: "COMPLETED", totalInQueue: 0 })
  expect(figures.at(-1)).toMatchObject({ queueStats: { activeImports: 0, queuedImports: 0 } })

  const project = { workspaceId: "lab", name: "Private", shareWith: null }
  const id = (await as("ann", "POST", "/api/projects", project)).body.project.projectId
  // For Cleo the project comes into her list here, which she is told as PROJECT_CREATED. The new
  // role changes her rights, the rename changes neither rights nor visibility and is not told, and
  // the deletion is the third message.
  await as("ann", "POST", `/api/projects/${id}/members`, { email: "cleo@x.org", role: "VIEWER" })
  await as("ann", "PATCH", `/api/projects/${id}/members/cleo/role`, { role: "EDITOR" })
  await as("ann", "PATCH", `/api/projects/${id}/rename`, { name: "Still private" })
  await as("ann", "DELETE", `/api/projects/${id}`)
  await expect.poll(() => toCleo).toHaveLength(3)
  const [created, promoted, deleted] = ["PROJECT_CREATED", "PROJECT_RIGHTS_CHANGED", "PROJECT_DELETED"].map(
    type => ({ type, projectId: id }),
  )
  expect(toCleo).toEqual([created, promoted, deleted])
  // An administrator of the workspace sees that it exists, and gets a role when it is shared.
  expect(toBen).toEqual([created, promoted, deleted])
  // Only the sharing itself gives a notice, with "view" for the role VIEWER. The later change of
  // role adds none.
  expect(shares).toMatchObject([{ sharedByUsername: "ann", fileName: "Private", permission: "view" }])
})

test("a page hears what it says right after it has subscribed", async () => {
  const { pid, openPage } = await annsServer()
  const page = await openPage("ann")
  const presence = page.listen("/topic/presence/{pid}", pid)
  // Nothing is awaited between subscribing and speaking: the server must deal with what one page
  // sends in order, or the page would miss its own arrival.
  page.say("/app/collab/{pid}/presence", pid, { type: "USER_JOINED" })
  await page.settled()
  expect(presence).toHaveLength(1)
})
