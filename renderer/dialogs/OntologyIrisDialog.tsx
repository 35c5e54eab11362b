/*
 * Edits the IRI of an ontology and the optional IRI of its version. Both texts live in local state
 * and reach onSave trimmed, by way of useSubmission. Each render also asks beginningIn how the
 * IRIs of new entities would begin under the typed ontology IRI, and a note shows the result if
 * there is one.
 */
import { Globe } from "lucide-react"
import { useState } from "react"
import { useSubmission } from "../editing/useSubmission.ts"
import { defaultBaseIri } from "../ontology/newEntityName.ts"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Field } from "../ui/Field.tsx"
import { IriInput } from "../ui/IriInput.tsx"
import { Notice } from "../ui/Notice.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"

interface OntologyIrisDialogProps {
  readonly onClose: () => void
  readonly initialOntologyIri: string
  readonly initialVersionIri: string
  /** How the IRIs of new entities begin in an ontology that is called so. */
  readonly beginningIn: (ontologyIri: string) => string | undefined
  /**
   * Gets both values trimmed; versionIri is "" when its field is left blank.
   */
  readonly onSave: (ontologyIri: string, versionIri: string) => Promise<void>
}

/** Names an ontology and its version. */
export const OntologyIrisDialog = whileOpen(OpenDialog)

/**
 * Passed to whileOpen above its own declaration, which works because function declarations are
 * hoisted. As a const arrow function it would throw while the module loads.
 */
function OpenDialog({
  onClose,
  initialOntologyIri,
  initialVersionIri,
  beginningIn,
  onSave,
}: OntologyIrisDialogProps) {
  // The props only seed the two states, so a new render of the caller does not replace what the
  // user is typing.
  const [ontologyIri, setOntologyIri] = useState(initialOntologyIri)
  const [versionIri, setVersionIri] = useState(initialVersionIri)
  const { isRunning, failure, submit, lateAnswer } = useSubmission(onClose)
  // Guards the button as well as onSubmit. Only the ontology IRI is required: " " trims to "" and
  // blocks saving, whereas a blank version IRI does not.
  const canSave = ontologyIri.trim() !== ""
  // Trimmed in the same way as for saving, so that the note refers to the IRI that onSave would
  // get.
  const beginning = beginningIn(ontologyIri.trim())
  return (
    <DialogFrame
      lateAnswer={lateAnswer}
      title="Edit Ontology IRIs"
      icon={<Globe size={16} className="mt-0.5 text-accent" />}
      onClose={onClose}
      onSubmit={() => canSave && submit(() => onSave(ontologyIri.trim(), versionIri.trim()))}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button look="primary" type="submit" busy={isRunning} disabled={!canSave}>
            {isRunning ? "Saving..." : "OK"}
          </Button>
        </>
      }
    >
      <Field label="Ontology IRI" hint="The unique identifier for this ontology.">
        {field => (
          <IriInput
            {...field}
            autoFocus
            placeholder={defaultBaseIri}
            value={ontologyIri}
            onChange={event => setOntologyIri(event.target.value)}
          />
        )}
      </Field>
      <Field
        label="Ontology Version IRI (Optional)"
        hint="The identifier for this specific version of the ontology."
      >
        {field => (
          <IriInput
            {...field}
            placeholder={`${defaultBaseIri}/1.0.0`}
            value={versionIri}
            onChange={event => setVersionIri(event.target.value)}
          />
        )}
      </Field>
      {beginning && (
        <p className="text-sm text-muted">
          Entities that exist keep their IRIs. Those of new ones will begin with{" "}
          <span className="font-mono break-all">{beginning}</span>
        </p>
      )}
      {failure && <Notice tone="error">{failure}</Notice>}
    </DialogFrame>
  )
}
