import { readFileSync } from "node:fs"
import type { MergeCopy } from "../../protocol/routes/merging.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { Ontology, type PackedOntology } from "../owl/Ontology.ts"
import { ontologyBytes } from "../owl/ontologyText.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import type { LargeEdit } from "../store/largeChanges.ts"
import { makeEdits } from "../store/makeEdits.ts"
import { OntologyCopy } from "../store/OntologyCopy.ts"
import { analyzeMerge, copiesOf, named, summaryOf } from "./describeMerge.ts"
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

/** Both ontologies may be very large, so all of this happens in a thread of its own. */
export const threadTasks = {
  analyze(target: PackedOntology, file: MergedFile): ReturnType<typeof analyzeMerge> {
    return analyzeMerge(read(file), new Ontology(target))
  },

  merge(
    target: PackedOntology,
    format: OntologyFormat,
    file: MergedFile,
    choices: MergeChoices,
  ): { readonly edit: LargeEdit; readonly report: MergeReport } {
    const { copy, made, edited, report } = merge(target, format, file, choices)
    return { edit: { ...edited, ...copy.changedBy(made) }, report }
  },

  /** The merged ontology as a text of its own; the target stays as it is. */
  write(
    target: PackedOntology,
    format: OntologyFormat,
    file: MergedFile,
    choices: MergeChoices,
  ): { readonly text: Uint8Array; readonly report: MergeReport } {
    const { copy, report } = merge(target, format, file, choices)
    return { text: ontologyBytes(copy.ontology, format), report }
  },
}

function merge(target: PackedOntology, format: OntologyFormat, file: MergedFile, choices: MergeChoices) {
  const source = read(file)
  const copy = new OntologyCopy(target)
  const merged = mergeChanges(source, copy.ontology, choices)
  const mergeSummary = summaryOf(file.name, merged, named(new Ontology(target)), named(source))
  const edit = {
    changes: merged.changes,
    label: `Merge ${file.name}`,
    operations: [{ operationType: "ontologyMerge", operationData: { value: file.name, mergeSummary } }],
    // The file is taken as it is, and may bring back what was deleted here.
    forgets: true,
  }
  const { made, ...edited } = makeEdits(copy.ontology, [edit], format, copy.apply)
  const count = (side: "added" | "removed") => made.reduce((total, each) => total + each[side].length, 0)
  const report: MergeReport = {
    axiomsAdded: count("added"),
    axiomsReplaced: count("removed"),
    entitiesRenamed: merged.copies.size,
    conflictsResolved: merged.settled,
    copies: copiesOf(merged, named(source)),
  }
  return { copy, made, edited, report }
}

function read({ path }: MergedFile): Ontology {
  return parseOntology(readFileSync(path)).ontology
}
