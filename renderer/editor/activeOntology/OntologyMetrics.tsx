import { CircleDot, CirclePlus } from "lucide-react"
import { owl2DatatypeIris, withOwnEntries } from "../../pickers/datatypes.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { EditorScreenModel } from "../model/types.ts"

interface Metric {
  readonly label: string
  /** A counter of the ontology's metadata. */
  readonly field: string
  /** What there is besides, used in this ontology or not. */
  readonly available?: {
    readonly name: string
    readonly count: (model: EditorScreenModel) => number
    readonly isFallback?: true
  }
}

const sections: readonly { readonly title: string; readonly metrics: readonly Metric[] }[] = [
  {
    title: "Ontology metrics",
    metrics: [
      { label: "Axiom", field: "axiomCount" },
      { label: "Logical axiom", field: "logicalAxiomCount" },
      { label: "Declaration axiom", field: "declarationAxiomCount" },
      { label: "Class", field: "classCount" },
      { label: "Object property", field: "objectPropertyCount" },
      { label: "Data property", field: "dataPropertyCount" },
      { label: "Individual", field: "individualCount" },
      {
        label: "Annotation property",
        field: "annotationPropertyCount",
        available: {
          name: "properties",
          count: model => model.annotationProperties.length,
          isFallback: true,
        },
      },
      {
        label: "Datatype",
        field: "datatypeCount",
        available: {
          name: "datatypes",
          count: model => withOwnEntries(owl2DatatypeIris, model.datatypes).length,
        },
      },
      { label: "Imports", field: "importsCount" },
      { label: "Prefixes", field: "prefixCount" },
      { label: "Triples", field: "tripleCount" },
    ],
  },
  {
    title: "Class axioms",
    metrics: [
      { label: "SubClassOf", field: "subClassOfAxiomCount" },
      { label: "EquivalentClasses", field: "equivalentClassesAxiomCount" },
      { label: "DisjointClasses", field: "disjointClassesAxiomCount" },
      { label: "GCI count", field: "gciCount" },
      { label: "Hidden GCI Count", field: "hiddenGciCount" },
    ],
  },
  {
    title: "Property axioms",
    metrics: [
      { label: "SubObjectPropertyOf", field: "subObjectPropertyOfAxiomCount" },
      { label: "InverseObjectProperties", field: "inverseObjectPropertiesAxiomCount" },
      { label: "Object domain", field: "objectPropertyDomainAxiomCount" },
      { label: "Object range", field: "objectPropertyRangeAxiomCount" },
      { label: "Data domain", field: "dataPropertyDomainAxiomCount" },
      { label: "Data range", field: "dataPropertyRangeAxiomCount" },
    ],
  },
  {
    title: "Assertion axioms",
    metrics: [
      { label: "Class assertions", field: "classAssertionAxiomCount" },
      { label: "Object assertions", field: "objectPropertyAssertionAxiomCount" },
      { label: "Data assertions", field: "dataPropertyAssertionAxiomCount" },
      { label: "Annotation assertions", field: "annotationAssertionAxiomCount" },
    ],
  },
]

/** How much there is of everything in the ontology. */
export function OntologyMetrics() {
  return (
    <aside
      aria-label="Metrics"
      className="shrink-0 border-line bg-surface px-4 pb-4 max-md:border-t md:w-80 md:overflow-y-auto md:border-l"
    >
      {sections.map(({ title, metrics }) => (
        <section key={title} aria-label={title} className="pt-3">
          <h2 className="pb-1 font-semibold">{title}</h2>
          <dl>
            {metrics.map(metric => (
              <MetricRow key={metric.label} metric={metric} />
            ))}
          </dl>
        </section>
      ))}
    </aside>
  )
}

function MetricRow({ metric }: { readonly metric: Metric }) {
  const { label, available } = metric
  const store = useEditorScreenStore()
  const { count, showsAvailable } = useEditorScreen(model => ({
    count: shownCount(metric, model),
    showsAvailable: model.availableCounts.includes(label),
  }))
  if (count === undefined) return null
  const toggle = () =>
    store.setState(({ availableCounts: labels }) => ({
      availableCounts: showsAvailable ? labels.filter(other => other !== label) : [...labels, label],
    }))
  return (
    <div className="flex h-6 items-center gap-1">
      <dt className="min-w-0 truncate text-muted">{label}</dt>
      {available && (
        <IconButton
          size="small"
          label={`${label}: show all that are available`}
          tooltip={
            showsAvailable
              ? `Showing all ${available.name} available to pick from. Click to see only what's used in this file.`
              : `Showing ${available.name} used in this file. Click to see all ${available.name} available to pick from.`
          }
          pressed={showsAvailable}
          icon={showsAvailable ? <CirclePlus size={13} /> : <CircleDot size={13} />}
          className="rounded-full"
          onClick={toggle}
        />
      )}
      <dd className="ml-auto tabular-nums select-text">{count.toLocaleString()}</dd>
    </div>
  )
}

/** Undefined when nobody has counted: a zero is a count. */
export function shownCount(
  { label, field, available }: Metric,
  model: EditorScreenModel,
): number | undefined {
  const used = model.metadata?.[field]
  if (typeof used === "number") {
    return available && model.availableCounts.includes(label) ? available.count(model) : used
  }
  return available?.isFallback ? available.count(model) : undefined
}
