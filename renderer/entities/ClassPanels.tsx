/*
 * Reads the details of one class and shows them in the annotations or description tab, with small
 * strips on top telling what is under way. `useClassDetails` supplies the readings,
 * `useClassEdits` runs deletions, and a callback between them picks what to read again. The
 * sections are drawn from the tree's item first and from the full details once these arrive. The
 * parent must key the component by its subject, because a change of class is handled by
 * remounting.
 */
import { useEffect, useEffectEvent } from "react"
import { classNames } from "../ui/classNames.ts"
import { Spinner } from "../ui/Spinner.tsx"
import { useDelayedSpinner } from "../ui/useDelayedSpinner.ts"
import { ClassSections } from "./ClassSections.tsx"
import type { ClassItem } from "./classItem.ts"
import type { ClassSubject } from "./classRequests.ts"
import { DescriptionPlaceholder } from "./DescriptionPlaceholder.tsx"
import { EntityAnnotations } from "./EntityAnnotations.tsx"
import type { EntityEditorProps } from "./entityEditorProps.ts"
import type { Navigate } from "./ManchesterDefinition.tsx"
import { ReadingFailureNotice } from "./ReadingFailureNotice.tsx"
import { selectionPause, useClassDetails } from "./useClassDetails.ts"
import { useClassEdits } from "./useClassEdits.ts"

export type ClassTab = "annotations" | "description" | "usage"

interface ClassPanelsProps extends EntityEditorProps<ClassItem> {
  /** Also the component's key: a class is read anew whenever one of these changes. */
  readonly subject: ClassSubject
  readonly activeTab: ClassTab
  readonly onNavigate: Navigate
}

/** The annotations and the description of one class. */
export function ClassPanels(props: ClassPanelsProps) {
  const { subject, item, activeTab, onUpdate } = props
  const isDescriptionShown = activeTab === "description"
  const { annotations, description, instances, loadDescription } = useClassDetails({
    subject,
    item,
    isDescriptionShown,
    onUpdate,
  })
  const { answer: details } = description
  // With neither a description at hand nor one on its way, reading the annotations again is
  // enough.
  const { isSaving, remove } = useClassEdits(subject, () =>
    // What is on its way may have left the server before the change.
    details || description.isLoading ? loadDescription() : annotations.load(),
  )

  // One element for both states: inside the placeholder while the details are missing, and in the
  // plain wrapper, inert during a save, once they are there.
  const sections = <ClassSections {...props} details={details} instances={instances} remove={remove} />

  // Both lists must be empty; an ontology with only object properties asks for no refresh.
  const lacksProperties = props.objectProperties.length === 0 && props.dataProperties.length === 0
  // Lets the timer call the latest callback without making it a dependency; otherwise a new
  // function from the parent on each render would restart the pause.
  const refreshProperties = useEffectEvent(props.onRefreshProperties)
  useEffect(() => {
    if (!lacksProperties) return
    // The pause spares a request for classes that are merely passed through: leaving unmounts the
    // panels and the cleanup cancels the timer. As the effect depends on the boolean alone, an
    // ontology that truly has no properties is not asked again and again.
    const timer = setTimeout(() => refreshProperties(), selectionPause)
    return () => clearTimeout(timer)
  }, [lacksProperties])

  // The description strip is left out during a save, which has its own, and on a first reading in
  // the description tab, where the placeholder already shows the wait. It appears when known
  // details are read again or another tab is open. After a failure without details, only the
  // notice remains.
  return (
    <>
      <LoadingStrips
        isSaving={isSaving}
        annotations={annotations.isLoading}
        description={description.isLoading && !isSaving && (details !== null || !isDescriptionShown)}
        label={item.label || "class"}
      />
      {activeTab === "annotations" && (
        <div className="min-h-0 flex-1 overflow-y-auto">
          <EntityAnnotations {...props}>
            <ReadingFailureNotice reading={annotations} title="The annotations may be incomplete" />
          </EntityAnnotations>
        </div>
      )}
      {isDescriptionShown && (
        <div className="min-h-0 flex-1 overflow-y-auto">
          <h2 className="sr-only">Description: {item.label}</h2>
          <ReadingFailureNotice
            reading={{ ...description, load: loadDescription }}
            title="Description not ready"
            retryTestId="load-description-btn"
            timeLimitText={
              <>
                Description load timed out — the server is under load or the ontology is very large. Switch to{" "}
                <b>Asserted</b> mode for faster results, or try again.
              </>
            }
          />
          {details ? (
            <div
              inert={isSaving}
              className={classNames("transition-opacity", isSaving && "opacity-50 delay-150")}
            >
              {sections}
            </div>
          ) : (
            // Who moves through the tree sees a steady page: what is known of the class, then all of it.
            !description.failure && <DescriptionPlaceholder>{sections}</DescriptionPlaceholder>
          )}
        </div>
      )}
    </>
  )
}

/** Tells what is under way; they lie above the content, which they never move. */
function LoadingStrips({
  annotations,
  description,
  isSaving,
  label,
}: {
  readonly isSaving: boolean
  readonly annotations: boolean
  readonly description: boolean
  readonly label: string
}) {
  // All three hooks run on each render, as React requires, and the unwanted strips are filtered
  // out afterwards. Each text also serves as the key, so no two may be alike.
  const strips = [
    useDelayedSpinner(isSaving) && "Saving…",
    useDelayedSpinner(annotations, stripTimes) && `Loading annotations for ${label}…`,
    useDelayedSpinner(description, stripTimes) && `Loading description for ${label}…`,
  ].filter(strip => strip !== false)
  // Positioned against the editor's `relative` section; clicks pass through to the content below.
  return (
    <div className="pointer-events-none absolute inset-x-0 top-0 z-10 flex flex-col items-center">
      {strips.map(strip => (
        <span
          key={strip}
          role="status"
          className="flex items-center gap-1.5 rounded-b border border-t-0 border-line bg-raised px-3 text-sm text-muted"
        >
          <Spinner size={12} />
          {strip}
        </span>
      ))}
    </div>
  )
}

/** What comes at once needs no strip. */
const stripTimes = { showDelayMs: 600 }
