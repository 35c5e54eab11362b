/*
 * Lets the user compose one annotation and hands it to onAdd. OpenDialog holds a single draft of
 * property, value, datatype, language and literal-or-IRI, which the tabs share, so changing the
 * tab alone alters nothing in it. The property column sets the property, the literal fields turn
 * the draft into text, and the IRI field and EntityChoice turn it into a reference through
 * pointTo. EntityChoice joins the entities the dialog was given with those that useFoundEntities
 * gets from a search.
 */
import { Search } from "lucide-react"
import { useEffect, useMemo, useRef, useState } from "react"
import { delay } from "../core/delay.ts"
import { resolveUserIdentity } from "../core/hostEnvironment.ts"
import { expandPrefixedName, prefixedName } from "../core/iriNames.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { useSubmission } from "../editing/useSubmission.ts"
import { rdfsLabel } from "../ontology/annotationMap.ts"
import { takesLanguage } from "../ontology/datatypes.ts"
import { flattenSearchGroups, searchEntityTypes, searchWhenReady } from "../ontology/ontologySearch.ts"
import { Button } from "../ui/Button.tsx"
import { ChoiceList } from "../ui/ChoiceList.tsx"
import { CancelButton, DialogFrame } from "../ui/DialogFrame.tsx"
import { EntityTypeIcon } from "../ui/EntityTypeIcon.tsx"
import { Field } from "../ui/Field.tsx"
import { Notice } from "../ui/Notice.tsx"
import { Select } from "../ui/Select.tsx"
import { Tabs } from "../ui/Tabs.tsx"
import { TextArea } from "../ui/TextArea.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { AnnotationPropertyColumn, type AnnotationPropertySource } from "./AnnotationPropertyColumn.tsx"
import { annotationPropertyChoice, matches, type NamedEntity, nameOf } from "./annotationPropertyChoice.ts"

/**
 * The initial values fill the state when the dialog mounts. A later change of them does not reach
 * fields already on screen, so another annotation needs a new mount.
 */
interface AnnotationEditorDialogProps extends AnnotationPropertySource {
  readonly onClose: () => void
  /** When it returns a promise, the dialog stays until that succeeds. */
  readonly onAdd: (
    property: string,
    value: string,
    datatype: string,
    language: string,
    /** A literal, also where the datatype is the one that stands for IRIs. */
    isText: boolean,
  ) => void | Promise<void>
  /** What an annotation can point to. */
  readonly entities?: {
    readonly classes: readonly NamedEntity[]
    readonly objectProperties: readonly NamedEntity[]
    readonly dataProperties: readonly NamedEntity[]
    readonly individuals: readonly NamedEntity[]
  }
  /**
   * Changes the title and nothing else here; onAdd gets the same arguments for a new annotation
   * and an edited one.
   */
  readonly editMode?: boolean
  readonly initialProperty?: string
  readonly initialValue?: string
  readonly initialLang?: string
  readonly initialDatatype?: string
  /** The value is a literal, also where the datatype is the one that stands for IRIs. */
  readonly initialIsText?: boolean
}

/** Writes one annotation: its property and a literal or an IRI. */
export const AnnotationEditorDialog = whileOpen(OpenDialog)

const tabs = [
  { id: "literal", label: "Literal" },
  { id: "entity", label: "Entity IRI" },
  { id: "iri", label: "IRI Editor" },
  { id: "values", label: "Property values" },
] as const

const owlDeprecated = expandPrefixedName("owl:deprecated")
/**
 * The choices always offered. The select adds the current datatype where it is not among them, so
 * an annotation with a rarer one opens and saves without losing it.
 */
const datatypes = ["xsd:string", "xsd:boolean", "xsd:integer", "xsd:decimal", "xsd:dateTime", "xsd:anyURI"]

