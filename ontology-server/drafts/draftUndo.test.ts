/*
 * Plays short scripts of edits against a fresh store with one draft and one shared ontology, then
 * compares what both sides say as a line of text. `after` loads `start`, carries out the acts in
 * order as Mia's or Olga's, and returns both texts and `lostRedo`; `said` prints an ontology. The
 * moment of the last request and the list of publications carry over from act to act, so the order
 * of the words is the scenario itself. Each call of `after` builds its own store.
 */
import { expect, test } from "vitest"
import { nextStepTime } from "../changes/stepTime.ts"
import type { Choice } from "../comparing/settle.ts"
import { applyOps } from "../edits/applyOps.ts"
import { readOp } from "../edits/EditRule.ts"
import { renameEntity } from "../edits/renameEntity.ts"
import { Fields } from "../http/Fields.ts"
import { owl, rdfs } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import { takeNamedStep } from "../routes/undo.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { publish, pull } from "./exchange.ts"
import { restore } from "./restore.ts"
import { mia, newDraftStore, olga } from "./testDraftStore.ts"

const x = (name: string) => `http://x#${name}`
const short = (iri: unknown) => String(iri).slice(x("").length)

/** What an ontology says, such as "B<A" and "B:b". */
function said({ ontology }: OpenOntology): string {
  // `flatMap` keeps a string whole and drops an empty array, so other kinds of axiom vanish from
  // the text. The property is not printed: a comment on B would look like its label.
  const textOf = (axiom: ReturnType<typeof ontology.read>) => {
    if (axiom.type === "Declaration") return short(axiom.entity)
    if (axiom.type === "SubClassOf") return `${short(axiom.subClass)}<${short(axiom.superClass)}`
    if (axiom.type !== "AnnotationAssertion") return []
    return `${short(axiom.subject)}:${(axiom.value as { readonly value: string }).value}`
  }
  // Sorting makes the text independent of the order of storage. By character code ":" comes before
  // "<" and that before "_", hence `B B:b B<A B_2`.
  return [...ontology.axioms()].flatMap(textOf).sort().join(" ")
}

const start = "A A:a B B:b B<A C C:c"

