/*
 * Frames the four steps of the merge in one dialog and draws the step that the wizard state names.
 * MergeWizard mounts OpenWizard only while it is open, and OpenWizard calls useMergeWizard, so the
 * state lives exactly as long as that mounted component. The steps get the same wizard object and
 * move on by changing it. The subtitle and the progress bar follow from that state as well.
 */
import { GitMerge } from "lucide-react"
import { classNames } from "../../ui/classNames.ts"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { ChooseSource } from "./ChooseSource.tsx"
import { ConfigureMerge } from "./ConfigureMerge.tsx"
import { MergeCompleted } from "./MergeCompleted.tsx"
import { destinationName } from "./mergeRequests.ts"
import { ReviewMerge } from "./ReviewMerge.tsx"
import { type MergeStep, type MergeTargets, useMergeWizard } from "./useMergeWizard.ts"

interface MergeWizardProps extends MergeTargets {
  readonly isOpen: boolean
  readonly onClose: () => void
  readonly availableFiles?: readonly AvailableFile[]
}

/**
 * Callers may pass plain names or records. namesOf reduces both to names.
 */
type AvailableFile = string | { readonly id?: string; readonly filename?: string; readonly name?: string }

/**
 * The position counts: a name at index i stands for step i + 1. A further step also needs its own
 * branch in OpenWizard, and the colouring in Progress expects the last one at index 3.
 */
const steps = ["Upload", "Review", "Configure", "Complete"] as const

/** Merges an ontology file into the open ontology, another file of its project, or a new one. */
export function MergeWizard({ isOpen, ...props }: MergeWizardProps) {
  // Each opening starts afresh, and each ontology has its own.
  return isOpen ? <OpenWizard key={props.copy.projectId} {...props} /> : null
}

function OpenWizard({ onClose, availableFiles = [], ...targets }: Omit<MergeWizardProps, "isOpen">) {
  const wizard = useMergeWizard(targets)
  // Both feed the subtitle. Without a file its "Source" part is falsy and gets filtered out, and
  // an existing file not yet selected has the name "", which shows as "(select file)".
  const { step, file, destination } = wizard
  const { projectTitle } = targets
  const parts = { wizard, projectTitle, onClose }
  return (
    <DialogFrame
      title="Merge Ontologies"
      icon={<GitMerge size={18} />}
      subtitle={[
        file && `Source: ${file.name}`,
        `Target: ${destinationName(destination, projectTitle) || "(select file)"}`,
      ]
        .filter(Boolean)
        .join(" · ")}
      width="large"
      closesOnBackdrop={false}
      onClose={onClose}
    >
      <Progress step={step} />
      {step === 1 && (
        <ChooseSource
          {...parts}
          fileNames={namesOf(availableFiles)}
          canStoreFiles={Boolean(targets.initialProjectId)}
        />
      )}
      {step === 2 && <ReviewMerge {...parts} />}
      {step === 3 && <ConfigureMerge {...parts} />}
      {step === 4 && <MergeCompleted {...parts} />}
    </DialogFrame>
  )
}

function namesOf(files: readonly AvailableFile[]): readonly string[] {
  return files.flatMap(file => {
    // Uses || so that an empty string also falls through to the next field: { id: "7", filename:
    // "" } yields "7". An entry with no usable field is dropped, as it would give an option
    // without a name.
    const name = typeof file === "string" ? file : file.filename || file.name || file.id
    return name ? [name] : []
  })
}

function Progress({ step }: { readonly step: MergeStep }) {
  return (
    <ol className="flex items-center justify-between gap-2">
      {steps.map((name, index) => {
        // The index counts from 0 and the step from 1, so the current step is also a reached one.
        // At step 2, indexes 0 and 1 are reached and index 1 is current.
        const isReached = index < step
        const isCurrent = index + 1 === step
        return (
          <li
            key={name}
            aria-current={isCurrent ? "step" : undefined}
            className={classNames("flex items-center gap-2", isReached ? "text-ink" : "text-faint")}
          >
            <span
              aria-hidden
              className={classNames(
                "flex size-6 items-center justify-center rounded-full text-sm font-semibold",
                !isReached && "bg-hover",
                isReached && (index === 3 ? "bg-success/20 text-success" : "bg-accent text-on-accent"),
              )}
            >
              {index + 1}
            </span>
            <span className={classNames(!isCurrent && "max-md:sr-only")}>{name}</span>
          </li>
        )
      })}
    </ol>
  )
}
