import type { MutationOp } from "../../../../protocol/mutations.ts"
import { notifyUser } from "../../../collaboration/notifyUser.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import type { EntityCreationPreferences } from "../../../core/entityPreferences.tsx"
import { mutationService } from "../../../editing/mutationService.ts"
import { OWL_THING } from "../../../ontology/classItem.ts"
import type { EntityKind } from "../../../ontology/entityItem.ts"
import { addChild } from "../../../ontology/entityTree.ts"
import { entityLabelFromName, nameEntity } from "../../../ontology/newEntityName.ts"
import { TOP_DATA_PROPERTY, TOP_OBJECT_PROPERTY } from "../../../ontology/propertyItem.ts"
import { isViewOnly, viewOnlyMessage } from "../access.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { actedOn } from "../trees/actedOn.ts"
import { entityIriBase } from "../trees/heldEntities.ts"
import type { EditorScreenModel, OntologyMetadata } from "../types.ts"

/** What the dialogs for new entities do with the typed name. A failure carries the text that the dialog shows. */
export interface CreationGroup {
  readonly ofScreen: {
    /** What the dialog for the entity creation preferences shows again after it was cancelled. */
    readonly unsavedEntityPreferences: EntityCreationPreferences | null
  }
  readonly operations: {
    createEntityFromDialog(name: string): Promise<void>
    createObjectPropertyFromDialog(name: string): Promise<void>
    createDataPropertyFromDialog(name: string): Promise<void>
    createAnnotationPropertyFromDialog(name: string): Promise<void>
    createDatatypeFromDialog(name: string): Promise<void>
    createIndividualFromDialog(name: string): Promise<void>
    /** For the annotation dialogs, which need the property at once. */
    createAnnotationPropertyForDialog(iri: string, label: string): Promise<void>
  }
}

const propertyKinds = {
  ObjectProperty: {
    tab: "ObjectProperties",
    name: "property",
    top: TOP_OBJECT_PROPERTY,
    creation: "createObjectProperty",
    list: "objectProperties",
    tree: "objectPropertyHierarchy",
    count: "objectPropertyCount",
    created: "Property created successfully!",
  },
  DatatypeProperty: {
    tab: "DataProperties",
    name: "data property",
    top: TOP_DATA_PROPERTY,
    creation: "createDataProperty",
    list: "dataProperties",
    tree: "dataPropertyHierarchy",
    count: "dataPropertyCount",
    created: "Data property created successfully!",
  },
} as const

