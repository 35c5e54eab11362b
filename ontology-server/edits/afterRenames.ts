import { axiomId } from "../entities/axiomId.ts"
import { localName } from "../indexes/EntityIndex.ts"
import type { Iri } from "../owl/axioms.ts"
import { entityKinds } from "../owl/Ontology.ts"
import { replaceIris } from "../owl/replaceIri.ts"
import { laterIri } from "../store/formerEntities.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { EditOp } from "./EditRule.ts"

/** Dialogs do not stay open for longer. */
const mostRenames = 50
/** So many axioms name an entity at most whose rows are looked through. */
const mostAxioms = 5_000

/**
 * Edits as whoever sent them means them: a dialog that was open while somebody else has renamed an entity knows it by
 * its former IRI, and the rows that name it by their former ids.
 */
export function afterRenames(open: OpenOntology, ops: readonly EditOp[]): readonly EditOp[] {
  const created = ops.filter(({ type }) => type.startsWith("create")).map(({ iri }) => iri)
  const renamed = renamedEntities(open, created)
  return renamed.size === 0 ? ops : ops.map(op => underPresentNames(open, renamed, op))
}

/** The same for an IRI, an expression or a row's id alone. */
export function textAfterRenames(open: OpenOntology, text: string): string {
  const renamed = renamedEntities(open)
  return renamed.size === 0 ? text : present(open, renamed, text)
}

/** The present IRIs of entities by those under which dialogs may know them still. */
function renamedEntities(open: OpenOntology, created: readonly string[] = []): ReadonlyMap<Iri, Iri> {
  const renamed = new Map<Iri, Iri>()
  for (const { set } of open.history.lastRenamings(mostRenames))
    for (const former of [set.previousIri, set.entityIri]) {
      const isGone = former !== undefined && open.names.kindsOf(former).length === 0
      const isBack = isGone && created.some(name => name === former || name === localName(former))
      const iri = isGone && !isBack ? laterIri(open, former) : undefined
      if (former !== undefined && iri !== undefined) renamed.set(former, iri)
    }
  return renamed
}

/** Texts between quotes are values, or labels. */
const wordsAndTexts = /"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'|[^\s<>,(){}]+/g

/** Without a label an entity goes by its local name, which may belong to another one by now. */
function withPresentNames(open: OpenOntology, renamed: ReadonlyMap<Iri, Iri>, text: string): string {
  const whole = renamed.get(text)
  if (whole !== undefined) return whole
  const byLocalName = new Map([...renamed].map(([former, iri]) => [localName(former), iri]))
  return text.replace(wordsAndTexts, word => {
    const iri = renamed.get(word)
    if (iri !== undefined) return iri
    const named = byLocalName.get(word)
    return named !== undefined && isFree(open, word) ? `<${named}>` : word
  })
}

function isFree({ names }: OpenOntology, name: string): boolean {
  try {
    return names.find(name, entityKinds) === undefined
  } catch {
    // Several are called so.
    return false
  }
}

function present(open: OpenOntology, renamed: ReadonlyMap<Iri, Iri>, text: string): string {
  return text.startsWith("_:") ? presentId(open, renamed, text) : withPresentNames(open, renamed, text)
}

function underPresentNames(open: OpenOntology, renamed: ReadonlyMap<Iri, Iri>, op: EditOp): EditOp {
  // What is said about an entity is a text, whatever it looks like.
  const isText = /Annotation|Data\w*Assertion|Label/.test(op.type)
  const names = ["iri", "parent", "target", "property", "classIri", "ancestorIri"] as const
  const fields = isText ? names : [...names, "value" as const]
  return { ...op, ...Object.fromEntries(fields.map(name => [name, present(open, renamed, op[name])])) }
}

/** The id under which an editor shows today what it showed under this one before the renaming. */
function presentId(open: OpenOntology, renamed: ReadonlyMap<Iri, Iri>, id: string): string {
  const former = new Map([...renamed].map(([old, iri]) => [iri, old]))
  for (const names of [former, ...[...renamed].map(([old, iri]) => new Map([[iri, old]]))])
    for (const iri of names.keys()) {
      const naming = open.ontology.naming(iri)
      const axiom =
        naming.length <= mostAxioms && naming.find(each => axiomId(replaceIris(each, names)) === id)
      if (axiom) return axiomId(axiom)
    }
  return id
}
