/*
 * Shows the latest edits of one ontology in a dialog, as many as the user chooses. Opening it,
 * choosing another number or changing the project makes a new loadEditHistory, or runs it for the
 * first time, through the effect; the Refresh button calls the same function. Its answer fills
 * `entries`, and each entry is drawn by HistoryCard with an icon and colour chosen by its type.
 */
import { Clock, MessageSquareText, Minus, PencilLine, Plus, RefreshCw, UserRound } from "lucide-react"
import { useCallback, useEffect, useState } from "react"
import type { EditHistoryEntry } from "../../../protocol/routes/collaboration.ts"
import { apiClient } from "../../core/apiClient.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { EmptyState } from "../../ui/EmptyState.tsx"
import { Select } from "../../ui/Select.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { describeHistoryEntry, formatHistoryTime } from "./historyTexts.ts"

interface EditHistoryDialogProps {
  /**
   * While this is empty nothing is requested, and the list stays as it is.
   */
  readonly projectId: string
  readonly isOpen: boolean
  readonly onClose: () => void
}

/**
 * The starting limit of 50 has to be one of these, or the select would have no option for it.
 */
const limits = [25, 50, 100, 200]

/** The latest edits of an ontology, one by one. */
export function EditHistoryDialog({ projectId, isOpen, onClose }: EditHistoryDialogProps) {
  const [entries, setEntries] = useState<readonly EditHistoryEntry[]>([])
  const [isLoading, setLoading] = useState(false)
  const [limit, setLimit] = useState(50)

  // Depends on the project and the limit, so a change of either gives a new function, and that
  // makes the effect below load again.
  const loadEditHistory = useCallback(async () => {
    // Leaves before the loading state is set, so no spinner is left turning.
    if (!projectId) return
    setLoading(true)
    try {
      const request = { params: { id: projectId }, query: { limit } }
      const answer = await apiClient.request("GET /api/collaboration/history/{id}", request)
      // An empty answer comes as an empty record.
      setEntries(Array.isArray(answer) ? answer : [])
    } catch (error) {
      console.error("[History] Failed to fetch history:", error)
    } finally {
      // Runs after a failure too, which makes the Refresh button usable again. The entries of the
      // last successful answer then stay in view.
      setLoading(false)
    }
  }, [projectId, limit])
  useEffect(() => {
    // A closed dialog requests nothing; each opening loads afresh.
    if (isOpen) void loadEditHistory()
  }, [isOpen, loadEditHistory])
  // Stands below the hooks because React needs the same hooks in the same order at each render.
  // The state outlives closing as long as the parent keeps the component.
  if (!isOpen) return null

  return (
    <DialogFrame
      title="Edit History"
      subtitle={`(${entries.length} operations)`}
      icon={<Clock size={18} />}
      width="large"
      className="h-[80vh]"
      closesOnBackdrop={false}
      closesOnEscape={false}
      onClose={onClose}
    >
      <div className="flex gap-2">
        <Button
          size="small"
          disabled={isLoading}
          icon={<RefreshCw size={13} className={classNames(isLoading && "animate-spin")} />}
          onClick={() => void loadEditHistory()}
        >
          Refresh
        </Button>
        <Select
          isQuiet
          aria-label="How many operations"
          className="w-28"
          value={limit}
          onChange={event => setLimit(Number(event.target.value))}
        >
          {limits.map(limit => (
            <option key={limit} value={limit}>
              Last {limit}
            </option>
          ))}
        </Select>
      </div>
      {isLoading ? (
        <EmptyState icon={<Spinner size={28} />} title="Loading history..." />
      ) : entries.length === 0 ? (
        <EmptyState title="No history available">Start making changes to see the history</EmptyState>
      ) : (
        <ul className="flex flex-col gap-2">
          {entries.map((entry, index) => (
            <HistoryCard key={index} {...entry} />
          ))}
        </ul>
      )}
    </DialogFrame>
  )
}

/**
 * Each look pairs an icon with a text colour; several types can share one.
 */
const looks = {
  add: { Icon: Plus, ink: "text-success" },
  remove: { Icon: Minus, ink: "text-error" },
  edit: { Icon: PencilLine, ink: "text-info" },
  annotation: { Icon: MessageSquareText, ink: "text-notable" },
} as const

/**
 * Typed by plain string because entries may carry types that are not listed here.
 */
const looksByType: Readonly<Record<string, (typeof looks)[keyof typeof looks]>> = {
  CREATE: looks.add,
  ADD: looks.add,
  DELETE: looks.remove,
  REMOVE: looks.remove,
  UPDATE: looks.edit,
  MODIFY: looks.edit,
  ANNOTATION: looks.annotation,
}

function HistoryCard(entry: EditHistoryEntry) {
  // A missing type becomes "", which finds no look and shows no badge.
  const { type = "", nodeId, username, userId, serverTimestamp, timestamp, previousValue, value } = entry
  // Types without a look of their own get a muted clock.
  const { Icon, ink } = looksByType[type] ?? { Icon: Clock, ink: "text-muted" }
  return (
    <li className="flex gap-2 rounded border border-line bg-surface px-3 py-2">
      <Icon size={15} aria-hidden className={classNames("mt-0.5 shrink-0", ink)} />
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-2">
          <b className="min-w-0 font-semibold wrap-break-word">{describeHistoryEntry(entry)}</b>
          {type && <Badge>{type}</Badge>}
        </div>
        <div className="flex gap-3 text-sm text-muted [&_svg]:inline">
          <span>
            <UserRound size={13} aria-hidden /> {username || userId}
          </span>
          <span>
            <Clock size={13} aria-hidden /> {formatHistoryTime(serverTimestamp ?? timestamp)}
          </span>
        </div>
        {nodeId && <div className="truncate font-mono text-xs text-muted">{nodeId}</div>}
        {previousValue != null && previousValue !== "" && (
          <div className="wrap-break-word text-error">Old: {String(previousValue)}</div>
        )}
        {value != null && value !== "" && (
          <div className="wrap-break-word text-success">New: {String(value)}</div>
        )}
      </div>
    </li>
  )
}