export const creationGroup: ScreenGroup<CreationGroup> = {
  ofScreen: { unsavedEntityPreferences: null },
  operations: (_set, get) => {
    /** Sends one new entity, then shows it. Gives its IRI, or null when another ontology is open by then. */
    async function create(
      kind: EntityKind,
      what: string,
      name: string,
      creation: (iri: string, label: string) => MutationOp,
      show: (model: EditorScreenModel, iri: string) => Partial<EditorScreenModel>,
    ): Promise<string | null> {
      const { currentProjectId: projectId, startRequest } = get()
      if (!projectId) throw new Error("No project loaded.")
      if (isViewOnly(get())) throw new Error(viewOnlyMessage)
      const { iri, label } = nameEntity(entityIriBase(get()), name, get().entityPreferences)
      const request = startRequest()
      try {
        await mutationService.applyMutations(projectId, [creation(iri, label)])
      } catch (error) {
        console.error(`[Dashboard] Failed to create ${what}:`, error)
        throw new Error(apiErrorText(error, `Failed to create ${what}. See console for details.`))
      }
      if (!request.set(model => show(model, iri))) return null
      get().showEdited(kind, { id: iri, label: name })
      return iri
    }

    async function createProperty(type: keyof typeof propertyKinds, name: string): Promise<void> {
      const kind = propertyKinds[type]
      const parentIri = get().dialogs.createProperty?.parentIri ?? kind.top
      const newIri = await create(
        kind.tab,
        kind.name,
        name,
        (iri, label) => ({ type: kind.creation, iri, label, parent: parentIri }),
        (model, iri) => {
          const property = { id: iri, label: name, type, children: [], hasChildren: false }
          return {
            [kind.list]: [...model[kind.list], property],
            [kind.tree]: addChild(model[kind.tree], parentIri, property),
            ...expanding(model, parentIri),
            ...counted(model, kind.count),
          }
        },
      )
      if (newIri) notifyUser(kind.created)
    }

    return {
      async createEntityFromDialog(name) {
        const parentIri = get().dialogs.createClass?.parentIri ?? OWL_THING
        const newIri = await create(
          "Classes",
          "entity",
          name,
          (iri, label) => ({
            type: "createClass",
            iri,
            label: entityLabelFromName(label),
            parent: parentIri,
          }),
          (model, iri) => ({
            classHierarchy: addChild(model.classHierarchy, parentIri, {
              id: iri,
              label: name,
              hasChildren: false,
            }),
            ...expanding(model, parentIri),
            ...counted(model, "classCount"),
          }),
        )
        if (newIri) notifyUser("Class created successfully!")
      },

      createObjectPropertyFromDialog: name => createProperty("ObjectProperty", name),
      createDataPropertyFromDialog: name => createProperty("DatatypeProperty", name),

      async createAnnotationPropertyFromDialog(name) {
        const superIri = get().dialogs.createProperty?.parentIri ?? undefined
        const newIri = await create(
          "AnnotationProperties",
          "annotation property",
          name,
          (iri, label) => ({ type: "createAnnotationProperty", iri, label, parent: superIri }),
          model => ({
            ...(superIri && expanding(model, superIri)),
            ...counted(model, "annotationPropertyCount"),
          }),
        )
        if (newIri) notifyUser("Annotation property created successfully!")
      },

      async createDatatypeFromDialog(name) {
        const newIri = await create(
          "Datatypes",
          "datatype",
          name,
          (iri, label) => ({ type: "createDatatype", iri, label }),
          ({ datatypes }, iri) => ({ datatypes: [...datatypes, { id: iri, label: name }] }),
        )
        if (newIri) notifyUser("Datatype created successfully!")
      },

      async createIndividualFromDialog(name) {
        const target = actedOn(get())
        const classIri = target?.kind === "Classes" ? target.entity.id : OWL_THING
        const newIri = await create(
          "Individuals",
          "individual",
          name,
          (iri, label) => ({ type: "createIndividual", iri, label, classIri }),
          (model, iri) => ({
            individuals: [...model.individuals, { id: iri, label: name, iri, types: [classIri] }],
            selectedInstance: { id: iri, label: name },
            ...counted(model, "individualCount"),
          }),
        )
        if (newIri) notifyUser(`Individual "${name}" created successfully!`)
      },

      async createAnnotationPropertyForDialog(iri, label) {
        const { currentProjectId: projectId } = get()
        if (!projectId) return
        if (isViewOnly(get())) throw new Error(viewOnlyMessage)
        await mutationService.applyMutations(projectId, [{ type: "createAnnotationProperty", iri, label }])
        // The property is there, whatever becomes of the list.
        await get()
          .refreshAnnotationProperties()
          .catch(error => console.error("[Dashboard] Could not read the annotation properties:", error))
      },
    }
  },
}

export function expanding({ expandedNodes }: EditorScreenModel, id: string): Partial<EditorScreenModel> {
  return expandedNodes.includes(id) ? {} : { expandedNodes: [...expandedNodes, id] }
}

/** The metadata with another number of some kind of entity. */
export function counted(
  { metadata }: EditorScreenModel,
  name: CountName,
  change = 1,
): Partial<EditorScreenModel> {
  return metadata ? { metadata: { ...metadata, [name]: Math.max(0, (metadata[name] ?? 0) + change) } } : {}
}

export type CountName = keyof Pick<
  OntologyMetadata,
  "classCount" | "objectPropertyCount" | "dataPropertyCount" | "annotationPropertyCount" | "individualCount"
>
