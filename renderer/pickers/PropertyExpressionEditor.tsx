/*
 * Offers two ways to name a property, a tree to pick from and a text field for an expression, and
 * confirms with a single string. Both inputs keep their own state in the dialog, so switching tabs
 * loses neither. Which of them counts is decided by the tab in front at that moment: the choice is
 * derived anew on every render, and an empty choice blocks confirming.
 */
import { useState } from "react"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import { Button } from "../ui/Button.tsx"
import { Tabs } from "../ui/Tabs.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { ChosenEntity } from "./ChosenEntity.tsx"
import { ExpressionArea } from "./ExpressionArea.tsx"
import { PickerFrame } from "./PickerFrame.tsx"
import { TreePicker } from "./TreePicker.tsx"
import type { SearchedOntology } from "./useTreeSearch.ts"

interface PropertyExpressionEditorProps extends SearchedOntology {
  readonly onClose: () => void
  /** Takes the IRI of the picked property, or the expression. */
  readonly onConfirm: (property: string) => unknown
  readonly propertyHierarchy: readonly PropertyItem[]
  readonly title?: string
  /**
   * Decides the heading and which kind of entity the tree shows; the expression tab is the same
   * for both.
   */
  readonly propertyType: "object" | "data"
  /** Properties that cannot be picked, with the reason. */
  readonly unavailable?: ReadonlyMap<string, string>
}

/** Picks a property from its tree, or takes an expression such as the inverse of one. */
export const PropertyExpressionEditor = whileOpen(OpenDialog)

/**
 * The const assertion keeps the ids as literal types, from which the state of the selected tab
 * takes its union; without it any string would be accepted there.
 */
const tabs = [
  { id: "hierarchy", label: "Property Hierarchy" },
  { id: "propertyExpression", label: "Property Expression Editor" },
] as const

function OpenDialog(props: PropertyExpressionEditorProps) {
  const { propertyHierarchy, title = "Property Expression Editor", propertyType, onConfirm, onClose } = props
  const [tab, setTab] = useState<(typeof tabs)[number]["id"]>("hierarchy")
  // May hold a property that is unavailable; the row is then still shown as picked, and the choice
  // below turns it down.
  const [picked, setPicked] = useState<PropertyItem | null>(null)
  const [expression, setExpression] = useState("")
  const isTree = tab === "hierarchy"
  // An empty string means that there is nothing to confirm. On the tree tab that is the case with
  // no pick or an unavailable one; on the other tab, text of "  inverse hasParent " becomes
  // "inverse hasParent", and mere spaces become empty. The map of unavailable properties is
  // consulted for tree picks only.
  const choice = isTree ? (picked && !props.unavailable?.has(picked.id) ? picked.id : "") : expression.trim()
  return (
    <PickerFrame
      title={title}
      closesOnBackdrop={false}
      canConfirm={choice !== ""}
      onConfirm={() => onConfirm(choice)}
      onClose={onClose}
      typedText={expression}
      status={isTree && <ChosenEntity entity={picked} />}
    >
      <Tabs label="Kind of property" tabs={tabs} selected={tab} onSelect={setTab} />
      {isTree ? (
        <>
          <h3 className="px-4 pt-2 font-medium">
            {propertyType === "object" ? "Object Properties" : "Data Properties"}
          </h3>
          <TreePicker
            kind={propertyType === "object" ? "ObjectProperties" : "DataProperties"}
            tree={propertyHierarchy}
            copy={props.copy}
            selected={picked}
            onSelect={setPicked}
            {...(props.unavailable && { unavailable: props.unavailable })}
          />
        </>
      ) : (
        <div className="flex flex-col gap-3 overflow-y-auto p-4">
          <ExpressionArea
            label="Manchester OWL Syntax"
            placeholder="Enter Manchester OWL Syntax expression for property"
            value={expression}
            onChange={setExpression}
          />
          <section aria-label="Keywords">
            <h3 className="text-sm font-medium text-muted">KEYWORDS</h3>
            <Button
              size="small"
              // The field keeps the focus.
              onMouseDown={event => event.preventDefault()}
              onClick={() => setExpression(`${expression}${expression && " "}inverse `)}
            >
              inverse
            </Button>
          </section>
          <section aria-label="Examples" className="text-sm">
            <h3 className="font-medium text-muted">EXAMPLES</h3>
            <p className="font-mono">• inverse hasParent</p>
            <p className="font-mono">• hasLocation</p>
          </section>
        </div>
      )}
    </PickerFrame>
  )
}
