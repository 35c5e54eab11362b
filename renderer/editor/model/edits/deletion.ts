/*
 * Deletes entities and takes them out of the screen model once the mutation has been answered. A
 * request for one item finds its target, refuses built-in entities, and then asks in a dialog or
 * goes ahead, as the saved preferences say. Classes take their own path, which can handle several
 * at once; the other kinds share a table that names their mutation and the lists they stand in.
 * Both paths run through one guard with a common flag, so deletions never overlap.
 */
import type { EntityName } from "../../../../protocol/entities.ts"
import { notifyUser } from "../../../collaboration/notifyUser.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { waitForOwlapiReady } from "../../../core/desktop/desktopFastPaths.ts"
import { creationHabits } from "../../../core/entityPreferences.tsx"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { isBuiltin } from "../../../ontology/builtinEntities.ts"
import type { EntityKind } from "../../../ontology/entityItem.ts"
import { changeNode, findNode } from "../../../ontology/entityTree.ts"
import { isViewOnly } from "../access.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { actedOn } from "../trees/actedOn.ts"
import { nameInText } from "../trees/heldEntities.ts"
import type { EditorScreenModel } from "../types.ts"

interface DeletionGroup {
  readonly operations: {
    /** Deletes an entity, or the selected one, after a question. */
    handleDeleteItem(item?: EntityName | null, kind?: EntityKind): void
    /** Deletes classes without a question. Their individuals stay. A failure carries the text for the user. */
    handleDeleteClasses(iris: readonly string[]): Promise<void>
  }
}

/**
 * The type parameter sits on the inner function, so it is inferred from the list and not from the
 * id. An id that is not in the list leaves its items as they are.
 */
const without =
  (id: string) =>
  <Item extends { readonly id: string }>(list: readonly Item[]): readonly Item[] =>
    list.filter(item => item.id !== id)

interface DeletableKind {
  readonly deletion:
    | "deleteIndividual"
    | "deleteObjectProperty"
    | "deleteDataProperty"
    | "deleteAnnotationProperty"
    | "deleteDatatype"
  /**
   * Returns just the fields that change, to be merged into the model.
   */
  remove(model: EditorScreenModel, id: string): Partial<EditorScreenModel>
}

/** How each kind but classes is deleted. */
const deletable: Readonly<Record<Exclude<EntityKind, "Classes">, DeletableKind>> = {
  Individuals: {
    deletion: "deleteIndividual",
    remove: (model, id) => ({ individuals: without(id)(model.individuals) }),
  },
  ObjectProperties: {
    deletion: "deleteObjectProperty",
    // A property stands in a flat list and in a tree and has to leave both. The callback that
    // returns null is what drops the node.
    remove: (model, id) => ({
      objectProperties: without(id)(model.objectProperties),
      objectPropertyHierarchy: changeNode(model.objectPropertyHierarchy, id, () => null),
    }),
  },
  DataProperties: {
    deletion: "deleteDataProperty",
    remove: (model, id) => ({
      dataProperties: without(id)(model.dataProperties),
      dataPropertyHierarchy: changeNode(model.dataPropertyHierarchy, id, () => null),
    }),
  },
  AnnotationProperties: {
    deletion: "deleteAnnotationProperty",
    remove: (model, id) => ({ annotationProperties: without(id)(model.annotationProperties) }),
  },
  Datatypes: {
    deletion: "deleteDatatype",
    remove: (model, id) => ({ datatypes: without(id)(model.datatypes) }),
  },
}

/** Nobody expects a class to go long after the question was answered. */
const readyTimeout = 10_000
const stillDeleting = "Please wait for the current operation to finish before deleting another item."

