/*
 * Plays random sequences of edits, pulls, publications, requests, reverts and restores on a real
 * store and, step by step, on `Model`, which does the same with plain sets. Each act gives both
 * the same names and choices, and after each round what is stated and what counts as changed on
 * either side must agree. The model also foretells which reverts and restores are turned down. The
 * last test has no model: it edits while a large publication is running and counts classes to show
 * that none is lost.
 */
import { expect, onTestFinished, test } from "vitest"
import { nextStepTime } from "../changes/stepTime.ts"
import type { Choice, Choices } from "../comparing/settle.ts"
import type { Axiom } from "../owl/axioms.ts"
import { rdfs } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { keepLogsShort } from "../testShortLogs.ts"
import { discard, publish, pull } from "./exchange.ts"
import { restore } from "./restore.ts"
import { between, DraftModel, type Names, none, shared, taking, union, without } from "./testDraftModel.ts"
import { mia, newDraftStore, olga } from "./testDraftStore.ts"

const entities = ["A", "B", "C"]
const values = ["1", "2", "3"]
/** What can be stated: three labels of three classes, by names such as "A1". */
const universe = entities.flatMap(entity => values.map(value => entity + value))
const labelled = (name: string): Axiom => ({
  type: "AnnotationAssertion",
  property: rdfs("label"),
  subject: `http://x#${name[0]}`,
  value: { value: name[1]! },
})
const entityOf = (name: string) => name[0]!

/** What an approved request has changed for everybody. */
interface Merged {
  readonly id: string
  readonly changed: Names
  readonly stated: Names
  isUndone: boolean
  isRestored: boolean
  /** What was changed there since it came or went. */
  since: Names
}

/** The same with plain sets: what is shared, one draft, and what the draft knows. */
class Model extends DraftModel {
  shared: Names = none
  merged: Merged | undefined

  /** Which classes need a choice, and what becomes of both sides. */
  settled(mine: Names, base: Names, choices: Choices) {
    const conflicts: string[] = []
    let merged = this.shared
    for (const entity of entities) {
      const names = new Set(universe.filter(name => entityOf(name) === entity))
      const [own, others] = [mine, this.shared].map(side => shared(between(side, base), names)) as [
        Names,
        Names,
      ]
      // What both sides did alike is no conflict. With base {A1}, mine {A2} and shared {A3}, both
      // took A1 away, and A2 stands against A3. Then "mine" leaves A2, "theirs" A3, and "both"
      // leaves A2 and A3, as it takes over just the names that the draft has changed.
      const [onlyMine, onlyTheirs] = [without(own, others), without(others, own)]
      const isConflict = onlyMine.size > 0 && onlyTheirs.size > 0
      if (isConflict) conflicts.push(entity)
      // A choice counts only in a conflict. Otherwise the side that alone did something wins, and
      // when neither did, "theirs" leaves the shared set as it is.
      const choice = isConflict ? choices.get(`http://x#${entity}`) : onlyMine.size > 0 ? "mine" : "theirs"
      if (choice === "mine") merged = taking(merged, names, mine)
      if (choice === "both") merged = taking(merged, own, mine)
    }
    return { conflicts, merged }
  }

  pull(choices: Choices): void {
    // Conflicts are judged by class, so a step on A1 is among those handed to `settle` even if the
    // quarrel was about A2.
    const { conflicts, merged } = this.settled(this.draft, this.base, choices)
    const isDecided = ({ names }: { readonly names: Names }) =>
      [...names].some(name => conflicts.includes(entityOf(name)))
    this.settle(this.shared, merged, [...this.undo, ...this.redo].filter(isDecided))
  }

  /** Others see something else; `changed` may have been changed and changed back. */
  share(stated: Names, changed = between(stated, this.shared)): void {
    if (this.merged) this.merged.since = union(this.merged.since, changed)
    this.shared = stated
  }
}

const namesIn = ({ ontology }: Pick<OpenOntology, "ontology">): Names =>
  new Set(universe.filter(name => ontology.has(labelled(name))))

async function toggle(open: OpenOntology, names: Names, user = mia) {
  const isStated = (name: string) => open.ontology.has(labelled(name))
  const changes = {
    added: [...names].filter(name => !isStated(name)).map(labelled),
    removed: [...names].filter(isStated).map(labelled),
  }
  await open.commit(changes, { user, label: "Edit", operations: [] })
}