/** Does what the words say: "draft label B new" is an edit of Mia's, "label B new" one of Olga's. */
async function after(...acts: readonly string[]) {
  // The sign in a word decides its axiom, and characters 0 and 2 are read, so names and labels in
  // `start` must have one character: "B<A" puts B below A, "B:b" labels B with "b".
  const text = start
    .split(" ")
    .map(each =>
      each.includes(":")
        ? `AnnotationAssertion(rdfs:label <${x(each[0]!)}> "${each[2]}")`
        : each.includes("<")
          ? `SubClassOf(<${x(each[0]!)}> <${x(each[2]!)}>)`
          : `Declaration(Class(<${x(each)}>))`,
    )
  const server = (await newDraftStore(...text))()
  const shared = await server.shared()
  // Set by `raise` and read by `approve`, which therefore needs a `raise` earlier in the script. A
  // second `raise` replaces the first.
  let upTo = ""
  // Looked up when used, as a script may publish more than once. `revert` and `restore` take the
  // latest publication and count on there being one.
  const published = () => shared.history.publications.at(-1)!
  for (const act of acts) {
    const draft = await server.draft()
    const words = act.split(" ")
    // The first word picks side and user together; what follows is read alike, so "draft label B
    // new" and "label B new" both give `label`, `B` and `new`. After `approve`, `publish` and
    // `pull` the second word is the choice, used for whichever class is in conflict.
    const [open, user] = words[0] === "draft" ? [draft, mia] : [shared, olga]
    const [what, name = "", value = ""] = words[0] === "draft" ? words.slice(1) : words
    const edit = (op: object) => applyOps(open, [readOp(new Fields({ iri: x(name), ...op }))], user)
    const choices = { get: () => name as Choice }
    if (what === "label") await edit({ type: "updateClassLabel", label: value })
    else if (what === "unlabel") await edit({ type: "deleteAnnotation", property: rdfs("label"), value })
    else if (what === "create")
      await edit({ type: "createClass", label: name.toLowerCase(), parent: x(value) })
    else if (what === "move") {
      // To give up the old place, the operation must name the class above, so that is looked up
      // first. A has none in `start` and gives up `owl:Thing` instead.
      const above = open.ontology.find("SubClassOf", "subClass", x(name))[0]?.superClass
      const old = { type: "deleteSubClassOf", iri: x(name), target: String(above ?? owl("Thing")) }
      const latter = { type: "addSubClassOf", iri: x(name), target: x(value) }
      const ops = [old, latter].map(op => readOp(new Fields(op)))
      await applyOps(open, ops, user)
    } else if (what === "delete") await edit({ type: "deleteClass" })
    else if (what === "rename") await renameEntity(open, x(name), x(value), user)
    else if (what === "undo" || what === "redo") {
      // Just the acting user's steps count, so Olga's "undo" passes over what Mia has approved.
      // With no such step left, the act does nothing.
      const [next] = open.history.next(what, id => id === user.id)
      if (next) await takeNamedStep(open, what, next.set.id, { user })
    } else if (what === "raise") {
      await draft.settled()
      upTo = nextStepTime()
    } else if (what === "approve") {
      // Publishes a copy of the draft as it was at `upTo`, so what Mia has edited since stays out
      // of it. `publish` below takes the live draft instead.
      const note = { author: mia, label: "Approve", isByAuthor: false, upTo, request: upTo }
      await publish(await server.copy(upTo), choices, note)
    } else if (what === "publish")
      await publish(draft, choices, { author: mia, label: "Publish", isByAuthor: true })
    else if (what === "pull") await pull(draft, choices, mia)
    else if (what === "revert") await takeNamedStep(shared, "undo", published().set.id, { user }, true)
    else if (what === "restore") await restore(draft, published(), mia).catch(unlessRefused)
    else throw new Error(`Nobody can ${act}.`)
  }
  const draft = await server.draft()
  return { draft: said(draft), shared: said(shared), lostRedo: draft.lostRedo }
}

/**
 * Lets a refused `restore` pass, so that a script can show what the draft says afterwards. Other
 * errors still fail the test.
 */
function unlessRefused(error: unknown): void {
  if (!(error instanceof Refusal)) throw error
}

test.each([
  ["draft label B first", "draft label B second", "A A:a B B:first B<A C C:c"],
  ["draft rename B X", "draft rename X Y", "A A:a C C:c X X:b X<A"],
  ["draft create N B", "draft rename N M", "A A:a B B:b B<A C C:c N N:n N<B"],
  ["draft label B first", "draft delete B", "A A:a B B:first B<A C C:c"],
])("after “%s” is approved, undo takes back “%s” as a whole", async (before, later, expected) => {
  // The `raise` stands between both edits, so the request holds the first alone. In the first row
  // others get "first" while the draft says "second"; the undo takes the draft back to "first",
  // hence one expected text for both sides.
  const acts = [before, "draft raise", later, "approve mine", "draft undo"]
  expect(await after(...acts)).toEqual({ draft: expected, shared: expected })
})

// A redo works on the present state. In the first row N came below B while the renaming was
// undone, so the redo has to take N along to `N<X`. Where others relabelled or deleted B
// meanwhile, their change stays.
test.each([
  ["draft rename B X", "create N B", "A A:a C C:c N N:n N<X X X:b X<A"],
  ["draft label B mine", "label B theirs", "A A:a B B:theirs B<A C C:c"],
  ["draft rename B X", "delete B", "A A:a C C:c"],
  ["draft create N B", "rename B X", "A A:a C C:c N N:n N<X X X:b X<A"],
])("“%s” is made again on what others say since: %s", async (own, others, expected) => {
  expect((await after(own, "draft undo", others, "draft redo")).draft).toBe(expected)
})

