import type { EntityName } from "../../../../protocol/entities.ts"
import { defaultEntityPreferences, type EntityCreationPreferences } from "../../../core/entityPreferences.tsx"
import { shortenIri } from "../../../core/iriNames.ts"
import { owlThing } from "../../../ontology/classItem.ts"
import type { EntityItem, EntityKind } from "../../../ontology/entityItem.ts"
import { findNode, flattenTree } from "../../../ontology/entityTree.ts"
import { buildEntityIri, type Naming } from "../../../ontology/newEntityName.ts"
import type { EditorScreenModel } from "../types.ts"

/** The tree or list in which the screen holds each kind of entity. */
const held: Readonly<Record<EntityKind, (model: EditorScreenModel) => readonly EntityItem[]>> = {
  Classes: model => model.classHierarchy,
  ObjectProperties: model => model.objectPropertyHierarchy,
  DataProperties: model => model.dataPropertyHierarchy,
  AnnotationProperties: model => model.annotationPropertyHierarchy,
  Individuals: model => model.individuals,
  Datatypes: model => model.datatypes,
}

export function heldEntities(model: EditorScreenModel, kind: EntityKind): readonly EntityItem[] {
  return held[kind](model)
}

/** What is known of an entity that is loaded. */
export function heldEntity(model: EditorScreenModel, kind: EntityKind, id: string): EntityItem | undefined {
  return findNode(held[kind](model), id)
}

/** The selected entity with what its tree or list knows of it. */
export function selectedEntity(model: EditorScreenModel): EntityItem | null {
  const { selectedItem, entitiesTab } = model
  return selectedItem && (heldEntity(model, entitiesTab, selectedItem.id) ?? selectedItem)
}

/** Every entity of a kind that is loaded, once. */
export function entitiesOf(model: EditorScreenModel, kind: EntityKind): readonly EntityItem[] {
  const byId = new Map(flattenTree(held[kind](model)).map(entity => [entity.id, entity]))
  return [...byId.values()]
}

/** What a text calls an entity: by its IRI too where others of its kind have the same label. */
export function nameInText(model: EditorScreenModel, kind: EntityKind, { id, label }: EntityName): string {
  const isShared = entitiesOf(model, kind).some(other => other.id !== id && other.label === label)
  return isShared ? `${label} (${shortenIri(id, model.ontologyPrefixes)})` : label
}

/** The base of new IRIs: the ontology's own IRI, else the namespace of what it holds. */
export function entityIriBase(model: EditorScreenModel): string {
  if (model.metadata?.ontologyIRI) return model.metadata.ontologyIRI
  const candidates = [
    model.classHierarchy[0]?.children?.[0],
    model.objectPropertyHierarchy[0]?.children?.[0],
    model.dataPropertyHierarchy[0]?.children?.[0],
    model.individuals[0],
  ]
  const iri = candidates.find(entity => entity && entity.id !== owlThing)?.id ?? ""
  return iri.slice(0, Math.max(0, iri.lastIndexOf(iri.includes("#") ? "#" : "/")))
}

/** How new entities of a kind get their names here. */
export function namingIn(model: EditorScreenModel, kind: EntityKind): Naming {
  const preferences = preferencesIn(model)
  return { copy: model.copy, kind, base: entityIriBase(model), preferences }
}

/** With the usual pattern for IRIs in place of one of another ontology. The same each time: whoever shows them draws them once. */
const withUsualPattern = new WeakMap<EntityCreationPreferences, EntityCreationPreferences>()

function preferencesIn(model: EditorScreenModel): EntityCreationPreferences {
  const { entityPreferences: preferences } = model
  if (preferences.iriGenerationPattern !== "custom" || isPatternForHere(model)) return preferences
  const { iriGenerationPattern } = defaultEntityPreferences
  const usual = withUsualPattern.get(preferences) ?? { ...preferences, iriGenerationPattern }
  withUsualPattern.set(preferences, usual)
  return usual
}

function isPatternForHere(model: EditorScreenModel): boolean {
  const { customPattern, patternOntology } = model.entityPreferences
  if (customPattern.includes("{namespace}")) return true
  if (patternOntology) return patternOntology === model.currentProjectId
  // Nobody noted the ontology of older ones.
  const start = customPattern.trim().replace(/\{entity\}.*/, "")
  return Object.values(held).some(entities =>
    flattenTree(entities(model)).some(({ id }) => id.startsWith(start)),
  )
}

/** The namespace of new annotation properties; none without a base. */
export function ontologyNamespace(model: EditorScreenModel, base = entityIriBase(model)): string | undefined {
  const sample = base && buildEntityIri(base, "x", preferencesIn(model))
  return sample.endsWith("x") ? sample.slice(0, -1) : base && buildEntityIri(base, "x").slice(0, -1)
}
