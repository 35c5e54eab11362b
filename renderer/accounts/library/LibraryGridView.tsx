/*
 * Draws the files of a project as a grid of cards. `CardList` lays out the entries and gets one
 * `FileCard` for each, keyed by the file's id. A card takes nearly everything it shows from
 * `look`: the frame, the icon, the line of text, and whether the menu, an outcome button or a
 * progress bar appears. What the user does goes out through the callbacks in the props.
 */
import { Clock, Ellipsis, Pencil, Trash2 } from "lucide-react"
import { memo } from "react"
import { formatFileDate, formatFileSize } from "../../files/projectFiles.ts"
import { Badge } from "../../ui/Badge.tsx"
import { classNames } from "../../ui/classNames.ts"
import { MenuItem } from "../../ui/Menu.tsx"
import { MenuButton } from "../../ui/MenuButton.tsx"
import { CardList } from "../CardList.tsx"
import { importTexts, isImporting } from "./fileLook.ts"
import {
  FileIcon,
  FileName,
  failureLine,
  frames,
  ImportOutcomeButton,
  ImportProgress,
  type LibraryFileProps,
} from "./LibraryFileParts.tsx"

/**
 * The grid height of 124 given to `CardList` is the card's own `h-31` in pixels (31 × 4 at the
 * default spacing), so the two must be changed together.
 */
export function LibraryGridView({
  files,
  revealedKey,
}: {
  readonly files: readonly LibraryFileProps[]
  readonly revealedKey: string | null
}) {
  return (
    <CardList
      label="Files"
      items={files}
      itemKey={({ file }) => file.id}
      renderItem={file => <FileCard {...file} />}
      view="grid"
      heights={{ grid: 124, list: 45 }}
      maxColumns={4}
      className="-mr-5 pr-2.5 pointer-coarse:pr-5"
      revealedKey={revealedKey}
    />
  )
}

/**
 * The props are spread one by one, so `memo` compares them singly and skips cards whose values are
 * unchanged; a callback that is new on each render would defeat this.
 */
const FileCard = memo(function FileCard(props: LibraryFileProps) {
  const { file, look, importState, canManage } = props
  // Also true for a queued file, so a waiting card has the progress bar and no menu, just like a
  // running one.
  const importing = isImporting(look)
  const { badge, message } = importTexts(importState)
  // The card is `relative` because the button in `FileName` stretches an invisible layer over its
  // nearest positioned ancestor, which makes the whole card clickable. Controls that must stay
  // clickable themselves, such as the menu, are lifted above that layer with `z-10`.
  return (
    <div
      role="listitem"
      className={classNames(
        "relative flex h-31 flex-col gap-1.5 overflow-hidden rounded-lg border bg-surface p-3",
        "has-[[data-open]:focus-visible]:outline-2 has-[[data-open]:focus-visible]:outline-accent",
        frames[look],
      )}
    >
      <div className={classNames("flex items-center gap-2.5", canManage && "pr-7")}>
        <FileIcon look={look} />
        <FileName {...props} />
      </div>

      {importing && (
        <p className="line-clamp-2 text-sm text-muted">
          {badge && (
            <Badge tone="info" className="mr-1.5">
              {badge}
            </Badge>
          )}
          {message}
        </p>
      )}
      {look === "failed" && importState && (
        <p className="line-clamp-2 text-sm text-error" title={failureLine(importState)}>
          {failureLine(importState)}
        </p>
      )}

      <div className="mt-auto flex h-6 items-center gap-1 text-sm whitespace-nowrap text-faint tabular-nums">
        {formatFileSize(file.size)} • <Clock size={12} aria-hidden /> {formatFileDate(file.uploadedAt)}
        <span className="ml-auto min-w-0 truncate pl-2">
          {look === "completed" || look === "failed" ? <ImportOutcomeButton {...props} /> : file.uploadedBy}
        </span>
      </div>

      {canManage && !importing && look !== "opening" && (
        <MenuButton
          label={`Actions for ${file.name}`}
          icon={<Ellipsis size={16} />}
          className="absolute top-3 right-2 z-10"
        >
          <MenuItem icon={<Pencil size={14} />} onClick={() => props.onStartRename(file)}>
            Rename
          </MenuItem>
          <MenuItem danger icon={<Trash2 size={14} />} onClick={() => props.onDelete(file)}>
            Delete
          </MenuItem>
        </MenuButton>
      )}
      {(importing || look === "opening") && (
        <ImportProgress
          file={file}
          importState={importState}
          className="absolute inset-x-0 bottom-0 rounded-none"
        />
      )}
    </div>
  )
})
