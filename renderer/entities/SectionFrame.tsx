import { Plus } from "lucide-react"
import type { KeyboardEvent, ReactNode } from "react"
import { classNames } from "../ui/classNames.ts"
import { VirtualList } from "../ui/VirtualList.tsx"
import { focusNeighbour, focusStop } from "./rowFocus.ts"

export type SectionTheme = "yellow" | "blue" | "green" | "orange" | "purple" | "red"

const bars: Readonly<Record<SectionTheme, string>> = {
  blue: "border-info/30",
  green: "border-success/30",
  orange: "border-warning/30",
  yellow: "border-warning/30",
  purple: "border-individual/30",
  red: "border-datatype/30",
}

interface SectionFrameProps<Row> {
  readonly title: string
  /** What the title means, in half a sentence. */
  readonly meaning?: string | undefined
  readonly rows: readonly Row[]
  readonly rowKey: (row: Row) => string
  readonly renderRow: (row: Row) => ReactNode
  /** Stands beside the heading of a section without rows. */
  readonly emptyMessage?: ReactNode
  readonly themeColor?: SectionTheme | undefined
  /** For sections that are mostly read as a whole. */
  readonly isTall?: boolean
  readonly onAdd?: (() => void) | undefined
  /** What `onAdd` does, such as "Add type". */
  readonly addName?: string | undefined
  readonly testId?: string
  /** Below the rows, such as a field for a new one. */
  readonly children?: ReactNode
}

const rowsWithoutScrolling = 5

/** A titled list in an entity editor. A long one tells its length and scrolls in itself. */
export function SectionFrame<Row>({
  title,
  meaning,
  rows,
  rowKey,
  renderRow,
  emptyMessage,
  themeColor,
  isTall = false,
  onAdd,
  addName = `Add ${title}`,
  testId,
  children,
}: SectionFrameProps<Row>) {
  const isEmpty = rows.length === 0
  const isLong = rows.length > rowsWithoutScrolling
  return (
    <section
      aria-label={title}
      data-testid={testId}
      data-filled={!isEmpty || Boolean(children) || undefined}
      className={classNames(
        "@container",
        // Empty sections stand close together.
        "mt-px not-first:data-filled:mt-2.5 [[data-filled]+&]:mt-2.5",
        // In a column that is as high as the pane it takes the room that is there.
        isLong && "@[960px]/columns:flex @[960px]/columns:min-h-54 @[960px]/columns:flex-col",
      )}
    >
      <SectionHeader
        title={title}
        meaning={meaning}
        count={isLong && rows.length}
        emptyMessage={isEmpty && emptyMessage}
        isEmpty={isEmpty}
        themeColor={themeColor}
        onAdd={onAdd}
        addName={addName}
      />
      {!isEmpty && (
        <div
          className={classNames(
            "flex min-h-0 flex-col",
            // What is typed between the rows needs more room.
            isLong && (isTall ? "max-h-96" : "max-h-48 has-[textarea]:max-h-96"),
            isLong && "@[960px]/columns:max-h-none!",
          )}
        >
          <VirtualList
            role="list"
            aria-label={title}
            items={rows}
            rowHeight={24}
            measured
            plainUpTo={100}
            itemKey={rowKey}
            renderItem={row => <div role="listitem">{renderRow(row)}</div>}
          />
        </div>
      )}
      {children}
    </section>
  )
}

/** With something to add the whole heading is its button. An empty section is no more than its heading. */
function SectionHeader({
  title,
  meaning,
  count,
  emptyMessage,
  isEmpty,
  themeColor,
  onAdd,
  addName,
}: Pick<
  SectionFrameProps<never>,
  "title" | "meaning" | "emptyMessage" | "themeColor" | "onAdd" | "addName"
> & {
  /** Told where not all rows are in sight. */
  readonly count: number | false
  readonly isEmpty: boolean
}) {
  const look = classNames(
    "flex h-6 w-full items-center gap-2 border-l-3 pr-3 pl-[13px] text-left text-sm font-semibold",
    isEmpty ? "text-faint" : "text-muted",
    themeColor ? bars[themeColor] : "border-transparent [font-variant:small-caps]",
  )
  const explained = meaning && `${title}: ${meaning}`
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (focusNeighbour(event)) event.preventDefault()
  }
  const name = (
    <>
      <span className="truncate">{title}</span>
      {count && <span className="font-normal text-faint tabular-nums">{count.toLocaleString()}</span>}
    </>
  )
  // Where there is little room the title stays whole.
  const message = emptyMessage && (
    <span className="min-w-0 flex-1 truncate font-normal text-faint">{emptyMessage}</span>
  )
  if (!onAdd) {
    return (
      <h3 title={explained} className={look}>
        {name}
        {message}
      </h3>
    )
  }
  return (
    <h3>
      <button
        type="button"
        {...focusStop}
        title={[explained, `${addName} (Enter when focused)`].filter(Boolean).join("\n")}
        onClick={onAdd}
        onKeyDown={onKeyDown}
        className={classNames(
          look,
          "hover:bg-hover hover:text-ink focus-visible:bg-accent-tint focus-visible:-outline-offset-2",
        )}
      >
        {name}
        <Plus size={13} aria-hidden className="shrink-0 text-faint" />
        {message}
        {!themeColor && (
          <span
            aria-hidden
            className="truncate font-normal text-faint opacity-0 in-focus-visible:opacity-100"
          >
            (Press Enter to add)
          </span>
        )}
      </button>
    </h3>
  )
}
