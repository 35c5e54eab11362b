/*
 * Turns a name typed in a dialog into mutations and then into a change of the screen model. The
 * operations that take a name describe their entity and hand it to one shared routine, which
 * checks that editing is possible, obtains an IRI, sends the creation together with its
 * annotations, and touches the model only after the answer. Where the entity belongs comes from
 * the open dialog or from what is acted on, and is read before anything is awaited, so a later
 * selection cannot move it. The one operation that gets a ready IRI goes around that routine and
 * has the list of annotation properties read again.
 */
import type { EntityName } from "../../../../protocol/entities.ts"
import type { MutationOp } from "../../../../protocol/mutations.ts"
import { notifyUser } from "../../../collaboration/notifyUser.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { creationHabits, type EntityCreationPreferences } from "../../../core/entityPreferences.tsx"
import { isFullIri, standardPrefixes } from "../../../core/iriNames.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { owlThing } from "../../../ontology/classItem.ts"
import type { EntityKind } from "../../../ontology/entityItem.ts"
import { addChild } from "../../../ontology/entityTree.ts"
import { type NewAnnotations, nameEntity } from "../../../ontology/newEntityName.ts"
import { topDataProperty, topObjectProperty } from "../../../ontology/propertyItem.ts"
import { isViewOnly, viewOnlyMessage } from "../access.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { actedOn } from "../trees/actedOn.ts"
import { heldEntity, namingIn } from "../trees/heldEntities.ts"
import type { EditorScreenModel } from "../types.ts"

/** What the dialogs for new entities do with the typed name. A failure carries the text that the dialog shows. */
interface CreationGroup {
  readonly ofScreen: {
    /** What the dialog for the entity creation preferences shows again after it was cancelled. */
    readonly unsavedEntityPreferences: EntityCreationPreferences | null
  }
  readonly operations: {
    readonly createEntityFromDialog: CreateFromDialog
    readonly createObjectPropertyFromDialog: CreateFromDialog
    readonly createDataPropertyFromDialog: CreateFromDialog
    readonly createAnnotationPropertyFromDialog: CreateFromDialog
    readonly createDatatypeFromDialog: CreateFromDialog
    readonly createIndividualFromDialog: CreateFromDialog
    /** For the annotation dialogs, which need the property at once. */
    createAnnotationPropertyForDialog(iri: string, label: string): Promise<void>
  }
}

type CreateFromDialog = (name: string, annotations?: NewAnnotations) => Promise<void>

/**
 * One routine serves both kinds by looking up their differences here. Because of `as const` the
 * values of `list` and `tree` stay literal types and can be used as keys of the model.
 */
const propertyKinds = {
  ObjectProperty: {
    tab: "ObjectProperties",
    name: "property",
    top: topObjectProperty,
    creation: "createObjectProperty",
    list: "objectProperties",
    tree: "objectPropertyHierarchy",
    created: "Property created successfully!",
  },
  DatatypeProperty: {
    tab: "DataProperties",
    name: "data property",
    top: topDataProperty,
    creation: "createDataProperty",
    list: "dataProperties",
    tree: "dataPropertyHierarchy",
    created: "Data property created successfully!",
  },
} as const

interface NewEntity {
  readonly kind: EntityKind
  /** For the reason of a failure. */
  readonly what: string
  readonly name: string
  readonly annotations: NewAnnotations | undefined
  /** What it stands below. */
  readonly parentIri?: string | undefined
  /**
   * Called once the IRI is settled. The parent or class is already fixed in the closure by then.
   */
  readonly creation: (iri: string, label: string) => MutationOp
  /**
   * Gets the model as it is when the answer arrives. Without it nothing is inserted, but expanding
   * the parent, the selection and the notice still follow.
   */
  readonly show?: (model: EditorScreenModel, created: EntityName) => Partial<EditorScreenModel>
  readonly notice: string
}

