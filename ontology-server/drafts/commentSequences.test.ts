/*
 * Random acts of three users are played on a shared ontology and two drafts of it, and after each
 * act the three sources are compared with a model that knows no text, just sets of comment names
 * such as `B3`. `typed` puts a name into a text or takes it out, `placesIn` reads where the names
 * stand, and `expectedPlace` says where they should. An act that changes comments is carried out
 * twice, on the server and on the sets, so both halves of it have to be changed together.
 */
import { expect, test } from "vitest"
import { nextStepTime } from "../changes/stepTime.ts"
import { rdfs } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { sourceOf, typeSource } from "../testTyping.ts"
import { saysTheSame } from "../texts/readBack.ts"
import { discard, publish, pull } from "./exchange.ts"
import { restore } from "./restore.ts"
import { between, DraftModel, type Names, none, taking, union, without } from "./testDraftModel.ts"
import { newTeamStore } from "./testDraftStore.ts"

/** A format, with the same ontology: how it writes comments, and where these stand. */
interface Dialect {
  readonly name: string
  readonly file: string
  readonly comment: (words: string) => string
  /** The line with which a class begins. */
  readonly classLine: (name: string) => RegExp
  readonly top: string
  /**
   * What has to stay last in the text, so that `F3` goes before it. Empty where nothing has to.
   */
  readonly bottom: string
}

const turtle: Dialect = {
  name: "x.ttl",
  file: `@prefix : <http://x#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .

<http://x> a owl:Ontology .


:A a owl:Class ;
   rdfs:label "a" ;
   rdfs:comment "x"  .

# always here
:B   a   owl:Class ;
\trdfs:label "b";
       rdfs:comment "y" . # and here
:C a owl:Class ;
  rdfs:label "c" ; rdfs:comment "z" .

:E a owl:Class .
`,
  comment: words => `# ${words}`,
  // The line break is part of the match, so whoever tests a single line has to append one.
  classLine: name => new RegExp(`^:${name} .*\\n`, "m"),
  top: "@prefix : ",
  bottom: "",
}
const rdfXml: Dialect = {
  name: "x.owl",
  file: `<?xml version="1.0"?>
<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"
   xmlns:owl="http://www.w3.org/2002/07/owl#" xmlns:rdfs="http://www.w3.org/2000/01/rdf-schema#">
  <owl:Ontology rdf:about="http://x"/>


  <owl:Class rdf:about="http://x#A">
    <rdfs:label>a</rdfs:label>
  </owl:Class>

  <!-- always here,
       in two lines -->
  <owl:Class rdf:about = "http://x#B">
      <rdfs:label>b</rdfs:label>
  </owl:Class> <!-- and here -->
  <owl:Class rdf:about="http://x#C">
    <rdfs:label >c</rdfs:label>
  </owl:Class>

  <owl:Class rdf:about="http://x#E"/>
</rdf:RDF>
`,
  comment: words => `<!-- ${words} -->`,
  classLine: name => new RegExp(`^  <owl:Class.*#${name}".*\\n`, "m"),
  top: "<rdf:RDF",
  bottom: "</rdf:RDF>\n",
}

/** 1 and 2 stand above a class, 3 behind its first line, 4 within; F is the file: its head, a section, its end. */
const universe = [..."ABC"]
  .flatMap(entity => [..."1234"].map(place => entity + place))
  .concat("F1", "F2", "F3")

/** What somebody makes of a text who types a comment, or takes it away. */
function typed(text: string, name: string, { comment, classLine, top, bottom }: Dialect): string {
  const [entity, place] = [name[0]!, name[1]!]
  const written = comment(name)
  // The first pattern of the general case takes a comment that has its line to itself, along with
  // the line break. The second takes one behind code and leaves the break, or the next line would
  // be joined on. `F2` takes along the blank line that was put in with it.
  if (text.includes(written))
    return name === "F2"
      ? text.replace(new RegExp(`^ *${written}\\n\\n`, "m"), "")
      : text.replace(new RegExp(`^[ \\t]*${written}\\n|[ \\t]*${written}(?=\\n)`, "m"), "")
  // In RDF/XML this lands between the XML declaration, which has to come first, and the root
  // element.
  if (name === "F1") return text.replace(top, () => `${written}\n${top}`)
  // Reckoned from the length, because `slice(0, -0)` would give an empty text where `bottom` is
  // empty.
  if (name === "F3") return `${text.slice(0, text.length - bottom.length)}${written}\n${bottom}`
  if (name === "F2") {
    const lines = text.split("\n")
    // Goes up from B to the line under the nearest blank one, past the comments above B. With a
    // blank line, `# always here` and `:B`, it stops at `# always here`, and `F2` goes in before
    // that with a blank line of its own.
    let at = lines.findIndex(line => classLine("B").test(`${line}\n`))
    while (lines[at - 1] !== "") at--
    return lines.toSpliced(at, 0, written, "").join("\n")
  }
  if (place === "3") return text.replace(classLine(entity), whole => `${whole.trimEnd()} ${written}\n`)
  if (place === "4") return text.replace(classLine(entity), whole => `${whole}    ${written}\n`)
  // `1` and `2` both go right above the class line, so the one typed later stands nearer to it.
  // Their order is not compared.
  return text.replace(classLine(entity), whole => `  ${written}\n${whole}`)
}

