/*
 * Shows search hits grouped by entity type, in a virtual list under a fixed column header. The
 * groups and the flat list of visible hits are merged into one array of rows, in which headings
 * and hits alternate. The parent owns the active index and the collapsed types; clicks merely
 * report back to it. The active index counts hits and not rows, so it is translated into a row
 * position before the list scrolls. Each hit row shows its first match with the matching parts
 * marked, and a count of the others.
 */
import { ChevronDown, ChevronRight } from "lucide-react"
import { type ReactNode, useEffect, useRef } from "react"
import type { SearchMatch } from "../../protocol/routes/search.ts"
import { iriLocalName } from "../core/iriNames.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import {
  type OntologySearchResult,
  type SearchEntityType,
  searchTypeToTab,
  type TypedSearchHit,
} from "../ontology/ontologySearch.ts"
import { matchKindLabel, splitByMatchRanges } from "../ontology/searchMatches.ts"
import { classNames } from "../ui/classNames.ts"
import { EntityTypeIcon } from "../ui/EntityTypeIcon.tsx"
import { LongName } from "../ui/LongName.tsx"
import { VirtualList, type VirtualListHandle } from "../ui/VirtualList.tsx"

const searchTypeLabels: Readonly<Record<SearchEntityType, string>> = {
  CLASS: "Class",
  OBJECT_PROPERTY: "Object property",
  DATA_PROPERTY: "Data property",
  ANNOTATION_PROPERTY: "Annotation property",
  DATATYPE: "Datatype",
  INDIVIDUAL: "Individual",
}

/**
 * Plural names for the headings; searchTypeLabels holds the singular ones for single rows.
 */
export const searchTypeGroupLabels: Readonly<Record<SearchEntityType, string>> = {
  CLASS: "Classes",
  OBJECT_PROPERTY: "Object properties",
  DATA_PROPERTY: "Data properties",
  ANNOTATION_PROPERTY: "Annotation properties",
  DATATYPE: "Datatypes",
  INDIVIDUAL: "Individuals",
}

interface SearchHitListProps {
  readonly id: string
  readonly result: OntologySearchResult | null
  /**
   * Sets the order of the groups. The hits in visible must follow the same order, or the merge
   * below stops picking them up.
   */
  readonly types: readonly SearchEntityType[]
  /** The hits of the groups that are open. */
  readonly visible: readonly TypedSearchHit[]
  /**
   * Position in visible, with headings not counted. An index that fits no hit leaves all rows
   * inactive and causes no scrolling.
   */
  readonly activeIndex: number
  readonly collapsedTypes: readonly SearchEntityType[]
  readonly onCollapsedTypesChange: (types: readonly SearchEntityType[]) => void
  readonly onActivate: (index: number) => void
  readonly onOpen: (hit: TypedSearchHit) => void
  readonly status: ReactNode
}

/** A group's heading, or one of the visible hits. */
type Row =
  | { readonly type: SearchEntityType; readonly count: number }
  | { readonly hit: TypedSearchHit; readonly index: number }

/**
 * Shared by the header and the hit rows so that their cells line up. Narrow windows get two
 * columns, for entity and match; from the sm breakpoint on there are four. The cells for type and
 * id must therefore be hidden below sm in both places, or they would push the others into the
 * wrong column.
 */
const columns =
  "grid items-center gap-3 px-4 sm:grid-cols-[8.5rem_minmax(0,5fr)_minmax(0,3fr)_minmax(0,6fr)] grid-cols-[minmax(0,1fr)_minmax(0,1fr)]"

/** What was found, group by group. The field above it keeps the focus and moves through it. */
export function SearchHitList(props: SearchHitListProps) {
  const { id, result, types, visible, activeIndex, collapsedTypes, onActivate, onOpen } = props
  const list = useRef<VirtualListHandle>(null)

  const rows: Row[] = []
  if (result) {
    let index = 0
    for (const type of types) {
      // The heading is added even for a group without hits, and its count comes from the result,
      // so a collapsed group still tells how many it holds.
      rows.push({ type, count: result.groups[type]?.length ?? 0 })
      // The index runs on across the groups. With two visible classes and one individual, the rows
      // are heading, hit 0, hit 1, heading, hit 2. If the classes are collapsed, visible starts
      // with the individual: the loop for classes adds nothing, and hit 0 lands in row 2 after
      // both headings.
      for (; visible[index]?.type === type; index++) rows.push({ hit: visible[index]!, index })
    }
  }
  // In the first example above, active index 2 gives row 4. The result is -1 when no hit is
  // active, and the effect then leaves the scroll position alone.
  const activeRow = rows.findIndex(row => "hit" in row && row.index === activeIndex)
  useEffect(() => {
    // With the first hit its heading comes into sight, too.
    if (activeRow >= 0) list.current?.scrollToIndex(activeRow === 1 ? 0 : activeRow)
  }, [activeRow])

  // Builds a new array and leaves the old one untouched, as the parent owns it. A reopened type is
  // filtered out, a newly collapsed one goes to the end; the order has no effect here.
  const toggle = (type: SearchEntityType) =>
    props.onCollapsedTypesChange(
      collapsedTypes.includes(type)
        ? collapsedTypes.filter(other => other !== type)
        : [...collapsedTypes, type],
    )

  return (
    <div className="flex min-h-0 flex-1 flex-col border-y border-line">
      {/* Headings stand between the hits, and would be no part of a list of choices. */}
      <div
        id={id}
        role="listbox"
        aria-label="Search results"
        aria-owns={visible.map((_, index) => `${id}-${index}`).join(" ")}
      />
      <div
        aria-hidden
        className={classNames(
          columns,
          "h-7 shrink-0 border-b border-line text-sm text-faint [@media(max-height:430px)]:hidden",
        )}
      >
        <span className="hidden sm:block">Found in</span>
        <span>Entity</span>
        <span className="hidden sm:block">Id</span>
        <span>Match</span>
      </div>
      {props.status}
      <VirtualList
        handle={list}
        items={rows}
        rowHeight={24}
        plainUpTo={100}
        itemKey={row => ("hit" in row ? `${row.hit.type} ${row.hit.id}` : row.type)}
        className="py-1"
        renderItem={row =>
          "hit" in row ? (
            <HitRow
              id={`${id}-${row.index}`}
              hit={row.hit}
              isActive={row.index === activeIndex}
              onClick={() => onActivate(row.index)}
              onDoubleClick={() => onOpen(row.hit)}
            />
          ) : (
            <GroupHeading
              type={row.type}
              count={row.count}
              isOpen={row.count > 0 && !collapsedTypes.includes(row.type)}
              onToggle={() => toggle(row.type)}
            />
          )
        }
      />
    </div>
  )
}

