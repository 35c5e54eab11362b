/*
 * Checks that comments typed into the source text survive whatever happens to a draft and to the
 * shared ontology. A comment is a line such as `# A1` above the declaration of class A. The random
 * test keeps sets of such names as a model, lets an act change the server and the model alike, and
 * compares both texts after each round. The later tests fix single situations in which a comment
 * could get lost, doubled or parted from its class, mostly by typing, publishing and then reading
 * the shared text.
 */
import { readFile, rm, truncate } from "node:fs/promises"
import { join } from "node:path"
import { describe, expect, test } from "vitest"
import { applySource, checkSource } from "../edits/editSource.ts"
import type { Axiom } from "../owl/axioms.ts"
import { rdfs } from "../owl/vocabulary.ts"
import { randomNumbers } from "../randomNumbers.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { SourceTexts } from "../store/SourceTexts.ts"
import { nextStepTime } from "../store/stepTime.ts"
import { mia, newDraftStore, olga } from "../store/testDraftStore.ts"
import { saysTheSame } from "../texts/readBack.ts"
import { discard, publish, pull } from "./exchange.ts"
import type { Choices } from "./settle.ts"

const entities = ["A", "B", "C", "D"]
const numbers = ["1", "2", "3"]
const universe = entities.flatMap(entity => numbers.map(number => entity + number))

type Names = ReadonlySet<string>
/**
 * Merges name by name: where mine still agrees with the base, theirs decides, else mine. With base
 * {A1}, mine {} and theirs {A1, B1}, A1 goes because mine took it away, and B1 stays because mine
 * never touched it.
 */
const merge = (base: Names, mine: Names, theirs: Names): Names =>
  new Set(universe.filter(name => (mine.has(name) === base.has(name) ? theirs : mine).has(name)))

/** Types a comment above a class, or takes it away, and gives all that are there then. */
async function toggleComment(
  texts: SourceTexts,
  open: OpenOntology,
  name: string,
  user = mia,
): Promise<Names> {
  const written = await texts.written(open, "functional")
  const line = `# ${name}\n`
  const before = written.bytes.toString()
  // `$&` puts the matched declaration back below the new line. Without a declaration of the class
  // the text would stay as it was, which the next check catches.
  const text = before.includes(line)
    ? before.replace(line, "")
    : before.replace(new RegExp(`^Declaration.Class.*#${name[0]}>`, "m"), `${line}$&`)
  expect(text).not.toBe(before)
  const source = { text, format: "functional", version: open.sourceVersion } as const
  const note = { user, label: "Type", operations: [] }
  await applySource(open, await checkSource(open, written, source), written, note)
  texts.drop(open)
  return commentsIn(text)
}

const commentsIn = (text: string | Buffer): Names =>
  new Set(universe.filter(name => text.includes(`# ${name}\n`)))

