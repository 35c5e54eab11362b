import { Box, Braces, Diamond, MoveRight, Tag, Type } from "lucide-react"
import type { ComponentType } from "react"
import type { EntityKind } from "./entityItem.ts"

/** How a kind of entity looks and reads wherever it appears. */
interface EntityKindLook {
  readonly label: string
  readonly singular: string
  readonly icon: ComponentType<{ size?: number; strokeWidth?: number; className?: string }>
  /** Text colour; the tint is the same colour behind it. */
  readonly ink: string
  readonly tint: string
  /** Its entities stand in a tree and can be expanded. */
  readonly isTree: boolean
}

export const entityKindLooks: Readonly<Record<EntityKind, EntityKindLook>> = {
  Classes: {
    label: "Classes",
    singular: "Class",
    icon: Box,
    ink: "text-class",
    tint: "bg-class/15",
    isTree: true,
  },
  ObjectProperties: {
    label: "Object properties",
    singular: "ObjectProperty",
    icon: MoveRight,
    ink: "text-object-property",
    tint: "bg-object-property/15",
    isTree: true,
  },
  DataProperties: {
    label: "Data properties",
    singular: "DataProperty",
    icon: Type,
    ink: "text-data-property",
    tint: "bg-data-property/15",
    isTree: true,
  },
  AnnotationProperties: {
    label: "Annotation properties",
    singular: "AnnotationProperty",
    icon: Tag,
    ink: "text-annotation-property",
    tint: "bg-annotation-property/15",
    isTree: true,
  },
  Datatypes: {
    label: "Datatypes",
    singular: "Datatype",
    icon: Braces,
    ink: "text-datatype",
    tint: "bg-datatype/15",
    isTree: false,
  },
  Individuals: {
    label: "Individuals",
    singular: "Individual",
    icon: Diamond,
    ink: "text-individual",
    tint: "bg-individual/15",
    isTree: false,
  },
}