/** Where each comment stands: behind or above what, "" for a blank line or the end. */
function placesIn(text: string, { comment, classLine, top }: Dialect): ReadonlyMap<string, string> {
  const whatStandsOn = (line: string) => {
    const entity = [..."ABCE"].find(name => classLine(name).test(`${line}\n`))
    return (
      entity ??
      (line.startsWith(top) ? "top" : line.trim() === "" || line.startsWith("</rdf") ? "" : "within")
    )
  }
  const lines = text.split("\n")
  const places = new Map<string, string>()
  for (const [index, line] of lines.entries())
    for (const name of universe) {
      if (!line.includes(comment(name))) continue
      // A second find would just overwrite the first in the map, so a doubled comment has to fail
      // here.
      expect([name, places.has(name)]).toEqual([name, false])
      const code = line.replace(comment(name), "").trimEnd()
      // The search begins at the line itself, which is skipped if it holds nothing but the
      // comment. Other comments are skipped too, so neighbours do not change the result; `in two`
      // is the second line of the fixed comment in the RDF/XML text.
      const below = lines.slice(index).find(each => !/^\s*(?:#|<!--|in two)/.test(each))
      // `# A1` over `:A a owl:Class ;` gives `above A`, `:A a owl:Class ; # A3` gives `behind A`,
      // and `A4` on the line below that gives `above within`.
      places.set(name, code === "" ? `above ${whatStandsOn(below ?? "")}` : `behind ${whatStandsOn(code)}`)
    }
  return places
}

function expectedPlace(name: string): string {
  const [entity, place] = [name[0]!, name[1]!]
  if (name === "F1") return "above top"
  if (entity === "F") return "above "
  return place === "3" ? `behind ${entity}` : `above ${place === "4" ? "within" : entity}`
}

/**
 * What the model keeps of the request approved last. `added` and `removed` are what it did to the
 * shared comments, which can be less than the draft had changed, as others may have typed the
 * same.
 */
interface Merged {
  readonly id: string
  readonly author: string
  readonly added: Names
  readonly removed: Names
  isUndone: boolean
  isRestored: boolean
}

const sequences = [turtle, rdfXml].flatMap(dialect =>
  testSeeds(2).map(seed => ({ dialect, seed, name: dialect.name })),
)
const rounds = 150

test.each(sequences)(
  "every comment in $name stands once, where it was typed ($seed)",
  async ({ dialect, seed }) => {
    const random = randomNumbers(seed)
    const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
    const { start } = await newTeamStore(dialect.name, dialect.file)
    let server = start()
    let everybodys: Names = none
    const steps = new Map<string, { readonly added: Names; readonly removed: Names }>()
    // Compares with what everybody has at this moment, so it has to be called before `share`.
    const stepTo = (stated: Names) => ({
      added: without(stated, everybodys),
      removed: without(everybodys, stated),
    })
    const models: Record<string, DraftModel> = { mia: new DraftModel(true), olga: new DraftModel(true) }
    let merged: Merged | undefined
    const who = () => oneOf(["mia", "olga"])
    const asUser = (id: string) => ({ id, name: id, email: "", isAdministrator: false })
    const share = (stated: Names) => {
      everybodys = stated
    }
    const type = async (open: OpenOntology, names: Names, user: string) => {
      const change = await typeSource(
        open,
        text => [...names].reduce((changed, name) => typed(changed, name, dialect), text),
        { user, isStrict: random() < 0.7 },
      )
      return change?.changeSetId ?? ""
    }
    // Two equal picks become one in the set. Toggled twice, the comment would be back where it
    // was.
    const some = (): Names => new Set(random() < 0.6 ? [oneOf(universe)] : [oneOf(universe), oneOf(universe)])
    // Adds a label to E or takes it away, which changes no comment. As this rewrites the lines of
    // E, `laidOut` stops before them.
    const edit = async (open: OpenOntology) => {
      const value = { value: oneOf(["1", "2", "3"]) }
      const label = {
        type: "AnnotationAssertion",
        property: rdfs("label"),
        subject: "http://x#E",
        value,
      } as const
      const isStated = open.ontology.has(label)
      const changes = { added: isStated ? [] : [label], removed: isStated ? [label] : [] }
      return open.commit(changes, { user: asUser("eve"), label: "Edit", operations: [] })
    }
    const choices = { get: () => "both" as const }

    const acts: Record<string, () => Promise<void>> = {
      async typeShared() {
        const names = some()
        const step = stepTo(between(everybodys, names))
        steps.set(await type(await server.shared(), names, "eve"), step)
        share(between(everybodys, names))
      },
      async type() {
        const user = who()
        const names = some()
        await type(await server.draft(user), names, user)
        models[user]!.edit(names)
      },
      async editShared() {
        // Recorded though it touches no comment, since `undoShared` and `redoShared` look up the
        // names of whatever step comes next.
        const change = await edit(await server.shared())
        steps.set(change!.changeSetId, { added: none, removed: none })
      },
      async undoShared() {
        const open = await server.shared()
        const [next] = open.history.nextUndos(1)
        if (!next) return
        await open.step("undo", next, await open.contentOf(next), { user: asUser("eve") })
        const { added, removed } = steps.get(next.set.id)!
        share(union(without(everybodys, added), removed))
        if (merged?.id === next.set.id) merged.isUndone = true
      },
      async redoShared() {
        const open = await server.shared()
        const [next] = open.history.nextRedos(1)
        // A request that was taken back is redone by `revert` alone, which reckons with the steps
        // made since.
        if (!next || next.set.id === merged?.id) return
        const { added, removed } = steps.get(next.set.id)!
        const { done } = await open.step("redo", next, await open.contentOf(next), { user: asUser("eve") })
        if (done.length > 0) share(union(without(everybodys, removed), added))
      },
      async undo() {
        const user = who()
        const model = models[user]!
        const open = await server.draft(user)
        const [next] = open.history.nextUndos(1)
        const step = model.undo.pop()
        // Server and model have to run out of steps together. When the next line returns, `pop`
        // has therefore taken nothing off the model's stack.
        expect(next !== undefined).toBe(step !== undefined)
        if (!next || !step) return
        await open.step("undo", next, await open.contentOf(next), { user: asUser(user) })
        model.change(step.names)
        model.redo.push(step)
      },
      async redo() {
        const user = who()
        const model = models[user]!
        const open = await server.draft(user)
        const [next] = open.history.nextRedos(1)
        const step = model.redo.pop()
        expect(next !== undefined).toBe(step !== undefined)
        if (!next || !step) return
        await open.step("redo", next, await open.contentOf(next), { user: asUser(user) })
        model.change(step.names)
        model.undo.push(step)
      },
      async save() {
        await (await server.shared()).save()
      },
      async pull() {
        const user = who()
        const model = models[user]!
        await pull(await server.draft(user), choices, asUser(user))
        // Where draft and base differ, the user's own state counts; elsewhere the draft takes over
        // what everybody has.
        const mine = between(model.draft, model.base)
        model.settle(everybodys, taking(everybodys, mine, model.draft))
      },
      async publish() {
        const user = who()
        const model = models[user]!
        const note = { author: asUser(user), label: "Publish", isByAuthor: true }
        const change = await publish(await server.draft(user), choices, note)
        const mine = between(model.draft, model.base)
        const result = taking(everybodys, mine, model.draft)
        // Has to come before `share(result)`, or the step would be recorded as one that changed
        // nothing.
        if (change && "changeSetId" in change) steps.set(change.changeSetId, stepTo(result))
        model.settle(everybodys, result)
        share(result)
        if (!change) return
        model.learn(model.undo)
        // With its copy equal to its base, the waiting request holds nothing more, which is what
        // `approve` asks first.
        if (model.request) model.request.copy = model.request.base
      },
      async raise() {
        const user = who()
        const model = models[user]!
        if (between(model.draft, model.base).size === 0) return
        await (await server.draft(user)).settled()
        model.raise(nextStepTime())
      },
      async approve() {
        const user = who()
        const model = models[user]!
        const { request } = model
        if (!request) return
        // A request with no change left starts from what everybody has, so its result is just that
        // and no name changes.
        if (between(request.copy, request.base).size === 0) request.copy = request.base = everybodys
        const { upTo } = request
        const note = { author: asUser(user), label: "Approve", isByAuthor: false, upTo, request: upTo }
        const change = await publish(await server.copy(user, upTo), choices, note)
        const mine = between(request.copy, request.base)
        const result = taking(everybodys, mine, request.copy)
        const id = change && "changeSetId" in change ? change.changeSetId : ""
        const [added, removed] = [without(result, everybodys), without(everybodys, result)]
        steps.set(id, { added, removed })
        merged = { id, author: user, added, removed, isUndone: false, isRestored: false }
        everybodys = result
        model.learn(request.steps)
        model.request = undefined
      },
      async revert() {
        if (!merged) return
        const open = await server.shared()
        const entry = open.history.get(merged.id)
        if (!entry) return
        const type = merged.isUndone ? "redo" : "undo"
        const later = await open.changesSince(type, entry)
        const others = [...open.history.since(type, entry)].map(each => each.entry)
        // The names that later steps added or removed. A step without a record counts as touching
        // none.
        const since = union(...others.flatMap(({ set }) => Object.values(steps.get(set.id) ?? {})))
        const { done } = await open.step(type, entry, await open.contentOf(entry), {
          user: asUser("eve"),
          later,
        })
        if (done.length === 0) return
        const [come, go] = merged.isUndone ? [merged.added, merged.removed] : [merged.removed, merged.added]
        // What later steps touched stays as they left it. If the request added A1 and removed C1,
        // and somebody has typed C1 since, taking the request back removes A1 and leaves C1 alone.
        everybodys = union(without(everybodys, without(go, since)), without(come, since))
        Object.assign(merged, { isUndone: !merged.isUndone })
      },
      async restore() {
        if (!merged?.isUndone || merged.isRestored) return
        const entry = (await server.shared()).history.get(merged.id)!
        const others = [...(await server.shared()).history.since("redo", entry)].map(each => each.entry)
        const since = union(...others.flatMap(({ set }) => Object.values(steps.get(set.id) ?? {})))
        // Not awaited yet, because the names worked out below decide whether it must succeed or be
        // refused. No `await` may come in between, or a rejection could go unhandled for a while.
        const restoring = restore(await server.draft(merged.author), entry, asUser(merged.author))
        const model = models[merged.author]!
        const mine = between(model.draft, model.base)
        const pulled = taking(everybodys, mine, model.draft)
        // Names that later steps touched, or that the user's draft has otherwise than everybody,
        // are left as they are. The request's other names get the state it gave them: there if it
        // added them, gone if it removed them.
        const newer = union(since, between(pulled, everybodys))
        const restored = taking(pulled, without(union(merged.added, merged.removed), newer), merged.added)
        const changed = between(pulled, restored)
        // Nothing is pulled for it either.
        if (changed.size === 0) return expect(restoring).rejects.toBeInstanceOf(Refusal)
        await restoring
        model.settle(everybodys, pulled)
        model.edit(changed)
        merged.isRestored = true
      },
      async discard() {
        if (random() < 0.7) return
        const user = who()
        await discard(await server.draft(user), asUser(user))
        const model = models[user]!
        model.settle(everybodys, everybodys, [...model.undo, ...model.redo])
      },
      async restart() {
        // Else it is killed.
        if (random() < 0.5) await server.close()
        // The models are kept, so the new server has to arrive at the same comments from what was
        // stored.
        server = start()
      },
    }

    // `typed` takes away a comment that is there but would add one that is not, hence the
    // `includes`. What is left above E has to equal the original text to the letter, uneven
    // spacing and tabs too.
    const laidOut = (text: string) => {
      const bare = universe.reduce(
        (left, name) => (left.includes(dialect.comment(name)) ? typed(left, name, dialect) : left),
        text,
      )
      // That one is edited.
      const lines = bare.split("\n")
      const first = lines.findIndex(line => dialect.classLine("E").test(`${line}\n`))
      return lines.slice(0, first).join("\n")
    }
    const catchUp = () => {
      for (const model of Object.values(models)) model.catchUp(everybodys)
    }
    for (let round = 0; round < rounds; round++) {
      const act = oneOf(Object.keys(acts))
      catchUp()
      await acts[act]!()
      catchUp()
      for (const [name, open, expected] of [
        ["shared", await server.shared(), everybodys],
        ["mia", await server.draft("mia"), models.mia!.draft],
        ["olga", await server.draft("olga"), models.olga!.draft],
      ] as const) {
        const text = await sourceOf(open)
        // Stands on both sides of the comparisons, so that a failure shows the round, the act and
        // whose text it was.
        const where = `${round} ${act} ${name}`
        const places = new Map([...expected].map(each => [each, expectedPlace(each)]))
        expect([where, placesIn(text, dialect)], text).toEqual([where, places])
        expect([where, saysTheSame(Buffer.from(text), open.format, open.ontology)]).toEqual([where, true])
        expect([where, laidOut(text)]).toEqual([where, laidOut(dialect.file)])
      }
    }
  },
)
