import { useRef, useState } from "react"
import { EntityNameField, lookUpName, type TypedName } from "../expressions/EntityNameField.tsx"
import { datatypeName, literalDatatypes, takesLanguage } from "../ontology/datatypes.ts"
import { findNode } from "../ontology/entityTree.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import { Field } from "../ui/Field.tsx"
import { Select } from "../ui/Select.tsx"
import { TextArea } from "../ui/TextArea.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { PickerFrame } from "./PickerFrame.tsx"
import { TreePicker } from "./TreePicker.tsx"
import type { SearchedOntology } from "./useTreeSearch.ts"

export interface AssertionResult {
  readonly isObjectProperty: boolean
  readonly propertyLabel: string
  readonly targetLabel: string
  /** None for a property that is to be created. */
  readonly propertyIri?: string | undefined
  /** The same for an individual. */
  readonly targetIri?: string | undefined
  /** Of literals only. */
  readonly language?: string
  readonly datatype?: string
}

interface PropertyAssertionDialogProps extends SearchedOntology {
  readonly title: string
  readonly isObjectProperty: boolean
  readonly objectPropertiesTree?: readonly PropertyItem[]
  readonly dataPropertiesTree?: readonly PropertyItem[]
  /** The assertion that is being edited. */
  readonly initial?: Partial<AssertionResult>
  readonly onConfirm: (assertion: AssertionResult) => unknown
  readonly onCancel: () => void
}

/** States one thing about an individual: how it is related to another one, or one of its values. */
export const PropertyAssertionDialog = whileOpen(OpenDialog)

function OpenDialog(props: PropertyAssertionDialogProps) {
  const { isObjectProperty, initial = {}, copy } = props
  const propertyType = isObjectProperty ? "objectProperty" : "dataProperty"
  const tree = (isObjectProperty ? props.objectPropertiesTree : props.dataPropertiesTree) ?? []
  const [property, setProperty] = useState<TypedName>({
    text: initial.propertyLabel ?? "",
    iri: initial.propertyIri,
  })
  const [target, setTarget] = useState<TypedName>({ text: initial.targetLabel ?? "", iri: initial.targetIri })
  const [language, setLanguage] = useState(initial.language ?? "")
  /** What the user has chosen, or what is edited; else the property says what its values are. */
  const [chosenDatatype, setDatatype] = useState(initial.datatype)
  const datatype = chosenDatatype || (datatypeOf(tree, property.iri) ?? "xsd:string")
  const needsLanguage = !isObjectProperty && datatype === "rdf:langString"
  const languageField = useRef<HTMLInputElement>(null)
  const individualField = useRef<HTMLInputElement>(null)
  const valueField = useRef<HTMLTextAreaElement>(null)
  const targetField = isObjectProperty ? individualField : valueField
  const isTargetMissing = target.text === ""

  const chooseDatatype = (chosen: string | undefined, name = chosen) => {
    setDatatype(chosen)
    if (name && !takesLanguage(name)) setLanguage("")
  }
  const chooseProperty = (chosen: TypedName) => {
    const usual = datatypeOf(tree, chosen.iri)
    if (usual && chosen.iri !== property.iri) chooseDatatype(undefined, usual)
    setProperty(chosen)
  }
  /** Nothing new is made of a name before the user could see that it is new. */
  const confirm = async () => {
    if (needsLanguage && !language.trim()) {
      languageField.current?.focus()
      throw new Error("Say which language the value is in, such as “en”.")
    }
    if (!copy) return props.onConfirm(resultOf(property, target))
    const named = await lookUpName(copy, propertyType, property)
    const aimed = isObjectProperty ? await lookUpName(copy, "individual", target) : target
    setProperty(named)
    setTarget(aimed)
    const unseen = [named.isNew && !property.isNew && named, aimed.isNew && !target.isNew && aimed]
    const names = unseen.flatMap(name => (name ? [`“${name.text.trim()}”`] : []))
    if (names.length > 0)
      throw new Error(`Nothing is called ${names.join(" or ")} yet. Confirm again to create it.`)
    await props.onConfirm(resultOf(named, aimed))
  }
  const resultOf = (named: TypedName, aimed: TypedName): AssertionResult => ({
    isObjectProperty,
    propertyLabel: named.text,
    targetLabel: aimed.text,
    propertyIri: named.iri,
    ...(isObjectProperty ? { targetIri: aimed.iri } : { language, datatype }),
  })

  return (
    <PickerFrame
      title={props.title}
      width="large"
      canConfirm={[property, target].every(({ text, fault }) => text !== "" && !fault)}
      onConfirm={confirm}
      onClose={props.onCancel}
      typedText={!target.iri && target.text !== initial.targetLabel ? target.text : ""}
    >
      <div className="flex min-h-0 flex-1 border-y border-line">
        {tree.length > 0 && (
          <section
            aria-labelledby="assertion-tree"
            className="flex min-w-0 flex-1 flex-col border-r border-line"
            onKeyDown={event => {
              const isInTree = event.target instanceof Element && event.target.matches('[role="tree"]')
              if (event.key !== "Enter" || !isInTree || !property.text || !isTargetMissing) return
              event.preventDefault()
              targetField.current?.focus()
            }}
          >
            <h3 id="assertion-tree" className="px-3 pt-2 font-medium">
              {isObjectProperty ? "Object Properties" : "Data Properties"}
            </h3>
            <TreePicker
              kind={isObjectProperty ? "ObjectProperties" : "DataProperties"}
              tree={tree}
              copy={props.copy}
              selected={property.iri ? { id: property.iri, label: property.text } : null}
              onSelect={({ id, label }) => chooseProperty({ text: label || id, iri: id })}
            />
          </section>
        )}
        <div className="flex min-w-0 flex-1 flex-col gap-3 overflow-y-auto p-3">
          <EntityNameField
            copy={copy}
            type={propertyType}
            label={isObjectProperty ? "Object Property" : "Data Property"}
            placeholder="Select a property or type name..."
            value={property}
            onChange={chooseProperty}
            next={isTargetMissing ? targetField : undefined}
          />
          {isObjectProperty ? (
            <EntityNameField
              ref={individualField}
              copy={copy}
              type="individual"
              label="Individual"
              placeholder="Enter individual name"
              value={target}
              onChange={setTarget}
            />
          ) : (
            <>
              <Field label="Value" hint="Enter confirms, Shift+Enter begins a new line">
                {field => (
                  <TextArea
                    {...field}
                    ref={valueField}
                    mono
                    dir="auto"
                    placeholder="Enter literal value..."
                    value={target.text}
                    onChange={event => setTarget({ text: event.target.value })}
                    onConfirm={({ form }) => form?.requestSubmit()}
                  />
                )}
              </Field>
              <Field label="Language Tag" required={needsLanguage}>
                {field => (
                  <TextInput
                    {...field}
                    ref={languageField}
                    placeholder="e.g. en, fr"
                    value={language}
                    onChange={event => {
                      setLanguage(event.target.value)
                      if (!takesLanguage(datatype)) setDatatype("xsd:string")
                    }}
                  />
                )}
              </Field>
              <Field label="Datatype">
                {field => (
                  <Select {...field} value={datatype} onChange={event => chooseDatatype(event.target.value)}>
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

/** The datatype in which the values of a property are written. */
function datatypeOf(tree: readonly PropertyItem[], iri: string | undefined): string | undefined {
  const datatype = findNode(tree, iri ?? "")?.valueDatatype
  return datatype && datatypeName(datatype)
}
