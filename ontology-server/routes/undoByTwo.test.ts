import { expect, test } from "vitest"
import { randomNumbers } from "../testRandomNumbers.ts"
import { uploadForm } from "../testServer.ts"
import { iriOf, statementsIn } from "../testStatements.ts"
import { teamWithPets } from "../testTeam.ts"

/** Classes keep their number here, whatever they are called. */
interface Class {
  readonly name: string
  readonly label?: string
  readonly note?: string
  readonly above?: number | undefined
}
type Classes = ReadonlyMap<number, Class>

/** An edit as the page sends it, and what comes of it. */
interface Act {
  readonly path?: string
  readonly body: object
  readonly make: (classes: Classes) => Classes
}

interface Step extends Pick<Act, "make"> {
  readonly id: string
  isUndone: boolean
}

const thing = "http://www.w3.org/2002/07/owl#Thing"
const comment = "http://www.w3.org/2000/01/rdf-schema#comment"
const first: Classes = new Map([
  [1, { name: "A", label: "Drink" }],
  [2, { name: "B", above: 1 }],
  [3, { name: "C", above: 2 }],
])

/** Undefined where no ontology can say that: two classes have one name, or one stands below what is gone. */
function statementsOf(classes: Classes): string[] | undefined {
  const names = new Set(Array.from(classes.values(), ({ name }) => name))
  const isWhole = [...classes.values()].every(({ above }) => above === undefined || classes.has(above))
  if (names.size < classes.size || !isWhole) return undefined
  return [...classes.values()]
    .flatMap(({ name, label, note, above }) => [
      `Declaration(Class(:${name}))`,
      ...(label ? [`AnnotationAssertion(rdfs:label :${name} "${label}")`] : []),
      ...(note ? [`AnnotationAssertion(rdfs:comment :${name} "${note}")`] : []),
      ...(above ? [`SubClassOf(:${name} :${classes.get(above)!.name})`] : []),
    ])
    .sort()
}

function below(classes: Classes, id: number): number[] {
  const found = new Set([id])
  // It grows while it is gone through.
  for (const one of found) for (const [each, { above }] of classes) if (above === one) found.add(each)
  return [...found]
}

/** `number` and `word` are new. Nothing gets a third name. */
function randomAct(classes: Classes, renamed: Set<number>, number: number, random: () => number): Act {
  const word = `w${number}`
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
  const id = oneOf([...classes.keys()])
  const all = below(classes, id)
  const others = [...classes.keys()].filter(each => !all.includes(each))
  const name = oneOf([..."ABCDE"].filter(name => [...classes.values()].every(each => each.name !== name)))
  const iri = (id: number | undefined) => (id === undefined ? thing : iriOf(classes.get(id)!.name))
  const changed = (change: Partial<Class>) => (now: Classes) =>
    now.has(id) ? new Map([...now, [id, { ...now.get(id)!, ...change }]]) : now
  const { above } = classes.get(id)!
  const to = oneOf(others.filter(each => each !== above))
  const acts: Act[] = [
    {
      body: { ops: [{ type: "updateClassLabel", iri: iri(id), label: word }] },
      make: changed({ label: word }),
    },
    {
      body: { ops: all.map(each => ({ type: "deleteClass", iri: iri(each) })) },
      make: now =>
        new Map(
          [...now]
            .filter(([each]) => !all.includes(each))
            .map(([each, said]) => [each, all.includes(said.above!) ? { ...said, above: undefined } : said]),
        ),
    },
  ]
  if (name) {
    const note = random() < 0.5 ? word : ""
    const ops = [
      { type: "createClass", iri: iriOf(name), parent: iri(id) },
      ...(note ? [{ type: "addAnnotation", iri: iriOf(name), property: comment, value: note }] : []),
    ]
    acts.push({ body: { ops }, make: now => new Map([...now, [number, { name, note, above: id }]]) })
    if (!renamed.has(id) && random() < 0.5) {
      renamed.add(id)
      const body = { oldIri: iri(id), newIri: iriOf(name) }
      return { path: "/api/ontology/entity/{pid}/rename", body, make: changed({ name }) }
    }
  }
  if (to)
    acts.push({
      body: {
        ops: [
          { type: "deleteSubClassOf", iri: iri(id), target: iri(above) },
          { type: "addSubClassOf", iri: iri(id), target: iri(to) },
        ],
      },
      make: changed({ above: to }),
    })
  return oneOf(acts)
}

test("whatever two people undo and redo, the ontology says what it would say without the undone steps, or stays", async () => {
  const { as, projectId } = await teamWithPets()
  const text = `Ontology(<http://x> ${statementsOf(first)!
    .join("\n")
    .replace(/:([ABC])\b/g, `<${iriOf("$1")}>`)})`
  const from = Number(process.env.SEED ?? 0)
  for (let seed = from; seed < from + Number(process.env.RUNS ?? 60); seed++) {
    const random = randomNumbers(seed)
    const stored = await as(
      "olga",
      "POST",
      `/api/projects/${projectId}/files`,
      uploadForm(`${seed}.ofn`, text),
    )
    const pid = `${projectId}--${stored.body.fileId}`
    const log = [`seed ${seed}`]
    let steps: Step[] = []
    let now = first
    const renamed = new Set<number>()
    const made = (all: readonly Step[]) =>
      all.filter(({ isUndone }) => !isUndone).reduce((classes, { make }) => make(classes), first)
    for (let turn = 0; turn < 9; turn++) {
      const user = random() < 0.5 ? "olga" : "eve"
      const direction = now.size > 0 && random() < 0.5 ? undefined : random() < 0.7 ? "undo" : "redo"
      const ask = (method: string, path: string, body?: object) =>
        as(user, method, path.replace("{pid}", pid), body)
      let orders = [steps]
      if (direction) {
        const next = (await ask("GET", "/api/ontology/{pid}/undo/next")).body[direction]
        if (!next.available || next.username) continue
        const send = (query = "") => ask("POST", `/api/ontology/{pid}/${direction}?${query}`, {})
        let { status, body } = await send()
        const along: string[] = (body.othersOnTop ?? []).map(({ changeId }: { changeId: string }) => changeId)
        if (along.length > 0 && random() < 0.5) ({ status, body } = await send("confirmOther=true"))
        log.push(`${user} ${direction} ${next.label}: ${body.error ?? `done, with ${along.length}`}`)
        if (status === 200) {
          const moved = steps.filter(({ id }) => id === next.changeId || along.includes(id))
          for (const step of moved) step.isUndone = direction === "undo"
          // A step that is made again may count at its first place, too.
          if (direction === "redo")
            orders = [[...steps.filter(step => !moved.includes(step)), ...moved], steps]
        }
      } else {
        const act = randomAct(now, renamed, 10 + turn, random)
        const { status, body } = await ask("POST", act.path ?? "/api/ontology/mutations/{pid}", act.body)
        log.push(`${user} ${JSON.stringify(act.body)}`)
        expect([status, body.error], log.join("\n")).toEqual([200, undefined])
        steps.push({ id: body.changeSetId, make: act.make, isUndone: false })
      }
      const { body } = await ask("GET", "/api/ontology/{pid}/content?forceRefresh=true&format=functional")
      const says = [...statementsIn(body.content, "functional")].sort()
      const expected = orders.map(order => statementsOf(made(order)))
      const found = expected.findIndex(each => JSON.stringify(each) === JSON.stringify(says))
      if (found < 0) expect(says, log.join("\n")).toEqual(expected[0])
      steps = orders[found]!
      now = made(steps)
    }
  }
})
