/*
 * Plays random acts of two users on a shared ontology and on a draft of it, and keeps a small
 * model beside them of what each should say. The model numbers its entities, so a rename replaces
 * one entry in a map while the texts about that entity stay as they are. `base`, `mine` and
 * `theirs` are that model; the acts share them, along with the choices for conflicts and the last
 * approval. After each round, what both ontologies hold is compared with the model.
 */
import { expect, test } from "vitest"
import { nextStepTime } from "../changes/stepTime.ts"
import type { Choice } from "../comparing/settle.ts"
import { renameEntity } from "../edits/renameEntity.ts"
import { Refusal } from "../Refusal.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { publish, pull } from "./exchange.ts"
import { restore } from "./restore.ts"
import { mia, newDraftStore, olga } from "./testDraftStore.ts"
import { axiomsOf, iriOf, learned, linesOf, merge, type Said, subjectOf, taken } from "./testNamedModel.ts"

const start = [..."ABCD"]
const choicesOf = ["mine", "theirs", "both"] as const

const rounds = 100

/**
 * Sorted, so that the comparison is about what is said and not about the order in which it was
 * added. Stringifying drops a key that is undefined.
 */
const linesIn = ({ ontology }: OpenOntology) =>
  [...ontology.axioms()]
    .filter(({ type }) => type !== "OntologyIri")
    // Where a comment stands in the file is no part of it.
    .map(axiom => JSON.stringify({ ...axiom, near: undefined }))
    .sort()

