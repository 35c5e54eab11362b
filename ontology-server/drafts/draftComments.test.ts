/*
 * Comments in a source are followed through typing, edits, undo, saving, publishing, pulling and
 * restarts, to see that they are neither lost nor doubled. Most tests play a fixed story on a
 * small Turtle text; the one over the formats plays random acts and compares the comments read
 * from a text with those its open ontology holds. Calling `start` again gives a new server on the
 * same store, so ontologies and drafts have to be fetched again from that one.
 */
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { nextStepTime } from "../changes/stepTime.ts"
import { applyOps } from "../edits/applyOps.ts"
import { readOp } from "../edits/EditRule.ts"
import { renameEntity } from "../edits/renameEntity.ts"
import { Fields } from "../http/Fields.ts"
import { formats, type OntologyFormat } from "../owl/formats.ts"
import { ontologyText } from "../owl/ontologyText.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { Refusal } from "../Refusal.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { sourceOf, typeSource } from "../testTyping.ts"
import { parseWithComments } from "../texts/readWithComments.ts"
import { publish, pull } from "./exchange.ts"
import { restore } from "./restore.ts"
import { newTeamStore } from "./testDraftStore.ts"

const user = (id: string) => ({ id, name: id, email: "", isAdministrator: false })
const edit = (open: OpenOntology, op: object) => applyOps(open, [readOp(new Fields(op))], user("eve"))
/**
 * Without an id the latest step is undone, and nothing was done after it. With an id it may be an
 * older step, and then the changes made since have to be handed over too. If there is no such
 * step, nothing happens.
 */
async function undo(open: OpenOntology, id?: string) {
  const entry = id === undefined ? open.history.nextUndos(1)[0] : open.history.get(id)
  if (!entry) return
  const later = id === undefined ? [] : await open.changesSince("undo", entry)
  await open.step("undo", entry, await open.contentOf(entry), { user: user("eve"), later })
}

const file = `@prefix : <http://x#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .

<http://x> a owl:Ontology .

# props
:p a owl:AnnotationProperty .
:q a owl:ObjectProperty .

# about A0
:A0 a owl:Class . # behind A0
# about A1
# in two lines
:A1   a   owl:Class ; # within A1
   # why
   rdfs:subClassOf :A0 .

`

test("a comment in the first line is undone alone", async () => {
  const shared = await (await newTeamStore("x.ttl", file)).start().shared()
  // Undone once without and once after a save. The first round ends with the text it began with,
  // so the second starts alike.
  for (const isSaved of [false, true]) {
    await typeSource(shared, text => `# Licence: CC BY 4.0\n${text}`)
    if (isSaved) await shared.save()
    await undo(shared)
    expect(await sourceOf(shared)).toBe(file)
  }
})

test("a class that comes back has its comments, whatever was typed since", async () => {
  const shared = await (await newTeamStore("x.ttl", file)).start().shared()
  const deleted = await edit(shared, { type: "deleteClass", iri: "http://x#A1" })
  expect(await sourceOf(shared)).not.toContain("in two lines")
  // Typed after the deletion, which is then no longer the latest step and has to be undone by its
  // id, past this one.
  await typeSource(shared, text => text.replace("# props", "# props\n# typed"))
  await shared.save()
  await undo(shared, deleted!.changeSetId)
  const text = await sourceOf(shared)
  for (const lines of ["# about A1\n# in two lines\n:A1", "# within A1", "# why", "# props\n# typed\n"])
    expect(text).toContain(lines)
})

