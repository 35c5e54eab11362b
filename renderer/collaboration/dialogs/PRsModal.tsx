/*
 * Shows synced changes grouped by the member who made them, and lets a person approve or reject
 * one change, or a member's pending ones in turn. The hook holds the list and talks to the server;
 * the components below it draw what they are given and hand decisions back up through callbacks.
 * Opening the dialog or turning to another status or project starts a load, and a counter lets
 * only the newest load show its answer. A decision alters the list only after the server has
 * accepted it. Each replacement of the list goes through one function, which keeps a ref and the
 * state in step.
 */
import {
  Check,
  ChevronDown,
  ChevronRight,
  GitPullRequest,
  MessageSquareText,
  Minus,
  PencilLine,
  Plus,
  RefreshCw,
  TriangleAlert,
  UserRound,
  X,
} from "lucide-react"
import { useEffect, useEffectEvent, useRef, useState } from "react"
import type { ReviewStatus, SyncedChange } from "../../../protocol/routes/collaboration.ts"
import { apiClient } from "../../core/apiClient.ts"
import { countOf } from "../../core/countOf.ts"
import { Badge, type Tone } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { IconButton } from "../../ui/IconButton.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { type Tab, Tabs } from "../../ui/Tabs.tsx"
import {
  countPending,
  formatRelativeTime,
  groupByUser,
  pendingIn,
  type SyncedChangeGroup,
  withStatus,
} from "./syncedChanges.ts"

/**
 * The user's id and name are sent with each decision, and the id is also compared with the member
 * a group belongs to. An owner may decide about their own changes too, anyone else only about
 * those of others. This governs which buttons are drawn; the hook itself does not check it.
 */
interface PRsModalProps {
  readonly projectId: string
  readonly currentUserId: string
  readonly currentUsername: string
  readonly isOwner: boolean
  readonly isOpen: boolean
  readonly onClose: () => void
  /** Told how many changes wait for a decision. */
  readonly onCountChange?: (count: number) => void
}

/**
 * "ALL" is no status of a change: the load turns it into a request without a status.
 */
type Filter = ReviewStatus | "ALL"
/**
 * Picks both the route that is called and the status shown afterwards: "approve" gives APPROVED,
 * "reject" gives REJECTED.
 */
type Decision = "approve" | "reject"

const filters: readonly Tab<Filter>[] = [
  { id: "PENDING", label: "Pending" },
  { id: "APPROVED", label: "Approved" },
  { id: "REJECTED", label: "Rejected" },
  { id: "ALL", label: "All" },
]

/**
 * Lets people decide afterwards about single changes that members have made in the shared ontology. No menu opens it
 * yet.
 */
export function PRsModal(props: PRsModalProps) {
  const { isOpen, onClose, isOwner, currentUserId } = props
  const [filter, setFilter] = useState<Filter>("PENDING")
  // Must stay above the early return, since React needs the same hooks in the same order at each
  // render. The chosen status and the loaded groups therefore outlive closing for as long as the
  // component stays mounted.
  const { groups, isLoading, busy, load, reviewSyncedChange, toggle } = useSyncedChanges(props, filter)
  if (!isOpen) return null

  // Takes the ids pending at the click and sends one request after another. A refusal does not
  // stop the rest, because reviewSyncedChange catches its own failure: of three changes with the
  // second refused, the first and third are decided and the second stays pending.
  const reviewAllForUser = async (group: SyncedChangeGroup, decision: Decision) => {
    for (const { id } of pendingIn(group)) await reviewSyncedChange(id, decision)
  }
  const pending = countPending(groups)
  const none = filter === "PENDING" ? "No pending changes to review." : `No ${filter.toLowerCase()} changes.`

  return (
    <DialogFrame
      title="Pull Requests"
      subtitle={pending > 0 && `${pending} pending`}
      icon={<GitPullRequest size={18} />}
      width="large"
      closesOnBackdrop={false}
      closesOnEscape={false}
      onClose={onClose}
      footer={
        <>
          <p className="mr-auto text-sm text-muted">
            {isOwner
              ? "As project owner you can approve or reject any change."
              : "You can review changes made by other members."}
          </p>
          <Button onClick={onClose}>Close</Button>
        </>
      }
    >
      <div className="flex items-center gap-2">
        <Tabs look="segments" label="Status" tabs={filters} selected={filter} onSelect={setFilter} />
        <IconButton size="small" label="Refresh" icon={<RefreshCw size={13} />} onClick={() => void load()} />
      </div>
      {isLoading ? (
        <Spinner className="mx-auto my-6 text-muted" />
      ) : (
        groups.length === 0 && <p className="py-6 text-center text-muted">{none}</p>
      )}
      {!isLoading &&
        groups.map(group => (
          <ChangesOfUser
            key={group.userId}
            group={group}
            busy={busy}
            canDecide={isOwner || group.userId !== currentUserId}
            onToggle={() => toggle(group.userId)}
            onDecide={(id, decision) => void reviewSyncedChange(id, decision)}
            onDecideAll={decision => void reviewAllForUser(group, decision)}
          />
        ))}
    </DialogFrame>
  )
}

