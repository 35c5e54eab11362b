/*
 * Reports a finished merge from the result in the wizard state: the statistics, the renamed
 * copies, and a warning when the server skipped the import that refreshes the class tree. It
 * computes nothing about the merge itself and only decides which figures are worth showing. From
 * here the user can download the merged ontology, which may fail and then shows its error above
 * the buttons, or close the wizard.
 */
import { CircleCheck, Download } from "lucide-react"
import { Button } from "../../ui/Button.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { mergeEntityShortName } from "./mergeConflicts.ts"
import { destinationName } from "./mergeRequests.ts"
import { StepButtons } from "./StepParts.tsx"
import type { MergeWizardState } from "./useMergeWizard.ts"

/**
 * Wording for the kinds of copied entities. A kind that isn't listed is shown under its own name.
 */
const mergeCopyKindNames: Readonly<Record<string, string>> = {
  Class: "class",
  ObjectProperty: "object property",
  DataProperty: "data property",
  Individual: "individual",
}

/** What the merge has done. */
export function MergeCompleted({
  wizard: { result, destination, busy, error, downloadMergedOntology },
  projectTitle,
  onClose,
}: {
  readonly wizard: MergeWizardState
  readonly projectTitle: string
  readonly onClose: () => void
}) {
  // Nothing can be shown before a merge has delivered its result, and the lines below read fields
  // of it without further checks.
  if (!result) return null
  // The list of copies can be shorter than entitiesRenamed. With 120 renamed and 100 listed, the
  // last row reads "and 20 more". If copies is absent or empty, the whole section is left out.
  const { axiomsAdded, axiomsReplaced, entitiesRenamed, conflictsResolved, durationMs, copies } = result
  // A row whose value is undefined is not drawn. The "|| undefined" turns a zero into that, so
  // "Axioms Replaced: 0" never appears, while zero added axioms are still shown because that
  // figure says whether the merge changed anything. The duration is turned into seconds with two
  // decimals: 1534 ms becomes "1.53s".
  const statistics = [
    ["Axioms Added:", axiomsAdded],
    ["Axioms Replaced:", axiomsReplaced || undefined],
    ["Entities Renamed:", entitiesRenamed || undefined],
    ["Conflicts Resolved:", conflictsResolved || undefined],
    ["Duration:", `${(durationMs / 1000).toFixed(2)}s`],
  ] as const
  return (
    <>
      <div className="flex flex-col items-center gap-1 py-2 text-center">
        <CircleCheck size={36} aria-hidden className="text-success" />
        <h3 className="text-lg font-semibold">Merge Completed Successfully!</h3>
        <p className="text-muted">
          The source ontology has been merged into {destinationName(destination, projectTitle)}
        </p>
      </div>
      <section className="rounded border border-line px-3 py-2">
        <h4 className="text-sm font-medium text-muted">Merge Statistics</h4>
        <dl className="grid grid-cols-[max-content_1fr] gap-x-4">
          {statistics.map(
            ([name, value]) =>
              value !== undefined && (
                <div key={name} className="contents">
                  <dt className="text-muted">{name}</dt>
                  <dd className="tabular-nums">{value}</dd>
                </div>
              ),
          )}
        </dl>
      </section>
      {copies?.length > 0 && (
        <section>
          <h4 className="text-sm font-medium text-muted">Copies added from the merged file</h4>
          <ul className="max-h-40 overflow-y-auto">
            {copies.map(({ newIri, label, kind }) => {
              // An IRI ending in "#Dog_imported" gives the short name "Dog_imported". With the
              // label "Dog" the row reads "Dog (Dog_imported)". A missing label, or one equal to
              // the short name, leaves the short name alone, and the full IRI is in the tooltip.
              const short = mergeEntityShortName(newIri)
              return (
                <li key={newIri} title={newIri} className="flex justify-between gap-3">
                  <span className="truncate">{label && label !== short ? `${label} (${short})` : short}</span>
                  <span className="shrink-0 text-muted">{mergeCopyKindNames[kind] ?? kind}</span>
                </li>
              )
            })}
            {entitiesRenamed > copies.length && (
              <li className="text-muted">and {entitiesRenamed - copies.length} more</li>
            )}
          </ul>
        </section>
      )}
      {result.reimportSkipped && (
        <Notice tone="warning">
          Another import of this file was already running, so the class tree will not show this merge until
          the file is imported again.
        </Notice>
      )}
      <StepButtons error={error}>
        <Button
          icon={<Download size={14} />}
          busy={busy === "downloading"}
          disabled={busy === "downloading"}
          onClick={() => void downloadMergedOntology()}
        >
          {busy === "downloading" ? "Downloading..." : "Download Merged Ontology"}
        </Button>
        <Button look="primary" onClick={onClose}>
          Done
        </Button>
      </StepButtons>
    </>
  )
}
