/*
 * Plays random sequences of acts by two people on a draft and the shared ontology, and looks after
 * each act for classes that were left in halves or doubled. `run` plays a list of acts from a new
 * store and returns the first fault as text. As an act carries its own random number, a list can
 * be played again, and `shortest` uses this to drop acts until only those needed for a fault
 * remain. Each class carries an identity that no edit touches, by which it is recognized under
 * another name.
 */
import { expect, test } from "vitest"
import type { ChangeSet } from "../changes/ChangeSet.ts"
import { nextStepTime } from "../changes/stepTime.ts"
import type { Choice } from "../comparing/settle.ts"
import { applyOps } from "../edits/applyOps.ts"
import { readOp } from "../edits/EditRule.ts"
import { renameEntity } from "../edits/renameEntity.ts"
import { Fields } from "../http/Fields.ts"
import type { AxiomOf, Iri } from "../owl/axioms.ts"
import { owl, rdfs } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import { takeNamedStep } from "../routes/undo.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { publish, pull } from "./exchange.ts"
import { restore } from "./restore.ts"
import { mia, newDraftStore, olga } from "./testDraftStore.ts"

/** What somebody does, and a number from 0 to 1 that says to what. */
type Act = readonly [name: string, random: number]

const x = (name: string) => `http://x#${name}`
const note = rdfs("comment")
/** Never edited: by this a class is the same one under another name. */
const identity = rdfs("seeAlso")

/**
 * Label, comment and identity all start as the name, one value of each; `faultsIn` later expects
 * exactly one of each again.
 */
function classText(name: string, parent?: string): string[] {
  const iri = `<${x(name)}>`
  return [
    `Declaration(Class(${iri}))`,
    `AnnotationAssertion(rdfs:label ${iri} "${name}")`,
    `AnnotationAssertion(rdfs:comment ${iri} "${name}")`,
    `AnnotationAssertion(rdfs:seeAlso ${iri} "${name}")`,
    ...(parent ? [`SubClassOf(${iri} <${x(parent)}>)`] : []),
  ]
}

const start = [...classText("P"), ...classText("Q"), ...classText("A", "P"), ...classText("B", "Q")]

/** The classes that are never deleted, so that all others always have one above them. */
const roots = ["P", "Q"]

const textOf = ({ value }: AxiomOf<"AnnotationAssertion">) =>
  typeof value === "string" ? value : "value" in value ? value.value : ""

/**
 * Leaves out names of other namespaces. Whether a class is a root is told by its identity, so P is
 * still one after it was renamed.
 */
function classesIn({ ontology }: OpenOntology) {
  const all = [...ontology.entities("Class")].filter(iri => iri.startsWith(x("")))
  return all.map(iri => {
    const said = ontology.find("AnnotationAssertion", "subject", iri)
    const valuesOf = (property: Iri) => said.filter(each => each.property === property).map(textOf)
    const [id] = valuesOf(identity)
    const parents = [...ontology.axioms("SubClassOf")].flatMap(({ subClass, superClass }) =>
      subClass === iri ? superClass : [],
    )
    return { iri, id, isRoot: roots.includes(id ?? ""), parents, valuesOf }
  })
}

/**
 * What is wrong with the classes of an ontology in which people only replace. With `isFlat` all stand below the roots, and so nothing
 * loses its place with another class.
 */
function faultsIn(open: OpenOntology, isFlat: boolean): string[] {
  const { ontology } = open
  const classes = classesIn(open)
  const parentsOf = new Map(classes.map(({ iri, parents }) => [iri, parents]))
  const standsBelowItself = (iri: Iri) => {
    // Ends even in a circle, since a set takes each class only once. With A below B and B below A,
    // it starts as B, then gains A, and so A stands below itself.
    const above = new Set(parentsOf.get(iri))
    // It grows while it is gone through.
    for (const each of above) for (const parent of parentsOf.get(String(each)) ?? []) above.add(parent)
    return above.has(iri)
  }
  const ids = classes.map(({ id }) => id)
  const declared = new Set(classes.map(({ iri }) => iri))
  // A lost half shows as no value or no declaration, a doubled one as two values or two parents. A
  // root has no parent and any other class has one; in nested runs none is allowed too, as the
  // parent may have been deleted. Two classes with one identity are a single class that was
  // renamed and also kept. The last check finds annotations whose class is gone.
  return [
    ...classes.flatMap(({ iri, isRoot, parents, valuesOf }) => [
      ...(ontology.has({ type: "Declaration", kind: "Class", entity: iri }) ? [] : [`${iri} is a bare name`]),
      ...[rdfs("label"), note, identity].flatMap(property =>
        valuesOf(property).length === 1 ? [] : `${iri} has ${property}: ${valuesOf(property).join(" and ")}`,
      ),
      ...(parents.length === (isRoot ? 0 : 1) || (!isFlat && parents.length === 0)
        ? []
        : [`${iri} is below ${parents.join(" and ")}`]),
      ...(standsBelowItself(iri) ? [`${iri} is below itself`] : []),
    ]),
    ...ids.flatMap((id, place) => (ids.indexOf(id) < place ? `${id} has several names` : [])),
    ...[...ontology.axioms("AnnotationAssertion")].flatMap(({ subject }) =>
      declared.has(subject) ? [] : `${subject} is described, but gone`,
    ),
  ]
}

