/*
 * Draws the collaboration panel of a project: the active users, the list of changes and the pane
 * for the selected one. `useChangeFeed` supplies the data and the actions, and this component
 * decides when they may run. Turning to another change while a request is half typed first asks
 * whether to discard it, and a rollback is confirmed in a dialog before the feed is told.
 * Collapsing the panel hides the output but keeps the component mounted, so selection and typed
 * text survive.
 */
import { ChevronRight, MessageSquare, RefreshCw } from "lucide-react"
import { useEffect, useState } from "react"
import type { TrackedChange } from "../../../protocol/routes/collaboration.ts"
import { navigateToEntity } from "../../editing/navigateToEntity.ts"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { DialogFrame, DiscardQuestion } from "../../ui/DialogFrame.tsx"
import { IconButton } from "../../ui/IconButton.tsx"
import { keepFocusInside } from "../../ui/keepFocusInside.ts"
import { noteTyped } from "../../ui/unfinishedWork.ts"
import { useCollaboration } from "../CollaborationContext.tsx"
import { ChangeDetailPane } from "./ChangeDetailPane.tsx"
import {
  changeTypeColorClass,
  changeTypePrefix,
  changeWords,
  formatActivityAge,
  formatClockTime,
  isAboutEntity,
  joined,
} from "./feedTexts.ts"
import { useChangeFeed } from "./useChangeFeed.ts"

/**
 * Rows shown until the user asks for all. Eight changes give five rows and a button “Show 3 more”.
 */
const shortFeed = 5

/**
 * A rollback waiting for confirmation. `onConfirm` already holds the change it was asked about, so
 * the answer concerns that one whatever is selected by then.
 */
interface Question {
  readonly text: string
  readonly onConfirm: () => void
}

/** Who is there, what was changed, and the change that the user looks at. Keeps all this while it is hidden. */
export function ActivityFeed({
  projectId,
  isExpanded,
  onDetail,
}: {
  readonly projectId: string
  /**
   * False hides the panel without unmounting it, and is passed on to the feed as well.
   */
  readonly isExpanded: boolean
  /** Told the id of the change that is shown. */
  readonly onDetail: (changeId: string | null) => void
}) {
  const feed = useChangeFeed(projectId, isExpanded)
  const { changes, selected } = feed
  const [showsAll, setShowsAll] = useState(false)
  const [question, setQuestion] = useState<Question | null>(null)
  /** What the user has turned to, while they are asked about the request that they were typing. */
  const [next, setNext] = useState<TrackedChange | null>()
  // An object made once per mount, whose identity tells `noteTyped` whose text is meant. A new one
  // on each render would leave earlier marks behind under other holders.
  const [holder] = useState(() => ({}))
  // What is on its way to the server is not lost.
  const isTyped = feed.note.trim() !== "" && feed.action !== "modification"
  // The cleanup takes the mark back when the text is sent or emptied and when the panel is
  // unmounted, so nobody is warned about text that is gone.
  useEffect(() => {
    noteTyped(holder, isTyped)
    return () => noteTyped(holder, false)
  }, [holder, isTyped])
  // Without typed text the selection moves at once. Otherwise the wish is parked in `next`: a
  // change to turn to, or null for closing the pane, while undefined means that nothing is being
  // asked. Clicking the change that is already shown has the same id and raises no question.
  const select = (change: TrackedChange | null) => {
    if (!isTyped) feed.select(change)
    else if (change?.id !== selected?.id) setNext(change)
  }
  const selectedId = selected?.id ?? null
  // Depends on the id and not on the change, so a reloaded object for the same change reports
  // nothing new. The cleanup reports null before another id follows and when the panel goes away.
  useEffect(() => {
    onDetail(selectedId)
    return () => onDetail(null)
  }, [selectedId, onDetail])
  // Has to come after all the hooks, since React needs the same ones in the same order on every
  // render, hidden or not.
  if (!isExpanded) return null

  // Some changes name their kind in other fields: the category stands in for a missing entity
  // type, and the operation for a missing change type. A missing IRI is passed on as an empty
  // text.
  const handleGoToEntity = ({ entityIRI = "", entityLabel, ...change }: TrackedChange) => {
    const entityType = change.entityType ?? change.changeCategory
    const changeType = change.changeType ?? change.operationType
    navigateToEntity({ projectId, entityIRI, entityLabel, entityType, changeType })
  }

  // The list is cut for display only; `changes` stays complete, so the count on the button is
  // right. Both rollback callbacks just open the question. A request for modification goes out
  // directly, as it does not touch the ontology.
  return (
    <div
      ref={keepFocusInside}
      tabIndex={-1}
      className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto px-3 pb-3 outline-none"
    >
      <ActiveUsers />
      <section className="flex flex-col gap-1">
        <header className="flex items-center gap-1">
          <h3 className="text-sm font-semibold text-muted">Activity & Review</h3>
          <IconButton
            size="small"
            label="Refresh"
            icon={<RefreshCw size={13} />}
            onClick={() => void feed.loadRecentChanges()}
          />
        </header>
        {changes.length === 0 && (
          <p className="py-2 text-muted">
            No recent activity
            <span className="block text-sm text-faint">Changes appear after save</span>
          </p>
        )}
        <ul aria-label="Recent changes">
          {(showsAll ? changes : changes.slice(0, shortFeed)).map(change => (
            <li key={change.id}>
              <FeedRow
                change={change}
                isSelected={change.id === selected?.id}
                onSelect={() => select(change)}
              />
            </li>
          ))}
        </ul>
        {changes.length > shortFeed && (
          <Button look="quiet" size="small" className="self-start" onClick={() => setShowsAll(!showsAll)}>
            {showsAll ? "Show less" : `Show ${changes.length - shortFeed} more`}
          </Button>
        )}
      </section>
      {selected && (
        <ChangeDetailPane
          selectedChange={selected}
          comments={feed.comments}
          actionLoading={feed.action}
          subChangeLoading={feed.subChange}
          status={feed.status}
          modificationNote={feed.note}
          setModificationNote={feed.setNote}
          onClose={() => select(null)}
          onNavigate={handleGoToEntity}
          onRollback={change =>
            setQuestion({
              text: "Rollback this change in the ontology? This applies an inverse edit.",
              // The promise is not awaited: the dialog is closed by then, and the pane shows
              // progress and outcome from the feed's state.
              onConfirm: () => void feed.handleRollbackChange(change),
            })
          }
          onRequestModification={change => void feed.handleRequestModification(change)}
          onSubChangeRollback={(change, subChangeId) =>
            setQuestion({
              text: "Rollback this sub-change alone? The rest of the entry is left untouched.",
              // Passes the id of the part along with its change, so only this part is rolled back.
              onConfirm: () => void feed.handleRollbackSubChange(change, subChangeId),
            })
          }
        />
      )}
      {next !== undefined && (
        <DiscardQuestion
          onKeep={() => setNext(undefined)}
          onDiscard={() => {
            // The question is closed and the note emptied before the change is selected. It calls
            // `feed.select` and not `select`, because `select` still sees the text typed as of
            // this render and would ask again. `next` may be null here, which closes the pane.
            setNext(undefined)
            feed.setNote("")
            feed.select(next)
          }}
        />
      )}
      {question && <RollbackQuestion {...question} onClose={() => setQuestion(null)} />}
    </div>
  )
}

