/*
 * Presents the outcome of the analysis before any strategy is chosen: the size of both ontologies
 * side by side, then the conflicts as a table. It only reads the analysis, and its two buttons do
 * no more than change the step, so going back and forth sends no request from here. Whether the
 * file is a repeat is shown apart from the conflicts, because analyzeMerge has already taken that
 * marker out of the list.
 */
import type { MergeAnalysis } from "../../../protocol/routes/merging.ts"
import { Button } from "../../ui/Button.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { VirtualList } from "../../ui/VirtualList.tsx"
import { mergeConflictKey, mergeEntityShortName } from "./mergeConflicts.ts"
import { destinationName } from "./mergeRequests.ts"
import { SeverityBadge, StepButtons, StepHeading } from "./StepParts.tsx"
import type { MergeWizardState } from "./useMergeWizard.ts"

/**
 * The header and each row are separate grids, so they line up only because they share these column
 * widths. The rows' h-7 class goes with the rowHeight of 28 given to the list; change the two
 * together.
 */
const columns = "grid grid-cols-[minmax(0,2fr)_minmax(0,1fr)_minmax(0,2fr)_80px] items-center gap-3 px-3"

/** What the two ontologies have, and where they disagree. */
export function ReviewMerge({
  wizard,
  projectTitle,
}: {
  readonly wizard: MergeWizardState
  readonly projectTitle: string
}) {
  const { analysis, file, destination, setStep } = wizard
  // Without an analysis there is nothing to review, and the lines below rely on it being set.
  if (!analysis) return null
  // The two are independent. A repeated file may leave an empty conflict list, and then the notice
  // about no conflicts and the one about the duplicate file appear together.
  const { conflicts, isRepeated } = analysis
  return (
    <>
      <StepHeading
        title="Analysis Results"
        text="Review the conflicts detected between the source and target ontologies"
      />
      <div className="grid grid-cols-2 gap-3">
        <Figures title="Source Ontology" name={file?.name ?? ""} analysis={analysis} side="source" />
        <Figures
          title="Target Ontology"
          name={destinationName(destination, projectTitle)}
          analysis={analysis}
          side="target"
        />
      </div>
      {conflicts.length > 0 ? (
        <Notice tone="warning" title={`${conflicts.length} conflicts detected`}>
          You can choose a merge strategy to resolve these conflicts
        </Notice>
      ) : (
        <Notice tone="success" title="No conflicts detected">
          The ontologies can be merged without conflicts
        </Notice>
      )}
      {isRepeated && (
        <Notice tone="error" title="Duplicate File Detected">
          <p>{identical}</p>
          <p>
            ✓ You can still proceed if you intended to re-merge, but consider if this action is necessary.
          </p>
        </Notice>
      )}
      {conflicts.length > 0 && (
        <div role="table" aria-label="Conflicts" className="rounded border border-line">
          <div role="row" className={`${columns} h-7 border-b border-line text-sm font-medium text-muted`}>
            {["Entity", "Type", "Conflict", "Severity"].map(name => (
              <span key={name} role="columnheader">
                {name}
              </span>
            ))}
          </div>
          <VirtualList
            role="rowgroup"
            className="max-h-56"
            items={conflicts}
            rowHeight={28}
            plainUpTo={100}
            itemKey={mergeConflictKey}
            renderItem={({ entityIRI, entityType, conflictType, severity }) => (
              <div role="row" className={`${columns} h-7`}>
                <span role="cell" className="truncate" title={entityIRI}>
                  {mergeEntityShortName(entityIRI)}
                </span>
                <span role="cell" className="truncate text-muted">
                  {entityType}
                </span>
                <span role="cell" className="truncate text-muted" title={conflictType}>
                  {conflictType.replaceAll("_", " ")}
                </span>
                <span role="cell">
                  <SeverityBadge severity={severity} />
                </span>
              </div>
            )}
          />
        </div>
      )}
      <StepButtons>
        <Button onClick={() => setStep(1)}>Back</Button>
        <Button look="primary" onClick={() => setStep(3)}>
          Configure Merge
        </Button>
      </StepButtons>
    </>
  )
}

/**
 * Used once for each ontology. Both boxes get the same analysis, and side picks which half of it
 * they show.
 */
function Figures({
  title,
  name,
  analysis,
  side,
}: {
  readonly title: string
  readonly name: string
  readonly analysis: MergeAnalysis
  /**
   * These words are the beginnings of the field names in MergeAnalysis, so they can't be changed
   * without changing the lookups below.
   */
  readonly side: "source" | "target"
}) {
  // The field name is put together from the side: "source" reads sourceClassCount, "target" reads
  // targetClassCount. As side has just two possible values, the compiler can check the resulting
  // names. The count of individuals may be missing and is then shown as 0.
  const figures = [
    ["Classes", analysis[`${side}ClassCount`]],
    ["Properties", analysis[`${side}PropertyCount`]],
    ["Individuals", analysis[`${side}IndividualCount`] ?? 0],
  ]
  return (
    <section className="rounded border border-line px-3 py-2">
      <h4 className="text-sm font-medium text-muted">{title}</h4>
      <div className="truncate font-medium" title={name}>
        {name}
      </div>
      {figures.map(([label, count]) => (
        <div key={label} className="text-muted">
          {label}: <span className="text-ink tabular-nums">{count}</span>
        </div>
      ))}
    </section>
  )
}

/**
 * Declared below the component that uses it, which works because ReviewMerge reads it only when it
 * renders, after the module has been evaluated.
 */
const identical =
  "The uploaded ontology is identical to the existing one. This appears to be a re-upload of the same file. Proceeding with the merge will not add any new content."
