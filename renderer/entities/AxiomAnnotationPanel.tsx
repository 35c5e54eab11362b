/*
 * Shows the annotations on one axiom and, where isEditable is set, lets them be added and removed.
 * The list is read on opening; adding and removing each go to axiomAnnotationService and then read
 * it again, so what is shown comes from a reading, not from a local change. Text being typed is
 * held twice: in the form's state and, through onType, in typedNotes under noteKey, where it
 * outlasts the panel. A save clears that note before the request and puts it back if the request
 * fails.
 */
import { Plus, X } from "lucide-react"
import { useEffect, useRef, useState } from "react"
import type { AxiomAnnotation, AxiomPlace } from "../../protocol/routes/entities.ts"
import { expandPrefixedName, fragmentOf } from "../core/iriNames.ts"
import { notificationService } from "../core/notificationService.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { rdfsComment } from "../ontology/annotationMap.ts"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { DiscardQuestion } from "../ui/DialogFrame.tsx"
import { IconButton } from "../ui/IconButton.tsx"
import { Select } from "../ui/Select.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { TextArea } from "../ui/TextArea.tsx"
import { LiteralMark } from "./AnnotationList.tsx"
import { axiomAnnotationService } from "./axiomAnnotationService.ts"
import { describeRequestError } from "./describeRequestError.ts"
import { keepNote, typedNote } from "./typedNotes.ts"
import { useReading } from "./useReading.ts"

interface AxiomAnnotationPanelProps extends AxiomPlace {
  readonly title: string
  readonly copy: OntologyCopy
  /** Whether annotations can be added and removed here. */
  readonly isEditable: boolean
  /** Told how many there are after each reading. */
  readonly onCount: (count: number) => void
}

/**
 * Shown as they stand here, but each option's value is the expanded IRI, and that is what gets
 * saved.
 */
const choices = ["rdfs:comment", "rdfs:label", "rdfs:seeAlso", "rdfs:isDefinedBy", "owl:deprecated"]

/** What is said about an axiom itself. Read when it opens and after each change made here. */
export function AxiomAnnotationPanel({
  title,
  copy,
  entityIri,
  relatedIri,
  sectionName,
  isEditable,
  onCount,
}: AxiomAnnotationPanelProps) {
  // Names the axiom's place within its project, so that a note typed for one axiom does not turn
  // up at another.
  const noteKey = [copy.projectId, entityIri, relatedIri, sectionName]
  // A note left unsaved opens the form at once, with its text in it.
  const [isFormOpen, setFormOpen] = useState(typedNote(noteKey) !== "")
  const [removing, setRemoving] = useState<AxiomAnnotation | null>(null)
  const place = { entityIri, relatedIri, sectionName }
  const reading = useReading(
    async signal => {
      const read = await axiomAnnotationService.getAnnotations(copy, entityIri, relatedIri, sectionName)
      // A reading that was given up must not report its count, which may belong to an earlier
      // state.
      if (!signal.aborted) onCount(read.length)
      return read
    },
    { timeLimit: 30_000, context: "The annotations could not be loaded" },
  )
  const { answer: annotations, load } = reading
  useEffect(() => void load(), [load])
  const panel = useRef<HTMLDivElement>(null)
  const closeForm = () => {
    // The note goes first: the form takes its initial text from it, so otherwise the discarded or
    // saved text would be there at the next opening.
    keepNote(noteKey, "")
    // The keyboard goes on from here.
    panel.current?.focus()
    setFormOpen(false)
  }

  // The state holds the annotation object itself and the rows compare by identity, so of two equal
  // annotations only the one clicked is dimmed. Until it is null again, all the remove buttons are
  // disabled, which keeps a second removal from starting meanwhile.
  const remove = async (annotation: AxiomAnnotation) => {
    setRemoving(annotation)
    try {
      // The request calls the property annotationProperty. The remaining fields go along with it,
      // so that annotations with the same text but another language or datatype can be told apart.
      const { property: annotationProperty, ...literal } = annotation
      await axiomAnnotationService.deleteAnnotation(copy, { ...place, annotationProperty, ...literal })
      await load()
    } catch (error) {
      notificationService.error("Annotation not removed", describeRequestError(error))
    }
    // Reached after a reported failure too, so the buttons work again for another try.
    setRemoving(null)
  }

  return (
    <div
      ref={panel}
      tabIndex={-1}
      className="mr-4 mb-1 ml-[34px] flex flex-col gap-1 rounded border border-line bg-sunken px-2.5 py-1.5 text-sm outline-none"
    >
      <div className="flex h-6 items-center gap-2">
        <span className="min-w-0 flex-1 truncate font-medium text-muted">{title}</span>
        {isEditable && !isFormOpen && (
          <Button
            size="small"
            look="quiet"
            icon={<Plus size={13} />}
            title="Add axiom annotation"
            onClick={() => setFormOpen(true)}
          >
            Add annotation
          </Button>
        )}
      </div>
      {reading.failure && (
        <p role="alert" className="flex items-center gap-3">
          {reading.failure.reason}
          <Button size="small" onClick={load}>
            Retry
          </Button>
        </p>
      )}
      {!annotations && reading.isLoading && <p className="text-faint">Loading…</p>}
      {annotations?.length === 0 && !isFormOpen && (
        <p className="text-faint">No annotations on this axiom.</p>
      )}
      {annotations?.map((annotation, index) => (
        <div
          // Nothing else tells two equal annotations apart.
          key={`${index}:${annotation.property}`}
          className={classNames("flex items-start gap-2", removing === annotation && "opacity-50")}
        >
          <span title={annotation.property} className="w-24 shrink-0 truncate font-mono text-faint">
            {fragmentOf(annotation.property)}
          </span>
          <span className="min-w-0 flex-1 wrap-break-word whitespace-pre-wrap select-text">
            <bdi>{annotation.value}</bdi> <LiteralMark literal={annotation} />
          </span>
          {isEditable && (
            <IconButton
              size="small"
              danger
              label="Remove annotation"
              icon={removing === annotation ? <Spinner size={12} /> : <X size={12} />}
              disabled={removing !== null}
              onClick={() => remove(annotation)}
            />
          )}
        </div>
      ))}
      {isEditable && isFormOpen && (
        <AnnotationForm
          initialValue={typedNote(noteKey)}
          onType={text => keepNote(noteKey, text)}
          onCancel={closeForm}
          onSave={async (annotationProperty, value) => {
            // The order matters: if adding fails, closeForm is not reached and the error goes to
            // the form's save, which keeps the text and tells the user.
            await axiomAnnotationService.addAnnotation(copy, { ...place, annotationProperty, value })
            closeForm()
            await load()
          }}
        />
      )}
    </div>
  )
}