test("what takes a step back that no longer fits what others say has a name in the undo menu", async () => {
  const b = rdfs("label")
  const server = (
    await newDraftStore(`Declaration(Class(<${x("B")}>))`, `AnnotationAssertion(rdfs:label <${x("B")}> "b")`)
  )()
  const [draft, shared] = [await server.draft(), await server.shared()]
  const edit = (open: OpenOntology, op: object) =>
    applyOps(open, [readOp(new Fields({ iri: x("B"), property: b, ...op }))], mia)
  // These two edits cancel each other out, but leave steps to undo. The next edit, by others,
  // replaces the very "b" that the last step has added.
  await edit(draft, { type: "deleteAnnotation", value: "b" })
  await edit(draft, { type: "addAnnotation", value: "b" })
  await edit(shared, { type: "updateAnnotation", oldValue: "b", value: "theirs" })
  const { history } = await server.draft()
  // Nine are asked for and two come. What others did stands first, as the own step fits again only
  // once "theirs" is back to "b".
  expect(history.nextUndos(9).map(({ set }) => set.label)).toEqual([
    "Changed by others",
    "Add annotation to B",
  ])
})

test("whoever has undone what others have changed before is told why there is nothing to redo", async () => {
  const { lostRedo, draft } = await after("draft label B mine", "label B theirs", "draft undo")
  expect([draft, lostRedo]).toEqual(["A A:a B B:theirs B<A C C:c", "“theirs” was changed since."])
  // The first undo takes back the label of C, the second that of B, where the redo is lost. The
  // redo after that must not wipe the message.
  const acts = ["draft label B mine", "draft label C mine", "label B theirs", "draft undo", "draft undo"]
  expect((await after(...acts, "draft redo")).lostRedo).toBe("“theirs” was changed since.")
  const renamed = ["draft rename B X", "draft raise", "delete B", "approve theirs", "draft undo"]
  expect((await after(...renamed)).lostRedo).toBe("“B” no longer exists.")
  expect((await after("draft label B mine", "label C new", "draft undo")).lostRedo).toBeUndefined()
})

test("a label is not made again beside the one that others have given meanwhile", async () => {
  // B has no label when Mia gives it one, so her step replaces nothing and its redo would miss
  // nothing. Without a look at the labels of now, B would end with "mine" and "theirs" side by
  // side.
  const acts = ["unlabel B b", "draft label B mine", "draft undo", "label B theirs", "draft redo"]
  expect((await after(...acts)).draft).toBe("A A:a B B:theirs B<A C C:c")
})

// `before` ends in an approval that keeps a class others have deleted; the last "undo" is Olga's
// and takes that deletion back. In the first row the class lives on as X by then, so no B with the
// same label may appear beside it.
test.each([
  ["renamed", ["draft rename B X", "draft raise", "delete B"], [], "A A:a C C:c X X:b X<A"],
  [
    "kept under its old name",
    ["draft label B new", "draft raise", "rename B Y", "delete Y"],
    [],
    "A A:a B B:new B<A C C:c",
  ],
  [
    "given the old name of another one",
    ["draft rename B X", "draft rename C B", "draft raise", "delete C"],
    [],
    "A A:a B B:c X X:b X<A",
  ],
  [
    "brought back and renamed later",
    ["draft label B new", "draft raise", "delete B"],
    ["draft rename B Y", "draft raise", "approve mine"],
    "A A:a C C:c Y Y:new Y<A",
  ],
])(
  "what a draft has %s does not come twice when others take back that they deleted it",
  async (_, before, later, expected) => {
    expect((await after(...before, "approve mine", ...later, "undo")).shared).toBe(expected)
  },
)

// Together the two moves would put A below C and C below A, a circle. So "both" ends like "mine"
// here, with `A<C` alone.
test.each([
  ["mine", "A<C B B:b B<A C C:c"],
  ["both", "A<C B B:b B<A C C:c"],
  ["theirs", "B B:b B<A C C:c C<A"],
])("of two classes that were moved below each other one stays where it was: %s", async (choice, expected) => {
  const acts = ["draft move A C", "draft raise", "move C A", `approve ${choice}`]
  expect((await after(...acts)).shared).toBe(`A A:a ${expected}`)
})

