/*
 * Connects the assertions about an individual with the dialog that writes them and the service
 * that stores them. Adding and editing are one path: the dialog's result becomes an assertion in
 * `assertionFrom`, names without an IRI become new entities on the way, and a single call sends
 * what is removed, added and created. `initialOf` prepares an existing assertion for the dialog,
 * and `isSame` stops an edit that changes nothing before it is sent.
 */
import { expandPrefixedName, isWrittenIri } from "../core/iriNames.ts"
import type { Assertion, NewEntity } from "../editing/combinedEdits.ts"
import { mutationService } from "../editing/mutationService.ts"
import { datatypeName } from "../ontology/datatypes.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import type { EntityRecord } from "../ontology/entityRecord.ts"
import type { IndividualItem } from "../ontology/individualItem.ts"
import { type AssertionResult, PropertyAssertionDialog } from "../pickers/PropertyAssertionDialog.tsx"
import type { PickerSources } from "../pickers/pickerSources.ts"
import type { DescriptionProps } from "./EntityEditor.tsx"

export interface DescribedIndividual extends Omit<DescriptionProps<EntityKind>, "entity"> {
  readonly entity: EntityRecord & Pick<IndividualItem, "propertyAssertions">
}

/** What an assertion says, as its dialog and its section have to know. */
export interface AssertionKind {
  readonly isObjectProperty: boolean
  readonly isNegative: boolean
}

/** A stated assertion, as the record of an individual lists it. */
type StatedAssertion = Assertion & Partial<AssertionResult>

/** What "Add", "Edit" and "Delete" do with the assertions about an individual. */
export function assertionEdits({ subject, entity, edits, openPicker }: DescribedIndividual) {
  const { copy, iri } = subject
  return {
    // With `replaced` this is an edit, without it an addition. `isNegative` comes from the section
    // and not from the dialog, so an edit cannot turn an assertion into its opposite.
    onAdd({ isObjectProperty, isNegative }: AssertionKind, replaced?: StatedAssertion) {
      const what = isNegative
        ? `Negative ${isObjectProperty ? "object" : "data"} property assertions`
        : "Property assertions"
      openPicker((sources, onClose) => (
        <PropertyAssertionDialog
          isOpen
          title={`${what}: ${entity.label}`}
          isObjectProperty={isObjectProperty}
          copy={copy}
          objectPropertiesTree={sources.properties.objectPropertyHierarchy}
          dataPropertiesTree={sources.properties.dataPropertyHierarchy}
          initial={replaced && initialOf(replaced)}
          onConfirm={async result => {
            // Has to come before the comparison, which needs the IRIs. An error thrown here
            // rejects `onConfirm`, and no change is sent.
            const { assertion, created } = await assertionFrom(result, sources, iri)
            const added = { ...assertion, isNegative }
            if (replaced && isSame(replaced, added)) return
            await edits.edit(() =>
              mutationService.changeAssertion(copy, iri, {
                ...(replaced && { removed: replaced }),
                added,
                created,
              }),
            )
          }}
          onCancel={onClose}
        />
      ))
    },
    // Sends `removed` alone, so nothing takes its place.
    deletePropertyAssertion: (removed: StatedAssertion) =>
      mutationService.changeAssertion(copy, iri, { removed }),
  }
}

/**
 * The dialog has one text for the target, `targetLabel`, so a literal's value goes there;
 * `assertionFrom` takes it out again as `targetLiteral`. The datatype is given by its name, which
 * is why `isSame` has to expand it before comparing.
 */
function initialOf(assertion: StatedAssertion): Partial<AssertionResult> {
  const { targetLiteral, targetLabel, datatype } = assertion
  return {
    ...assertion,
    targetLabel: targetLiteral ?? targetLabel,
    datatype: datatype && datatypeName(datatype),
  }
}

/** What the dialog says, with the entities that it names for the first time. */
async function assertionFrom(
  result: AssertionResult,
  sources: PickerSources,
  individualIri: string,
): Promise<{ readonly assertion: Assertion; readonly created: readonly NewEntity[] }> {
  const { isObjectProperty, language, datatype } = result
  // Filled by `newIri` as a side effect, so it is complete only once both the property and the
  // target have been awaited.
  const created: NewEntity[] = []
  // Returns the IRI for a typed name and notes the entity in `created` if it had to be named.
  // Blank text throws, and a written IRI is returned as it is, without creating anything.
  const newIri = async (kind: NewEntity["kind"], text: string) => {
    const name = text.trim()
    if (!name) throw new Error("Property and value cannot be empty.")
    // The server reads these as it does in expressions, and knows the prefixes.
    if (isWrittenIri(name)) return name
    // What is new stands beside the individual.
    const namespace = individualIri.slice(0, individualIri.lastIndexOf("#") + 1)
    // For an individual whose IRI ends in `pets#Rex` the namespace ends in `pets#`. Without a `#`
    // the slice is empty, and `undefined` is passed in its place.
    const entity = { kind, ...(await sources.nameEntity(kind, name, namespace || undefined)) }
    created.push(entity)
    return entity.iri
  }
  // An IRI picked in the dialog wins; the typed label counts only where there is none. The target
  // of an object property below follows the same rule.
  const propertyIri =
    result.propertyIri ??
    (await newIri(isObjectProperty ? "ObjectProperties" : "DataProperties", result.propertyLabel))
  const assertion = isObjectProperty
    ? { propertyIri, targetIri: result.targetIri ?? (await newIri("Individuals", result.targetLabel)) }
    : { propertyIri, targetLiteral: result.targetLabel, language, datatype }
  return { assertion, created }
}

function isSame(one: Assertion, other: Assertion): boolean {
  // Brings both sides to one form: a missing language equals an empty one, and a missing datatype
  // equals `xsd:string`. The datatype is left out for a target IRI or a text with a language, so
  // "cat" in "en" is the same with or without a datatype, while "cat" in "de" differs.
  const parts = ({ propertyIri, targetIri, targetLiteral, language, datatype }: Assertion) =>
    JSON.stringify([
      propertyIri,
      targetIri ?? targetLiteral,
      language || "",
      targetIri || language ? "" : expandPrefixedName(datatype || "xsd:string"),
    ])
  return parts(one) === parts(other)
}
