import { Pencil, Trash2 } from "lucide-react"
import { useEffect, useId, useRef } from "react"
import type { AnnotationLiteral } from "../../protocol/entities.ts"
import { compareAsRead } from "../../protocol/sortKeyOf.ts"
import { prefixedName, standardPrefixes } from "../core/iriNames.ts"
import type { AnnotationMap } from "../ontology/annotationMap.ts"
import { Badge } from "../ui/Badge.tsx"
import { IconButton } from "../ui/IconButton.tsx"
import { keepFocusInside } from "../ui/keepFocusInside.ts"
import { type AnnotationRow, annotationRows, keepPlaces, valueKind } from "./annotationRows.ts"

/** Told of an annotation by property and value; the literal tells apart what differs in language or datatype. */
export type AnnotationAction = (property: string, value: string, literal?: AnnotationLiteral) => void

interface AnnotationListProps {
  readonly annotations: AnnotationMap | undefined
  readonly literals?: readonly AnnotationLiteral[] | undefined
  /** The labels of their properties, by IRI. */
  readonly names?: Readonly<Record<string, string>> | undefined
  readonly onDelete: AnnotationAction
  readonly onEdit?: AnnotationAction | undefined
  readonly isViewOnly?: boolean
  readonly onViewOnlyAction?: (() => void) | undefined
}

/** An entity's annotations: names and notes first, then the others by name. */
export function AnnotationList({
  annotations,
  literals,
  names = {},
  onDelete,
  onEdit,
  isViewOnly = false,
  onViewOnlyAction,
}: AnnotationListProps) {
  const listId = useId()
  const nameOf = (property: string) => names[property] ?? prefixedName(property)
  const rows = useKeptPlaces(inReadingOrder(annotationRows(annotations, literals), nameOf))
  if (rows.length === 0) return <p className="py-4 text-center text-faint">No annotations</p>

  const run = (action: AnnotationAction, { property, value, literal }: AnnotationRow) =>
    isViewOnly ? onViewOnlyAction?.() : action(property, value, literal)
  return (
    <ul ref={keepFocusInside} tabIndex={-1} className="@container focus-visible:-outline-offset-2">
      {rows.map((row, index) => {
        const name = nameOf(row.property)
        // Several can have one name: a reader that speaks tells its buttons apart by the value.
        const valueId = `${listId}${index}`
        return (
          <li
            // The keyboard stays at the place of what was edited or deleted.
            key={index}
            className="group gap-2 px-4 py-0.5 focus-within:bg-hover hover:bg-hover @min-[480px]:flex"
          >
            <div className="flex h-5 shrink-0 items-center gap-2 @min-[480px]:w-52 @min-[480px]:pointer-coarse:h-8">
              <span
                title={names[row.property] === undefined ? row.property : prefixedName(row.property)}
                className="truncate text-muted"
              >
                {name}
              </span>
              <LiteralMark literal={row.literal} />
            </div>
            <div className="flex min-w-0 items-start gap-2">
              <AnnotationValueText id={valueId} value={row.value} />
              <span className="flex shrink-0 shown-in-row">
                {onEdit && !isUnnamedNode(row) && (
                  <IconButton
                    size="small"
                    label={`Edit ${name}`}
                    aria-describedby={valueId}
                    icon={<Pencil size={13} />}
                    onClick={() => run(onEdit, row)}
                  />
                )}
                <IconButton
                  size="small"
                  danger
                  label={`Delete ${name}`}
                  aria-describedby={valueId}
                  icon={<Trash2 size={13} />}
                  onClick={() => run(onDelete, row)}
                />
              </span>
            </div>
          </li>
        )
      })}
    </ul>
  )
}

/** An edited annotation comes as another one at the end: it takes the place of the one that is gone. */
function useKeptPlaces(rows: readonly AnnotationRow[]): readonly AnnotationRow[] {
  const shown = useRef<readonly AnnotationRow[]>([])
  const kept = keepPlaces(shown.current, rows)
  useEffect(() => {
    shown.current = kept
  })
  return kept
}

/** There is nothing that could be written in its place: it can only be deleted. */
function isUnnamedNode({ literal }: AnnotationRow): boolean {
  return literal !== undefined && valueKind(literal) === "unnamed node"
}

/** The language, else a datatype other than the usual one. */
export function LiteralMark({ literal }: { readonly literal: Partial<AnnotationLiteral> | undefined }) {
  const kind = literal && valueKind(literal)
  const datatype = kind && (kind === literal.datatype ? prefixedName(kind) : kind)
  const mark = literal?.language || (datatype !== "xsd:string" && datatype)
  return mark ? <Badge title={literal?.language ? "Language" : "Datatype"}>{mark}</Badge> : null
}

export function AnnotationValueText({ id, value }: { readonly id?: string; readonly value: unknown }) {
  return (
    <p
      id={id}
      dir="auto"
      className="max-w-[90ch] min-w-0 wrap-break-word whitespace-pre-wrap select-text pointer-coarse:py-1.5"
    >
      {withoutQuotes(String(value))}
    </p>
  )
}

/** A literal may come in the form that Turtle has for it. Quotes that belong to the text stay. */
function withoutQuotes(text: string): string {
  return /^"((?:[^"\\]|\\.)*)"(?:\^\^xsd:string)?$/.exec(text)?.[1] ?? text
}

const firstProperties = ["label", "comment", "isDefinedBy", "seeAlso"].map(
  name => standardPrefixes.rdfs + name,
)

function inReadingOrder(
  rows: readonly AnnotationRow[],
  nameOf: (property: string) => string,
): readonly AnnotationRow[] {
  const rank = ({ property }: AnnotationRow) => {
    const place = firstProperties.indexOf(property)
    return place < 0 ? firstProperties.length : place
  }
  return rows.toSorted((a, b) => {
    const difference = rank(a) - rank(b)
    if (difference !== 0 || rank(a) < firstProperties.length) return difference
    return compareAsRead(nameOf(a.property), nameOf(b.property))
  })
}
