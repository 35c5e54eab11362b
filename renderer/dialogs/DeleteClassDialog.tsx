/*
 * Confirms the deletion of a class and lets the user take its descendants along. On opening it
 * fetches the descendants; until they have come, hasSubclasses decides whether the choice is
 * shown. Deleting the class alone is possible at once, but the wider choice stays disabled until a
 * complete list is there. The confirmed choice goes to onConfirm through useSubmission, together
 * with that list.
 */
import { useEffect, useRef, useState } from "react"
import { useSubmission } from "../editing/useSubmission.ts"
import { Button } from "../ui/Button.tsx"
import { CheckBox } from "../ui/CheckBox.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Notice } from "../ui/Notice.tsx"

/** The asserted descendant classes of a class; truncated when the server stopped collecting them. */
export interface ClassDescendants {
  readonly iris: readonly string[]
  /**
   * When true, iris is incomplete, and the dialog does not offer to delete by it.
   */
  readonly truncated: boolean
}

interface DeleteClassDialogProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  /** When it returns a promise, the dialog stays until that succeeds. */
  readonly onConfirm: (withDescendants: boolean, descendants: readonly string[]) => unknown
  /** The class's display name. */
  readonly label: string
  /** As far as the page knows, until the descendants have come. */
  readonly hasSubclasses?: boolean
  readonly fetchDescendants: () => Promise<ClassDescendants>
}

/** Asks whether a class goes alone or with everything below it. */
export function DeleteClassDialog({ isOpen, ...rest }: DeleteClassDialogProps) {
  // The key gives every class a dialog of its own, so that no answer meant for another one arrives in it.
  return isOpen ? <OpenDeleteClassDialog key={rest.label} {...rest} /> : null
}

function OpenDeleteClassDialog({
  onClose,
  onConfirm,
  label,
  hasSubclasses = true,
  fetchDescendants,
}: Omit<DeleteClassDialogProps, "isOpen">) {
  // Either the fetched result or one of two words for having none; typeof "object" tells them
  // apart below.
  const [descendants, setDescendants] = useState<ClassDescendants | "checking" | "failed">("checking")
  const [withDescendants, setWithDescendants] = useState(false)
  const { isRunning, failure, lateAnswer, submit } = useSubmission(onClose)
  // Keeps the function of the first render, so that an opener passing a new one each time does not
  // start another fetch.
  const fetchOnce = useRef(fetchDescendants)

  useEffect(() => {
    // Set to false on cleanup, so an answer that comes after the dialog has gone is dropped.
    let isCurrent = true
    const settle = (result: ClassDescendants | "failed") => {
      if (isCurrent) setDescendants(result)
    }
    // A rejected fetch becomes the state "failed" instead of an unhandled rejection.
    fetchOnce.current().then(settle, () => settle("failed"))
    return () => {
      isCurrent = false
    }
  }, [])

  // The full list, or null while checking, after a failure and when truncated. Null disables the
  // second radio button, so withDescendants cannot be turned on without a full list.
  const known = typeof descendants === "object" && !descendants.truncated ? descendants.iris : null
  // An empty list gives 0 !== 0, so the choice disappears. Null gives undefined !== 0, which is
  // true: after a failure the choice stays, and its label tells why the second option is disabled.
  const isChoice = descendants === "checking" ? hasSubclasses : known?.length !== 0
  return (
    <DialogFrame
      title={`Delete ${label}`}
      role="alertdialog"
      lateAnswer={lateAnswer}
      width="small"
      hasCross={false}
      onClose={onClose}
      onSubmit={() => submit(() => onConfirm(withDescendants, known ?? []))}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button type="submit" autoFocus look="danger" busy={isRunning}>
            Delete
          </Button>
        </>
      }
    >
      <p className="wrap-break-word text-muted">
        Delete {label}? All references to {label} will be removed from the ontology.
      </p>
      {isChoice && (
        <div role="radiogroup" aria-label="What to delete" className="flex flex-col gap-2">
          <CheckBox
            type="radio"
            name="delete-class"
            label={`Delete ${label} only`}
            hint="Its subclasses stay. Those without another parent move to the top of the tree."
            checked={!withDescendants}
            onChange={() => setWithDescendants(false)}
          />
          <CheckBox
            type="radio"
            name="delete-class"
            label={`Delete ${label} and asserted descendant classes${describe(descendants)}`}
            disabled={!known}
            checked={withDescendants}
            onChange={() => setWithDescendants(true)}
            className={known ? "" : "cursor-not-allowed"}
          />
        </div>
      )}
      {failure && <Notice tone="error">{failure}</Notice>}
    </DialogFrame>
  )
}

/**
 * The ending of the second option's label, which also explains why that option is disabled.
 */
function describe(descendants: ClassDescendants | "checking" | "failed"): string {
  if (descendants === "checking") return " (checking for descendants…)"
  if (descendants === "failed")
    return " — its descendants could not be fetched, so they cannot be deleted with it"
  if (descendants.truncated) {
    return " — too many descendants to delete safely here; delete some children individually first"
  }
  // Three descendants give " (3 found)". With none, the choice is not shown at all.
  return descendants.iris.length > 0 ? ` (${descendants.iris.length} found)` : ""
}
