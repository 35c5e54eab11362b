/*
 * Reads the individuals of one class and shows them as a filtered, sorted list beside an editor
 * for the selected one. The answer of the request is given display names, sorted, split by scope
 * and handed to the list, while the editor takes its individual from the unfiltered answer. Scope,
 * filter text and selection live in the editor store; the reading itself belongs to this
 * component. A removal goes through the store first and is then applied to the answer already
 * held.
 */
import { Diamond, X } from "lucide-react"
import { useEffect, useMemo } from "react"
import type { EntityName } from "../../../protocol/entities.ts"
import { sortKeyOf } from "../../../protocol/sortKeyOf.ts"
import { countOf } from "../../core/countOf.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"
import { loadClassInstances } from "../../entities/classes/classRequests.ts"
import { ReadingFailureNotice } from "../../entities/ReadingFailureNotice.tsx"
import { useReading } from "../../entities/useReading.ts"
import { useNameOf } from "../../hierarchy/EntityNames.ts"
import { type ClassInstanceEntry, isTrueFlag, owlThing } from "../../ontology/classItem.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { ChoiceList } from "../../ui/ChoiceList.tsx"
import { EmptyState } from "../../ui/EmptyState.tsx"
import { EntityTypeIcon } from "../../ui/EntityTypeIcon.tsx"
import { IconButton } from "../../ui/IconButton.tsx"
import { SearchInput } from "../../ui/SearchInput.tsx"
import { Tabs } from "../../ui/Tabs.tsx"
import { useDelayedSpinner } from "../../ui/useDelayedSpinner.ts"
import { EntityPane } from "../layout/EntityPane.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { instancesByScope } from "./instancesByScope.ts"

/** The individuals of one class, with the editor of the selected one. Belongs under the class as its key. */
export function ClassInstances({
  copy,
  classItem: { id, label },
}: {
  readonly copy: OntologyCopy
  readonly classItem: EntityName
}) {
  const store = useEditorScreenStore()
  // These sit in the store and not in component state, so mounting this component anew for another
  // class does not by itself reset them.
  const { scope, filter, selectedId } = useEditorScreen(model => ({
    scope: model.instanceScope,
    filter: model.instanceFilterText,
    selectedId: model.selectedInstance?.id,
  }))
  const instances = useInstances(copy, id)
  // Undefined until there is an answer, which is different from an empty array: only an array
  // brings up the list and its "No instances found" text.
  const all = instances.answer
  const nameOf = useNameOf()
  // Heading, list label and button labels all use this looked-up name instead of the label that
  // was passed in.
  const classItem = { id, label: nameOf({ id, label }) }
  const named = useMemo(() => {
    // The sort key is computed once per individual rather than in each comparison. map also makes
    // a new array, so the in-place sort below leaves the reading's answer untouched.
    const keyed = (all ?? []).map(instance => {
      const label = nameOf(instance)
      return { ...instance, label, key: sortKeyOf(label) }
    })
    return keyed.sort((one, other) => (one.key < other.key ? -1 : one.key > other.key ? 1 : 0))
  }, [all, nameOf])
  // The counts in the heading and on the tabs come from this filtered result, so they shrink as
  // the user types. With Ann direct and Bob inferred, the filter "BO" gives 0 direct, 1 inferred
  // and 1 in all.
  const found = useMemo(() => instancesByScope(named, filter), [named, filter])
  // Searched in the whole answer, not in the filtered list, so the editor stays open when the
  // filter or the scope hides its individual. It closes once the individual leaves the answer, as
  // after a removal, or when the class has no such individual.
  const selected = all?.find(({ id }) => id === selectedId)

  return (
    <div className="flex min-w-0 flex-1 flex-col max-md:shrink-0 md:min-h-0">
      <header className="flex shrink-0 flex-wrap items-center gap-2 border-b border-line bg-surface px-4 py-1.5">
        <h2 className="min-w-0 truncate font-semibold">
          {classItem.label}{" "}
          <span className="font-normal text-faint tabular-nums">
            ({countOf(found.all.length, "instance")})
          </span>
        </h2>
        <Tabs
          look="segments"
          label="Which individuals"
          tabs={[
            { id: "direct", label: `Direct instances (${found.direct.length.toLocaleString()})` },
            { id: "inferred", label: `Inferred (${found.inferred.length.toLocaleString()})` },
            { id: "all", label: `All (${found.all.length.toLocaleString()})` },
          ]}
          selected={scope}
          onSelect={instanceScope => store.setState({ instanceScope })}
        />
        <SearchInput
          placeholder="Filter individuals..."
          value={filter}
          onChange={instanceFilterText => store.setState({ instanceFilterText })}
          className="max-w-56 min-w-32 flex-1"
        />
        <Button size="small" onClick={() => store.getState().handleAddItem("individual")}>
          + Add Individual
        </Button>
      </header>
      <ReadingFailureNotice reading={instances} title="The individuals may be incomplete" />
      <div className="flex min-h-0 flex-1 flex-col xl:flex-row">
        <div className="flex min-w-0 flex-1 flex-col border-line bg-surface max-xl:min-h-24 max-xl:border-b max-md:h-48 max-md:flex-none xl:border-r">
          {all ? (
            <InstanceList
              instances={found[scope]}
              classItem={classItem}
              selectedId={selectedId}
              onRemoved={({ id }) => instances.change(all => all.filter(instance => instance.id !== id))}
            />
          ) : (
            !instances.failure && <Waiting label={classItem.label} />
          )}
        </div>
        <div className="flex min-w-0 flex-[2] flex-col max-md:min-h-96 md:min-h-0 xl:flex-1">
          {selected ? (
            <EntityPane individual={selected} />
          ) : (
            <EmptyState
              className="flex-1"
              icon={<Diamond size={28} />}
              title="Select an individual to see details."
            />
          )}
        </div>
      </div>
    </div>
  )
}

