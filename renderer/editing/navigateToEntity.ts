import { type EntityNavigation, firePageEvent } from "../../protocol/pageEvents.ts"

/** Asks the editor screen to show an entity; without a project, one of the open project. */
export function navigateToEntity(request: EntityNavigation): void {
  firePageEvent("collaboration:navigate-to-entity", request)
}

const tabsByWord = [
  ["individual", "Individuals"],
  ["objectproperty", "ObjectProperties"],
  ["object_property", "ObjectProperties"],
  ["dataproperty", "DataProperties"],
  ["data_property", "DataProperties"],
  ["datatypeproperty", "DataProperties"],
  ["annotationproperty", "AnnotationProperties"],
  ["annotation_property", "AnnotationProperties"],
  ["datatype", "Datatypes"],
] as const

type EntityTab = (typeof tabsByWord)[number][1] | "Classes"

/** The editor's tab for an entity, from whatever names its kind. */
export function entityTabForChange(entityType = "", changeType = ""): EntityTab {
  const text = `${entityType} ${changeType}`.toLowerCase()
  return tabsByWord.find(([word]) => text.includes(word))?.[1] ?? "Classes"
}
