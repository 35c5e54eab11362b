/*
 * Lets the user name an ontology to import, by IRI or by file path, either as a new import or in
 * place of an existing one. A single string of state holds the choice: typing, picking or dropping
 * a file, and the buttons for common libraries write to it through the same function, so the
 * latest of them wins. Submitting runs the save step through useSubmission, whose failure is shown
 * in a notice until the choice changes. No file content is read here; only a path or a name goes
 * on to the caller.
 */
import { FileUp } from "lucide-react"
import { useRef, useState } from "react"
import { useSubmission } from "../editing/useSubmission.ts"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Field } from "../ui/Field.tsx"
import { IriInput } from "../ui/IriInput.tsx"
import { Notice } from "../ui/Notice.tsx"
import { useFileDrop } from "../ui/useFileDrop.ts"

interface ImportDialogProps {
  /** The import that another one takes the place of; none to add one. */
  readonly editedIri: string | undefined
  readonly onClose: () => void
  readonly onSave: (reference: string) => Promise<void>
}

/**
 * The IRI of an entry is its React key, its tooltip, the value put into the field and the test for
 * the pressed state, so it must occur only once in the list.
 */
const commonLibraries = [
  ["OWL", "http://www.w3.org/2002/07/owl#"],
  ["RDFS", "http://www.w3.org/2000/01/rdf-schema#"],
  ["Dublin Core", "http://purl.org/dc/elements/1.1/"],
  ["FOAF", "http://xmlns.com/foaf/0.1/"],
  ["SKOS", "http://www.w3.org/2004/02/skos/core#"],
  ["Schema.org", "http://schema.org/"],
] as const

/**
 * Goes to the accept attribute of the hidden input, which narrows what the file picker offers.
 */
const accepted = ".owl,.rdf,.xml,.ttl,.n3,.nt,.jsonld,.zip"

/** Takes the IRI or the file of an ontology to import. */
export function ImportDialog({ editedIri, onClose, onSave }: ImportDialogProps) {
  // The prop gives only the starting value; while the dialog stays mounted, a later editedIri does
  // not overwrite what the user has typed.
  const [reference, setReference] = useState(editedIri ?? "")
  const { isRunning, failure, submit, forgetFailure, lateAnswer } = useSubmission(onClose)
  // Compared with undefined, so even an empty IRI counts as an edit.
  const isEdit = editedIri !== undefined
  const isMissing = !reference.trim()
  // Typed text, chosen files and library buttons all pass through here, so an old failure does not
  // stay beside a new choice. The title of the notice relies on this: it looks at isMissing as it
  // is now, not as it was when the submission failed.
  const change = (next: string) => {
    forgetFailure()
    setReference(next)
  }
  const save = async () => {
    // Thrown inside the submission, so that a missing reference is reported in the same notice as
    // a failure of onSave.
    if (isMissing) throw new Error("Import IRI is required.")
    await onSave(reference)
  }
  return (
    <DialogFrame
      lateAnswer={lateAnswer}
      title={isEdit ? "Edit Ontology Import" : "Import Ontology"}
      closesOnBackdrop={false}
      onClose={onClose}
      onSubmit={() => submit(save)}
      footer={
        <>
          <span className="min-w-0 flex-1 text-sm text-faint">
            The imported ontology will be added to your imports list
          </span>
          <Button onClick={onClose}>Cancel</Button>
          <Button look="primary" type="submit" busy={isRunning}>
            {isEdit ? "Update Import" : "Import Ontology"}
          </Button>
        </>
      }
    >
      <Field
        label="Import IRI or File Path"
        hint="Specify the IRI of the ontology to import. This can be a web URL (http/https) or a local file path."
      >
        {field => (
          <IriInput
            {...field}
            autoFocus
            placeholder="Enter ontology IRI or file path (e.g., C:\\ontologies\\import.owl)"
            value={reference}
            onChange={event => change(event.target.value)}
          />
        )}
      </Field>
      {failure && (
        <Notice tone="error" title={isMissing && "Validation Error"}>
          {failure}
        </Notice>
      )}
      <div className="flex items-center gap-3 text-xs text-faint before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
        OR
      </div>
      <FileChoice onChoose={change} />
      <fieldset className="min-w-0">
        <legend className="mb-1 text-sm font-medium text-muted">Common Ontology Libraries</legend>
        <div className="grid grid-cols-2 gap-1.5">
          {commonLibraries.map(([name, iri]) => (
            <button
              key={iri}
              type="button"
              aria-pressed={reference === iri}
              title={iri}
              onClick={() => change(iri)}
              className={classNames(
                "min-w-0 rounded border px-2 py-1 text-left",
                reference === iri ? "border-accent bg-accent-tint" : "border-line hover:bg-hover",
              )}
            >
              <span className="block font-medium">{name}</span>
              <span className="block truncate font-mono text-xs text-faint">{iri}</span>
            </button>
          ))}
        </div>
      </fieldset>
    </DialogFrame>
  )
}

/**
 * One button serves for both clicking and dropping. Both routes end in take, which uses the first
 * file and does nothing with an empty list. For a file a.owl the desktop bridge can give the whole
 * path; without a path the reference is just "a.owl".
 */
function FileChoice({ onChoose }: { readonly onChoose: (reference: string) => void }) {
  // Reaches the hidden input, so that a click on the styled button can open the file picker.
  const input = useRef<HTMLInputElement>(null)
  // Only the desktop knows where a file lies.
  const take = ([file]: readonly File[]) =>
    file && onChoose(window.desktopBridge?.getPathForFile(file) || file.name)
  const { isOver, dropTarget } = useFileDrop(take)
  return (
    <>
      <button
        type="button"
        {...dropTarget}
        onClick={() => input.current?.click()}
        className={classNames(
          "flex flex-col items-center rounded border border-dashed px-3 py-3 hover:bg-hover",
          isOver ? "border-accent bg-accent-tint" : "border-line-strong",
        )}
      >
        <span className="flex items-center gap-2 font-medium">
          <FileUp size={15} aria-hidden className="text-muted" />
          Browse for local ontology file
        </span>
        <span className="text-sm text-faint">
          Supports .owl, .rdf, .ttl, .n3, .nt files and .zip ontology packages
        </span>
      </button>
      <input
        ref={input}
        type="file"
        hidden
        accept={accepted}
        onChange={event => take([...(event.target.files ?? [])])}
      />
    </>
  )
}