function AnnotationForm({
  initialValue,
  onType,
  onSave,
  onCancel,
}: {
  readonly initialValue: string
  /**
   * Called on each change of the text, with an empty text when a save starts, and with the old
   * text again when it fails.
   */
  readonly onType: (value: string) => void
  /**
   * Must reject on failure. On success it has to close the form, which does not leave its saving
   * state by itself.
   */
  readonly onSave: (property: string, value: string) => Promise<void>
  readonly onCancel: () => void
}) {
  const [property, setProperty] = useState(rdfsComment)
  const [value, setValue] = useState(initialValue)
  const [isSaving, setSaving] = useState(false)
  // Cancel asks first only if there is more than white space; a blank form closes at once.
  const [isAsking, setAsking] = useState(false)
  const save = async () => {
    setSaving(true)
    // It is confirmed: whoever turns to another class meanwhile is not asked about it.
    onType("")
    try {
      // The trimmed text is sent while the state keeps what was typed: " second " is saved as
      // "second", but a refusal leaves " second " in the field.
      await onSave(property, value.trim())
    } catch (error) {
      onType(value)
      notificationService.error("Annotation not saved", describeRequestError(error))
      setSaving(false)
    }
  }
  return (
    <div className="flex flex-col gap-1.5 pt-0.5 pb-1">
      <Select
        aria-label="Annotation property"
        className="w-44"
        value={property}
        onChange={event => setProperty(event.target.value)}
      >
        {choices.map(name => (
          <option key={name} value={expandPrefixedName(name)}>
            {name}
          </option>
        ))}
      </Select>
      <TextArea
        autoFocus
        rows={2}
        aria-label="Annotation value"
        placeholder="Annotation value…"
        value={value}
        onChange={({ target }) => {
          setValue(target.value)
          onType(target.value)
        }}
        onConfirm={() => {
          // The keyboard does not pass through the Save button, so a blank text and a second save
          // during the first have to be stopped here as well.
          if (value.trim() && !isSaving) void save()
        }}
      />
      <div className="flex justify-end gap-2">
        <Button size="small" onClick={() => (value.trim() ? setAsking(true) : onCancel())}>
          Cancel
        </Button>
        <Button size="small" look="primary" busy={isSaving} disabled={!value.trim()} onClick={save}>
          {isSaving ? "Saving…" : "Save"}
        </Button>
      </div>
      {isAsking && <DiscardQuestion onKeep={() => setAsking(false)} onDiscard={onCancel} />}
    </div>
  )
}
