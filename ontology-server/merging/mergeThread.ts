import { readFileSync } from "node:fs"
import type { MergeCopy } from "../../protocol/routes/merging.ts"
import type { LargeEdit } from "../changes/largeChanges.ts"
import { makeEdits } from "../changes/makeEdits.ts"
import { OntologyCopy } from "../changes/OntologyCopy.ts"
import type { AxiomOf } from "../owl/axioms.ts"
import { withoutComments } from "../owl/comments.ts"
import { hasComments, type OntologyFormat } from "../owl/formats.ts"
import { Ontology, type PackedOntology } from "../owl/Ontology.ts"
import { bufferOn } from "../owl/ontologyTasks.ts"
import { ontologyBytes } from "../owl/ontologyText.ts"
import { parseOntology, parseStated } from "../owl/parseOntology.ts"
import { NamedOntology } from "../store/NamedOntology.ts"
import { layOut } from "../texts/changeText.ts"
import { bringUpToDate, completeText, patchText } from "../texts/patchText.ts"
import { parseWithComments } from "../texts/readWithComments.ts"
import { applyEdits } from "../texts/TextEdit.ts"
import { undeclaredIn } from "../texts/undeclaredIn.ts"
import { atOnce } from "../timeSlices.ts"
import { type Analysis, analyzeMerge, copiesOf, summaryOf } from "./describeMerge.ts"
import { type MergeChoices, mergeChanges } from "./mergeChanges.ts"

/** An ontology file that somebody has sent, and what it is called. */
export interface MergedFile {
  readonly path: string
  readonly name: string
}

export interface MergeReport {
  readonly axiomsAdded: number
  readonly axiomsReplaced: number
  readonly entitiesRenamed: number
  readonly conflictsResolved: number
  readonly copies: readonly MergeCopy[]
}

interface Merged {
  readonly edit: LargeEdit
  readonly report: MergeReport
  /** What the target's text is to declare besides. */
  readonly declares: readonly AxiomOf<"Declaration">[]
}

/** Both ontologies may be very large, so all of this happens in a thread of its own. */
export const threadTasks = {
  analyze(target: PackedOntology, format: OntologyFormat, file: MergedFile): Analysis {
    return atOnce(analyzeMerge(readMerged(file, format), new NamedOntology(new Ontology(target))))
  },

  /** `own` is the target's text, when that may use names without declaring them. */
  merge(
    target: PackedOntology,
    format: OntologyFormat,
    file: MergedFile,
    choices: MergeChoices,
    own: Uint8Array | undefined,
  ): Merged {
    const { copy, made, edited, report } = merge(target, format, file, choices)
    const declares = own ? declaredBy(file, bufferOn(own), format, new Ontology(target)) : []
    const parts = declares.length > 0 ? edited.parts.map(part => ({ ...part, declares })) : edited.parts
    return { edit: { ...edited, parts, ...copy.changedBy(made) }, report, declares }
  },

  /**
   * The merged ontology as a text of its own; the target stays as it is. `own` is its text, when that has the same format, which may use
   * names without declaring them.
   */
  write(
    target: PackedOntology,
    format: OntologyFormat,
    file: MergedFile,
    choices: MergeChoices,
    own: Uint8Array | undefined,
    mayLackDeclarations: boolean,
  ): { readonly text: Uint8Array; readonly report: MergeReport } {
    const { copy, report } = merge(target, format, file, choices)
    const { ontology } = copy
    if (!own)
      return { text: completeText(Buffer.from(ontologyBytes(ontology, format)), format, ontology), report }
    const text = bringUpToDate(bufferOn(own), format, ontology)
    if (!text) return { text: layOut(bufferOn(own), format, ontology).text, report }
    const declared = mayLackDeclarations ? declaredBy(file, text, format, ontology) : []
    const missing = declared.map(each => ontology.table.intern(each))
    const declaring = missing.length > 0 ? patchText(text, format, ontology, missing) : []
    return { text: (declaring ?? []).reduce(applyEdits, text), report }
  },
}

/** What a merged file declares, and the text of the ontology only uses. */
function declaredBy(
  { path }: MergedFile,
  text: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
): readonly AxiomOf<"Declaration">[] {
  const missing = undeclaredIn(text, format, [...ontology.axioms("Declaration")])
  if (missing.length === 0) return []
  const declared = parseStated(readFileSync(path)).ontology
  return missing.filter(axiom => declared.has(axiom))
}

function merge(target: PackedOntology, format: OntologyFormat, file: MergedFile, choices: MergeChoices) {
  const source = readMerged(file, format)
  const copy = new OntologyCopy(target)
  const merged = mergeChanges(source, copy.ontology, choices)
  const mergeSummary = summaryOf(
    file.name,
    merged,
    new NamedOntology(new Ontology(target)),
    new NamedOntology(source),
  )
  const edit = {
    changes: merged.changes,
    label: `Merge ${file.name}`,
    operations: [{ operationType: "ontologyMerge", operationData: { value: file.name, mergeSummary } }],
    // The file is taken as it is, and may bring back what was deleted here.
    forgets: true,
  }
  const { made, ...edited } = makeEdits(copy.ontology, [edit], format, copy.apply)
  const count = (side: "added" | "removed") =>
    made.reduce((total, each) => total + withoutComments(each)[side].length, 0)
  const report: MergeReport = {
    axiomsAdded: count("added"),
    axiomsReplaced: count("removed"),
    entitiesRenamed: merged.copies.size,
    conflictsResolved: merged.settled,
    copies: copiesOf(merged, new NamedOntology(source)),
  }
  return { copy, made, edited, report }
}

/** The ontology in a file that is to be merged into another one, with its comments where the target's format has any. */
export function readMerged({ path }: MergedFile, target: OntologyFormat): Ontology {
  const bytes = readFileSync(path)
  return (hasComments(target) ? parseWithComments(bytes) : parseOntology(bytes)).ontology
}