/**
 * Cancelling and closing the frame both end in `onClose` alone, so the action runs only from the
 * button that names it.
 */
function RollbackQuestion({ text, onConfirm, onClose }: Question & { readonly onClose: () => void }) {
  return (
    <DialogFrame
      title="Rollback"
      role="alertdialog"
      width="small"
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            look="primary"
            onClick={() => {
              // Closes first, so the dialog does not stay open, and cannot be confirmed twice,
              // while the server works.
              onClose()
              onConfirm()
            }}
          >
            Rollback
          </Button>
        </>
      }
    >
      <p className="text-muted">{text}</p>
    </DialogFrame>
  )
}

/**
 * A missing comment count is taken as 0, and then the row carries no comment mark.
 */
function FeedRow({
  change: { entityLabel, entityIRI, changeType, username, timestamp, commentCount = 0 },
  isSelected,
  onSelect,
}: {
  readonly change: TrackedChange
  readonly isSelected: boolean
  readonly onSelect: () => void
}) {
  // The whole row is one button, so it can be reached and pressed by keyboard. The sign in front
  // is hidden from screen readers because the words beside the name tell the same. The arrow at
  // the end appears only for a change that is about an entity, the same test by which the pane
  // offers “Go to entity”.
  return (
    <button
      type="button"
      aria-current={isSelected || undefined}
      onClick={onSelect}
      className={classNames(
        "flex w-full items-center gap-1.5 rounded px-2 py-1 text-left",
        isSelected ? "bg-accent-tint" : "hover:bg-hover",
      )}
    >
      <span
        aria-hidden
        className={classNames("w-3 shrink-0 font-semibold", changeTypeColorClass(changeType))}
      >
        {changeTypePrefix(changeType).trim()}
      </span>
      <span className="min-w-0 flex-1">
        {entityLabel && <span className="block truncate font-medium">{entityLabel}</span>}
        <span className="block truncate text-sm text-muted">
          {joined(changeWords(changeType), username, formatClockTime(timestamp))}
        </span>
      </span>
      {commentCount > 0 && (
        <span className="flex shrink-0 items-center gap-1 text-sm text-warning">
          <MessageSquare size={13} aria-label="Comments" /> {commentCount}
        </span>
      )}
      {isAboutEntity(entityIRI) && <ChevronRight size={13} aria-hidden className="shrink-0 text-faint" />}
    </button>
  )
}

function ActiveUsers() {
  const { activeUsers, currentProjectId } = useCollaboration().state
  // Until a current project is known, users of all projects are listed; after that only those in
  // it. The number in the heading counts this filtered list.
  const users = [...activeUsers.values()].filter(
    ({ projectId }) => !currentProjectId || projectId === currentProjectId,
  )
  // The circle shows the first letter of the name, in capitals, and stays empty if there is no
  // name. Circle and dot are hidden from screen readers, as the text beside them says enough.
  return (
    <section>
      <h3 className="text-sm font-semibold text-muted">Active Users ({users.length})</h3>
      {users.length === 0 && <p className="text-muted">No active users</p>}
      <ul aria-label="Active users">
        {users.map(({ userId, username, color, lastActivity }) => (
          <li key={userId} className="flex h-7 items-center gap-2">
            <span
              aria-hidden
              style={{ background: color }}
              className="flex size-5 shrink-0 items-center justify-center rounded-full text-xs font-semibold text-black/75"
            >
              {username?.charAt(0).toUpperCase()}
            </span>
            <span className="min-w-0 flex-1 truncate">{username}</span>
            <i aria-hidden className="size-1.5 rounded-full bg-success" />
            <span className="text-sm text-muted">{formatActivityAge(lastActivity)}</span>
          </li>
        ))}
      </ul>
    </section>
  )
}
