import type { EntityWord } from "../../protocol/entities.ts"
import type { EntityKind } from "./entityItem.ts"

/** How a kind of entity reads wherever its tree or list appears; `entityTypeLooks` tells how it looks. */
interface EntityKindLook {
  readonly type: EntityWord
  readonly label: string
  readonly singular: string
  /** For whoever does not know the word yet. */
  readonly meaning: string
  /** Its entities stand in a tree and can be expanded. */
  readonly isTree: boolean
}

export const entityKindLooks: Readonly<Record<EntityKind, EntityKindLook>> = {
  Classes: { type: "class", label: "Classes", singular: "Class", meaning: "kinds of things", isTree: true },
  ObjectProperties: {
    type: "objectProperty",
    label: "Object properties",
    singular: "ObjectProperty",
    meaning: "relate two things",
    isTree: true,
  },
  DataProperties: {
    type: "dataProperty",
    label: "Data properties",
    singular: "DataProperty",
    meaning: "give a thing a value, such as a number",
    isTree: true,
  },
  AnnotationProperties: {
    type: "annotationProperty",
    label: "Annotation properties",
    singular: "AnnotationProperty",
    meaning: "say something for people to read",
    isTree: true,
  },
  Datatypes: {
    type: "datatype",
    label: "Datatypes",
    singular: "Datatype",
    meaning: "kinds of values",
    isTree: false,
  },
  Individuals: {
    type: "individual",
    label: "Individuals",
    singular: "Individual",
    meaning: "single things",
    isTree: false,
  },
}
