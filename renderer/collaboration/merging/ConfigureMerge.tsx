/*
 * Lets the user pick a merge strategy and then either run the merge or, when the wizard reports
 * the analysis as outdated, analyze again first. The strategy decides what else appears: KEEP_BOTH
 * shows the suffix field, and MANUAL_RESOLUTION shows the conflict panel as long as there are
 * conflicts. Strategy, suffix and choices live in the wizard object, so they are shared with that
 * panel.
 */
import { GitMerge } from "lucide-react"
import { useId } from "react"
import type { MergeStrategy } from "../../../protocol/routes/merging.ts"
import { Button } from "../../ui/Button.tsx"
import { CheckBox } from "../../ui/CheckBox.tsx"
import { classNames } from "../../ui/classNames.ts"
import { Field } from "../../ui/Field.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { MergeConflictPanel } from "./MergeConflictPanel.tsx"
import { defaultSuffix } from "./mergeConflicts.ts"
import { StepButtons, StepHeading } from "./StepParts.tsx"
import type { MergeWizardState } from "./useMergeWizard.ts"

/**
 * Each entry holds the value stored as the strategy, then the label and hint shown for it. The
 * order here is the order on screen. MANUAL_RESOLUTION is filtered out when the analysis has no
 * conflicts, since there would be nothing to resolve one by one.
 */
const strategies: readonly (readonly [MergeStrategy, label: string, description: string])[] = [
  ["SIMPLE_UNION", "Simple Union", "Combine all axioms from both ontologies. Duplicates are kept as-is."],
  [
    "REPLACE_DUPLICATES",
    "Replace Duplicates",
    "Source ontology entities overwrite target ontology entities.",
  ],
  [
    "KEEP_BOTH",
    "Keep Both (Rename)",
    "Every class, property and individual that is in both files gets a renamed copy from the source ontology.",
  ],
  ["MANUAL_RESOLUTION", "Manual Resolution", "Specify how to resolve each conflict individually."],
]

/** What becomes of entities that both ontologies describe. */
export function ConfigureMerge({ wizard }: { readonly wizard: MergeWizardState }) {
  // isOutdated swaps the last button: Execute Merge is not offered until the analysis is current
  // again. The suffix is the same value that the conflict cards edit, so a change in either place
  // shows in both.
  const { analysis, strategy, setStrategy, suffix, setSuffix, busy, error, isOutdated, setStep } = wizard
  // Groups the radio inputs, so that selecting one strategy clears the others.
  const name = useId()
  // A null analysis counts as no conflicts, which hides both the manual strategy and the conflict
  // panel.
  const hasConflicts = (analysis?.conflicts.length ?? 0) > 0
  return (
    <>
      <StepHeading title="Configure Merge Strategy" text="Choose how conflicts should be resolved" />
      <div role="radiogroup" aria-label="Merge strategy" className="flex flex-col gap-2">
        {strategies
          .filter(([value]) => hasConflicts || value !== "MANUAL_RESOLUTION")
          .map(([value, label, description]) => (
            <CheckBox
              key={value}
              type="radio"
              name={name}
              label={label}
              hint={description}
              checked={strategy === value}
              onChange={() => setStrategy(value)}
              className={classNames(
                "rounded border px-3 py-2",
                strategy === value ? "border-accent bg-accent-tint" : "border-line hover:bg-hover",
              )}
            />
          ))}
      </div>
      {strategy === "KEEP_BOTH" && (
        <Field label="Rename Suffix">
          {field => (
            <TextInput
              {...field}
              placeholder={defaultSuffix}
              value={suffix}
              onChange={event => setSuffix(event.target.value)}
            />
          )}
        </Field>
      )}
      {strategy === "MANUAL_RESOLUTION" && hasConflicts && <MergeConflictPanel wizard={wizard} />}
      <StepButtons error={error}>
        <Button disabled={busy !== null} onClick={() => setStep(2)}>
          Back
        </Button>
        {isOutdated ? (
          <Button
            look="primary"
            busy={busy === "analyzing"}
            disabled={busy !== null}
            onClick={() => void wizard.analyze()}
          >
            {busy === "analyzing" ? "Analyzing..." : "Analyze Again"}
          </Button>
        ) : (
          <Button
            look="primary"
            busy={busy === "merging"}
            disabled={busy === "merging"}
            icon={<GitMerge size={14} />}
            onClick={wizard.merge}
          >
            {busy === "merging" ? "Merging..." : "Execute Merge"}
          </Button>
        )}
      </StepButtons>
    </>
  )
}
