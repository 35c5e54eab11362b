/*
 * Edits the display label and the local name of an entity while its namespace stays fixed. Both
 * fields are kept as typed, and the new IRI, its validity and whether anything changed are derived
 * from them on each render. A changed, valid IRI is looked up through useNewIri, and the result
 * can block saving or add advice. Submitting passes the IRI and the trimmed label to onSave by way
 * of useSubmission, which also supplies the running state and the failure shown at the bottom.
 */
import { useState } from "react"
import { isValidLocalName } from "../../protocol/ontologyNames.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { useSubmission } from "../editing/useSubmission.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import { splitIri, typedName } from "../ontology/newEntityName.ts"
import { Badge } from "../ui/Badge.tsx"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Field } from "../ui/Field.tsx"
import { Notice } from "../ui/Notice.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { EntityExists } from "./IriPreview.tsx"
import { useNewIri } from "./useNewIri.ts"

interface RenameEntityDialogProps {
  readonly onClose: () => void
  readonly currentIRI: string
  readonly currentLabel: string
  readonly copy?: OntologyCopy | undefined
  readonly kind: EntityKind
  /** When it returns a promise, the dialog stays until that succeeds. */
  readonly onSave: (iri: string, label: string) => void | Promise<void>
}

/** Edits an entity's label and the local name of its IRI. */
export const RenameEntityDialog = whileOpen(OpenDialog)

function OpenDialog({ onClose, currentIRI, currentLabel, copy, kind, onSave }: RenameEntityDialogProps) {
  const current = splitIri(currentIRI)
  // Both states take their starting value on mount only; a later change of currentLabel or
  // currentIRI would not reach the fields, though it would change what they are compared with.
  const [label, setLabel] = useState(currentLabel)
  const [typed, setTyped] = useState(current.localName)
  const { isRunning, failure, submit, lateAnswer } = useSubmission(onClose)

  // An untouched name skips typedName, because converting it could alter an existing name and make
  // a mere label edit look like a rename.
  const localName = typed === current.localName ? typed : typedName(typed)
  // Once the local name is back at its old value the original IRI is used as it stands, not put
  // together again from its parts.
  const newIri = localName === current.localName ? currentIRI : current.namespace + localName
  const isIriChanged = newIri !== currentIRI
  // Names that were given elsewhere may hold other characters; they can stay.
  const isValid = !isIriChanged || isValidLocalName(localName)
  // The empty string stands for having nothing to look up: the IRI is unchanged or its local name
  // is not valid.
  const answer = useNewIri({ copy, kind }, isIriChanged && isValid ? newIri : "")
  // While there is no answer the name counts as free, so a pending lookup does not disable the
  // button.
  const isTaken = isIriChanged && answer?.isTaken === true
  const isChanged = isIriChanged || label !== currentLabel
  // A label of spaces alone blocks saving, even when just the IRI was changed.
  const canSave = label.trim() !== "" && isValid && isChanged && !isTaken

  return (
    <DialogFrame
      lateAnswer={lateAnswer}
      title={
        <span className="flex items-center gap-2">
          Rename Entity <Badge>{entityKindLooks[kind].singular}</Badge>
        </span>
      }
      label="Rename Entity"
      width="small"
      onClose={onClose}
      onSubmit={() => {
        // The disabled button alone is not relied on: the form's submit handler tests canSave
        // itself.
        if (canSave) submit(() => onSave(newIri, label.trim()))
      }}
      footer={
        <>
          {isChanged && <span className="flex-1 text-sm text-muted">Unsaved changes</span>}
          <Button onClick={onClose}>Cancel</Button>
          <Button look="primary" type="submit" busy={isRunning} disabled={!canSave}>
            {isIriChanged ? "Rename Entity" : "Save Changes"}
          </Button>
        </>
      }
    >
      <Field label="Display Label (rdfs:label)">
        {field => (
          <TextInput
            {...field}
            autoFocus
            placeholder="Enter display label"
            value={label}
            onFocus={event => event.target.select()}
            onChange={event => setLabel(event.target.value)}
          />
        )}
      </Field>
      <Field
        label="Entity IRI"
        error={
          isTaken ? (
            <EntityExists iri={newIri} />
          ) : (
            localName !== "" &&
            !isValid &&
            "Local name can only contain letters, numbers, underscores, hyphens, and periods."
          )
        }
      >
        {field => (
          <TextInput
            {...field}
            mono
            placeholder="localName"
            value={typed}
            onChange={event => setTyped(event.target.value)}
          />
        )}
      </Field>
      <p className={classNames("text-sm break-all", isTaken ? "text-error" : "text-faint")}>
        Preview: <span className="font-mono">{newIri}</span>
      </p>
      {answer?.advice && <Notice tone="warning">{answer.advice}</Notice>}
      {failure && (
        <Notice tone="error" title="Rename Failed">
          {failure}
        </Notice>
      )}
    </DialogFrame>
  )
}
