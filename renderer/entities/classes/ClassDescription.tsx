/*
 * Draws the description of a class by running through `classSections` twice, once for each column.
 * The axiom lists come ready in `entity`, while the instances are read here and split into stated
 * and inferred ones, so that `lists` can be looked up by a section's field names. Adding and
 * editing go through the section's `write`, which may supply a dialog for the picker; deleting
 * goes through its `remove`, wrapped in `editOrTell`.
 */
import { Fragment, useEffect, useEffectEvent, useMemo } from "react"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { type AxiomEntry, type ClassInstanceEntry, isTrueFlag, owlThing } from "../../ontology/classItem.ts"
import { useDelayedSpinner } from "../../ui/useDelayedSpinner.ts"
import type { DescriptionProps } from "../EntityEditor.tsx"
import { useEntityReading } from "../EntityReadings.ts"
import { ReadingFailureNotice } from "../ReadingFailureNotice.tsx"
import { SectionColumns } from "../SectionColumns.tsx"
import { selectionPause } from "../useEntity.ts"
import { AncestorOriginNote } from "./AncestorOriginNote.tsx"
import { AxiomSection } from "./AxiomSection.tsx"
import { loadClassInstances } from "./classRequests.ts"
import { type ClassLists, classSections } from "./classSections.ts"
import { buildDefinitionLookup, describeAncestorOrigin } from "./describeAncestorOrigin.ts"
import { useConflictIris } from "./useConflictIris.ts"
import type { EditedRow, WriteAxiom } from "./WriteAxiom.ts"

/** The axioms about a class, by what they say. */
export function ClassDescription(props: DescriptionProps<"Classes">) {
  const { subject, entity, isDescriptionLoaded, edits, objectProperties, dataProperties, onNavigate } = props
  const { copy, iri: classIri, viewMode, selectedReasoner } = subject
  const instances = useEntityReading(props.readings, signal => loadClassInstances(subject, signal), {
    timeLimit: isDesktopApp() ? 45_000 : 90_000,
    // When no change is given, the instances count as outdated; a known change matters only if it
    // touches the individuals. A new superclass alone, for example, does not cause them to be read
    // again.
    isOutdated: ({ change }) => change?.lists.includes("individuals") ?? true,
  })
  // With an earlier answer at hand, its rows stay visible during a new reading and no loading text
  // is wanted.
  const areInstancesAwaited = useDelayedSpinner(instances.isLoading && !instances.answer)
  const conflictIris = useConflictIris({
    copy,
    classIri,
    selectedReasoner,
    isUnsatisfiable: entity.isUnsatisfiable ?? false,
    revision: entity.subClassOfAxioms,
  })
  useMissingProperties(props)

  const { subClassOfAxioms, anonymousAncestorAxioms } = entity
  // Kept between renders because every row asks it for its origin; it is rebuilt only when one of
  // the two lists is replaced.
  const lookup = useMemo(
    () => buildDefinitionLookup(subClassOfAxioms, anonymousAncestorAxioms),
    [subClassOfAxioms, anonymousAncestorAxioms],
  )
  // Until the instances are answered both lists are undefined, which `AxiomSection` treats as
  // empty. Afterwards each instance is in exactly one of them, depending on its flag.
  const lists: ClassLists = {
    ...entity,
    instances: instances.answer?.filter(({ isInferred }) => !isTrueFlag(isInferred)).map(instanceRow),
    inferredInstances: instances.answer?.filter(({ isInferred }) => isTrueFlag(isInferred)).map(instanceRow),
  }
  const rowOf = (axiom: AxiomEntry) => ({ copy, classIri, axiom, dataProperties })

  // Only the stated instances are handed to the dialogs; inferred ones are left out.
  const written = {
    copy,
    classIri,
    label: entity.label,
    instances: lists.instances?.map(({ id }) => id) ?? [],
    edit: edits.edit,
    onNavigate,
  }
  // `write` returns null when there is nothing to ask, and then no dialog opens.
  const open = (write: WriteAxiom, edited?: EditedRow) => {
    const dialog = write(written, edited)
    if (dialog) props.openPicker(dialog)
  }

  const draw = (sections: typeof classSections) =>
    sections.map(section => {
      const { title, meaning, field, inferredField, marksConflicts, tellsEmpty, rowName, remove, write } =
        section
      // An undefined `emptyMessage` brings up the section's default "No axioms defined", while an
      // empty string overrides it. Nothing is thus declared missing before the description has
      // been loaded.
      return (
        <Fragment key={title}>
          <AxiomSection
            title={title}
            meaning={meaning.replace("{name}", () => entity.label)}
            axioms={lists[field]}
            inferredAxioms={inferredField && lists[inferredField]}
            viewMode={viewMode}
            conflictIris={marksConflicts ? conflictIris : null}
            emptyMessage={
              field === "instances" && areInstancesAwaited
                ? "Loading…"
                : tellsEmpty && isDescriptionLoaded
                  ? undefined
                  : ""
            }
            onAddClick={write && !section.isOnlyEdited ? () => open(write) : undefined}
            onEditClick={write && ((axiom, kind, restriction) => open(write, { axiom, kind, restriction }))}
            onDelete={
              // Nobody has stated that something is a thing.
              field === "instances" && classIri === owlThing
                ? undefined
                : (_id, axiom) =>
                    edits.editOrTell(
                      { title: "Delete Failed", text: `Failed to delete ${rowName}` },
                      async () => {
                        // The row leaves the local list only after the removal has succeeded; if
                        // `remove` throws, the instance stays visible. The other sections take
                        // their rows from `entity`, not from this reading.
                        await remove(rowOf(axiom))
                        if (field === "instances")
                          instances.change(all => all.filter(({ id }) => id !== axiom.id))
                      },
                    )
            }
            renderRowFooter={axiom => (
              <AncestorOriginNote
                origin={describeAncestorOrigin(axiom, classIri, lookup)}
                onNavigate={onNavigate}
              />
            )}
            themeColor="yellow"
            parentEntityIri={classIri}
            properties={objectProperties}
            {...{ copy, dataProperties, onNavigate }}
            isViewOnly={props.isViewOnly}
            onViewOnlyAction={props.onViewOnlyAction}
          />
          {field === "instances" && (
            <ReadingFailureNotice reading={instances} title="The instances may be incomplete" />
          )}
        </Fragment>
      )
    })
  return (
    <SectionColumns
      first={draw(classSections.filter(({ isAside }) => !isAside))}
      second={draw(classSections.filter(({ isAside }) => isAside))}
    />
  )
}

/** Restrictions tell object from data properties by the screen's lists, which the opening may not have brought. */
function useMissingProperties({
  objectProperties,
  dataProperties,
  onRefreshProperties,
}: DescriptionProps<"Classes">) {
  const areMissing = objectProperties.length === 0 && dataProperties.length === 0
  // Calls the latest callback without making it a dependency, so a new function on a later render
  // does not restart the timer.
  const refresh = useEffectEvent(onRefreshProperties)
  useEffect(() => {
    if (!areMissing) return
    // If either list arrives during the pause, or the editor closes, the cleanup cancels the
    // request. In an ontology that has no properties `areMissing` stays true, so the effect does
    // not repeat itself.
    const timer = setTimeout(() => refresh(), selectionPause)
    return () => clearTimeout(timer)
  }, [areMissing])
}

/**
 * Gives an instance the shape of an axiom, with its label as the definition, so that the same
 * section and row components can draw it.
 */
function instanceRow({ id, label }: ClassInstanceEntry): AxiomEntry {
  return { id, type: "Instance", definition: label }
}
