/*
 * Turns a click on a relation's section into a dialog and its result into one change of that
 * relation. `onAdd` prepares the edit and hands the drawing to `openPicker`; `drawPicker` then
 * chooses the dialog by the kind of entity and the relation. Whatever a dialog yields, be it IRIs,
 * a chain or an expression, is brought into the text form of an entry and passed to `onPick`,
 * which works out what to remove and what to add. Adding and replacing share this path and differ
 * only in whether `replaced` is set.
 */
import type { ReactNode } from "react"
import { isIriText, shortIriName } from "../core/iriNames.ts"
import type { RelationName } from "../editing/combinedEdits.ts"
import { mutationService } from "../editing/mutationService.ts"
import type { RestrictionData } from "../ontology/classItem.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import { ClassExpressionDialog } from "../pickers/ClassExpressionDialog.tsx"
import { DatatypeRestrictionDialog } from "../pickers/DatatypeRestrictionDialog.tsx"
import { DomainClassSelectorDialog } from "../pickers/DomainClassSelectorDialog.tsx"
import { IndividualSelectorDialog } from "../pickers/IndividualSelectorDialog.tsx"
import { PropertyChainDialog } from "../pickers/PropertyChainDialog.tsx"
import { PropertySelectorDialog } from "../pickers/PropertySelectorDialog.tsx"
import type { PickerSources } from "../pickers/pickerSources.ts"
import { RangeDatatypeSelectorDialog } from "../pickers/RangeDatatypeSelectorDialog.tsx"
import { SuperPropertySelectorDialog } from "../pickers/SuperPropertySelectorDialog.tsx"
import type { DescriptionProps } from "./EntityEditor.tsx"
import { entityRelations, type RelatedEntity } from "./entityRelations.ts"

/** What a dialog for one relation is given. */
interface RelationPicker {
  readonly kind: EntityKind
  readonly iri: string
  /**
   * Supplies the label for titles and the lists of entries that the relation already has.
   */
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
  const { copy, iri, kind } = subject
  return {
    // `former` and `onPick` are made once for each call, outside the drawing callback, so they
    // stay the same however often the dialog is drawn.
    onAdd(relation: RelationName, replaced?: string) {
      // Of several expressions that are confirmed one after the other, the first one takes its place.
      let former = replaced
      const onPick = async (...targets: readonly string[]) => {
        // With A replaced, picking B removes A and adds B; picking A and B only adds B; picking
        // nothing removes A.
        const added = targets.filter(target => target !== former)
        const removed = former && !targets.includes(former) ? [former] : []
        // Confirming the replaced entry unchanged leaves both lists empty, and no edit is made.
        if (added.length + removed.length > 0)
          await edits.edit(() => mutationService.changeRelation(copy, iri, relation, { removed, added }))
        // Reached only once the edit has succeeded: if it throws, the entry is still marked for
        // replacement at the next confirmation. From then on, further picks are only added.
        former = undefined
      }
      openPicker((sources, onClose) =>
        drawPicker(relation, { kind, iri, entity, replaced, sources, onClose, onPick }),
      )
    },
    // Needs no dialog, as the target is known; the promise goes back to the caller.
    onRemove: (relation: RelationName, target: string) =>
      mutationService.changeRelation(copy, iri, relation, { removed: [target] }),
  }
}

/**
 * The two checks on the kind must come before the switch, which looks at the relation alone and
 * would otherwise offer class expressions for these ranges too.
 */
function drawPicker(relation: RelationName, picker: RelationPicker): ReactNode {
  const { kind, iri, entity, replaced, sources, onClose, onPick } = picker
  const title = `'${entity.label || shortIriName(iri)}'`
  // Annotation properties have their own dialogs, whichever relation is asked for.
  if (kind === "AnnotationProperties") return <AnnotationRelation {...picker} relation={relation} />
  // The range of a data property consists of datatypes, so it gets the datatype dialog; its domain
  // still goes on to the class expressions below.
  if (kind === "DataProperties" && relation === "range") {
    const { datatypes } = sources
    return (
      <DatatypeRestrictionDialog
        isOpen
        {...{ title, datatypes, onClose }}
        subtitle="Ranges (Intersection)"
        initialRange={replaced}
        onConfirm={onPick}
      />
    )
  }
  const verb = replaced ? "Edit" : "Add"
  switch (relation) {
    case "domain":
      return <RelatedClass {...picker} title={`${verb} Domain Class Expression`} />
    case "range":
      return <RelatedClass {...picker} title={`${verb} Range Class Expression`} />
    case "type":
      return <RelatedClass {...picker} title={`Types: ${entity.label}`} />
    case "subProperty":
    case "equivalent":
    case "inverse":
    case "disjoint":
      return <RelatedProperty {...picker} relation={relation} title={title} />
    // An entry is the whole chain as one text: "a o b" is split into two IRIs for the dialog, and
    // the confirmed list is joined again into a single target. Changing one link therefore
    // replaces the entire chain.
    case "chain":
      return (
        <PropertyChainDialog
          isOpen
          copy={sources.copy}
          properties={sources.properties.objectProperties}
          initialChain={replaced?.split(" o ")}
          onConfirm={chain => onPick(chain.join(" o "))}
          onClose={onClose}
        />
      )
    case "same":
    case "different":
      return <RelatedIndividuals {...picker} relation={relation} />
  }
}

