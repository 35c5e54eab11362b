/*
 * Answers what a model asks about an ontology: diagnostics, guidance, ranges of lines, statements
 * in the source text, or axioms that name an entity. `readContext` sends a target to `itemsFor`,
 * which finds the entity by identifier or label and then chooses between source text and axioms.
 * Source text comes with its range, so that later edits can point to it; axioms are written in
 * functional syntax and have none. A target that yields no item is reported as not found.
 */
import type { ContextKind, ContextTarget, FoundContext } from "../../protocol/routes/assistant.ts"
import { localName } from "../indexes/EntityIndex.ts"
import type { EntityNames } from "../indexes/EntityNames.ts"
import type { Iri } from "../owl/axioms.ts"
import { subjectIn } from "../owl/entityBlocks.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"
import { functionalWriter } from "../owl/writeFunctional.ts"
import { Refusal } from "../Refusal.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { diagnose } from "./diagnose.ts"
import { formatNamed } from "./formatNamed.ts"
import { guidance } from "./guidance.ts"
import type { KeptText } from "./KeptText.ts"

type Item = FoundContext["items"][number]

/** What a model can read of an ontology. */
export interface Context {
  readonly open: OpenOntology
  readonly textIn: (format: OntologyFormat) => Promise<KeptText>
  /** In which statements are read, since the answer will be written in it. */
  readonly format: OntologyFormat
  /** Their axioms are read, too, when the question is about the whole project. */
  readonly otherFiles?: readonly ProjectFile[]
}

export interface ProjectFile {
  readonly name: string
  readonly open: OpenOntology
}

/** Nobody reads more of them, and there may be ten thousands. */
const mostAxioms = 200

export async function readContext(
  context: Context,
  targets: readonly ContextTarget[],
  kind: ContextKind,
): Promise<FoundContext> {
  // Diagnostics are about the whole text, so the targets play no part and none can be missing.
  if (kind === "diagnostics") {
    const text = await context.textIn(context.format)
    const found = await diagnose(text, iri =>
      context.open.imports.some(({ ontology }) => ontology.kindsOf(iri).length > 0),
    )
    return { items: found.map(text => ({ target: context.format, text })), notFound: [] }
  }
  const found = await Promise.all(targets.map(target => itemsFor(context, target, kind)))
  // The results stand in the order of the targets, so the same index tells which target found
  // nothing.
  return {
    items: found.flat(),
    notFound: targets.filter((_, index) => found[index]!.length === 0).map(({ value }) => value),
  }
}

async function itemsFor(
  context: Context,
  { type, value }: ContextTarget,
  kind: Exclude<ContextKind, "diagnostics">,
): Promise<Item[]> {
  if (kind === "guidance") {
    const topic = value.trim().toLowerCase()
    // The topic is whatever was asked for. Without `hasOwn`, a word like “constructor” would find
    // what objects inherit.
    return Object.hasOwn(guidance, topic) ? [{ target: value, text: guidance[topic]! }] : []
  }
  if (type === "range") return linesAt(context, value)
  const { open, otherFiles = [] } = context
  const iri = iriOf(open, value)
  const areOthers = kind === "references"
  // Identifiers are shortened as in the open ontology, even for axioms from other files, so that
  // one answer does not write the same entity in two ways.
  const axiomsIn = axiomReader(open.names.short, value, areOthers)
  const elsewhere = otherFiles.flatMap(file =>
    axiomsIn(
      file.open.ontology,
      file.open.names,
      iri ?? iriOf(file.open, value),
      `In the file “${file.name}”`,
    ),
  )
  if (iri === undefined) return elsewhere
  // Statements are shown as they stand in the text, ready to be edited. Imported axioms are left
  // out here, since they have no lines in it.
  if (type === "statement" && !areOthers)
    return [...(await statementsAbout(context, value, iri)), ...elsewhere]
  const imported = open.imports.flatMap(({ iri: from, ontology }) =>
    axiomsIn(ontology, open.names, iri, `Imported from <${from}>`),
  )
  return [...axiomsIn(open.ontology, open.names, iri), ...imported, ...elsewhere]
}

