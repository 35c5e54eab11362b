import type { AppliedChange } from "../../protocol/changes.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { Refusal } from "../Refusal.ts"
import type { ChangeNote } from "../store/ChangeSet.ts"
import { isNothing } from "../store/makeChanges.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { SourceText } from "../store/SourceTexts.ts"
import { reviseText } from "./reviseText.ts"
import type { Revision } from "./revisions.ts"

/** A text that loses more than half of the ontology is suspicious, unless that is next to nothing. */
const smallLoss = 20

/** What somebody has made of an ontology's text. */
export interface EditedSource {
  readonly text: string | Uint8Array
  readonly format: OntologyFormat
  /** The version that was edited. When it is left out, the changes are made to whatever others have made of it. */
  readonly version?: number
  /** The user knows that most of the ontology will go. */
  readonly mayLoseMuch?: boolean
}

export interface CheckedSource extends Revision {
  /** The changes are meant for this version alone; missing when they may be made to any. */
  readonly version: number | undefined
}

/** What the new text changes; `written` is the present one. Refuses what nobody can have meant, and what would undo others' edits. */
export async function checkSource(
  open: OpenOntology,
  written: SourceText,
  { text, format, version, mayLoseMuch = false }: EditedSource,
): Promise<CheckedSource> {
  const isChanged = () => written.sourceVersion !== open.sourceVersion
  const isOutdated = () => version !== undefined && (version !== written.sourceVersion || isChanged())
  const revision = await reviseText(written.bytes, text, format, open.format).catch(error => {
    if (isOutdated()) throw conflict()
    throw error instanceof SyntaxFault ? refusal("SYNTAX_ERROR", error.message) : error
  })
  const { changes, oldSize, newSize, inconsistency } = revision
  // Somebody whose answer got lost sends the same text again: that overwrites nothing.
  const isSaved = !("isPacked" in changes) && isNothing(changes) && !isChanged()
  if (isOutdated() && !isSaved) throw conflict()
  if (newSize < oldSize / 2 && oldSize - newSize >= smallLoss && !mayLoseMuch)
    throw refusal("SUSPICIOUS_SIZE_REDUCTION", `This text keeps ${newSize} of ${oldSize} axioms.`, {
      oldAxiomCount: oldSize,
      newAxiomCount: newSize,
    })
  if (inconsistency !== undefined) throw refusal("INCONSISTENT_ONTOLOGY", inconsistency)
  return { ...revision, version: version === undefined ? undefined : written.sourceVersion }
}

/** Makes the changes of a checked text; undefined when there were none. */
export async function applySource(
  open: OpenOntology,
  { changes, version }: CheckedSource,
  note: ChangeNote,
): Promise<AppliedChange | undefined> {
  if (version !== undefined && version !== open.sourceVersion) throw conflict()
  try {
    // The text says it all: what it no longer names may go.
    return await open.commit(changes, { ...note, forgets: true })
  } catch (error) {
    throw error instanceof Refusal && error.kind === "conflict" ? conflict() : error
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
