import { ArrowRight, Pencil, X } from "lucide-react"
import { useState } from "react"
import type { EntityWord, TextNames } from "../../protocol/entities.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { relatedIri } from "./classItem.ts"
import { EditorRow } from "./EditorRow.tsx"
import { ExplainButton } from "./explanations/ExplainButton.tsx"
import { entailmentForSectionItem } from "./explanations/entailmentRequests.ts"
import { itemEntity, itemPieces } from "./itemPieces.ts"
import { ManchesterText, type Navigate } from "./ManchesterDefinition.tsx"
import type { SectionTheme } from "./SectionFrame.tsx"

export interface SectionItemRowProps {
  readonly item: string
  readonly onDelete?: ((item: string) => Promise<void> | void) | undefined
  readonly onEdit?: ((item: string) => void) | undefined
  /** Without it the names tell the kind. */
  readonly entityType?: EntityWord | undefined
  readonly isInferred?: boolean
  readonly sectionName?: string
  /** Green sections are about data properties. */
  readonly themeColor?: SectionTheme
  readonly onNavigate?: Navigate | undefined
  readonly projectId?: string | undefined
  readonly parentEntityIri?: string | undefined
  readonly names?: TextNames | undefined
  readonly isViewOnly?: boolean
}

/** One entity or expression that a property or an individual is related to. */
export function SectionItemRow({
  item,
  onDelete,
  onEdit,
  entityType,
  isInferred = false,
  sectionName,
  themeColor = "blue",
  onNavigate,
  projectId,
  parentEntityIri,
  names,
  isViewOnly = false,
}: SectionItemRowProps) {
  const [isRemoving, setRemoving] = useState(false)
  const entity = itemEntity(item, names, entityType)
  const pieces = itemPieces(item, names, entityType)
  const name = entity?.label ?? pieces.map(({ text }) => text).join("")
  const kind = entity?.type ?? entityType ?? "class"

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
      mark={kind}
      iri={relatedIri(item)}
      isInferred={isInferred}
      isBusy={isRemoving}
      projectId={isInferred ? undefined : projectId}
      parentEntityIri={parentEntityIri}
      sectionName={sectionName}
      annotationsTitle={`Annotations for ${sectionName ?? "Axiom"}: '${name}'`}
      annotationsTooltip={`Annotations for ${sectionName ?? "axiom"}`}
      isViewOnly={isViewOnly}
      explanation={
        <ExplainButton
          {...{ projectId, onNavigate }}
          request={entailmentForSectionItem(item, { parentEntityIri, sectionName, kind, themeColor })}
          label={name}
          tooltip={`Explanation for '${name}'`}
        />
      }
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
            {onNavigate && entity && (
              <IconButton
                size="small"
                label={`Navigate to ${name}`}
                icon={<ArrowRight size={13} />}
                onClick={() => onNavigate(entity.iri, entity.type)}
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
