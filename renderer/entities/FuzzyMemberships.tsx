/*
 * Lists the classes an individual belongs to by degree, each as a link followed by the degree with
 * two decimals, so 0.756 reads 0.76.
 */
import { localName } from "../core/iriNames.ts"
import type { IndividualItem } from "../ontology/individualItem.ts"
import { EditorRow } from "./EditorRow.tsx"
import { ManchesterText, type Navigate } from "./ManchesterDefinition.tsx"
import { SectionFrame } from "./SectionFrame.tsx"

/** The classes to which an individual belongs to some degree. */
export function FuzzyMemberships({
  memberships = [],
  onNavigate,
}: {
  readonly memberships: IndividualItem["fuzzyMemberships"]
  readonly onNavigate: Navigate
}) {
  // Entries without a class or with a degree that is no finite number are dropped, since the row
  // needs both. A degree of 0 is finite and stays.
  const known = memberships.filter(({ classIri, degree }) => classIri && Number.isFinite(degree))
  // Leaves the whole section out, heading included, when nothing usable remains.
  if (known.length === 0) return null
  return (
    <SectionFrame
      title="Fuzzy memberships"
      rows={known}
      rowKey={({ classIri }) => classIri}
      themeColor="purple"
      renderRow={({ classIri: iri, degree }) => (
        <EditorRow mark="class" iri={iri}>
          <ManchesterText
            pieces={[
              { text: localName(iri), entity: { iri, type: "class" } },
              { text: ` ${degree.toFixed(2)}` },
            ]}
            onNavigate={onNavigate}
          />
        </EditorRow>
      )}
    />
  )
}
