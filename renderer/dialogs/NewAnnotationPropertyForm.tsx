import { Check, X } from "lucide-react"
import { useState } from "react"
import { expandPrefixedName } from "../core/iriNames.ts"
import { Field } from "../ui/Field.tsx"
import { IconButton } from "../ui/IconButton.tsx"
import { IriInput } from "../ui/IriInput.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { annotationPropertyIri, type NamedEntity } from "./annotationPropertyChoice.ts"
import { EntityExists } from "./IriPreview.tsx"
import { useSubmission } from "./useSubmission.ts"

interface NewAnnotationPropertyFormProps {
  readonly namespace: string
  readonly availableProperties: readonly NamedEntity[]
  readonly onCreate: (iri: string, label: string) => void | Promise<void>
  readonly onClose: () => void
}

/** Adds a missing annotation property without leaving the annotation that needs it. */
export function NewAnnotationPropertyForm({
  namespace,
  availableProperties,
  onCreate,
  onClose,
}: NewAnnotationPropertyFormProps) {
  const [label, setLabel] = useState("")
  const [iri, setIri] = useState("")
  const { isRunning, failure, submit, forgetFailure } = useSubmission(onClose)
  const newIri = expandPrefixedName(iri.trim())
  const isTaken = availableProperties.some(({ id }) => id === newIri)
  const canCreate = label.trim() !== "" && newIri !== "" && !isTaken

  return (
    <form
      noValidate
      className="flex flex-col gap-2 border-b border-line bg-sunken p-2"
      onSubmit={event => {
        event.preventDefault()
        if (canCreate) submit(() => onCreate(newIri, label.trim()))
      }}
    >
      <div className="flex items-center">
        <h3 className="flex-1 text-sm font-medium">New Annotation Property</h3>
        <IconButton size="small" label="Cancel" icon={<X size={13} />} onClick={onClose} />
        <IconButton
          size="small"
          type="submit"
          label="Create property"
          icon={isRunning ? <Spinner size={13} /> : <Check size={13} />}
          disabled={!canCreate || isRunning}
        />
      </div>
      <TextInput
        autoFocus
        aria-label="Label"
        placeholder="Label (e.g. Review Status)"
        value={label}
        onChange={event => {
          setLabel(event.target.value)
          setIri(annotationPropertyIri(namespace, event.target.value))
          forgetFailure()
        }}
      />
      <Field label="IRI" error={isTaken ? <EntityExists iri={newIri} /> : failure}>
        {field => (
          <IriInput
            {...field}
            placeholder="IRI"
            value={iri}
            onChange={event => {
              setIri(event.target.value)
              forgetFailure()
            }}
          />
        )}
      </Field>
    </form>
  )
}
