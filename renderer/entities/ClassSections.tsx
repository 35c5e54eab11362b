/*
 * Lays out the axioms of a class in sections, one for each kind of statement. Each list comes from
 * the full details where they are present; several fall back on what the tree's item holds, and
 * instances have a reading of their own. Every deletion is wrapped in `remove` from the parent,
 * which receives a name for the notice and the action to run. The sections get no callback for
 * adding or editing, so their headings are plain and their rows offer deletion only.
 */
import { useMemo } from "react"
import { useAuth } from "../core/AuthContext.tsx"
import { mutationService } from "../editing/mutationService.ts"
import { useDelayedSpinner } from "../ui/useDelayedSpinner.ts"
import { AncestorOriginNote } from "./AncestorOriginNote.tsx"
import { AxiomSection } from "./AxiomSection.tsx"
import {
  type AxiomEntry,
  type ClassAxiomType,
  type ClassDetails,
  type ClassInstanceEntry,
  type ClassItem,
  isTrueFlag,
} from "./classItem.ts"
import type { ClassSubject } from "./classRequests.ts"
import { type ClassRow, deleteAncestorCondition, deleteClassRelation } from "./deleteClassRow.ts"
import { buildDefinitionLookup, describeAncestorOrigin } from "./describeAncestorOrigin.ts"
import type { EntityEditorProps } from "./entityEditorProps.ts"
import type { Navigate } from "./ManchesterDefinition.tsx"
import { ReadingFailureNotice } from "./ReadingFailureNotice.tsx"
import { useConflictIris } from "./useConflictIris.ts"
import type { Reading } from "./useReading.ts"

interface ClassSectionsProps extends EntityEditorProps<ClassItem> {
  readonly subject: ClassSubject
  /** Null while they are on their way: then the sections show what the tree knows, and call nothing empty. */
  readonly details: ClassDetails | null
  /**
   * Read apart from `details`, so instances can arrive, fail or be retried on their own.
   */
  readonly instances: Reading<readonly ClassInstanceEntry[]>
  /** Runs a deletion; `what` names it in the notice about a failure. */
  readonly remove: (what: string, action: () => Promise<void>) => Promise<void>
  readonly onNavigate: Navigate
}