/** What is wrong after some acts, and after how many; undefined when everything is right. */
async function run(acts: readonly Act[]): Promise<string | undefined> {
  // Each call of `restart` starts a server on the same folder, so what was stored has to survive
  // it.
  const restart = await newDraftStore(...start)
  let server = restart()
  // Shared by both people, so that a name such as "Mia1" or "Olga2" is given only once in a run.
  let count = 0
  // The time of a request that waits for approval; undefined when there is none.
  let upTo: string | undefined
  // The change set of the latest approval, which "revert" and "restore" work on.
  let merged: string | undefined
  const formerNames = new Set<Iri>()
  // A single nesting act loosens the check of parents for the whole run.
  const isFlat = acts.every(([name]) => !name.startsWith("nest"))

  const edit = async (act: string, random: number, open: OpenOntology, user: typeof mia) => {
    const all = classesIn(open)
    const leaves = all.filter(({ isRoot }) => !isRoot)
    // The number stays below 1, so the index stays within the list; an empty list gives undefined.
    const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random * items.length)]
    const name = `${user.name}${++count}`
    const apply = (...ops: readonly object[]) =>
      applyOps(
        open,
        ops.map(op => readOp(new Fields(op))),
        user,
      )
    // Roots may be renamed and described, but not moved or removed.
    const chosen = oneOf(["move", "nest", "remove"].includes(act) ? leaves : all)
    if (!chosen) return
    const { iri } = chosen
    formerNames.add(iri)
    // Names that were used once and are not taken on this side. The second decimal of the number
    // decides whether one is used: 0.52 leaves 0.2 and takes a former name if there is one, 0.57
    // leaves 0.7 and takes a new one.
    const free = [...formerNames].filter(former => all.every(each => each.iri !== former))
    // It may be one that others know for this class still, or for another one.
    const newIri = (random * 10) % 1 < 0.3 ? (oneOf(free) ?? x(name)) : x(name)
    if (act === "label") await apply({ type: "updateClassLabel", iri, label: name })
    if (act === "note") {
      const [oldValue] = chosen.valuesOf(note)
      await apply({ type: "updateAnnotation", iri, property: note, oldValue, value: name })
    }
    if (act === "rename") await renameEntity(open, iri, newIri, user)
    if (act === "remove") await apply({ type: "deleteClass", iri })
    if (act === "move" || act === "nest") {
      // A move goes to a root that is not the parent yet. A nesting may pick any other class, even
      // one below the chosen class, and still no circle may come of it.
      const isTarget = ({ iri: other, isRoot }: (typeof all)[number]) =>
        act === "nest" ? other !== iri : isRoot && !chosen.parents.includes(other)
      const target = oneOf(all.filter(isTarget))!.iri
      // Both operations go in one call, so that the change of place is one edit. A class without a
      // parent is taken away from owl:Thing instead.
      await apply(
        { type: "deleteSubClassOf", iri, target: String(chosen.parents[0] ?? owl("Thing")) },
        { type: "addSubClassOf", iri, target },
      )
    }
    if (act === "create") {
      const parent = oneOf(all.filter(({ isRoot }) => isRoot))!.iri
      // Label, comment and identity get the new name even where the IRI is a former one, so a
      // class made under an old name counts as another class.
      const about = { type: "AnnotationAssertion", subject: newIri, value: { value: name } } as const
      const added = [
        { type: "Declaration", kind: "Class", entity: newIri } as const,
        ...[rdfs("label"), note, identity].map(property => ({ ...about, property })),
        { type: "SubClassOf", subClass: newIri, superClass: parent } as const,
      ]
      // Committed as one change, for an undo to take the whole class back and not a part of it.
      await open.commit({ added, removed: [] }, { user, label: `Create ${name}`, operations: [] })
    }
  }

  const step = async (open: OpenOntology, direction: "undo" | "redo", user: ChangeSet["user"]) => {
    // Only steps of this person count here, whereas `rollBack` picks among the undos of everybody.
    const [next] = open.history.next(direction, id => id === user.id)
    if (next) await takeNamedStep(open, direction, next.set.id, { user })
  }

  /** Takes back what others, or they themselves, may have built on. */
  const rollBack = async (open: OpenOntology, random: number, user: ChangeSet["user"]) => {
    const entries = open.history.nextUndos(Number.POSITIVE_INFINITY)
    const entry = entries[Math.floor(random * entries.length)]
    if (entry) await takeNamedStep(open, "undo", entry.set.id, { user })
  }

  const take = async ([act, random]: Act) => {
    // "pull mine" gives "pull" and "mine"; "raise" has no second word. That word is a side for
    // edits and undos, and a choice for exchanges.
    const [name, where] = act.split(" ") as [string, string | undefined]
    // Asked for anew with each act, since a restart replaces the server.
    const [draft, shared] = [await server.draft(), await server.shared()]
    const choices = { get: () => where as Choice }
    if (name === "undo" || name === "redo")
      await (where === "draft" ? step(draft, name, mia) : step(shared, name, olga))
    else if (name === "rollBack")
      await (where === "draft" ? rollBack(draft, random, mia) : rollBack(shared, random, olga))
    else if (name === "pull") await pull(draft, choices, mia)
    else if (name === "publish") await publish(draft, choices, { author: mia, label: "P", isByAuthor: true })
    else if (name === "raise") {
      await draft.settled()
      // Without changes of its own in the draft there is nothing to request, and an earlier
      // request stays as it is.
      if (draft.base.mine.size > 0) upTo = nextStepTime()
    } else if (name === "approve") {
      if (upTo === undefined) return
      const about = { author: mia, label: "Approve", isByAuthor: false, upTo, request: upTo }
      const change = await publish(await server.copy(upTo), choices, about)
      // When the publication yields no change set, the former approval remains the one to revert.
      if (change && "changeSetId" in change) merged = change.changeSetId
      // A request is approved once. If the publication is refused, this is not reached and the
      // request stays open.
      upTo = undefined
    } else if (name === "revert" || name === "restore") {
      const entry = shared.history.get(merged ?? "")
      if (!entry) return
      // Reverting twice is an undo and then a redo. Restoring needs an approval that is undone,
      // and a draft that has not restored this request yet.
      const isUndone = entry.undone.size > 0
      if (name === "revert")
        await takeNamedStep(shared, isUndone ? "redo" : "undo", merged!, { user: olga }, true)
      else if (isUndone && draft.restoredAt(entry.set.publishes!.request!) === undefined)
        await restore(draft, entry, mia)
    } else if (name === "restart") {
      // Closed first, because the next server works on the same folder.
      await server.close()
      server = restart()
    } else await (where === "draft" ? edit(name, random, draft, mia) : edit(name, random, shared, olga))
  }

  for (const [index, act] of acts.entries()) {
    await take(act).catch(error => {
      // Much makes no sense.
      if (!(error instanceof Refusal)) throw error
    })
    // Getting the draft also lets it catch up, so both sides are checked after they have met
    // again, and even after a refused act.
    const [draft, shared] = [await server.draft(), await server.shared()]
    const faults = [
      ...faultsIn(draft, isFlat).map(fault => `draft: ${fault}`),
      ...faultsIn(shared, isFlat).map(fault => `everybody: ${fault}`),
    ]
    if (faults.length > 0) {
      await server.close()
      return `after ${index + 1}: ${faults.join("; ")}`
    }
  }
  await server.close()
  return undefined
}

