import { ArrowRight, MessageSquareText, Pencil, X } from "lucide-react"
import { useState } from "react"
import { entityShortName } from "../core/iriNames.ts"
import { Badge } from "../ui/Badge.tsx"
import { classNames } from "../ui/classNames.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { AxiomAnnotationPanel } from "./AxiomAnnotationPanel.tsx"
import { shownOnHover } from "./AxiomRow.tsx"
import type { SectionTheme } from "./AxiomSection.tsx"
import { CopyIriButtons } from "./CopyIriButtons.tsx"
import { type EntityWord, relatedIri } from "./classItem.ts"
import { EntityTypeIcon } from "./EntityTypeIcon.tsx"
import { ManchesterText, type Navigate } from "./ManchesterDefinition.tsx"
import { highlightManchesterKeywords } from "./manchesterPieces.ts"
import { isExpressionItem, isInverseItem, sectionItemKind, targetIri } from "./sectionItem.ts"

export interface SectionItemRowProps {
  readonly item: string
  readonly onDelete?: ((item: string) => Promise<void> | void) | undefined
  readonly onEdit?: ((item: string) => void) | undefined
  readonly entityType?: EntityWord | undefined
  readonly themeColor?: SectionTheme
  readonly isInferred?: boolean
  readonly sectionName?: string
  readonly onNavigate?: Navigate | undefined
  readonly projectId?: string | undefined
  readonly parentEntityIri?: string | undefined
  readonly labelLookup?: ReadonlyMap<string, string> | undefined
  readonly isViewOnly?: boolean
}

/** One entity or expression that a property or an individual is related to. */
export function SectionItemRow({
  item,
  onDelete,
  onEdit,
  themeColor = "blue",
  entityType = sectionItemKind(item, themeColor),
  isInferred = false,
  sectionName,
  onNavigate,
  projectId,
  parentEntityIri,
  labelLookup,
  isViewOnly = false,
}: SectionItemRowProps) {
  const [isRemoving, setRemoving] = useState(false)
  const [areAnnotationsOpen, setAnnotationsOpen] = useState(false)
  const target = targetIri(item)
  const name = labelLookup?.get(target) ?? entityShortName(target)
  const isExpression = isExpressionItem(item)
  const entity = { iri: target, type: entityType }
  const pieces = isInverseItem(item)
    ? [{ text: "inverse", isKeyword: true }, { text: " (" }, { text: `'${name}'`, entity }, { text: ")" }]
    : isExpression
      ? highlightManchesterKeywords(relatedIri(item))
      : [{ text: `'${name}'`, entity }]

  const remove = async () => {
    setRemoving(true)
    try {
      await onDelete?.(item)
    } catch {
      // The editor that owns the item tells why it could not be removed.
    }
    setRemoving(false)
  }
  return (
    <div>
      <div
        className={classNames(
          "group flex items-start gap-2 pr-2 pl-4 focus-within:bg-hover hover:bg-hover",
          isInferred && "bg-warning/8",
          isRemoving && "opacity-50",
        )}
      >
        <div className="flex min-w-0 flex-1 items-baseline gap-2 py-0.5 select-text">
          <EntityTypeIcon type={entityType} />
          <ManchesterText pieces={pieces} onNavigate={onNavigate} />
          {isInferred && <Badge tone="warning">Inferred</Badge>}
        </div>
        <span className="flex h-6 shrink-0 items-center">
          <span className={shownOnHover}>
            <CopyIriButtons iri={relatedIri(item)} />
          </span>
          {!isInferred && (
            <span className={areAnnotationsOpen || isRemoving ? "flex" : shownOnHover}>
              {parentEntityIri && (
                <IconButton
                  size="small"
                  label="Axiom annotations"
                  tooltip={`Annotations for ${sectionName ?? "axiom"}`}
                  icon={<MessageSquareText size={13} />}
                  pressed={areAnnotationsOpen}
                  onClick={() => setAnnotationsOpen(!areAnnotationsOpen)}
                />
              )}
              {onEdit && (
                <IconButton
                  size="small"
                  label={`Edit ${name}`}
                  icon={<Pencil size={13} />}
                  onClick={() => onEdit(item)}
                />
              )}
              {onNavigate && !isExpression && (
                <IconButton
                  size="small"
                  label={`Navigate to ${name}`}
                  icon={<ArrowRight size={13} />}
                  onClick={() => onNavigate(target, entityType)}
                />
              )}
              {onDelete && (
                <IconButton
                  size="small"
                  danger
                  label={`Remove ${name}`}
                  icon={isRemoving ? <Spinner size={13} /> : <X size={13} />}
                  disabled={isRemoving}
                  onClick={remove}
                />
              )}
            </span>
          )}
        </span>
      </div>
      {areAnnotationsOpen && (
        <AxiomAnnotationPanel
          title={`Annotations for ${sectionName ?? "Axiom"}: '${name}'`}
          projectId={projectId}
          entityIri={parentEntityIri}
          relatedIri={relatedIri(item)}
          sectionName={sectionName}
          isEditable={!isViewOnly}
        />
      )}
    </div>
  )
}