export const deletionGroup: ScreenGroup<DeletionGroup> = {
  operations: (_set, get) => {
    // Shared by all operations of this group, so a class deletion also holds up that of a
    // property.
    let isDeleting = false

    /** One deletion at a time; a failed one changes nothing. */
    async function run(what: string, deleteIt: () => Promise<void>): Promise<void> {
      // Has to stay before the try. Inside it, the finally of a refused call would clear the flag
      // of the deletion that is still running.
      if (isDeleting) throw new Error(stillDeleting)
      isDeleting = true
      try {
        await deleteIt()
        console.log(`[MUTATION:delete] ✓ ${what}`)
      } catch (error) {
        console.error(`[Dashboard] Failed to delete ${what}:`, error)
        throw new Error(apiErrorText(error, "Failed to delete item. See console for details."))
      } finally {
        isDeleting = false
      }
    }

    async function deleteItem({ id, label }: EntityName, kind: keyof typeof deletable): Promise<void> {
      const { deletion, remove } = deletable[kind]
      const request = get().startRequest({ isEdit: true })
      await mutationService.applyMutations(request.copy, [{ type: deletion, iri: id }])
      // The selection is cleared only if it is still the deleted entity; whatever the user chose
      // in the meantime stays selected.
      const isShown = request.set(model => ({
        ...remove(model, id),
        ...(model.selectedItem?.id === id && { selectedItem: null }),
      }))
      if (!isShown) return
      get().showEdited(kind)
      notifyUser(`"${label}" deleted successfully!`)
    }

    return {
      handleDeleteItem(item, kindOfItem = get().entitiesTab) {
        const { currentProjectId, showViewOnlyNotice } = get()
        // A given item is taken to be of the kind of the open tab unless the caller names another.
        // Without an item, actedOn supplies both entity and kind.
        const target = item ? { entity: item, kind: kindOfItem } : actedOn(get())
        if (!target || !currentProjectId) return
        if (isViewOnly(get())) return showViewOnlyNotice()
        const { entity, kind } = target
        const { id: iri } = entity
        const label = nameInText(get(), kind, entity)
        if (!iri) return notifyUser("Cannot delete: item has no valid IRI", "error")
        // An early answer before any question is asked. The guard checks again, because another
        // deletion can start while the question is open.
        if (isDeleting) return notifyUser(stillDeleting, "warning")
        if (isBuiltin(iri)) {
          return kind === "AnnotationProperties"
            ? notifyUser(`"${label}" is a built-in annotation property and cannot be deleted.`, "error")
            : notifyUser(`"${label}" is built into OWL and cannot be deleted.`, "warning")
        }
        // Holds on to the entity that was found now, so confirming deletes what the question
        // named, whatever is selected by then.
        const deleteIt = () =>
          kind === "Classes"
            ? get().handleDeleteClasses([iri])
            : run(`${kind}:${iri}`, () => deleteItem(entity, kind))
        const { asksBeforeDeleting } = creationHabits(get().savedEntityPreferences)
        if (!asksBeforeDeleting) {
          // Nobody awaits this promise, so its failure has to become a notice here. After a
          // question the dialog gets the promise from onConfirm instead.
          deleteIt().catch(({ message }: Error) => notifyUser(message, "error"))
        } else if (kind === "Classes") get().openDialog("deleteClass", { iri, label })
        else
          get().openDialog("confirm", {
            title: "Delete Item",
            message: `Are you sure you want to delete "${label}"?`,
            isUndoable: true,
            onConfirm: deleteIt,
          })
      },

      async handleDeleteClasses(iris) {
        const { currentProjectId, classHierarchy, startRequest } = get()
        const [first] = iris
        // An empty list of classes ends here without a notice.
        if (first === undefined || !currentProjectId) return
        if (isViewOnly(get())) return get().showViewOnlyNotice()
        // Taken before the wait below, so that the deletion stays bound to the ontology that was
        // open when it was asked for.
        const request = startRequest({ isEdit: true })
        // Collected while the nodes still exist. A class that the tree has not loaded gets no
        // entry: for Pizza and an unloaded Margherita only Pizza is listed.
        const labels = Object.fromEntries(
          iris.flatMap(iri => {
            const label = findNode(classHierarchy, iri)?.label
            return label ? [[iri, label]] : []
          }),
        )
        // Stands outside the guard, so waiting does not block other deletions, and this text
        // reaches the user without passing through apiErrorText.
        if (isDesktopApp() && !(await waitForOwlapiReady(currentProjectId, { timeoutMs: readyTimeout }))) {
          throw new Error("The ontology is still loading into memory. Please try deleting again in a moment.")
        }
        await run(`Classes:${iris.join(", ")}`, async () => {
          await mutationService.deleteClasses(request.copy, iris, labels)
          // Each step works on the tree that the step before has left, so a class and its subclass
          // can go in one call.
          const isShown = request.set(model => ({
            classHierarchy: iris.reduce(
              (tree, iri) => changeNode(tree, iri, () => null),
              model.classHierarchy,
            ),
            ...(iris.includes(model.selectedItem?.id ?? "") && { selectedItem: null }),
          }))
          if (!isShown) return
          get().showEdited("Classes")
          notifyUser(
            iris.length > 1 ? `Deleted ${iris.length} classes successfully!` : "Class deleted successfully!",
          )
        })
      },
    }
  },
}
