/*
 * Collects a citation typed by hand and passes it on only when the required fields are filled and
 * a given DOI has been confirmed. Submitting trims the fields, lets provenDoi check the DOI
 * against the other details, and then awaits the caller's onSubmit. Problems with the DOI appear
 * at its own field, while missing fields and a failed insertion appear in a notice at the top. A
 * ref remembers that the dialog was closed, so a lookup that ends later neither updates the form
 * nor inserts anything.
 */
import { useRef, useState } from "react"
import { readText } from "../core/readField.ts"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Field } from "../ui/Field.tsx"
import { Notice } from "../ui/Notice.tsx"
import { Select } from "../ui/Select.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import type { ManualCitationInput } from "./citationFields.ts"
import { isValidDoi, normalizeDoi } from "./doi.ts"
import { validateDoi } from "./validateDoi.ts"

interface ManualCitationDialogProps {
  readonly onClose: () => void
  readonly onSubmit: (citation: ManualCitationInput) => Promise<void> | void
}

/**
 * The keys are the values stored as itemType and the texts are what the list shows, so a label can
 * be changed freely but a key cannot.
 */
const publicationTypes = {
  journalArticle: "Journal Article",
  book: "Book",
  bookSection: "Book Chapter",
  conferencePaper: "Conference Paper",
  thesis: "Thesis",
  report: "Report",
  webpage: "Web Page",
  manuscript: "Manuscript",
}

/**
 * Its keys are also the names that the text helper accepts, so a new field has to start here. The
 * itemType must be a key of publicationTypes for the list to show a selection.
 */
const empty = {
  title: "",
  authors: "",
  year: "",
  itemType: "journalArticle",
  publicationTitle: "",
  doi: "",
  url: "",
}

/**
 * The form is a function declaration and therefore hoisted, which lets it be wrapped above its own
 * text.
 */
export const ManualCitationDialog = whileOpen(ManualCitationForm)