/** The axioms about a class, by what they say. */
export function ClassSections(props: ClassSectionsProps) {
  const { subject, item, instances, objectProperties, dataProperties, remove, onNavigate } = props
  // An empty object lets each missing field fall through to the item or to a default below.
  const details: ClassDetails = props.details ?? {}
  const { projectId, classIri, viewMode, selectedReasoner } = subject
  const { user } = useAuth()
  // `revision` takes the prop and not the local `details`, which would be a new empty object on
  // each render until the answer comes.
  const conflictIris = useConflictIris({
    projectId,
    classIri,
    selectedReasoner,
    isUnsatisfiable: item.isUnsatisfiable ?? false,
    revision: props.details,
  })

  // Undefined lets the section's default "No axioms defined" apply, whereas an empty text shows
  // nothing, so that no section is called empty too early. Sections that set their own
  // `emptyMessage` after the spread override this.
  const shared = {
    themeColor: "yellow",
    isViewOnly: props.isViewOnly,
    onViewOnlyAction: props.onViewOnlyAction,
    projectId,
    parentEntityIri: classIri,
    properties: objectProperties,
    dataProperties,
    onNavigate,
    emptyMessage: props.details ? undefined : "",
  } as const

  // Bundles what the delete functions need to know; without a signed-in user both user fields are
  // undefined.
  const rowOf = (axiom: AxiomEntry): ClassRow => ({
    projectId,
    classIri,
    axiom,
    dataProperties,
    userId: user?.email,
    username: user?.username,
  })
  // Builds an `onDelete` handler in two steps: first the name and the action, then the row
  // clicked. The id is ignored because the axiom in the row carries it. For example,
  // `removing("instance", …)` called for an axiom ends in `remove("instance", …)`, which runs the
  // action on that row.
  const removing =
    (what: string, action: (row: ClassRow) => Promise<void>) => (_id: string, axiom: AxiomEntry) =>
      remove(what, () => action(rowOf(axiom)))
  const removingRelation = (relation: ClassAxiomType) =>
    removing("axiom", row => deleteClassRelation(relation, row))

  // The item's list stands in only while the field is undefined; an empty list from the details
  // counts as an answer and stays empty.
  const { subClassOfAxioms = item.subClassOfAxioms, anonymousAncestorAxioms = [] } = details
  // Prepared once for the whole list, since each row in the ancestor section consults it to
  // describe its origin.
  const lookup = useMemo(
    () => buildDefinitionLookup(subClassOfAxioms, anonymousAncestorAxioms),
    [subClassOfAxioms, anonymousAncestorAxioms],
  )

  // Covers the first reading only. When instances are read again, the earlier answer stays on show
  // and no "Loading…" appears.
  const areInstancesAwaited = useDelayedSpinner(instances.isLoading && !instances.answer)

  // `viewMode` goes only to sections that have an inferred list; the others keep the default
  // "asserted". In the ancestor section an axiom's `ancestorIri` differs from `parentEntityIri`,
  // which makes its row say "Delete from" and the ancestor's label. Instances are split by their
  // flag into the stated and the inferred list, and until an answer comes both are undefined,
  // which the section treats as empty.
  return (
    <div className="flow-root pt-2 pb-6">
      <AxiomSection
        {...shared}
        title="Equivalent To"
        axioms={details.equivalentClassesAxioms ?? item.equivalentClassesAxioms}
        inferredAxioms={details.inferredEquivalentClassesAxioms}
        viewMode={viewMode}
        conflictIris={conflictIris}
        onDelete={removingRelation("EquivalentTo")}
      />
      <AxiomSection
        {...shared}
        title="SubClass Of"
        axioms={subClassOfAxioms}
        inferredAxioms={details.inferredSubClassOfAxioms}
        viewMode={viewMode}
        conflictIris={conflictIris}
        onDelete={removingRelation("SubClassOf")}
      />
      <AxiomSection
        {...shared}
        title="General class axioms"
        axioms={details.generalClassAxioms}
        conflictIris={conflictIris}
        emptyMessage=""
        onDelete={removing("general class axiom", ({ axiom }) =>
          mutationService.deleteAxiom(projectId, axiom.id, classIri, axiom.definition),
        )}
      />
      <AxiomSection
        {...shared}
        title="SubClass Of (Anonymous Ancestor)"
        axioms={anonymousAncestorAxioms}
        onDelete={removing("axiom", deleteAncestorCondition)}
        renderRowFooter={axiom => (
          <AncestorOriginNote
            origin={describeAncestorOrigin(axiom, classIri, details.label ?? item.label, lookup)}
            onNavigate={onNavigate}
          />
        )}
      />
      <AxiomSection
        {...shared}
        title="Instances"
        axioms={instances.answer?.filter(({ isInferred }) => !isTrueFlag(isInferred)).map(instanceRow)}
        inferredAxioms={instances.answer?.filter(({ isInferred }) => isTrueFlag(isInferred)).map(instanceRow)}
        viewMode={viewMode}
        emptyMessage={areInstancesAwaited ? "Loading…" : ""}
        onDelete={removing("instance", ({ axiom }) =>
          mutationService.removeClassAssertion(projectId, axiom.id, classIri),
        )}
      />
      <ReadingFailureNotice reading={instances} title="The instances may be incomplete" />
      <AxiomSection
        {...shared}
        title="Target for Key"
        axioms={details.hasKeyAxioms ?? item.hasKeyAxioms}
        emptyMessage=""
        onDelete={removing("has key", ({ axiom }) =>
          mutationService.deleteHasKey(projectId, classIri, axiom.id),
        )}
      />
      <AxiomSection
        {...shared}
        title="Disjoint With"
        axioms={details.disjointClassesAxioms ?? item.disjointClassesAxioms}
        inferredAxioms={details.inferredDisjointClassesAxioms}
        viewMode={viewMode}
        conflictIris={conflictIris}
        emptyMessage=""
        onDelete={removingRelation("DisjointWith")}
      />
      <AxiomSection
        {...shared}
        title="Disjoint Union Of"
        axioms={details.disjointUnionAxioms ?? item.disjointUnionAxioms}
        conflictIris={conflictIris}
        emptyMessage=""
        onDelete={removing("disjoint union", ({ axiom }) =>
          mutationService.deleteDisjointUnion(projectId, classIri, axiom.id),
        )}
      />
    </div>
  )
}

/**
 * Dresses an instance as an axiom so that the common row can show it: the label becomes the text,
 * and the id is kept because `removeClassAssertion` needs it on deletion. The inferred flag is
 * dropped, as the list the row is put in already settles that.
 */
function instanceRow({ id, label }: ClassInstanceEntry): AxiomEntry {
  return { id, type: "Instance", definition: label }
}
