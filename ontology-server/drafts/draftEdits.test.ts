/*
 * Tests how private drafts and the shared ontology stay in step when edits, undo, pulls,
 * publications and restarts interleave. One test draws random acts from a seed and checks after
 * every round that the classes and relations found on both sides are declared; the others play out
 * single sequences with known outcomes. Mia works in a draft and Olga in the shared ontology, on a
 * store that some tests close and open again. Plain objects become edits through `readOp` and
 * `applyOps`, and whole states are compared as sorted text.
 */
import { expect, test } from "vitest"
import { nextStepTime } from "../changes/stepTime.ts"
import type { Choice } from "../comparing/settle.ts"
import { applyOps } from "../edits/applyOps.ts"
import { readOp } from "../edits/EditRule.ts"
import { renameEntity } from "../edits/renameEntity.ts"
import { Fields } from "../http/Fields.ts"
import type { Axiom } from "../owl/axioms.ts"
import { citationClass, offeredAnnotationProperties } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { discard, publish, pull } from "./exchange.ts"
import { restore } from "./restore.ts"
import { mia, newDraftStore, olga } from "./testDraftStore.ts"

const x = (name: string) => `http://x#${name}`

/**
 * For a `catch`: a refusal is an expected answer to an edit that makes no sense, whereas whatever
 * else is thrown goes on and fails the test.
 */
function unlessRefused(error: unknown): void {
  if (!(error instanceof Refusal)) throw error
}

/** In any order, also within an axiom where that means nothing. */
const textOf = (axiom: unknown) =>
  JSON.stringify(axiom, (_, value) => (Array.isArray(value) ? value.toSorted() : value))
/**
 * Sorted, so that two ontologies count as equal when they say the same, in whatever order their
 * axioms come.
 */
const said = ({ ontology }: OpenOntology) => [...ontology.axioms()].map(textOf).sort()

/** A class, relation or individual of a handful is made, changed, used or deleted. */
function randomEdit(oneOf: <Item>(items: readonly Item[]) => Item): object {
  // Both are drawn on their own from five names, so they can be the same, and a class can be made
  // twice or used after its deletion. With so few names the edits of both users keep meeting.
  const [iri, target] = [x(oneOf([..."ABCDE"])), x(oneOf([..."ABCDE"]))]
  const property = x("p")
  return oneOf([
    { type: "createClass", iri, label: "new", parent: target },
    { type: "deleteClass", iri },
    { type: "addSubClassOf", iri, target },
    { type: "deleteSubClassOf", iri, target },
    { type: "addDisjointWith", iri, target },
    { type: "updateClassLabel", iri, label: oneOf(["one", "two"]) },
    { type: "createObjectProperty", iri: property, label: "p" },
    { type: "deleteObjectProperty", iri: property },
    { type: "addObjectRestriction", iri, axiomType: "SubClassOf", property, restrictionType: "some", target },
    { type: "createIndividual", iri: x("i"), label: "i", classIri: iri },
    { type: "deleteIndividual", iri: x("i") },
  ])
}

