/*
 * Creates a class or property from within another task and hands its IRI and label back to the
 * code that asked. One shared function does the work for three thin handlers, which differ in the
 * tree they search, the mutation they build and whether they touch the tree afterwards. Control
 * runs from finding the parent through naming, a check for a taken IRI and the mutation to the
 * notice. The request started before the first wait decides at the end whether the screen may
 * still be changed.
 */
import type { EntityName } from "../../../../protocol/entities.ts"
import type { MutationOp } from "../../../../protocol/mutations.ts"
import { notifyUser } from "../../../collaboration/notifyUser.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { creationHabits } from "../../../core/entityPreferences.tsx"
import { shortIriName } from "../../../core/iriNames.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { owlThing } from "../../../ontology/classItem.ts"
import type { EntityItem } from "../../../ontology/entityItem.ts"
import { addChild, findNode, findParentNode } from "../../../ontology/entityTree.ts"
import { nameEntity } from "../../../ontology/newEntityName.ts"
import { topDataProperty, topObjectProperty } from "../../../ontology/propertyItem.ts"
import { isViewOnly, viewOnlyMessage } from "../access.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { namingIn } from "../trees/heldEntities.ts"
import { annotationsOf, expanding } from "./creation.ts"

type InlinePlacement = "subclass" | "sibling"

/** Gives what was created. */
type CreateInline = (
  placement: InlinePlacement,
  referenceIri: string | null | undefined,
  name?: string,
  label?: string,
) => Promise<EntityName | undefined>

/**
 * Creates an entity in the middle of something else, such as a picker. A failure is shown and passed on, so that
 * the caller keeps what was typed.
 */
interface InlineCreationGroup {
  readonly operations: {
    readonly handleAddClassInline: CreateInline
    readonly handleAddObjectProperty: CreateInline
    readonly handleAddDataProperty: CreateInline
  }
}

/**
 * What differs by kind. `top` is the parent used when none is found, and the keys serve as the
 * type of `kind` and as words in messages.
 */
const kinds = {
  class: { a: "A class", top: owlThing, defaultName: "NewClass", tab: "Classes" },
  "object property": {
    a: "An object property",
    top: topObjectProperty,
    defaultName: "NewObjectProperty",
    tab: "ObjectProperties",
  },
  "data property": {
    a: "A data property",
    top: topDataProperty,
    defaultName: "NewDataProperty",
    tab: "DataProperties",
  },
} as const

export const inlineCreationGroup: ScreenGroup<InlineCreationGroup> = {
  operations: (set, get) => {
    // Resolves to undefined when nothing was attempted and rejects when an attempt failed, so
    // callers have to handle both. `tree` is the hierarchy as it stood at the call; the parent
    // lookup and the check for a taken IRI both use it.
    async function create(
      kind: keyof typeof kinds,
      tree: readonly EntityItem[],
      [placement, referenceIri, typedName, ownLabel]: Parameters<CreateInline>,
      creation: (iri: string, label: string, parent: string) => MutationOp,
      show?: (created: EntityName, parentIri: string) => void,
    ): Promise<EntityName | undefined> {
      const { a, top, defaultName, tab } = kinds[kind]
      if (!get().currentProjectId) return undefined
      if (isViewOnly(get())) {
        notifyUser(viewOnlyMessage, "error")
        return undefined
      }
      // `||` lets an empty name fall back to the default as well, not just a missing one.
      const name = typedName || defaultName
      // With X as reference, "subclass" gives X itself and "sibling" gives the parent of X in the
      // tree. Without a reference, or when no parent node is found, the value is falsy and `parent
      // || top` below puts the entity under the root.
      const parent =
        referenceIri && (placement === "subclass" ? referenceIri : findParentNode(tree, referenceIri)?.id)
      const { namesOntology } = creationHabits(get().savedEntityPreferences)
      const request = get().startRequest({ isEdit: true })
      let created: EntityName
      try {
        const { iri, label: named, advice } = await nameEntity(namingIn(get(), tab), name)
        const label = ownLabel || named
        // Thrown inside the `try`, so a taken IRI is logged, shown and passed on like a failed
        // mutation. The `reason` stays on the error for the caller to read.
        if (findNode(tree, iri))
          throw Object.assign(new Error(`${a} with IRI "${iri}" already exists.`), { reason: "taken" })
        // The entity and its annotations go in one call, after the IRI is settled, because both
        // need it.
        await mutationService.applyMutations(request.copy, [
          creation(iri, label, parent || top),
          ...annotationsOf(iri, {}, namesOntology && get().metadata?.ontologyIRI),
        ])
        if (advice) notifyUser(advice, "warning")
        created = { id: iri, label: label || shortIriName(iri) }
      } catch (error) {
        console.error(`[Dashboard] Failed to create ${kind}:`, error)
        notifyUser(apiErrorText(error, `Failed to create ${kind}. See console for details.`), "error")
        throw error
      }
      const title = kind.charAt(0).toUpperCase() + kind.slice(1)
      notifyUser(`${title} "${ownLabel || name}" created successfully!`)
      // The entity exists by now even if the user has moved on, so it is returned either way; just
      // the change to the tree is skipped.
      if (request.isCurrent()) show?.(created, parent || top)
      return created
    }

    return {
      // The new class enters the tree as a leaf, and its parent is expanded in the same `set`, so
      // there is no state in between with a hidden new node.
      handleAddClassInline: (...place) =>
        create(
          "class",
          get().classHierarchy,
          place,
          (iri, label, parent) => ({ type: "createClass", iri, label, parent }),
          (created, parentIri) =>
            set(model => ({
              classHierarchy: addChild(model.classHierarchy, parentIri, { ...created, hasChildren: false }),
              ...expanding(model, parentIri),
            })),
        ),

      handleAddObjectProperty: (...place) =>
        create("object property", get().objectPropertyHierarchy, place, (iri, label, parent) => ({
          type: "createObjectProperty",
          iri,
          label,
          parent,
        })),

      handleAddDataProperty: (...place) =>
        create("data property", get().dataPropertyHierarchy, place, (iri, label, parent) => ({
          type: "createDataProperty",
          iri,
          label,
          parent,
        })),
    }
  },
}
