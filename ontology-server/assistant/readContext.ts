import type { ContextKind, ContextTarget, FoundContext } from "../../protocol/routes/assistant.ts"
import type { Iri } from "../owl/axioms.ts"
import { subjectIn } from "../owl/entityBlocks.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"
import { functionalWriter } from "../owl/writeFunctional.ts"
import { Refusal } from "../Refusal.ts"
import { localName } from "../store/EntityIndex.ts"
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
}

/** Nobody reads more of them, and there may be ten thousands. */
const mostAxioms = 200

export async function readContext(
  context: Context,
  targets: readonly ContextTarget[],
  kind: ContextKind,
): Promise<FoundContext> {
  if (kind === "diagnostics") {
    const text = await context.textIn(context.format)
    const found = await diagnose(text, iri =>
      context.open.imports.some(({ ontology }) => ontology.kindsOf(iri).length > 0),
    )
    return { items: found.map(text => ({ target: context.format, text })), notFound: [] }
  }
  const found = await Promise.all(targets.map(target => itemsFor(context, target, kind)))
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
    return Object.hasOwn(guidance, topic) ? [{ target: value, text: guidance[topic]! }] : []
  }
  if (type === "range") return linesAt(context, value)
  const iri = iriOf(context.open, value)
  if (iri === undefined) return []
  if (type === "statement" && kind === "definitions") return statementsAbout(context, value, iri)
  return axiomsOn(context.open, value, iri, kind === "references")
}

async function linesAt({ textIn }: Context, value: string): Promise<Item[]> {
  const [, name = "", first, count] = /^\s*([^:]+):\s*(\d+)\s*-\s*(\d+)\s*$/.exec(value) ?? []
  const format = formatNamed(name)
  if (!format)
    throw new Refusal(
      "invalid",
      "A range is written like “turtle:100-50”: format, first line, number of lines.",
    )
  const text = await textIn(format)
  const startLine = Number(first)
  const lineCount = Math.min(Number(count), text.lineCount - startLine)
  if (lineCount <= 0) return []
  return [itemAt(text, value, startLine, lineCount)]
}

/** Each block of the source text with this subject; those that follow each other as one. */
async function statementsAbout({ open, textIn, format }: Context, target: string, iri: Iri): Promise<Item[]> {
  const text = await textIn(format)
  const blocks = text.blocks?.blocksAbout(new Set([iri]), open.ontology) ?? []
  const ranges = text.linesOf(blocks.filter(({ subject }) => subject === iri))
  return ranges.map(({ startLine, lineCount }) => itemAt(text, target, startLine, lineCount))
}

function itemAt(text: KeptText, target: string, startLine: number, lineCount: number): Item {
  const lines = text.lines(startLine, lineCount).replace(/\r/g, "").replace(/\n$/, "")
  return { target, text: lines, format: text.format, range: `${startLine}-${lineCount}` }
}

/** What is said about an entity, or what others say that names it; imports included. */
function axiomsOn(open: OpenOntology, target: string, iri: Iri, areOthers: boolean): Item[] {
  const writer = functionalWriter({ shorten: open.names.short })
  const sources = [
    { name: "", ontology: open.ontology },
    ...open.imports.map(({ iri, ontology }) => ({ name: iri, ontology })),
  ]
  return sources.flatMap(({ name, ontology }) => {
    const named = ontology.table.findName(iri)
    const axioms = named < 0 ? [] : ontology.nodesNaming(named)
    const wanted = axioms.filter(axiom => (subjectIn(ontology, axiom) === named) !== areOthers)
    if (wanted.length === 0) return []
    const shown = wanted.sort(ontology.order.compare).slice(0, mostAxioms)
    const lines = [
      ...(name === "" ? [] : [`# Imported from <${name}>`]),
      ...shown.map(axiom => writer.axiom(ontology.read(axiom))),
      ...(wanted.length > shown.length ? [`# ${wanted.length - shown.length} more`] : []),
      ...labelsIn(open, ontology, shown),
    ]
    return [{ target, text: lines.join("\n") }]
  })
}

/** What people call the entities whose identifiers do not tell. */
function labelsIn(open: OpenOntology, ontology: Ontology, axioms: readonly number[]): string[] {
  const names = new Set<number>()
  for (const axiom of axioms) ontology.table.eachNameIn(axiom, name => names.add(name))
  return [...names].flatMap(name => {
    const iri = ontology.table.nameAt(name)
    const label = open.names.label(iri)
    const isTold = label.replace(/\W/g, "").toLowerCase() === localName(iri).replace(/\W/g, "").toLowerCase()
    return isTold ? [] : [`# ${open.names.short(iri)} is “${label}”`]
  })
}

/** Models also write labels and local names. */
export function iriOf(open: OpenOntology, value: string): Iri | undefined {
  const name = value.trim()
  const expanded = open.names.expand(name.replace(/^<(.*)>$/, "$1"))
  if (expanded !== undefined && isNamed(open, expanded)) return expanded
  return open.names.find(name, entityKinds)
}

function isNamed({ ontology, imports }: OpenOntology, iri: Iri): boolean {
  return [ontology, ...imports.map(each => each.ontology)].some(each => each.naming(iri).length > 0)
}
