import { Pencil, X } from "lucide-react"
import type { PropertyAssertion } from "../../protocol/entities.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { SectionHeader, sectionSpacing } from "./AxiomSection.tsx"
import { type AssertionKind, assertionEdits, type DescribedIndividual } from "./assertionEdits.tsx"
import { EditorRow } from "./EditorRow.tsx"
import { assertionTarget } from "./individualItem.ts"
import { ManchesterText } from "./ManchesterDefinition.tsx"
import type { ManchesterPiece } from "./manchesterPieces.ts"

interface AssertionSection extends AssertionKind {
  readonly title: string
}

const sections: readonly AssertionSection[] = [
  { title: "Object property assertions", isObjectProperty: true, isNegative: false },
  { title: "Data property assertions", isObjectProperty: false, isNegative: false },
  { title: "Negative object property assertions", isObjectProperty: true, isNegative: true },
  { title: "Negative data property assertions", isObjectProperty: false, isNegative: true },
]

/** What is said about an individual: its relations to others, its values, and what does not hold. */
export function AssertionSections(props: DescribedIndividual) {
  const { entity, isViewOnly, onViewOnlyAction } = props
  const { onAdd } = assertionEdits(props)
  return sections.map(section => {
    const assertions = (entity.propertyAssertions ?? []).filter(
      ({ isObjectProperty, isNegative = false }) =>
        isObjectProperty === section.isObjectProperty && isNegative === section.isNegative,
    )
    const isEmpty = assertions.length === 0
    return (
      <section key={section.title} aria-label={section.title} className={sectionSpacing(isEmpty)}>
        <SectionHeader
          title={section.title}
          isEmpty={isEmpty}
          themeColor="purple"
          onAdd={() => (isViewOnly ? onViewOnlyAction?.() : onAdd(section))}
        />
        {assertions.map(assertion => (
          <AssertionRow key={assertion.id} {...props} section={section} assertion={assertion} />
        ))}
      </section>
    )
  })
}

function AssertionRow(
  props: DescribedIndividual & {
    readonly section: AssertionSection
    readonly assertion: PropertyAssertion
  },
) {
  const { subject, edits, section, assertion, onNavigate } = props
  const { isObjectProperty, isInferred = false, propertyIri, propertyLabel } = assertion
  const { onAdd, onRemove } = assertionEdits(props)
  const target = assertionTarget(assertion)
  const name = `${propertyLabel} ${target}`
  const canEdit = !isInferred && !props.isViewOnly
  return (
    <EditorRow
      mark={isObjectProperty ? "objectProperty" : "dataProperty"}
      iri={propertyIri}
      isInferred={isInferred}
      isBusy={false}
      projectId={undefined}
      parentEntityIri={subject.iri}
      sectionName={section.title}
      annotationsTitle=""
      annotationsTooltip=""
      isViewOnly={props.isViewOnly ?? false}
      className="border-transparent"
      buttons={
        canEdit && (
          <>
            <IconButton
              size="small"
              label={`Edit ${name}`}
              icon={<Pencil size={13} />}
              onClick={() => onAdd(section, assertion)}
            />
            <IconButton
              size="small"
              danger
              label={`Remove ${name}`}
              icon={<X size={13} />}
              onClick={() =>
                edits.editOrTell(
                  { title: "Delete Failed", text: "Failed to delete property assertion" },
                  () => onRemove(assertion),
                )
              }
            />
          </>
        )
      }
    >
      <ManchesterText pieces={assertionPieces(assertion)} onNavigate={onNavigate} />
    </EditorRow>
  )
}

function assertionPieces(assertion: PropertyAssertion): readonly ManchesterPiece[] {
  const { isObjectProperty, propertyIri, propertyLabel, targetIri, language } = assertion
  const target = assertionTarget(assertion)
  const property = { iri: propertyIri, type: isObjectProperty ? "objectProperty" : "dataProperty" } as const
  return [
    ...(assertion.isNegative ? [{ text: "NOT ", isKeyword: true }] : []),
    { text: propertyLabel, entity: property },
    { text: isObjectProperty ? " → " : " = " },
    { text: target, ...(targetIri && { entity: { iri: targetIri, type: "individual" } }) },
    { text: language ? ` @${language}` : "" },
  ]
}
