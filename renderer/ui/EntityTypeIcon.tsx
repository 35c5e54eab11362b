import { classNames } from "./classNames.ts"

interface Look {
  readonly name: string
  readonly shape: string
}

const looks = {
  class: { name: "Class", shape: "rounded-full bg-class" },
  objectProperty: { name: "Object Property", shape: "bg-object-property" },
  dataProperty: { name: "Data Property", shape: "bg-data-property" },
  individual: { name: "Individual", shape: "rotate-45 scale-75 bg-individual" },
  datatype: { name: "Datatype", shape: "rounded-full bg-datatype" },
  annotationProperty: { name: "Annotation Property", shape: "bg-annotation-mark" },
  /** Object and data properties together. */
  mixed: { name: "Properties", shape: "" },
} satisfies Record<string, Look>

export type EntityMark = keyof typeof looks

/** The small mark that tells the kind of an entity. */
export function EntityTypeIcon({
  type,
  size = "sm",
}: {
  readonly type: EntityMark
  readonly size?: "sm" | "md"
}) {
  const look: Look | undefined = looks[type]
  const pixels = size === "sm" ? 10 : 12
  return (
    <span
      title={look?.name}
      aria-hidden
      style={{ width: pixels, height: pixels }}
      className={classNames("inline-flex shrink-0 gap-0.5", look ? look.shape : "rounded-full bg-faint")}
    >
      {type === "mixed" && (
        <>
          <i className="flex-1 bg-object-property" />
          <i className="flex-1 bg-data-property" />
        </>
      )}
    </span>
  )
}