interface GroupHeadingProps {
  readonly type: SearchEntityType
  readonly count: number
  /**
   * Also false for a group with no hits, whether or not its type is among the collapsed ones; its
   * button is disabled then.
   */
  readonly isOpen: boolean
  readonly onToggle: () => void
}

function GroupHeading({ type, count, isOpen, onToggle }: GroupHeadingProps) {
  const Chevron = isOpen ? ChevronDown : ChevronRight
  return (
    <h3>
      <button
        type="button"
        aria-expanded={isOpen}
        disabled={count === 0}
        onClick={onToggle}
        className="flex h-6 w-full items-center gap-1.5 px-4 text-left font-medium select-none enabled:hover:bg-hover disabled:text-faint"
      >
        <Chevron size={13} aria-hidden className="text-faint" />
        {searchTypeGroupLabels[type]}
        <span className="text-sm font-normal text-faint tabular-nums">{count}</span>
      </button>
    </h3>
  )
}

interface HitRowProps {
  readonly id: string
  readonly hit: TypedSearchHit
  readonly isActive: boolean
  /**
   * The browser sends click events ahead of the double click, so a row has been reported as active
   * by the time it is opened.
   */
  readonly onClick: () => void
  readonly onDoubleClick: () => void
}

/**
 * The id has to keep the form that aria-owns in SearchHitList builds, the list's id, a hyphen and
 * the index among the visible hits, or the listbox loses its options for assistive technology.
 */
function HitRow({ id, hit, isActive, onClick, onDoubleClick }: HitRowProps) {
  return (
    <div
      id={id}
      role="option"
      aria-selected={isActive}
      onClick={onClick}
      onDoubleClick={onDoubleClick}
      className={classNames(columns, "h-6 select-none", isActive ? "bg-accent-pressed" : "hover:bg-hover")}
    >
      <span className="hidden items-center gap-1.5 truncate text-sm text-muted sm:flex">
        <EntityTypeIcon type={entityKindLooks[searchTypeToTab[hit.type]].type} />
        <span className="truncate">{searchTypeLabels[hit.type]}</span>
      </span>
      <span className="flex" title={hit.label}>
        <LongName text={hit.label} />
      </span>
      <span className="hidden truncate font-mono text-sm text-muted sm:block" title={hit.id}>
        #{iriLocalName(hit.id)}
      </span>
      <SearchMatchCell matches={hit.matches} />
    </div>
  )
}

/**
 * Just the first match is written out; with three matches the cell ends in "+2 more".
 */
function SearchMatchCell({ matches: [first, ...others] }: { readonly matches: readonly SearchMatch[] }) {
  // An empty span keeps the last grid cell in place for a hit without matches.
  if (!first) return <span />
  return (
    <span className="flex min-w-0 items-baseline gap-2 text-sm">
      <span className="shrink-0 font-mono text-xs text-muted">{matchKindLabel(first)}</span>
      <HighlightedMatch {...first} />
      {others.length > 0 && <span className="shrink-0 text-muted">+{others.length} more</span>}
    </span>
  )
}

/** How much of a long text is left in front of its first match, so that the match can be seen. */
const lettersBefore = 8

/**
 * Cuts plain text ahead of the first hit, since the cell truncates at its right end and would
 * otherwise hide a late match. For "A wine made from grapes" with "grapes" matched, the first
 * piece has 17 characters, so it shrinks to "…de from " and the marked word follows. The title
 * still carries the whole value.
 */
function HighlightedMatch({ value, ranges }: Pick<SearchMatch, "value" | "ranges">) {
  const [first, ...others] = splitByMatchRanges(value, ranges)
  // There is no cut when the text starts with a hit, when nothing follows the first piece, or when
  // that piece has eight characters or fewer.
  const isCut = first && !first.isHit && others.length > 0 && first.text.length > lettersBefore
  const start = isCut ? { ...first, text: `…${first.text.slice(-lettersBefore)}` } : first
  return (
    <span className="min-w-0 flex-1 truncate" title={value}>
      {[...(start ? [start] : []), ...others].map(({ text, isHit }, index) =>
        isHit ? (
          <mark key={index} className="rounded-sm bg-warning/25 font-bold text-inherit">
            {text}
          </mark>
        ) : (
          text
        ),
      )}
    </span>
  )
}
