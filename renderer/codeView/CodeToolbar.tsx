/*
 * Lays out the commands above the code: the search box, word wrap, going to a line, and buttons to
 * copy, download, edit and save. Only the typed line number is held here; the rest comes in as
 * props and goes out as calls. An optional handler that is undefined takes its button away.
 */
import { Copy, Download, Eye, Pencil, Save, WrapText } from "lucide-react"
import { type FormEvent, type ReactNode, useState } from "react"
import { Button } from "../ui/Button.tsx"
import { keyLabel } from "../ui/command.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { Tooltip } from "../ui/Tooltip.tsx"

interface CodeToolbarProps {
  /**
   * Both bounds are numbers as the user sees them: a page of 50 lines that follows 200 others runs
   * from 201 to 250.
   */
  readonly firstLine: number
  readonly lastLine: number
  readonly wraps: boolean
  readonly onToggleWrap: () => void
  readonly onGoToLine: (line: number) => void
  readonly onCopy: () => void
  readonly onDownload: (() => void) | undefined
  /**
   * Disables the wrap button and turns the edit button into the way back to viewing.
   */
  readonly isEditing: boolean
  readonly onToggleEdit: (() => void) | undefined
  readonly onSave: (() => void) | undefined
  /** The search box. */
  readonly children: ReactNode
}

export function CodeToolbar({
  firstLine,
  lastLine,
  wraps,
  onToggleWrap,
  onGoToLine,
  onCopy,
  onDownload,
  isEditing,
  onToggleEdit,
  onSave,
  children,
}: CodeToolbarProps) {
  // Kept as text, so that the box can be empty.
  const [goTo, setGoTo] = useState("")
  const onGoTo = (event: FormEvent) => {
    event.preventDefault()
    // An empty box gives 0, which is below a first line of 1 and so does nothing.
    const line = Number(goTo)
    // The form has `noValidate`, so the browser does not enforce the bounds; this does. A refused
    // number stays in the box to be corrected, an accepted one is cleared.
    if (!Number.isInteger(line) || line < firstLine || line > lastLine) return
    onGoToLine(line)
    setGoTo("")
  }
  return (
    <div className="flex shrink-0 flex-wrap items-center gap-x-2 gap-y-1 border-b border-line bg-surface px-3 py-1">
      {children}
      <IconButton
        label="Toggle Word Wrap"
        icon={<WrapText size={15} />}
        pressed={wraps}
        disabled={isEditing}
        onClick={onToggleWrap}
      />
      <form noValidate onSubmit={onGoTo} className="flex items-center gap-1">
        <span className="text-sm whitespace-nowrap text-muted">Go to:</span>
        <TextInput
          type="number"
          aria-label="Go to line"
          placeholder="Line #"
          min={firstLine}
          max={lastLine}
          value={goTo}
          onChange={event => setGoTo(event.target.value)}
          className="w-20"
        />
        <Tooltip text="Jump to line">
          <Button type="submit" look="quiet" size="small">
            Go
          </Button>
        </Tooltip>
      </form>
      <div className="ml-auto flex items-center gap-1">
        <IconButton label="Copy All" tooltip="Copy entire code" icon={<Copy size={14} />} onClick={onCopy} />
        {onDownload && (
          <IconButton
            label="Download"
            tooltip="Download ontology file"
            icon={<Download size={14} />}
            onClick={onDownload}
          />
        )}
        {onToggleEdit && (
          <Tooltip text={isEditing ? "Switch to view mode" : "Switch to edit mode"}>
            <Button
              size="small"
              icon={isEditing ? <Eye size={13} /> : <Pencil size={13} />}
              onClick={onToggleEdit}
            >
              {isEditing ? "View" : "Edit"}
            </Button>
          </Tooltip>
        )}
        {onSave && (
          <Tooltip text={`Save changes (${keyLabel("Ctrl+S")})`}>
            <Button look="primary" size="small" icon={<Save size={13} />} onClick={onSave}>
              Save
            </Button>
          </Tooltip>
        )}
      </div>
    </div>
  )
}