test("a draft that is published again and again leaves each comment once", async () => {
  const server = (await newTeamStore("x.ttl", file)).start()
  const both = { get: () => "both" as const }
  for (let round = 0; round < 6; round++) {
    const draft = await server.draft("dora")
    // `$&` puts the matched line back, so the new comment goes right below it.
    await typeSource(draft, text => text.replace("# props\n", `$&# dora ${round}\n`))
    // Parts the two comments of a round. In the first round the copy published below has `# dora
    // 0` but not `# dora on 0`, which goes along with a later publication.
    const upTo = nextStepTime()
    const op = { type: "createClass", iri: `http://x#N${round}`, label: "new", parent: "http://x#A0" }
    await edit(await server.shared(), op)
    await typeSource(draft, text => text.replace("# props\n", `$&# dora on ${round}\n`))
    const note = { author: user("dora"), label: "Request", isByAuthor: false, upTo, request: upTo }
    await publish(await server.copy("dora", upTo), both, note)
    if (round % 3 === 0) await pull(await server.draft("dora"), both, user("dora"))
  }
  // Publishes what the last request left out, the second comment of the last round.
  await publish(await server.draft("dora"), both, { author: user("dora"), label: "All", isByAuthor: true })
  const lines = (await sourceOf(await server.shared())).match(/# dora.*/g)!
  // Six rounds of two comments make twelve lines. The set would be smaller if one of them stood
  // there twice.
  expect([lines.length, new Set(lines).size]).toEqual([12, 12])
})

test("a request that was raised before a class went leaves its comments once, whoever decides how", async () => {
  // A1 lies below A0, and `Math.min` puts both A2 and A3 below A1: for index 3 it gives min(2, 1)
  // = 1.
  const classes = [0, 1, 2, 3].map(
    index =>
      `\n# about A${index}\n:A${index} a owl:Class ${index > 0 ? `; rdfs:subClassOf :A${Math.min(index - 1, 1)} ` : ""}. # end ${index}\n`,
  )
  const content = `${file.slice(0, file.indexOf("# props"))}# props
:p a owl:ObjectProperty .
:q a owl:ObjectProperty .
:n a owl:AnnotationProperty .
${classes.join("")}
:i0 a :A1 .
:i1 a :A2 ; :p :i0 .
`
  const server = (await newTeamStore("x.ttl", content)).start()
  const shared = await server.shared()
  const x = (name: string) => `http://x#${name}`
  const draft = () => server.draft("dora")
  const below = (name: string, parent: string) => ({ type: "addSubClassOf", iri: x(name), target: x(parent) })
  const note = (count: number) => (text: string) => text.replace("# props\n", `$&# note ${count}\n`)
  const approve = async (upTo: string, choices: { readonly get: (item: string) => "mine" | "theirs" }) =>
    publish(await server.copy("dora", upTo), choices, {
      author: user("dora"),
      label: "Request",
      isByAuthor: false,
      upTo,
      request: upTo,
    })

  await edit(await draft(), { type: "deleteClass", iri: x("A0") })
  await edit(await draft(), { type: "deleteClass", iri: x("A1") })
  await edit(shared, below("A2", "B0"))
  await typeSource(await draft(), note(1))
  await edit(shared, below("A2", "B2"))
  // Taken before A3 gets its annotation, which is therefore not part of the first request.
  const first = nextStepTime()
  await edit(await draft(), { type: "addAnnotation", iri: x("A3"), property: x("n"), value: "new" })
  await approve(first, { get: () => "mine" })

  await edit(await draft(), { type: "deleteClass", iri: x("A3") })
  await typeSource(await draft(), note(3))
  // Both sides create A0 again, but under different parents, so there is something to decide about
  // it.
  await edit(shared, { type: "createClass", iri: x("A0"), label: "A0", parent: x("A3") })
  await edit(await draft(), { type: "createClass", iri: x("A0"), label: "A0", parent: x("B1") })
  await typeSource(await draft(), note(4))
  // The answer depends on the item: `theirs` for A0, which both sides created, and for A3, which
  // the draft deleted, and `mine` for the rest.
  await approve(nextStepTime(), { get: item => ([x("A0"), x("A3")].includes(item) ? "theirs" : "mine") })
  const notes = (await sourceOf(shared)).match(/# (?:note|about|end).*/g)!
  expect(notes).toHaveLength(new Set(notes).size)
  expect(notes).toEqual(expect.arrayContaining(["# note 1", "# note 3", "# note 4", "# about A3"]))
})

test("a kill between a comment and its text, or before a draft learns of its publication, neither loses nor doubles it", async () => {
  const { folder, path, start } = await newTeamStore("x.ttl", file)
  let server = start()
  const shared = await server.shared()
  await typeSource(shared, text => text.replace("# about A0", "# one\n# about A0\n# two"))
  await server.close()
  const log = join(folder, "changes.log")
  const written = await readFile(log, "utf8")
  // The search starts before the final line break, so it finds the one that ends the last line but
  // one. In `a\nbc\n`, of length 5, it starts at 3 and finds 1, and the last line begins at 2.
  const last = written.lastIndexOf("\n", written.length - 2) + 1
  expect(written.slice(last)).toContain('"typed"')
  // Puts the log back to before the typed step and leaves everything else in the folder, as if the
  // process had died in between. The new server still has to show both comments.
  await writeFile(log, written.slice(0, last))
  server = start()
  expect(await sourceOf(await server.shared())).toBe(file.replace("# about A0", "# one\n# about A0\n# two"))
  await typeSource(await server.draft("mia"), text => text.replace("# two", "# two\n# three"))
  // Just the first round has something new to publish. The later ones begin with a server whose
  // predecessor was not closed, and must not put `# three` in again.
  for (let round = 0; round < 3; round++) {
    const note = { author: user("mia"), label: "All", isByAuthor: true }
    await publish(await server.draft("mia"), new Map(), note)
    await (await server.shared()).save()
    server = start()
  }
  const now = file.replace("# about A0", "# one\n# about A0\n# two\n# three")
  expect([
    await sourceOf(await server.shared()),
    await sourceOf(await server.draft("mia")),
    await readFile(path, "utf8"),
  ]).toEqual([now, now, now])
})

const commented = (Object.keys(formats) as OntologyFormat[]).filter(format => format !== "jsonld")
test.each(commented.flatMap(format => testSeeds(1).map(seed => [format, seed] as const)))(
  "%s: a text has the comments of its ontology, whoever types, deletes and renames what (%s)",
  async (format, seed) => {
    const random = randomNumbers(seed)
    const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
    const text = format === "turtle" ? file : ontologyText(parseOntology(file).ontology, format)
    const { start } = await newTeamStore(`x.${formats[format].extension}`, text)
    let server = start()
    // Runs on through the whole test, so no two typed comments have the same text and a number
    // found twice means a doubled comment.
    let count = 0
    // There are just four classes to pick from, and the file begins with two of them, so acts
    // often meet on the same class or ask for something impossible.
    const iri = () => `http://x#${oneOf(["A0", "A1", "A2", "A3"])}`
    const who = async () =>
      oneOf([await server.shared(), await server.draft("mia"), await server.draft("olga")])
    const choices = { get: () => oneOf(["mine", "theirs", "both"] as const) }
    const inXml = format === "rdfxml" || format === "owlxml"
    const comment = () => (inXml ? `<!-- c${count++} -->` : `${format === "obo" ? "!" : "#"} c${count++}`)
    const typeAnywhere = (text: string) => {
      const lines = text.split("\n")
      // Finds comments by their number, so those that the file began with are not removed here.
      const comments = lines.flatMap((line, place) => (/^\s*(?:#|!|<!--) c\d/.test(line) ? [place] : []))
      if (random() < 0.3 && comments.length > 0) return lines.toSpliced(oneOf(comments), 1).join("\n")
      // Above that, XML has its declaration and the tag that opens all.
      const first = lines.findIndex(line => line.trim() === "")
      // Keeps the comment above the last line, which may be a closing tag. With 20 lines and
      // `first` at 5 the place is 5 plus 0 to 13, so at most 18; index 19 is the empty rest after
      // the last line break.
      const place = first + Math.floor(random() * (lines.length - 1 - first))
      return lines.toSpliced(place, 0, oneOf(["", "  "]) + comment()).join("\n")
    }
    const randomOp = (): object =>
      oneOf([
        { type: "createClass", iri: iri(), label: "new", parent: iri() },
        { type: "deleteClass", iri: iri() },
        { type: "addSubClassOf", iri: iri(), target: iri() },
        { type: "deleteSubClassOf", iri: iri(), target: iri() },
        { type: "updateClassLabel", iri: iri(), label: oneOf(["one", "two"]) },
      ])
    // Editing and typing are listed twice and so come up twice as often as the other acts.
    const acts: readonly (() => Promise<unknown>)[] = [
      async () => edit(await who(), randomOp()),
      async () => edit(await who(), randomOp()),
      async () => renameEntity(await who(), iri(), iri(), user("eve")),
      async () => typeSource(await who(), typeAnywhere),
      async () => typeSource(await who(), typeAnywhere),
      async () => undo(await who()),
      async () => (await server.shared()).save(),
      async () => {
        const id = oneOf(["mia", "olga"])
        await pull(await server.draft(id), choices, user(id))
      },
      async () => {
        const id = oneOf(["mia", "olga"])
        await publish(await server.draft(id), choices, { author: user(id), label: "All", isByAuthor: true })
      },
      async () => {
        const id = oneOf(["mia", "olga"])
        await (await server.draft(id)).settled()
        const upTo = nextStepTime()
        const note = { author: user(id), label: "Request", isByAuthor: false, upTo, request: upTo }
        await publish(await server.copy(id, upTo), choices, note)
      },
      async () => {
        const shared = await server.shared()
        const published = shared.history.publications.at(-1)?.set
        const entry = published && shared.history.get(published.id)
        if (!entry) return
        // A publication that is already undone is redone, so this act goes back and forth when it
        // is picked again.
        const type = entry.undone.size > 0 ? "redo" : "undo"
        const later = await shared.changesSince(type, entry)
        await shared.step(type, entry, await shared.contentOf(entry), { user: user("eve"), later })
        const { author, request } = published.publishes!
        const draft = await server.draft(author)
        // What an author published without a request counts as restored, so `restore` is called
        // just for a request that was undone now and that the draft has not restored yet.
        const isRestored = request === undefined || draft.restoredAt(request) !== undefined
        if (type === "undo" && !isRestored) await restore(draft, entry, user(author))
      },
      async () => {
        server = start()
      },
    ]
    const linesOf = (ontology: OpenOntology["ontology"]) =>
      Array.from(ontology.axioms("Comment"), line => line.text).sort()
    for (let round = 0; round < 60; round++) {
      const act = Math.floor(random() * acts.length)
      // A refusal is a fair answer to an impossible act, and the checks below still follow it.
      // Another error fails the test.
      await acts[act]!().catch(error => {
        if (!(error instanceof Refusal)) throw error
      })
      for (const open of [await server.shared(), await server.draft("mia"), await server.draft("olga")]) {
        const text = await sourceOf(open)
        const { ontology } = parseWithComments(text, format)
        expect([round, act, linesOf(ontology)], text).toEqual([round, act, linesOf(open.ontology)])
        const typed = text.match(/c\d+/g) ?? []
        expect([round, act, typed]).toEqual([round, act, [...new Set(typed)]])
      }
    }
  },
)

test("a comment does not come back without the class that others have deleted", async () => {
  const { start } = await newTeamStore("x.ttl", file)
  let server = start()
  const mine = () => server.draft("mia")
  await typeSource(await mine(), text => text.replace("# about A0", "# mine\n# about A0"))
  // This is the step undone below. By itself that would bring `# mine` back above A0, but A0 is
  // gone by then.
  await typeSource(await mine(), text => text.replace("# mine\n", ""))
  await edit(await server.shared(), { type: "deleteClass", iri: "http://x#A0" })
  await pull(await mine(), new Map(), user("mia"))
  await undo(await mine())
  const linesOf = ({ ontology }: OpenOntology) => Array.from(ontology.axioms("Comment"), ({ text }) => text)
  expect(linesOf(await mine())).not.toContain("mine")
  // The draft is settled and then read again by a new server, as the comment could also come back
  // from what was stored.
  await (await mine()).settled()
  server = start()
  expect(linesOf(await mine())).not.toContain("mine")
})
