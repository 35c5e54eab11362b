/*
 * Draws an individual's property assertions in two sections, one for object and one for data
 * properties: either those that hold or, with isNegative, those stated not to hold. The assertions
 * are sorted together, then each section filters its own out of that list and hands them to
 * AssertionRow. Adding, editing and deleting go through assertionEdits, after a check of
 * isViewOnly that calls onViewOnlyAction instead. Inferred assertions stand in the same sections
 * but get neither edit nor remove.
 */
import { useMemo } from "react"
import type { PropertyAssertion } from "../../protocol/entities.ts"
import { compareAsRead } from "../../protocol/sortKeyOf.ts"
import { assertionTarget } from "../ontology/individualItem.ts"
import { LiteralMark } from "./AnnotationList.tsx"
import { type AssertionKind, assertionEdits, type DescribedIndividual } from "./assertionEdits.tsx"
import { EditorRow } from "./EditorRow.tsx"
import { targetIri } from "./itemPieces.ts"
import { ManchesterText } from "./ManchesterDefinition.tsx"
import type { ManchesterPiece } from "./manchesterPieces.ts"
import { SectionFrame } from "./SectionFrame.tsx"

interface AssertionSection extends AssertionKind {
  readonly title: string
}

/**
 * The two flags together pick out one section, so an assertion falls into exactly one of the four.
 * The titles are also the React keys and supply the add button's name, which drops the final s, so
 * they must differ from each other and end in a plural s.
 */
const sections: readonly AssertionSection[] = [
  { title: "Object property assertions", isObjectProperty: true, isNegative: false },
  { title: "Data property assertions", isObjectProperty: false, isNegative: false },
  { title: "Negative object property assertions", isObjectProperty: true, isNegative: true },
  { title: "Negative data property assertions", isObjectProperty: false, isNegative: true },
]

/** An individual's relations to others and its values; the negative ones are those that do not hold. */
export function AssertionSections({
  isNegative,
  ...props
}: DescribedIndividual & { readonly isNegative: boolean }) {
  const { entity, isDescriptionLoaded, isViewOnly, onViewOnlyAction } = props
  const { onAdd } = assertionEdits(props)
  // The order depends on the assertions alone, so a render for another reason reuses the sorted
  // list. Filtering it later keeps that order within each section.
  const assertions = useMemo(
    () => inReadingOrder(entity.propertyAssertions ?? []),
    [entity.propertyAssertions],
  )
  const shown = sections.filter(section => section.isNegative === isNegative)
  return shown.map(section => (
    <SectionFrame
      key={section.title}
      title={section.title}
      rows={assertions.filter(
        assertion =>
          assertion.isObjectProperty === section.isObjectProperty &&
          (assertion.isNegative ?? false) === isNegative,
      )}
      rowKey={({ id }) => id}
      renderRow={assertion => <AssertionRow {...props} section={section} assertion={assertion} />}
      emptyMessage={
        // Half of it would say nothing that the title does not say.
        isDescriptionLoaded && (
          <span className="hidden @min-[512px]:inline">No {section.title.toLowerCase()}</span>
        )
      }
      themeColor="purple"
      isTall
      addName={`Add ${section.title.toLowerCase().replace(/s$/, "")}`}
      onAdd={() => (isViewOnly ? onViewOnlyAction?.() : onAdd(section))}
    />
  ))
}

/** What is stated before what follows from it, each by property and then by target. */
function inReadingOrder(assertions: readonly PropertyAssertion[]): readonly PropertyAssertion[] {
  // A later comparison counts only when those before it give 0. A stated assertion against an
  // inferred one gives 0 - 1 = -1 and comes first, whatever its property; a missing isInferred
  // counts as stated. toSorted returns a copy, so the entity's own array keeps its order.
  return assertions.toSorted(
    (a, b) =>
      Number(a.isInferred ?? false) - Number(b.isInferred ?? false) ||
      compareAsRead(a.propertyLabel, b.propertyLabel) ||
      compareAsRead(assertionTarget(a), assertionTarget(b)),
  )
}

function AssertionRow(
  props: DescribedIndividual & {
    readonly section: AssertionSection
    readonly assertion: PropertyAssertion
  },
) {
  const { subject, edits, section, assertion, onNavigate, isViewOnly, onViewOnlyAction } = props
  const { isObjectProperty, isInferred = false, propertyIri, propertyLabel } = assertion
  // The same onAdd serves two uses: given the section alone it adds, given an assertion as well it
  // edits that one.
  const { onAdd, deletePropertyAssertion } = assertionEdits(props)
  const target = assertionTarget(assertion)
  const name = `${propertyLabel} ${target}`
  // Edit and remove both pass through here, so with isViewOnly the change itself is not run.
  const guarded = (run: () => unknown) => (isViewOnly ? onViewOnlyAction?.() : run())
  const failure = { title: "Delete Failed", text: "Failed to delete property assertion" }
  return (
    <EditorRow
      mark={isObjectProperty ? "objectProperty" : "dataProperty"}
      iri={targetIri(propertyIri)}
      axiomId={assertion.id}
      isInferred={isInferred}
      copy={isInferred ? undefined : subject.copy}
      parentEntityIri={subject.iri}
      sectionName="Property assertions"
      isAnnotated={assertion.isAnnotated ?? false}
      isViewOnly={isViewOnly ?? false}
      tooltip={isInferred ? "Inferred by reasoner (read-only)" : undefined}
      {...(!isInferred && {
        edit: { label: `Edit ${name}`, run: () => guarded(() => onAdd(section, assertion)) },
        remove: {
          label: `Remove ${name}`,
          run: () => guarded(() => edits.editOrTell(failure, () => deletePropertyAssertion(assertion))),
        },
      })}
    >
      <ManchesterText pieces={assertionPieces(assertion)} onNavigate={onNavigate} />{" "}
      <LiteralMark literal={assertion} />
    </EditorRow>
  )
}

function assertionPieces(assertion: PropertyAssertion): readonly ManchesterPiece[] {
  const { isObjectProperty, propertyIri, propertyLabel, targetIri: individual } = assertion
  const target = assertionTarget(assertion)
  const property = {
    iri: targetIri(propertyIri),
    type: isObjectProperty ? "objectProperty" : "dataProperty",
  } as const
  // A negative assertion of hasTopping with the target Cheese reads "NOT hasTopping → Cheese"; a
  // data property has " = " in place of the arrow. The target is tied to an individual only if the
  // assertion has a targetIri; otherwise it is plain text.
  return [
    ...(assertion.isNegative ? [{ text: "NOT ", isKeyword: true }] : []),
    { text: propertyLabel, entity: property },
    { text: isObjectProperty ? " → " : " = " },
    { text: target, ...(individual && { entity: { iri: individual, type: "individual" } }) },
  ]
}
