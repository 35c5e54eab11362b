/*
 * Shows a computed IRI in a field that cannot be edited, with an error naming that IRI when it is
 * already in use.
 */
import { Field } from "../ui/Field.tsx"
import { IriInput } from "../ui/IriInput.tsx"

interface IriPreviewProps {
  /** Empty while no name is typed. */
  readonly computedIri: string
  /**
   * Decided by the caller; nothing is looked up here.
   */
  readonly isDuplicate: boolean
  readonly placeholder: string
}

/** The IRI that a new entity gets. */
export function IriPreview({ computedIri, isDuplicate, placeholder }: IriPreviewProps) {
  return (
    <Field label="IRI Preview" error={isDuplicate && <EntityExists iri={computedIri} />}>
      {field => (
        <IriInput
          {...field}
          disabled
          readOnly
          value={computedIri}
          placeholder={placeholder}
          className="disabled:opacity-100"
        />
      )}
    </Field>
  )
}

/**
 * Exported because the form for new annotation properties reports a taken IRI with the same words.
 */
export function EntityExists({ iri }: { readonly iri: string }) {
  return (
    <>
      Entity already exists: <span className="font-mono break-all">{iri}</span>
    </>
  )
}