const sequences = testSeeds([1, 17, 22, 109, 1018]).map(seed => [seed] as const)
test.each([...sequences, [2, "while the log is packed"] as const])(
  "no axiom is lost or comes from nowhere, whatever is edited, pulled, published, reverted and restored (%s)",
  async (seed, isPacked?: string) => {
    // `keepLogsShort` takes effect at once, and what it returns is run when the test ends.
    if (isPacked) onTestFinished(keepLogsShort())
    const random = randomNumbers(seed)
    const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
    // Both picks may be the same, so a change has one name or two.
    const some = () => new Set([oneOf(universe), oneOf(universe)])
    const restart = await newDraftStore(...entities.map(entity => `Declaration(Class(<http://x#${entity}>))`))
    let server = restart()
    const model = new Model()
    const choices = (): Choices =>
      new Map(entities.map(entity => [`http://x#${entity}`, oneOf<Choice>(["mine", "theirs", "both"])]))

    const acts: Record<string, () => Promise<void>> = {
      async editShared() {
        const names = some()
        await toggle(await server.shared(), names, olga)
        model.share(between(model.shared, names), names)
      },
      async edit() {
        const names = some()
        await toggle(await server.draft(), names)
        model.edit(names)
      },
      async undo() {
        const step = model.undo.pop()
        const open = await server.draft()
        const [next] = open.history.nextUndos(1)
        expect(next !== undefined).toBe(step !== undefined)
        if (!next || !step) return
        const { skipped } = await open.step("undo", next, await open.contentOf(next), { user: mia })
        // Own steps must fit in full here, so the model can simply flip their names.
        expect(skipped).toEqual([])
        model.change(step.names)
        model.redo.push(step)
      },
      async redo() {
        const step = model.redo.pop()
        const open = await server.draft()
        const [next] = open.history.nextRedos(1)
        expect(next !== undefined).toBe(step !== undefined)
        if (!next || !step) return
        const { skipped } = await open.step("redo", next, await open.contentOf(next), { user: mia })
        expect(skipped).toEqual([])
        model.change(step.names)
        model.undo.push(step)
      },
      async pull() {
        const chosen = choices()
        await pull(await server.draft(), chosen, mia)
        model.pull(chosen)
      },
      async publish() {
        const chosen = choices()
        const note = { author: mia, label: "Publish", isByAuthor: true }
        const change = await publish(await server.draft(), chosen, note)
        const { conflicts, merged } = model.settled(model.draft, model.base, chosen)
        // What its author gives up goes from the draft as well.
        if (conflicts.some(entity => chosen.get(`http://x#${entity}`) === "theirs")) model.pull(chosen)
        // Must come after the pull above, which still settles against what others had before this
        // publication.
        model.share(merged)
        if (!change) return
        model.learn(model.undo)
        // The draft's changes are out now, so a waiting request has none left of its own.
        if (model.request) model.request.copy = model.request.base
      },
      async raise() {
        if (between(model.draft, model.base).size === 0) return
        await (await server.draft()).settled()
        model.raise(nextStepTime())
      },
      async approve() {
        const { request } = model
        if (!request) return
        // Like a draft, a copy without changes follows what everybody has, so both its sets move
        // to the present shared ones.
        if (between(request.copy, request.base).size === 0) request.copy = request.base = model.shared
        const chosen = choices()
        const { upTo } = request
        const copy = await server.copy(upTo)
        expect(namesIn(copy)).toEqual(request.copy)
        const note = { author: mia, label: "Approve", isByAuthor: false, upTo, request: "r" }
        const change = await publish(copy, chosen, note)
        const { merged, conflicts } = model.settled(request.copy, request.base, chosen)
        // Has to be worked out before `model.shared` is replaced below, or nothing would seem
        // changed.
        const changed = between(model.shared, merged)
        const id = change && "changeSetId" in change ? change.changeSetId : ""
        const stated = shared(merged, changed)
        model.merged = { id, changed, stated, isUndone: false, isRestored: false, since: none }
        // Set directly and not through `share`, which would enter the approval's own changes in
        // `since` and so make the next revert look blocked.
        model.shared = merged
        const declined = conflicts.filter(entity => chosen.get(`http://x#${entity}`) === "theirs")
        model.learn(request.steps, name => declined.includes(entityOf(name)))
        model.request = undefined
      },
      /** Takes what was approved out again, or puts it back. */
      async revert() {
        const { merged } = model
        if (!merged) return
        const open = await server.shared()
        const entry = open.history.get(merged.id)!
        const type = merged.isUndone ? "redo" : "undo"
        const request = { user: olga, later: await open.changesSince(type, entry) }
        const { done } = await open.step(type, entry, await open.contentOf(entry), request)
        // A revert goes through whole or not at all: one changed name that somebody has touched
        // since is enough to stop it. With changed {A1, B2} and since {B2}, A1 stays as well.
        expect(done.length > 0).toBe(shared(merged.since, merged.changed).size === 0)
        if (done.length === 0) return
        // Flipping the changed names serves both ways, as undo and redo are each other's reverse.
        model.shared = between(model.shared, merged.changed)
        Object.assign(merged, { isUndone: !merged.isUndone, since: none })
      },
      async restore() {
        const { merged } = model
        if (!merged?.isUndone || merged.isRestored) return
        const entry = (await server.shared()).history.get(merged.id)!
        const refusal = await restore(await server.draft(), entry, mia).catch(error => error)
        // What the author has changed since is newer; who has changed what others have changed, too, pulls first.
        const touched = new Set([...merged.changed].map(entityOf))
        const mine = { get: () => "mine" as const }
        const pulled = model.settled(model.draft, model.base, mine)
        if (pulled.conflicts.some(entity => !touched.has(entity)))
          return expect(refusal).toBeInstanceOf(Refusal)
        // Newer is what was changed for everybody since the revert, and what the draft would still
        // have of its own after a pull.
        const newer = union(merged.since, between(pulled.merged, model.shared))
        // A class is restored as a whole or left alone. With changed {A1, A2, B3} and newer {A2},
        // A1 is left out too and only B3 comes back.
        const restored = new Set(
          [...merged.changed].filter(name => {
            const alike = [...merged.changed].filter(other => entityOf(other) === entityOf(name))
            return !alike.some(other => newer.has(other))
          }),
        )
        if (restored.size === 0) return expect(refusal).toBeInstanceOf(Refusal)
        // The pull comes first, as the restored names are an edit on top of what others have now.
        model.pull(mine)
        model.edit(restored)
        merged.isRestored = true
      },
      async discard() {
        // Goes through in about three of ten picks, as it takes away the draft's changes and hands
        // over its undo and redo steps.
        if (random() < 0.7) return
        await discard(await server.draft(), mia)
        model.settle(model.shared, model.shared, [...model.undo, ...model.redo])
      },
      async restart() {
        await server.close()
        // Who asks for a review waits until all of it is on disk.
        if (!model.request) await server.loseSecondLine()
        server = restart()
      },
    }

    for (let round = 0; round < 400; round++) {
      const act = oneOf(Object.keys(acts))
      model.catchUp(model.shared)
      await acts[act]!()
      model.catchUp(model.shared)
      const [open, everybodys] = [await server.draft(), await server.shared()]
      // Compared along with the sets, so that a failure shows the round and the act that led to
      // it.
      const where = `${round}: ${act}`
      const { mine, theirs } = open.base!
      const named = (numbers: ReadonlySet<number>) =>
        new Set(universe.filter(name => numbers.has(open.ontology.table.find(labelled(name)))))
      expect([where, namesIn(everybodys), namesIn(open)]).toEqual([where, model.shared, model.draft])
      // The same state could come from wrong bookkeeping, so the changes counted for each side are
      // compared with the model, too.
      expect([where, named(mine), named(theirs)]).toEqual([
        where,
        between(model.draft, model.base),
        between(model.shared, model.base),
      ])
    }
  },
)

