import { MessageSquareText, Pencil, Trash2 } from "lucide-react"
import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from "react"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { Badge } from "../ui/Badge.tsx"
import { classNames } from "../ui/classNames.ts"
import { type EntityMark, EntityTypeIcon } from "../ui/EntityTypeIcon.tsx"
import { IconButton } from "../ui/IconButton.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { AxiomAnnotationPanel } from "./AxiomAnnotationPanel.tsx"
import { CopyIriButtons } from "./CopyIriButtons.tsx"
import { focusNeighbour, focusStop, rememberPlace } from "./rowFocus.ts"
import { hasTypedNotes } from "./typedNotes.ts"

/** What a row does with its statement. */
interface RowAction {
  /** The name of its button. */
  readonly label: string
  /** Says it in the button's tooltip, where the name alone is too short. */
  readonly tooltip?: string | undefined
  readonly run: () => unknown
}

interface EditorRowProps {
  readonly mark: EntityMark
  /** The entity on the other side, else the axiom's id. */
  readonly iri: string
  /** By which the server finds the axiom, where `iri` does not tell. */
  readonly axiomId?: string
  readonly isInferred?: boolean
  /** The entity whose editor shows the row; rows of no known place have no annotations. */
  readonly parentEntityIri?: string | undefined
  readonly copy?: OntologyCopy | undefined
  readonly sectionName?: string | undefined
  /** What the axiom's own annotations are called here. */
  readonly annotationsTitle?: string
  readonly annotationsTooltip?: string
  readonly isAnnotated?: boolean
  readonly isViewOnly?: boolean
  /** Tells why the statement follows; an `ExplainButton`. */
  readonly explanation?: ReactNode
  /** Its button, Enter and a double click do it. */
  readonly edit?: RowAction | undefined
  /** Its button and the key Delete do it; whoever owns the statement tells why it could not be deleted. */
  readonly remove?: RowAction | undefined
  /** What else can be done with the row. */
  readonly buttons?: ReactNode
  readonly tooltip?: string | undefined
  readonly className?: string
  readonly children: ReactNode
}

/** A line in a section of an entity editor: a statement, with what can be done with it. */
export function EditorRow({
  mark,
  iri,
  axiomId = iri,
  isInferred = false,
  parentEntityIri,
  copy,
  sectionName,
  annotationsTitle = "Axiom Annotations",
  annotationsTooltip = "Axiom annotations",
  isAnnotated = false,
  isViewOnly = false,
  explanation,
  edit,
  remove,
  buttons,
  tooltip,
  className = "border-transparent",
  children,
}: EditorRowProps) {
  const [areAnnotationsOpen, setAnnotationsOpen] = useState(() =>
    hasTypedNotes([copy?.projectId, parentEntityIri, axiomId, sectionName]),
  )
  const [annotationCount, setAnnotationCount] = useState<number | null>(null)
  const hasAnnotations = annotationCount === null ? isAnnotated : annotationCount > 0
  const isMarked = areAnnotationsOpen || hasAnnotations
  const canBeAnnotated = copy !== undefined && parentEntityIri !== undefined

  const row = useRef<HTMLDivElement>(null)
  /** A reader that speaks tells the buttons of all rows apart by it. */
  const statementId = useId()
  const [isRemoving, setRemoving] = useState(false)
  const removeRow = async () => {
    if (!remove || isRemoving) return
    setRemoving(true)
    const returnFocus = row.current && rememberPlace(row.current)
    try {
      await remove.run()
    } catch {
      // Told by the editor.
    }
    setRemoving(false)
    returnFocus?.()
  }
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const { key, target, currentTarget } = event
    // Keys inside a link or a field are not meant for the row.
    if (target !== currentTarget) return
    if (key === "Enter" && edit) edit.run()
    else if (key === "Delete" && remove) void removeRow()
    else if (!focusNeighbour(event)) return
    event.preventDefault()
  }
  const keys = [edit && `Double-click to ${inSentence(edit)}`, remove && `Del to ${inSentence(remove)}`]
    .filter(Boolean)
    .join(", ")
  return (
    <>
      {/* The keyboard has Enter for it. */}
      <div
        onDoubleClick={edit?.run}
        className={classNames(
          "group flex items-start gap-2 border-l-3 pr-2 pl-[13px] focus-within:bg-hover hover:bg-hover",
          "-outline-offset-2 outline-accent has-[>:focus-visible]:bg-accent-tint has-[>:focus-visible]:outline-2",
          isInferred && "bg-warning/8",
          isRemoving && "opacity-50",
          className,
        )}
      >
        <div
          ref={row}
          {...focusStop}
          title={tooltip && keys ? `${tooltip} (${keys})` : tooltip || keys || undefined}
          onKeyDown={onKeyDown}
          className="flex min-w-0 items-baseline gap-2 py-0.5 outline-none pointer-coarse:py-1.5"
        >
          <EntityTypeIcon type={mark} className="relative top-0.5" />
          <span id={statementId} className="min-w-0 select-text">
            {children}
          </span>
          {isInferred && (
            <Badge tone="warning" isOutlined>
              Inferred
            </Badge>
          )}
        </div>
        <span className="flex min-h-6 shrink-0 items-center" onDoubleClick={event => event.stopPropagation()}>
          <span className={classNames("flex", !isInferred && "shown-in-row")}>{explanation}</span>
          <span className="flex shown-in-row">
            <CopyIriButtons iri={iri} />
          </span>
          {canBeAnnotated && (
            <IconButton
              size="small"
              label="Axiom annotations"
              aria-describedby={statementId}
              tooltip={annotationsTooltip}
              icon={<MessageSquareText size={13} />}
              pressed={isMarked}
              aria-expanded={areAnnotationsOpen}
              className={isMarked ? "" : "shown-in-row"}
              onClick={() => setAnnotationsOpen(!areAnnotationsOpen)}
            />
          )}
          <span className={classNames("flex", !isRemoving && "shown-in-row")}>
            {buttons}
            {edit && (
              <IconButton
                size="small"
                label={edit.label}
                aria-describedby={statementId}
                tooltip={`${edit.tooltip ?? edit.label} (or press Enter)`}
                icon={<Pencil size={13} />}
                onClick={edit.run}
              />
            )}
            {remove && (
              <IconButton
                size="small"
                danger
                label={remove.label}
                aria-describedby={statementId}
                tooltip={`${remove.tooltip ?? remove.label} (or press Delete)`}
                icon={isRemoving ? <Spinner size={13} /> : <Trash2 size={13} />}
                disabled={isRemoving}
                onClick={removeRow}
              />
            )}
          </span>
        </span>
      </div>
      {canBeAnnotated && areAnnotationsOpen && (
        <AxiomAnnotationPanel
          key={parentEntityIri}
          title={annotationsTitle}
          copy={copy}
          entityIri={parentEntityIri}
          relatedIri={axiomId}
          sectionName={sectionName}
          isEditable={!isInferred && !isViewOnly}
          onCount={setAnnotationCount}
        />
      )}
    </>
  )
}

function inSentence({ label }: RowAction): string {
  return label.charAt(0).toLowerCase() + label.slice(1)
}
