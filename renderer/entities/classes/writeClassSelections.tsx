/*
 * Opens the dialogs in which classes, properties or individuals are picked from lists, and turns
 * the choice into operations. Each write function compares what is chosen with what the edited row
 * held, so that the batch contains the difference alone. Disjoint classes and instances are
 * changed one by one, unions and keys as a whole list through replaceList. The batches go through
 * send, except for a new individual, which has to be named first.
 */
import type { MutationOp } from "../../../protocol/mutations.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { isEntityId } from "../../core/iriNames.ts"
import { notificationService } from "../../core/notificationService.ts"
import { mutationService } from "../../editing/mutationService.ts"
import { isTrueFlag } from "../../ontology/classItem.ts"
import { IndividualSelectorDialog } from "../../pickers/IndividualSelectorDialog.tsx"
import { MultiClassSelectorDialog } from "../../pickers/MultiClassSelectorDialog.tsx"
import { MultiPropertySelectorDialog } from "../../pickers/MultiPropertySelectorDialog.tsx"
import type { EditedRow, WriteAxiom, WrittenClass } from "./WriteAxiom.ts"
import { writeRelation } from "./writeClassExpressions.tsx"

/** Sends what a choice changes, to be undone in one step; a choice that changes nothing sends nothing. */
async function send({ copy, edit }: WrittenClass, ops: readonly MutationOp[]): Promise<void> {
  if (ops.length > 0) await edit(() => mutationService.applyMutations(copy, ops))
}

const idsOf = (items: readonly { readonly id: string }[]) => items.map(({ id }) => id)

export const writeDisjointClass: WriteAxiom = (subject, edited) => {
  // An expression has no entity id that could be selected in a list of classes, so its row is
  // edited as text.
  if (edited && !isEntityId(edited.axiom.id))
    return writeRelation("DisjointWith", "Disjoint Class Expression")(subject, edited)
  const { classIri: iri } = subject
  const old = edited?.axiom.id
  // A member leaves a shared axiom by an operation of its own, because the other classes in it
  // stay disjoint.
  const removal = isTrueFlag(edited?.axiom.isAllDisjointClasses)
    ? "deleteFromAllDisjointClasses"
    : "deleteDisjointWith"
  return (sources, onClose) => (
    <MultiClassSelectorDialog
      isOpen
      {...sources.classes}
      title={edited ? "Edit Disjoint Class" : "Select Disjoint Classes"}
      excludeClassIds={[iri]}
      initialSelectedIds={old ? [old] : []}
      onConfirm={classes => {
        // The old class is deleted if it is no longer chosen, and is not added again if it is.
        // With Soup being edited, choosing Pizza and Soup adds Pizza; choosing Pizza alone deletes
        // Soup and adds Pizza. Without an old class the whole choice is added.
        const chosen = idsOf(classes)
        return send(subject, [
          ...(old && !chosen.includes(old) ? [{ type: removal, iri, target: old } as const] : []),
          ...chosen
            .filter(id => id !== old)
            .map(target => ({ type: "addDisjointWith", iri, target }) as const),
        ])
      }}
      onClose={onClose}
    />
  )
}

export const writeDisjointUnion: WriteAxiom = (subject, edited) => {
  // The notice has been shown by then, and null keeps the selector from opening.
  if (holdsExpressions(edited)) return null
  const members = edited?.axiom.members ?? []
  return (sources, onClose) => (
    <MultiClassSelectorDialog
      isOpen
      {...sources.classes}
      title={edited ? "Edit Disjoint Union Classes" : "Select Classes for Disjoint Union"}
      minSelection={2}
      initialSelectedIds={members}
      onConfirm={classes => replaceList(subject, "DisjointUnion", edited, members, idsOf(classes))}
      onClose={onClose}
    />
  )
}

export const writeKey: WriteAxiom = (subject, edited) => {
  if (holdsExpressions(edited)) return null
  // The old properties serve twice: as the first selection and as what the choice is compared with
  // on confirming.
  const properties = edited?.axiom.properties ?? []
  return (sources, onClose) => (
    <MultiPropertySelectorDialog
      isOpen
      {...sources.properties}
      title={edited ? "Edit Key Properties (HasKey)" : "Select Key Properties (HasKey)"}
      initialSelectedIds={properties}
      onConfirm={iris => replaceList(subject, "HasKey", edited, properties, iris)}
      onClose={onClose}
    />
  )
}

/** The selectors show names only and would lose the rest. */
function holdsExpressions(edited: EditedRow | undefined): boolean {
  if (!isTrueFlag(edited?.axiom.isComplex)) return false
  notificationService.info("Not available", "This axiom holds expressions. Edit it in the Code View.")
  return true
}

/**
 * Replaces the axiom instead of changing single members. From Soup and Far to Soup, Far and Pizza,
 * the batch deletes the old axiom by its id and adds one with all three. Both are in one batch, so
 * undoing it brings back the old list.
 */
function replaceList(
  subject: WrittenClass,
  type: "DisjointUnion" | "HasKey",
  edited: EditedRow | undefined,
  before: readonly string[],
  after: readonly string[],
): Promise<void> {
  const { classIri: iri } = subject
  // The order means nothing.
  if (edited && before.toSorted().join() === after.toSorted().join()) return Promise.resolve()
  // The comparison sorted copies, so the list is sent in the order in which it was chosen.
  return send(subject, [
    ...(edited ? [{ type: `delete${type}`, iri, target: edited.axiom.id } as const] : []),
    { type: `add${type}`, iri, value: after.join(",") },
  ])
}

export const writeInstance: WriteAxiom = (subject, edited) => {
  const { copy, classIri, instances } = subject
  const old = edited?.axiom.id
  // Individuals that are already instances are not offered, apart from the edited one, which has
  // to be in the list to be selected at the start.
  return (sources, onClose) => (
    <IndividualSelectorDialog
      isOpen
      individuals={sources.individuals}
      copy={copy}
      title={edited ? "Edit Instance" : "Add Instance"}
      classLabel={subject.label}
      excludeIndividualIds={instances.filter(id => id !== old)}
      minSelection={edited ? 1 : 0}
      initialSelectedIds={old ? [old] : []}
      onAddIndividual={(name, ownLabel) =>
        subject.edit(async () => {
          // Naming takes place inside the edit, so its failure is handled like that of the save. A
          // label the user gave goes before the one that comes with the name, and classIri makes
          // the new individual an instance of this class.
          const { iri, label } = await sources.nameEntity("Individuals", name)
          await mutationService.applyMutations(copy, [
            { type: "createIndividual", iri, label: ownLabel ?? label, classIri },
          ])
        })
      }
      onDeleteIndividual={async iri => {
        try {
          await send(subject, [{ type: "deleteIndividual", iri }])
        } catch (error) {
          notificationService.error(
            "Delete Failed",
            apiErrorText(error, "The individual could not be deleted."),
          )
          // Thrown on after the notice, so that the dialog does not take the individual for
          // deleted.
          throw error
        }
      }}
      onConfirm={individuals => {
        // Additions are checked against all instances and not just the old one. Replacing lunch by
        // dinner removes one assertion and adds another; keeping lunch gives an empty batch.
        const chosen = idsOf(individuals)
        return send(subject, [
          ...(old && !chosen.includes(old)
            ? [{ type: "removeClassAssertion", iri: old, classIri } as const]
            : []),
          ...chosen
            .filter(iri => !instances.includes(iri))
            .map(iri => ({ type: "addClassAssertion", iri, classIri }) as const),
        ])
      }}
      onClose={onClose}
    />
  )
}
