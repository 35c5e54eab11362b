import { MessageSquareText, Pencil, Trash2 } from "lucide-react"
import { type KeyboardEvent, useState } from "react"
import { Badge } from "../ui/Badge.tsx"
import { classNames } from "../ui/classNames.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { AxiomAnnotationPanel } from "./AxiomAnnotationPanel.tsx"
import { AxiomInlineEditor } from "./AxiomInlineEditor.tsx"
import { CopyIriButtons } from "./CopyIriButtons.tsx"
import {
  type AxiomEntry,
  isDataProperty,
  isTrueFlag,
  type RestrictionData,
  relatedIri,
  restrictionOf,
} from "./classItem.ts"
import { axiomEntityType, EntityTypeIcon } from "./EntityTypeIcon.tsx"
import { ManchesterDefinition, type Navigate } from "./ManchesterDefinition.tsx"
import type { KnownProperties } from "./manchesterPieces.ts"
import { focusNeighbour, focusStop, rememberPlace } from "./rowFocus.ts"

/** The buttons of a row that show when it is pointed at or holds the focus. */
export const shownOnHover = "flex opacity-0 group-focus-within:opacity-100 group-hover:opacity-100"

/** The editor that suits an axiom. */
export type AxiomEditKind = "dataRestriction" | "objectRestriction" | "classExpression" | "hierarchy"

export type EditAxiom = (axiom: AxiomEntry, kind: AxiomEditKind, restriction: RestrictionData | null) => void

/** What all rows of a section share. */
export interface AxiomRowHandlers extends Partial<KnownProperties> {
  readonly onDelete?: ((axiomId: string, axiom: AxiomEntry) => Promise<void>) | undefined
  /** Takes the new text from the row's own editor; used only without `onEditClick`. */
  readonly onEdit?: ((axiomId: string, text: string) => Promise<void>) | undefined
  readonly onEditClick?: EditAxiom | undefined
  readonly onNavigate?: Navigate | undefined
  readonly isViewOnly?: boolean | undefined
  readonly onViewOnlyAction?: (() => void) | undefined
  readonly projectId?: string | undefined
  readonly parentEntityIri?: string | undefined
  readonly sectionName?: string | undefined
  /** What the axioms in conflict name, when the class is unsatisfiable. */
  readonly conflictIris?: ReadonlySet<string> | null | undefined
}

