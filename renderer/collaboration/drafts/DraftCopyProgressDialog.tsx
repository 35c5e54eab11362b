/*
 * Draws the dialog that belongs to the current phase of a draft copy. The phase is the caller's:
 * nothing here starts, watches or ends the copying. A switch picks title, icon and words, and
 * Phase puts them into a common frame, which can be dismissed just in the phases that pass a
 * button.
 */
import { CircleCheck, CircleX, TriangleAlert } from "lucide-react"
import { type ReactNode, useEffect, useState } from "react"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { ProgressBar } from "../../ui/ProgressBar.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { draftCopyEstimate } from "./draftCopyEstimate.ts"

/** "idle" shows nothing. */
export type DraftCopyPhase = "idle" | "import-blocked" | "copying" | "ready" | "failed"

/** Follows the making of a private copy, which cannot be stopped from here. */
export function DraftCopyProgressDialog({
  phase,
  tripleCount,
  failureReason,
  onCancel,
}: {
  readonly phase: DraftCopyPhase
  /**
   * Any number, 0 included, brings the estimate and the count; null or undefined leaves both out.
   */
  readonly tripleCount?: number | null
  /**
   * Null, undefined or an empty text gives a general sentence and the advice to try again; a given
   * reason stands without that advice.
   */
  readonly failureReason?: string | null
  readonly onCancel: () => void
}) {
  // There is no default branch, so a phase added to DraftCopyPhase needs its own case here.
  switch (phase) {
    case "idle":
      return null
    case "import-blocked":
      return (
        <Phase
          title="Import In Progress"
          icon={<TriangleAlert className="text-warning" />}
          button="OK, I'll wait"
          onCancel={onCancel}
        >
          A file import is currently running for this project. Please wait until it finishes before switching
          to Draft Mode — switching now would copy an incomplete ontology.
        </Phase>
      )
    case "copying":
      return <Copying tripleCount={tripleCount} />
    case "ready":
      return (
        <Phase title="Draft Ready" icon={<CircleCheck className="text-success" />}>
          Your private draft is ready. Changes you make here won't affect the shared ontology until you
          publish.
        </Phase>
      )
    case "failed":
      return (
        <Phase
          title="Draft Copy Failed"
          icon={<CircleX className="text-error" />}
          button="Dismiss"
          onCancel={onCancel}
        >
          {failureReason || "Something went wrong while creating your draft."} You've been kept in Public
          mode.
          {!failureReason && " Please try again."}
        </Phase>
      )
  }
}

const dotTime = 500

function Copying({ tripleCount }: { readonly tripleCount: number | null | undefined }) {
  const [dots, setDots] = useState(0)
  // The interval lives as long as this component, which is drawn in the "copying" phase alone, so
  // leaving that phase clears it. The updater works from the previous count; reading dots directly
  // would keep using the value of the first render. The count runs 0, 1, 2, 3 and back to 0, one
  // round in two seconds.
  useEffect(() => {
    const timer = setInterval(() => setDots(before => (before + 1) % 4), dotTime)
    return () => clearInterval(timer)
  }, [])
  // Kept apart from the dots, so that the label stays the same while the visible title changes
  // twice a second.
  const title = "Creating your draft"
  const isCounted = typeof tripleCount === "number"
  return (
    <Phase title={title + ".".repeat(dots)} label={title} icon={<Spinner />}>
      Copying the shared ontology into your private workspace.
      {isCounted && (
        <>
          {" "}
          This usually takes <b>{draftCopyEstimate(tripleCount)}</b> for your ontology size.
          <span className="mt-1 block text-sm text-faint">
            {tripleCount.toLocaleString()} triples to copy
          </span>
        </>
      )}
      <ProgressBar label={title} className="mt-3 mb-1" />
    </Phase>
  )
}

function Phase({
  button,
  onCancel,
  children,
  ...frame
}: {
  readonly title: string
  readonly label?: string
  readonly icon: ReactNode
  /** Without one the dialog goes by itself. */
  readonly button?: string
  readonly onCancel?: () => void
  readonly children: ReactNode
}) {
  // Cross and backdrop are off for every phase, and Escape works just where there is a button.
  // While copying, and when ready, the user therefore has no way to close the dialog, and it goes
  // when the caller changes the phase.
  return (
    <DialogFrame
      {...frame}
      width="small"
      hasCross={false}
      closesOnBackdrop={false}
      closesOnEscape={button !== undefined}
      onClose={() => onCancel?.()}
      footer={
        button && (
          <Button look="primary" onClick={onCancel}>
            {button}
          </Button>
        )
      }
    >
      <div className="pb-2 text-muted">{children}</div>
    </DialogFrame>
  )
}
