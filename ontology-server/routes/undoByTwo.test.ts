/*
 * Twelve random acts of two users run against a shared ontology and against a small model of it,
 * and the two are compared as sorted lines of text. An edit becomes both a request to the server
 * and a function on the model. Each function is kept as a step under the id of its change set, so
 * the expected state is found by replaying the steps that are not undone on the first classes.
 * Undo and redo only flip a step's flag or move it. When the two differ, the run ends with a
 * report, and the acts are cut down to a short failing list.
 */
import { expect, test } from "vitest"
import { mia, newDraftStore, olga } from "../drafts/testDraftStore.ts"
import { applyOps } from "../edits/applyOps.ts"
import { readOp } from "../edits/EditRule.ts"
import { renameEntity } from "../edits/renameEntity.ts"
import { Fields } from "../http/Fields.ts"
import type { Iri } from "../owl/axioms.ts"
import { owl, rdfs } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { HistoryEntry } from "../store/ChangeHistory.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { takeNamedStep } from "./undo.ts"

/** Classes keep their number here, whatever they are called. */
interface Class {
  readonly name: string
  readonly label?: string
  readonly note: string
  readonly above?: number | undefined
}
type Classes = ReadonlyMap<number, Class>
/**
 * Gives a new map, or the same one when there is nothing to change, and never alters its input.
 * Steps are replayed from the first classes again and again, so a change in place would spoil
 * later replays.
 */
type Change = (classes: Classes) => Classes

/** What somebody does, and numbers from 0 to 1 that say to what. */
type Act = readonly [user: "mia" | "olga", what: string, which: number, how: number]

/**
 * An undone step stays in the list with its flag set, so that a redo can bring it back. The id is
 * that of the change set, by which undo and redo name it.
 */
interface Step {
  readonly id: string
  readonly make: Change
  isUndone: boolean
}

const iriOf = (name: string) => `http://x#${name}`
const first: Classes = new Map([
  [1, { name: "A", label: "a", note: "a" }],
  [2, { name: "B", note: "b", above: 1 }],
  [3, { name: "C", note: "c", above: 2 }],
])

/** Undefined where that must not be: two classes have one name, or one stands below what is gone, or below itself. */
function statementsOf(classes: Classes): string[] | undefined {
  const names = new Set(Array.from(classes.values(), ({ name }) => name))
  // The list from below holds the class itself too, so a class above itself is caught as well. If
  // A stood below C in the first classes, below(1) would be 1, 2, 3 and contain 3: a circle.
  const isWhole = [...classes].every(
    ([id, { above }]) => above === undefined || (classes.has(above) && !below(classes, id).includes(above)),
  )
  // Undefined equals no text, so an order of steps that leads here can never be taken for what the
  // ontology says.
  if (names.size < classes.size || !isWhole) return undefined
  // The lines must have the form that saidBy gives. Class 2 of the first classes becomes “B”, “B
  // comment b” and “B < A”.
  return [...classes.values()]
    .flatMap(({ name, label, note, above }) => [
      name,
      ...(label ? [`${name} label ${label}`] : []),
      `${name} comment ${note}`,
      ...(above ? [`${name} < ${classes.get(above)!.name}`] : []),
    ])
    .sort()
}

