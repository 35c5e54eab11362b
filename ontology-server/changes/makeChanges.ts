import { type Axiom, type AxiomChanges, type AxiomOf, type Iri, wholeFile } from "../owl/axioms.ts"
import { subjectsOf, topicOf } from "../owl/entityBlocks.ts"
import { Ontology } from "../owl/Ontology.ts"
import { areMany } from "../owl/PackedChanges.ts"

type Comment = AxiomOf<"Comment">

const nothing: ReadonlySet<number> = new Set()

/**
 * Changes the ontology and gives what was different before. What is both removed and added stays as it is, and a new value
 * stands where the old one did, unless there are very many.
 *
 * Comments follow a new name. Those about what is gone are about the whole file from then on; `isLogged` changes that leave any are from
 * when only texts had them, and these went.
 */
export function makeChanges(ontology: Ontology, changes: AxiomChanges, isLogged = false): AxiomChanges {
  const direct = makeReal(ontology, changes)
  const strays = straysAfter(ontology, direct)
  const renamed = strays.length > 0 ? newNameIn(direct) : undefined
  const subject = renamed ?? (isLogged ? undefined : wholeFile)
  const moved =
    strays.length > 0
      ? makeReal(ontology, { added: linesAbout(subject, strays, ontology), removed: strays })
      : undefined
  const made = moved
    ? { added: [...direct.added, ...moved.added], removed: [...direct.removed, ...moved.removed] }
    : direct
  if (made.added.length === 0 || made.removed.length === 0 || areMany(made)) return made
  const topicIn = (axiom: Axiom) => topicOf(ontology, ontology.table.find(axiom))
  const former = new Map<string, Axiom[]>()
  for (const axiom of made.removed) {
    const topic = topicIn(axiom)
    const alike = former.get(topic)
    if (alike) alike.push(axiom)
    else former.set(topic, [axiom])
  }
  for (const axiom of made.added) {
    const old = former.get(topicIn(axiom))?.shift()
    if (old) ontology.takePlace(axiom, old)
  }
  return made
}

function makeReal(ontology: Ontology, changes: AxiomChanges): AxiomChanges {
  const { added, removed } = ontology.apply(changes)
  const restored = removed.filter(axiom => ontology.has(axiom))
  if (restored.length === 0) return { added, removed }
  const unchanged = Ontology.of(restored)
  const isChange = (axiom: Axiom) => !unchanged.has(axiom)
  return { added: added.filter(isChange), removed: removed.filter(isChange) }
}

/** Lines of comment about something that no text can say anything about any more. */
function straysAfter(ontology: Ontology, { removed }: AxiomChanges): Comment[] {
  if (removed.length === 0 || ontology.count("Comment") === 0) return []
  const { table } = ontology
  const subjects = new Set<number>()
  for (const axiom of removed)
    for (const subject of subjectsOf(table, table.bare(table.find(axiom)))) subjects.add(subject)
  return [...subjects]
    .filter(subject => !ontology.isNamedBeside(subject, nothing))
    .flatMap(subject => ontology.commentsOf(table.nameAt(subject)))
}

/** What is declared instead of something else. */
function newNameIn({ added, removed }: AxiomChanges): Iri | undefined {
  const [name, ...others] = declaredIn(added)
  return others.length === 0 && declaredIn(removed).length === 1 ? name : undefined
}

export function declaredIn(axioms: readonly Axiom[]): Iri[] {
  return axioms.flatMap(axiom => (axiom.type === "Declaration" ? [axiom.entity] : []))
}

function linesAbout(subject: Iri | undefined, strays: readonly Comment[], ontology: Ontology): Comment[] {
  const lines: Comment[] = []
  if (subject === undefined) return lines
  for (const { text, near } of strays) {
    const line = { type: "Comment", subject, text, ...(near !== undefined && { near }) } as const
    let copy = 1
    while (ontology.has({ ...line, copy }) || lines.some(other => other.text === text && other.copy === copy))
      copy++
    lines.push({ ...line, copy })
  }
  return lines
}

export function opposite({ added, removed }: AxiomChanges): AxiomChanges {
  return { added: removed, removed: added }
}

/** A row of changes as they were made, or as they are taken back. */
export function inTurn(made: readonly AxiomChanges[], isTakenBack: boolean): readonly AxiomChanges[] {
  return isTakenBack ? made.toReversed().map(opposite) : made
}

export function isNothing({ added, removed }: AxiomChanges): boolean {
  return added.length === 0 && removed.length === 0
}
