import { Box, Braces, Diamond, MoveRight, Tag, Type } from "lucide-react"
import { type ComponentType, memo } from "react"
import type { EntityWord } from "../../protocol/entities.ts"
import { classNames } from "./classNames.ts"

interface EntityTypeLook {
  readonly name: string
  readonly icon: ComponentType<{ size?: number; strokeWidth?: number; className?: string }>
  /** Text colour; the tint is the same colour behind it, `fill` the full one. */
  readonly ink: string
  readonly tint: string
  readonly fill: string
}

/** The one sign and colour of each kind of entity, wherever it appears. */
export const entityTypeLooks: Readonly<Record<EntityWord, EntityTypeLook>> = {
  class: { name: "Class", icon: Box, ink: "text-class", tint: "bg-class/15", fill: "bg-class" },
  objectProperty: {
    name: "Object Property",
    icon: MoveRight,
    ink: "text-object-property",
    tint: "bg-object-property/15",
    fill: "bg-object-property",
  },
  dataProperty: {
    name: "Data Property",
    icon: Type,
    ink: "text-data-property",
    tint: "bg-data-property/15",
    fill: "bg-data-property",
  },
  annotationProperty: {
    name: "Annotation Property",
    icon: Tag,
    ink: "text-annotation-property",
    tint: "bg-annotation-property/15",
    fill: "bg-annotation-property",
  },
  datatype: {
    name: "Datatype",
    icon: Braces,
    ink: "text-datatype",
    tint: "bg-datatype/15",
    fill: "bg-datatype",
  },
  individual: {
    name: "Individual",
    icon: Diamond,
    ink: "text-individual",
    tint: "bg-individual/15",
    fill: "bg-individual",
  },
}

/** "mixed" for object and data properties together. */
export type EntityMark = EntityWord | "mixed"

interface EntityTypeIconProps {
  readonly type: EntityMark
  /** "md" where no text stands beside it. */
  readonly size?: "sm" | "md"
  readonly className?: string
}

/** Tells the kind of an entity, beside its name. */
export const EntityTypeIcon = memo(function EntityTypeIcon({
  type,
  size = "sm",
  className,
}: EntityTypeIconProps) {
  const types: readonly EntityWord[] = type === "mixed" ? ["objectProperty", "dataProperty"] : [type]
  return (
    <span
      title={type === "mixed" ? "Properties" : entityTypeLooks[type].name}
      aria-hidden
      className={classNames("inline-flex shrink-0", className)}
    >
      {types.map(type => {
        const { icon: Icon, ink } = entityTypeLooks[type]
        return <Icon key={type} size={size === "sm" ? 13 : 15} className={ink} />
      })}
    </span>
  )
})

interface EntityTypeBadgeProps {
  readonly type: EntityWord
  /** Beside the name of a whole page. */
  readonly isLarge?: boolean
  /** The class is defined by what it is equivalent to. */
  readonly isDefined?: boolean
  /** The class stands below several parents. */
  readonly isRepeated?: boolean
  readonly tooltip?: string
}

/** The sign on a tinted square, where entities stand in a tree or give a page its title. */
export const EntityTypeBadge = memo(function EntityTypeBadge(props: EntityTypeBadgeProps) {
  const { type, isLarge = false, isDefined = false, isRepeated = false, tooltip } = props
  const { name, icon: Icon, ink, tint, fill } = entityTypeLooks[type]
  return (
    <span
      title={tooltip ?? name}
      className={classNames(
        "flex shrink-0 items-center justify-center rounded-sm",
        isLarge ? "size-5" : "size-4",
        isDefined ? `text-surface ${fill}` : `${ink} ${tint}`,
        isRepeated && "outline-1 outline-offset-1 outline-class",
      )}
    >
      {isDefined ? (
        <span aria-hidden className="text-base leading-none font-bold">
          ≡
        </span>
      ) : (
        <Icon size={isLarge ? 13 : 11} strokeWidth={2.25} />
      )}
    </span>
  )
})
