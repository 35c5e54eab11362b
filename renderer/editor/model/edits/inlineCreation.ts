import { notifyUser } from "../../../collaboration/notifyUser.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { shortIriName } from "../../../core/iriNames.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { OWL_THING } from "../../../ontology/classItem.ts"
import type { EntityItem } from "../../../ontology/entityItem.ts"
import { addChild, findNode, findParentNode } from "../../../ontology/entityTree.ts"
import { entityLabelFromName, nameEntity } from "../../../ontology/newEntityName.ts"
import { TOP_DATA_PROPERTY, TOP_OBJECT_PROPERTY } from "../../../ontology/propertyItem.ts"
import { isViewOnly, viewOnlyMessage } from "../access.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { entityIriBase } from "../trees/heldEntities.ts"
import { expanding } from "./creation.ts"

type InlinePlacement = "subclass" | "sibling"

type CreateInline = (
  placement: InlinePlacement,
  referenceIri: string | null | undefined,
  name?: string,
) => Promise<void>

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

const kinds = {
  class: { a: "A class", top: OWL_THING, defaultName: "NewClass" },
  "object property": {
    a: "An object property",
    top: TOP_OBJECT_PROPERTY,
    defaultName: "NewObjectProperty",
  },
  "data property": { a: "A data property", top: TOP_DATA_PROPERTY, defaultName: "NewDataProperty" },
}

export const inlineCreationGroup: ScreenGroup<InlineCreationGroup> = {
  operations: (_set, get) => {
    async function create(
      kind: keyof typeof kinds,
      tree: readonly EntityItem[],
      [placement, referenceIri, typedName]: Parameters<CreateInline>,
      send: (projectId: string, iri: string, label: string, parentIri: string) => Promise<unknown>,
    ): Promise<void> {
      const { a, top, defaultName } = kinds[kind]
      const projectId = get().currentProjectId
      if (!projectId) return
      if (isViewOnly(get())) return notifyUser(viewOnlyMessage, "error")
      const name = typedName || defaultName
      const parent =
        referenceIri && (placement === "subclass" ? referenceIri : findParentNode(tree, referenceIri)?.id)
      try {
        const { iri, label } = nameEntity(entityIriBase(get()), name, get().entityPreferences)
        if (findNode(tree, iri))
          throw Object.assign(new Error(`${a} with IRI "${iri}" already exists.`), { reason: "taken" })
        await send(projectId, iri, label, parent || top)
      } catch (error) {
        console.error(`[Dashboard] Failed to create ${kind}:`, error)
        notifyUser(apiErrorText(error, `Failed to create ${kind}. See console for details.`), "error")
        throw error
      }
      const title = kind.charAt(0).toUpperCase() + kind.slice(1)
      notifyUser(`${title} "${name}" created successfully!`)
    }

    return {
      handleAddClassInline: (...place) =>
        create("class", get().classHierarchy, place, async (projectId, iri, label, parentIri) => {
          const request = get().startRequest()
          const stored = entityLabelFromName(label)
          await mutationService.applyMutations(projectId, [
            { type: "createClass", iri, label: stored, parent: parentIri },
          ])
          const node = { id: iri, label: label || shortIriName(iri), hasChildren: false }
          request.set(model => ({
            classHierarchy: addChild(model.classHierarchy, parentIri, node),
            ...expanding(model, parentIri),
          }))
        }),

      handleAddObjectProperty: (...place) =>
        create("object property", get().objectPropertyHierarchy, place, (projectId, iri, label, parent) =>
          mutationService.applyMutations(projectId, [{ type: "createObjectProperty", iri, label, parent }]),
        ),

      handleAddDataProperty: (...place) =>
        create("data property", get().dataPropertyHierarchy, place, (projectId, iri, label, parent) =>
          mutationService.applyMutations(projectId, [{ type: "createDataProperty", iri, label, parent }]),
        ),
    }
  },
}