function ManualCitationForm({ onClose, onSubmit }: ManualCitationDialogProps) {
  const [form, setForm] = useState(empty)
  const [doiError, setDoiError] = useState<string>()
  const [failure, setFailure] = useState("")
  const [isValidating, setValidating] = useState(false)
  // A ref and not state, because provenDoi reads it after an await, when state captured at the
  // start of the call would still hold the old value.
  const isClosed = useRef(false)
  const close = () => {
    // Set before the parent is told, so that a lookup still waiting finds it whatever onClose
    // does.
    isClosed.current = true
    onClose()
  }

  /** The DOI in plain form once the registry has confirmed it; undefined when it has not, or the dialog is gone. */
  const provenDoi = async (): Promise<string | undefined> => {
    // An empty text means there is no DOI to prove and lets submit go on, whereas undefined stops
    // it. The two must stay distinct.
    if (form.doi.trim() === "") return ""
    const doi = normalizeDoi(form.doi)
    // The format is tested on the normalised text, before anything is looked up, so a malformed
    // DOI costs no request.
    if (!isValidDoi(doi)) {
      setDoiError("Invalid DOI format. Expected format: 10.XXXX/suffix")
      return undefined
    }
    setValidating(true)
    // The other details go along because a DOI that exists is not enough: it also has to belong to
    // this citation.
    const result = await validateDoi({
      doi,
      title: form.title.trim(),
      publicationTitle: form.publicationTitle.trim(),
      year: form.year.trim(),
    })
    // Has to come before the state changes and the return of a DOI; otherwise a dialog closed
    // during the lookup would still insert its citation.
    if (isClosed.current) return undefined
    setValidating(false)
    if (result.valid && result.relevant) return result.normalizedDoi ?? doi
    // The check's own message comes first. Without one, valid but not relevant gives the mismatch
    // text, and not valid gives the general one.
    setDoiError(
      result.error ??
        (result.valid ? "DOI is real but does not match this citation." : "DOI could not be validated."),
    )
    return undefined
  }

  const submit = async () => {
    // Keeps a second submit from starting another lookup, and thus a second insertion, while the
    // first is still validating.
    if (isValidating) return
    setFailure("")
    // Trimmed before the test, so a title of spaces counts as missing.
    const [title, authors, year] = [form.title.trim(), form.authors.trim(), form.year.trim()]
    if (!title || !authors || !year)
      return setFailure("Please fill in Title, Authors, and Year (required fields)")
    const doi = await provenDoi()
    // Compares with undefined and not for falsiness, since "" is the accepted answer for a
    // citation without a DOI.
    if (doi === undefined) return
    const url = form.url.trim()
    const publicationTitle = form.publicationTitle.trim()
    try {
      // Optional fields are left out when empty: spreading "" adds no property, so the caller sees
      // no doi key at all. Success does not close the dialog from here; that is left to the owner
      // of onSubmit.
      await onSubmit({
        title,
        authors,
        year,
        itemType: form.itemType,
        ...(doi && { doi }),
        ...(url && { url }),
        ...(publicationTitle && { publicationTitle }),
      })
    } catch (error) {
      setFailure(readText(error, "message") ?? "The citation could not be inserted.")
    }
  }

  // Gives the placeholder, value and change handler for one field, to be spread into a text input
  // or the select. The name is limited to the keys of empty, so a misspelt field does not compile.
  const text = (name: keyof typeof empty, placeholder: string) => ({
    placeholder,
    value: form[name],
    // Builds on the latest form rather than the one from this render, so changes made close
    // together do not overwrite each other.
    onChange: (event: { readonly target: { readonly value: string } }) =>
      setForm(before => ({ ...before, [name]: event.target.value })),
  })
  return (
    <DialogFrame
      title="Add Citation Manually"
      closesOnBackdrop={false}
      onClose={close}
      onSubmit={() => void submit()}
      footer={
        <>
          <Button disabled={isValidating} onClick={close}>
            Cancel
          </Button>
          <Button look="primary" type="submit" busy={isValidating}>
            {isValidating ? "Validating DOI..." : "Insert Citation"}
          </Button>
        </>
      }
    >
      {failure && <Notice tone="error">{failure}</Notice>}
      <Field label="Title" required>
        {attributes => <TextInput {...attributes} {...text("title", "Enter the publication title")} />}
      </Field>
      <Field label="Authors" required hint="Separate multiple authors with commas">
        {attributes => <TextInput {...attributes} {...text("authors", "Ann Lee, Ben Ito")} />}
      </Field>
      <div className="grid grid-cols-2 gap-3">
        <Field label="Year" required>
          {attributes => <TextInput {...attributes} {...text("year", "e.g., 2024")} />}
        </Field>
        <Field label="Publication Type">
          {attributes => (
            <Select {...attributes} {...text("itemType", "")}>
              {Object.entries(publicationTypes).map(([value, label]) => (
                <option key={value} value={value}>
                  {label}
                </option>
              ))}
            </Select>
          )}
        </Field>
      </div>
      <Field label="Publication/Journal Name">
        {attributes => (
          <TextInput {...attributes} {...text("publicationTitle", "Journal of Food, Annals of Taste")} />
        )}
      </Field>
      <Field
        label="DOI (optional)"
        error={doiError}
        hint="You can paste a full DOI URL — it will be normalised automatically."
      >
        {attributes => (
          <TextInput
            {...attributes}
            {...text("doi", "10.1000/xyz123 or https://doi.org/10.1000/xyz123")}
            onChange={event => {
              // This handler stands after the spread of the text helper and so replaces its
              // onChange. It drops the error at once, as that was about the DOI before this edit.
              setDoiError(undefined)
              setForm({ ...form, doi: event.target.value })
            }}
          />
        )}
      </Field>
      <Field label="URL (optional)">
        {attributes => (
          <TextInput {...attributes} type="url" {...text("url", "https://example.org/article")} />
        )}
      </Field>
    </DialogFrame>
  )
}
