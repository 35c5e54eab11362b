import { Search, X } from "lucide-react"
import { useEffect, useRef, useState } from "react"
import { IconButton } from "../ui/IconButton.tsx"
import { Select } from "../ui/Select.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { Tooltip } from "../ui/Tooltip.tsx"

interface HierarchySearchProps {
  readonly placeholder: string
  readonly searchQuery: string
  readonly onSearchQueryChange: (text: string) => void
  /** The user goes on in the tree, to what this text finds; without a text only when the tree is all there is. */
  readonly onLeave: (text: string | null) => void
  readonly depth: number
  readonly onDepthChange: ((depth: number) => void) | undefined
}

/** Leaves the server and the tree time to show the hits within 300 ms of the last key. */
const typingPauseMs = 120

/** The search box: the text changes at once, the tree follows when the typing rests. */
export function HierarchySearch(props: HierarchySearchProps) {
  const { searchQuery, onSearchQueryChange, onDepthChange } = props
  const [text, setText] = useState(searchQuery)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => {
    clearTimeout(timer.current)
    setText(searchQuery)
  }, [searchQuery])
  useEffect(() => () => clearTimeout(timer.current), [])

  const change = (next: string, delay = typingPauseMs) => {
    props.onLeave(null)
    setText(next)
    clearTimeout(timer.current)
    timer.current = setTimeout(() => onSearchQueryChange(next), delay)
  }

  return (
    <div className="flex gap-1.5 px-2 py-1.5">
      <TextInput
        aria-label={props.placeholder.replace("...", "")}
        placeholder={props.placeholder}
        isQuiet
        icon={<Search size={13} />}
        value={text}
        onChange={event => change(event.target.value)}
        onKeyDown={event => {
          const isEnter = event.key === "Enter"
          const isEscape = event.key === "Escape" && text !== ""
          if (!isEnter && !isEscape && event.key !== "ArrowDown") return
          // Inside a form Enter would submit it, and Escape close the dialog.
          event.preventDefault()
          change(isEscape ? "" : text, 0)
          if (isEscape || text.trim() || !isEnter) props.onLeave(isEscape ? "" : text.trim())
        }}
        trailing={
          text && (
            <IconButton
              label="Clear search"
              size="small"
              icon={<X size={12} />}
              onClick={() => {
                change("", 0)
                props.onLeave("")
              }}
            />
          )
        }
      />
      {onDepthChange && (
        <Tooltip text="Under each match, show only this many descendant levels. Unrelated branches stay hidden.">
          <div className="w-[88px] shrink-0">
            <Select
              isQuiet
              aria-label="Depth"
              value={props.depth}
              disabled={!text}
              onChange={event => onDepthChange(Number(event.target.value))}
            >
              {[0, 1, 2, 3, 4, 5].map(depth => (
                <option key={depth} value={depth}>
                  Depth {depth}
                </option>
              ))}
            </Select>
          </div>
        </Tooltip>
      )}
    </div>
  )
}