function OpenDialog({
  onClose,
  onAdd,
  copy,
  entities,
  editMode = false,
  initialProperty,
  initialValue = "",
  initialLang = "",
  initialDatatype,
  initialIsText = initialDatatype !== "xsd:anyURI",
  ...propertySource
}: AnnotationEditorDialogProps) {
  // Without a datatype the default of initialIsText is true, so a new annotation opens on the
  // literal tab. With "xsd:anyURI" and no initialIsText it opens on the IRI tab, and with
  // initialIsText set to true the same datatype opens as a literal.
  const [tab, setTab] = useState<(typeof tabs)[number]["id"]>(initialIsText ? "literal" : "iri")
  // An empty string falls back to the label property too, which ?? would not do.
  const [property, setProperty] = useState(initialProperty || rdfsLabel)
  const [value, setValue] = useState(initialValue)
  const [language, setLanguage] = useState(initialLang)
  const [chosenDatatype, setDatatype] = useState(initialDatatype)
  // Until a datatype is chosen it follows the property: selecting owl:deprecated shows
  // xsd:boolean, and going back to another property shows xsd:string again. Once one has been set,
  // by the user or by pointTo, the property no longer changes it.
  const datatype = chosenDatatype ?? (property === owlDeprecated ? "xsd:boolean" : "xsd:string")
  // Kept apart from the datatype because xsd:anyURI alone does not tell a reference from a literal
  // of that type.
  const [isText, setIsText] = useState(initialIsText)
  const valuePanel = useRef<HTMLDivElement>(null)
  const { isRunning, failure, submit, forgetFailure, lateAnswer } = useSubmission(onClose)
  // Made with an empty search, so that a filter typed in the column cannot take the selected
  // property's label from the heading.
  const choices = annotationPropertyChoice(propertySource.availableProperties, "")
  const propertyName = choices.find(({ id }) => id === property)?.label ?? prefixedName(property)
  // Trimming serves this check alone. A value of three spaces cannot be added, while " a " reaches
  // onAdd with its spaces.
  const canAdd = property !== "" && value.trim() !== ""
  const add = () => {
    // The disabled button does not cover the Enter key, which calls add directly, so the condition
    // is checked here as well.
    if (canAdd) submit(() => onAdd(property, value, datatype, language, isText))
  }

  // Value, datatype and kind change together; setting the value alone would hand the IRI to onAdd
  // as a plain literal.
  const pointTo = (iri: string) => {
    setValue(iri)
    setDatatype("xsd:anyURI")
    setIsText(false)
  }

  return (
    <DialogFrame
      lateAnswer={lateAnswer}
      title={editMode ? "Edit Annotation" : "Create Annotation"}
      icon={<EntityTypeIcon type="annotationProperty" size="md" />}
      width="large"
      className="h-[520px] max-md:h-[640px]"
      flush
      typedText={value === initialValue ? "" : value}
      onClose={onClose}
      footer={
        <>
          {failure && (
            <Notice tone="error" className="flex-1">
              {failure}
            </Notice>
          )}
          <CancelButton />
          <Button look="primary" busy={isRunning} disabled={!canAdd} onClick={add}>
            OK
          </Button>
        </>
      }
    >
      <div
        onInput={forgetFailure}
        className="flex min-h-0 flex-1 border-y border-line max-md:flex-col max-md:overflow-y-auto"
      >
        <AnnotationPropertyColumn
          {...propertySource}
          copy={copy}
          selectedIri={property}
          onSelect={setProperty}
          onChosen={() => valuePanel.current?.querySelector<HTMLElement>("textarea, input")?.focus()}
        />
        <div className="flex min-h-0 min-w-0 flex-1 flex-col max-md:min-h-72 max-md:shrink-0">
          <Tabs tabs={tabs} selected={tab} onSelect={setTab} label="Kind of value" />
          <div
            ref={valuePanel}
            role="tabpanel"
            className="flex min-h-0 flex-1 flex-col gap-3 p-3"
            onKeyDown={event => {
              const { key, target } = event
              // Keys bubble up from whichever tab is shown, so this one handler serves them all.
              if (key !== "Enter" || !(target instanceof Element)) return
              // The entity search is left out because Enter there belongs to the search and should
              // not confirm the annotation.
              const isField = target.matches("textarea, input:not([type=search])")
              // Ctrl or Cmd with Enter confirms from anywhere in the panel, plain Enter from a
              // text field. Shift+Enter in the text area returns here and the browser inserts the
              // new line.
              if (!(event.ctrlKey || event.metaKey || (isField && !event.shiftKey))) return
              // Otherwise the text area would also put a line break into the value that is being
              // confirmed.
              event.preventDefault()
              add()
            }}
          >
            <h3 title={property} className="truncate font-medium text-annotation-property">
              {propertyName}
            </h3>
            {tab === "literal" && (
              <>
                <Field
                  label="Value"
                  hint="Enter confirms, Shift+Enter begins a new line"
                  className="min-h-0 flex-1"
                >
                  {field => (
                    <TextArea
                      {...field}
                      autoFocus
                      mono
                      dir="auto"
                      className="min-h-0 flex-1 resize-none"
                      value={value}
                      onChange={event => {
                        setValue(event.target.value)
                        // Typing here makes a literal even of a value that was picked as an entity
                        // before. Its datatype stays xsd:anyURI then, and this flag alone carries
                        // the difference.
                        setIsText(true)
                      }}
                    />
                  )}
                </Field>
                <div className="flex gap-3">
                  <Field label="Language Tag" className="flex-1">
                    {field => (
                      <TextInput
                        {...field}
                        placeholder="Language Tag"
                        value={language}
                        onChange={event => {
                          setLanguage(event.target.value)
                          // A language tag and a datatype that takes none exclude each other, and
                          // the last edit wins: typing a tag resets such a datatype to xsd:string.
                          if (!takesLanguage(datatype)) setDatatype("xsd:string")
                        }}
                      />
                    )}
                  </Field>
                  <Field label="Datatype" className="flex-1">
                    {field => (
                      <Select
                        {...field}
                        value={datatype}
                        onChange={event => {
                          setDatatype(event.target.value)
                          // The other direction of the same rule: a datatype that takes no
                          // language empties the tag.
                          if (!takesLanguage(event.target.value)) setLanguage("")
                          // Choosing xsd:anyURI in this list means a literal of that type, not a
                          // reference as pointTo makes it.
                          setIsText(true)
                        }}
                      >
                        {[...new Set([...datatypes, datatype])].map(name => (
                          <option key={name}>{name}</option>
                        ))}
                      </Select>
                    )}
                  </Field>
                </div>
              </>
            )}
            {tab === "entity" && (
              <EntityChoice copy={copy} entities={entities} value={value} onChoose={pointTo} />
            )}
            {tab === "iri" && (
              <Field
                label="IRI"
                hint="Enter a full IRI for the annotation value. This will be treated as an object property value (IRI) rather than a literal."
              >
                {field => (
                  <TextInput
                    {...field}
                    autoFocus
                    mono
                    placeholder="http://example.org/ontology#Pizza"
                    value={value}
                    onChange={event => pointTo(event.target.value)}
                  />
                )}
              </Field>
            )}
            {tab === "values" && (
              <p className="text-muted">Property values tab content will be implemented soon</p>
            )}
          </div>
        </div>
      </div>
    </DialogFrame>
  )
}