async function linesAt({ textIn }: Context, value: string): Promise<Item[]> {
  // The second number is a count, not the last line.
  const [, name = "", first, count] = /^([^:]+):\s*(\d+)\s*-\s*(\d+)$/.exec(value.trim()) ?? []
  const format = formatNamed(name)
  if (!format)
    throw new Refusal(
      "invalid",
      "A range is written like “turtle:100-50”: format, first line, number of lines.",
    )
  const text = await textIn(format)
  const startLine = Number(first)
  // Of a text with 120 lines, “turtle:100-50” gives the 20 that are left. A start at or behind the
  // end gives none, and the target counts as not found.
  const lineCount = Math.min(Number(count), text.lineCount - startLine)
  if (lineCount <= 0) return []
  return [itemAt(text, value, startLine, lineCount)]
}

/** Each block of the source text with this subject; those that follow each other as one. */
async function statementsAbout({ open, textIn, format }: Context, target: string, iri: Iri): Promise<Item[]> {
  const text = await textIn(format)
  const blocks = text.blocks?.blocksAbout(new Set([iri]), open.ontology) ?? []
  // A block can also come up because it has something to say about the entity under another
  // subject; such blocks are dropped.
  const ranges = text.linesOf(blocks.filter(({ subject }) => subject === iri))
  return ranges.map(({ startLine, lineCount }) => itemAt(text, target, startLine, lineCount))
}

function itemAt(text: KeptText, target: string, startLine: number, lineCount: number): Item {
  // The range tells what was really read, which may be shorter than what was asked for. Line
  // breaks are evened out, so this text can differ from the bytes of the file.
  const lines = text.lines(startLine, lineCount).replace(/\r/g, "").replace(/\n$/, "")
  return { target, text: lines, format: text.format, range: `${startLine}-${lineCount}` }
}

/** Reads what an ontology says about an entity, or what others in it say that name it. */
function axiomReader(shorten: (iri: Iri) => string, target: string, areOthers: boolean) {
  const writer = functionalWriter({ shorten })
  return (ontology: Ontology, names: EntityNames, iri: Iri | undefined, place?: string): Item[] => {
    // Names and axioms are numbers in the table of their ontology and mean nothing in another one,
    // so the name is looked up anew in each.
    const named = iri === undefined ? -1 : ontology.table.findName(iri)
    const axioms = named < 0 ? [] : ontology.nodesNaming(named)
    // Without `areOthers`, this keeps the axioms whose subject is the entity; with it, those that
    // name it in another place.
    const wanted = axioms.filter(axiom => (subjectIn(ontology, axiom) === named) !== areOthers)
    if (wanted.length === 0) return []
    // Sorting comes before cutting, so the order decides which axioms are shown. Of 230, the first
    // 200 are written, followed by “# 30 more”.
    const shown = wanted.sort(ontology.order.compare).slice(0, mostAxioms)
    const lines = [
      ...(place ? [`# ${place}`] : []),
      ...shown.map(axiom => writer.axiom(ontology.read(axiom))),
      ...(wanted.length > shown.length ? [`# ${wanted.length - shown.length} more`] : []),
      ...labelsIn(ontology, shown, names, shorten),
    ]
    return [{ target, text: lines.join("\n") }]
  }
}

/** What people call the entities whose identifiers do not tell. */
function labelsIn(
  ontology: Ontology,
  axioms: readonly number[],
  names: EntityNames,
  shorten: (iri: Iri) => string,
): string[] {
  const used = new Set<number>()
  for (const axiom of axioms) ontology.table.eachNameIn(axiom, name => used.add(name))
  return [...used].flatMap(name => {
    const iri = ontology.table.nameAt(name)
    const label = names.label(iri)
    // Case, spaces and signs do not count: “Ice cream” tells nothing new about IceCream, so it
    // gets no line.
    const isTold = label.replace(/\W/g, "").toLowerCase() === localName(iri).replace(/\W/g, "").toLowerCase()
    return isTold ? [] : [`# ${shorten(iri)} is “${label}”`]
  })
}

/** Models also write labels and local names. */
export function iriOf(open: OpenOntology, value: string): Iri | undefined {
  const name = value.trim()
  const expanded = open.names.expand(name.replace(/^<(.*)>$/, "$1"))
  // An identifier that nothing names may still be somebody's label, so the search goes on.
  if (expanded !== undefined && isNamed(open, expanded)) return expanded
  return open.names.find(name, entityKinds)
}

/**
 * Imports count as well, or an entity that is only named there could not be asked about.
 */
function isNamed({ ontology, imports }: OpenOntology, iri: Iri): boolean {
  return [ontology, ...imports.map(each => each.ontology)].some(each => each.naming(iri).length > 0)
}
