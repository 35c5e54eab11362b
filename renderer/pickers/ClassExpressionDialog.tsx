/*
 * Lets the user name a class in one of four ways, each on its own tab: picked from the tree, built
 * as an object or data restriction, or typed as text. Every tab keeps its own state in OpenDialog,
 * and all bodies stay mounted, so switching tabs loses nothing; the visible tab alone decides what
 * OK confirms. Restrictions are derived on each render by restrictionFrom, and null means that
 * there is nothing to confirm yet. Typed text may hold several expressions, which are read
 * together and then saved one after another. A class deleted in either class tree is dropped from
 * both choices.
 */
import { Activity, type ReactNode, useState } from "react"
import type { EntityName } from "../../protocol/entities.ts"
import { expandPrefixedName, iriLocalName, prefixedName } from "../core/iriNames.ts"
import { ExpressionField } from "../expressions/ExpressionField.tsx"
import { expressionBlocks, readExpressions } from "../expressions/expressionBlocks.ts"
import type { ClassAxiomType, RestrictionData } from "../ontology/classItem.ts"
import { type IriOption, withOwnEntries } from "../ontology/datatypes.ts"
import { findNode } from "../ontology/entityTree.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import { ChoiceList } from "../ui/ChoiceList.tsx"
import { EntityTypeIcon } from "../ui/EntityTypeIcon.tsx"
import { type Tab, Tabs } from "../ui/Tabs.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { ChosenEntity } from "./ChosenEntity.tsx"
import type { ClassSource } from "./ClassTreePicker.tsx"
import { EditableClassTree } from "./EditableClassTree.tsx"
import { PickerFrame } from "./PickerFrame.tsx"
import type { PickerSources } from "./pickerSources.ts"
import { type RestrictionChoice, RestrictionForm, restrictionFrom } from "./RestrictionForm.tsx"
import { SyntaxHelp } from "./SyntaxHelp.tsx"
import { TreePicker } from "./TreePicker.tsx"

export type ClassExpressionTab = "hierarchy" | "dataRestriction" | "classExpression" | "objectRestriction"

/**
 * The order here is the order of the tabs on screen. The ids are checked against
 * ClassExpressionTab while the literal types are kept.
 */
const allTabs = [
  { id: "hierarchy", label: "Class hierarchy" },
  { id: "dataRestriction", label: "Data restriction creator" },
  { id: "classExpression", label: "Class expression editor" },
  { id: "objectRestriction", label: "Object restriction creator" },
] as const satisfies readonly Tab<ClassExpressionTab>[]

/**
 * Prefixed names serve as labels, and the ids are the full IRIs expanded from them. A datatype
 * outside this list can still be chosen, since withChosen adds it while it is selected.
 */
const classExpressionDatatypes: readonly IriOption[] =
  "owl:rational owl:real rdf:langString rdf:PlainLiteral rdf:XMLLiteral rdfs:Literal xsd:anyURI xsd:base64Binary xsd:boolean xsd:byte xsd:date xsd:dateTime xsd:dateTimeStamp xsd:decimal xsd:double xsd:float xsd:int xsd:integer xsd:long xsd:string"
    .split(" ")
    .map(label => ({ id: expandPrefixedName(label), label }))

interface ClassExpressionDialogProps extends ClassSource {
  readonly onClose: () => void
  /** Takes a class by its IRI, or one expression; a restriction also in parts, whose IRIs count. The dialog waits for each. */
  readonly onConfirm: (expression: string, restriction?: RestrictionData) => unknown
  /**
   * The dialog reads the two hierarchies and the callbacks for adding and deleting. Those
   * callbacks are passed on only when there is a copy to change.
   */
  readonly properties: PickerSources["properties"]
  /** For "value" restrictions. */
  readonly individuals?: PickerSources["individuals"]
  /** The ontology's own. */
  readonly datatypes?: PickerSources["datatypes"]
  readonly title?: string
  /**
   * Fills the text field and, if initialTab is absent, opens the text tab. Without initialClassIri
   * it is also looked up as a class IRI in the tree.
   */
  readonly initialValue?: string | undefined
  /**
   * If the tree has not loaded this class, nothing is chosen at first and the tree starts with a
   * search for its local name.
   */
  readonly initialClassIri?: string | undefined
  readonly initialTab?: ClassExpressionTab | undefined
  /**
   * Fills one form, object or data according to isDataProperty; the other starts empty.
   */
  readonly initialRestrictionData?: RestrictionData | null | undefined
  /**
   * When absent, all tabs are offered.
   */
  readonly allowedTabs?: readonly ClassExpressionTab[] | undefined
  /**
   * Goes into the data of a restriction. It is SubClassOf if not given and does not affect typed
   * text or a picked class.
   */
  readonly axiomType?: ClassAxiomType
}

