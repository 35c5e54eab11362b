/*
 * Checks that a draft keeps its own changes apart from what everybody shares, and that both come
 * back from disk. The first test plays random edits, undos, saves and restarts on the store and on
 * three plain sets, `shared`, `draft` and `base`, and compares them after each round. The others
 * take fixed cases: changes of many thousand axioms, a log deleted under an open draft, and a copy
 * beside the draft it was made from.
 */
import { rm } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import type { Axiom } from "../owl/axioms.ts"
import { rdfs } from "../owl/vocabulary.ts"
import { desktopUser } from "../projects/User.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import type { Draft } from "./Draft.ts"
import { newDraftStore } from "./testDraftStore.ts"

const declared = (name: string): Axiom => ({ type: "Declaration", kind: "Class", entity: `http://x#${name}` })
const names = [..."ABCDEF"]
const note = { user: desktopUser, label: "Edit", operations: [] }

type Stated = ReadonlySet<string>
const statedBy = ({ ontology }: Pick<OpenOntology, "ontology">): Stated =>
  new Set(names.filter(name => ontology.has(declared(name))))
/** The names that only one of the two has. */
const difference = (one: Stated, other: Stated): Stated =>
  new Set(names.filter(name => one.has(name) !== other.has(name)))
/**
 * Turns the numbers that a draft keeps for its changes back into names. A number that belongs to
 * none of the six gives `undefined`, which makes the comparison fail.
 */
const namesOf = ({ ontology }: OpenOntology, numbers: ReadonlySet<number>) =>
  new Set([...numbers].map(node => names.find(name => ontology.table.find(declared(name)) === node)))

test.each(testSeeds([7]))(
  "a draft keeps what it began with and its own changes apart from everybody else's, whatever restarts come (%s)",
  async seed => {
    const random = randomNumbers(seed)
    const restart = await newDraftStore("Declaration(Class(<http://x#A>))")
    let server = restart()
    let shared: Stated = new Set("A")
    let draft = shared
    let base = shared
    const toggled = (stated: Stated, name: string): Stated => difference(stated, new Set([name]))
    const toggle = async (open: OpenOntology, name: string) => {
      const axiom = declared(name)
      const isStated = open.ontology.has(axiom)
      return open.commit({ added: isStated ? [] : [axiom], removed: isStated ? [axiom] : [] }, note)
    }
    for (let round = 0; round < 300; round++) {
      const name = names[Math.floor(random() * names.length)]!
      // One number picks the act: below 0.35 an edit for everybody, below 0.5 a restart, below
      // 0.55 a save, and otherwise the draft. There 0.6 means an undo, but becomes an edit when
      // there is nothing to undo.
      const act = random()
      if (act < 0.35) {
        await toggle(await server.shared(), name)
        shared = toggled(shared, name)
      } else if (act < 0.5) {
        await server.close()
        server = restart()
      } else if (act < 0.55) await (await server.shared()).save()
      // Without changes of its own, a draft follows.
      if (difference(draft, base).size === 0) draft = base = shared
      if (act >= 0.55) {
        const open = await server.draft()
        const [next] = open.history.nextUndos(1)
        if (act < 0.75 && next) {
          const { done } = await open.step("undo", next, await open.contentOf(next), { user: desktopUser })
          // What others did to the same class may stand in its way.
          if (done.length > 0) draft = statedBy(open)
        } else {
          await toggle(open, name)
          draft = toggled(draft, name)
        }
      }
      const [open, everybodys] = [await server.draft(), await server.shared()]
      // An edit may have brought the draft back to its base, and then it follows at once. With
      // base {A}, shared {A, B} and a draft {A, C}, taking C out again makes the draft {A, B}.
      if (difference(draft, base).size === 0) draft = base = shared
      expect([statedBy(everybodys), statedBy(open)]).toEqual([shared, draft])
      expect(open.entities.entities("Class").map(name => open.entities.iriOf(name).at(-1))).toEqual(
        [...draft].sort(),
      )
      // Numbers are checked as well as statements: a draft could say the right thing and still
      // count a change to the wrong side.
      expect(namesOf(open, open.base.mine)).toEqual(difference(draft, base))
      expect(namesOf(open, open.base.theirs)).toEqual(difference(shared, base))
    }
  },
)

test("very large changes on both sides come back after a restart, too", async () => {
  const labels = (text: string): Axiom[] =>
    Array.from({ length: 20_000 }, (_, number) => ({
      type: "AnnotationAssertion",
      property: rdfs("label"),
      subject: `http://x#A${number}`,
      value: { value: `${text} ${number}` },
    }))
  const restart = await newDraftStore("Declaration(Class(<http://x#A>))")
  const server = restart()
  const draft = await server.draft()
  await draft.commit({ added: [declared("B")], removed: [] }, note)
  await (await server.shared()).commit({ added: labels("theirs"), removed: [] }, note)
  await draft.commit({ added: labels("mine"), removed: [declared("A")] }, note)
  const seen = ({ ontology, base, entities }: Draft) => [
    ontology.size,
    [base.mine.size, base.theirs.size],
    entities.ownLabel("http://x#A7"),
    statedBy({ ontology }),
  ]
  const before = seen(draft)
  // Own changes are 20,000 labels, B added and A removed, so 20,002; the others made 20,000. The
  // size is left out here and compared only across the restart.
  expect(before.slice(1)).toEqual([[20_002, 20_000], "mine 7", new Set("B")])
  await server.close()
  expect(seen(await restart().draft())).toEqual(before)
})

test("a draft survives the loss of its log", async () => {
  const restart = await newDraftStore("Declaration(Class(<http://x#A>))")
  const server = restart()
  const draft = await server.draft()
  await draft.commit({ added: [declared("B")], removed: [] }, note)
  // The log goes while the draft is open. After the next commit and a restart B must be there too,
  // not just what that commit has changed.
  await rm(join(draft.file.folder, "drafts", "mia", "changes.log"))
  await draft.commit({ added: [declared("C")], removed: [declared("A")] }, note)
  await server.close()
  expect(statedBy(await restart().draft())).toEqual(new Set("BC"))
})

test("a draft survives the loss of its log again and again while somebody only looks at it", async () => {
  const restart = await newDraftStore("Declaration(Class(<http://x#A>))")
  const server = restart()
  const draft = await server.draft()
  await draft.commit({ added: [declared("B")], removed: [] }, note)
  // No commit comes in between, so `renewLog` alone has to bring the log back. The second round
  // deletes the renewed one.
  for (let time = 0; time < 2; time++) {
    await rm(join(draft.file.folder, "drafts", "mia", "changes.log"))
    await draft.renewLog()
  }
  await server.close()
  expect(statedBy(await restart().draft())).toEqual(new Set("AB"))
})

test("a copy of a draft begins no new log for it", async () => {
  const restart = await newDraftStore("Declaration(Class(<http://x#A>))")
  const server = restart()
  const draft = await server.draft()
  await draft.commit({ added: [declared("B")], removed: [] }, note)
  // The copy knows A and B but not C, which is added afterwards. If its `renewLog` wrote a log for
  // the draft, C could be lost; the draft's own call must be the one that counts.
  const copy = await server.copy(draft.updatedAt)
  await draft.commit({ added: [declared("C")], removed: [] }, note)
  await rm(join(draft.file.folder, "drafts", "mia", "changes.log"))
  await copy.renewLog()
  await copy.close()
  await draft.renewLog()
  await server.close()
  expect(statedBy(await restart().draft())).toEqual(new Set("ABC"))
})
