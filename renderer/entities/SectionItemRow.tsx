/*
 * Turns one `item` string into a row that can be read, navigated, explained, edited and removed.
 * `itemEntity` and `itemPieces` read the same item with the same `names` and `entityType`: the
 * first gives the entity, if there is one, the second the text that is shown. The name and kind
 * worked out from them feed the labels, the mark and the request for an explanation. Whether a row
 * can be changed depends on `isInferred` and on which callbacks the caller hands over.
 */
import { ArrowRight } from "lucide-react"
import type { EntityWord, TextNames } from "../../protocol/entities.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { relatedIri } from "../ontology/classItem.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { EditorRow } from "./EditorRow.tsx"
import { ExplainButton } from "./explanations/ExplainButton.tsx"
import { entailmentForSectionItem } from "./explanations/entailmentRequests.ts"
import { itemEntity, itemPieces } from "./itemPieces.ts"
import { ManchesterText, type Navigate } from "./ManchesterDefinition.tsx"
import type { SectionTheme } from "./SectionFrame.tsx"

export interface SectionItemRowProps {
  readonly item: string
  /**
   * Gets `item` back unchanged. Without this callback the row has no remove action, and a promise
   * it returns is passed on to `EditorRow`.
   */
  readonly onDelete?: ((item: string) => Promise<void> | void) | undefined
  readonly onEdit?: ((item: string) => void) | undefined
  /** Without it the names tell the kind. */
  readonly entityType?: EntityWord | undefined
  /**
   * An inferred row gets no edit or remove action, even when the callbacks are given.
   */
  readonly isInferred?: boolean
  readonly sectionName?: string
  /** Green sections are about data properties. */
  readonly themeColor?: SectionTheme
  /**
   * Without it the arrow button is left out, even for an item that is an entity.
   */
  readonly onNavigate?: Navigate | undefined
  readonly copy?: OntologyCopy | undefined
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
  copy,
  parentEntityIri,
  names,
  isViewOnly = false,
}: SectionItemRowProps) {
  const entity = itemEntity(item, names, entityType)
  const pieces = itemPieces(item, names, entityType)
  // An expression has no label of its own, so its name is the text of its pieces joined, the same
  // words that the row shows.
  const name = entity?.label ?? pieces.map(({ text }) => text).join("")
  // The entity's own type wins over what the caller expects; an expression for which no
  // `entityType` is given is marked as a class.
  const kind = entity?.type ?? entityType ?? "class"
  // For an inferred item `EditorRow` gets no `copy`, while `ExplainButton` still gets it, since
  // its request is made for stated and inferred items alike.
  return (
    <EditorRow
      mark={kind}
      iri={relatedIri(item)}
      isInferred={isInferred}
      copy={isInferred ? undefined : copy}
      parentEntityIri={parentEntityIri}
      sectionName={sectionName}
      annotationsTitle={`Annotations for ${sectionName ?? "Axiom"}: '${name}'`}
      annotationsTooltip={`Annotations for ${sectionName ?? "axiom"}`}
      isViewOnly={isViewOnly}
      explanation={
        <ExplainButton
          {...{ copy, onNavigate }}
          request={entailmentForSectionItem(item, { parentEntityIri, sectionName, kind, themeColor })}
          label={name}
          tooltip={`Explanation for '${name}'`}
        />
      }
      edit={
        !isInferred && onEdit
          ? { label: `Edit ${name}`, tooltip: `Edit '${name}'`, run: () => onEdit(item) }
          : undefined
      }
      remove={
        !isInferred && onDelete
          ? { label: `Remove ${name}`, tooltip: `Remove '${name}'`, run: () => onDelete(item) }
          : undefined
      }
      buttons={
        onNavigate &&
        entity && (
          <IconButton
            size="small"
            label={`Navigate to ${name}`}
            tooltip={`Navigate to '${name}'`}
            icon={<ArrowRight size={13} />}
            onClick={() => onNavigate(entity.iri, entity.type)}
          />
        )
      }
    >
      <ManchesterText pieces={pieces} onNavigate={onNavigate} />
    </EditorRow>
  )
}
