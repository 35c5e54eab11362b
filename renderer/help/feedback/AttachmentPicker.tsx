/*
 * Lets the user collect files through a file input or by dropping them, and shows a tile with a
 * small preview for each one. The list of files belongs to the parent and changes through
 * `onChange`, while the previews live here as marked strings, keyed by file name. Both ways in end
 * in `add`, which checks the whole batch, hands the longer list up and then builds the previews
 * without waiting for them. Previews can hold object URLs, so they are released on removal and on
 * unmount.
 */
import { FileImage, FileText, FileVideo, Network, Paperclip, X } from "lucide-react"
import { useEffect, useRef, useState } from "react"
import { chooseOnEnter } from "../../ui/chooseOnEnter.ts"
import { classNames } from "../../ui/classNames.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { useFileDrop } from "../../ui/useFileDrop.ts"
import {
  attachmentAcceptList,
  attachmentFormatsHint,
  buildAttachmentPreview,
  hasEnding,
  isVideoAttachment,
  releaseAttachmentPreview,
  unsupportedAttachments,
} from "./attachments.ts"

/** Takes files by choice or drop, and shows each with a look into it. */
export function AttachmentPicker({
  attachments,
  onChange,
  disabled,
}: {
  readonly attachments: readonly File[]
  readonly onChange: (attachments: readonly File[]) => void
  readonly disabled: boolean
}) {
  const [refusal, setRefusal] = useState("")
  const [previews, setPreviews] = useState<ReadonlyMap<string, string>>(new Map())
  // The unmount cleanup below is created once, on the first render, and would otherwise see only
  // the empty map of that render. The ref gives it the latest one.
  const shown = useRef(previews)
  shown.current = previews
  // A preview can still be in the making when the picker unmounts. The cleanup has no entry for
  // it, so `preview` looks at this flag and releases the late result itself.
  const isGone = useRef(false)
  useEffect(
    () => () => {
      isGone.current = true
      for (const preview of shown.current.values()) releaseAttachmentPreview(preview)
    },
    [],
  )

  // All or nothing: with a.png and b.zip chosen together, neither is taken and the notice names
  // b.zip. An empty choice returns before the reset, so an earlier refusal stays on show.
  const add = (files: readonly File[]) => {
    if (disabled || files.length === 0) return
    const unsupported = unsupportedAttachments(files)
    if (unsupported.length > 0) {
      const names = unsupported.map(({ name }) => name).join(", ")
      setRefusal(
        `Unsupported file types: ${names}. Supported: images, videos, PDF, Word, text, logs and ontology files.`,
      )
      return
    }
    setRefusal("")
    onChange([...attachments, ...files])
    for (const file of files) void preview(file)
  }
  const preview = async (file: File) => {
    const built = await buildAttachmentPreview(file)
    // Without an entry in the map the tile gets undefined as its preview and falls back to an
    // icon.
    if (built === undefined) return
    if (isGone.current) releaseAttachmentPreview(built)
    else setPreviews(before => new Map(before).set(file.name, built))
  }
  // The release must come while the string is still at hand. It frees the object URL of a video
  // and does nothing for the other previews.
  const remove = (file: File) => {
    const built = previews.get(file.name)
    if (built) releaseAttachmentPreview(built)
    setPreviews(before => new Map([...before].filter(([name]) => name !== file.name)))
    onChange(attachments.filter(each => each !== file))
  }
  // While disabled the hook gets no handler, and `add` checks the flag once more for the file
  // input.
  const { isOver, dropTarget } = useFileDrop(disabled ? undefined : add)

  return (
    <section aria-label="Attachments" className="flex flex-col gap-2">
      <h2 className="text-sm font-medium text-muted">
        Attachments <span className="font-normal text-faint">(Optional)</span>
      </h2>
      {refusal && <Notice tone="error">{refusal}</Notice>}
      <label
        {...dropTarget}
        className={classNames(
          "flex cursor-pointer flex-col items-center gap-0.5 rounded-lg border border-dashed px-4 text-center focus-within:outline-2 focus-within:outline-accent",
          attachments.length > 0 ? "py-2" : "py-6",
          isOver ? "border-accent bg-accent-tint" : "border-line-strong hover:bg-hover",
          disabled && "pointer-events-none opacity-45",
        )}
      >
        <Paperclip size={18} aria-hidden className="text-faint" />
        <span className="font-medium">{isOver ? "Drop files here" : "Choose files to upload"}</span>
        <span className="text-muted">{isOver ? "Release to upload" : "or drag and drop"}</span>
        <span className="text-sm text-faint">{attachmentFormatsHint}</span>
        <input
          type="file"
          multiple
          className="sr-only"
          disabled={disabled}
          accept={attachmentAcceptList}
          onKeyDown={chooseOnEnter}
          onChange={event => {
            // The files are copied into an array first, because emptying the input below also
            // empties its file list.
            add([...(event.target.files ?? [])])
            // The same file can be chosen again after it was removed.
            event.target.value = ""
          }}
        />
      </label>
      {attachments.length > 0 && (
        <ul className="grid grid-cols-[repeat(auto-fill,minmax(140px,1fr))] gap-2">
          {attachments.map((file, index) => (
            <li
              key={`${file.name} ${index}`}
              className="group relative overflow-hidden rounded border border-line bg-surface"
            >
              <div className="flex h-24 items-center justify-center overflow-hidden">
                <AttachmentPreview file={file} preview={previews.get(file.name)} />
              </div>
              <div className="truncate border-t border-line px-2 py-1 text-sm" title={file.name}>
                {file.name}
              </div>
              <IconButton
                size="small"
                label={`Remove ${file.name}`}
                tooltip="Remove file"
                icon={<X size={13} />}
                disabled={disabled}
                onClick={() => remove(file)}
                className="absolute top-1 right-1 bg-raised shown-in-row"
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}

function AttachmentPreview({
  file,
  preview = "",
}: {
  readonly file: File
  readonly preview?: string | undefined
}) {
  // Only the first colon separates: "text:a:b" gives the kind "text" and the rest "a:b". The class
  // [\s\S] also takes line breaks, at which a dot would stop. An image's "data:" address does not
  // match, so `kind` stays undefined and the string reaches the image branch whole.
  const [, kind, rest = ""] = /^(video|text|pdf|word):([\s\S]*)$/.exec(preview) ?? []
  if (kind === "video")
    // biome-ignore lint/a11y/useMediaCaption: a user's own recording has no captions
    return <video controls preload="metadata" src={rest} className="max-h-full max-w-full" />
  if (kind === "text")
    return (
      <pre className="size-full overflow-hidden p-1.5 font-mono text-[6px] whitespace-pre-wrap text-muted">
        {rest}
      </pre>
    )
  // Only pdf and word are left here. What follows their colon is a filler and is not shown.
  if (kind)
    return (
      <div className="text-center text-sm text-muted">
        <div className="text-lg font-semibold">{kind === "pdf" ? "PDF" : "Word"}</div>
        Document
      </div>
    )
  if (preview) return <img src={preview} alt={file.name} className="max-h-full max-w-full" />
  // Reached while the preview is being built, when building failed, and for kinds that have none.
  // A notes.csv of type text/csv is accepted, gets no preview and ends at the plain text icon.
  const Icon = file.type.startsWith("image/")
    ? FileImage
    : isVideoAttachment(file)
      ? FileVideo
      : hasEnding(file, [".owl", ".ttl", ".rdf"])
        ? Network
        : FileText
  return <Icon size={28} aria-hidden className="text-faint" />
}
