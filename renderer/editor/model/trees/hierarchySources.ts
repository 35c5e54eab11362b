import type { ReasonerType } from "../../../../protocol/routes/reasoning.ts"
import type { PlacedClass } from "../../../../protocol/routes/search.ts"
import { normalizeReasonerType } from "../../../editing/reasoning/reasoners.ts"
import { placeClasses } from "../../../ontology/classTree.ts"
import type { EntityItem, EntityKind } from "../../../ontology/entityItem.ts"
import type { HierarchyViewMode } from "../../../ontology/HierarchyNode.ts"
import type { EditorScreenModel } from "../types.ts"

/** Which tree or list the screen shows for each kind of entity. */

/** What a reasoner has to fill is shown inferred only then; of the others it says nothing, so their lists are those asserted. */
const sources: Readonly<
  Record<
    EntityKind,
    {
      readonly asserted: (model: EditorScreenModel) => readonly EntityItem[]
      readonly inferred: (model: EditorScreenModel) => readonly EntityItem[]
      readonly needsReasoner: boolean
    }
  >
> = {
  Classes: {
    asserted: model => model.classHierarchy,
    inferred: model => model.inferredClassHierarchy,
    needsReasoner: true,
  },
  ObjectProperties: {
    asserted: model => model.objectPropertyHierarchy,
    inferred: model => model.inferredObjectPropertyHierarchy,
    needsReasoner: true,
  },
  DataProperties: {
    asserted: model => model.dataPropertyHierarchy,
    inferred: model => model.inferredDataPropertyHierarchy,
    needsReasoner: true,
  },
  AnnotationProperties: {
    asserted: model =>
      model.annotationPropertyHierarchy.length > 0
        ? model.annotationPropertyHierarchy
        : model.annotationProperties,
    inferred: model => model.inferredAnnotationPropertyHierarchy,
    needsReasoner: false,
  },
  Individuals: {
    asserted: model => model.individuals,
    inferred: model => model.inferredIndividuals,
    needsReasoner: true,
  },
  Datatypes: {
    asserted: model => model.datatypes,
    inferred: model => model.inferredDatatypes,
    needsReasoner: false,
  },
}

export function viewModeOf(model: EditorScreenModel, kind = model.entitiesTab): HierarchyViewMode {
  return model.hierarchyViewModes[kind]
}

function shownSource(model: EditorScreenModel, kind: EntityKind): readonly EntityItem[] {
  const { asserted, inferred, needsReasoner } = sources[kind]
  if (viewModeOf(model, kind) === "asserted") return asserted(model)
  const nodes = inferred(model)
  return nodes.length > 0 || needsReasoner ? nodes : asserted(model)
}

/** Whose class tree is shown; undefined for the asserted one and for everything else. */
export function shownReasoner(model: EditorScreenModel): ReasonerType | undefined {
  return model.entitiesTab === "Classes" && viewModeOf(model) === "inferred"
    ? normalizeReasonerType(model.selectedReasoner)
    : undefined
}

/** Puts classes into the shown tree that it has not loaded, with those that lead to them. */
export function withClasses(
  model: EditorScreenModel,
  classes: readonly PlacedClass[],
): Partial<EditorScreenModel> {
  const { classHierarchy, inferredClassHierarchy, instanceCounts } = model
  return shownReasoner(model)
    ? { inferredClassHierarchy: placeClasses(inferredClassHierarchy, classes, instanceCounts) }
    : { classHierarchy: placeClasses(classHierarchy, classes, instanceCounts) }
}

/** What the hierarchy panel filters and shows. */
export function sourceData(model: EditorScreenModel): readonly EntityItem[] {
  return shownSource(model, model.entitiesTab)
}
