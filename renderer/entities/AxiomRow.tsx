/*
 * Shows one axiom as a row with its Manchester text, a marker for its type and the edit, delete
 * and explain actions. The axiom's own flags, together with the callbacks handed down by the
 * section, decide which actions a row offers, while view-only mode diverts a click without hiding
 * the action. An edit either goes out through `onEditClick`, with the editor kind and restriction
 * data worked out here, or opens a text editor in place of the row. The only state held here is
 * whether that editor is open; the axiom itself is changed by the callbacks alone.
 */
import { type ReactNode, useState } from "react"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import {
  type AxiomEntry,
  isDataProperty,
  isTrueFlag,
  type RestrictionData,
  relatedIri,
  restrictionDataForAxiom,
} from "../ontology/classItem.ts"
import { classNames } from "../ui/classNames.ts"
import { AxiomInlineEditor } from "./AxiomInlineEditor.tsx"
import { axiomEntityType } from "./axiomEntityType.ts"
import { EditorRow } from "./EditorRow.tsx"
import { ExplainButton } from "./explanations/ExplainButton.tsx"
import { entailmentForAxiomRow } from "./explanations/entailmentRequests.ts"
import { ManchesterDefinition, type Navigate } from "./ManchesterDefinition.tsx"
import type { KnownProperties } from "./manchesterPieces.ts"

/** The editor that suits an axiom. */
export type AxiomEditKind = "dataRestriction" | "objectRestriction" | "classExpression" | "hierarchy"

type EditAxiom = (axiom: AxiomEntry, kind: AxiomEditKind, restriction: RestrictionData | null) => void

/** What all rows of a section share. */
export interface AxiomRowHandlers extends Partial<KnownProperties> {
  /**
   * Without it the row has no delete action at all, rather than a disabled one.
   */
  readonly onDelete?: ((axiomId: string, axiom: AxiomEntry) => Promise<void>) | undefined
  /** Takes the new text from the row's own editor; used only without `onEditClick`. */
  readonly onEdit?: ((axiomId: string, text: string) => Promise<void>) | undefined
  readonly onEditClick?: EditAxiom | undefined
  readonly onNavigate?: Navigate | undefined
  /**
   * Edit and delete stay in place when this is set; a click on them then calls `onViewOnlyAction`
   * and changes nothing.
   */
  readonly isViewOnly?: boolean | undefined
  readonly onViewOnlyAction?: (() => void) | undefined
  readonly copy?: OntologyCopy | undefined
  /**
   * Compared with the axiom's `ancestorIri`: where the two differ, the actions are labelled with
   * the ancestor, as in "Delete from Animal" for a row shown under Dog.
   */
  readonly parentEntityIri?: string | undefined
  readonly sectionName?: string | undefined
  /** What the axioms in conflict name, when the class is unsatisfiable. */
  readonly conflictIris?: ReadonlySet<string> | null | undefined
}

interface AxiomRowProps extends AxiomRowHandlers {
  readonly axiom: AxiomEntry
  /**
   * When left out, the axiom's own flag decides.
   */
  readonly isInferred?: boolean
  readonly isInActiveOntology?: boolean
  readonly ontologyIri?: string | undefined
  readonly hasAxiomAnnotations?: boolean
  /** What stands behind the axiom's text. */
  readonly note?: ReactNode
}

