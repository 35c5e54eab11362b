/*
 * Checks that edits, saves and undos survive restarts, kills, damaged files and disks that refuse
 * a write, using real files in temporary folders. `ontologies` writes the stored file into two
 * folders and gives back `start`, which opens a folder through a new `OpenOntologies`, so that
 * whatever the second opening knows has come from disk. A test usually commits and saves on one
 * opening, may then change "content" or "changes.log" by hand, and compares a later opening with
 * the first one or with the bytes of the file. Since an earlier opening is not closed by a later
 * `start`, its commits and saves have to be awaited before the folder is read again.
 */
import { readFileSync } from "node:fs"
import { readdir, readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { expect, test } from "vitest"
import { AppendLog, readBody } from "../disk/AppendLog.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { desktopUser } from "../projects/User.ts"
import { temporaryFolder } from "../testServer.ts"
import { typeSource } from "../testTyping.ts"
import { OpenOntologies } from "./OpenOntologies.ts"
import type { SharedOntology } from "./SharedOntology.ts"

const x = (name: string) => `http://x.org/#${name}`
/**
 * `stored` declares this one but lacks the axiom below. On a fresh ontology, adding `pizza` and
 * removing `food` therefore changes nothing, while adding `food` and removing `pizza` changes
 * both. Many expected values rest on that.
 */
const pizza: Axiom = { type: "Declaration", kind: "Class", entity: x("Pizza") }
const food: Axiom = { type: "SubClassOf", subClass: x("Bread"), superClass: x("Food") }
/**
 * Goes with almost every commit. Its label comes back in the `done` list of a step, where some
 * tests look for "Edit".
 */
const note = { user: desktopUser, label: "Edit", operations: [] }

/**
 * The layout matters as much as the axioms: tests find places by strings such as
 * "Declaration(Class(:Bread" and compare whole files byte by byte. There is no line break after
 * the last bracket, so text that is appended stands right behind it.
 */
const stored = `Prefix(:=<http://x.org/#>)
Ontology(<http://x.org/>
Declaration(Class(:Food))
Declaration(Class(:Bread))
Declaration(Class(:Pizza)))`

/** Ontologies named "a" and "b", each in a folder of its own; `restart` forgets what is in memory. */
async function ontologies({ content = stored, ...options }: { idleBytes?: number; content?: string } = {}) {
  // Both folders are made anew for each call, so tests share nothing, and damage done to "a" can
  // be checked to leave "b" alone.
  const folders = new Map([
    ["a", await temporaryFolder()],
    ["b", await temporaryFolder()],
  ])
  // Has to be on disk before anything is opened, because opening reads this path. The other files
  // of an ontology, such as changes.log, come to lie beside it.
  for (const folder of folders.values()) await writeFile(join(folder, "content"), content)
  // Forgets by making a new `OpenOntologies` with empty maps. The former one is neither closed nor
  // told, so ontologies from it go on working on the same folder, as they would not after a real
  // restart.
  const restart = () =>
    new OpenOntologies({
      // Knows "a" and "b" alone. Any other id gives undefined, which `OpenOntologies` turns into
      // the refusal that the ontology does not exist any more.
      find(id) {
        const folder = folders.get(id)
        return folder
          ? {
              ontologyId: id,
              projectId: id,
              fileId: id,
              folder,
              path: join(folder, "content"),
              name: "x.ofn",
            }
          : undefined
      },
      ...options,
    })
  // Two calls give two separate objects even for the same id, since each call has its own
  // `OpenOntologies`. A test that needs the same object again calls `restart` and keeps what it
  // returns.
  const start = async (id = "a") => (await restart().open(id)).shared
  const contentOf = (id: string) => readFile(join(folders.get(id)!, "content"), "utf8")
  return { ...options, restart, start, contentOf, folders }
}

// The first commit asks for what is so already: it returns undefined, leaves the version at 1 and
// makes no entry to undo. The second really changes something, so it is the one entry found after
// the restart.
test("edits come back after a restart, with what they left unsaved", async () => {
  const { start } = await ontologies()
  const open = await start()
  expect(await open.commit({ added: [pizza], removed: [food] }, note)).toBeUndefined()
  expect(open).toMatchObject({ sourceVersion: 1, unsavedCount: 0 })
  const first = await open.commit({ added: [food], removed: [pizza] }, note)
  const again = await start()
  expect([again.ontology.has(food), again.ontology.has(pizza)]).toEqual([true, false])
  expect(again).toMatchObject({
    sourceVersion: first?.version,
    unsavedCount: 1,
    updatedAt: open.updatedAt,
  })
  expect(again.history.nextUndos(9).map(entry => entry.set.id)).toEqual([first?.changeSetId])
  // This reverses the edit from before the restart. The axioms are then those of the stored file
  // again, so the unsaved count goes from 1 to 0 without a save.
  await again.commit({ added: [pizza], removed: [food] }, note)
  expect(again.unsavedCount).toBe(0)
})

test("what the file's format cannot hold is refused before a save could lose it", async () => {
  const { start } = await ontologies()
  const open = await start()
  // Functional syntax has no place for a bare RDF triple. It is committed together with `food` and
  // the removal of `pizza` to show that the refusal takes in the whole commit: neither of the
  // other two changes may be made.
  const data: Axiom = { type: "Triple", subject: x("a"), predicate: x("next"), object: x("b") }
  await expect(open.commit({ added: [food, data], removed: [pizza] }, note)).rejects.toThrow("other RDF data")
  expect([open.ontology.has(food), open.ontology.has(pizza), open.unsavedCount]).toEqual([false, true, 0])
})

test("a save writes the stored file and keeps the history, also while edits go on", async () => {
  const { start, contentOf } = await ontologies()
  const open = await start()
  await open.commit({ added: [food], removed: [] }, note)
  // Not awaited, so that the commits below run while the file is being written.
  const saving = open.save()
  // Even rounds remove `pizza` and odd ones add it, so every commit changes something. After round
  // 49 it is there, and the commit behind the loop removes it for good. With the first commit that
  // makes 1 + 50 + 1 = 52 entries to undo.
  for (let edits = 0; edits < 50; edits++)
    await open.commit(
      edits % 2 === 0 ? { added: [], removed: [pizza] } : { added: [pizza], removed: [] },
      note,
    )
  await open.commit({ added: [], removed: [pizza] }, note)
  expect(await saving).toBe("edited")
  const saved = await contentOf("a")
  expect(saved).toContain("SubClassOf(:Bread :Food)")
  const again = await start()
  // How many of the edits the save took in depends on timing. The last state lacks `pizza`, so
  // something is unsaved exactly when the file still declares it; a fixed number could not be
  // expected here.
  for (const { unsavedCount, ontology, history } of [open, again]) {
    expect(unsavedCount > 0).toBe(saved.includes("Declaration(Class(:Pizza))"))
    expect([ontology.has(food), ontology.has(pizza)]).toEqual([true, false])
    expect(history.nextUndos(99)).toHaveLength(52)
  }
  await again.save()
  // False tells that there was nothing to write, as the save just before has brought the file up
  // to date.
  expect(await again.save()).toBe(false)
  // Latest first, since each undo restores the state in which the one before it was made. At the
  // end the axioms are those of the original file, but the file on disk was saved with `food` and
  // without `pizza`, so there is something unsaved again.
  for (const entry of again.history.nextUndos(99))
    await again.step("undo", entry, await again.contentOf(entry), { user: desktopUser })
  expect([again.ontology.has(food), again.ontology.has(pizza)]).toEqual([false, true])
  expect(again.unsavedCount).toBeGreaterThan(0)
})

test.each([false, true])(
  "what is undone gives the file back as it was, also after a restart; each step saved: %s",
  async savesEach => {
    // Odd spacing and a comment that no axiom holds. Only the former text itself can bring these
    // back, so an undo that merely wrote the declaration anew would fail the comparison of bytes.
    const content = stored.replace("Declaration(Class(:Bread", "\n# baked\n  Declaration( Class(:Bread")
    const { start, contentOf } = await ontologies({ content })
    let open = await start()
    // The list is worked out once, before the first commit, when `food` is not there yet. The
    // second change therefore takes out the declaration of Bread and its comment but leaves the
    // subclass axiom, which the first undo entry still has to deal with.
    for (const changes of [
      { added: [food], removed: [] },
      { added: [], removed: [...open.ontology.naming(x("Bread")), ...open.ontology.commentsOf(x("Bread"))] },
    ]) {
      await open.commit(changes, note)
      await open.save()
      expect(await contentOf("a")).not.toBe(content)
      // Later steps run on what was read from disk, so the former text has to be known from there
      // and not from memory.
      open = await start()
    }
    expect(await contentOf("a")).not.toContain("baked")
    // The entries are taken once, before the first undo, and come latest first: the removal of
    // Bread, then the adding of `food`. With `savesEach` the file passes through the text in
    // between; without it both undos reach the file in one save.
    for (const entry of open.history.nextUndos(2)) {
      await open.step("undo", entry, await open.contentOf(entry), { user: desktopUser })
      if (savesEach) await open.save()
    }
    await open.save()
    expect(await contentOf("a")).toBe(content)
  },
)

test("comments that were typed stay when edits before and after them are undone", async () => {
  const { start, contentOf } = await ontologies()
  const open = await start()
  await open.commit({ added: [food], removed: [] }, note)
  await open.save()
  // "$&" puts the matched text back in, so the comment comes before the declaration without
  // replacing it.
  const typed = (await contentOf("a")).replace("Declaration(Class(:Bread", "# baked\n$&")
  await typeSource(open, () => typed)
  const again = await start()
  await again.commit({ added: [], removed: [pizza] }, note)
  await again.save()
  const texts: string[] = []
  // The three entries are the removal of `pizza`, the typed text and the adding of `food`. The one
  // in the middle is skipped, as it is the edit that has to stay.
  const [last, , first] = again.history.nextUndos(3)
  for (const entry of [last!, first!]) {
    // What came after the entry has to be handed to `step`, because `food` is undone while the
    // typed comment, a later edit, remains in force. It is asked for anew in each round, since the
    // undo before has changed the history.
    const later = await again.changesSince("undo", entry)
    await again.step("undo", entry, await again.contentOf(entry), { user: desktopUser, later })
    await again.save()
    texts.push(await contentOf("a"))
  }
  // First `pizza` is back, which gives the typed text exactly. Then `food` is gone as well, which
  // gives the original with nothing but the comment added.
  expect(texts).toEqual([typed, stored.replace("Declaration(Class(:Bread", "# baked\n$&")])
})

test("a text that was typed while others edited does not take their edit away after a restart", async () => {
  const { start, contentOf } = await ontologies()
  const open = await start()
  // Marks the state that the typist had before them, so it must be taken before the commit. The
  // text kept below lacks `food`; with this mark that can be told from a deletion, as the axiom
  // came later.
  const since = open.ontology.changesFromNow()
  await open.commit({ added: [food], removed: [] }, note)
  await open.keepText({ text: Buffer.from(`${stored}\n`), since }, desktopUser, undefined)
  const again = await start()
  await again.save()
  expect(await contentOf("a")).toContain(")\n")
  expect((await start()).ontology.has(food)).toBe(true)
})

test("a kill after a save has replaced the file takes nothing out of it that came after typed comments", async () => {
  const { start, contentOf, folders } = await ontologies()
  const open = await start()
  await typeSource(open, text => `${text}# typed`)
  await open.commit({ added: [food], removed: [pizza] }, note)
  const folder = folders.get("a")!
  // Whatever lies beside the stored file is copied before the save and put back after it. The
  // folder then looks as if the server had been killed once "content" was replaced but before
  // anything else was written.
  const names = (await readdir(folder)).filter(name => name !== "content")
  const before = await Promise.all(
    names.map(async name => [name, await readFile(join(folder, name))] as const),
  )
  await open.save()
  const saved = await contentOf("a")
  for (const [name, bytes] of before) await writeFile(join(folder, name), bytes)
  // The log now speaks of edits that the file has already. Making them a second time, at places
  // meant for the older text, could cut into the typed comment, so another save must leave the
  // bytes as they are.
  const again = await start()
  await again.save()
  expect(await contentOf("a")).toBe(saved)
})

test("a new term of an OBO file goes as a whole when it is undone after a restart", async () => {
  const content =
    "format-version: 1.2\ndefault-namespace: sky\nontology: cloud\n\n[Term]\nid: CLOUD:0000001\nname: cloud\n"
  const { start, contentOf } = await ontologies({ content })
  const open = await start()
  // The IRIs that belong to OBO ids: CLOUD_0000001 is the term CLOUD:0000001 from the file, and
  // CLOUD_0000002 is the new one.
  const [cloud, fog] = ["1", "2"].map(number => `http://purl.obolibrary.org/obo/CLOUD_000000${number}`)
  const added: Axiom[] = [
    { type: "Declaration", kind: "Class", entity: fog! },
    { type: "SubClassOf", subClass: fog!, superClass: cloud! },
  ]
  await open.commit({ added, removed: [] }, note)
  await open.save()
  const again = await start()
  const [entry] = again.history.nextUndos(1)
  await again.step("undo", entry!, await again.contentOf(entry!), { user: desktopUser })
  // The commit added two axioms, but a term read back from an OBO file can have more, such as its
  // id. The undo has to take these along, or a remnant of the term would stay in the ontology and
  // in the file.
  expect(again.ontology.naming(fog!)).toEqual([])
  await again.save()
  expect(await contentOf("a")).toBe(content)
})

test.each([
  ["an alternative id tells of", "alt_id: C:2\n", ""],
  ["has an alternative id", "", "alt_id: C:3\n"],
  ["is an individual as well", "", "", "owl-axioms: Ontology(ClassAssertion(<C:1> <C:2>))\n"],
])(
  "a class of an OBO file that %s does not come back after a restart, and is undone to the same bytes",
  async (_, ...lines) => {
    // The rows differ in what else speaks of C:2: an alternative id in the stanza of C:1, one of
    // its own, or an assertion in the header. The first two rows have no third text, hence the
    // default.
    const [first, second, header = ""] = lines
    const obo = "http://purl.obolibrary.org/obo/C_"
    const content = `format-version: 1.2
${header.replaceAll("<C:", `<${obo}`)}ontology: c

[Term]
id: C:1
name: cloud
${first}
[Term]
id: C:2
name: fog
${second}is_a: C:1 ! cloud
`
    const { start, contentOf } = await ontologies({ content })
    const open = await start()
    // Takes out all that names C:2 apart from its class assertion. In the third row C:2 thus stays
    // as an individual, and reading the saved file must not make a class of it again.
    const removed = open.ontology.naming(`${obo}2`).filter(({ type }) => type !== "ClassAssertion")
    await open.commit({ added: [], removed }, note)
    await open.save()
    const again = await start()
    expect(again.ontology.has({ type: "SubClassOf", subClass: `${obo}2`, superClass: `${obo}1` })).toBe(false)
    // Compared with the opening that made the edit, as what remains may still mention C:2 and
    // could bring the class back when the file is read.
    expect([...again.ontology.entities("Class")]).toEqual([...open.ontology.entities("Class")])
    const [entry] = again.history.nextUndos(1)
    await again.step("undo", entry!, await again.contentOf(entry!), { user: desktopUser })
    await again.save()
    expect(await contentOf("a")).toBe(content)
  },
)

/**
 * Uses rdfs:Class in place of owl:Class, and :Roll is a class and an instance of :Bread at once. A
 * save that wrote these in the newer vocabulary would not come back to the same bytes.
 */
const older = `@prefix : <http://x.org/#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
:Bread a rdfs:Class ; rdfs:label "bread" .
:Roll a rdfs:Class , :Bread ; rdfs:subClassOf :Bread .
`
const breadTerm = "http://purl.obolibrary.org/obo/FOOD_1"
const terms = "ontology: food\n\n[Term]\nid: FOOD:1\nname: bread\n\n[Term]\nid: FOOD:2\nis_a: FOOD:1\n"
/**
 * Renames by replacing the name in the JSON of every axiom that `naming` gives. For the OBO file
 * FOOD_1 becomes FOOD_10, and FOOD_2, which is a kind of it, has its superclass changed too. Going
 * through JSON makes copies, so `removed` keeps the old name.
 */
const renamed = (ontology: Ontology, name: string, now: string) => {
  const removed = ontology.naming(name)
  return { removed, added: JSON.parse(JSON.stringify(removed).replaceAll(name, now)) }
}
test.each<[what: string, content: string, change: (ontology: Ontology) => Partial<AxiomChanges>]>([
  ["a new name in an older vocabulary", older, ontology => renamed(ontology, x("Bread"), x("Loaf"))],
  ["a new name in an OBO file", terms, ontology => renamed(ontology, breadTerm, `${breadTerm}0`)],
  [
    "the declaration of what is used already",
    older,
    () => ({ added: [{ type: "Declaration", kind: "NamedIndividual", entity: x("Roll") }] }),
  ],
])("%s is saved, and undone after a restart", async (_, content, change) => {
  const { start, contentOf } = await ontologies({ content })
  const open = await start()
  // The change is worked out from the open ontology before the commit. The empty lists stand in
  // for whichever side a row leaves out, as the last one does with `removed`.
  await open.commit({ added: [], removed: [], ...change(open.ontology) }, note)
  await open.save()
  const again = await start()
  const [entry] = again.history.nextUndos(1)
  const step = await again.step("undo", entry!, await again.contentOf(entry!), { user: desktopUser })
  expect(step.skipped).toEqual([])
  await again.save()
  expect(await contentOf("a")).toBe(content)
})

test.each([
  ["ISO-8859-1", "für später"],
  ["US-ASCII", "for later"],
])("a file in %s is in UTF-8 after a save, and else as it was", async (encoding, comment) => {
  // The three spaces after owl:Class are there to show that untouched lines keep their layout.
  const content = `<?xml version="1.0" encoding="${encoding}"?>
<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#" xmlns:owl="http://www.w3.org/2002/07/owl#">
  <!-- ${comment} -->
  <owl:Class   rdf:about="${x("Bread")}"/>
  <owl:Class   rdf:about="${x("Pizza")}"/>
</rdf:RDF>
`
  const { start, contentOf, folders } = await ontologies()
  // Written as Latin-1, where "ü" is one byte; for the ASCII comment the bytes are the same in
  // either encoding. It has to replace the default content before the first opening.
  await writeFile(join(folders.get("a")!, "content"), content, "latin1")
  const open = await start()
  await open.commit({ added: [], removed: [pizza] }, note)
  expect(await open.save()).toBe("edited")
  // Two things may differ: the encoding named in the first line, and the line of Pizza, which is
  // gone. As `contentOf` reads UTF-8, an "ü" left in its old byte would show up as another
  // character.
  const after = content.replace(encoding, "UTF-8").replace(/.*Pizza.*\n/, "")
  expect(await contentOf("a")).toBe(after)
})

test("a file that has to be laid out anew keeps its comments", async () => {
  // These twenty stand between a comment and the declaration of Bread, with spacing of their own,
  // so that the comment is far from its former surroundings.
  const classes = Array.from({ length: 20 }, (_, number) => `  Declaration(  Class( :C${number} ) )`)
  const content = stored
    .replace("Declaration(Class(:Pizza", `# flat\nDeclaration(Class(:Pizza`)
    .replace("Declaration(Class(:Bread", `# SubClassOf(:Pizza :Bread)\n\n${classes.join("\n")}\n$&`)
  const { start, contentOf } = await ontologies({ content })
  const open = await start()
  // All the short names in the file rest on the empty prefix, so taking it out touches nearly
  // every line. That is why the save is expected to answer "laid out" where others answer
  // "edited".
  await open.commit({ added: [], removed: [{ type: "Prefix", prefix: "", namespace: x("") }] }, note)
  expect(await open.save()).toBe("laid out")
  const text = await contentOf("a")
  // The name of Pizza may be written in another way without the prefix, hence the loose pattern.
  // What counts is that the comment still stands right above that declaration. The other comment
  // looks like an axiom and must not be read as one.
  expect(text).toMatch(/# flat\nDeclaration\(Class\(\S*Pizza/)
  expect(text).toContain("# SubClassOf(:Pizza :Bread)")
  const again = await start()
  expect(again.unsavedCount).toBe(0)
  // JSON leaves out fields that are undefined, so `near` plays no part in the comparison. Sorting
  // does the same for the order, which a new layout may change.
  const said = (each: typeof open) =>
    Array.from(each.ontology.axioms(), axiom => JSON.stringify({ ...axiom, near: undefined })).sort()
  expect(said(again)).toEqual(said(open))
})

test("a step is told when it is on disk, in the order of the versions", async () => {
  const { start, folders } = await ontologies()
  const open = await start()
  const told: unknown[] = []
  // Reads the log synchronously inside the listener, so it sees the disk at the very moment of the
  // telling. An asynchronous read could find a record that was written later.
  open.onApplied(({ version, auditId }) =>
    told.push([version, readFileSync(join(folders.get("a")!, "changes.log"), "utf8").includes(auditId)]),
  )
  // Both are started before either has finished; the versions and the telling must still follow
  // the order in which they were called.
  const [first, second] = await Promise.all([
    open.commit({ added: [food], removed: [] }, note),
    open.commit({ added: [], removed: [pizza] }, note),
  ])
  expect(told).toEqual([
    [first!.version, true],
    [second!.version, true],
  ])
  expect(second!.version).toBeGreaterThan(first!.version)
})

test("a kill between the stored file and its note in the log does no harm", async () => {
  const { start, folders } = await ontologies()
  const open = await start()
  await open.commit({ added: [food], removed: [pizza] }, note)
  await open.commit({ added: [pizza], removed: [] }, note)
  const log = join(folders.get("a")!, "changes.log")
  // The log as it was before the save is put back afterwards. The new file then stands beside a
  // log that still calls both edits unsaved, and the restart has to find that the file holds them:
  // nothing is unsaved.
  const unsaved = await readFile(log)
  await open.save()
  await writeFile(log, unsaved)
  const again = await start()
  expect([again.ontology.has(food), again.ontology.has(pizza), again.unsavedCount]).toEqual([true, true, 0])
})

test("a copy of the folder that has the file from before a save lacks nothing", async () => {
  const { start, folders } = await ontologies()
  const open = await start()
  const file = join(folders.get("a")!, "content")
  // Collects three texts: the original, the one with `food` and without `pizza`, and the one with
  // both. Each is then put beside the newest log, and each time the log has to supply what the
  // text lacks.
  const files = [await readFile(file)]
  for (const change of [
    { added: [food], removed: [pizza] },
    { added: [pizza], removed: [] },
  ]) {
    await open.commit(change, note)
    await open.save()
    files.push(await readFile(file))
  }
  for (const former of files) {
    await writeFile(file, former)
    const { ontology } = await start()
    expect([ontology.has(food), ontology.has(pizza)]).toEqual([true, true])
  }
})

/** So many that they are made in a thread of their own. */
const labels = (text: string): Axiom[] =>
  Array.from({ length: 6_000 }, (_, number) => ({
    type: "AnnotationAssertion",
    property: "http://www.w3.org/2000/01/rdf-schema#label",
    subject: x("Pizza"),
    value: { value: `${text} ${number} ${"long ".repeat(60)}` },
  }))

test("a very large edit is seen as a whole or not at all, and undone and restored like any other", async () => {
  const { start } = await ontologies()
  const open = await start()
  const first = labels("first")
  const second = labels("second")
  // Looks at the first and last axiom of each batch and at `food`, which is enough to notice an
  // edit that is half made. `before` and `after` are the two answers allowed.
  const holds = ({ ontology }: typeof open) =>
    [first[0]!, first.at(-1)!, second[0]!, second.at(-1)!, food].map(axiom => ontology.has(axiom))
  const [before, after] = [
    [true, true, false, false, false],
    [false, false, true, true, true],
  ]
  // Two commits of 3,000 each, which is where the unsaved count of 2 comes from once the large
  // edit has been undone.
  for (const added of [first.slice(3_000), first.slice(0, 3_000)])
    await open.commit({ added, removed: [] }, note)
  const editing = open.commit({ added: [...second, food], removed: first }, note)
  // Looks about every five milliseconds until the edit is done. The race gives "waiting" while the
  // timer wins, and each look must find one of the two whole states, never a mixture.
  while ((await Promise.race([editing, wait(5, "waiting")])) === "waiting")
    expect([before, after]).toContainEqual(holds(open))
  expect(holds(open)).toEqual(after)
  expect(open.entities.ownLabel(x("Pizza"))).toMatch(/^second/)
  const [entry] = open.history.nextUndos(1)
  const undone = await open.step("undo", entry!, await open.contentOf(entry!), { user: desktopUser })
  expect(undone).toMatchObject({ done: [{ label: "Edit" }], skipped: [] })
  const again = await start()
  for (const each of [open, again]) {
    expect(holds(each)).toEqual(before)
    expect(each).toMatchObject({ unsavedCount: 2, sourceVersion: undone.change?.version })
    expect(each.ontology.size).toBe(open.ontology.size)
    expect(OntologyHeader.of(each).counts).toEqual(OntologyHeader.of(open).counts)
  }
})

test("a very large edit and others' edits meanwhile are all made; it comes to nothing when the disk refuses it", async () => {
  const { start, folders } = await ontologies()
  const open = await start()
  const old = labels("old")
  await open.commit({ added: old, removed: [] }, note)
  // Taken with the 6,000 old labels in. The large edit swaps them for as many new ones, and the
  // old label removed meanwhile would have gone anyway, so `food` alone makes the difference:
  // `size` + 1.
  const { size } = open.ontology
  const editing = open.commit({ added: labels("new"), removed: old }, note)
  await open.commit({ added: [food], removed: [] }, note)
  // This one is about the same axioms, so that the large one is worked out again.
  await open.commit({ added: [], removed: [old[0]!] }, note)
  await editing
  const isWhole = ({ ontology, entities }: typeof open) => {
    expect(ontology.size).toBe(size + 1)
    expect(ontology.has(food)).toBe(true)
    expect(entities.ownLabel(x("Pizza"))).toMatch(/^new/)
  }
  isWhole(open)
  isWhole(await start())
  // Comes after the restart has been checked, because the folder is needed for that. From here on
  // no record can be written, and the refused commit must leave the ontology in memory as it was.
  await rm(folders.get("a")!, { recursive: true })
  await expect(open.commit({ added: old, removed: [food] }, note)).rejects.toThrow()
  isWhole(open)
})

test.each([
  ["short", [{ type: "Declaration", kind: "Class", entity: x("Soup") }]],
  ["long", labels("long")],
] satisfies [string, Axiom[]][])(
  "a damaged record of a %s change takes no other one away, and is told",
  async (_, added) => {
    const { start, folders } = await ontologies()
    const open = await start()
    await open.commit({ added, removed: [] }, note)
    const log = join(folders.get("a")!, "changes.log")
    // The length of the log up to here tells where the first change ends, as the next record is
    // put behind it.
    const bytes = await readFile(log)
    await open.commit({ added: [food], removed: [] }, note)
    const all = await readFile(log)
    // Flips the lowest bit of a byte shortly before that end, so the first change is damaged while
    // the record of `food` behind it stays whole.
    all[bytes.length - 9]! ^= 1
    await writeFile(log, all)
    const again = await start()
    expect(again.warnings).toEqual([expect.stringContaining("change history is damaged")])
    expect(again.ontology.has(food)).toBe(true)
    expect((await start("b")).warnings).toEqual([])
  },
)

test("edits go on when somebody deletes the log, and nothing is lost but the way back", async () => {
  const { start, folders } = await ontologies()
  const open = await start()
  // Changes nothing, as `stored` has `pizza` and lacks `food`. The edits that count are the next
  // two, and the log is deleted between them: `food` must survive, but just the removal of `pizza`
  // can be undone.
  await open.commit({ added: [pizza], removed: [food] }, note)
  await open.commit({ added: [food], removed: [] }, note)
  await rm(join(folders.get("a")!, "changes.log"))
  await open.commit({ added: [], removed: [pizza] }, note)
  const again = await start()
  for (const each of [open, again]) {
    expect([each.ontology.has(food), each.ontology.has(pizza)]).toEqual([true, false])
    expect(each.history.nextUndos(9)).toHaveLength(1)
  }
})

// No commit follows the deletion in these cases, so closing or `renewLog` has to be the occasion
// on which `food` gets back to disk. The history stays empty, since the record of that edit went
// with the log.
test.each<[string, (open: SharedOntology) => Promise<unknown>]>([
  ["the server ends", open => open.close()],
  ["somebody looks at the ontology", open => open.renewLog()],
])("what only a deleted log has known is kept when %s", async (_, next) => {
  const { start, folders } = await ontologies()
  const open = await start()
  await open.commit({ added: [food], removed: [] }, note)
  await rm(join(folders.get("a")!, "changes.log"))
  await next(open)
  expect([...open.history.latestFirst()]).toEqual([])
  expect((await start()).ontology.has(food)).toBe(true)
})

test("a stored file that somebody deletes while its ontology is open is written again", async () => {
  const { start, contentOf, folders } = await ontologies()
  const open = await start()
  await open.commit({ added: [food], removed: [] }, note)
  await rm(join(folders.get("a")!, "content"))
  // Asked for while the file is missing and before the save, so the text has to come from
  // elsewhere. The save must then write just this text.
  const { text } = await open.text()
  await open.save()
  expect(await contentOf("a")).toBe((await text.joined()).toString())
  const again = await start()
  expect([again.ontology.has(food), again.ontology.has(pizza), again.unsavedCount]).toEqual([true, true, 0])
  const [edit] = again.history.nextUndos(1)
  await again.step("undo", edit!, await again.contentOf(edit!), { user: desktopUser })
  await again.save()
  expect(await contentOf("a")).toContain("Declaration(Class(:Pizza))")
  expect(await contentOf("a")).not.toContain("SubClassOf")
})

// Each row removes something that reading the saved file yields again. In the first, toast still
// has a type, so its frame stays, and the frame is a declaration in itself. The undo then finds
// the axiom already there and must count that as done, not as skipped.
test.each<[what: string, content: string, comesBack: Axiom]>([
  [
    "a declaration",
    "Prefix: : <http://x.org/#>\nOntology: <http://x.org/>\nClass: Food\nIndividual: toast\n  Types: Food",
    { type: "Declaration", kind: "NamedIndividual", entity: x("toast") },
  ],
  [
    "a prefix",
    "Prefix: : <http://x.org/#>\nOntology: <http://x.org/>\nClass: Food",
    { type: "Prefix", prefix: "", namespace: "http://x.org/#" },
  ],
  [
    "a term's ID",
    "format-version: 1.2\nontology: x\n\n[Term]\nid: X:1\n\n[Term]\nid: X:2\n",
    {
      type: "AnnotationAssertion",
      property: "http://www.geneontology.org/formats/oboInOwl#id",
      subject: "http://purl.obolibrary.org/obo/X_1",
      value: { value: "X:1" },
    },
  ],
])("an undo is not held up by %s that came with the saved file", async (_, content, comesBack) => {
  const { start } = await ontologies({ content })
  const open = await start()
  await open.commit({ added: [], removed: [comesBack] }, note)
  await open.save()
  const again = await start()
  const [entry] = again.history.nextUndos(1)
  const { done, skipped } = await again.step("undo", entry!, await again.contentOf(entry!), {
    user: desktopUser,
  })
  expect([done, skipped]).toMatchObject([[{ label: "Edit" }], []])
})

test("a redo is not held up by the id that only the saved file gave what was deleted", async () => {
  const content = "format-version: 1.2\nontology: x\n\n[Instance]\nid: X:1\n"
  const { start } = await ontologies({ content })
  const entity = "http://purl.obolibrary.org/obo/X_2"
  const open = await start()
  await open.commit({ added: [{ type: "Declaration", kind: "NamedIndividual", entity }], removed: [] }, note)
  await open.save()
  const again = await start()
  // After the restart `naming` also gives the id that came from the saved file, so the deletion
  // holds more than the first commit had added.
  await again.commit({ added: [], removed: again.ontology.naming(entity) }, note)
  // Undoes the deletion and the creation, then makes both again. The creation brings back the bare
  // declaration without the id, so the last redo is to remove an id that is not there, and still
  // nothing may be skipped.
  for (const direction of ["undo", "undo", "redo", "redo"] as const) {
    const { history } = again
    const [entry] = direction === "undo" ? history.nextUndos(1) : history.nextRedos(1)
    const made = await again.step(direction, entry!, await again.contentOf(entry!), { user: desktopUser })
    expect(made.skipped).toEqual([])
  }
  expect(again.ontology.naming(entity)).toEqual([])
})

test("a save that fails loses nothing and leaves everything unsaved", async () => {
  const { start, folders } = await ontologies()
  const open = await start()
  const first = await open.commit({ added: [food], removed: [] }, note)
  const told: number[] = []
  // Listens from after the first commit, so `told` stays empty unless the refused one is
  // announced.
  open.onApplied(({ version }) => told.push(version))
  await rm(folders.get("a")!, { recursive: true })
  await expect(open.save()).rejects.toThrow()
  expect(open.unsavedCount).toBe(1)
  await expect(open.commit({ added: [], removed: [food] }, note)).rejects.toThrow()
  // An edit that could not be written down was not made, and nobody hears of it.
  expect([open.ontology.has(food), told]).toEqual([true, []])
  expect(open).toMatchObject({ unsavedCount: 1, sourceVersion: first?.version })
  expect(open.history.nextUndos(9)).toHaveLength(1)
  // Several writes have failed by now, but a single warning is expected for all of them.
  await expect(open.save(true)).rejects.toThrow()
  expect(open.warnings).toEqual([expect.stringContaining("the disk refuses it")])
})

// With no idle bytes allowed, opening "b" pushes "a" out of the map that `get` looks at. The
// variable here still holds it, so opening "a" again finds the same object by its weak reference
// instead of reading the file.
test("idle ontologies leave the memory without losing anything, and whoever holds one keeps it", async () => {
  const { restart } = await ontologies({ idleBytes: 0 })
  const all = restart()
  const a = await all.open("a")
  await a.commit({ added: [food], removed: [] }, note)
  await all.open("b")
  expect(all.get("a")).toBeUndefined()
  expect(await all.open("a")).toBe(a)
  // Closes the object itself, so even somebody who still holds it can commit no more.
  await all.release("a")
  await expect(a.commit({ added: [], removed: [food] }, note)).rejects.toThrow("does not exist any more")
  await expect(all.open("c")).rejects.toThrow("does not exist any more")
})

test("a log with other signs for what is in force still knows the way back to earlier texts", async () => {
  const content = stored.replace("\nDeclaration(Class(:Food))", "\n\n  Declaration( Class(:Food) ) # first")
  const { restart, start, contentOf, folders } = await ontologies({ content })
  const server = restart()
  const open = (await server.open("a")).shared
  await open.commit({ added: [], removed: [pizza] }, note)
  await open.save()
  // The text between the two saves, without `pizza` but with the odd spacing and comment of Food.
  // The undo at the end has to bring back exactly this.
  const text = await contentOf("a")
  await open.commit({ added: [], removed: [{ ...pizza, entity: x("Food") } as Axiom] }, note)
  await open.save()
  // The log is read and written anew below, so the server has to be done with it first.
  await server.close()
  const path = join(folders.get("a")!, "changes.log")
  const { entries } = await AppendLog.open<object, object>(path)
  const lines = await Promise.all(
    entries.map(async ({ head, body }) => {
      // Puts "former " before each value of "changes" unless it begins with a hyphen. The values
      // then match nothing that is worked out from the axioms today, while the rest of each record
      // stays the same.
      const changed = JSON.stringify(head).replace(/"changes":"(?!-)/g, '"changes":"former ')
      const content = body.length > 0 ? await readBody<object>(path, body) : undefined
      return [JSON.parse(changed) as object, content] as const
    }),
  )
  await rm(path)
  const { log } = await AppendLog.open<object, object>(path)
  // Appended one after another, because the order of the records is the order of the edits.
  for (const [head, body] of lines) await log.append(head, body, () => {})
  const again = await start()
  const [edit] = again.history.nextUndos(1)
  await again.step("undo", edit!, await again.contentOf(edit!), { user: desktopUser })
  await again.save()
  expect(await contentOf("a")).toBe(text)
})

const turtle = (...names: readonly string[]) =>
  names.map(name => `<${x(name)}> a <http://www.w3.org/2002/07/owl#Class> .\n`).join("")
const classOf = (name: string): Axiom => ({ type: "Declaration", kind: "Class", entity: x(name) })
const classesIn = ({ ontology }: SharedOntology) =>
  [...ontology.axioms("Declaration")].map(({ entity }) => entity.split("#")[1]).sort()

test("a stored file that has lost its end gets back what the log knows, and is locked until somebody has looked", async () => {
  const { start, folders } = await ontologies({ content: turtle("Ale", "Bun", "Cod") })
  const open = await start()
  await open.commit({ added: [classOf("Dip")], removed: [] }, note)
  await open.save()
  const path = join(folders.get("a")!, "content")
  // The beginning of the text that was saved, ending after a whole statement, so it reads without
  // an error. Bun and Cod are lost with the rest, while Dip comes back because the log has the
  // edit that added it.
  await writeFile(path, turtle("Ale"))
  const cut = await start()
  expect(classesIn(cut)).toEqual(["Ale", "Dip"])
  expect(cut.warnings).toEqual([expect.stringContaining("cut short")])
  await cut.save()
  const saved = await readFile(path)
  // A kill may come before the file has the new text.
  for (const content of [turtle("Ale"), saved]) {
    // The log is the one from after the save, paired once with the short file and once with the
    // saved one. Dip must come back in the first case and not be lost in the second.
    await writeFile(path, content)
    expect(classesIn(await start())).toEqual(["Ale", "Dip"])
  }
  const again = await start()
  expect(again.warnings).toEqual([expect.stringContaining("cut short")])
  // A save and restarts have not taken the warning away; this does, and a later opening finds no
  // damage.
  await again.acceptDamage()
  expect((await start()).damage).toBeUndefined()
  // Somebody has written another one, which is shorter, too.
  await writeFile(path, turtle("Bun"))
  const last = await start()
  expect([classesIn(last), last.damage]).toEqual([["Bun"], undefined])
})

test("a file that was never saved here is known from its first reading on", async () => {
  const { start, folders } = await ontologies({ content: turtle("Ale", "Bun", "Cod") })
  const path = join(folders.get("a")!, "content")
  // Opened just for what the first reading leaves on disk. Without it nothing would tell that the
  // file was once longer.
  await start()
  // Ends inside the last IRI, so the text cannot be read and opening fails. The text written next
  // ends after a whole statement: it opens, but is marked as damaged because Cod is missing.
  await writeFile(path, turtle("Ale", "Bun").slice(0, -20))
  await expect(start()).rejects.toThrow("cut short")
  await writeFile(path, turtle("Ale", "Bun"))
  const cut = await start()
  expect([classesIn(cut), cut.damage?.reason]).toEqual([["Ale", "Bun"], expect.stringContaining("cut short")])
})

test("neither a kill nor an older file in a copied folder loses or locks anything", async () => {
  const first = await ontologies({ content: turtle("Ale", "Bun", "Cod") })
  const open = await first.start()
  const contents = [await first.contentOf("a")]
  // Goes by the number of edits made: after none Ale, Bun and Cod, after one Cod and Dip, after
  // two Bun, Cod and Dip, after three Bun. `contents` has the file after as many saves.
  const expected = [classesIn(open)]
  const edits = [
    { added: [classOf("Dip")], removed: [classOf("Ale"), classOf("Bun")] },
    { added: [classOf("Bun")], removed: [] },
    { added: [], removed: [classOf("Dip"), classOf("Cod")] },
  ]
  for (const edit of edits) {
    await open.commit(edit, note)
    expected.push(classesIn(open))
    await open.save()
    contents.push(await first.contentOf("a"))
  }
  const lines = (await readFile(join(first.folders.get("a")!, "changes.log"), "utf8")).split("\n")
  // The JSON of a line begins after eight characters, so the type is looked for from there.
  const isOf = (type: string) => (line: string) => line.startsWith(`{"type":"${type}"`, 8)
  const { start, folders } = await ontologies()
  // Former logs only learn of a text when the file has it.
  for (const [kept, learns] of [
    [lines, "saves"],
    [lines.filter(line => !isOf("saves")(line)), "saved"],
  ] as const)
    for (let end = 0; end < kept.length; end++) {
      // Stands for a kill after any line: the log has its first `end` lines and nothing more.
      const log = kept.slice(0, end)
      const count = (type: string) => log.filter(isOf(type)).length
      // Pairs the log with each text it has learnt of so far, older ones included, and with the
      // original when it knows of none. Whichever file lies there, the number of edits in the log
      // decides what is expected: with two, Bun, Cod and Dip.
      for (const content of contents.slice(0, Math.max(1, count(learns)))) {
        await writeFile(join(folders.get("a")!, "content"), content)
        await writeFile(join(folders.get("a")!, "changes.log"), log.map(line => `${line}\n`).join(""))
        // The second round starts from the log that the first has left, with the records of the
        // Egg edits in it, and must come to the same classes.
        for (const _ of ["once", "and once more"]) {
          for (const again of [await start(), await start()])
            expect([classesIn(again), again.damage]).toEqual([expected[count("change")], undefined])
          // A save that is killed, or finds no room on the disk, leaves it there, too.
          const last = await start()
          // Egg is saved and then removed without a save, so the classes are the expected ones
          // again. Putting the older file back afterwards makes it look as if that save had not
          // reached the disk.
          await last.commit({ added: [classOf("Egg")], removed: [] }, note)
          await last.save()
          await last.commit({ added: [], removed: [classOf("Egg")] }, note)
          await writeFile(join(folders.get("a")!, "content"), content)
        }
      }
    }
  expect(contents.length).toBe(4)
})
