/*
 * Changes where entities stand in the hierarchy: it moves a class, adds a further parent, or
 * declares a class and its siblings disjoint. Moving and adding first ask whether the new parent
 * lies below the entity, since that would close a circle. Each handler takes `copy` from the store
 * before it waits, so that the check and the edit concern the same ontology even if the screen
 * changes meanwhile. What is shown afterwards depends on that copy or request still being the
 * current one.
 */
import { notifyUser } from "../../../collaboration/notifyUser.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import type { OntologyCopy } from "../../../core/ontologyCopy.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { owlThing } from "../../../ontology/classItem.ts"
import type { EntityKind } from "../../../ontology/entityItem.ts"
import { findNode, flattenTree } from "../../../ontology/entityTree.ts"
import { loadMoreId } from "../../../ontology/HierarchyNode.ts"
import { editInTurn, noteEditUnderWay } from "../../../ui/unfinishedWork.ts"
import { isViewOnly } from "../access.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { actedOn, chosenParentIri } from "../trees/actedOn.ts"
import { heldEntity } from "../trees/heldEntities.ts"
import { expanding } from "./creation.ts"

interface MovingGroup {
  readonly operations: {
    /** Puts a class under another parent; `oldParentIri` is the one it was dragged from, since it may have several. */
    handleMoveClass(classIri: string, newParentIri: string, oldParentIri?: string | null): Promise<void>
    /** States a further parent of a class or property; those that it has stay. A failure is worded for the user. */
    addParent(kind: EntityKind, iri: string, parentIri: string): Promise<void>
    /** States that the selected class and its siblings have no instances in common, after a question. */
    handleMakeSiblingsDisjoint(): Promise<void>
  }
}

/** Every pair is sent: 400 classes make 79,800, which is 10 MB and takes about a second. */
const mostDisjoint = 400

