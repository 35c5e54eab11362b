/*
 * Asks for a name, previews the IRI it leads to and hands the trimmed name to the opener's
 * onCreate. The text typed runs through validateNewEntityName, then useNewIri, then
 * validateNewEntityName again, and the last result decides whether the form can be sent.
 * useSubmission runs onCreate and supplies the busy state and the failure text. The kind-specific
 * dialogs pass their opener's props through and add a kind and texts.
 */
import { type ReactNode, useState } from "react"
import type { EntityCreationPreferences } from "../core/entityPreferences.tsx"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { useSubmission } from "../editing/useSubmission.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import { missingIri, type NewAnnotations, validateNewEntityName } from "../ontology/newEntityName.ts"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { EntityTypeIcon, entityTypeLooks } from "../ui/EntityTypeIcon.tsx"
import { Field } from "../ui/Field.tsx"
import { Notice } from "../ui/Notice.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { CreateButton } from "./CreateButton.tsx"
import { IriPreview } from "./IriPreview.tsx"
import { useNewIri } from "./useNewIri.ts"

/** What every dialog for a new entity is given by its opener. */
export interface CreateEntityDialogProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  /** Takes the trimmed name. When it returns a promise, the dialog stays until that succeeds. */
  readonly onCreate: (name: string, annotations?: NewAnnotations) => void | Promise<void>
  /** The base of the new IRI. */
  readonly ontologyIri?: string | undefined
  readonly preferences?: EntityCreationPreferences
  /** The ontology that gets the entity, and knows which IRIs are taken. */
  readonly copy?: OntologyCopy | undefined
  /** False leaves out where the entity goes. */
  readonly showsParent?: boolean
  /** What is asked for besides the name. */
  readonly askedAnnotations?: readonly (keyof NewAnnotations)[]
}

/**
 * One shared array, so the default keeps its identity between renders, which a literal [] in the
 * parameter list would not.
 */
const noAnnotations: readonly (keyof NewAnnotations)[] = []

/**
 * The part that a kind-specific dialog fills in, as opposed to what the opener gives. The two
 * placeholders give way to others when the user has to type a full IRI.
 */
interface CreateEntityTexts {
  readonly kind: EntityKind
  readonly title: string
  readonly nameLabel: string
  readonly namePlaceholder: string
  readonly previewPlaceholder: string
  readonly tip: string
  /** Where the entity goes, or what it is. */
  readonly placement?: {
    readonly heading: string
    /**
     * Left out when there is no parent to name; heading and explanation then stand alone.
     */
    readonly parentLabel?: string
    readonly explanation: string
  }
  readonly footnote?: ReactNode
}

/** Asks for the name of a new entity. Its forms for each kind differ in their texts only. */
export function CreateEntityDialog({ isOpen, ...rest }: CreateEntityDialogProps & CreateEntityTexts) {
  // OpenDialog is mounted only while open, so name, annotations and failure start afresh at each
  // opening.
  return isOpen ? <OpenDialog {...rest} /> : null
}

function OpenDialog({
  onClose,
  onCreate,
  ontologyIri,
  preferences,
  copy,
  showsParent = true,
  askedAnnotations = noAnnotations,
  kind,
  placement,
  ...texts
}: Omit<CreateEntityDialogProps, "isOpen"> & CreateEntityTexts) {
  const [name, setName] = useState("")
  const [annotations, setAnnotations] = useState<NewAnnotations>({})
  // The submit handler below never closes the dialog itself; onClose is handed over here for that.
  const { isRunning, failure, submit, forgetFailure, lateAnswer } = useSubmission(onClose)
  const naming = { copy, kind, base: ontologyIri, preferences }
  // The first pass has no answer yet. It yields the IRI and the trimmed name that useNewIri takes.
  const typed = validateNewEntityName(naming, name)
  const answer = useNewIri(naming, typed.computedIri, typed.trimmedName)
  // The second pass takes the answer into account. Use this result, not typed, for the preview,
  // the button and the submission, or they could disagree.
  const check = validateNewEntityName(naming, name, answer)
  // Picks the icon in the title and the tint of the placement box.
  const { type } = entityKindLooks[kind]
  /** The name is an IRI then, which is no label. */
  const isIriTyped = preferences?.autoGenerateIRI === false
  // The label field comes first. With autoGenerateIRI false and "comment" asked for, this is
  // ["label", "comment"]; with preferences missing or autoGenerateIRI true, it is just
  // ["comment"].
  const asked = [...(isIriTyped ? (["label"] as const) : []), ...askedAnnotations]

  return (
    <DialogFrame
      lateAnswer={lateAnswer}
      title={texts.title}
      width="small"
      hasCross={false}
      icon={<EntityTypeIcon type={type} size="md" />}
      onClose={onClose}
      onSubmit={() => {
        // Keeps a name that did not pass from reaching onCreate, even if the form is submitted by
        // other means than the button.
        if (!check.canCreate) return
        // The second argument is passed only when annotation fields were shown. A field never
        // touched is missing from the object, while one typed in and emptied again holds "".
        submit(() =>
          asked.length > 0 ? onCreate(check.trimmedName, annotations) : onCreate(check.trimmedName),
        )
      }}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <CreateButton type="submit" busy={isRunning} disabled={!check.canCreate} />
        </>
      }
    >
      {placement && showsParent && (
        <div className={classNames("rounded px-3 py-2", entityTypeLooks[type].tint)}>
          <div className="text-sm font-medium text-muted">{placement.heading}</div>
          {placement.parentLabel && <div className="font-mono wrap-break-word">{placement.parentLabel}</div>}
          <div className="text-sm text-muted">{placement.explanation}</div>
        </div>
      )}
      <Field label={texts.nameLabel}>
        {field => (
          <TextInput
            {...field}
            autoFocus
            placeholder={isIriTyped ? "Full IRI" : texts.namePlaceholder}
            value={name}
            onChange={event => {
              setName(event.target.value)
              // The failure belongs to the name that was tried, so it goes as soon as the name
              // changes.
              forgetFailure()
            }}
          />
        )}
      </Field>
      <IriPreview
        {...check}
        placeholder={isIriTyped ? "(the full IRI that you type above)" : texts.previewPlaceholder}
      />
      {check.trimmedName && !check.computedIri && <Notice>{missingIri}</Notice>}
      {answer?.advice && <Notice tone="warning">{answer.advice}</Notice>}
      {asked.map(property => (
        <Field key={property} label={`rdfs:${property}`}>
          {field => (
            <TextInput
              {...field}
              value={annotations[property] ?? ""}
              onChange={({ target }) => setAnnotations({ ...annotations, [property]: target.value })}
            />
          )}
        </Field>
      ))}
      {failure && <Notice tone="error">{failure}</Notice>}
      <p className="text-sm text-faint">{texts.tip}</p>
      {texts.footnote}
    </DialogFrame>
  )
}
