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
  const isBusy = useChat(isApplying)
  const { locked } = useProjectRecovery()
  const block = askAiApplyBlock(
    locked,
    useEditor(({ hasUnsavedSource }) => ({ hasUnsavedSource })),
  )
  const { explanation, groups, applyAllRun: run, applyAllSummary: summary } = entry
  const approvable = groups.filter(group => isApprovable(entry, group)).length
  const lockedReason = block?.message ?? (isBusy ? "Wait for the current apply to finish." : null)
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
          <Tooltip text={block?.message}>
            <Button
              size="small"
              aria-disabled={lockedReason !== null}
              onClick={() => void applyAllPending(chat, entry.id)}
            >
              Apply All ({approvable})
            </Button>
          </Tooltip>
        )}
      </div>
      {run && <ApplyAllProgress run={run} onStop={() => cancelApplyAll(chat, entry.id)} />}
      {summary && !run && <Notice>{summary}</Notice>}
      {block && <Notice tone="warning">{block.message}</Notice>}
      {groups.map(group => (
        <ProposalGroupCard
          key={group.serverGroupId}
          entry={entry}
          group={group}
          lockedReason={lockedReason}
        />
      ))}
      <UsagePanel events={entry.contextUsed} usage={entry.usage} />
    </section>
  )
}

function ApplyAllProgress({ run, onStop }: { readonly run: ApplyAllRun; readonly onStop: () => void }) {
  return (
    <div className="flex items-center gap-2">
      <Spinner size={13} />
      <span role="status" className="min-w-0 flex-1">
        {`Applying ${run.position} of ${run.total}`}
        {run.cancelRequested && " — stopping after this group"}
      </span>
      {!run.cancelRequested && (
        <Button size="small" onClick={onStop}>
          Stop after this group
        </Button>
      )}
    </div>
  )
}