test.each([1, 2])(
  "comments of a draft and those of others both stay, whatever is typed, edited, pulled and published (%s)",
  async seed => {
    const random = randomNumbers(seed)
    const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
    const restart = await newDraftStore(...entities.map(entity => `Declaration(Class(<http://x#${entity}>))`))
    let server = restart()
    let texts = new SourceTexts()
    const none: Names = new Set()
    // What the shared text has, what the typing in the draft started from, and what the draft has.
    // `base` counts just while `isTyped` holds, that is, while the draft has changes of its own to
    // comments.
    let [shared, base, draft] = [none, none, none]
    let isTyped = false
    // Keeps base and draft as they were when the request was raised. It outlives `discard`, so
    // approving can still publish comments that the draft has dropped.
    let request: { upTo: string; base: Names; draft: Names } | undefined
    /** The request's text is an earlier one of what is typed now. */
    let isContinued = false

    const edit = async (open: OpenOntology) => {
      const axiom: Axiom = {
        type: "AnnotationAssertion",
        property: rdfs("label"),
        subject: `http://x#${oneOf(entities)}`,
        value: { value: oneOf(numbers) },
      }
      const isStated = open.ontology.has(axiom)
      const changes = { added: isStated ? [] : [axiom], removed: isStated ? [axiom] : [] }
      await open.commit(changes, { user: mia, label: "Edit", operations: [] })
    }
    // Both sides can label the same class differently, which is a conflict, and an undecided one
    // would leave no changes to apply. So all four classes are decided in advance.
    const choices: Choices = new Map(entities.map(entity => [`http://x#${entity}`, "both"]))

    const acts: Record<string, () => Promise<void>> = {
      async typeShared() {
        shared = await toggleComment(texts, await server.shared(), oneOf(universe), olga)
      },
      async type() {
        const now = await toggleComment(texts, await server.draft(), oneOf(universe))
        // The first comment typed fixes the base. `draft` still equals `shared` then, because the
        // round before ended with them the same. An older request has nothing to do with what is
        // typed from now on.
        if (!isTyped) {
          base = draft
          isContinued = false
        }
        isTyped = true
        draft = now
      },
      editShared: async () => edit(await server.shared()),
      edit: async () => edit(await server.draft()),
      // The model stays as it is: undoing takes back axioms, and typed comments must remain.
      async undo() {
        const open = await server.draft()
        const [next] = open.history.nextUndos(1)
        if (next) await open.step("undo", next, await open.contentOf(next), { user: mia })
      },
      async save() {
        await (await server.shared()).save()
      },
      async pull() {
        await pull(await server.draft(), choices, mia)
        if (!isTyped) return
        // The merge needs the old base, so the shared set may replace it only afterwards. A
        // request raised earlier started from another base, hence `isContinued` ends here.
        draft = merge(base, draft, shared)
        base = shared
        isContinued = false
      },
      async publish() {
        await publish(await server.draft(), choices, { author: mia, label: "Publish", isByAuthor: true })
        if (!isTyped) return
        shared = merge(base, draft, shared)
        isTyped = false
        request = undefined
      },
      async raise() {
        await (await server.draft()).settled()
        if (!isTyped) return
        request = { upTo: nextStepTime(), base, draft }
        isContinued = true
      },
      async approve() {
        if (!request) return
        const { upTo } = request
        const note = { author: mia, label: "Approve", isByAuthor: false, upTo, request: "r" }
        // Publishes the draft as it was at `upTo`, so that what was typed after the request stays
        // out.
        await publish(await server.copy(upTo), choices, note)
        shared = merge(request.base, request.draft, shared)
        // The server is asked, because the model does not work out whether the draft has anything
        // left beyond the request.
        isTyped = (await server.draft()).isTyped
        // What was requested is public now and becomes the base of the rest. With {A1} requested
        // and {A1, B1} in the draft, just B1 is still its own: if others remove A1 from the shared
        // text later, publishing does not bring it back.
        if (isContinued) base = request.draft
        request = undefined
      },
      async discard() {
        // Seven of ten calls do nothing, which lets typed comments live through more rounds.
        if (random() < 0.7) return
        await discard(await server.draft(), mia)
        isTyped = false
      },
      // The sets do not change, so all comments in them have to come back from what was stored.
      async restart() {
        await server.close()
        server = restart()
        texts = new SourceTexts()
      },
    }

    for (let round = 0; round < 200; round++) {
      const act = oneOf(Object.keys(acts))
      await acts[act]!()
      if (!isTyped) draft = shared
      for (const [open, expected] of [
        [await server.shared(), shared],
        [await server.draft(), draft],
      ] as const) {
        const text = Buffer.from((await texts.written(open, "functional")).bytes)
        const isTrue = saysTheSame(text, "functional", open.ontology)
        const where = [round, act, open.base ? "draft" : "shared"]
        // Round, act and side stand in both arrays, so that a failure tells where it happened.
        expect([...where, commentsIn(text), isTrue]).toEqual([...where, expected, true])
      }
    }
  },
)

