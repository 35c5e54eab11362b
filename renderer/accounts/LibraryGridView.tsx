/*
 * Draws the library's files as a grid of cards. The list hands each entry's props to a memoized
 * card, and the card picks its parts from `look`, with `importState` supplying the message, badge
 * and progress. A file name opens the file, or gives way to a rename field while `isRenaming` is
 * set. Every change goes out through the callbacks in the props, so the cards hold no state of
 * their own.
 */
import { Clock, Ellipsis, Pencil, Trash2 } from "lucide-react"
import { memo } from "react"
import { InlineRenameInput } from "../editor/hierarchy/InlineRenameInput.tsx"
import { Badge } from "../ui/Badge.tsx"
import { classNames } from "../ui/classNames.ts"
import { MenuItem } from "../ui/Menu.tsx"
import { MenuButton } from "../ui/MenuButton.tsx"
import { isBusy, isImporting, queueBadge } from "./fileLook.ts"
import {
  FileIcon,
  failureLine,
  frames,
  ImportOutcomeButton,
  ImportProgress,
  type LibraryFileProps,
} from "./LibraryFileParts.tsx"
import { moveBetweenCards } from "./moveBetweenCards.ts"
import { formatFileDate, formatFileSize } from "./projectFiles.ts"

/**
 * The key handler sits on the list because key events bubble up from the cards, so one handler
 * serves them all. Keying by file id keeps a card's rename field with its file when the order
 * changes.
 */
export function LibraryGridView({ files }: { readonly files: readonly LibraryFileProps[] }) {
  return (
    <ul
      aria-label="Files"
      onKeyDown={moveBetweenCards}
      className="grid grid-cols-1 gap-3 min-[640px]:grid-cols-2 min-[940px]:grid-cols-3 min-[1240px]:grid-cols-4"
    >
      {files.map(file => (
        <FileCard key={file.file.id} {...file} />
      ))}
    </ul>
  )
}

/**
 * The list spreads the props instead of passing one object, so `memo` compares them one by one and
 * a card is drawn again only when one of its own values has changed.
 */
const FileCard = memo(function FileCard(props: LibraryFileProps) {
  const { file, look, importState, isRenaming, canManage, onOpen } = props
  const importing = isImporting(look)
  // This is `false` outside an import, which React draws as nothing. During an import the badge
  // also depends on what `queueBadge` returns.
  const badge = importing && queueBadge(importState)
  // The open button's `after:inset-0` layer stretches over the whole card, which is why the `li`
  // is `relative`. The rename field and the menu need `z-10` to stay clickable above that layer.
  // `content-visibility` skips drawing cards that are off screen, and the intrinsic 112px equals
  // `h-28` (7rem at 16px), so the scroll height does not jump.
  return (
    <li
      className={classNames(
        "relative flex h-28 flex-col gap-1.5 overflow-hidden rounded-lg border bg-surface p-3",
        "[contain-intrinsic-size:auto_112px] [content-visibility:auto]",
        "has-[[data-open]:focus-visible]:outline-2 has-[[data-open]:focus-visible]:outline-accent",
        frames[look],
      )}
    >
      <div className={classNames("flex items-center gap-2.5", canManage && "pr-7")}>
        <FileIcon look={look} />
        {isRenaming ? (
          <InlineRenameInput
            isFileName
            label={`New name of ${file.name}`}
            initialValue={file.name}
            onConfirm={name => props.onRename(file, name)}
            onCancel={props.onCancelRename}
            className="relative z-10"
          />
        ) : (
          <button
            type="button"
            data-open
            aria-disabled={isBusy(look)}
            title={file.name}
            onClick={() => {
              // `aria-disabled` only announces the state and the button still receives clicks, so
              // a busy file has to be turned away here.
              if (!isBusy(look)) onOpen(file)
            }}
            className="min-w-0 truncate text-left font-medium outline-none after:absolute after:inset-0 after:rounded-lg"
          >
            {file.name}
          </button>
        )}
      </div>

      {importing && (
        <p className="line-clamp-2 text-sm text-muted">
          {badge && (
            <Badge tone="info" className="mr-1.5">
              {badge}
            </Badge>
          )}
          {importState?.message}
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
    </li>
  )
})