/** Chooses a class, puts a restriction together or takes any class expression as text. */
export const ClassExpressionDialog = whileOpen(OpenDialog)

/**
 * A function declaration, so that whileOpen can take it above this point. The initial props are
 * read into state on the first render; later changes to them do not replace what the user has
 * done.
 */
function OpenDialog(props: ClassExpressionDialogProps) {
  const { onConfirm, onClose, properties, individuals = [], datatypes = [], ...rest } = props
  const {
    axiomType = "SubClassOf",
    title = "Class Expression Editor",
    initialValue = "",
    initialRestrictionData: initial,
  } = rest
  const { classHierarchy, copy, onAddClass } = rest
  // Shared by the hierarchy tab and the filler tree of the object restriction, so both show the
  // same classes and can add to them alike.
  const classes = {
    classHierarchy,
    copy,
    onAddClass,
    // What is edited must be in sight, whatever the opener's tree shows.
    ...(!(rest.initialClassIri || initial) && {
      externalExpandedNodes: rest.externalExpandedNodes,
      onToggleNode: rest.onToggleNode,
    }),
  }
  /** Finds a class that the tree has not loaded. */
  const searchFor = (iri: string | undefined) =>
    iri !== undefined && !findNode<EntityName>(classHierarchy, iri) ? iriLocalName(iri) : undefined
  // An explicit tab wins. Otherwise a text such as "hasPart some Food" opens the text tab, and an
  // empty one opens the hierarchy.
  const [tab, setTab] = useState(rest.initialTab ?? (initialValue ? "classExpression" : "hierarchy"))
  // Null when the class is not in the loaded tree, which keeps OK disabled on this tab until the
  // user picks one.
  const [chosenClass, setChosenClass] = useState(
    () => findNode<EntityName>(classHierarchy, rest.initialClassIri ?? initialValue) ?? null,
  )
  const [text, setText] = useState(initialValue)
  /** Why the text was refused stands beside the buttons until it is changed, and once is enough. */
  const [isFaultTold, setFaultTold] = useState(false)
  // The object and data choices are held apart, so a half-built restriction of one kind survives
  // work on the other.
  const [object, setObject] = useState(() =>
    startChoice("objectRestriction", initial, properties.objectPropertyHierarchy, classHierarchy),
  )
  // Worked out on each render, so a datatype that the opener adds later appears in the list.
  const dataRanges = withOwnEntries(classExpressionDatatypes, datatypes)
  const [data, setData] = useState(() =>
    startChoice("dataRestriction", initial, properties.dataPropertyHierarchy, dataRanges),
  )
  /** What the user has not chosen follows the property. */
  const restrictData = (property: PropertyItem) => {
    // Looked up in the tree to learn its valueDatatype. With no property yet, the empty id finds
    // nothing and usualRange falls back to xsd:string.
    const former = findNode(properties.dataPropertyHierarchy, data.property?.id ?? "")
    // The filler counts as the user's own when it differs from what the former property would have
    // suggested. Picking the suggested datatype by hand is thus not told apart from leaving it
    // alone.
    const isChosen = data.filler?.id !== usualRange(former).id
    // A property that names a datatype always sets it, even over the user's pick. Starting from
    // xsd:string, a gYear property gives xsd:gYear, and an untyped one after it gives xsd:string
    // again; had the user picked Length in between, Length would stay.
    setData({
      ...data,
      property,
      filler: isChosen && !property.valueDatatype ? data.filler : usualRange(property),
    })
  }
  // Null on the other two tabs and while restrictionFrom yields nothing. The OK button, the status
  // line and handleConfirm all rest on this one value, so they cannot disagree.
  const restriction =
    tab === "objectRestriction"
      ? restrictionFrom(object, axiomType)
      : tab === "dataRestriction"
        ? restrictionFrom(data, axiomType)
        : null

  /** What was saved is taken out of the text, so that a second try does not save it again. */
  const confirmText = async () => {
    // Split once from the text at the time of confirming. The loop below counts in these blocks,
    // so the expressions must match them one to one and in order.
    const blocks = expressionBlocks(text)
    // All blocks are read before the first is saved, so if reading fails nothing has been stored
    // yet. Without a copy there is nothing to parse against, and the blocks go out as typed.
    const expressions = copy
      ? await readExpressions(copy, blocks, "Could not parse Manchester expression")
      : blocks
    for (const [index, expression] of expressions.entries()) {
      // One at a time. A rejection leaves the loop here, before the text is cut, so the refused
      // block and all after it remain in the field.
      await onConfirm(expression)
      // Cut from the blocks as typed, not from the expressions that were read. With A, B and D,
      // saving A at index 0 leaves B and D, parted by one blank line; after the last save the text
      // is empty.
      setText(blocks.slice(index + 1).join("\n\n"))
    }
  }
  // Hands back whatever the save returns, so that the frame can wait for it and learn of a
  // failure.
  const handleConfirm = () => {
    if (tab === "classExpression") {
      setFaultTold(true)
      return confirmText()
    }
    // The restriction is null on the hierarchy tab, so that tab falls through to the chosen class.
    if (restriction) return onConfirm(restriction.text, restriction.data)
    // A class goes out as its IRI and not as its label, as the label need not identify it.
    return chosenClass && onConfirm(chosenClass.id)
  }

  /** A class that is gone is chosen on no tab. */
  const forgetClass = (iri: string) => {
    // Updater functions work on the state as it is when the deletion is done, not as it was in the
    // render that started it. The data restriction needs no such step, for its fillers are
    // datatypes.
    setChosenClass(chosen => (chosen?.id === iri ? null : chosen))
    setObject(choice => (choice.filler?.id === iri ? { ...choice, filler: null } : choice))
  }
  // Filters the strip of tabs alone; the bodies of tabs that are not allowed are still built and
  // stay hidden.
  const tabs = allTabs.filter(({ id }) => rest.allowedTabs?.includes(id) ?? true)
  // New properties are offered only with a copy, since without one there is nowhere to put them.
  const addProperty = (add: typeof properties.onAddObjectProperty) => (copy ? add : undefined)
  // The record type demands a body for each tab, so a new tab id does not compile until it has one
  // here.
  const bodies: Readonly<Record<ClassExpressionTab, ReactNode>> = {
    hierarchy: (
      <EditableClassTree
        {...classes}
        selected={chosenClass}
        onSelect={setChosenClass}
        onDeleted={forgetClass}
        initialSearch={searchFor(rest.initialClassIri)}
      />
    ),
    dataRestriction: (
      <RestrictionForm
        choice={data}
        onChange={setData}
        offersValue={false}
        property={
          <TreePicker
            kind="DataProperties"
            tree={properties.dataPropertyHierarchy}
            copy={copy}
            selected={data.property}
            onSelect={restrictData}
            onAdd={addProperty(properties.onAddDataProperty)}
            onDelete={copy ? properties.onDeleteProperty : undefined}
          />
        }
        filler={
          <ChoiceList
            label="Datatypes"
            choices={withChosen(dataRanges, data.filler)}
            selectedId={data.filler?.id}
            onSelect={filler => setData({ ...data, filler })}
            icon={<EntityTypeIcon type="datatype" />}
            className="font-mono text-sm"
          />
        }
      />
    ),
    classExpression: (
      <div className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto px-4 py-3">
        <ExpressionField
          copy={copy ?? undefined}
          label="Class Expression"
          rows={8}
          placeholder={placeholder}
          value={text}
          onChange={changed => {
            setText(changed)
            // The next refusal must be told afresh, because it concerns a different text.
            setFaultTold(false)
          }}
          isFaultTold={isFaultTold}
        />
        <SyntaxHelp
          restrictionTabs={tabs.filter(({ id }) => id.endsWith("Restriction")).map(({ label }) => label)}
        />
      </div>
    ),
    objectRestriction: (
      <RestrictionForm
        choice={object}
        onChange={setObject}
        offersValue={individuals.length > 0}
        property={
          <TreePicker
            kind="ObjectProperties"
            tree={properties.objectPropertyHierarchy}
            copy={copy}
            selected={object.property}
            onSelect={property => setObject({ ...object, property })}
            onAdd={addProperty(properties.onAddObjectProperty)}
            onDelete={copy ? properties.onDeleteProperty : undefined}
          />
        }
        filler={
          object.restrictionType === "value" ? (
            <TreePicker
              kind="Individuals"
              tree={individuals}
              copy={copy}
              selected={object.filler}
              onSelect={filler => setObject({ ...object, filler })}
            />
          ) : (
            <EditableClassTree
              {...classes}
              selected={object.filler}
              onSelect={filler => setObject({ ...object, filler })}
              onDeleted={forgetClass}
              initialSearch={initial?.type === "objectRestriction" ? searchFor(initial.fillerIri) : undefined}
            />
          )
        }
      />
    ),
  }

  // On the text tab OK needs no more than non-blank text, as parsing waits until it is pressed.
  // The typed text is reported to the frame as empty while it equals the initial value, so an
  // untouched expression does not count as the user's typing.
  return (
    <PickerFrame
      title={title}
      width="large"
      closesOnBackdrop={false}
      canConfirm={
        tab === "classExpression"
          ? text.trim() !== ""
          : tab === "hierarchy"
            ? chosenClass !== null
            : !!restriction
      }
      onConfirm={handleConfirm}
      onClose={onClose}
      typedText={text === initialValue ? "" : text}
      status={
        tab === "hierarchy" ? (
          <ChosenEntity entity={chosenClass} />
        ) : (
          restriction && <span className="font-mono text-ink">{restriction.labels}</span>
        )
      }
    >
      <Tabs label={title} tabs={tabs} selected={tab} onSelect={setTab} className="flex-wrap gap-y-0" />
      {allTabs.map(({ id, label }) => (
        // Whatever was chosen on a tab is there again when the user comes back to it.
        <Activity key={id} mode={id === tab ? "visible" : "hidden"}>
          <div role="tabpanel" aria-label={label} className="flex min-h-0 flex-1 flex-col">
            {bodies[id]}
          </div>
        </Activity>
      ))}
    </PickerFrame>
  )
}