test.each(testSeeds(3))("what others say of a renamed entity follows it (%s)", async seed => {
  const random = randomNumbers(seed)
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
  const restart = await newDraftStore(...start.map(name => `Declaration(Class(<${iriOf(name)}>))`))
  let server = restart()
  let count = 0
  const first: Said = {
    names: new Map(start.entries()),
    texts: new Set(start.map((_, entity) => `${entity}`)),
  }
  // One object can serve as all three because an edit builds new maps and sets and leaves the old
  // ones alone.
  let [base, mine, theirs] = [first, first, first]
  /** What was approved last. */
  let approved:
    | {
        readonly id: string
        readonly before: Said
        readonly after: Said
        readonly renamedSince: Set<number>
        isUndone: boolean
      }
    | undefined

  // Once drawn, a choice is kept until the map is cleared. The model and the server both ask for
  // it, and have to hear the same answer.
  const choices = new Map<string, Choice>()
  const choose = (name: string) => {
    const choice = choices.get(name) ?? oneOf(choicesOf)
    choices.set(name, choice)
    return choice
  }
  // The server asks by IRI and the model by name. With the prefix cut off, both find the same
  // choice.
  const chosen = { get: (item: string) => choose(item.slice(iriOf("").length)) }
  /** What both become; undefined when names went from one to another so that a choice would give two the same. */
  const merged = () =>
    choicesOf.every(choice => merge(base, mine, theirs, () => choice))
      ? merge(base, mine, theirs, choose)
      : undefined
  const hasChanges = async () => (await server.draft()).base!.mine.size > 0

  async function renamed(open: OpenOntology, user: typeof mia, said: Said): Promise<Said> {
    const entity = oneOf([...said.names.keys()])
    // Names that others may still use come back, too.
    const free = start.filter(name => ![...said.names.values()].includes(name))
    // Half the time a starting name that this side has given up is used again. With B, C and D
    // still in use, only A is free; with none free, the counter makes a new name.
    const name = free.length > 0 && random() < 0.5 ? oneOf(free) : `${user.name}${++count}`
    await renameEntity(open, iriOf(said.names.get(entity)!), iriOf(name), user)
    return { ...said, names: new Map([...said.names, [entity, name]]) }
  }

  async function edited(open: OpenOntology, user: typeof mia, said: Said): Promise<Said> {
    if (random() < 0.35) return renamed(open, user, said)
    const names = new Map(said.names)
    const entities = [...names.keys()]
    const [entity, other] = [oneOf(entities), oneOf(entities)]
    const value = oneOf(["1", "2"])
    // Texts hold entity numbers instead of names, so those from before a rename still fit after
    // it. Entity 3 with other 1 can give `3<1`, while 1 with 3 gives `1:1` or `1:2` in that place.
    const text = oneOf([
      `${entity}:${value}`,
      `${entity}#${value}`,
      `${entity}@${value}`,
      // So nothing comes to stand below itself, which would be a conflict of its own.
      entity > other ? `${entity}<${other}` : `${entity}:${value}`,
    ])
    const texts = new Set(said.texts)
    // A text that was there is taken out and one that was not is put in, so drawing the same text
    // twice also tests removal.
    const isRemoved = texts.delete(text)
    const added = isRemoved ? [] : [text]
    if (random() < 0.1) {
      // The counter only grows, so a created entity has a higher number than those before it, and
      // placing it below one of them makes no loop. When the counter reaches 5, it is entity 105
      // and its name ends in 5.
      const created = 100 + ++count
      names.set(created, `${user.name}${count}`)
      added.push(`${created}`, `${created}<${entity}`)
    }
    for (const each of added) texts.add(each)
    await open.commit(
      {
        added: added.flatMap(each => axiomsOf(each, names)),
        removed: isRemoved ? axiomsOf(text, names) : [],
      },
      { user, label: "Edit", operations: [] },
    )
    return { names, texts }
  }

  /** Comments that others have changed since stay in nobody's way, and as they are. */
  function withCommentsOf(open: OpenOntology, said: Said, changed: readonly string[]): Said {
    const texts = new Set(said.texts)
    for (const text of changed) {
      if (!text.includes("#") || !said.names.has(subjectOf(text))) continue
      // The model does not foretell these but reads them from the ontology, under the names that
      // the entities have now.
      if (open.ontology.has(axiomsOf(text, said.names)[0]!)) texts.add(text)
      else texts.delete(text)
    }
    return { ...said, texts }
  }

  const acts: Readonly<Record<string, () => Promise<void>>> = {
    async editShared() {
      theirs = await edited(await server.shared(), olga, theirs)
    },
    async edit() {
      mine = await edited(await server.draft(), mia, mine)
    },
    async pull() {
      // Worked out before the server pulls, while `base` is still what the draft knew until then.
      const result = merged()
      if (!result) return
      await pull(await server.draft(), chosen, mia)
      ;[base, mine] = [theirs, result]
    },
    async publish() {
      const result = merged()
      if (!result || !(await hasChanges())) return
      await publish(await server.draft(), chosen, { author: mia, label: "Publish", isByAuthor: true })
      base = mine = theirs = result
    },
    async approve() {
      const after = merged()
      if (!after || !(await hasChanges())) return
      // Comes before the time is drawn, since the copy below takes the draft as of that time.
      await (await server.draft()).settled()
      const upTo = nextStepTime()
      const note = { author: mia, label: "Approve", isByAuthor: false, upTo, request: upTo }
      const copy = await server.copy(upTo)
      const refusal = await publish(copy, chosen, note).catch(error => error)
      if (refusal instanceof Refusal) return
      const { id } = (await server.shared()).history.publications.at(-1)!.set
      // `before` has to be kept here, as the next assignment replaces `theirs`.
      approved = { id, before: theirs, after, renamedSince: new Set(), isUndone: false }
      theirs = after
      // What the reviewer has decided against stays in the draft, and is asked about again.
      base = learned(base, mine, after)
      choices.clear()
      await acts.pull!()
    },
    async revert() {
      // An approval that changed the number of entities, such as by bringing in a created one, is
      // passed over.
      if (!approved || approved.before.names.size !== approved.after.names.size) return
      const open = await server.shared()
      const entry = open.history.get(approved.id)!
      const type = approved.isUndone ? "redo" : "undo"
      const later = await open.changesSince(type, entry)
      const { done } = await open.step(type, entry, await open.contentOf(entry), { user: olga, later })
      if (done.length === 0) return
      const { before, after } = approved
      // An undo leads from after to before, and a redo the other way.
      const [from, to] = approved.isUndone ? [before, after] : [after, before]
      const changed = [...from.texts, ...to.texts].filter(text => from.texts.has(text) !== to.texts.has(text))
      theirs = withCommentsOf(open, taken(from, to, theirs, approved.renamedSince), changed)
      approved.isUndone = !approved.isUndone
      // Restoring is tried only after an undo, and only in a draft without changes of its own, so
      // that what it should say follows from `theirs` and the approval alone.
      if (!approved.isUndone || (await hasChanges()) || random() < 0.3) return
      await (await server.draft()).catchUp()
      const restored = restore(await server.draft(), open.history.get(approved.id)!, mia)
      const refusal = await restored.catch(error => error)
      if (refusal instanceof Refusal) return
      base = theirs
      // With the two ends swapped, this puts back what the undo took out, but in the draft only.
      mine = taken(to, from, theirs)
    },
    async undoAllAndRedo() {
      const open = await server.draft()
      const { history } = open
      const entries = history.nextUndos(Number.POSITIVE_INFINITY)
      for (const { set } of entries) {
        const entry = history.get(set.id)!
        const { skipped } = await open.step("undo", entry, await open.contentOf(entry), { user: mia })
        expect(skipped).toEqual([])
      }
      expect(linesIn(open)).toEqual(linesOf(base))
      // Redone in the opposite order, so that each step finds what it was built on. `mine` is not
      // touched, so the check after the round expects the draft as it was before this act.
      for (const { set } of entries.toReversed()) {
        const entry = history.get(set.id)!
        await open.step("redo", entry, await open.contentOf(entry), { user: mia })
      }
    },
    async restart() {
      await server.close()
      server = restart()
    },
  }
  // These six and the eight acts make 14 entries: each kind of edit comes up 4 times in 14, each
  // other act once.
  const often = ["editShared", "editShared", "editShared", "edit", "edit", "edit"]

  for (let round = 0; round < rounds; round++) {
    choices.clear()
    const act = oneOf([...often, ...Object.keys(acts)])
    await acts[act]!()
    await (await server.draft()).catchUp()
    // A draft without changes follows the shared ontology, and so does the model.
    if (!(await hasChanges())) base = mine = theirs
    const namesThen = approved?.isUndone ? approved.before.names : approved?.after.names
    // Entities are only added here, so one that gets its old name back still counts as renamed
    // since.
    for (const [entity, name] of namesThen ?? [])
      if (theirs.names.get(entity) !== name) approved!.renamedSince.add(entity)
    // Compared along with the lines, so that a failure tells the round and the act.
    const where = `${round} ${act}`
    expect([where, linesIn(await server.shared())]).toEqual([where, linesOf(theirs)])
    expect([where, linesIn(await server.draft())]).toEqual([where, linesOf(mine)])
  }
})
