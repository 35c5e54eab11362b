import { resolveUserIdentity } from "../core/hostEnvironment.ts"
import { expandPrefixedName, isAbsoluteIri, shortIriName } from "../core/iriNames.ts"
import { notificationService } from "../core/notificationService.ts"
import type { Assertion, NewEntity } from "../editing/combinedEdits.ts"
import { mutationService } from "../editing/mutationService.ts"
import { literalDatatypes } from "../ontology/datatypes.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import type { EntityRecord } from "../ontology/entityRecord.ts"
import type { IndividualItem } from "../ontology/individualItem.ts"
import { nameToIriLocalPart } from "../ontology/newEntityName.ts"
import { searchOntology, tabToSearchType } from "../ontology/ontologySearch.ts"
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
  const { projectId, iri } = subject
  return {
    onAdd({ isObjectProperty, isNegative }: AssertionKind, replaced?: StatedAssertion) {
      const what = isNegative
        ? `Negative ${isObjectProperty ? "object" : "data"} property assertions`
        : "Property assertions"
      openPicker((sources, onClose) => (
        <PropertyAssertionDialog
          isOpen
          title={`${what}: ${entity.label}`}
          isObjectProperty={isObjectProperty}
          projectId={projectId}
          objectPropertiesTree={sources.properties.objectPropertyHierarchy}
          dataPropertiesTree={sources.properties.dataPropertyHierarchy}
          propertySuggestions={suggestions(propertiesFor(sources, isObjectProperty))}
          targetSuggestions={isObjectProperty ? suggestions(sources.individuals) : []}
          initial={replaced && initialOf(replaced)}
          onConfirm={async result => {
            const { assertion, created } = await assertionFrom(result, sources, iri)
            const added = { ...assertion, isNegative }
            if (replaced && isSame(replaced, added)) return
            await edits.edit(() =>
              mutationService.changeAssertion(projectId, iri, {
                ...(replaced && { removed: replaced }),
                added,
                created,
              }),
            )
            if (created.length > 0)
              notificationService.info(
                "Created",
                `Nothing was called so yet. New: ${created.map(entity => entity.iri).join(" and ")}`,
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

/** What the dialog says, with the entities that it names for the first time. */
async function assertionFrom(
  result: AssertionResult,
  sources: PickerSources,
  individualIri: string,
): Promise<{ readonly assertion: Assertion; readonly created: readonly NewEntity[] }> {
  const { isObjectProperty, language, datatype } = result
  const created: NewEntity[] = []
  const iriOf = async (kind: NewEntity["kind"], name: string, known: readonly Named[]) => {
    if (!name.trim()) throw new Error("Property and value cannot be empty.")
    const iri = await resolveEntityIriByLabel(name, { kind, known, projectId: sources.projectId })
    if (iri) return iri
    // What is new stands beside the individual.
    const namespace = individualIri.slice(0, individualIri.lastIndexOf("#") + 1)
    const entity = { kind, ...sources.nameEntity(name.trim(), namespace || undefined) }
    created.push(entity)
    return entity.iri
  }
  const propertyIri =
    result.propertyIri ??
    (await iriOf(
      isObjectProperty ? "ObjectProperties" : "DataProperties",
      result.propertyLabel,
      propertiesFor(sources, isObjectProperty),
    ))
  const assertion = isObjectProperty
    ? {
        propertyIri,
        targetIri: result.targetIri ?? (await iriOf("Individuals", result.targetLabel, sources.individuals)),
      }
    : { propertyIri, targetLiteral: result.targetLabel, language, datatype }
  return { assertion, created }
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
  if (isAbsoluteIri(name)) return name
  const called = (entities: readonly Named[]) => {
    const labelled = entities.filter(({ label }) => label.toLowerCase() === name.toLowerCase())
    return labelled.length > 0
      ? labelled
      : entities.filter(({ id }) => shortIriName(id) === nameToIriLocalPart(name))
  }
  const type = tabToSearchType[kind]
  let found = called(known)
  if (found.length === 0 && projectId && name) {
    const { userId } = resolveUserIdentity()
    const options = {
      query: name,
      types: [type],
      scope: "closure",
      userId,
    } as const
    found = called((await searchOntology(projectId, options)).groups[type] ?? [])
  }
  if (found.length > 1)
    throw new Error(`Several entities are called “${name}”. Choose one of them from the list.`)
  // The server reads these as it does in expressions, and knows the prefixes.
  return found[0]?.id ?? (/^<.*>$|^[\w.-]*:\S+$/.test(name) ? name : undefined)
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
