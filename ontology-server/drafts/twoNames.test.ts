/*
 * Checks what becomes of renamed classes when a private draft and the shared ontology come
 * together. On a fresh server with the same three classes Mia edits the draft and Olga the shared
 * ontology; then the two meet by a pull, a publication, or the publication of a reviewed copy.
 * Both sides are compared as one short line of text that leaves labels out. A table holds the
 * plain combinations of edits, and the tests after it walk through longer stories with undoing,
 * reviewing, restoring and very large changes.
 */
import { expect, test } from "vitest"
import { nextStepTime } from "../changes/stepTime.ts"
import type { Choice } from "../comparing/settle.ts"
import { applyOps } from "../edits/applyOps.ts"
import { readOp } from "../edits/EditRule.ts"
import { renameEntity } from "../edits/renameEntity.ts"
import { Fields } from "../http/Fields.ts"
import type { Axiom } from "../owl/axioms.ts"
import { mostAtOnce } from "../owl/PackedChanges.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { axiomsIn } from "../testAxioms.ts"
import { atOnce } from "../timeSlices.ts"
import { pullAnalysis } from "./draftRecords.ts"
import { besideShared, publish, pull } from "./exchange.ts"
import { restore } from "./restore.ts"
import { mia, newDraftStore, olga } from "./testDraftStore.ts"

const x = (name: string) => `http://x#${name}`

const classOf = (name: string) => ({ type: "Declaration", kind: "Class", entity: x(name) }) as const

/**
 * An edit that is still to be made: the table can be written before there is a server, and the
 * same edits run again on each new one.
 */
type Edit = (open: OpenOntology, user: typeof mia) => Promise<unknown>

const rename =
  (name: string, latter: string): Edit =>
  (open, user) =>
    renameEntity(open, x(name), x(latter), user)
/**
 * Goes through `readOp` like a request of the page, so fields that are not given here arrive as
 * empty texts.
 */
const edit =
  (fields: object): Edit =>
  (open, user) =>
    applyOps(open, [readOp(new Fields(fields))], user)
const create = (name: string, parent: string) =>
  edit({ type: "createClass", iri: x(name), label: name, parent: x(parent) })
const remove = (name: string) => edit({ type: "deleteClass", iri: x(name) })
/** The source view only tells what there is instead of what there was. */
const type =
  (name: string, removed: string, latter: string, added: string): Edit =>
  (open, user) =>
    open.commit(
      { removed: [classOf(name), ...axiomsIn(removed)], added: [classOf(latter), ...axiomsIn(added)] },
      {
        user,
        label: "Edit source",
        operations: [{ operationType: "editSource", operationData: {} }],
        forgets: true,
      },
    )

/** Classes by their names, and "A<B" for what is below what; labels do not count. */
function said({ ontology }: OpenOntology): string {
  const short = (iri: unknown) => String(iri).slice(x("").length)
  const textOf = (axiom: Axiom) => {
    if (axiom.type === "Declaration") return short(axiom.entity)
    return axiom.type === "SubClassOf" ? `${short(axiom.subClass)}<${short(axiom.superClass)}` : []
  }
  // An empty list vanishes in `flatMap`, which drops all other axioms. Sorting makes the text
  // independent of their order, and as nothing is made unique, a class that is listed twice shows
  // up twice.
  return [...ontology.axioms()].flatMap(textOf).sort().join(" ")
}

/** Classes A, B and U, which is below A. */
async function newServer() {
  const classes = ["A", "B", "U"].map(name => `Declaration(Class(<${x(name)}>))`)
  // The call at the end starts the one server that a test needs.
  return (await newDraftStore(...classes, `SubClassOf(<${x("U")}> <${x("A")}>)`))()
}

interface Case {
  readonly mine: readonly Edit[]
  readonly theirs: readonly Edit[]
  /** Whatever is chosen, or by choice. */
  readonly result: string | Readonly<Record<Choice, string>>
  /** What a pull shows of both in a conflict. */
  readonly texts?: readonly [mine: string | undefined, theirs: string | undefined]
}

/**
 * A plain text as result means that the choice must not matter. In the first case U<A becomes U<R
 * in the draft, and New, which Olga put below A, has to follow to R. In the exchange A goes by way
 * of T, so that no two classes share a name on the way; the former A is B at the end, with U and
 * New below it. Where the results differ by choice, "both" keeps a renamed class against its
 * deletion, and the draft's name against another new one.
 */
