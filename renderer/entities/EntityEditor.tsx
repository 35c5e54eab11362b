/*
 * Provides the frame in which an entity of any kind is shown and edited. `EntityEditor` keeps what
 * outlives a change of entity, such as the chosen tab, while `EntityPanels` is keyed by the
 * subject and starts afresh with each one. Inside the panels `useEntity` supplies the readings,
 * `useEntityEdits` builds on them, and the result goes to the description component of the kind.
 * The description is asked for once its tab is first shown and then stays mounted, hidden behind
 * other tabs.
 */
import { Pencil } from "lucide-react"
import { type ComponentType, useCallback, useState } from "react"
import { EditedEntity } from "../collaboration/useEditLock.ts"
import { navigateToEntity } from "../editing/navigateToEntity.ts"
import { isBuiltin } from "../ontology/builtinEntities.ts"
import type { EntityKind, EntitySubject } from "../ontology/entityItem.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { Tabs } from "../ui/Tabs.tsx"
import { useDelayedSpinner } from "../ui/useDelayedSpinner.ts"
import { DescriptionPlaceholder } from "./DescriptionPlaceholder.tsx"
import { EntityAnnotations } from "./EntityAnnotations.tsx"
import { EntityHeader } from "./EntityHeader.tsx"
import { EntityPresenceBanner } from "./EntityPresenceBanner.tsx"
import type { EntityReadings } from "./EntityReadings.ts"
import type { EditorTabId, EntityEditorProps } from "./entityEditorProps.ts"
import type { ShownEntity } from "./entityReaders.ts"
import type { Navigate } from "./ManchesterDefinition.tsx"
import { ReadingFailureNotice } from "./ReadingFailureNotice.tsx"
import { type UsageSource, UsageTab } from "./UsageTab.tsx"
import { useEntity } from "./useEntity.ts"
import { type EntityEdits, useEntityEdits } from "./useEntityEdits.ts"
import { useEntityRename } from "./useEntityRename.tsx"
import { useTyping } from "./useTyping.ts"

export interface EditorTab<Kind extends EntityKind> {
  /**
   * "annotations", "description" and "usage" are the ids that the panels compare with; the tab's
   * label plays no part in what is shown.
   */
  readonly id: EditorTabId
  readonly label: string
  /** Stands behind the label; undefined for none. */
  readonly count?: (entity: ShownEntity<Kind>) => number | undefined
}

/** What the content of a description is given. */
export interface DescriptionProps<Kind extends EntityKind> extends EntityEditorProps {
  readonly subject: EntitySubject<Kind>
  /**
   * The item joined with whatever has been read so far, so details may still be lacking while
   * `isDescriptionLoaded` is false.
   */
  readonly entity: ShownEntity<Kind>
  /** Whether everything was read, so that an empty list is really empty. */
  readonly isDescriptionLoaded: boolean
  readonly edits: EntityEdits
  /** For `useEntityReading`, when the description shows more than the entity's own record. */
  readonly readings: EntityReadings
  readonly onNavigate: Navigate
}

interface EntityEditorFrame<Kind extends EntityKind> extends EntityEditorProps {
  readonly kind: Kind
  /**
   * Its identity must stay the same between renders. A component created during a render would be
   * mounted anew each time and lose its state.
   */
  readonly description: ComponentType<DescriptionProps<Kind>>
  /** In the order in which they stand; a single one needs no tab. */
  readonly tabs: readonly EditorTab<Kind>[]
  /**
   * Counts only where no `chosenTab` is given.
   */
  readonly startTab?: EditorTabId
  /** For the usage tab. */
  readonly usage?: UsageSource
}

/**
 * The editor of an entity of any kind: header, rename, others who are there, tabs, annotations and how its reading
 * and saving go. The kind brings its description.
 */
