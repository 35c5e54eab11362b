import { ArrowRight, Pencil, X } from "lucide-react"
import { useState } from "react"
import { entityShortName } from "../core/iriNames.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import type { SectionTheme } from "./AxiomSection.tsx"
import { type EntityWord, relatedIri } from "./classItem.ts"
import { EditorRow } from "./EditorRow.tsx"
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
    <EditorRow
      mark={entityType}
      iri={relatedIri(item)}
      isInferred={isInferred}
      isBusy={isRemoving}
      projectId={isInferred ? undefined : projectId}
      parentEntityIri={parentEntityIri}
      sectionName={sectionName}
      annotationsTitle={`Annotations for ${sectionName ?? "Axiom"}: '${name}'`}
      annotationsTooltip={`Annotations for ${sectionName ?? "axiom"}`}
      isViewOnly={isViewOnly}
      className={isRemoving ? "border-transparent opacity-50" : "border-transparent"}
      buttons={
        !isInferred && (
          <>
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
          </>
        )
      }
    >
      <ManchesterText pieces={pieces} onNavigate={onNavigate} />
    </EditorRow>
  )
}
