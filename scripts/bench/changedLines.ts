/*
 * Applies one edit at a time to copies of ontology files, saves, and counts the lines by which the
 * saved file differs from what it was. measure() gives every source a temporary folder of its own,
 * savesIn() runs the edits there and yields one Save for each that was made, and the results are
 * averaged by format. Within a file the order is edit, save, compare, undo, save, compare. Each
 * edit starts from the original bytes, so a file is given up as soon as an undo does not restore
 * them.
 */
import { copyFile, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { applyOps } from "../../ontology-server/edits/applyOps.ts"
import type { EditOp } from "../../ontology-server/edits/EditRule.ts"
import { renameEntity } from "../../ontology-server/edits/renameEntity.ts"
import type { EntityKind, Iri } from "../../ontology-server/owl/axioms.ts"
import { formats, type OntologyFormat } from "../../ontology-server/owl/formats.ts"
import { ontologyText } from "../../ontology-server/owl/ontologyText.ts"
import { parseOntology } from "../../ontology-server/owl/parseOntology.ts"
import { isStandardIri, rdfs } from "../../ontology-server/owl/vocabulary.ts"
import { desktopUser } from "../../ontology-server/projects/User.ts"
import { Refusal } from "../../ontology-server/Refusal.ts"
import { OpenOntologies } from "../../ontology-server/store/OpenOntologies.ts"
import type { OpenOntology } from "../../ontology-server/store/OpenOntology.ts"
import { randomNumbers } from "../../ontology-server/testRandomNumbers.ts"
import type { Measurement } from "../bench.ts"

/**
 * One sequence serves all files and edits: an additional draw anywhere shifts every pick that
 * comes after it.
 */
const random = randomNumbers(1)
/**
 * An empty list gives index 0 and so undefined, which callers take as "nothing to edit".
 */
const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]

/** An entity of a kind, or of any; undefined when there is none. */
type Pick = (kind?: EntityKind) => Iri | undefined
/**
 * Gives the fields that matter to the edit. Undefined, or an op in which a field is undefined,
 * means that the ontology lacks what the edit needs; savesIn then skips it.
 */
type Edit = (some: Pick, open: OpenOntology) => Partial<EditOp> | undefined

/**
 * Replaces what follows the last # or /, so the new name stays in the same namespace: pets#Dog
 * with "Fresh" becomes pets#Fresh. An IRI with neither sign is replaced as a whole.
 */
