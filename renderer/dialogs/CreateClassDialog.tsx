/*
 * Sets up the general entity dialog for a class, as a subclass or a sibling. The type alters the
 * title and the heading above parentLabel, while the other properties pass through unchanged.
 * EditMode adds a footnote that tells where the new class will go.
 */
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { classNames } from "../ui/classNames.ts"
import { CreateEntityDialog, type CreateEntityDialogProps } from "./CreateEntityDialog.tsx"

interface CreateClassDialogProps extends CreateEntityDialogProps {
  /**
   * Affects wording alone; the caller's own properties have to see to it that the class lands in
   * the matching place.
   */
  readonly type: "subclass" | "sibling"
  /** The parent of a subclass, or the class beside which a sibling goes. */
  readonly parentLabel: string
  readonly isDraft?: boolean
}

export function CreateClassDialog({ type, parentLabel, isDraft = false, ...props }: CreateClassDialogProps) {
  const isSubclass = type === "subclass"
  return (
    <CreateEntityDialog
      {...props}
      kind="Classes"
      title={isSubclass ? "Create New Subclass" : "Create New Sibling Class"}
      placement={{
        heading: isSubclass ? "Parent class" : "Sibling of",
        parentLabel,
        explanation: "New classes inherit placement from their parent in the hierarchy.",
      }}
      nameLabel="Class Name"
      namePlaceholder="Enter class name"
      previewPlaceholder="(auto-generated from ontology IRI + class name)"
      tip="Tip: Keep names short and descriptive. You can edit descriptions and relationships after creation."
      footnote={<EditMode isPublic={!isDraft && !isDesktopApp()} />}
    />
  )
}

/**
 * The desktop app comes first: there isPublic is false and the local text appears, whether isDraft
 * is set or not. In the browser isDraft decides between the other two.
 */
function EditMode({ isPublic }: { readonly isPublic: boolean }) {
  return (
    <p className="flex items-center gap-1.5 text-sm text-muted">
      <span
        aria-hidden
        className={classNames("size-1.5 shrink-0 rounded-full", isPublic ? "bg-success" : "bg-field-line")}
      />
      {isDesktopApp()
        ? "Local Mode — Changes will be applied to your local ontology."
        : isPublic
          ? "Public Live — class will be applied to the shared ontology immediately."
          : "Private Draft — class will be saved to your draft until you publish."}
    </p>
  )
}
