/*
 * Turns a property type and a position in the hierarchy into the kind, title and parent box of
 * CreateEntityDialog. The position changes the title only; putting the property in its place is
 * left to the opener's onCreate.
 */
import { CreateEntityDialog, type CreateEntityDialogProps } from "./CreateEntityDialog.tsx"

interface CreatePropertyDialogProps extends CreateEntityDialogProps {
  readonly type: "root" | "subproperty" | "sibling"
  readonly parentLabel: string
  readonly propertyType?: "object" | "data" | "annotation"
}

/**
 * Keyed by propertyType; the name is used in the title of a root property only.
 */
const kinds = {
  object: { kind: "ObjectProperties", name: "Object Property" },
  data: { kind: "DataProperties", name: "Data Property" },
  annotation: { kind: "AnnotationProperties", name: "Annotation Property" },
} as const

export function CreatePropertyDialog({
  type,
  parentLabel,
  propertyType = "object",
  ...props
}: CreatePropertyDialogProps) {
  const { kind, name } = kinds[propertyType]
  // For "root" with "data" the title is "Create New Data Property"; the other two titles are the
  // same for every property type.
  const titles = {
    root: `Create New ${name}`,
    subproperty: "Create New Subproperty",
    sibling: "Create New Sibling Property",
  }
  return (
    <CreateEntityDialog
      {...props}
      kind={kind}
      title={titles[type]}
      placement={{
        heading: "Parent property",
        parentLabel,
        explanation: "New properties inherit placement from their parent in the hierarchy.",
      }}
      nameLabel="Property Name"
      namePlaceholder="Enter property name"
      previewPlaceholder="(auto-generated from ontology IRI + property name)"
      tip="Tip: Keep names short and descriptive. You can edit domain/range and characteristics after creation."
    />
  )
}
