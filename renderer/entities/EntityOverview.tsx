import { useMemo } from "react"
import { navigateToEntity } from "../editing/navigateToEntity.ts"
import { Badge } from "../ui/Badge.tsx"
import type { SectionTheme } from "./AxiomSection.tsx"
import type { EntityWord } from "./classItem.ts"
import { EntityAnnotations } from "./EntityAnnotations.tsx"
import { EntityHeader } from "./EntityHeader.tsx"
import type { EntityEditorProps } from "./entityEditorProps.ts"
import type { EntityItem, EntityKind } from "./entityItem.ts"
import { MultiItemSection } from "./MultiItemSection.tsx"
import { PROPERTY_CHARACTERISTICS } from "./propertyItem.ts"

interface OverviewSection {
  readonly title: string
  readonly items: readonly string[] | undefined
  readonly type?: EntityWord
}

const themes: Readonly<Partial<Record<EntityKind, SectionTheme>>> = {
  ObjectProperties: "blue",
  DataProperties: "green",
  AnnotationProperties: "orange",
  Individuals: "purple",
}

/** An entity that has no editor of its own yet: what is known of it, to be read and annotated. */
export function EntityOverview(props: EntityEditorProps<EntityItem> & { readonly kind: EntityKind }) {
  const { item, kind, projectId, findLabels } = props
  // biome-ignore lint/correctness/useExhaustiveDependencies: another entity names others
  const labels = useMemo(findLabels, [item])
  const characteristics = "characteristics" in item ? (item.characteristics ?? []) : []
  return (
    <section aria-label="Selected entity" className="flex min-h-0 min-w-0 flex-1 flex-col bg-surface">
      <EntityHeader kind={kind} label={item.label} iri={item.id} />
      <div className="min-h-0 flex-1 overflow-y-auto border-t border-line pb-6">
        <EntityAnnotations {...props} />
        {characteristics.length > 0 && (
          <div className="flex flex-wrap gap-1 px-4 py-1.5">
            {PROPERTY_CHARACTERISTICS.filter(({ key }) => characteristics.includes(key)).map(
              ({ key, label }) => (
                <Badge key={key}>{label}</Badge>
              ),
            )}
          </div>
        )}
        {sectionsOf(item)
          .filter(({ items }) => items?.length)
          .map(({ title, items, type }) => (
            <MultiItemSection
              key={title}
              title={title}
              items={items}
              themeColor={themes[kind] ?? "yellow"}
              itemEntityType={type}
              labelLookup={labels}
              onNavigate={(entityIRI, entityType) => navigateToEntity({ projectId, entityIRI, entityType })}
            />
          ))}
      </div>
    </section>
  )
}

function sectionsOf(item: EntityItem): readonly OverviewSection[] {
  if ("types" in item) return [{ title: "Types", items: item.types, type: "class" }]
  if (!("type" in item)) return []
  const isData = item.type === "DatatypeProperty"
  return [
    { title: "Domains (Intersection)", items: item.domains, type: "class" },
    { title: "Ranges (Intersection)", items: item.ranges, ...(!isData && { type: "class" }) },
    { title: "SubProperty Of", items: item.superProperties },
    { title: "Inverse Of", items: item.inverseProperties },
    { title: "Equivalent To", items: item.equivalentProperties },
    { title: "Disjoint With", items: item.disjointProperties },
  ]
}
