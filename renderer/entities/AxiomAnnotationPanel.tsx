import { Plus, X } from "lucide-react"
import { type ReactNode, useCallback, useEffect, useRef, useState } from "react"
import { notificationService } from "../core/notificationService.ts"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { Select } from "../ui/Select.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { TextArea } from "../ui/TextArea.tsx"
import { RDFS_COMMENT } from "./annotationMap.ts"
import { type AxiomAnnotation, type AxiomPlace, axiomAnnotationService } from "./axiomAnnotationService.ts"
import { describeRequestError } from "./describeRequestError.ts"

interface AxiomAnnotationPanelProps extends Partial<AxiomPlace> {
  readonly title: ReactNode
  readonly projectId: string | undefined
  /** Whether annotations can be added and removed here. */
  readonly isEditable: boolean
  /** Told how many there are after each reading. */
  readonly onCount?: (count: number) => void
}

const rdfs = "http://www.w3.org/2000/01/rdf-schema#"
const choices = [
  ["rdfs:comment", RDFS_COMMENT],
  ["rdfs:label", `${rdfs}label`],
  ["rdfs:seeAlso", `${rdfs}seeAlso`],
  ["rdfs:isDefinedBy", `${rdfs}isDefinedBy`],
  ["owl:deprecated", "http://www.w3.org/2002/07/owl#deprecated"],
]

/** What is said about an axiom itself. Read when it opens and after each change made here. */
export function AxiomAnnotationPanel({
  title,
  projectId,
  entityIri,
  relatedIri,
  sectionName,
  isEditable,
  onCount,
}: AxiomAnnotationPanelProps) {
  const [annotations, setAnnotations] = useState<readonly AxiomAnnotation[]>([])
  const [isLoading, setLoading] = useState(false)
  const [isFormOpen, setFormOpen] = useState(false)
  const [removing, setRemoving] = useState<AxiomAnnotation | null>(null)
  const place = projectId && entityIri && relatedIri ? { entityIri, relatedIri, sectionName } : null
  const count = useRef(onCount)
  count.current = onCount

  const load = useCallback(
    async (isWanted: () => boolean = () => true) => {
      if (!projectId || !entityIri || !relatedIri) return
      setLoading(true)
      const read = await axiomAnnotationService
        .getAnnotations(projectId, entityIri, relatedIri, sectionName)
        .catch(error => {
          console.warn("Failed to load axiom annotations", error)
          return []
        })
      if (!isWanted()) return
      setAnnotations(read)
      setLoading(false)
      count.current?.(read.length)
    },
    [projectId, entityIri, relatedIri, sectionName],
  )
  useEffect(() => {
    let isShown = true
    void load(() => isShown)
    return () => {
      isShown = false
    }
  }, [load])

  const remove = async (annotation: AxiomAnnotation) => {
    if (!place || !projectId) return
    setRemoving(annotation)
    try {
      const { property: annotationProperty, value } = annotation
      await axiomAnnotationService.deleteAnnotation(projectId, { ...place, annotationProperty, value })
      await load()
    } catch (error) {
      notificationService.error("Annotation not removed", describeRequestError(error))
    }
    setRemoving(null)
  }

  const canEdit = isEditable && place !== null
  return (
    <div className="mr-4 mb-1 ml-4 flex flex-col gap-1 rounded border border-line bg-sunken px-2.5 py-1.5 text-sm">
      <div className="flex h-6 items-center gap-2">
        <span className="min-w-0 flex-1 truncate font-medium text-muted">{title}</span>
        {canEdit && !isFormOpen && (
          <Button size="small" look="quiet" icon={<Plus size={13} />} onClick={() => setFormOpen(true)}>
            Add annotation
          </Button>
        )}
      </div>
      {isLoading && annotations.length === 0 && <p className="text-faint">Loading…</p>}
      {!isLoading && !isFormOpen && annotations.length === 0 && (
        <p className="text-faint">No annotations on this axiom.</p>
      )}
      {annotations.map((annotation, index) => (
        <div
          // Nothing else tells two equal annotations apart.
          key={`${index}:${annotation.property}`}
          className={classNames("group flex items-start gap-2", removing === annotation && "opacity-50")}
        >
          <span title={annotation.property} className="w-24 shrink-0 truncate font-mono text-faint">
            {propertyName(annotation.property)}
          </span>
          <span className="min-w-0 flex-1 wrap-break-word whitespace-pre-wrap select-text">
            {annotation.value}
          </span>
          {canEdit && (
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
      {canEdit && isFormOpen && (
        <AnnotationForm
          onCancel={() => setFormOpen(false)}
          onSave={async (annotationProperty, value) => {
            await axiomAnnotationService.addAnnotation(projectId ?? "", {
              ...place,
              annotationProperty,
              value,
            })
            setFormOpen(false)
            await load()
          }}
        />
      )}
    </div>
  )
}

function AnnotationForm({
  onSave,
  onCancel,
}: {
  readonly onSave: (property: string, value: string) => Promise<void>
  readonly onCancel: () => void
}) {
  const [property, setProperty] = useState(RDFS_COMMENT)
  const [value, setValue] = useState("")
  const [isSaving, setSaving] = useState(false)
  const save = async () => {
    setSaving(true)
    try {
      await onSave(property, value.trim())
    } catch (error) {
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
        {choices.map(([name, iri]) => (
          <option key={iri} value={iri}>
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
        onChange={event => setValue(event.target.value)}
      />
      <div className="flex justify-end gap-2">
        <Button size="small" onClick={onCancel}>
          Cancel
        </Button>
        <Button size="small" look="primary" busy={isSaving} disabled={!value.trim()} onClick={save}>
          {isSaving ? "Saving…" : "Save"}
        </Button>
      </div>
    </div>
  )
}

function propertyName(iri: string): string {
  return iri.slice(iri.lastIndexOf("#") + 1) || iri
}