const beside = (iri: Iri, name: string) => iri.replace(/[^#/]*$/, name)
const deletions = [
  ["Class", "deleteClass"],
  ["ObjectProperty", "deleteObjectProperty"],
  ["NamedIndividual", "deleteIndividual"],
] as const

/** One edit of each kind. */
const edits: Readonly<Record<string, Edit>> = {
  label: some => ({ type: "updateClassLabel", iri: some(), label: "New label" }),
  // The quotes within the value have to be escaped in a format that writes literals between double
  // quotes, as Turtle does.
  comment: some => ({
    type: "addAnnotation",
    iri: some(),
    property: rdfs("comment"),
    value: 'A "new" remark',
  }),
  // The two draws are independent and can give the same class twice.
  superclass: some => ({ type: "addSubClassOf", iri: some("Class"), target: some("Class") }),
  restriction: some => ({
    type: "addObjectRestriction",
    iri: some("Class"),
    axiomType: "SubClassOf",
    property: some("ObjectProperty"),
    restrictionType: "some",
    target: some("Class"),
  }),
  "less superclass": (_, { ontology }) => {
    // Both ends must be names, since the op takes an IRI for each; links to class expressions are
    // passed over.
    const links = [...ontology.axioms("SubClassOf")].flatMap(({ subClass, superClass }) =>
      typeof subClass === "string" && typeof superClass === "string" ? [{ subClass, superClass }] : [],
    )
    const link = pick(links)
    return link && { type: "deleteSubClassOf", iri: link.subClass, target: link.superClass }
  },
  "new class": some => {
    // Checked here because beside() needs a string; an undefined parent would throw before savesIn
    // could skip the edit.
    const parent = some("Class")
    return parent === undefined
      ? undefined
      : { type: "createClass", iri: beside(parent, "Fresh"), label: "Fresh", parent }
  },
  renamed: some => {
    const iri = some()
    return iri === undefined ? undefined : { type: "rename", iri, target: beside(iri, "Renamed") }
  },
  // Draws one candidate for each kind that is there, then one of these. So 500 classes and 2
  // individuals have the same chance, one half for each kind.
  deleted(some) {
    const there = deletions.flatMap(([kind, type]) => {
      const iri = some(kind)
      return iri === undefined ? [] : [{ type, iri }]
    })
    return pick(there)
  },
}

interface Save {
  readonly format: OntologyFormat
  readonly edit: string
  /**
   * Lines gone plus lines come: a line that is merely altered counts as 2.
   */
  readonly lines: number
  readonly isLaidOut: boolean
  /**
   * Compares bytes, not lines, so a different line end or encoding counts as not undone, too.
   */
  readonly isUndone: boolean
}

/**
 * How many lines of a file one edit changes when it is saved, and whether the file has the same bytes again when that is undone. In
 * the examples, in all formats, or in the files of the folder that ONTOLOGIES names.
 */
export async function measure(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "kelvarin-lines-"))
  const saves: Save[] = []
  try {
    for (const source of process.env.ONTOLOGIES
      ? await filesIn(process.env.ONTOLOGIES)
      : await examplesIn(folder)) {
      // savesIn writes over its file, so it works on a copy and the source stays as it is.
      const place = await mkdtemp(join(folder, "file-"))
      await copyFile(source, join(place, "content"))
      try {
        // Pushed one by one, so the saves made before a failure still count.
        for await (const save of savesIn(place)) saves.push(save)
      } catch (error) {
        // One file that fails is reported and the others go on.
        console.error(`${source}:`, error instanceof Error ? error.message : error)
      }
      await rm(place, { recursive: true })
    }
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
  // Formats come from the saves themselves, so each has at least one and meanOf() never divides by
  // zero.
  return [...new Set(saves.map(({ format }) => format))].map(format => {
    const own = saves.filter(save => save.format === format)
    const kinds = Object.keys(edits).flatMap(edit => {
      const some = own.filter(save => save.edit === edit)
      return some.length > 0 ? [`${edit} ${meanOf(some).toFixed(1)}`] : []
    })
    const count = (what: string, isCounted: (save: Save) => boolean) => {
      const number = own.filter(isCounted).length
      return number > 0 ? [`${number} ${what}`] : []
    }
    const faults = [
      ...count("laid out anew", ({ isLaidOut }) => isLaidOut),
      ...count("undone to other bytes", ({ isUndone }) => !isUndone),
    ]
    return {
      name: `${format}, ${[`${own.length} edits`, ...faults].join(", ")} (${kinds.join(", ")})`,
      value: meanOf(own),
      unit: "lines",
      aim: `${/xml/.test(format) ? 10 : 6} at most`,
    }
  })
}

/**
 * An empty list would give NaN; both callers pass lists with at least one save.
 */
function meanOf(saves: readonly Save[]): number {
  return saves.reduce((total, { lines }) => total + lines, 0) / saves.length
}

/** Makes each edit by itself: the next one comes when it is undone. */
async function* savesIn(folder: string): AsyncGenerator<Save> {
  const path = join(folder, "content")
  const file = { ontologyId: "a", projectId: "a", fileId: "a", folder, path, name: "content" }
  const open = (await new OpenOntologies({ find: () => file }).open("a")).shared
  // The yardstick for all edits of this file. It is read once, since each undo has to bring back
  // just these bytes.
  const before = await readFile(path)
  // Leaves out the standard vocabulary. Without a kind all three are pooled, so a kind with more
  // entities is drawn more often.
  const some: Pick = kind => {
    const kinds = kind ? [kind] : (["Class", "ObjectProperty", "NamedIndividual"] as const)
    return pick(kinds.flatMap(each => [...open.ontology.entities(each)].filter(iri => !isStandardIri(iri))))
  }
  for (const [name, edit] of Object.entries(edits)) {
    const op = edit(some, open)
    // An undefined field has to be caught before the spread below, where it would replace the
    // blank one.
    if (!op || Object.values(op).some(value => value === undefined)) continue
    const whole = { ...nothing, ...op }
    const making =
      whole.type === "rename"
        ? renameEntity(open, whole.iri, whole.target, desktopUser)
        : applyOps(open, [whole], desktopUser)
    // A Refusal means that this ontology does not take the edit, and the next one is tried. Other
    // errors end the work on this file and are reported by measure().
    const isMade = await making.catch(error => {
      if (error instanceof Refusal) return undefined
      throw error
    })
    if (!isMade) continue
    const isLaidOut = (await open.save()) === "laid out"
    // Latin-1 gives one character per byte, so no two different bytes look alike, whatever the
    // encoding of the file.
    const lines = changedLines(before.toString("latin1"), await readFile(path, "latin1"))
    const [entry] = open.history.nextUndos(1)
    await open.step("undo", entry!, await open.contentOf(entry!), { user: desktopUser })
    // The undo changes the open ontology; the file has to be written again before its bytes can be
    // compared.
    await open.save()
    const isUndone = before.equals(await readFile(path))
    yield { format: open.format, edit: name, lines, isLaidOut, isUndone }
    // The file no longer matches "before", so later counts would include what this edit left
    // behind. The save is yielded first, so that it shows among the faults.
    if (!isUndone) return
  }
}

const nothing: EditOp = {
  type: "",
  iri: "",
  label: "",
  parent: "",
  target: "",
  value: "",
  oldValue: "",
  property: "",
  language: "",
  datatype: "",
  valueType: "",
  classIri: "",
  restrictionType: "",
  cardinality: "",
  axiomType: "",
  ancestorIri: "",
}

/**
 * Writes each example in each format. One that cannot be written in some format is reported and
 * left out for that format alone.
 */
async function examplesIn(folder: string): Promise<string[]> {
  const examples = new URL("../../examples/", import.meta.url)
  const paths: string[] = []
  for (const name of await readdir(examples)) {
    const { ontology } = parseOntology(await readFile(new URL(name, examples)))
    for (const format of Object.keys(formats) as OntologyFormat[]) {
      const path = join(folder, `example-${name}-${format}`)
      try {
        await writeFile(path, ontologyText(ontology, format))
        paths.push(path)
      } catch (error) {
        console.error(`${name} as ${format}:`, error instanceof Error ? error.message : error)
      }
    }
  }
  return paths
}

/**
 * Sorted because the order of a folder's entries depends on the file system, and the shared random
 * sequence makes the picks depend on the order of files.
 */
async function filesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true, recursive: true })
  return entries.flatMap(entry => (entry.isDirectory() ? [] : [join(entry.parentPath, entry.name)])).sort()
}

