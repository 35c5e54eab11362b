import { resolveUserIdentity } from "../core/hostEnvironment.ts"
import { expandPrefixedName, isIriText, shortIriName } from "../core/iriNames.ts"
import type { Assertion } from "../editing/combinedEdits.ts"
import { isDraftRequestMode } from "../editing/drafts/draftRequests.ts"
import { mutationService } from "../editing/mutationService.ts"
import { searchOntology, tabToSearchType } from "../hierarchy/ontologySearch.ts"
import { literalDatatypes } from "../pickers/datatypes.ts"
import { type AssertionResult, PropertyAssertionDialog } from "../pickers/PropertyAssertionDialog.tsx"
import type { PickerSources } from "../pickers/pickerSources.ts"
import type { DescriptionProps } from "./EntityEditor.tsx"
import type { EntityKind } from "./entityItem.ts"
import type { EntityRecord } from "./entityRecord.ts"
import type { IndividualItem } from "./individualItem.ts"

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
  const { projectId, iri } = subject
  return {
    onAdd({ isObjectProperty, isNegative }: AssertionKind, replaced?: StatedAssertion) {
      const what = isObjectProperty ? "object property assertion" : "data property assertion"
      openPicker((sources, onClose) => (
        <PropertyAssertionDialog
          isOpen
          title={
            isNegative
              ? `Negative ${what}s: ${entity.label}`
              : replaced
                ? `Property assertions: ${entity.label}`
                : `Add ${what}`
          }
          isObjectProperty={isObjectProperty}
          projectId={projectId}
          objectPropertiesTree={sources.properties.objectPropertyHierarchy}
          dataPropertiesTree={sources.properties.dataPropertyHierarchy}
          propertySuggestions={suggestions(propertiesFor(sources, isObjectProperty))}
          targetSuggestions={isObjectProperty ? suggestions(sources.individuals) : []}
          initial={replaced && initialOf(replaced)}
          onConfirm={async result => {
            const added = { ...(await assertionFrom(result, sources)), isNegative }
            if (replaced && isSame(replaced, added)) return
            await edits.edit(() =>
              mutationService.changeAssertion(projectId, iri, {
                ...(replaced && { removed: replaced }),
                added,
              }),
            )
          }}
          onCancel={onClose}
        />
      ))
    },
    onRemove: (removed: StatedAssertion) => mutationService.changeAssertion(projectId, iri, { removed }),
  }
}

function propertiesFor({ properties }: PickerSources, isObjectProperty: boolean): readonly Named[] {
  return isObjectProperty ? properties.objectProperties : properties.dataProperties
}

function suggestions(entities: readonly Named[]) {
  return entities.map(({ id, label }) => ({ label, value: id }))
}

function initialOf(assertion: StatedAssertion): Partial<AssertionResult> {
  const { targetLiteral, targetLabel, datatype } = assertion
  return {
    ...assertion,
    targetLabel: targetLiteral ?? targetLabel,
    datatype: literalDatatypes.find(name => expandPrefixedName(name) === datatype) ?? datatype,
  }
}

async function assertionFrom(result: AssertionResult, sources: PickerSources): Promise<Assertion> {
  const { isObjectProperty, language, datatype } = result
  const properties = propertiesFor(sources, isObjectProperty)
  const kind = isObjectProperty ? "ObjectProperties" : "DataProperties"
  const propertyIri =
    result.propertyIri ??
    (await resolveEntityIriByLabel(result.propertyLabel, { kind, known: properties, ...sources }))
  const targetIri =
    result.targetIri ??
    (isObjectProperty &&
      (await resolveEntityIriByLabel(result.targetLabel, {
        kind: "Individuals",
        known: sources.individuals,
        ...sources,
      })))
  if (!propertyIri || targetIri === undefined)
    throw new Error(
      isObjectProperty ? "Property or target individual not found." : "Data property not found.",
    )
  return targetIri
    ? { propertyIri, targetIri }
    : { propertyIri, targetLiteral: result.targetLabel, language, datatype }
}

interface Named {
  readonly id: string
  readonly label: string
}

/** The entity of a typed name; undefined when there is none. The server knows those that are not loaded. */
async function resolveEntityIriByLabel(
  text: string,
  where: { readonly kind: EntityKind; readonly known: readonly Named[]; readonly projectId: string | null },
): Promise<string | undefined> {
  const { kind, known, projectId } = where
  const name = text.trim()
  if (isIriText(name)) return name
  const called = (entities: readonly Named[]) =>
    entities.filter(({ id, label }) => (label || shortIriName(id)).toLowerCase() === name.toLowerCase())
  const type = tabToSearchType[kind]
  let found = called(known)
  if (found.length === 0 && projectId && name) {
    const { userId } = resolveUserIdentity()
    const options = {
      query: name,
      types: [type],
      scope: "closure",
      userId,
      draft: isDraftRequestMode(),
    } as const
    found = called((await searchOntology(projectId, options)).groups[type] ?? [])
  }
  if (found.length > 1)
    throw new Error(`Several entities are called “${name}”. Choose one of them from the list.`)
  return found[0]?.id
}

function isSame(one: Assertion, other: Assertion): boolean {
  const parts = ({ propertyIri, targetIri, targetLiteral, language, datatype }: Assertion) =>
    JSON.stringify([
      propertyIri,
      targetIri ?? targetLiteral,
      language || "",
      targetIri || language ? "" : expandPrefixedName(datatype || "xsd:string"),
    ])
  return parts(one) === parts(other)
}