export const movingGroup: ScreenGroup<MovingGroup> = {
  operations: (_set, get) => {
    /** The loaded tree may not reach down to the class; then the server knows. */
    async function isBelow(
      copy: OntologyCopy,
      kind: EntityKind,
      iri: string,
      ancestorIri: string,
    ): Promise<boolean> {
      // The cheap answers come first: a known leaf has nothing below it, and a hit among the
      // loaded descendants is proof. A miss there proves nothing for classes, so the server is
      // asked; for properties the loaded tree has the last word.
      const ancestor = heldEntity(get(), kind, ancestorIri)
      // Compared with `false` on purpose: an entity that is not held, or whose `hasChildren` is
      // undefined, must go on to the later steps.
      if (ancestor?.hasChildren === false) return false
      if (ancestor && flattenTree(ancestor.children ?? []).some(({ id }) => id === iri)) return true
      if (kind !== "Classes") return false
      const { iris } = await mutationService.getDescendants(copy, ancestorIri, true)
      return iris.includes(iri)
    }

    return {
      // The default fills in for an `oldParentIri` that is undefined; an explicit null is kept and
      // passed on as it is.
      async handleMoveClass(
        classIri,
        newParentIri,
        oldParentIri = chosenParentIri(get(), "Classes", classIri),
      ) {
        const { copy } = get()
        if (isViewOnly(get())) return get().showViewOnlyNotice()
        if (!copy.projectId || !classIri || !newParentIri || classIri === newParentIri) return
        if (classIri === owlThing) return notifyUser("Cannot move owl:Thing", "warning")
        if (newParentIri === oldParentIri) return
        const request = get().startRequest({ isEdit: true })
        // The arguments look reversed because the question is whether the new parent is below the
        // moved class. With A over B over C, moving A under C finds C among the descendants of A
        // and is refused. The root needs no check, as it stands below nothing.
        const check =
          newParentIri === owlThing
            ? Promise.resolve(false)
            : isBelow(copy, "Classes", newParentIri, classIri)
        try {
          // Gives true when the move was sent and false when it was refused; a failed check or
          // mutation rejects and ends in the `catch` below.
          const moving = editInTurn(check, async isBelowItself => {
            if (isBelowItself) notifyUser("A class cannot be moved below itself.", "warning")
            else await mutationService.moveSubClassOf(copy, classIri, oldParentIri, newParentIri)
            return !isBelowItself
          })
          // Undo pressed while it is being checked means this move, and nothing else if that is refused.
          noteEditUnderWay(moving.then(isMade => isMade || Promise.reject()))
          // Stops after a refusal, and also when `request.set` reports that the new parent could
          // not be expanded for this request.
          if (!(await moving) || !request.set(model => expanding(model, newParentIri))) return
          get().showEdited("Classes", findNode(get().classHierarchy, classIri))
        } catch (error) {
          console.error("[Dashboard] Failed to move class:", error)
          notifyUser(apiErrorText(error, "Failed to move class in hierarchy"), "error")
        }
      },

      async addParent(kind, iri, parentIri) {
        const { copy } = get()
        if (!copy.projectId) return
        // There is no `catch` here: this refusal and a failed mutation both reach the caller,
        // which has to show them.
        if (await isBelow(copy, kind, parentIri, iri)) {
          throw new Error("What stands below an entity cannot be its parent, too.")
        }
        await (kind === "Classes"
          ? mutationService.addClassAxiom(copy, iri, "SubClassOf", parentIri)
          : mutationService.changeRelation(copy, iri, "subProperty", { added: [parentIri] }))
        // Compared by identity, since another copy may be on screen after the waits.
        if (get().copy === copy) get().showEdited(kind)
      },

      async handleMakeSiblingsDisjoint() {
        const { copy } = get()
        const target = actedOn(get())
        if (isViewOnly(get())) return get().showViewOnlyNotice()
        if (!copy.projectId || target?.kind !== "Classes") return
        // A function because the tree is read again after loading; the node found before would
        // still be the old one.
        const findParent = () => findNode(get().classHierarchy, target.parentIri ?? "")
        let parent = findParent()
        if (parent?.isStale) {
          // A search has brought only its hits into the tree.
          const request = get().startRequest({ isEdit: true })
          await get().readClasses([parent.id])
          if (!request.isCurrent()) return
          parent = findParent()
          // A node that is still stale may lack children, and the statement would then leave out
          // siblings without saying so.
          if (parent?.isStale) return notifyUser("The sibling classes could not be loaded.", "error")
        }
        // The "load more" row sits among the children but is no class, so its id must not reach
        // the server. The selected class is taken out here and put first in `iris`.
        const others = parent?.children?.filter(({ id }) => id !== target.entity.id && id !== loadMoreId)
        if (!parent || !others?.length) return notifyUser("No siblings found for the selected class.")
        const iris = [target.entity.id, ...others.map(({ id }) => id)]
        const count = iris.length
        // 400 classes pass; 401 are refused, with 401 × 400 / 2 = 80,200 pairs named in the
        // warning.
        if (count > mostDisjoint) {
          const pairs = ((count * (count - 1)) / 2).toLocaleString("en")
          return notifyUser(
            `${count.toLocaleString("en")} sibling classes make ${pairs} pairs. This works for up to ${mostDisjoint} classes.`,
            "warning",
          )
        }

        // Handles its own failure because the dialog's callback does not wait for it; a rejection
        // would have nobody to catch it.
        async function makeDisjoint(): Promise<void> {
          try {
            await mutationService.makeSiblingsDisjoint(copy, iris)
          } catch (error) {
            console.error("[Dashboard] Failed to make siblings disjoint:", error)
            const text = "Failed to make siblings disjoint. See console for details."
            return notifyUser(apiErrorText(error, text), "error")
          }
          notifyUser(`Successfully made ${count} classes pairwise disjoint.`)
        }

        get().openDialog("confirm", {
          title: "Make Siblings Disjoint",
          message: `This will make ${count} sibling classes below "${parent.label}" pairwise disjoint. Continue?`,
          confirmLabel: "Confirm",
          isHarmless: true,
          isUndoable: true,
          // Sends the `iris` gathered before the question, so the number confirmed is the number
          // sent, even if the tree has changed since.
          onConfirm: () => void makeDisjoint(),
        })
      },
    }
  },
}
