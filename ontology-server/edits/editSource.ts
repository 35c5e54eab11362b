import type { AppliedChange } from "../../protocol/changes.ts"
import type { ChangeNote } from "../changes/ChangeSet.ts"
import { isRead } from "../changes/LoggedContent.ts"
import { isNothing } from "../changes/makeChanges.ts"
import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { Refusal } from "../Refusal.ts"
import { withFormerLineEnds } from "../store/lineEnds.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { SourceText } from "../store/SourceTexts.ts"
import { earlyReading } from "../texts/earlyReading.ts"
import { withDeclarationFirst } from "../texts/xmlElements.ts"
import { reviseText } from "./reviseText.ts"
import { type Revision, sizeOf, uncounted } from "./revisions.ts"

/** A text that loses more than half of the ontology is suspicious, unless that is next to nothing. */
const smallLoss = 20

/** What somebody has made of an ontology's text. */
export interface EditedSource {
  readonly text: string | Uint8Array
  readonly format: OntologyFormat
  /** The version that was edited. When it is left out, the changes are made to whatever others have made of it. */
  readonly version?: number | undefined
  /** The user knows that most of the ontology will go. */
  readonly mayLoseMuch?: boolean
  /** The text was written elsewhere: whoever takes it wants to see what is wrong with it. */
  readonly mayContradict?: boolean
}

interface CheckedSource extends Revision {
  /** As it was typed, with the line ends of the text before. */
  readonly typed: Buffer
  readonly format: OntologyFormat
  /** The changes are meant for this version alone; missing when they may be made to any. */
  readonly version: number | undefined
}

/** What the new text changes; `written` is the present one. Refuses what nobody can have meant, and what would undo others' edits. */
export async function checkSource(
  open: OpenOntology,
  written: SourceText,
  { text, format, version, mayLoseMuch = false, mayContradict = false }: EditedSource,
): Promise<CheckedSource> {
  const isChanged = () => written.sourceVersion !== open.sourceVersion
  const isOutdated = () => version !== undefined && (version !== written.sourceVersion || isChanged())
  const lines = withFormerLineEnds(written.own, text)
  const typed = format === "rdfxml" || format === "owlxml" ? withDeclarationFirst(lines) : lines
  const revision = await reviseText(written.own, typed, format, open.format).catch(error => {
    if (isOutdated()) throw conflict()
    throw error instanceof SyntaxFault ? refusal("SYNTAX_ERROR", error.message) : error
  })
  const { changes, oldSize, newSize, inconsistency } = revision
  // Somebody whose answer got lost sends the same text again: that overwrites nothing.
  const isSame = format !== open.format || typed.equals(written.own)
  const isSaved = !("isPacked" in changes) && isNothing(changes) && isSame && !isChanged()
  if (isOutdated() && !isSaved) throw conflict()
  if (newSize < oldSize / 2 && oldSize - newSize >= smallLoss && !mayLoseMuch)
    throw refusal("SUSPICIOUS_SIZE_REDUCTION", `This text keeps ${newSize} of ${oldSize} axioms.`, {
      oldAxiomCount: oldSize,
      newAxiomCount: newSize,
    })
  if (inconsistency !== undefined && !mayContradict) throw refusal("INCONSISTENT_ONTOLOGY", inconsistency)
  return { ...revision, typed, format, version: version === undefined ? undefined : written.sourceVersion }
}

/**
 * Makes the changes of a checked text; undefined when there were none. A text in the format of the ontology's file is kept as it was
 * typed, with its comments.
 */
export function applySource(
  open: OpenOntology,
  checked: CheckedSource,
  shown: SourceText,
  note: ChangeNote,
): Promise<AppliedChange | undefined> {
  return open.withText(() => apply(open, checked, shown, note))
}

async function apply(
  open: OpenOntology,
  { changes, version, typed, format, oldSize, newSize }: CheckedSource,
  shown: SourceText,
  note: ChangeNote,
): Promise<AppliedChange | undefined> {
  if (version !== undefined && version !== open.sourceVersion) throw conflict()
  // Layout belongs to the shared file, and to the version that was shown.
  const isKept =
    !open.isDraft &&
    format === open.format &&
    !typed.equals(shown.own) &&
    open.sourceVersion === shown.sourceVersion
  const size = sizeOf(open.ontology)
  const since = open.ontology.changesFromNow()
  let made = 0
  const stop = open.onChange(() => made++)
  const change = await commitSource(open, changes, note).finally(stop)
  if (!isKept) return change
  // Others can go on while a large change is made.
  const isAlone = !("isPacked" in changes) || made === 1
  // What readers of the format add by themselves is missing on both sides.
  const isWhole = (growth: number) => growth === newSize - oldSize
  if (change && isAlone && open.sourceVersion === change.version)
    return isWhole(sizeOf(open.ontology) - size)
      ? open.shared.keepText({ text: typed, since: open.ontology.changesFromNow() }, note.user, change)
      : change
  const content = change && (await open.contentOf(open.history.get(change.changeSetId)!))
  if (content && !isRead(content)) return change
  // What this change has done the text says too; others have gone on meanwhile.
  const { table } = open.ontology
  let growth = 0
  for (const { added, removed } of content ?? []) {
    growth += added.filter(isSaid).length - removed.filter(isSaid).length
    for (const axiom of [...added, ...removed]) since.toggle(table.intern(axiom))
  }
  return isWhole(growth) ? open.shared.keepText({ text: typed, since }, note.user, change) : change
}

const isSaid = ({ type }: Axiom) => !uncounted.includes(type)

async function commitSource(open: OpenOntology, changes: Revision["changes"], note: ChangeNote) {
  try {
    // The text says it all: what it no longer names may go.
    const own = "isPacked" in changes ? changes : inOwnWords(open.ontology, changes)
    return await open.commit(own, { ...note, forgets: true })
  } catch (error) {
    throw error instanceof Refusal && error.kind === "conflict" ? conflict() : error
  }
}

/**
 * A text knows how many equal lines it has, and the ontology may number them otherwise after others have taken some away. What was read
 * before a declaration changed its meaning goes by its earlier one.
 */
function inOwnWords(ontology: Ontology, { added, removed }: AxiomChanges): AxiomChanges {
  const taken = new Set<number>()
  const numbered = (axiom: Axiom, isWanted: (line: Axiom) => boolean): Axiom => {
    if (axiom.type !== "Comment" || isWanted(axiom)) return axiom
    const same = ontology.commentsOf(axiom.subject).filter(({ text }) => text === axiom.text)
    const highest = Math.max(0, ...same.map(({ copy }) => copy))
    for (let copy = highest + 1; copy > 0; copy--) {
      const line = { ...axiom, copy }
      const node = ontology.table.intern(line)
      if (taken.has(node) || !isWanted(line)) continue
      taken.add(node)
      return line
    }
    return axiom
  }
  return {
    added: added.map(axiom => numbered(axiom, line => !ontology.has(line))),
    removed: removed
      .map(axiom => numbered(axiom, line => ontology.has(line)))
      .map(axiom => (ontology.has(axiom) ? axiom : (earlyReading(axiom, ontology) ?? axiom))),
  }
}

function conflict(): Refusal {
  return new Refusal(
    "conflict",
    "This ontology changed since you opened its source. Reload it and make your edit again.",
    { success: false, conflictBlocked: true },
  )
}

function refusal(errorType: string, text: string, extra: Readonly<Record<string, unknown>> = {}): Refusal {
  return new Refusal("unacceptable", text, { success: false, errorType, ...extra })
}