/**
 * Owns the groups, the loading flag and the ids of changes whose request is under way. It also
 * runs while the dialog is closed, but its effect loads nothing until isOpen is true.
 */
function useSyncedChanges(
  { projectId, currentUserId, currentUsername, isOpen, onCountChange }: PRsModalProps,
  filter: Filter,
) {
  const [groups, setGroups] = useState<readonly SyncedChangeGroup[]>([])
  /** Decisions may follow each other before the page is drawn again. */
  const latest = useRef(groups)
  const [isLoading, setLoading] = useState(false)
  const [busy, setBusy] = useState<ReadonlySet<string>>(new Set())
  // Number of the newest load. It is a ref so that counting causes no render and a load started in
  // an older render still sees the current number.
  const loads = useRef(0)

  // The ref changes at once, the state only with the next render. Code that resumes after an await
  // must build on the ref; with the groups of its own render, a second decision would undo the
  // status set by the first.
  const show = (groups: readonly SyncedChangeGroup[]) => {
    latest.current = groups
    setGroups(groups)
  }

  // Fetches the changes of the chosen status and replaces the whole list. A failure is only
  // logged, and the groups stay as they were.
  const loadSyncedChanges = async (): Promise<void> => {
    if (!projectId) return
    // If Pending is load 1 and Approved is load 2, a late answer to load 1 finds 1 !== 2 and is
    // dropped.
    const turn = ++loads.current
    setLoading(true)
    try {
      const { changes = [] } = await apiClient.request("GET /api/ontology/{shared}/changes/synced", {
        params: { shared: projectId },
        query: filter === "ALL" ? {} : { status: filter },
      })
      // The user has turned to another status meanwhile.
      if (turn !== loads.current) return
      show(groupByUser(changes))
      // Reads the ref, which show has just written; groups still holds the list of the render this
      // load began in.
      onCountChange?.(countPending(latest.current))
    } catch (error) {
      console.error("[PRsModal] load error", error)
    } finally {
      // An overtaken load leaves the flag alone, or it would take away the spinner while the newer
      // load is still running.
      if (turn === loads.current) setLoading(false)
    }
  }
  // Sees the filter and project of the latest render without being a dependency. As a dependency,
  // a function made anew by a render could start a further load, whose state changes render again.
  const onFilter = useEffectEvent(() => void loadSyncedChanges())
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them has another list
  useEffect(() => {
    if (isOpen) onFilter()
  }, [isOpen, filter, projectId])

  return {
    groups,
    isLoading,
    busy,
    load: loadSyncedChanges,
    // Only the group of this user is copied, with its expanded flag turned round; the other group
    // objects are reused.
    toggle: (userId: string) =>
      show(groups.map(group => (group.userId === userId ? { ...group, expanded: !group.expanded } : group))),

    /** A refused change stays pending. */
    async reviewSyncedChange(changeId: string, decision: Decision): Promise<void> {
      // A new set is needed because React skips the render when the state is the same object. The
      // updater form keeps ids that other running decisions have added.
      setBusy(busy => new Set(busy).add(changeId))
      try {
        const request = {
          params: { shared: projectId, changeId },
          body: { userId: currentUserId, username: currentUsername },
        }
        if (decision === "approve")
          await apiClient.request("POST /api/ontology/{shared}/changes/{changeId}/approve", request)
        else await apiClient.request("POST /api/ontology/{shared}/changes/{changeId}/reject", request)
        // Reached only when the request has succeeded. Nothing is loaded again, so under Pending a
        // decided change stays in view with its new badge until the next load.
        show(withStatus(latest.current, changeId, decision === "approve" ? "APPROVED" : "REJECTED"))
        onCountChange?.(countPending(latest.current))
      } catch (error) {
        console.error(`[PRsModal] ${decision} error`, error)
      } finally {
        // Runs after success and failure alike. After a refusal the status is still PENDING, so
        // the row's buttons come back in place of the spinner.
        setBusy(busy => new Set([...busy].filter(id => id !== changeId)))
      }
    },
  }
}

/**
 * The busy set holds ids of changes, not of users, and is shared by all groups.
 */
interface ChangesOfUserProps {
  readonly group: SyncedChangeGroup
  readonly busy: ReadonlySet<string>
  readonly canDecide: boolean
  readonly onToggle: () => void
  readonly onDecide: (changeId: string, decision: Decision) => void
  readonly onDecideAll: (decision: Decision) => void
}

/**
 * Draws a member's header, and the rows only while the group is expanded. The buttons for all
 * changes stand beside the toggle, not inside it: HTML allows no button within a button, and their
 * clicks would also fold the group.
 */
