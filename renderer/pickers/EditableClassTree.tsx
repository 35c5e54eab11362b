import { useState } from "react"
import type { EntityName } from "../../protocol/entities.ts"
import { mutationService } from "../editing/mutationService.ts"
import { useSubmission } from "../editing/useSubmission.ts"
import { useNameOf } from "../hierarchy/EntityNames.ts"
import { owlThing } from "../ontology/classItem.ts"
import { Button } from "../ui/Button.tsx"
import { Notice } from "../ui/Notice.tsx"
import { type ClassSource, ClassTreePicker } from "./ClassTreePicker.tsx"

interface EditableClassTreeProps extends ClassSource {
  readonly selected: EntityName | null
  readonly onSelect: (entity: EntityName) => void
  readonly onDeleted: (iri: string) => void
  readonly initialSearch?: string | undefined
}

/** A class tree in which classes are created and deleted while something else is being written. */
export function EditableClassTree({ selected, onSelect, onDeleted, ...source }: EditableClassTreeProps) {
  const { copy } = source
  const [deleted, setDeleted] = useState<EntityName | null>(null)
  const askToDelete = () => {
    if (selected?.id !== owlThing) setDeleted(selected)
  }
  return (
    <>
      {copy && deleted && (
        <DeleteQuestion
          key={deleted.id}
          entity={deleted}
          onDelete={async () => {
            await mutationService.deleteClasses(copy, [deleted.id], { [deleted.id]: deleted.label })
            onDeleted(deleted.id)
          }}
          onClose={() => setDeleted(null)}
        />
      )}
      <ClassTreePicker
        {...source}
        selected={selected}
        onSelect={onSelect}
        onAddClass={copy ? source.onAddClass : undefined}
        onDeleteClass={copy ? askToDelete : undefined}
      />
    </>
  )
}

function DeleteQuestion({
  entity,
  onDelete,
  onClose,
}: {
  readonly entity: EntityName
  readonly onDelete: () => Promise<void>
  readonly onClose: () => void
}) {
  const { isRunning, failure, submit } = useSubmission(onClose)
  const nameOf = useNameOf()
  return (
    <Notice
      tone={failure ? "error" : "warning"}
      title={`Delete "${nameOf(entity)}"?`}
      className="mx-2 mt-1"
      actions={
        <>
          <Button size="small" look="danger" autoFocus busy={isRunning} onClick={() => submit(onDelete)}>
            {isRunning ? "Deleting..." : "Delete"}
          </Button>
          <Button size="small" disabled={isRunning} onClick={onClose}>
            Cancel
          </Button>
        </>
      }
    >
      {failure}
    </Notice>
  )
}
