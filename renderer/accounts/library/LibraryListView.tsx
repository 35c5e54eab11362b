/*
 * Draws the files of a project as a table with one row each. The header row stands outside the
 * scrolling `CardList`, so header and rows are separate grids that line up only because both use
 * `columns` and `places`. `FileRow` picks its colours, texts and buttons by `look` and passes the
 * user's actions to the callbacks in its props.
 */
import { Pencil, Trash2 } from "lucide-react"
import { memo } from "react"
import { formatFileDate, formatFileSize } from "../../files/projectFiles.ts"
import { classNames } from "../../ui/classNames.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { CardList } from "../CardList.tsx"
import { importTexts, isBusy, isImporting } from "./fileLook.ts"
import {
  FileIcon,
  FileName,
  failureLine,
  ImportOutcomeButton,
  ImportProgress,
  type LibraryFileProps,
} from "./LibraryFileParts.tsx"

/** Narrow windows lose who has uploaded a file, phones its size and date too, never its name. */
const columns =
  "grid grid-cols-[minmax(0,1fr)_136px] sm:grid-cols-[minmax(0,1fr)_84px_104px_136px] md:grid-cols-[minmax(0,1fr)_84px_140px_104px_136px] items-center gap-3 px-3"
/**
 * Classes that hide a column, by its header's text; Name and Actions have no entry and stay. They
 * must agree with the tracks in `columns`: at 700 pixels, between the default `sm` and `md`
 * breakpoints, there are four tracks, and hiding Uploaded By leaves exactly four cells. A cell
 * hidden without its track, or the reverse, would push the following cells into the wrong column.
 */
const places: Readonly<Record<string, string>> = {
  Size: "max-sm:hidden",
  "Uploaded By": "max-md:hidden",
  Date: "max-sm:hidden",
}

/**
 * The roles build one table across the nested elements: `table` here, `rowgroup` on the
 * `CardList`, `row` and `cell` in `FileRow`. The list height of 45 matches the row's
 * `min-h-[45px]`.
 */
export function LibraryListView({
  files,
  revealedKey,
}: {
  readonly files: readonly LibraryFileProps[]
  readonly revealedKey: string | null
}) {
  return (
    <div
      role="table"
      aria-label="Files"
      className="mb-4 flex min-h-0 flex-col rounded-lg border border-line bg-surface"
    >
      {/* Keeps the same room for a scroll bar as the rows below, so that the columns meet. */}
      <div className="shrink-0 overflow-hidden border-b border-line [scrollbar-gutter:stable]">
        <div role="row" className={classNames(columns, "h-8 text-sm font-medium text-faint")}>
          {["Name", "Size", "Uploaded By", "Date", "Actions"].map(name => (
            <span key={name} role="columnheader" className={classNames("last:text-right", places[name])}>
              {name}
            </span>
          ))}
        </div>
      </div>
      <CardList
        role="rowgroup"
        label="Files"
        items={files}
        itemKey={({ file }) => file.id}
        renderItem={file => <FileRow {...file} />}
        view="list"
        heights={{ grid: 124, list: 45 }}
        maxColumns={1}
        revealedKey={revealedKey}
      />
    </div>
  )
}

/**
 * Drawn again only when one of its own props changes, as `memo` compares them singly.
 */
const FileRow = memo(function FileRow(props: LibraryFileProps) {
  const { file, look, importState, canManage } = props
  // Covers queued files too; Rename and Delete are withheld from both.
  const importing = isImporting(look)
  const { badge, message } = importTexts(importState)
  // The name's button covers the whole row, which therefore has to be `relative`, and the other
  // buttons need `z-10` to be reachable above it. Focus on that button is shown as an outline
  // around the row, drawn inwards. Only a row that would react to a click lights up under the
  // pointer, and a selected one keeps its tint instead. Empty parts are filtered out before badge
  // and message are joined, so a message without a badge has no stray dot in front.
  return (
    <div
      role="row"
      className={classNames(
        columns,
        "relative min-h-[45px] border-b border-line py-1.5",
        "has-[[data-open]:focus-visible]:outline-2 has-[[data-open]:focus-visible]:-outline-offset-2 has-[[data-open]:focus-visible]:outline-accent",
        look === "blocked" && "opacity-50",
        (look === "blocked" || look === "opening") && "cursor-wait",
        look === "selected" ? "bg-accent-tint" : !isBusy(look) && "hover:bg-hover",
      )}
    >
      <div role="cell" className="flex min-w-0 items-center gap-2.5">
        <FileIcon look={look} />
        <div className="min-w-0 flex-1">
          <FileName {...props} />
          {look === "opening" && <div className="text-sm text-accent">Opening…</div>}
          {look === "failed" && importState && (
            <div className="truncate text-sm text-error" title={failureLine(importState)}>
              {failureLine(importState)}
            </div>
          )}
          {importing && (
            <>
              <div className="truncate text-sm text-muted">
                {[badge, message].filter(Boolean).join(" · ")}
              </div>
              <ImportProgress file={file} importState={importState} className="mt-1 max-w-96" />
            </>
          )}
        </div>
      </div>
      <span role="cell" className={classNames("text-sm text-muted tabular-nums", places.Size)}>
        {formatFileSize(file.size)}
      </span>
      <span role="cell" className={classNames("truncate text-sm text-muted", places["Uploaded By"])}>
        {file.uploadedBy}
      </span>
      <span role="cell" className={classNames("text-sm text-muted", places.Date)}>
        {formatFileDate(file.uploadedAt)}
      </span>
      <div role="cell" className="flex items-center justify-end gap-1">
        <ImportOutcomeButton {...props} />
        {canManage && !importing && (
          <>
            <IconButton
              label={`Rename ${file.name}`}
              icon={<Pencil size={14} />}
              className="relative z-10"
              onClick={() => props.onStartRename(file)}
            />
            <IconButton
              label={`Delete ${file.name}`}
              danger
              icon={<Trash2 size={14} />}
              className="relative z-10"
              onClick={() => props.onDelete(file)}
            />
          </>
        )}
      </div>
    </div>
  )
})