/**
 * What stands twice is drawn twice as often.
 */
const edits = ["label", "label", "note", "rename", "move", "remove", "create"]
const nesting = ["nest draft", "nest draft", "nest everybody", "nest everybody"]
/**
 * Each edit stands twice for the draft and once for everybody, so more happens in the draft.
 */
const inFlat = [
  ...edits.flatMap(edit => [`${edit} draft`, `${edit} draft`, `${edit} everybody`]),
  ...[
    "undo draft",
    "undo draft",
    "undo draft",
    "redo draft",
    "redo draft",
    "undo everybody",
    "redo everybody",
  ],
  ...["rollBack draft", "rollBack everybody"],
  ...["raise", "raise", "approve mine", "approve mine", "approve theirs", "pull mine", "pull theirs"],
  ...["publish mine", "publish theirs", "revert", "restore", "restart"],
]

/** Leaves out what is not needed for the fault. */
async function shortest(acts: readonly Act[], fault: string): Promise<[readonly Act[], string]> {
  for (let place = acts.length - 1; place >= 0; place--) {
    const fewer = acts.filter((_, index) => index !== place)
    // An error that was thrown counts as a fault as well, and it need not be the same fault as
    // before.
    const left = await run(fewer).catch(String)
    // Starts again with the shorter list, and ends when no single act can be left out without
    // losing the fault.
    if (left !== undefined) return shortest(fewer, left)
  }
  return [acts, fault]
}

test.each(testSeeds(60))(
  "who only replaces something never leaves a half of it, whatever is undone, published, pulled and restored (%s)",
  async seed => {
    const random = randomNumbers(seed)
    // Even seeds stay flat and get the strict check of parents; odd ones nest as well.
    const names = seed % 2 === 0 ? inFlat : [...inFlat, ...nesting]
    // Numbers from 0 to 0.99 in two decimals: never 1, which would point past the end of a list,
    // and short enough to be read in a failure and used again exactly.
    const acts = Array.from(
      { length: 25 },
      (): Act => [names[Math.floor(random() * names.length)]!, Math.round(random() * 99) / 100],
    )
    const fault = await run(acts).catch(String)
    if (fault === undefined) return
    const [needed, why] = await shortest(acts, fault)
    // A text never equals a list, so this always fails, and its message shows the fault beside the
    // acts that lead to it.
    expect(why).toEqual(needed.map(([name, random]) => `${name} ${random}`))
  },
)