/** One axiom: its text, where every name leads somewhere, and what can be done with it. */
export function AxiomRow({
  axiom,
  isInferred = isTrueFlag(axiom.isInferred),
  isInActiveOntology = false,
  ontologyIri,
  hasAxiomAnnotations = isTrueFlag(axiom.isAnnotated),
  properties = [],
  dataProperties = [],
  onDelete,
  onEdit,
  onEditClick,
  onNavigate,
  isViewOnly = false,
  onViewOnlyAction,
  copy,
  parentEntityIri,
  sectionName,
  conflictIris,
  note,
}: AxiomRowProps) {
  const [isEditing, setEditing] = useState(false)
  const related = relatedIri(axiom.id)
  // A missing or null set means that no row is in conflict.
  const isConflict = conflictIris?.has(related) ?? false
  // A part of a definition changes with the definition alone.
  const isOwn = !isInferred && !isTrueFlag(axiom.fromDefinition)
  // `isViewOnly` plays no part here, because `edit` must stay reachable to call
  // `onViewOnlyAction`.
  const canEdit = isOwn && Boolean(onEdit || onEditClick)
  const canDelete = isOwn && onDelete !== undefined

  /** Whom else a change of the row concerns. */
  const inheritedFrom = axiom.ancestorIri !== parentEntityIri ? axiom.ancestorLabel : undefined

  // The order of the tests matters: view-only comes first so that nothing can open, and
  // `onEditClick` wins over the inline editor. The last branch is reached only when `onEdit`
  // exists, since `canEdit` needs one of the two callbacks.
  const edit = () => {
    if (isViewOnly) onViewOnlyAction?.()
    else if (!canEdit) return
    else if (onEditClick)
      onEditClick(axiom, editKindOf(axiom, dataProperties), restrictionDataForAxiom(axiom, dataProperties))
    else setEditing(true)
  }
  // The editor takes the place of the whole row but keeps the same data attributes, so the axiom
  // can still be found in the page by its id. Should `onEdit` be withdrawn meanwhile, the plain
  // row returns.
  if (isEditing && onEdit) {
    return (
      <div data-axiom-id={axiom.id} data-axiom-type={axiom.type} className="px-4">
        <AxiomInlineEditor
          initialValue={axiom.definition ?? ""}
          onCancel={() => setEditing(false)}
          onSave={async text => {
            // Closing waits for the save. If the promise rejects, the next line is not reached and
            // the row stays in editing mode.
            await onEdit(axiom.id, text)
            setEditing(false)
          }}
        />
      </div>
    )
  }

  // Conflict outranks the active ontology in the border colour. `EditorRow` gets no `copy` for an
  // inferred row, whereas the explain button gets it either way.
  return (
    <div data-axiom-id={axiom.id} data-axiom-type={axiom.type}>
      <EditorRow
        mark={axiomEntityType(axiom, { properties, dataProperties })}
        iri={related}
        isInferred={isInferred}
        copy={isInferred ? undefined : copy}
        parentEntityIri={parentEntityIri}
        sectionName={sectionName}
        annotationsTitle="Axiom Annotations"
        annotationsTooltip="View/edit axiom annotations"
        isAnnotated={hasAxiomAnnotations}
        isViewOnly={isViewOnly}
        tooltip={ontologyIri && `Defined in: ${ontologyIri}`}
        edit={
          canEdit
            ? {
                label: inheritedFrom ? `Edit in ${inheritedFrom}` : "Edit",
                tooltip: inheritedFrom ? undefined : "Edit axiom",
                run: edit,
              }
            : undefined
        }
        remove={
          canDelete
            ? {
                label: inheritedFrom ? `Delete from ${inheritedFrom}` : "Delete",
                tooltip: inheritedFrom ? undefined : "Delete axiom",
                // The mode is tested at the moment of the click; `onDelete` receives the whole
                // axiom besides its id, because some handlers need more than the id.
                run: () => (isViewOnly ? onViewOnlyAction?.() : onDelete(axiom.id, axiom)),
              }
            : undefined
        }
        className={
          isConflict
            ? "border-error bg-error/15"
            : isInActiveOntology
              ? "border-warning/30"
              : "border-transparent"
        }
        explanation={
          <ExplainButton
            {...{ copy, onNavigate }}
            request={entailmentForAxiomRow(axiom, { parentEntityIri, dataProperties })}
            label={axiom.definition || related}
          />
        }
      >
        <span className={classNames(isInActiveOntology && "font-medium")}>
          <ManchesterDefinition
            axiom={axiom}
            properties={properties}
            dataProperties={dataProperties}
            onNavigate={onNavigate}
          />
        </span>
        {note}
      </EditorRow>
    </div>
  )
}

/**
 * A restriction needs both its flag and a property: with a property listed in `dataProperties` it
 * gives "dataRestriction", with another one "objectRestriction". If the flag is set but the
 * property is missing, the second test decides, and without an expression type the result is
 * "hierarchy".
 */
function editKindOf(axiom: AxiomEntry, dataProperties: KnownProperties["dataProperties"]): AxiomEditKind {
  if (isTrueFlag(axiom.isRestriction) && axiom.propertyIri) {
    return isDataProperty(axiom.propertyIri, dataProperties) ? "dataRestriction" : "objectRestriction"
  }
  return isTrueFlag(axiom.isComplex) && axiom.expressionType ? "classExpression" : "hierarchy"
}