export function EntityEditor<Kind extends EntityKind>(props: EntityEditorFrame<Kind>) {
  const { kind, item, copy, viewMode = "asserted", selectedReasoner = "HERMIT" } = props
  // Tried in order: the caller's choice, the kind's start tab, the description. This is read at
  // the first render only, so a later change of `chosenTab` alone does not switch the tab. Since
  // the state lives outside the keyed panels, moving to another entity within the same editor
  // keeps the tab.
  const [activeTab, setActiveTab] = useState(props.chosenTab ?? props.startTab ?? "description")
  const chooseTab = (tab: EditorTabId) => {
    setActiveTab(tab)
    props.onChooseTab?.(tab)
  }
  const rename = useEntityRename(props)
  const onNavigate: Navigate = useCallback(
    (entityIRI, entityType) => navigateToEntity({ projectId: copy.projectId, entityIRI, entityType }),
    [copy],
  )
  const subject = { copy, kind, iri: item.id, viewMode, selectedReasoner }
  // The reasoner matters to the key only in inferred mode. With HERMIT the key ends in "inferred
  // HERMIT", but in asserted mode it ends in "asserted false" whatever is selected, so switching
  // reasoners there does not throw the panels away.
  const reasoner = viewMode === "inferred" && selectedReasoner

  return (
    <section
      aria-label={`${entityKindLooks[kind].singular} editor`}
      className="relative flex min-h-0 min-w-0 flex-1 flex-col bg-surface"
    >
      <EntityHeader
        kind={kind}
        label={item.label}
        iri={item.id}
        actions={
          !isBuiltin(item.id) && (
            <IconButton
              size="small"
              label="Edit IRI and Label"
              icon={<Pencil size={13} />}
              onClick={rename.openIriAndLabelEditor}
            />
          )
        }
      />
      <EntityPresenceBanner entityId={item.id} />
      <EntityPanels
        {...props}
        key={[copy.projectId, copy.isDraft, kind, item.id, viewMode, reasoner].join(" ")}
        {...{ subject, activeTab, chooseTab, onNavigate }}
      />
      {props.usage && (
        <UsageTab
          source={props.usage}
          {...{ copy, onNavigate }}
          iri={item.id}
          label={item.label}
          isShown={activeTab === "usage"}
        />
      )}
      {rename.dialog}
    </section>
  )
}