// In the draft C has taken the name of the deleted B. A label that others gave to C goes to its
// new name, and the old B stays away. A label they gave to B makes "theirs" keep the old B, which
// becomes B_2 since its name is taken.
test.each([
  ["is that one with all that others say of it", "label C new", "A A:a B B:new"],
  [
    "leaves the deleted one a name of its own when that is kept",
    "label B new",
    "A A:a B B:c B_2 B_2:new B_2<A",
  ],
])("what got the name of a deleted class %s", async (_, others, expected) => {
  const { shared } = await after(
    "draft delete B",
    "draft rename C B",
    others,
    "draft raise",
    "approve theirs",
  )
  expect(shared).toBe(expected)
})

test.each([
  ["label C new", "A A:a X X:new"],
  ["label B new", "A A:a B B:new B<A X X:c"],
])("what gets the name that a deleted class had last is not that one: %s", async (others, expected) => {
  const acts = ["draft rename B X", "draft delete X", "draft rename C X", others, "draft pull theirs"]
  expect((await after(...acts)).draft).toBe(expected)
})

test("a name that its class keeps does not go to another one as well", async () => {
  // Others have an X already, so with "theirs" B keeps its name. That stops the second renaming as
  // well: C cannot become B and stays C.
  const acts = ["draft rename B X", "draft rename C B", "create X A", "draft raise", "approve theirs"]
  expect((await after(...acts)).shared).toBe("A A:a B B:b B<A C C:c X X:x X<A")
})

// Labels and places tell the classes apart. In the last row B keeps its name, so the former C
// cannot have it; its own old name belongs to the new C by now, and it ends as B_2 with "c".
test.each([
  [
    "had its name when a request was approved",
    ["draft delete B", "draft rename C B", "draft create C A", "draft raise", "draft label C own"],
    ["approve mine", "rename C X", "draft pull mine"],
    "A A:a B B:c X X:own X<A",
  ],
  [
    "has the old name of one that its draft had kept",
    ["draft rename B X", "delete B", "draft pull mine", "undo", "draft create B A"],
    ["draft label B new", "draft pull theirs"],
    "A A:a B B:new B<A C C:c X X:b X<A",
  ],
  [
    "has the name of one that gives way to others",
    ["draft rename B X", "draft rename C B", "create X A", "draft create C A"],
    ["draft pull theirs"],
    "A A:a B B:b B<A B_2 B_2:c C C:c C<A X X:x X<A",
  ],
])("a class stays another one than that which %s", async (_, before, later, expected) => {
  expect((await after(...before, ...later)).draft).toBe(expected)
})

test("a class that the draft had renamed before it was deleted comes back whole when others keep it", async () => {
  const acts = ["draft rename A X", "draft rename B Y", "draft delete Y", "move C B", "draft pull theirs"]
  expect((await after(...acts, "draft undo")).draft).toBe("A A:a B B:b B<A C C:c C<B")
})

test("what a reviewer has left as others have it is not known to the draft by the name of another class", async () => {
  // In the result B is the former C, B_2 the old B as others have it, C the first N after its
  // renaming, and N the class made last, below the former C.
  const own = ["draft delete B", "draft rename C B", "draft create N A", "label B theirs", "draft raise"]
  const acts = [...own, "draft rename N C", "approve theirs", "draft create N B", "draft pull theirs"]
  expect((await after(...acts)).draft).toBe("A A:a B B:c B_2 B_2:theirs B_2<A C C:n C<A N N:n N<B")
})

test("names that were passed on are known when a reviewer leaves another one as others have it", async () => {
  // Names move on in a chain: A becomes X, B becomes A, C becomes M. The revert gives others the
  // old names back while the draft restores the new ones, so "label A own" is about the former B,
  // which must stay below X.
  const renamed = ["draft rename A X", "draft rename B A", "draft rename C M"]
  const restored = ["draft raise", "approve mine", "revert", "draft restore", "draft label A own"]
  const acts = [...renamed, ...restored, "rename C O", "draft raise", "approve theirs", "draft pull both"]
  expect((await after(...acts)).draft).toBe("A A:own A<X M M:c X X:a")
})