// The seed decides all random draws and stands in the title, so the acts of a failing run can be
// drawn again.
test.each(testSeeds([5, 15, 24, 127, 128, 466]))(
  "undo leads back, restarts change nothing, and whatever is used is declared, whoever deletes what (%s)",
  async seed => {
    const random = randomNumbers(seed)
    // Needs a list that is not empty and numbers from 0 up to, but not including, 1. With the 17
    // acts below, 0.5 gives index 8, the last of the six draft edits.
    const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
    const restart = await newDraftStore(
      "Declaration(Class(<http://x#A>))",
      "Declaration(Class(<http://x#B>))",
    )
    let server = restart()
    // Acts hand these two on to later rounds: `upTo` marks the time up to which a request covers
    // the draft and is empty while none is pending; `merged` is the change set of the last
    // approved request, empty before the first.
    let upTo = ""
    let merged = ""
    // Draws once per call and not per question, so a whole pull or publication gives the same
    // answer to all its conflicts.
    const choices = () => {
      const choice = oneOf<Choice>(["mine", "theirs", "both"])
      return { get: () => choice }
    }
    const edit = async (open: OpenOntology, user: typeof mia) => {
      try {
        if (random() < 0.1) await renameEntity(open, x(oneOf([..."ABCDE"])), x(oneOf([..."ABCDE"])), user)
        else await applyOps(open, [readOp(new Fields(randomEdit(oneOf)))], user)
      } catch (error) {
        // Many edits make no sense.
        unlessRefused(error)
      }
    }
    // Turns the numbers of axioms into text, so that a comparison across a restart does not rest
    // on how they are numbered. The steps stay unsorted, because their order is part of what has
    // to survive.
    const everything = async () => {
      const [draft, shared] = [await server.draft(), await server.shared()]
      const read = (nodes: ReadonlySet<number>) =>
        [...nodes].map(node => textOf(draft.ontology.read(node))).sort()
      const { mine, theirs } = draft.base!
      const steps = [...draft.history.nextUndos(99), ...draft.history.nextRedos(99)].map(({ set }) => set.id)
      return { draft: said(draft), shared: said(shared), mine: read(mine), theirs: read(theirs), steps }
    }

    // Repeated entries are weights: 3 of 17 acts edit the shared ontology and 6 the draft, so
    // about half of the rounds make something for the other 8 to work on.
    const acts: readonly (() => Promise<unknown>)[] = [
      ...Array.from({ length: 3 }, () => async () => edit(await server.shared(), olga)),
      ...Array.from({ length: 6 }, () => async () => edit(await server.draft(), mia)),
      async () => pull(await server.draft(), choices(), mia),
      async () => {
        await publish(await server.draft(), choices(), { author: mia, label: "Publish", isByAuthor: true })
        expect(said(await server.draft())).toEqual(said(await server.shared()))
      },
      async () => {
        // A request needs changes of the draft's own. Mia can go on editing in the rounds before
        // the next act approves it with this time.
        if ((await server.draft()).base!.mine.size > 0) upTo = nextStepTime()
      },
      async () => {
        if (upTo === "") return
        const note = { author: mia, label: "Approve", isByAuthor: false, upTo, request: upTo }
        const change = await publish(await server.copy(upTo), choices(), note)
        // When publishing yields no change set, `merged` keeps pointing at the earlier one.
        if (change && "changeSetId" in change) merged = change.changeSetId
        upTo = ""
      },
      async () => {
        const open = await server.shared()
        const entry = open.history.get(merged)
        if (!entry) return
        // Drawn repeatedly, this act switches the same publication off and on again: once
        // something of it is undone, the next turn is a redo.
        const type = entry.undone.size > 0 ? "redo" : "undo"
        const later = await open.changesSince(type, entry)
        await open.step(type, entry, await open.contentOf(entry), { user: olga, later })
        // Others have changed the same since.
        if (random() < 0.5) await restore(await server.draft(), entry, mia).catch(unlessRefused)
      },
      async () => {
        // Happens about four times in a run, 250 / 17 × 0.3 ≈ 4.4, so that drafts can grow long in
        // between.
        if (random() < 0.3) await discard(await server.draft(), mia)
      },
      async () => {
        // Has to be read before closing. The other acts look up `server` when they run, so they go
        // on with the reopened one.
        const before = await everything()
        await server.close()
        server = restart()
        expect(await everything()).toEqual(before)
      },
      async () => {
        const open = await server.draft()
        const before = said(open)
        // Returns the step it took, or undefined at the end of the history, which stops the undo
        // loop below. Nothing may be skipped: a step that the draft offers has to apply in full.
        const step = async (type: "undo" | "redo") => {
          const [next] = type === "undo" ? open.history.nextUndos(1) : open.history.nextRedos(1)
          if (next)
            expect(await open.step(type, next, await open.contentOf(next), { user: mia })).toMatchObject({
              skipped: [],
            })
          return next
        }
        // Counting limits the redos to what was undone here; a step that had been undone earlier
        // would otherwise come back too and spoil the comparison.
        let count = 0
        while (await step("undo")) count++
        // With all its steps undone, a draft has no changes of its own left.
        expect(open.base!.mine.size).toBe(0)
        while (count-- > 0) await step("redo")
        expect(said(open)).toEqual(before)
      },
    ]
    for (let round = 0; round < 250; round++) {
      await oneOf(acts)()
      // Both sides are checked after each act, so a failure shows up in the round that caused it.
      // The round and the entity are in the compared values merely to appear in the message.
      for (const { ontology } of [await server.draft(), await server.shared()])
        for (const kind of ["Class", "ObjectProperty"] as const)
          for (const entity of ontology.entities(kind))
            expect([round, entity, ontology.has({ type: "Declaration", kind, entity })]).toEqual([
              round,
              entity,
              true,
            ])
    }
  },
)

test.each([
  [
    "others have deleted",
    { type: "addSubClassOf", iri: x("A"), target: x("B") },
    { type: "deleteClass", iri: x("B") },
  ],
  [
    "others use by now",
    { type: "deleteClass", iri: x("B") },
    { type: "addSubClassOf", iri: x("A"), target: x("B") },
  ],
])("no step of a draft leaves the bare name of what %s", async (_, own, others) => {
  const restart = await newDraftStore("Declaration(Class(<http://x#A>))", "Declaration(Class(<http://x#B>))")
  const server = restart()
  const edit = (open: OpenOntology, user: typeof mia, op: object) =>
    applyOps(open, [readOp(new Fields(op))], user)
  const draft = await server.draft()
  await edit(draft, mia, own)
  await edit(draft, mia, { type: "updateClassLabel", iri: x("A"), label: "a" })
  // The list is read once, before the first undo: the label change comes first, then the edit that
  // will clash with what others do.
  for (const next of draft.history.nextUndos(2))
    await draft.step("undo", next, await draft.contentOf(next), { user: mia })
  await edit(await server.shared(), olga, others)
  const redos = async ({ draft }: typeof server) =>
    (await draft()).history.nextRedos(9).map(({ set }) => set.label)
  // Redoing the other step would leave A below a class B that is no longer declared, or delete a B
  // that others now use, so it is no longer offered. The label change touches neither and stays.
  expect(await redos(server)).toEqual(["Change label of A"])
  await server.close()
  expect(await redos(restart())).toEqual(["Change label of A"])
})