interface AxiomRowProps extends AxiomRowHandlers {
  readonly axiom: AxiomEntry
  readonly isInferred?: boolean
  readonly isInActiveOntology?: boolean
  readonly ontologyIri?: string | undefined
  readonly hasAxiomAnnotations?: boolean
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
  projectId,
  parentEntityIri,
  sectionName,
  conflictIris,
}: AxiomRowProps) {
  const [isEditing, setEditing] = useState(false)
  const [isDeleting, setDeleting] = useState(false)
  const [areAnnotationsOpen, setAnnotationsOpen] = useState(false)
  const [annotationCount, setAnnotationCount] = useState(0)
  const related = relatedIri(axiom.id)
  const isConflict = conflictIris?.has(related) ?? false
  const canEdit = !isInferred && Boolean(onEdit || onEditClick)
  const canDelete = !isInferred && onDelete !== undefined
  const isAnnotated = hasAxiomAnnotations || annotationCount > 0

  const keys = [canEdit && "Double-click to edit", canDelete && "Del to delete"].filter(Boolean).join(", ")
  const place = ontologyIri && `Defined in: ${ontologyIri}`
  const tooltip = place && keys ? `${place} (${keys})` : place || keys || undefined

  const edit = () => {
    if (isViewOnly) onViewOnlyAction?.()
    else if (!canEdit) return
    else if (onEditClick)
      onEditClick(axiom, editKindOf(axiom, dataProperties), restrictionOf(axiom, dataProperties))
    else setEditing(true)
  }
  const remove = async () => {
    if (isViewOnly) return onViewOnlyAction?.()
    if (!canDelete || isDeleting) return
    setDeleting(true)
    // The editor that owns the axiom tells why it could not be deleted.
    await onDelete(axiom.id, axiom).catch(() => undefined)
    setDeleting(false)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // Keys inside a link or a field are not meant for the row.
    if (event.target !== event.currentTarget) return
    if (event.key === "Enter" && canEdit) edit()
    else if (event.key === "Delete" && canDelete) void remove().then(rememberPlace(event.currentTarget))
    else if (!focusNeighbour(event)) return
    event.preventDefault()
  }

  if (isEditing && onEdit) {
    return (
      <div data-axiom-id={axiom.id} data-axiom-type={axiom.type} className="px-4">
        <AxiomInlineEditor
          initialValue={axiom.definition ?? ""}
          onCancel={() => setEditing(false)}
          onSave={async text => {
            await onEdit(axiom.id, text)
            setEditing(false)
          }}
        />
      </div>
    )
  }

  return (
    <div
      role="listitem"
      data-axiom-id={axiom.id}
      data-axiom-type={axiom.type}
      className="min-w-0 flex-[1_1_24rem]"
    >
      <div
        className={classNames(
          "group relative flex items-start border-l-3 pr-2 pl-[13px] focus-within:bg-hover hover:bg-hover",
          isConflict
            ? "border-error bg-error/15"
            : isInActiveOntology
              ? "border-warning/25"
              : "border-transparent",
          isInferred && "bg-warning/8",
        )}
      >
        <div
          {...focusStop}
          title={tooltip}
          onDoubleClick={canEdit || isViewOnly ? edit : undefined}
          onKeyDown={onKeyDown}
          className="flex min-w-0 flex-1 items-baseline gap-2 py-0.5 focus-visible:-outline-offset-2"
        >
          <EntityTypeIcon type={axiomEntityType(axiom, { properties, dataProperties })} />
          <span className={classNames("min-w-0 select-text", isInActiveOntology && "font-medium")}>
            <ManchesterDefinition
              axiom={axiom}
              properties={properties}
              dataProperties={dataProperties}
              onNavigate={onNavigate}
            />
          </span>
          {isInferred && <Badge tone="warning">Inferred</Badge>}
        </div>
        <span className="flex h-6 shrink-0 items-center">
          <span className={shownOnHover}>
            <CopyIriButtons iri={related} />
          </span>
          {parentEntityIri && (
            <IconButton
              size="small"
              label="Axiom annotations"
              tooltip="View/edit axiom annotations"
              icon={<MessageSquareText size={13} />}
              pressed={areAnnotationsOpen || isAnnotated}
              aria-expanded={areAnnotationsOpen}
              className={areAnnotationsOpen || isAnnotated ? "" : shownOnHover}
              onClick={() => setAnnotationsOpen(!areAnnotationsOpen)}
            />
          )}
          <span className={isDeleting ? "flex" : shownOnHover}>
            {canEdit && (
              <IconButton
                size="small"
                label="Edit"
                tooltip="Edit axiom (or press Enter)"
                icon={<Pencil size={13} />}
                onClick={edit}
              />
            )}
            {canDelete && (
              <IconButton
                size="small"
                danger
                label="Delete"
                tooltip="Delete axiom (or press Delete)"
                icon={isDeleting ? <Spinner size={13} /> : <Trash2 size={13} />}
                disabled={isDeleting}
                onClick={remove}
              />
            )}
          </span>
        </span>
      </div>
      {areAnnotationsOpen && (
        <AxiomAnnotationPanel
          title="Axiom Annotations"
          projectId={projectId}
          entityIri={parentEntityIri}
          relatedIri={related}
          sectionName={sectionName}
          isEditable={!isInferred && !isViewOnly}
          onCount={setAnnotationCount}
        />
      )}
    </div>
  )
}

function editKindOf(axiom: AxiomEntry, dataProperties: KnownProperties["dataProperties"]): AxiomEditKind {
  if (isTrueFlag(axiom.isRestriction) && axiom.propertyIri) {
    return isDataProperty(axiom.propertyIri, dataProperties) ? "dataRestriction" : "objectRestriction"
  }
  return isTrueFlag(axiom.isComplex) && axiom.expressionType ? "classExpression" : "hierarchy"
}