export const creationGroup: ScreenGroup<CreationGroup> = {
  ofScreen: { unsavedEntityPreferences: null },
  operations: (set, get) => {
    /** Sends one new entity, then shows it, unless another ontology is open by then. */
    async function create({ kind, what, name, parentIri, ...entity }: NewEntity): Promise<void> {
      const { currentProjectId, startRequest } = get()
      if (!currentProjectId) throw new Error("No project loaded.")
      if (isViewOnly(get())) throw new Error(viewOnlyMessage)
      // A label of blanks counts as none: trim leaves an empty string, which both `||` below pass
      // over.
      const ownLabel = entity.annotations?.label?.trim()
      const habits = creationHabits(get().savedEntityPreferences)
      // Started before the first await, which ties the request to the ontology in which the name
      // was typed. Sending uses its copy and showing uses its set.
      const request = startRequest({ isEdit: true })
      let created: EntityName
      try {
        // Naming stands inside the try, so a failure there is logged and worded for the dialog
        // like a refused mutation.
        const { iri, label } = await nameEntity(namingIn(get(), kind), name)
        // Without an own label the row shows the typed name, while the mutation carries the label
        // that nameEntity returned. With an own label " Rossa " both get "Rossa".
        created = { id: iri, label: ownLabel || name }
        await mutationService.applyMutations(request.copy, [
          entity.creation(iri, ownLabel || label),
          ...annotationsOf(iri, entity.annotations, habits.namesOntology && get().metadata?.ontologyIRI),
        ])
      } catch (error) {
        console.error(`[Dashboard] Failed to create ${what}:`, error)
        throw new Error(apiErrorText(error, `Failed to create ${what}. See console for details.`))
      }
      // Working on the current model keeps what changed while the request was under way. Spreading
      // false, undefined or an empty string adds nothing, and that is how each part is skipped.
      const isShown = request.set(model => ({
        // After a lost answer the live connection may have told of it already.
        ...(!heldEntity(model, kind, created.id) && entity.show?.(model, created)),
        ...(parentIri && habits.expandsParent && expanding(model, parentIri)),
      }))
      // The entity has been created by now, so this is no failure. The promise resolves without a
      // notice or a selection.
      if (!isShown) return
      get().showEdited(kind)
      // Somebody who has gone to another tab in the meantime keeps the selection made there.
      if (habits.selectsNew && get().entitiesTab === kind)
        set({ selectedItem: { ...created, parentIri: parentIri ?? null } })
      notifyUser(entity.notice)
    }

    function createProperty(
      type: keyof typeof propertyKinds,
      ...[name, annotations]: Parameters<CreateFromDialog>
    ): Promise<void> {
      const kind = propertyKinds[type]
      // No open dialog, or a dialog with a null parent, puts the property below the top property,
      // so the mutation always names a parent.
      const parentIri = get().dialogs.createProperty?.parentIri ?? kind.top
      return create({
        kind: kind.tab,
        what: kind.name,
        name,
        annotations,
        parentIri,
        creation: (iri, label) => ({ type: kind.creation, iri, label, parent: parentIri }),
        // Flat list and tree are changed in one step, since updating just one would leave the two
        // disagreeing.
        show(model, created) {
          const property = { ...created, type, children: [], hasChildren: false }
          return {
            [kind.list]: [...model[kind.list], property],
            [kind.tree]: addChild(model[kind.tree], parentIri, property),
          }
        },
        notice: kind.created,
      })
    }

    return {
      createEntityFromDialog(name, annotations) {
        const parentIri = get().dialogs.createClass?.parentIri ?? owlThing
        return create({
          kind: "Classes",
          what: "entity",
          name,
          annotations,
          parentIri,
          creation: (iri, label) => ({ type: "createClass", iri, label, parent: parentIri }),
          show: (model, created) => ({
            classHierarchy: addChild(model.classHierarchy, parentIri, { ...created, hasChildren: false }),
          }),
          notice: "Class created successfully!",
        })
      },

      createObjectPropertyFromDialog: (...typed) => createProperty("ObjectProperty", ...typed),
      createDataPropertyFromDialog: (...typed) => createProperty("DatatypeProperty", ...typed),

      createAnnotationPropertyFromDialog(name, annotations) {
        // Null becomes undefined here: a property at the root is sent without a parent, and no
        // node is expanded for it.
        const parentIri = get().dialogs.createProperty?.parentIri ?? undefined
        return create({
          kind: "AnnotationProperties",
          what: "annotation property",
          name,
          annotations,
          parentIri,
          creation: (iri, label) => ({ type: "createAnnotationProperty", iri, label, parent: parentIri }),
          notice: "Annotation property created successfully!",
        })
      },

      createDatatypeFromDialog: (name, annotations) =>
        create({
          kind: "Datatypes",
          what: "datatype",
          name,
          annotations,
          creation: (iri, label) => ({ type: "createDatatype", iri, label }),
          show: ({ datatypes }, created) => ({ datatypes: [...datatypes, created] }),
          notice: "Datatype created successfully!",
        }),

      createIndividualFromDialog(name, annotations) {
        const target = actedOn(get())
        // The new individual gets the class that is acted on as its type. If a property is acted
        // on, or nothing, it becomes an individual of owl:Thing.
        const classIri = target?.kind === "Classes" ? target.entity.id : owlThing
        return create({
          kind: "Individuals",
          what: "individual",
          name,
          annotations,
          creation: (iri, label) => ({ type: "createIndividual", iri, label, classIri }),
          show: (model, created) => ({
            individuals: [...model.individuals, { ...created, iri: created.id, types: [classIri] }],
            selectedInstance: created,
          }),
          notice: `Individual "${name}" created successfully!`,
        })
      },

      async createAnnotationPropertyForDialog(iri, label) {
        const { currentProjectId, copy } = get()
        // Resolves without doing anything when no project is open, where the shared routine would
        // throw.
        if (!currentProjectId) return
        if (isViewOnly(get())) throw new Error(viewOnlyMessage)
        // A failure here reaches the dialog as it is, whereas one from reading the list again is
        // merely logged.
        await mutationService.applyMutations(copy, [{ type: "createAnnotationProperty", iri, label }])
        // The property is there, whatever becomes of the list.
        await get()
          .refreshAnnotationProperties()
          .catch(error => console.error("[Dashboard] Could not read the annotation properties:", error))
      },
    }
  },
}

