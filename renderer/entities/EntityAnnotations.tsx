/*
 * Shows an entity's annotations in two forms that share their parts: a full section for a tab of
 * its own, and a foldable panel for a page that also holds a description. Both combine the same
 * add button with the same list, so view-only handling is alike in each.
 */
import { Plus } from "lucide-react"
import type { ReactNode } from "react"
import type { EntityRecord } from "../ontology/entityRecord.ts"
import { Button } from "../ui/Button.tsx"
import { AnnotationList } from "./AnnotationList.tsx"
import { CollapsiblePanel } from "./CollapsiblePanel.tsx"
import type { EntityEditorProps } from "./entityEditorProps.ts"

/**
 * Taken from the editor's own props, so an editor can spread what it received and add only the
 * entity.
 */
type EntityAnnotationsProps = Pick<
  EntityEditorProps,
  "onAddAnnotation" | "onEditAnnotation" | "onDeleteAnnotation" | "isViewOnly" | "onViewOnlyAction"
> & {
  readonly entity: EntityRecord
  /** What stands above the list, such as the reason why it may be incomplete. */
  readonly children?: ReactNode
}

/** An entity's annotations, with the way to a new one. */
export function EntityAnnotations(props: EntityAnnotationsProps) {
  // Notices passed as children stand between the button and the list, and appear even when there
  // is no list yet.
  return (
    <section aria-label="Annotations">
      <h2 className="sr-only">Annotations: {props.entity.label}</h2>
      <div className="px-2 py-1.5">
        <AddAnnotation {...props} />
      </div>
      {props.children}
      <KnownAnnotations {...props} />
    </section>
  )
}

/** The same above a description that stands on the same page. */
export function AnnotationsPanel(props: EntityAnnotationsProps) {
  // The button goes in as `actions`, beside the fold button and not inside it, so adding does not
  // fold the panel. Any `children` in the props are not shown in this form.
  return (
    <CollapsiblePanel title="Annotations" actions={<AddAnnotation {...props} />}>
      <KnownAnnotations {...props} />
    </CollapsiblePanel>
  )
}

/**
 * The button stays enabled in view-only mode: a click then runs `onViewOnlyAction`, or does
 * nothing where none was given.
 */
function AddAnnotation({ isViewOnly, onViewOnlyAction, onAddAnnotation }: EntityAnnotationsProps) {
  return (
    <Button
      size="small"
      look="quiet"
      title="Add annotation"
      icon={<Plus size={13} />}
      onClick={isViewOnly ? onViewOnlyAction : onAddAnnotation}
    >
      Add annotation
    </Button>
  )
}

function KnownAnnotations({
  entity,
  onDeleteAnnotation,
  onEditAnnotation,
  ...access
}: EntityAnnotationsProps) {
  // Annotations that are not known yet give no list at all; an empty array still reaches
  // `AnnotationList`.
  if (!entity.annotations) return null
  return (
    <AnnotationList
      annotations={entity.annotations}
      literals={entity.annotationLiterals}
      names={entity.annotationNames}
      onDelete={onDeleteAnnotation}
      onEdit={onEditAnnotation}
      isViewOnly={access.isViewOnly}
      onViewOnlyAction={access.onViewOnlyAction}
    />
  )
}