function EntityChoice({
  copy,
  entities,
  value,
  onChoose,
}: Pick<AnnotationEditorDialogProps, "copy" | "entities"> & {
  readonly value: string
  readonly onChoose: (iri: string) => void
}) {
  const [search, setSearch] = useState("")
  // The search gets the trimmed text, so a space typed at the end does not start another one.
  const found = useFoundEntities(copy, search.trim())
  const choices = useMemo(() => {
    const known = entities
      ? [
          ...entities.classes,
          ...entities.objectProperties,
          ...entities.dataProperties,
          ...entities.individuals,
        ].filter(entity => matches(entity, search))
      : []
    // Found entities come first and given ones second. For a repeated id the map keeps the first
    // position but the last entry: found A, B and given B, C yield A, B, C, with B as the dialog
    // was given it.
    const byId = new Map([...found, ...known].map(entity => [entity.id, entity]))
    return [...byId.values()].map(entity => ({ id: entity.id, label: nameOf(entity) }))
  }, [entities, found, search])
  return (
    <>
      <Field label="Select Entity">
        {field => (
          <TextInput
            {...field}
            autoFocus
            type="search"
            isQuiet
            icon={<Search size={13} />}
            placeholder="Search entities..."
            value={search}
            onChange={event => setSearch(event.target.value)}
          />
        )}
      </Field>
      <ChoiceList
        label="Entity"
        choices={choices}
        selectedId={value}
        onSelect={({ id }) => onChoose(id)}
        empty="No entities found"
        className="rounded border border-line"
      />
      <Field label="Selected IRI">{field => <TextInput {...field} mono readOnly value={value} />}</Field>
    </>
  )
}

/**
 * One shared array, so that resetting to it when nothing was found changes no reference: React
 * skips the render and the memoised choices stay valid.
 */
const noEntities: readonly NamedEntity[] = []
const typingPause = 200

/** What the server finds, whether it was loaded or not. */
function useFoundEntities(copy: OntologyCopy | undefined, query: string): readonly NamedEntity[] {
  const [found, setFound] = useState(noEntities)
  useEffect(() => {
    // With an empty query nothing has to be reset, as the cleanup of the run before has already
    // emptied the list.
    if (!copy || !query) return
    const controller = new AbortController()
    const { signal } = controller
    const find = async () => {
      // Another letter within these 200 ms aborts this run, so a quickly typed word leads to one
      // search instead of one for each letter.
      await delay(typingPause, signal)
      if (signal.aborted) return
      const { userId } = resolveUserIdentity()
      const options = {
        query,
        types: searchEntityTypes,
        scope: "closure",
        userId,
      } as const
      const result = await searchWhenReady(copy, options, signal)
      // The signal is checked again because an answer may arrive after the query has changed, and
      // would then put old hits under the new text.
      if (result && !signal.aborted) setFound(flattenSearchGroups(result))
    }
    // A failure after an abort is expected and stays silent. Any other is logged, and the given
    // entities remain to choose from.
    find().catch(error => signal.aborted || console.error("The search for entities failed:", error))
    // Runs before the next query's effect and when the tab closes; it stops the running search and
    // removes hits that belong to the old query.
    return () => {
      controller.abort()
      setFound(noEntities)
    }
  }, [copy, query])
  return found
}