test("while a very large draft is published, its author and others go on, and nothing of theirs is lost", async () => {
  const server = (await newDraftStore())()
  const [draft, everybody] = [await server.draft(), await server.shared()]
  const declare = (open: OpenOntology, user: typeof mia, ...names: readonly string[]) => {
    const added = names.map(
      (name): Axiom => ({ type: "Declaration", kind: "Class", entity: `http://x#${name}` }),
    )
    return open.commit({ added, removed: [] }, { user, label: "Add", operations: [] })
  }
  await declare(draft, mia, ...Array.from({ length: 20_000 }, (_, number) => `Large${number}`))
  let isPublished = false
  const publishing = publish(draft, new Map(), { author: mia, label: "Publish", isByAuthor: true }).finally(
    () => {
      isPublished = true
    },
  )
  // The publication is not awaited yet, so these commits run beside it. The short wait lets its
  // work go on between them.
  let count = 0
  for (; !isPublished; count++) {
    await declare(everybody, olga, `Other${count}`)
    await declare(draft, mia, `Own${count}`)
    await new Promise(resolve => setTimeout(resolve, 5))
  }
  // Throws here if publishing has failed, as `finally` ends the loop in that case, too.
  await publishing
  await draft.catchUp()
  const classes = ({ ontology }: OpenOntology) => [...ontology.entities("Class")].length
  // Shows that the publication really was under way while both sides went on editing.
  expect(count).toBeGreaterThan(2)
  // A class is either with everybody or still a change of the draft. With a count of 10 that makes
  // 20,000 large ones, 10 from Olga and 10 from Mia, so 20,020, however many of Mia's later ones
  // got into the publication.
  expect(classes(everybody) + draft.base!.mine.size).toBe(20_000 + 2 * count)
  expect(classes(draft) + draft.base!.theirs.size).toBe(20_000 + 2 * count)
  // After a pull and a second publication nothing is left on one side, so everybody alone must
  // have the full number.
  await pull(draft, new Map(), mia)
  await publish(draft, new Map(), { author: mia, label: "Publish", isByAuthor: true })
  expect(classes(everybody)).toBe(20_000 + 2 * count)
})