function AnnotationRelation(props: RelationPicker & { readonly relation: RelationName }) {
  const { relation, iri, entity, replaced, sources, onPick, onClose } = props
  const frame = { isOpen: true, onConfirm: onPick, onClose }
  // With the entries A and B and A being replaced, only B is passed on as present. A missing list
  // counts as empty.
  const present = (iris: readonly string[] = []) => iris.filter(other => other !== replaced)
  if (relation === "domain") {
    return (
      <DomainClassSelectorDialog {...frame} {...sources.classes} selectedDomains={present(entity.domains)} />
    )
  }
  if (relation === "range") {
    return (
      <RangeDatatypeSelectorDialog
        {...frame}
        title="Range (intersection)"
        datatypes={sources.datatypes}
        selectedRanges={present(entity.ranges)}
      />
    )
  }
  // Any relation other than domain and range ends up here.
  return (
    <SuperPropertySelectorDialog
      {...frame}
      title="Superproperties"
      copy={sources.copy}
      annotationPropertyHierarchy={sources.annotationProperties}
      currentPropertyId={iri}
      selectedSuperproperties={present(entity.superProperties)}
    />
  )
}

function RelatedClass(props: RelationPicker & { readonly title: string }) {
  const { replaced, sources, onPick } = props
  // A plain IRI is preselected in the hierarchy, any other text opens in the expression tab. When
  // an entry is added, `replaced` is undefined and the dialog starts in the hierarchy with nothing
  // set.
  const isExpression = replaced !== undefined && !isIriText(replaced)
  return (
    <ClassExpressionDialog
      isOpen
      {...sources.classes}
      properties={sources.properties}
      individuals={sources.individuals}
      datatypes={sources.datatypes}
      title={props.title}
      initialClassIri={isExpression ? undefined : replaced}
      initialValue={isExpression ? replaced : undefined}
      initialTab={isExpression ? "classExpression" : "hierarchy"}
      // The names in a restriction's text can be those of several entities.
      onConfirm={(expression, restriction) => onPick(restriction ? restrictionText(restriction) : expression)}
      onClose={props.onClose}
    />
  )
}

/**
 * Writes a restriction with full IRIs in angle brackets, such as `<p> max 3 <f>`. Without a
 * cardinality the empty default merely leaves two spaces before the filler.
 */
function restrictionText(restriction: RestrictionData): string {
  const { propertyIri, restrictionType, cardinality = "", fillerIri } = restriction
  return `<${propertyIri}> ${restrictionType} ${cardinality} <${fillerIri}>`
}

function RelatedProperty(
  props: RelationPicker & { readonly relation: RelationName; readonly title: string },
) {
  const { kind, relation, iri, replaced, sources, onPick } = props
  const { properties } = sources
  // Decides the hierarchy, the property type and the callback for new properties together; these
  // must agree. The dialog takes either hierarchy through the same prop.
  const isData = kind === "DataProperties"
  // "inverse(X)" preselects X with the inverse option set; a plain IRI does not match and is
  // preselected as it is. Confirming wraps the picked IRI in the same form, so an entry survives
  // the round trip.
  const inverse = /^inverse\((.*)\)$/.exec(replaced ?? "")?.[1]
  // Only as an inverse can a property be related to itself.
  const isItself = new Map(relation === "inverse" ? [] : [[iri, "current property"]])
  return (
    <PropertySelectorDialog
      isOpen
      title={props.title}
      copy={sources.copy}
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
  // Individuals already related are excluded along with the individual itself, except for the
  // replaced one, which has to stay selectable because it is preselected. With A and B related and
  // A replaced, only B and the individual itself are left out. All picks go to `onPick` in one
  // call and so make one edit.
  const related = relation === "same" ? entity.sameIndividualAs : entity.differentIndividualFrom
  return (
    <IndividualSelectorDialog
      isOpen
      title={
        relation === "same" ? `Same Individual As: ${entity.label}` : `Different Individuals: ${entity.label}`
      }
      individuals={sources.individuals}
      copy={sources.copy}
      excludeIndividualIds={[iri, ...(related ?? []).filter(other => other !== replaced)]}
      initialSelectedIds={replaced ? [replaced] : []}
      onConfirm={individuals => onPick(...individuals.map(({ id }) => id))}
      onClose={props.onClose}
    />
  )
}