test("what takes the place of a deleted class with the same name does not melt with it when others rename that", async () => {
  // The draft's new X has the label "x" and stands below C; the published one had "b" and stood
  // below A. When the revert renames that to B, the new one gets the name too, but keeps its own
  // label and place.
  const acts = [
    "draft rename B X",
    "draft raise",
    "approve mine",
    "draft delete X",
    "draft create X C",
    "revert",
  ]
  expect((await after(...acts, "draft pull mine")).draft).toBe("A A:a B B:x B<C C C:c")
  expect((await after(...acts, "draft pull mine", "draft undo")).draft).toBe(start)
})

test("a class does not melt with one that comes back from a request and had its name before", async () => {
  // The pull gives up the old B, and the former C keeps that name in the draft. Approving the
  // earlier copy then brings the old B back as X beside it.
  const acts = ["draft rename B X", "draft rename C B", "draft raise", "delete B", "draft pull theirs"]
  const expected = "A A:a B B:c X X:b X<A"
  expect((await after(...acts, "approve mine", "draft pull mine")).draft).toBe(expected)
})

test("a class that has the name of a deleted one keeps it after a pull about others", async () => {
  const own = ["draft delete B", "draft label C own", "delete C", "create C A", "draft rename A B"]
  const acts = [...own, "draft pull mine", "label B theirs", "draft pull theirs"]
  expect((await after(...acts)).draft).toBe("B B:a B_2 B_2:theirs B_2<B C C:own")
})

test("what others have said first, and taken back, goes with a publication that has renamed it", async () => {
  const own = ["draft create N A", "move B C", "draft rename B X", "draft move X C", "draft publish mine"]
  expect((await after(...own, "undo", "revert")).shared).toBe(start)
})

test("all can be undone after a name was given away, to a new class and given away again", async () => {
  // Two classes bear the name B in turn. The second is labelled "b", as `create` lowers the name,
  // and the first has "one", so an undo that hit the wrong class would show.
  const acts = ["label B one", "rename B X", "create B A", "rename B Y"]
  expect((await after(...acts)).shared).toBe("A A:a C C:c X X:one X<A Y Y:b Y<A")
  expect((await after(...acts, ...acts.map(() => "undo"))).shared).toBe(start)
  const others = ["create N A", "rename B X", "delete X", "rename N X"]
  expect((await after(...others, ...others.map(() => "undo"))).shared).toBe(start)
})

test("a class that two have moved alike keeps its place when the one above it is renamed again", async () => {
  const acts = ["draft move C B", "move C B", "rename B X", "undo", "draft raise", "approve mine", "redo"]
  expect((await after(...acts)).shared).toBe("A A:a C C:c C<X X X:b X<A")
})

test("a class that was moved below a deleted one, and elsewhere by others, has one place", async () => {
  const { shared } = await after("draft move C B", "draft raise", "delete B", "move C A", "approve mine")
  expect(shared).toBe("A A:a B B:b B<A C C:c C<B")
})

test("a new class stays whole when a pull renames the one above it", async () => {
  // N was made below B but stands below X after the pull. The undo has to take `N<X` away, and the
  // redo has to put N there again instead of below B.
  const acts = ["draft create N B", "rename B X", "draft pull theirs"]
  expect((await after(...acts, "draft undo")).draft).toBe("A A:a C C:c X X:b X<A")
  expect((await after(...acts, "draft undo", "draft redo")).draft).toBe("A A:a C C:c N N:n N<X X X:b X<A")
})

test.each([
  [
    "gets the names of the draft",
    ["draft create N B"],
    [],
    ["draft rename B X"],
    "A A:a C C:c N N:n N<X X X:b X<A",
  ],
  [
    "is said of what has a new name",
    ["draft label B one"],
    [],
    ["draft rename B X"],
    "A A:a C C:c X X:one X<A",
  ],
  ["leaves what is newer", ["draft label B one"], ["draft label B two"], [], "A A:a B B:two B<A C C:c"],
  ["takes away what has a new name", ["draft unlabel B b"], [], ["rename B X"], "A A:a C C:c X X<A"],
  ["brings no label without its class", ["draft label B one"], [], ["draft delete B"], "A A:a C C:c"],
])("what is restored %s", async (_, before, meanwhile, later, expected) => {
  // `meanwhile` falls after the request, so it is in the draft but not in what is published,
  // reverted and restored. In "leaves what is newer" the draft says "two" by then, and restoring
  // "one" leaves that alone.
  const acts = [...before, "draft raise", ...meanwhile, "approve mine", "revert", ...later, "draft restore"]
  expect((await after(...acts)).draft).toBe(expected)
})

