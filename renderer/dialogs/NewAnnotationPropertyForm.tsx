/*
 * Creates an annotation property from a label, with an IRI that follows the label until the user
 * types another. Each render derives the wanted IRI from these two pieces of state, and the answer
 * of useNewIri can then replace it, mark it as taken or add advice. Submitting asks checkNewIri
 * again and gives the resulting IRI to onCreate together with the trimmed label.
 */
import { Check, X } from "lucide-react"
import { useState } from "react"
import { defaultEntityPreferences } from "../core/entityPreferences.tsx"
import { expandPrefixedName } from "../core/iriNames.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { useSubmission } from "../editing/useSubmission.ts"
import { checkNewIri, validateNewEntityName } from "../ontology/newEntityName.ts"
import { Field } from "../ui/Field.tsx"
import { IconButton } from "../ui/IconButton.tsx"
import { IriInput } from "../ui/IriInput.tsx"
import { Notice } from "../ui/Notice.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import type { NamedEntity } from "./annotationPropertyChoice.ts"
import { EntityExists } from "./IriPreview.tsx"
import { useNewIri } from "./useNewIri.ts"

interface NewAnnotationPropertyFormProps {
  readonly copy: OntologyCopy | undefined
  readonly namespace: string
  /**
   * Decides whether the IRI is taken as long as useNewIri has given no answer.
   */
  readonly availableProperties: readonly NamedEntity[]
  readonly onCreate: (iri: string, label: string) => void | Promise<void>
  readonly onClose: () => void
}

/** The namespace is whole, whatever new entities have behind theirs. */
const behind = { ...defaultEntityPreferences, iriGenerationPattern: "namespace_entity" } as const

/** Adds a missing annotation property without leaving the annotation that needs it. */
export function NewAnnotationPropertyForm({
  copy,
  namespace,
  availableProperties,
  onCreate,
  onClose,
}: NewAnnotationPropertyFormProps) {
  const [label, setLabel] = useState("")
  /** Null until somebody wants another one than the label gives. */
  const [typedIri, setTypedIri] = useState<string | null>(null)
  const { isRunning, failure, submit, forgetFailure } = useSubmission(onClose)
  const naming = { copy, kind: "AnnotationProperties", base: namespace, preferences: behind } as const
  const named = validateNewEntityName(naming, label)
  // Null and "" differ here: null follows the label, while an emptied IRI field stays with what
  // was typed. Typed text may be a prefixed name, so it is trimmed and expanded first.
  const wanted = typedIri === null ? named.computedIri : expandPrefixedName(typedIri.trim())
  const name = typedIri === null ? named.trimmedName : wanted
  const answer = useNewIri(naming, wanted, name)
  // The IRI of the answer goes before the wanted one, so the field may show something else than
  // the label alone would give.
  const iri = answer?.iri ?? wanted
  const isTaken = answer?.isTaken ?? availableProperties.some(({ id }) => id === iri)
  // The trimmed name comes from the label even when an IRI was typed, so a typed IRI does not make
  // up for an empty label.
  const canCreate = named.trimmedName !== "" && iri !== "" && !isTaken

  return (
    <form
      noValidate
      className="flex flex-col gap-2 border-b border-line bg-sunken p-2"
      onSubmit={event => {
        // Without this the browser would submit the form itself and load a page in place of the
        // running one.
        event.preventDefault()
        if (canCreate)
          submit(async () => onCreate((await checkNewIri(naming, wanted, name)).iri, named.trimmedName))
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
          // A new label takes over again: an IRI typed earlier is dropped.
          setTypedIri(null)
          forgetFailure()
        }}
      />
      <Field label="IRI" error={isTaken ? <EntityExists iri={iri} /> : failure}>
        {field => (
          <IriInput
            {...field}
            placeholder="IRI"
            value={typedIri ?? iri}
            onChange={event => {
              // Kept exactly as typed; expansion happens only in wanted, so a prefix does not
              // change under the cursor.
              setTypedIri(event.target.value)
              forgetFailure()
            }}
          />
        )}
      </Field>
      {answer?.advice && <Notice tone="warning">{answer.advice}</Notice>}
    </form>
  )
}