const cases: Readonly<Record<string, Case>> = {
  "renamed here, used there": {
    mine: [rename("A", "R")],
    theirs: [create("New", "A")],
    result: "B New New<R R U U<R",
  },
  "renamed there, used here": {
    mine: [create("New", "A")],
    theirs: [rename("A", "R")],
    result: "B New New<R R U U<R",
  },
  "renamed in the text": {
    mine: [type("A", "SubClassOf(:U :A)", "R", "SubClassOf(:U :R) SubClassOf(:R :B)")],
    theirs: [create("New", "A")],
    result: "B New New<R R R<B U U<R",
  },
  "two that have exchanged their names": {
    mine: [rename("A", "T"), rename("B", "A"), rename("T", "B")],
    theirs: [create("New", "A")],
    result: "A B New New<B U U<B",
  },
  "renamed on both sides": {
    mine: [rename("A", "R"), create("New", "R")],
    theirs: [rename("A", "S")],
    result: { mine: "B New New<R R U U<R", theirs: "B New New<S S U U<S", both: "B New New<R R U U<R" },
    texts: ["Renamed to R\nClass: R", "Renamed to S\nClass: S"],
  },
  "renamed here, deleted there": {
    mine: [rename("A", "R")],
    theirs: [remove("A")],
    result: { mine: "B R U U<R", theirs: "B U", both: "B R U U<R" },
    texts: ["Renamed to R\nClass: R\nU SubClassOf R", undefined],
  },
  "deleted here, renamed there": {
    mine: [remove("A")],
    theirs: [rename("A", "R")],
    result: { mine: "B U", theirs: "B R U U<R", both: "B R U U<R" },
    texts: [undefined, "Renamed to R\nClass: R\nU SubClassOf R"],
  },
  "the new name was given to something else there": {
    mine: [rename("A", "R")],
    theirs: [create("R", "B")],
    result: { mine: "B R U U<R", theirs: "A B R R<B U U<A", both: "B R R<B U U<R" },
    texts: ["Renamed to R\nClass: R", 'R SubClassOf B\nR rdfs:label "R"\nClass: A'],
  },
  "the new name was given to something else here": {
    mine: [create("R", "B")],
    theirs: [rename("A", "R")],
    result: { mine: "A B R R<B U U<A", theirs: "B R U U<R", both: "B R R<B U U<R" },
    texts: ['R SubClassOf B\nR rdfs:label "R"\nClass: A', "Renamed to R\nClass: R"],
  },
}

test.each(Object.entries(cases))("%s", async (_, { mine, theirs, result, texts }) => {
  // The edits and the exchange alter both sides, so each of the six combinations of choice and
  // direction gets its own server.
  for (const choice of ["mine", "theirs", "both"] as const)
    for (const isPublished of [false, true]) {
      const server = await newServer()
      const [draft, shared] = [await server.draft(), await server.shared()]
      // One after the other, as later edits use the names that earlier ones have made.
      for (const make of mine) await make(draft, mia)
      for (const make of theirs) await make(shared, olga)
      // Has to be asked before the exchange, while the two sides still differ.
      const { conflicts } = atOnce(pullAnalysis(besideShared(draft)))
      // A case without `texts` must show no conflict, and one with them exactly one.
      expect(conflicts.map(({ yourAxioms, publicAxioms }) => [yourAxioms, publicAxioms])).toEqual(
        texts ? [texts] : [],
      )
      // Gives the same answer whatever it is asked about.
      const chosen = { get: () => choice }
      // A publication changes the shared ontology, and the draft then has to catch up. A pull
      // changes the draft alone, which is why the shared one is compared only after publishing.
      if (isPublished) {
        await publish(draft, chosen, { author: mia, label: "Publish", isByAuthor: true })
        await draft.catchUp()
      } else await pull(draft, chosen, mia)
      const expected = typeof result === "string" ? result : result[choice]
      // The choice stands on both sides so that a failure tells which one it was.
      expect([choice, said(draft)]).toEqual([choice, expected])
      if (isPublished) expect([choice, said(shared)]).toEqual([choice, expected])
    }
})

test("a renamed class that others delete, and then take that back, is there once", async () => {
  for (const isPublished of [false, true]) {
    const server = await newServer()
    const [draft, shared] = [await server.draft(), await server.shared()]
    await rename("A", "R")(draft, mia)
    await remove("A")(shared, olga)
    // Choosing "mine" keeps R, with U below it, though Olga has deleted that class under its old
    // name A.
    await pull(draft, { get: () => "mine" }, mia)
    expect(said(draft)).toBe("B R U U<R")
    const [deletion] = shared.history.nextUndos(1)
    // Brings A and U<A back for everybody. The draft has the same class as R, so the next exchange
    // must not put an A beside it.
    await shared.step("undo", deletion!, await shared.contentOf(deletion!), { user: olga })
    await create("New", "A")(shared, olga)
    const both = { get: () => "both" as const }
    if (isPublished) {
      await publish(draft, both, { author: mia, label: "Publish", isByAuthor: true })
      await draft.catchUp()
      expect(said(shared)).toBe("B New New<R R U U<R")
    } else await pull(draft, both, mia)
    expect(said(draft)).toBe("B New New<R R U U<R")
  }
})