/** Lines that went and lines that came, as version control counts them: the shortest way from one text to the other. */
function changedLines(before: string, after: string): number {
  const [old, now] = [before.split("\n"), after.split("\n")]
  // What both texts share at the end, and then at the start, costs nothing. For A B C D and A X C
  // D just B and X are left.
  while (old.length > 0 && now.length > 0 && old.at(-1) === now.at(-1)) {
    old.pop()
    now.pop()
  }
  let start = 0
  while (start < old.length && start < now.length && old[start] === now[start]) start++
  // The cost of dropping all old lines left and adding all new ones: 2 for B and X. No shortest
  // way is longer, so the loop can stop before it.
  const most = old.length + now.length - 2 * start
  /** By how many more lines of the old text were passed: how far that got there. */
  const furthest = new Map([[1, 0]])
  // Tries 0 changes, then 1, and so on; the first round that reaches both ends is the shortest.
  // "lead" is old lines passed minus new lines passed. It goes in twos, since each change moves it
  // by one, so a round reads just what the round before has written.
  for (let steps = 0; steps < most; steps++)
    for (let lead = -steps; lead <= steps; lead += 2) {
      const [one, other] = [furthest.get(lead - 1) ?? -1, furthest.get(lead + 1) ?? -1]
      // Either a new line is added, which keeps the place in the old text, or an old one is
      // dropped, which moves it on by one. The way that gets further wins; at the two outer leads
      // there is just one to come from.
      let place = lead === -steps || (lead !== steps && one < other) ? other : one + 1
      while (start + place < old.length && old[start + place] === now[start + place - lead]) place++
      furthest.set(lead, place)
      if (start + place >= old.length && start + place - lead >= now.length) return steps
    }
  return most
}