/** What was typed about a new entity, and by which ontology it is defined. */
export function annotationsOf(
  iri: string,
  { comment, seeAlso }: NewAnnotations = {},
  ontologyIri?: string | false,
): readonly MutationOp[] {
  // The keys double as local names: `comment` is written as the rdfs prefix plus "comment", so
  // renaming a key changes the property. The label is left out because it travels with the
  // creation itself.
  const values = { comment, seeAlso, isDefinedBy: ontologyIri || undefined }
  return Object.entries(values).flatMap(([name, text]): MutationOp[] => {
    const value = text?.trim()
    if (!value) return []
    // An ontology IRI is always typed as xsd:anyURI, a seeAlso only if it passes isFullIri. A
    // comment keeps the empty datatype even when its text is an IRI.
    const isIri = name === "isDefinedBy" || (name === "seeAlso" && isFullIri(value))
    const datatype = isIri ? "xsd:anyURI" : ""
    return [{ type: "addAnnotation", iri, property: standardPrefixes.rdfs + name, value, datatype }]
  })
}

/**
 * Gives an empty change for a node that is open already, so no id is listed twice: ["a"] with "b"
 * becomes ["a", "b"], with "a" it stays untouched.
 */
export function expanding({ expandedNodes }: EditorScreenModel, id: string): Partial<EditorScreenModel> {
  return expandedNodes.includes(id) ? {} : { expandedNodes: [...expandedNodes, id] }
}
