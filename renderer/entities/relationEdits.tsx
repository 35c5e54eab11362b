import type { ReactNode } from "react"
import { shortIriName } from "../core/iriNames.ts"
import type { RelationName } from "../editing/combinedEdits.ts"
import { mutationService } from "../editing/mutationService.ts"
import { ClassSelectorDialog } from "../pickers/ClassSelectorDialog.tsx"
import { DatatypeRestrictionDialog } from "../pickers/DatatypeRestrictionDialog.tsx"
import { DomainClassSelectorDialog } from "../pickers/DomainClassSelectorDialog.tsx"
import { IndividualSelectorDialog } from "../pickers/IndividualSelectorDialog.tsx"
import { PropertyChainDialog } from "../pickers/PropertyChainDialog.tsx"
import { PropertySelectorDialog } from "../pickers/PropertySelectorDialog.tsx"
import type { PickerSources } from "../pickers/pickerSources.ts"
import { RangeDatatypeSelectorDialog } from "../pickers/RangeDatatypeSelectorDialog.tsx"
import { SuperPropertySelectorDialog } from "../pickers/SuperPropertySelectorDialog.tsx"
import type { DescriptionProps } from "./EntityEditor.tsx"
import type { EntityKind } from "./entityItem.ts"
import { entityRelations, type RelatedEntity } from "./entityRelations.ts"

/** What a dialog for one relation is given. */
interface RelationPicker {
  readonly kind: EntityKind
  readonly iri: string
  readonly entity: RelatedEntity
  /** The entry to replace; none to add one. */
  readonly replaced: string | undefined
  readonly sources: PickerSources
  readonly onClose: () => void
  /** States the relation with what was picked, in place of the replaced entry. */
  readonly onPick: (...targets: readonly string[]) => Promise<void>
}

/**
 * What "Add", "Edit" and "Delete" do in the sections of properties and individuals: the dialog of each relation, and
 * one edit for what was picked in it.
 */
export function relationEdits({ subject, entity, edits, openPicker }: DescriptionProps<EntityKind>) {
  const { projectId, iri, kind } = subject
  return {
    onAdd(relation: RelationName, replaced?: string) {
      const onPick = async (...targets: readonly string[]) => {
        const added = targets.filter(target => target !== replaced)
        const removed = replaced && !targets.includes(replaced) ? [replaced] : []
        if (added.length + removed.length === 0) return
        await edits.edit(() => mutationService.changeRelation(projectId, iri, relation, { removed, added }))
      }
      openPicker((sources, onClose) =>
        drawPicker(relation, { kind, iri, entity, replaced, sources, onClose, onPick }),
      )
    },
    onRemove: (relation: RelationName, target: string) =>
      mutationService.changeRelation(projectId, iri, relation, { removed: [target] }),
  }
}

function drawPicker(relation: RelationName, picker: RelationPicker): ReactNode {
  const { kind, iri, entity, replaced, sources, onClose, onPick } = picker
  const frame = { isOpen: true, onClose }
  const title = `'${entity.label || shortIriName(iri)}'`
  const without = (iris: readonly string[] = []) => iris.filter(other => other !== replaced)

  switch (relation) {
    case "domain":
      return kind === "AnnotationProperties" ? (
        <DomainClassSelectorDialog
          {...frame}
          {...sources.classes}
          onConfirm={onPick}
          selectedDomains={without(entity.domains)}
        />
      ) : (
        <ClassSelectorDialog
          {...frame}
          {...sources.classes}
          title="Add Domain"
          onSelect={({ id }) => onPick(id)}
        />
      )
    case "range":
      if (kind === "AnnotationProperties") {
        return (
          <RangeDatatypeSelectorDialog
            {...frame}
            onConfirm={onPick}
            title="Range (intersection)"
            datatypes={sources.datatypes}
            selectedRanges={without(entity.ranges)}
          />
        )
      }
      return kind === "DataProperties" ? (
        <DatatypeRestrictionDialog
          {...frame}
          onConfirm={onPick}
          title={title}
          datatypes={sources.datatypes}
          initialRange={replaced}
        />
      ) : (
        <ClassSelectorDialog
          {...frame}
          {...sources.classes}
          title="Add Range"
          onSelect={({ id }) => onPick(id)}
        />
      )
    case "type":
      return (
        <ClassSelectorDialog
          {...frame}
          {...sources.classes}
          title="Add type"
          onSelect={({ id }) => onPick(id)}
        />
      )
    case "subProperty":
    case "equivalent":
    case "inverse":
    case "disjoint":
      return kind === "AnnotationProperties" ? (
        <SuperPropertySelectorDialog
          {...frame}
          onConfirm={onPick}
          title="Superproperties"
          annotationPropertyHierarchy={sources.annotationProperties}
          currentPropertyId={iri}
          selectedSuperproperties={without(entity.superProperties)}
        />
      ) : (
        <RelatedProperty {...picker} relation={relation} title={title} />
      )
    case "chain":
      return (
        <PropertyChainDialog
          {...frame}
          onConfirm={chain => onPick(chain.join(" o "))}
          properties={sources.properties.objectProperties}
          initialChain={replaced?.split(" o ")}
        />
      )
    case "same":
    case "different":
      return <RelatedIndividuals {...picker} relation={relation} />
  }
}

function RelatedProperty(
  props: RelationPicker & { readonly relation: RelationName; readonly title: string },
) {
  const { kind, relation, iri, replaced, sources, onPick } = props
  const { properties } = sources
  const isData = kind === "DataProperties"
  const inverse = /^inverse\((.*)\)$/.exec(replaced ?? "")?.[1]
  // Only as an inverse can a property be related to itself.
  const isItself = new Map(relation === "inverse" ? [] : [[iri, "current property"]])
  return (
    <PropertySelectorDialog
      isOpen
      title={props.title}
      subtitle={entityRelations[kind].find(section => section.relation === relation)?.title}
      objectPropertyHierarchy={isData ? properties.dataPropertyHierarchy : properties.objectPropertyHierarchy}
      propertyType={isData ? "data" : "object"}
      showInverseOption={!isData && (relation === "equivalent" || relation === "disjoint")}
      initialSelectedId={inverse ?? replaced}
      initialIsInverse={inverse !== undefined}
      unavailable={isItself}
      onAddProperty={isData ? properties.onAddDataProperty : properties.onAddObjectProperty}
      onRefresh={sources.refreshProperties}
      onConfirm={(picked, isInverse) => onPick(isInverse ? `inverse(${picked})` : picked)}
      onClose={props.onClose}
    />
  )
}

function RelatedIndividuals(props: RelationPicker & { readonly relation: "same" | "different" }) {
  const { relation, iri, entity, replaced, sources, onPick } = props
  const related = relation === "same" ? entity.sameIndividualAs : entity.differentIndividualFrom
  return (
    <IndividualSelectorDialog
      isOpen
      title={
        relation === "same" ? `Same Individual As: ${entity.label}` : `Different Individuals: ${entity.label}`
      }
      individuals={sources.individuals}
      projectId={sources.projectId}
      excludeIndividualIds={[iri, ...(related ?? []).filter(other => other !== replaced)]}
      initialSelectedIds={replaced ? [replaced] : []}
      onConfirm={individuals => onPick(...individuals.map(({ id }) => id))}
      onClose={props.onClose}
    />
  )
}