describe("a comment stays above the class that was typed with it", () => {
  const declaration = (name: string) => `Declaration(Class(<http://x#${name}>))`
  const add = (open: OpenOntology, name: string) =>
    open.commit(
      { added: [{ type: "Declaration", kind: "Class", entity: `http://x#${name}` }], removed: [] },
      { user: mia, label: "Add", operations: [] },
    )
  /** Gives what saves the text, so that something else can be done at the same moment. */
  async function typing(open: OpenOntology, name: string, above = /\)\s*$/, tellsVersion = true) {
    const written = await new SourceTexts().written(open, "functional")
    // The default pattern finds the closing parenthesis at the very end of the text, so the class
    // comes last in the ontology. Another `above` puts the class before its match, and `$&` writes
    // the match back.
    const text = written.bytes.toString().replace(above, `# ${name}\n${declaration(name)}\n$&`)
    const version = tellsVersion ? { version: written.sourceVersion } : {}
    const source = { text, format: "functional", ...version } as const
    const checked = await checkSource(open, written, source)
    // The text is read and checked at once, but saved when the caller says so. Whatever happens in
    // between makes it outdated, which some cases below need.
    return () => applySource(open, checked, written, { user: mia, label: "Type", operations: [] })
  }
  const publishAll = (draft: OpenOntology) =>
    publish(draft, new Map(), { author: mia, label: "Publish", isByAuthor: true })
  type Act = (shared: OpenOntology, draft: OpenOntology) => Promise<unknown>

  test.each<readonly [string, Act]>([
    [
      "others have typed one at the same place",
      async (shared, draft) => {
        await (await typing(draft, "A"))()
        await (await typing(shared, "B"))()
        await (await typing(shared, "C"))()
      },
    ],
    [
      "the draft has a new class in the place of one that it does not know yet",
      async (shared, draft) => {
        await add(draft, "New")
        await (await typing(shared, "A"))()
        await draft.catchUp()
        expect(Buffer.from((await draft.text()).bytes).toString()).not.toContain("# A")
        await (await typing(draft, "B"))()
        await (await typing(shared, "C"))()
      },
    ],
    [
      "it was typed between new classes of the draft, and others have some there, too",
      async (shared, draft) => {
        await add(draft, "New1")
        await add(draft, "New2")
        await (await typing(draft, "A", /^.*New2/m))()
        await (await typing(shared, "B"))()
        await (await typing(shared, "C"))()
      },
    ],
    [
      "the draft has had nothing but comments until then",
      async (shared, draft) => {
        await toggleComment(new SourceTexts(), shared, "O1")
        await draft.catchUp()
        await toggleComment(new SourceTexts(), draft, "O2")
        // B goes above the comment O1, while the draft has put O2 between O1 and the declaration
        // of O.
        await (await typing(shared, "B", /^# O1/m))()
        await draft.catchUp()
        await (await typing(draft, "A"))()
        await (await typing(shared, "C"))()
      },
    ],
    [
      "its author types on while the draft is published",
      async (shared, draft) => {
        await (await typing(draft, "A"))()
        // Written before the draft is published and saved while that goes on, so B must neither
        // get lost nor take A with it.
        const save = await typing(draft, "B")
        await Promise.all([save(), publishAll(draft)])
        await (await typing(shared, "C"))()
      },
    ],
    [
      "the draft has pulled classes that others have added",
      async (shared, draft) => {
        await (await typing(draft, "A"))()
        await add(shared, "New")
        await pull(draft, new Map(), mia)
        await (await typing(draft, "B"))()
        await (await typing(shared, "C"))()
      },
    ],
    [
      "programs save texts without their version",
      async (shared, draft) => {
        // Both texts come from the same state, so the second one lacks A. No version tells that it
        // is outdated, and still A must not be lost.
        const saves = [
          await typing(shared, "A", undefined, false),
          await typing(shared, "B", undefined, false),
        ]
        for (const save of saves) await save()
        await (await typing(draft, "C"))()
      },
    ],
    [
      "others type while the draft is pulled",
      async (shared, draft) => {
        await (await typing(draft, "A"))()
        await (await typing(shared, "B"))()
        const save = await typing(shared, "C")
        let saving: Promise<unknown> | undefined
        // By now it has the classes, and not yet the comments.
        draft.onApplied(() => {
          // `??=` starts the save once, even if the draft applies changes several times. If it
          // never started, C would be missing in the end and the case would fail.
          saving ??= save()
        })
        await pull(draft, new Map(), mia)
        await saving
      },
    ],
  ])("when %s", async (_, act) => {
    const server = (await newDraftStore(declaration("O")))()
    const [shared, draft] = [await server.shared(), await server.draft()]
    await act(shared, draft)
    await publishAll(draft)
    const text = Buffer.from((await shared.text()).bytes).toString()
    const lines = text.match(/^(Declaration|#).*/gm)
    expect(lines).toEqual([...new Set(lines)])
    // A match is a comment with the line right below it, so one that was parted from its class
    // fails. Sorting leaves the order of the classes open.
    expect(text.match(/^# [ABC]\n.*/gm)?.toSorted()).toEqual(
      ["A", "B", "C"].map(name => `# ${name}\n${declaration(name)}`),
    )
  })
})

// The draft's label of A and the shared comment B1 both belong between the two declarations. The
// label has to come first, else B1 would stand above a statement about A.
test("what a draft says about one class does not come between the next one and its comment", async () => {
  const server = (
    await newDraftStore("Declaration(Class(<http://x#A>))", "Declaration(Class(<http://x#B>))")
  )()
  const [shared, draft] = [await server.shared(), await server.draft()]
  const label = { type: "AnnotationAssertion", property: rdfs("label"), subject: "http://x#A" } as const
  const changes = { added: [{ ...label, value: { value: "a" } }], removed: [] }
  await draft.commit(changes, { user: mia, label: "Edit", operations: [] })
  await toggleComment(new SourceTexts(), draft, "A1")
  await toggleComment(new SourceTexts(), shared, "B1", olga)
  await publish(draft, new Map(), { author: mia, label: "Publish", isByAuthor: true })
  const text = Buffer.from((await shared.text()).bytes).toString()
  expect(text).toMatch(/"a"\)\n# B1\nDeclaration.*#B>/)
})

test("a kill before the comments of a draft are public leaves them there", async () => {
  const restart = await newDraftStore("Declaration(Class(<http://x#A>))")
  let server = restart()
  const comments = async (open: OpenOntology) => [...commentsIn(Buffer.from((await open.text()).bytes))]
  await toggleComment(new SourceTexts(), await server.draft(), "A1")
  const publishAll = async () =>
    publish(await server.draft(), new Map(), { author: mia, label: "Publish", isByAuthor: true })
  await publishAll()
  const log = join((await server.shared()).file.folder, "changes.log")
  await server.close()
  const text = await readFile(log, "utf8")
  // The search starts before the line break that ends the log. For a log of two lines, "a" and
  // "b", it starts at index 2, finds the break at 1 and gives 2, where the last line begins.
  const lastLine = text.lastIndexOf("\n", text.length - 2) + 1
  expect(text.slice(lastLine)).toContain('"publishes"')
  // Without its last entry the log looks as if the server had died just before writing it.
  // `truncate` counts bytes, which are more than the characters of the string once one of them is
  // not ASCII.
  await truncate(log, Buffer.byteLength(text.slice(0, lastLine)))
  server = restart()
  expect([await comments(await server.shared()), await comments(await server.draft())]).toEqual([[], ["A1"]])
  await publishAll()
  expect(await comments(await server.shared())).toEqual(["A1"])
})

test("a draft can be read and published after somebody has deleted the shared file", async () => {
  const server = (await newDraftStore("Declaration(Class(<http://x#A>))"))()
  const [shared, draft] = [await server.shared(), await server.draft()]
  // Both ontologies are open by now, so reading and publishing have to do without the text that
  // was stored there.
  await rm(join(shared.file.folder, "content"))
  await toggleComment(new SourceTexts(), draft, "A1")
  await publish(draft, new Map(), { author: mia, label: "Publish", isByAuthor: true })
  expect([...commentsIn(Buffer.from((await shared.text()).bytes))]).toEqual(["A1"])
})
