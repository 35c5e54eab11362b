/*
 * Draws the ontology's counters in titled groups, from a table that maps each label on the screen
 * to a field of the metadata. For two of the fields the user can switch between what the ontology
 * uses and what is available to pick from. The switched fields are listed in the screen store
 * under availableCounts, and shownCount decides from that list and the metadata which number a row
 * gets. A row without a number is not drawn.
 */
import { CircleDot, CirclePlus } from "lucide-react"
import { owl2DatatypeIris, withOwnEntries } from "../../ontology/datatypes.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { EditorScreenModel, OntologyMetadata } from "../model/types.ts"

/** The counters of the ontology's metadata, by their names on the screen. */
const sections = {
  "Ontology metrics": {
    Axiom: "axiomCount",
    "Logical axiom": "logicalAxiomCount",
    "Declaration axiom": "declarationAxiomCount",
    Class: "classCount",
    "Object property": "objectPropertyCount",
    "Data property": "dataPropertyCount",
    Individual: "individualCount",
    "Annotation property": "annotationPropertyCount",
    Datatype: "datatypeCount",
    Imports: "importsCount",
    Prefixes: "prefixCount",
    Triples: "tripleCount",
  },
  "Class axioms": {
    SubClassOf: "subClassOfAxiomCount",
    EquivalentClasses: "equivalentClassesAxiomCount",
    DisjointClasses: "disjointClassesAxiomCount",
    "GCI count": "gciCount",
    "Hidden GCI Count": "hiddenGciCount",
  },
  "Property axioms": {
    SubObjectPropertyOf: "subObjectPropertyOfAxiomCount",
    InverseObjectProperties: "inverseObjectPropertiesAxiomCount",
    "Object domain": "objectPropertyDomainAxiomCount",
    "Object range": "objectPropertyRangeAxiomCount",
    "Data domain": "dataPropertyDomainAxiomCount",
    "Data range": "dataPropertyRangeAxiomCount",
  },
  "Assertion axioms": {
    "Class assertions": "classAssertionAxiomCount",
    "Object assertions": "objectPropertyAssertionAxiomCount",
    "Data assertions": "dataPropertyAssertionAxiomCount",
    "Annotation assertions": "annotationAssertionAxiomCount",
  },
} as const satisfies Readonly<Record<string, Readonly<Record<string, keyof OntologyMetadata>>>>

/**
 * The name completes the tooltip's sentences, as in "Showing properties used in this file". The
 * count is a function of the model, so it is taken afresh whenever a selector runs.
 */
interface Available {
  readonly name: string
  readonly count: (model: EditorScreenModel) => number
}

/** Of these there is more to pick from than the ontology uses. */
const available: Readonly<Record<string, Available>> = {
  annotationPropertyCount: { name: "properties", count: model => model.annotationProperties.length },
  datatypeCount: {
    name: "datatypes",
    // Counts the list that withOwnEntries makes from the OWL 2 datatypes and the model's own, not
    // the model's list alone.
    count: model => withOwnEntries(owl2DatatypeIris, model.datatypes).length,
  },
}

/** Undefined when nobody has counted: a zero is a count. */
export function shownCount(field: keyof OntologyMetadata, model: EditorScreenModel): number | undefined {
  // A metadata field need not hold a number, and metadata may be absent altogether; both cases
  // count as missing.
  const used = model.metadata?.[field]
  const isMissing = typeof used !== "number"
  // Say metadata gives 3 annotation properties and the model lists 40. The row shows 3, or 40 once
  // switched. If the metadata has no number, annotationPropertyCount shows 40 even when not
  // switched, while for other fields the switch is ignored and the result is undefined.
  if (isMissing ? field === "annotationPropertyCount" : model.availableCounts.includes(field)) {
    // A field without an entry in available yields undefined here, which hides its row, so only
    // fields that have an entry belong in availableCounts.
    return available[field]?.count(model)
  }
  return isMissing ? undefined : used
}

/** How much there is of everything in the ontology. */
export function OntologyMetrics() {
  // Headings come from the table alone, so a section keeps its title even when none of its rows
  // has a number to show.
  return (
    <aside
      aria-label="Metrics"
      className="shrink-0 border-line bg-surface px-4 pb-4 max-lg:border-t lg:w-80 lg:overflow-y-auto lg:border-l"
    >
      {Object.entries(sections).map(([title, metrics]) => (
        <section key={title} aria-label={title} className="pt-3">
          <h2 className="pb-1 font-semibold">{title}</h2>
          <dl>
            {Object.entries(metrics).map(([label, field]) => (
              <MetricRow key={field} label={label} field={field} />
            ))}
          </dl>
        </section>
      ))}
    </aside>
  )
}

function MetricRow({ label, field }: { readonly label: string; readonly field: keyof OntologyMetadata }) {
  // This is undefined for a field with no entry in available, and such a row gets no switch.
  const name = available[field]?.name
  const store = useEditorScreenStore()
  const { count, showsAvailable } = useEditorScreen(model => ({
    count: shownCount(field, model),
    showsAvailable: model.availableCounts.includes(field),
  }))
  // The return must stay below the hooks, which React requires to run in the same order on each
  // render. The comparison is with undefined so that a count of 0 still gets its row.
  if (count === undefined) return null
  // Adds or removes this field only, so the two switches work independently of each other.
  const toggle = () =>
    store.setState(({ availableCounts: fields }) => ({
      availableCounts: showsAvailable ? fields.filter(other => other !== field) : [...fields, field],
    }))
  return (
    <div className="flex h-6 items-center">
      <dt className="flex min-w-0 items-center gap-1 text-muted">
        <span className="truncate">{label}</span>
        {name && (
          <IconButton
            size="small"
            label={`${label}: show all that are available`}
            tooltip={
              showsAvailable
                ? `Showing all ${name} available to pick from. Click to see only what's used in this file.`
                : `Showing ${name} used in this file. Click to see all ${name} available to pick from.`
            }
            pressed={showsAvailable}
            icon={showsAvailable ? <CirclePlus size={13} /> : <CircleDot size={13} />}
            className="rounded-full"
            onClick={toggle}
          />
        )}
      </dt>
      <dd className="ml-auto tabular-nums select-text">{count.toLocaleString()}</dd>
    </div>
  )
}