/** Read anew with the list of all individuals, and when a reasoner has placed them. */
function useInstances(copy: OntologyCopy, iri: string) {
  // Neither value is read; they serve only as a signal that the list may be out of date.
  const news = useEditorScreen(model => [model.individuals, model.inferredClassHierarchy])
  const subject = { copy, kind: "Classes", iri, viewMode: "asserted", selectedReasoner: "" } as const
  const instances = useReading(signal => loadClassInstances(subject, signal), {
    timeLimit: 45_000,
    context: "Could not load the individuals",
  })
  // Taken out on its own so that the effect depends on the function and not on the whole reading,
  // which carries the answer that load brings.
  const { load } = instances
  // biome-ignore lint/correctness/useExhaustiveDependencies: they changed, whatever they are
  useEffect(() => void load(), [load, news])
  return instances
}

/**
 * Mounted only while there is neither an answer nor a failure, hence the constant true. It draws
 * nothing until the hook says the wait has lasted long enough.
 */
function Waiting({ label }: { readonly label: string }) {
  return useDelayedSpinner(true) ? (
    <p role="status" className="px-4 py-6 text-center text-faint">
      Loading individuals for {label}...
    </p>
  ) : null
}

/**
 * Both ways to remove, the Delete key and the button in the row, end in the same remove function.
 * Inferred individuals get a badge in place of the button.
 */
function InstanceList({
  instances,
  classItem,
  selectedId,
  onRemoved,
}: {
  readonly instances: readonly ClassInstanceEntry[]
  readonly classItem: EntityName
  readonly selectedId: string | undefined
  readonly onRemoved: (instance: ClassInstanceEntry) => void
}) {
  const store = useEditorScreenStore()
  // Nobody states that something is a thing.
  const canRemove = ({ isInferred }: ClassInstanceEntry) =>
    !isTrueFlag(isInferred) && classItem.id !== owlThing
  const remove = async (instance: ClassInstanceEntry) => {
    // Checked again here because the Delete key also reaches rows that have no button. The row
    // goes only if the store reports success, so a refused or failed removal leaves the list as it
    // was.
    if (canRemove(instance) && (await store.getState().removeInstanceFromClass(instance))) onRemoved(instance)
  }
  return (
    <ChoiceList
      label={`Individuals of ${classItem.label}`}
      choices={instances}
      selectedId={selectedId}
      onSelect={({ id, label }) => store.setState({ selectedInstance: { id, label } })}
      onDelete={instance => void remove(instance)}
      icon={<EntityTypeIcon type="individual" />}
      empty={`No instances found for ${classItem.label}.`}
      trailing={instance =>
        canRemove(instance) ? (
          <IconButton
            size="small"
            danger
            tabIndex={-1}
            label={`Remove ${instance.label} from ${classItem.label}`}
            tooltip="Remove"
            shortcut="Delete"
            icon={<X size={13} />}
            className="shown-in-row"
            onClick={event => {
              // Keeps the click from bubbling up to the row around the button.
              event.stopPropagation()
              void remove(instance)
            }}
          />
        ) : (
          isTrueFlag(instance.isInferred) && (
            <Badge tone="warning" isOutlined>
              Inferred
            </Badge>
          )
        )
      }
    />
  )
}
