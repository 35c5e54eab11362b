/*
 * Asks for the range of a data property in one of three forms: a datatype from the list, a base
 * datatype narrowed by facets, or a typed data range expression. The initial range is sorted into
 * the datatype or the expression, and that decides the opening tab. State for all three forms sits
 * in OpenDialog, since a tab's body is unmounted when another is opened. On each render the forms
 * are reduced to one string apiece, and the open tab picks the one that OK confirms.
 */
import { Plus, X } from "lucide-react"
import { useRef, useState } from "react"
import { expandPrefixedName, isIriText } from "../core/iriNames.ts"
import type { DatatypeItem } from "../ontology/datatypeItem.ts"
import { owl2DatatypeIris, restrictableDatatypes, withOwnEntries } from "../ontology/datatypes.ts"
import { Button } from "../ui/Button.tsx"
import { Field } from "../ui/Field.tsx"
import { IconButton } from "../ui/IconButton.tsx"
import { Select } from "../ui/Select.tsx"
import { Tabs } from "../ui/Tabs.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { type DatatypeFacet, facetedRestrictionText, facetOperators } from "./dataRanges.ts"
import { ExpressionArea } from "./ExpressionArea.tsx"
import { PickerFrame } from "./PickerFrame.tsx"
import { TreePicker } from "./TreePicker.tsx"

interface DatatypeRestrictionDialogProps {
  readonly onClose: () => void
  /** Takes a datatype's IRI, a datatype with facets or a data range expression. */
  readonly onConfirm: (range: string) => unknown
  /**
   * The ontology's own datatypes, offered together with those of OWL 2.
   */
  readonly datatypes?: readonly DatatypeItem[]
  readonly title: string
  readonly subtitle?: string
  /** The range to start with, in any of these forms. */
  readonly initialRange?: string | undefined
}

/** Chooses the range of a data property. */
export const DatatypeRestrictionDialog = whileOpen(OpenDialog)

/**
 * These ids are also the keys by which the choice is looked up below.
 */
const tabs = [
  { id: "builtin", label: "Built in datatypes" },
  { id: "facets", label: "Faceted restriction" },
  { id: "expression", label: "Data range expression" },
] as const

function OpenDialog(props: DatatypeRestrictionDialogProps) {
  const { initialRange = "" } = props
  const isDatatype = isIriText(initialRange)
  const initialExpression = isDatatype ? "" : initialRange
  // A range with facets is not taken apart into rows again; it comes back as text on the
  // expression tab. With no initial range the list is opened and nothing is selected.
  const [tab, setTab] = useState<(typeof tabs)[number]["id"]>(initialExpression ? "expression" : "builtin")
  const [datatype, setDatatype] = useState(isDatatype ? initialRange : "")
  // Held as a full IRI, because the options of the select have the datatypes' ids as their values.
  const [base, setBase] = useState(expandPrefixedName("xsd:integer"))
  // Begins with one finished row, ">= 0", so the facets tab has an example to change rather than
  // an empty form.
  const [facets, setFacets] = useState<readonly DatatypeFacet[]>([{ id: 0, operator: ">=", value: "0" }])
  const [expression, setExpression] = useState(initialExpression)
  const offered = withOwnEntries(owl2DatatypeIris, props.datatypes ?? [])
  // The text the user sees as a preview is the very text that OK hands over.
  const preview = facetedRestrictionText(base, facets)
  // All three strings are worked out and the open tab selects one. An expression typed earlier is
  // thus ignored while the list is open, and an empty string disables OK.
  const choice = { builtin: datatype, facets: preview, expression: expression.trim() }[tab]

  return (
    <PickerFrame
      title={props.title}
      subtitle={props.subtitle}
      canConfirm={choice !== ""}
      onConfirm={() => props.onConfirm(choice)}
      onClose={props.onClose}
      typedText={expression === initialExpression ? "" : expression}
    >
      <Tabs label="Kind of range" tabs={tabs} selected={tab} onSelect={setTab} />
      {tab === "builtin" && (
        <TreePicker
          kind="Datatypes"
          tree={offered}
          selected={offered.find(({ id }) => id === datatype) ?? null}
          onSelect={({ id }) => setDatatype(id)}
          searchesIris
        />
      )}
      {tab === "facets" && (
        <div className="flex flex-col gap-3 overflow-y-auto p-4">
          <Field label="Base datatype">
            {field => (
              <Select {...field} value={base} onChange={event => setBase(event.target.value)}>
                {restrictableDatatypes.map(({ id, label }) => (
                  <option key={id} value={id}>
                    {label}
                  </option>
                ))}
              </Select>
            )}
          </Field>
          <FacetRows facets={facets} onChange={setFacets} />
          <div role="status">
            <span className="text-muted">Preview:</span> <span className="font-mono">{preview}</span>
          </div>
        </div>
      )}
      {tab === "expression" && (
        <div className="p-4">
          <ExpressionArea
            label="Enter a data range expression (e.g., xsd:integer[>= 0, <= 100])"
            placeholder="Enter data range expression..."
            value={expression}
            onChange={setExpression}
          />
        </div>
      )}
    </PickerFrame>
  )
}

/**
 * Holds no facets itself: each edit passes a new array to the dialog, which draws the rows again.
 * The last row cannot be removed, so the dialog never gets an empty list from here.
 */
function FacetRows({
  facets,
  onChange,
}: {
  readonly facets: readonly DatatypeFacet[]
  readonly onChange: (facets: readonly DatatypeFacet[]) => void
}) {
  const nextId = useRef(1)
  // Merges the changed part into the row with this id and leaves the rest as they are. With the
  // starting row, set(0, { value: "5" }) turns ">= 0" into ">= 5".
  const set = (id: number, part: Partial<DatatypeFacet>) =>
    onChange(facets.map(facet => (facet.id === id ? { ...facet, ...part } : facet)))
  // The options have no value attribute, so the browser reports their text. Looking that text up
  // in facetOperators turns a plain string back into the operator type, and an unknown one leaves
  // the row's operator as it was. A new row starts with ">=" and an empty value.
  return (
    <fieldset className="flex flex-col gap-1.5">
      <div className="flex items-center">
        <legend className="flex-1 text-sm font-medium text-muted">Facets</legend>
        <Button
          size="small"
          icon={<Plus size={13} />}
          onClick={() => onChange([...facets, { id: nextId.current++, operator: ">=", value: "" }])}
        >
          Add facet
        </Button>
      </div>
      {facets.map(({ id, operator, value }) => (
        <div key={id} className="flex gap-2">
          <Select
            aria-label="Operator"
            className="w-20 shrink-0"
            value={operator}
            onChange={event =>
              set(id, { operator: facetOperators.find(known => known === event.target.value) ?? operator })
            }
          >
            {facetOperators.map(known => (
              <option key={known}>{known}</option>
            ))}
          </Select>
          <TextInput
            aria-label="Value"
            placeholder="Value"
            value={value}
            onChange={event => set(id, { value: event.target.value })}
          />
          <IconButton
            label="Remove facet"
            icon={<X size={14} />}
            disabled={facets.length === 1}
            onClick={() => onChange(facets.filter(facet => facet.id !== id))}
          />
        </div>
      ))}
    </fieldset>
  )
}