/** The annotations and the description of one entity. */
function EntityPanels<Kind extends EntityKind>(
  props: EntityEditorFrame<Kind> & {
    /** Also the component's key: the entity is read anew whenever one of these changes. */
    readonly subject: EntitySubject<Kind>
    /**
     * Held by the parent, because state in here is lost whenever the key changes.
     */
    readonly activeTab: EditorTabId
    readonly chooseTab: (tab: EditorTabId) => void
    readonly onNavigate: Navigate
  },
) {
  const { subject, item, kind, tabs, activeTab, description: Description } = props
  const isDescriptionShown = activeTab === "description"
  // Once true, it stays true for this subject. Starting on the annotations tab it is false, and
  // the description is neither mounted nor awaited; the first visit sets it, and going back leaves
  // the description mounted with its state.
  const [wasDescriptionShown, setDescriptionShown] = useState(isDescriptionShown)
  // Set during the render, so React renders again at once with the new value instead of first
  // committing a page without the description. The second condition ends the repetition; without
  // it this would loop.
  if (isDescriptionShown && !wasDescriptionShown) setDescriptionShown(true)
  const { content, annotations, description, readings } = useEntity({
    subject,
    item,
    wasDescriptionShown,
    onUpdate: props.onUpdate,
  })
  // Has to follow `useEntity`, whose `readings` it takes.
  const edits = useEntityEdits(subject.copy, readings)
  const typing = useTyping()
  // The order decides: what was read overrides the item, but id and label are put back from the
  // item, so the entity keeps the identity and name shown in the header.
  const entity: ShownEntity<Kind> = { ...item, ...content, id: item.id, label: item.label }
  // With no answer, a description that was asked for is awaited until it fails; after a failure it
  // is missing, and the placeholder hides the content below the notice. An answer that is there
  // keeps the content visible even beside a failure.
  const isDescriptionLoaded = description.answer !== null
  // It is read once somebody wants to see it.
  const isAwaited = wasDescriptionShown && !isDescriptionLoaded && !description.failure

  // The description is hidden and not unmounted when another tab is chosen, whereas the
  // annotations tab is mounted anew at each visit. Both carry the typing handlers, so typing in
  // either mounts `EditedEntity`, unless the editor is view-only. The retry of the description's
  // notice is replaced with `readings.again`.
  return (
    <>
      {typing.isTyping && !props.isViewOnly && <EditedEntity entityId={item.id} />}
      <LoadingStrips
        isSaving={edits.isSaving}
        isLoadingAnnotations={annotations?.isLoading ?? false}
        isLoadingDescription={description.isLoading && !edits.isSaving}
        label={item.label || entityKindLooks[kind].singular.toLowerCase()}
      />
      {tabs.length > 1 && (
        <Tabs
          label={`${entityKindLooks[kind].singular} editor`}
          tabs={tabs.map(({ id, label, count }) => {
            // Undefined leaves the label bare, while 0 is shown as "(0)". Larger numbers are
            // grouped by the user's locale, such as 1,234 in English.
            const number = count?.(entity)
            return { id, label: number === undefined ? label : `${label} (${number.toLocaleString()})` }
          })}
          selected={activeTab}
          onSelect={props.chooseTab}
        />
      )}
      {activeTab === "annotations" && (
        <div className="min-h-0 flex-1 overflow-y-auto" {...typing.handlers}>
          <EntityAnnotations {...props} entity={entity}>
            <ReadingFailureNotice
              reading={annotations ?? description}
              title="The annotations may be incomplete"
            />
          </EntityAnnotations>
        </div>
      )}
      <div
        {...typing.handlers}
        hidden={!isDescriptionShown}
        // Its columns go by its height.
        className={isDescriptionShown ? "min-h-0 flex-1 overflow-y-auto md:[container-type:size]" : undefined}
      >
        {tabs.some(({ id }) => id === "annotations") && (
          <h2 className="sr-only">Description: {item.label}</h2>
        )}
        <ReadingFailureNotice
          reading={{ ...description, load: readings.again }}
          title="Description not ready"
          retryTestId="load-description-btn"
          timeLimitText={
            <>
              Description load timed out — the server is under load or the ontology is very large. Switch to{" "}
              <b>Asserted</b> mode for faster results, or try again.
            </>
          }
        />
        <DescriptionPlaceholder isAwaited={isAwaited} isMissing={!isDescriptionLoaded && !isAwaited}>
          {wasDescriptionShown && (
            <Description {...props} {...{ entity, isDescriptionLoaded, edits, readings }} />
          )}
        </DescriptionPlaceholder>
      </div>
    </>
  )
}

/** Tells what is under way; they lie above the content, which they never move. */
function LoadingStrips({
  isLoadingAnnotations,
  isLoadingDescription,
  isSaving,
  label,
}: {
  readonly isSaving: boolean
  readonly isLoadingAnnotations: boolean
  readonly isLoadingDescription: boolean
  readonly label: string
}) {
  // Each hook is called on every render, since it stands before its `&&`; putting the flag first
  // would change the number of hooks between renders. The remaining texts differ from one another,
  // so they can serve as keys.
  const strips = [
    useDelayedSpinner(isSaving) && "Saving…",
    useDelayedSpinner(isLoadingAnnotations, stripTimes) && `Loading annotations for ${label}…`,
    useDelayedSpinner(isLoadingDescription, stripTimes) && `Loading description for ${label}…`,
  ].filter(strip => strip !== false)
  // Positioned against the editor's `relative` section, as the panels add no element between.
  // Pointer events pass through, so a strip never blocks the header beneath it.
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