test("a request that has passed a name on is not reverted after a class has come back below one of both", async () => {
  // The undo brings B back below X, the present name of its parent. From then on `revert` must
  // change nothing, so the expected text is the state just before it.
  const acts = [
    "draft rename A X",
    "draft rename C A",
    "draft raise",
    "delete B",
    "approve mine",
    "undo",
    "revert",
  ]
  expect((await after(...acts)).shared).toBe("A A:c B B:b B<X X X:a")
})

test("nothing is pulled when nothing can be restored", async () => {
  // The label has no class to go to, as the draft has deleted B. `C:c` shows that nothing was
  // pulled on the way, since others say "new".
  const acts = ["draft label B one", "draft raise", "draft delete B", "approve mine", "revert", "label C new"]
  expect((await after(...acts, "draft restore")).draft).toBe("A A:a C C:c")
})

test.each([
  ["comes under its new name", [], "A A:a C C:c X X:b X<A"],
  ["does not come beside what the draft has kept", ["draft rename X Y"], "A A:a C C:c Y Y:b Y<A"],
])("a class that a request had brought back %s when that is restored", async (_, later, expected) => {
  const acts = ["draft label C new", "draft rename B X", "delete B", "draft raise", "approve mine", ...later]
  const { draft } = await after(...acts, "revert", "draft pull mine", "draft restore")
  expect(draft).toBe(expected.replace("C:c", "C:new"))
})

test("a move that was decided against leaves no trace", async () => {
  const acts = ["draft move B C", "draft raise", "delete B", "approve theirs", "undo"]
  expect((await after(...acts)).shared).toBe(start)
})

test("a renaming that was decided against leaves no trace", async () => {
  const acts = ["draft rename B X", "draft raise", "delete B", "approve theirs", "undo"]
  expect((await after(...acts)).shared).toBe(start)
})

test("a renaming that its author has taken back before it was approved is there once", async () => {
  const acts = [
    "draft rename B X",
    "draft raise",
    "draft undo",
    "approve mine",
    "label X new",
    "draft pull theirs",
  ]
  expect((await after(...acts)).draft).toBe("A A:a B B:new B<A C C:c")
})

test("an approved renaming brings no old label back that its author has pulled meanwhile", async () => {
  // The request was made before the pull and still says "b". Approving it must bring the renaming
  // alone, so X has just "new".
  const acts = ["draft rename B X", "draft raise", "label B new", "draft pull theirs", "approve mine"]
  expect((await after(...acts)).draft).toBe("A A:a C C:c X X:new X<A")
})

test.each([
  [
    "others have taken back that they deleted it, and renamed it",
    ["draft rename B X", "delete B", "draft pull mine", "undo", "rename B Y"],
    "A A:a C C:c X X:b X<A",
  ],
  [
    "a request has brought it back",
    ["draft label B new", "draft raise", "delete B", "draft pull mine", "draft rename B X", "approve mine"],
    "A A:a C C:c X X:new X<A",
  ],
])("what a draft has kept is the same when %s", async (_, acts, expected) => {
  // This request settles the class for both sides. Had the draft taken the one that came back for
  // another class, a B or Y would stand beside X.
  const { draft, shared } = await after(...acts, "draft raise", "approve mine")
  expect([draft, shared]).toEqual([expected, expected])
})

test("a class that its author renames otherwise after a request keeps what stands below it", async () => {
  const acts = ["draft rename A X", "draft raise", "draft undo", "draft rename A Y", "approve theirs"]
  expect((await after(...acts, "label B new", "draft pull theirs")).draft).toBe("B B:new B<Y C C:c Y Y:a")
})
