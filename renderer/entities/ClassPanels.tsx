import { useEffect, useEffectEvent, useRef, useState } from "react"
import { onPageEvent } from "../../protocol/pageEvents.ts"
import { notificationService } from "../core/notificationService.ts"
import { useCommittedChangeRefresh } from "../editing/useCommittedChangeRefresh.ts"
import { useDelayedSpinner } from "../editor/useDelayedSpinner.ts"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { Notice } from "../ui/Notice.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { ClassSections } from "./ClassSections.tsx"
import type { ClassItem } from "./classItem.ts"
import type { ClassSubject } from "./classRequests.ts"
import { DescriptionPlaceholder } from "./DescriptionPlaceholder.tsx"
import { EntityAnnotations } from "./EntityAnnotations.tsx"
import type { EntityEditorProps } from "./entityEditorProps.ts"
import type { Navigate } from "./ManchesterDefinition.tsx"
import { useClassDetails } from "./useClassDetails.ts"

interface ClassPanelsProps extends EntityEditorProps<ClassItem> {
  /** Also the component's key: a class is read anew whenever one of these changes. */
  readonly subject: ClassSubject
  readonly activeTab: "annotations" | "description" | "usage"
  readonly onNavigate: Navigate
}

const everyDirection = ["APPLY", "UNDO", "REDO"] as const
const propertiesPause = 200

/** What others do to a class that its editor shows. */
const classChanges: ReadonlySet<string> = new Set([
  "CLASS_MODIFIED",
  "CLASS_RENAMED",
  ...["EQUIVALENT", "SUBCLASS", "DISJOINT"].flatMap(relation => [`${relation}_ADDED`, `${relation}_REMOVED`]),
  "ANNOTATION_ADDED",
  "ANNOTATION_MODIFIED",
  "ANNOTATION_DELETED",
])

/** The annotations and the description of one class. */
export function ClassPanels(props: ClassPanelsProps) {
  const { subject, item, activeTab, onUpdate } = props
  const isDescriptionShown = activeTab === "description"
  const loading = useClassDetails({ subject, item, isDescriptionShown, onUpdate })
  const { details, loadDescription, loadAnnotations } = loading
  const [isSaving, setSaving] = useState(false)
  const isMutationInFlight = useRef(false)

  const lacksProperties = props.objectProperties.length === 0 && props.dataProperties.length === 0
  const refreshProperties = useEffectEvent(props.onRefreshProperties)
  useEffect(() => {
    if (!lacksProperties) return
    const timer = setTimeout(() => refreshProperties(), propertiesPause)
    return () => clearTimeout(timer)
  }, [lacksProperties])

  const refresh = () => void (details ? loadDescription() : loadAnnotations())
  useCommittedChangeRefresh(subject.projectId, refresh, everyDirection)
  const onRemoteEdit = useEffectEvent((type: string, nodeId: string | undefined) => {
    if (nodeId === subject.classIri && classChanges.has(type) && !isMutationInFlight.current) {
      void loadDescription(true)
    }
  })
  useEffect(() => onPageEvent("remoteEditReceived", ({ type, nodeId }) => onRemoteEdit(type, nodeId)), [])

  /** Runs a deletion and shows its result; another one waits its turn. */
  const remove = async (what: string, action: () => Promise<void>) => {
    if (isMutationInFlight.current) return
    isMutationInFlight.current = true
    setSaving(true)
    try {
      await action()
      await loadDescription(true)
    } catch (error) {
      const reason = error instanceof Error && error.message ? error.message : "Unknown error"
      notificationService.error("Delete Failed", `Failed to delete ${what}: ${reason}`)
    }
    isMutationInFlight.current = false
    setSaving(false)
  }

  return (
    <>
      <LoadingStrips
        isSaving={isSaving}
        annotations={loading.isLoadingAnnotations}
        description={loading.isLoading && !isSaving && (details !== null || !isDescriptionShown)}
        label={item.label || "class"}
      />
      {activeTab === "annotations" && (
        <div className="min-h-0 flex-1 overflow-y-auto">
          <EntityAnnotations {...props}>
            {loading.annotationsFailure && (
              <Notice
                tone="warning"
                className="mx-4 mb-2"
                title="The annotations may be incomplete"
                actions={
                  <Button size="small" onClick={loadAnnotations}>
                    Retry
                  </Button>
                }
              >
                {loading.annotationsFailure}
              </Notice>
            )}
          </EntityAnnotations>
        </div>
      )}
      {isDescriptionShown && (
        <div className="min-h-0 flex-1 overflow-y-auto pt-2">
          <h2 className="sr-only">Description: {item.label}</h2>
          {details ? (
            <div
              inert={isSaving}
              className={classNames("transition-opacity", isSaving && "opacity-50 delay-150")}
            >
              <ClassSections {...props} {...loading} details={details} remove={remove} />
            </div>
          ) : (
            <DescriptionPlaceholder failure={loading.failure} onRetry={() => loadDescription()} />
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
  const strips = [
    useDelayedSpinner(isSaving) && "Saving…",
    useDelayedSpinner(annotations, stripTimes) && `Loading annotations for ${label}…`,
    useDelayedSpinner(description, stripTimes) && `Loading description for ${label}…`,
  ].filter(strip => strip !== false)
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