test("undo in a draft brings nothing back that its author has published", async () => {
  const restart = await newDraftStore(...[..."AB"].map(name => `Declaration(Class(<${x(name)}>))`))
  const server = restart()
  const draft = await server.draft()
  const edit = (op: object) => applyOps(draft, [readOp(new Fields(op))], mia)
  await edit({ type: "addSubClassOf", iri: x("A"), target: x("B") })
  await edit({ type: "deleteClass", iri: x("B") })
  for (const label of ["a", "b", "c"]) await edit({ type: "updateClassLabel", iri: x("A"), label })
  await publish(draft, new Map(), { author: mia, label: "Publish", isByAuthor: true })
  // Five steps were made and up to nine are asked for, so an empty list means that none is left to
  // undo.
  expect((await server.draft()).history.nextUndos(9)).toEqual([])
  await server.close()
  expect((await restart().draft()).history.nextUndos(9)).toEqual([])
})

test("a citation comes back with the pull request that had it", async () => {
  const server = (await newDraftStore("Declaration(Class(<http://x#A>))"))()
  const draft = await server.draft()
  const citation = "urn:citation:A1"
  const added: Axiom[] = [
    { type: "ClassAssertion", individual: citation, class: citationClass },
    {
      type: "AnnotationAssertion",
      subject: citation,
      property: offeredAnnotationProperties[0]!,
      value: { value: "Soup" },
    },
  ]
  await draft.commit({ added, removed: [] }, { user: mia, label: "Insert citation", operations: [] })
  await publish(draft, new Map(), { author: mia, label: "Publish", isByAuthor: true })
  const shared = await server.shared()
  const [entry] = shared.history.nextUndos(1)
  await shared.step("undo", entry!, await shared.contentOf(entry!), { user: olga })
  // The entry is looked up again by its id, after Olga's undo, and restored into the draft rather
  // than into the shared ontology.
  await restore(await server.draft(), shared.history.get(entry!.set.id)!, mia)
  // Lists the axioms that are missing, so a failure names them.
  expect(added.filter(axiom => !draft.ontology.has(axiom))).toEqual([])
})

test("the label of a class that its author has deleted since does not come back with a pull request", async () => {
  const server = (
    await newDraftStore("Declaration(Class(<http://x#A>))", "Declaration(Class(<http://x#B>))")
  )()
  const draft = await server.draft()
  const edit = (op: object) => applyOps(draft, [readOp(new Fields(op))], mia)
  await edit({ type: "updateClassLabel", iri: x("A"), label: "a" })
  await edit({ type: "updateClassLabel", iri: x("B"), label: "b" })
  await publish(draft, new Map(), { author: mia, label: "Publish", isByAuthor: true })
  const shared = await server.shared()
  const [entry] = shared.history.nextUndos(1)
  await shared.step("undo", entry!, await shared.contentOf(entry!), { user: olga })
  await server.draft()
  // Comes after the publication was undone and before it is restored, so the restored content
  // includes a label for a class that Mia no longer has.
  await edit({ type: "deleteClass", iri: x("B") })
  await restore(draft, shared.history.get(entry!.set.id)!, mia)
  const labels = [...draft.ontology.axioms("AnnotationAssertion")]
  // Compares all annotations in the draft: A has its label back, and none is left on the bare name
  // of B.
  expect(labels.map(({ subject }) => subject)).toEqual([x("A")])
})

test("a relation that others have deleted comes back with all that was said with it", async () => {
  const relation = "ObjectPropertyAssertion(<http://x#p> <http://x#i> <http://x#i>)"
  const declarations = [
    "Class(<http://x#A>)",
    "ObjectProperty(<http://x#p>)",
    "NamedIndividual(<http://x#i>)",
  ]
  const server = (await newDraftStore(...declarations.map(each => `Declaration(${each})`), relation))()
  const edit = (open: OpenOntology, user: typeof mia, op: object) =>
    applyOps(open, [readOp(new Fields(op))], user)
  const restriction = { property: x("p"), restrictionType: "some", target: x("A"), axiomType: "SubClassOf" }
  await edit(await server.draft(), mia, { type: "addObjectRestriction", iri: x("A"), ...restriction })
  await edit(await server.shared(), olga, { type: "deleteObjectProperty", iri: x("p") })
  const note = { author: mia, label: "Publish", isByAuthor: true }
  // Answering "mine" throughout keeps Mia's restriction, which needs the relation that Olga has
  // deleted.
  await publish(await server.draft(), { get: () => "mine" }, note)
  // Mia never touched this assertion. It has to return along with the relation that her
  // restriction uses.
  expect([...(await server.shared()).ontology.axioms("ObjectPropertyAssertion")]).toHaveLength(1)
})
