import type { OntologyCopy } from "../../core/ontologyCopy.ts"
import type { AxiomEntry, RestrictionData } from "../../ontology/classItem.ts"
import type { OpenPicker } from "../../pickers/pickerSources.ts"
import type { AxiomEditKind } from "../AxiomRow.tsx"
import type { Navigate } from "../ManchesterDefinition.tsx"
import type { EntityEdits } from "../useEntityEdits.ts"

/** The class about which somebody writes. */
export interface WrittenClass {
  readonly copy: OntologyCopy
  readonly classIri: string
  readonly label: string
  readonly instances: readonly string[]
  readonly edit: EntityEdits["edit"]
  readonly onNavigate: Navigate
}

/** The row that is edited, with the editor that suits it. */
export interface EditedRow {
  readonly axiom: AxiomEntry
  readonly kind: AxiomEditKind
  readonly restriction: RestrictionData | null
}

export type DrawDialog = Parameters<OpenPicker>[0]

/** Gives the dialog for a new axiom, or for one that is there; null when nothing is to be asked. */
export type WriteAxiom = (subject: WrittenClass, edited?: EditedRow) => DrawDialog | null