function ChangesOfUser({ group, busy, canDecide, onToggle, onDecide, onDecideAll }: ChangesOfUserProps) {
  const { userId, username, changes, expanded } = group
  const pending = pendingIn(group).length
  const Chevron = expanded ? ChevronDown : ChevronRight
  return (
    <section aria-label={username} className="rounded border border-line">
      <header className="flex items-center gap-2 px-2">
        <button
          type="button"
          aria-expanded={expanded}
          onClick={onToggle}
          className="flex min-w-0 flex-1 items-center gap-2 py-1.5 text-left"
        >
          <Chevron size={13} aria-hidden className="shrink-0 text-muted" />
          <UserRound size={13} aria-hidden className="shrink-0 text-muted" />
          <span className="truncate font-medium">{username}</span>
          <span className="truncate text-xs text-faint">{userId}</span>
          <span className="shrink-0 text-sm text-muted">{countOf(changes.length, "change")}</span>
          {pending > 0 && <Badge tone="warning">{pending} pending</Badge>}
        </button>
        {canDecide && pending > 0 && (
          <>
            <Button size="small" onClick={() => onDecideAll("approve")}>
              Approve all
            </Button>
            <Button size="small" onClick={() => onDecideAll("reject")}>
              Reject all
            </Button>
          </>
        )}
      </header>
      {expanded && (
        <ul className="border-t border-line">
          {changes.map(change => (
            <ChangeRow
              key={change.id}
              change={change}
              isBusy={busy.has(change.id)}
              canDecide={canDecide}
              onDecide={decision => onDecide(change.id, decision)}
            />
          ))}
        </ul>
      )}
    </section>
  )
}

const edited = { Icon: PencilLine, ink: "text-info" }
/**
 * Keys are in capitals because ChangeRow converts the type before it looks here. A type that is
 * not listed gives undefined, for which ChangeRow has a muted pencil.
 */
const operationIcons: Readonly<Record<string, typeof edited>> = {
  ADD: { Icon: Plus, ink: "text-success" },
  CREATE: { Icon: Plus, ink: "text-success" },
  REMOVE: { Icon: Minus, ink: "text-error" },
  DELETE: { Icon: Minus, ink: "text-error" },
  MODIFY: edited,
  UPDATE: edited,
  ANNOTATION: { Icon: MessageSquareText, ink: "text-notable" },
}

const statusBadges: Readonly<Record<ReviewStatus, { readonly tone: Tone; readonly text: string }>> = {
  APPROVED: { tone: "success", text: "Approved" },
  REJECTED: { tone: "error", text: "Rejected" },
  PENDING: { tone: "warning", text: "Pending" },
}

/**
 * Draws one change. The buttons need both canDecide and the status PENDING; while the request
 * runs, a spinner takes their place, so the row offers no second click.
 */
function ChangeRow({
  change,
  isBusy,
  canDecide,
  onDecide,
}: {
  readonly change: SyncedChange
  readonly isBusy: boolean
  readonly canDecide: boolean
  readonly onDecide: (decision: Decision) => void
}) {
  const { operationType = "", entityLabel, entityIRI, entityType, description, newValue } = change
  const { Icon, ink } = operationIcons[operationType.toUpperCase()] ?? { Icon: PencilLine, ink: "text-muted" }
  // The first fallback serves a change without a status, the second a status the table does not
  // know.
  const { tone, text } = statusBadges[change.status ?? "PENDING"] ?? statusBadges.PENDING
  // Uses || so that an empty label also gives way to the next candidate. The result names the list
  // item for screen readers too.
  const title = entityLabel || entityIRI || description || "Change"
  return (
    <li aria-label={title} className="flex items-start gap-2 px-3 py-1.5">
      <Icon size={13} aria-hidden className={classNames("mt-1 shrink-0", ink)} />
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-2">
          <span className="truncate font-medium">{title}</span>
          {entityType && <Badge>{entityType}</Badge>}
          <Badge tone={tone}>{text}</Badge>
          {change.hasConflict && (
            <span
              role="img"
              title="Conflict detected"
              aria-label="Conflict detected"
              className="text-warning"
            >
              <TriangleAlert size={13} />
            </span>
          )}
        </div>
        {description && <p className="line-clamp-2 text-muted">{description}</p>}
        <p className="flex gap-2 text-sm text-faint">
          {formatRelativeTime(change.timestamp)}
          {newValue && (
            <span title={newValue} className="truncate">
              + {newValue.slice(0, 80)}
            </span>
          )}
        </p>
      </div>
      {canDecide &&
        change.status === "PENDING" &&
        (isBusy ? (
          <Spinner size={15} />
        ) : (
          <>
            <IconButton
              size="small"
              label="Approve"
              icon={<Check size={15} />}
              onClick={() => onDecide("approve")}
            />
            <IconButton
              size="small"
              danger
              label="Reject"
              icon={<X size={15} />}
              onClick={() => onDecide("reject")}
            />
          </>
        ))}
    </li>
  )
}
