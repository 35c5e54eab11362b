/*
 * Asks for a new IRI for an entity and passes it to onSave. The typed text becomes newIri, which
 * serves both useNewIri, whose advice is displayed, and save. The advice is a warning that does
 * not hold up saving; an empty name does.
 */
import { useState } from "react"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { useSubmission } from "../editing/useSubmission.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import { typedName } from "../ontology/newEntityName.ts"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Field } from "../ui/Field.tsx"
import { IriInput } from "../ui/IriInput.tsx"
import { Notice } from "../ui/Notice.tsx"
import { useNewIri } from "./useNewIri.ts"

interface ChangeIriDialogProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  readonly currentIri: string
  readonly entityLabel?: string | undefined
  readonly copy?: OntologyCopy | undefined
  readonly kind: EntityKind
  readonly onSave: (newIri: string) => Promise<void>
}

/** Gives an entity another IRI, namespace included. */
export function ChangeIriDialog({ isOpen, ...rest }: ChangeIriDialogProps) {
  // The key mounts a new dialog when another entity comes, since the typed IRI is taken from
  // currentIri on mounting alone.
  return isOpen ? <OpenDialog key={rest.currentIri} {...rest} /> : null
}

function OpenDialog({
  onClose,
  currentIri,
  entityLabel,
  copy,
  kind,
  onSave,
}: Omit<ChangeIriDialogProps, "isOpen">) {
  const [typedIri, setTypedIri] = useState(currentIri)
  const [isMissing, setMissing] = useState(false)
  const { isRunning, failure, submit, forgetFailure, lateAnswer } = useSubmission(onClose)

  // The untouched IRI bypasses typedName, so it still counts as unchanged even where typedName
  // would write it differently.
  const newIri = typedIri === currentIri ? currentIri : typedName(typedIri)
  // An empty name is passed while nothing has changed, so the entity's own IRI is not put to the
  // check as a new one.
  const answer = useNewIri({ copy, kind }, newIri === currentIri ? "" : newIri)

  // An empty name shows the message and keeps the dialog open, an unchanged one closes it without
  // calling onSave, and any other is submitted.
  const save = () => {
    setMissing(newIri === "")
    if (newIri === currentIri) onClose()
    else if (newIri) submit(() => onSave(newIri))
  }

  return (
    <DialogFrame
      lateAnswer={lateAnswer}
      title={entityLabel ? `Change IRI: ${entityLabel}` : "Change IRI"}
      onClose={onClose}
      onSubmit={save}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button look="primary" type="submit" busy={isRunning}>
            {isRunning ? "Saving..." : "Change IRI"}
          </Button>
        </>
      }
    >
      <p className="text-muted">rename: updates this entity's IRI in every axiom that references it.</p>
      <Field label="Current IRI">{field => <IriInput {...field} readOnly value={currentIri} />}</Field>
      <Field label="New IRI" error={isMissing ? "IRI is required" : failure}>
        {field => (
          <IriInput
            {...field}
            autoFocus
            placeholder="http://example.org/ontology#Pizza"
            value={typedIri}
            onChange={event => {
              setTypedIri(event.target.value)
              // Both messages speak of the earlier text, so typing removes them.
              setMissing(false)
              forgetFailure()
            }}
          />
        )}
      </Field>
      {answer?.advice && <Notice tone="warning">{answer.advice}</Notice>}
    </DialogFrame>
  )
}
