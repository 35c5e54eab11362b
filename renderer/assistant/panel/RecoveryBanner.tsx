/*
 * Warns that a project is locked after an unfinished change and leads the user through restoring
 * or unlocking it. The banner reads the lock from the recovery hook and hands it down to the
 * actions, which ask for confirmation before they call either function. The lock itself is not
 * changed here, so the banner goes away once the hook reports the project as unlocked.
 */
import { useState } from "react"
import { Button } from "../../ui/Button.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { type RecoveryLock, restoreProject, unlockProject, useProjectRecovery } from "../recoveryLock.ts"

/** Says that the open ontology is locked, and offers the two ways out. */
export function RecoveryBanner({ onProjectRestored }: { readonly onProjectRestored: () => void }) {
  const lock = useProjectRecovery()
  // The actions need a project id to work on, so a lock without one shows nothing.
  if (!lock.locked || !lock.projectId) return null
  const since = formatRecoveryTime(lock.lockedAt)
  return (
    <Notice tone="error" title="This project may be inconsistent" className="m-2 shrink-0">
      <p>
        A change didn't finish cleanly, so part of it may have been saved and part not. Asking and applying
        are paused until you restore the previous version or confirm the project looks right.
      </p>
      {lock.reason && <p>Reason: {lock.reason}</p>}
      {since && <p>Since: {since}</p>}
      {lock.recoveryError && <p className="font-semibold text-error">{lock.recoveryError}</p>}
      <RecoveryBannerActions lock={lock} projectId={lock.projectId} onProjectRestored={onProjectRestored} />
    </Notice>
  )
}

/**
 * The keys are also the values that the actions keep as their pending question, so a new entry
 * here needs its own branch in settle.
 */
const confirmations = {
  restore: {
    question:
      "Restore the version from before the unfinished change? Anything changed since then will be replaced.",
    answer: "Yes, restore it",
  },
  unlock: {
    question: "Unlock without restoring? Only do this if you've checked the project and it looks right.",
    answer: "Yes, unlock",
  },
}

function RecoveryBannerActions({
  lock: { canRestore, recoveryBusy },
  projectId,
  onProjectRestored,
}: {
  readonly lock: RecoveryLock
  readonly projectId: string
  readonly onProjectRestored: () => void
}) {
  // Null shows the first choice of buttons, a key shows that key's question.
  const [asked, setAsked] = useState<keyof typeof confirmations | null>(null)
  // The question closes at once, before the work is done. This call still sees the old value of
  // asked, because setAsked changes it only for the next render. The callback runs after a restore
  // that reports success, not after an unlock.
  const settle = async () => {
    setAsked(null)
    if (asked === "unlock") await unlockProject(projectId)
    else if (await restoreProject(projectId)) onProjectRestored()
  }
  return (
    <div className="mt-1.5 flex flex-wrap items-center gap-2">
      {asked ? (
        <>
          <span className="text-ink">{confirmations[asked].question}</span>
          <Button size="small" look="danger" disabled={recoveryBusy} onClick={() => void settle()}>
            {confirmations[asked].answer}
          </Button>
          <Button size="small" onClick={() => setAsked(null)}>
            Cancel
          </Button>
        </>
      ) : (
        <>
          {canRestore && (
            <Button size="small" disabled={recoveryBusy} onClick={() => setAsked("restore")}>
              Restore previous version
            </Button>
          )}
          <Button size="small" disabled={recoveryBusy} onClick={() => setAsked("unlock")}>
            I've checked it — unlock
          </Button>
          {recoveryBusy && <Spinner size={13} />}
        </>
      )}
    </div>
  )
}

/** In the user's own way of writing dates; null for what is no time. */
function formatRecoveryTime(time: string | undefined): string | null {
  // A missing time becomes an empty string, which parses to an invalid date just as unreadable
  // text does. Both give null, and the "Since" line is left out.
  const date = new Date(time ?? "")
  return Number.isNaN(date.getTime()) ? null : date.toLocaleString()
}