function saidBy({ ontology }: OpenOntology): string[] {
  const short = (name: unknown) => String(name).replace(/.*#/, "")
  return [...ontology.axioms()]
    .flatMap(axiom => {
      if (axiom.type === "Declaration") return short(axiom.entity)
      if (axiom.type === "SubClassOf") return `${short(axiom.subClass)} < ${short(axiom.superClass)}`
      // Axioms of other kinds give no line and so take no part in the comparison.
      if (axiom.type !== "AnnotationAssertion") return []
      const { value } = axiom.value as { readonly value: string }
      return `${short(axiom.subject)} ${short(axiom.property)} ${value}`
    })
    .sort()
}

/** With the class itself. */
function below(classes: Classes, id: number): number[] {
  // A set takes each number once, so the walk ends even where classes stand in a circle. From 1 in
  // the first classes it finds 2, then 3.
  const found = new Set([id])
  // It grows while it is gone through.
  for (const one of found) for (const [each, { above }] of classes) if (above === one) found.add(each)
  return [...found]
}

/** Edits as the page sends them, and what comes of them. `shown` is what the user sees, which may be outdated. */
function editOf(
  [, what, which, how]: Act,
  shown: Classes,
  number: number,
):
  | { readonly ops?: readonly object[]; readonly newIri?: Iri; readonly iri: Iri; readonly make: Change }
  | undefined {
  // With three items, 0.5 gives index 1. An empty list gives undefined, which the callers take as
  // “no such edit”.
  const oneOf = <Item>(items: readonly Item[], random: number) => items[Math.floor(random * items.length)]
  const id = oneOf([...shown.keys()], which)
  if (id === undefined) return undefined
  const { above, name, note } = shown.get(id)!
  const iri = iriOf(name)
  const word = `w${number}`
  const all = below(shown, id)
  // Reads the class as it is at replay, not as it was shown, so that other steps' changes to its
  // other fields survive. If the class is gone by then, the step does nothing.
  const changed =
    (change: Partial<Class>): Change =>
    now =>
      now.has(id) ? new Map([...now, [id, { ...now.get(id)!, ...change }]]) : now
  const isFree = (name: string) => [...shown.values()].every(each => each.name !== name)
  // At most five names exist. Of the first classes A, B and C are taken, so 0.6 picks E from D and
  // E. When none is free, rename and create come to nothing.
  const newName = oneOf([..."ABCDE"].filter(isFree), how)
  if (what === "label")
    return { iri, ops: [{ type: "updateClassLabel", iri, label: word }], make: changed({ label: word }) }
  if (what === "note") {
    // The old value is the note as shown, so an outdated page sends one that may have changed
    // since.
    const op = { type: "updateAnnotation", iri, property: rdfs("comment"), oldValue: note, value: word }
    return { iri, ops: [op], make: changed({ note: word }) }
  }
  if (what === "delete") {
    // At replay a class may stand below a deleted one without being in the list, because it came
    // there after the page was shown. It loses its parent instead of pointing to a missing class.
    const placed = ([each, said]: [number, Class]): [number, Class] => [
      each,
      all.includes(said.above!) ? { ...said, above: undefined } : said,
    ]
    return {
      iri,
      ops: all.map(each => ({ type: "deleteClass", iri: iriOf(shown.get(each)!.name) })),
      make: now => new Map([...now].filter(([each]) => !all.includes(each)).map(placed)),
    }
  }
  if (what === "move") {
    // A target below the class would close a circle, and the present parent would change nothing.
    // In the first classes, C can only go below A, and A can go nowhere.
    const to = oneOf(
      [...shown.keys()].filter(each => !all.includes(each) && each !== above),
      how,
    )
    const parent = (id: number | undefined) => (id === undefined ? owl("Thing") : iriOf(shown.get(id)!.name))
    if (to === undefined) return undefined
    return {
      iri,
      ops: [
        { type: "deleteSubClassOf", iri, target: parent(above) },
        { type: "addSubClassOf", iri, target: parent(to) },
      ],
      make: changed({ above: to }),
    }
  }
  if (!newName) return undefined
  if (what === "rename") return { iri, newIri: iriOf(newName), make: changed({ name: newName }) }
  return {
    iri,
    ops: [
      { type: "createClass", iri: iriOf(newName), parent: iri },
      { type: "addAnnotation", iri: iriOf(newName), property: rdfs("comment"), value: word },
    ],
    // The number comes from the act's place in the list, from 10 on, so it meets neither the first
    // three classes nor one made by another act.
    make: now => new Map([...now, [number, { name: newName, note: word, above: id }]]),
  }
}

/** What is wrong after some acts; undefined when everything is right. */
async function run(acts: readonly Act[]): Promise<string | undefined> {
  // The server starts from the model's own lines, so both agree before the first act. “B < A”
  // becomes a SubClassOf, “A label a” an annotation and a lone “A” a declaration.
  const text = statementsOf(first)!.map(said => {
    const [name, word, value] = said.split(" ")
    const iri = (name = "") => `<${iriOf(name)}>`
    if (word === "<") return `SubClassOf(${iri(name)} ${iri(value)})`
    return word
      ? `AnnotationAssertion(rdfs:${word} ${iri(name)} "${value}")`
      : `Declaration(Class(${iri(name)}))`
  })
  const server = (await newDraftStore(...text))()
  const open = await server.shared()
  let steps: readonly Step[] = []
  const made = (all: readonly Step[]) =>
    all.filter(({ isUndone }) => !isUndone).reduce((classes, { make }) => make(classes), first)
  // The model after each compared act, the newest last. An outdated page is taken from the one
  // before it.
  const states = [first]
  const log: string[] = []

  // Returns the ids of the steps that are undone now, none if it was refused. A step that cannot
  // be undone alone is, for half of the values of how, tried again together with the steps built
  // on it.
  async function undo(entry: HistoryEntry, user: typeof mia, how: number): Promise<readonly string[]> {
    const { change, skipped } = await takeNamedStep(open, "undo", entry.set.id, { user })
    if (change) return [entry.set.id]
    log.push(skipped[0]!.reason)
    const others = how < 0.5 ? await open.builtOn(entry) : []
    if (others.length === 0) return []
    const ids = [...others, entry].map(({ set }) => set.id)
    const changes = await open.undoAll(ids, { user })
    if (typeof changes === "string") return []
    log.push("undone with what others did")
    return ids
  }

  for (const [number, act] of acts.entries()) {
    const [name, what, , how] = act
    const user = name === "mia" ? mia : olga
    // The orders of steps that may explain what the ontology says next. It starts with the present
    // one alone, so a refused act must leave the ontology as it was.
    let orders = [steps]
    if (what === "undo" || what === "redo") {
      // Each user is offered only a step of their own, though undoing it may take steps of the
      // other along.
      const [next] = open.history.next(what, id => id === user.id)
      if (!next) continue
      log.push(`${name}: ${what} “${next.set.label}”`)
      const moved =
        what === "undo"
          ? await undo(next, user, how)
          : (await takeNamedStep(open, "redo", next.set.id, { user })).change
            ? [next.set.id]
            : []
      if (moved.length === 0) log.push("refused")
      steps = steps.map(step => (moved.includes(step.id) ? { ...step, isUndone: what === "undo" } : step))
      // A step that is made again may count at its first place, too: what was renamed since comes back under its new name.
      const again = steps.filter(({ id }) => moved.includes(id))
      // If the first of steps 1, 2, 3 is made again, the orders tried are 2, 3, 1 and then 1, 2,
      // 3.
      orders = what === "undo" ? [steps] : [[...steps.filter(step => !again.includes(step)), ...again], steps]
    } else {
      // One of the two may look at an outdated page. Nobody can know whom it means by a name that another one has got since.
      const outdated = (how * 10) % 1 < 0.2 ? states.at(-2) : undefined
      const isClear = (id: number, name: string) =>
        [...states.at(-1)!].every(([other, now]) => other === id || now.name !== name)
      const shown =
        outdated && [...outdated].every(([id, { name }]) => isClear(id, name)) ? outdated : undefined
      const edit = editOf(act, shown ?? states.at(-1)!, 10 + number)
      if (!edit) continue
      log.push(
        `${name}: ${what} ${JSON.stringify(edit.ops ?? edit.newIri)} ${edit.iri}${shown ? ", late" : ""}`,
      )
      const change = await (edit.ops
        ? applyOps(
            open,
            edit.ops.map(op => readOp(new Fields(op))),
            user,
          )
        : renameEntity(open, edit.iri, edit.newIri!, user)
      ).catch(error => {
        // A refusal is a proper answer and leaves the orders alone. Any other error ends the run
        // and counts as a fault.
        if (!(error instanceof Refusal)) throw error
        log.push(error.message)
        return undefined
      })
      if (change) orders = [[...steps, { id: change.changeSetId, make: edit.make, isUndone: false }]]
    }
    const says = saidBy(open).join("\n")
    const found = orders.find(order => statementsOf(made(order))?.join("\n") === says)
    if (!found) {
      await server.close()
      return `${log.join("\n")}\n\n${says}\n\nin place of\n${statementsOf(made(orders[0]!))?.join("\n")}`
    }
    // Later acts build on the order that fitted, which after a redo may differ from the order so
    // far.
    steps = found
    states.push(made(steps))
  }
  await server.close()
  return undefined
}

/** Leaves out what is not needed for the fault. */
async function shortest(acts: readonly Act[], fault: string): Promise<string> {
  // Each successful cut starts over with the shorter list, so in the end no single act can be left
  // out without the fault vanishing. Another fault than the first one counts too.
  for (let place = acts.length - 1; place >= 0; place--) {
    const fewer = acts.filter((_, index) => index !== place)
    const left = await run(fewer).catch(String)
    if (left !== undefined) return shortest(fewer, left)
  }
  return fault
}

/**
 * Repeated words are drawn more often: 5 of these 13 are undo or redo.
 */
const names = [
  "label",
  "note",
  "delete",
  "move",
  "move",
  "rename",
  "rename",
  "create",
  "undo",
  "undo",
  "undo",
  "redo",
  "redo",
]

test.each(testSeeds(40))(
  "whatever two people undo and redo, the ontology says what it would say without the undone steps, or stays (%s)",
  async seed => {
    const random = randomNumbers(seed)
    const acts = Array.from(
      { length: 12 },
      (): Act => [
        random() < 0.5 ? "mia" : "olga",
        names[Math.floor(random() * names.length)]!,
        random(),
        random(),
      ],
    )
    // A thrown error becomes text here, so it is reported and shortened like a wrong result.
    const fault = await run(acts).catch(String)
    if (fault !== undefined) expect.fail(await shortest(acts, fault))
  },
)
