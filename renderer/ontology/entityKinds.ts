import type { EntityWord } from "../../protocol/entities.ts"
import type { EntityKind } from "./entityItem.ts"

/** How a kind of entity reads wherever its tree or list appears; `entityTypeLooks` tells how it looks. */
interface EntityKindLook {
  readonly type: EntityWord
  readonly label: string
  readonly singular: string
  /** Its entities stand in a tree and can be expanded. */
  readonly isTree: boolean
}

export const entityKindLooks: Readonly<Record<EntityKind, EntityKindLook>> = {
  Classes: { type: "class", label: "Classes", singular: "Class", isTree: true },
  ObjectProperties: {
    type: "objectProperty",
    label: "Object properties",
    singular: "ObjectProperty",
    isTree: true,
  },
  DataProperties: { type: "dataProperty", label: "Data properties", singular: "DataProperty", isTree: true },
  AnnotationProperties: {
    type: "annotationProperty",
    label: "Annotation properties",
    singular: "AnnotationProperty",
    isTree: true,
  },
  Datatypes: { type: "datatype", label: "Datatypes", singular: "Datatype", isTree: false },
  Individuals: { type: "individual", label: "Individuals", singular: "Individual", isTree: false },
}
