/*
 * Lays out one review entry of the chat: the explanation, the groups of proposed changes, and what
 * the answer used. It first works out whether applying is blocked, from the recovery lock, the
 * editor's state and the entry, and passes one reason down to the group cards. Apply All starts a
 * run that is stored on the entry, and while that run exists its progress takes the place of the
 * button and of the last summary.
 */
import { Button } from "../../ui/Button.tsx"
import { keepFocusInside } from "../../ui/keepFocusInside.ts"
import { Notice } from "../../ui/Notice.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { useEditor } from "../assistantEditor.ts"
import { type ApplyAllRun, isApplying, isApprovable, type ReviewEntry } from "../chat.ts"
import { applyAllPending, askAiApplyBlock, cancelApplyAll } from "../proposals.ts"
import { useProjectRecovery } from "../recoveryLock.ts"
import { useChat, useOntologyChat } from "./ChatContext.ts"
import { MarkdownAnswer } from "./MarkdownAnswer.tsx"
import { ProposalGroupCard } from "./ProposalGroupCard.tsx"
import { UsagePanel } from "./UsagePanel.tsx"

/** Proposed changes, for the user to look at and decide about. */
export function ReviewEntryView({ entry }: { readonly entry: ReviewEntry }) {
  const chat = useOntologyChat()
  // True while an apply is going on in this chat, which need not belong to this entry.
  const applyBusy = useChat(isApplying)
  const { locked } = useProjectRecovery()
  const applyBlock = askAiApplyBlock(
    locked,
    useEditor(({ hasUnsavedCodeViewChanges, isDraft }) => ({ hasUnsavedCodeViewChanges, isDraft })),
    entry,
  )
  const { explanation, groups, applyAllRun: run, applyAllSummary: summary } = entry
  // Apply All is offered only from two approvable groups on. With three groups of which one is
  // approvable, the count is 1 and the button stays away.
  const approvable = groups.filter(group => isApprovable(entry, group)).length
  // A block comes before a running apply, and null means that applying is possible. The cards get
  // this same text, so they are held back for the same reason as Apply All.
  const disabledReason = applyBlock?.message ?? (applyBusy ? "Wait for the current apply to finish." : null)
  return (
    <section
      aria-label="Proposed changes"
      tabIndex={-1}
      ref={keepFocusInside}
      className="flex min-w-0 flex-col gap-3 rounded-lg border border-line-strong px-3 py-2"
    >
      {explanation && <MarkdownAnswer text={explanation} />}
      <div className="flex flex-wrap items-center gap-2">
        <p className="min-w-0 flex-1 basis-52 text-muted">
          Review each group. Nothing is applied until you approve it.
        </p>
        {approvable > 1 && !run && (
          <Tooltip text={applyBlock?.message}>
            <Button
              size="small"
              aria-disabled={disabledReason !== null}
              onClick={() => void applyAllPending(chat, entry.id)}
            >
              Apply All ({approvable})
            </Button>
          </Tooltip>
        )}
      </div>
      {run && <ApplyAllProgress run={run} onCancelApplyAll={() => cancelApplyAll(chat, entry.id)} />}
      {summary && !run && <Notice>{summary}</Notice>}
      {applyBlock && <Notice tone="warning">{applyBlock.message}</Notice>}
      {groups.map(group => (
        <ProposalGroupCard
          key={group.serverGroupId}
          entry={entry}
          group={group}
          disabledReason={disabledReason}
        />
      ))}
      <UsagePanel events={entry.contextUsed} usage={entry.usage} />
    </section>
  )
}

/**
 * Cancelling does not interrupt the group at work. It sets cancelRequested, which replaces the
 * button by a note, so the request can't be made twice: "Applying 2 of 5 — stopping after this
 * group".
 */
function ApplyAllProgress({
  run,
  onCancelApplyAll,
}: {
  readonly run: ApplyAllRun
  readonly onCancelApplyAll: () => void
}) {
  return (
    <div className="flex items-center gap-2">
      <Spinner size={13} />
      <span role="status" className="min-w-0 flex-1">
        {`Applying ${run.position} of ${run.total}`}
        {run.cancelRequested && " — stopping after this group"}
      </span>
      {!run.cancelRequested && (
        <Button size="small" onClick={onCancelApplyAll}>
          Stop after this group
        </Button>
      )}
    </div>
  )
}