test.each(["mine", "theirs"] as const)(
  "a reviewer decides about the names of a class whose old one its author has given to another one (%s)",
  async choice => {
    const server = await newServer()
    const [draft, shared] = [await server.draft(), await server.shared()]
    // The order matters: A has to be free before B can take it. From here on "A" means another
    // class in the draft than in the shared ontology.
    for (const make of [rename("A", "R"), rename("B", "A")]) await make(draft, mia)
    await rename("A", "S")(shared, olga)
    await draft.settled()
    // Taken after the draft has settled; the copy below reaches up to this time.
    const upTo = nextStepTime()
    const note = { author: mia, label: "Approve", isByAuthor: false, upTo, request: upTo }
    const chosen = { get: () => choice }
    // The reviewer publishes a copy, so the choice is not made in the draft itself.
    await publish(await server.copy(upTo), chosen, note)
    const name = choice === "mine" ? "R" : "S"
    // The A in this text is the former B. The class that was A is R or S, and U stands below it.
    expect(said(shared)).toBe(`A ${name} U U<${name}`)
    await draft.catchUp()
    // Catching up leaves the author's own name in place even if the reviewer chose S; only the
    // pull below brings the decision into the draft.
    expect(said(draft)).toBe("A R U U<R")
    await pull(draft, chosen, mia)
    expect(said(draft)).toBe(said(shared))
  },
)

test("exchanged names are taken back and made again only as long as nobody else uses them", async () => {
  const server = await newServer()
  const [draft, shared] = [await server.draft(), await server.shared()]
  for (const make of [rename("A", "T"), rename("B", "A"), rename("T", "B")]) await make(draft, mia)
  await draft.settled()
  const upTo = nextStepTime()
  const note = { author: mia, label: "Approve", isByAuthor: false, upTo, request: upTo }
  // An empty map is enough, as Olga has changed nothing yet and there is nothing to choose.
  await publish(await server.copy(upTo), new Map(), note)
  expect(said(shared)).toBe("A B U U<B")
  const approved = () => shared.history.publications.at(-1)!
  // Hands over what came after the publication, by which the step can tell that a name is in use
  // again.
  const revert = async () => {
    const later = await shared.changesSince("undo", approved())
    const content = await shared.contentOf(approved())
    return shared.step("undo", approved(), content, { user: olga, later })
  }
  // Olga now uses the name B for the former A, so the exchange cannot simply be turned back.
  await create("New", "B")(shared, olga)
  expect((await revert()).skipped.map(({ reason }) => reason)).toEqual(["The old name is in use again."])
  // With New gone, nobody uses the exchanged names any more, and the same revert skips nothing.
  const [creation] = shared.history.nextUndos(1)
  await shared.step("undo", creation!, await shared.contentOf(creation!), { user: olga })
  expect((await revert()).skipped).toEqual([])
  expect(said(shared)).toBe("A B U U<A")
  // This time the original name A is used, which stands in the way of making the exchange again in
  // the draft.
  await create("New", "A")(shared, olga)
  await draft.catchUp()
  await expect(restore(draft, approved(), mia)).rejects.toThrow("The old name is in use again.")
  // The refused restore has left nothing behind: the draft says just what it caught up with.
  expect(said(draft)).toBe("A B New New<A U U<A")
})

test("what others say follows the names of very large changes, too", async () => {
  const server = await newServer()
  const [draft, shared] = [await server.draft(), await server.shared()]
  // One axiom more than `mostAtOnce`, to get past that limit.
  const many = Array.from({ length: mostAtOnce + 1 }, (_, index) => `SubClassOf(:R :B${index})`).join(" ")
  const others = { user: mia, label: "Add", operations: [], forgets: true }
  await rename("A", "R")(draft, mia)
  await draft.commit({ added: axiomsIn(many), removed: [] }, others)
  await draft.settled()
  const upTo = nextStepTime()
  const note = { author: mia, label: "Approve", isByAuthor: false, upTo, request: upTo }
  // Drops "R<B0" and the like, but keeps the class B, which has no digit.
  const isShort = (text: string) => !/B\d/.test(text)
  const saidShortly = () => said(shared).split(" ").filter(isShort).join(" ")
  await create("New", "A")(shared, olga)
  await publish(await server.copy(upTo), new Map(), note)
  expect(saidShortly()).toBe("B New New<R R U U<R")
  // New was made before the publication under the old name, Later after it under the new one; the
  // undo has to bring both back to A.
  await create("Later", "R")(shared, olga)
  const entry = shared.history.publications.at(-1)!
  const later = await shared.changesSince("undo", entry)
  const { skipped } = await shared.step("undo", entry, await shared.contentOf(entry), { user: olga, later })
  expect(skipped).toEqual([])
  // Compared without `isShort`, so this also shows that the many axioms are gone.
  expect(said(shared)).toBe("A B Later Later<A New New<A U U<A")
})