/**
 * Line breaks and leading spaces are part of what the field shows. The constant may stand below
 * the component because it is read when the dialog renders, after the module has loaded.
 */
const placeholder = `e.g., Pizza and (hasTopping some Cheese)
      not VegetarianPizza
      {IndividualA, IndividualB}

Leave a blank line to add another expression at once.
Ctrl+Enter (Cmd+Enter on Mac) to confirm.`

/** The restriction that is edited, else an empty one. What the trees have not loaded keeps its IRI. */
function startChoice(
  type: RestrictionData["type"],
  initial: RestrictionData | null | undefined,
  propertyTree: readonly EntityName[],
  fillers: readonly EntityName[],
): RestrictionChoice {
  // Prefers the node of the tree with its real label. An unloaded IRI gets a label made from
  // itself, so the edited restriction can be confirmed without being changed.
  const named = (tree: readonly EntityName[], id: string, name: (iri: string) => string) =>
    findNode<EntityName>(tree, id) ?? { id, label: name(id) }
  const isData = type === "dataRestriction"
  // An object restriction to edit leaves the data form empty, and the other way round. Empty means
  // "some" with no property; the data form already has xsd:string as its filler, while the object
  // form has none.
  if (!initial || initial.isDataProperty !== isData) {
    const filler = isData ? usualRange() : null
    return { type, property: null, restrictionType: "some", cardinality: 1, filler }
  }
  // Only a missing cardinality becomes 1: "max 0" keeps its 0, which "||" would have turned into
  // 1. The object fillers searched are classes, so the individual of a "value" restriction is not
  // found there and is labelled with its local name.
  return {
    type,
    property: named(propertyTree, initial.propertyIri, prefixedName),
    restrictionType: initial.restrictionType,
    cardinality: initial.cardinality ?? 1,
    filler: named(fillers, initial.fillerIri, isData ? prefixedName : iriLocalName),
  }
}

/** The datatype in which the values of a property are written. */
function usualRange(property?: PropertyItem): EntityName {
  const id = property?.valueDatatype ?? expandPrefixedName("xsd:string")
  return { id, label: prefixedName(id) }
}

/** A datatype that is rarely used stands in the list as long as it is chosen. */
function withChosen(list: readonly EntityName[], chosen: EntityName | null): readonly EntityName[] {
  // Put first, where it is seen without scrolling. The ids are compared and not the labels, so a
  // datatype already on the list is not shown twice.
  return !chosen || list.some(({ id }) => id === chosen.id) ? list : [chosen, ...list]
}
