import { useId, useMemo, useState } from "react"
import { literalDatatypes } from "../ontology/datatypes.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import { Field, type FieldAttributes } from "../ui/Field.tsx"
import { Select } from "../ui/Select.tsx"
import { sharedLabels } from "../ui/sharedLabels.ts"
import { TextArea } from "../ui/TextArea.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { PickerFrame } from "./PickerFrame.tsx"
import { TreePicker } from "./TreePicker.tsx"
import type { SearchedOntology } from "./useTreeSearch.ts"

/** An entity that a field offers: `value` is its IRI. */
export interface Suggestion {
  readonly label: string
  readonly value: string
}

export interface AssertionResult {
  readonly isObjectProperty: boolean
  readonly propertyLabel: string
  readonly targetLabel: string
  /** Known as long as the text is that of a picked property. */
  readonly propertyIri?: string | undefined
  /** The same for an individual. */
  readonly targetIri?: string | undefined
  /** Of literals only. */
  readonly language?: string
  readonly datatype?: string
}

interface PropertyAssertionDialogProps extends SearchedOntology {
  readonly isOpen: boolean
  readonly title: string
  readonly isObjectProperty: boolean
  readonly objectPropertiesTree?: readonly PropertyItem[]
  readonly dataPropertiesTree?: readonly PropertyItem[]
  readonly propertySuggestions?: readonly Suggestion[]
  readonly targetSuggestions?: readonly Suggestion[]
  /** The assertion that is being edited. */
  readonly initial?: Partial<AssertionResult>
  readonly onConfirm: (assertion: AssertionResult) => unknown
  readonly onCancel: () => void
}

/** States one thing about an individual: how it is related to another one, or one of its values. */
export function PropertyAssertionDialog({ isOpen, ...rest }: PropertyAssertionDialogProps) {
  return isOpen ? <OpenDialog {...rest} /> : null
}

interface NamedText {
  readonly text: string
  readonly iri?: string | undefined
}

function OpenDialog(props: Omit<PropertyAssertionDialogProps, "isOpen">) {
  const { isObjectProperty, initial = {}, propertySuggestions = [], targetSuggestions = [] } = props
  const tree = (isObjectProperty ? props.objectPropertiesTree : props.dataPropertiesTree) ?? []
  const [property, setProperty] = useState<NamedText>({
    text: initial.propertyLabel ?? "",
    iri: initial.propertyIri,
  })
  const [target, setTarget] = useState<NamedText>({ text: initial.targetLabel ?? "", iri: initial.targetIri })
  const [language, setLanguage] = useState(initial.language ?? "")
  const [datatype, setDatatype] = useState(initial.datatype || "xsd:string")

  return (
    <PickerFrame
      title={props.title}
      width="large"
      canConfirm={property.text !== "" && target.text !== ""}
      onConfirm={() =>
        props.onConfirm({
          isObjectProperty,
          propertyLabel: property.text,
          targetLabel: target.text,
          propertyIri: property.iri,
          ...(isObjectProperty ? { targetIri: target.iri } : { language, datatype }),
        })
      }
      onClose={props.onCancel}
      typedText={!target.iri && target.text !== initial.targetLabel ? target.text : ""}
    >
      <div className="flex min-h-0 flex-1 border-y border-line">
        {tree.length > 0 && (
          <section
            aria-labelledby="assertion-tree"
            className="flex min-w-0 flex-1 flex-col border-r border-line"
          >
            <h3 id="assertion-tree" className="px-3 pt-2 font-medium">
              {isObjectProperty ? "Object Properties" : "Data Properties"}
            </h3>
            <TreePicker
              kind={isObjectProperty ? "ObjectProperties" : "DataProperties"}
              tree={tree}
              projectId={props.projectId}
              selected={property.iri ? { id: property.iri, label: property.text } : null}
              onSelect={({ id, label }) => setProperty({ text: label || id, iri: id })}
            />
          </section>
        )}
        <div className="flex min-w-0 flex-1 flex-col gap-3 overflow-y-auto p-3">
          <Field label={isObjectProperty ? "Object Property" : "Data Property"}>
            {field => (
              <SuggestingInput
                field={field}
                placeholder="Select a property or type name..."
                value={property.text}
                suggestions={propertySuggestions}
                onChange={setProperty}
              />
            )}
          </Field>
          {isObjectProperty ? (
            <Field label="Individual">
              {field => (
                <SuggestingInput
                  field={field}
                  placeholder="Enter individual name"
                  value={target.text}
                  suggestions={targetSuggestions}
                  onChange={setTarget}
                />
              )}
            </Field>
          ) : (
            <>
              <Field label="Value">
                {field => (
                  <TextArea
                    {...field}
                    mono
                    placeholder="Enter literal value..."
                    value={target.text}
                    onChange={event => setTarget({ text: event.target.value })}
                  />
                )}
              </Field>
              <Field label="Language Tag">
                {field => (
                  <TextInput
                    {...field}
                    placeholder="e.g. en, fr"
                    value={language}
                    onChange={event => setLanguage(event.target.value)}
                  />
                )}
              </Field>
              <Field label="Datatype">
                {field => (
                  <Select {...field} value={datatype} onChange={event => setDatatype(event.target.value)}>
                    {[...new Set([...literalDatatypes, datatype])].map(name => (
                      <option key={name}>{name}</option>
                    ))}
                  </Select>
                )}
              </Field>
            </>
          )}
        </div>
      </div>
    </PickerFrame>
  )
}

/** The browser draws the whole list, however long it is. */
const shownSuggestions = 50

function SuggestingInput({
  field,
  placeholder,
  value,
  suggestions,
  onChange,
}: {
  readonly field: FieldAttributes
  readonly placeholder: string
  readonly value: string
  readonly suggestions: readonly Suggestion[]
  readonly onChange: (value: NamedText) => void
}) {
  const listId = useId()
  const names = useMemo(() => uniqueNames(suggestions), [suggestions])
  const searched = value.toLowerCase()
  const offers = [...names]
    .filter(([name]) => name.toLowerCase().includes(searched))
    .slice(0, shownSuggestions)
  return (
    <>
      <TextInput
        {...field}
        list={listId}
        placeholder={placeholder}
        value={value}
        onChange={({ target: { value: text } }) => onChange({ text, iri: names.get(text) })}
      />
      <datalist id={listId}>
        {offers.map(([name]) => (
          <option key={name} value={name} />
        ))}
      </datalist>
    </>
  )
}

/** The IRIs by names that are each the name of one entity: a shared label stands there with its IRI. */
function uniqueNames(suggestions: readonly Suggestion[]): ReadonlyMap<string, string> {
  const shared = sharedLabels(suggestions.map(({ label, value }) => ({ id: value, label })))
  return new Map(
    suggestions.map(({ label, value }) => [shared.has(label) ? `${label} (${value})` : label, value]),
  )
}
