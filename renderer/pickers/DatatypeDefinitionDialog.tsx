/*
 * Asks for the definition of a datatype, either as a built-in datatype from a searchable list or
 * as a typed data range expression. Both answers are held side by side, and the open tab decides
 * which one is confirmed and under which kind. The expression is passed on as text; nothing here
 * parses it.
 */
import { useState } from "react"
import { hasWords } from "../../protocol/searchWords.ts"
import { builtinDatatypes } from "../ontology/datatypes.ts"
import { ChoiceList } from "../ui/ChoiceList.tsx"
import { EntityTypeIcon } from "../ui/EntityTypeIcon.tsx"
import { Notice } from "../ui/Notice.tsx"
import { SearchInput } from "../ui/SearchInput.tsx"
import { Tabs } from "../ui/Tabs.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { ExpressionArea } from "./ExpressionArea.tsx"
import { PickerFrame } from "./PickerFrame.tsx"

interface DatatypeDefinitionDialogProps {
  readonly onClose: () => void
  /** Takes a datatype's prefixed name or a data range expression. */
  readonly onConfirm: (value: string, kind: "builtin" | "expression") => unknown
}

/** Says what an ontology's own datatype is. */
export const DatatypeDefinitionDialog = whileOpen(OpenDialog)

/**
 * The ids double as the kind that onConfirm receives, so renaming one changes what the opener is
 * told.
 */
const tabs = [
  { id: "builtin", label: "Built in datatypes" },
  { id: "expression", label: "Data range expression" },
] as const

function OpenDialog({ onClose, onConfirm }: DatatypeDefinitionDialogProps) {
  // The state type is derived from the list above, so a tab added there is accepted here at once.
  const [tab, setTab] = useState<(typeof tabs)[number]["id"]>("builtin")
  // The prefixed name of the chosen datatype, or empty for none. Name, search and expression live
  // here and not in the tab bodies, which are unmounted on a switch and would lose them.
  const [name, setName] = useState("")
  const [search, setSearch] = useState("")
  const [expression, setExpression] = useState("")
  const isBuiltin = tab === "builtin"
  // An empty choice disables OK. Trimming makes an expression of mere spaces count as empty and
  // keeps stray blanks out of the confirmed value.
  const choice = isBuiltin ? name : expression.trim()
  // Words may match in the name or the description; the line break keeps the end of one from
  // running into the start of the other. A chosen datatype that the search hides stays chosen, and
  // the status line still names it.
  const shown = builtinDatatypes.filter(datatype =>
    hasWords(`${datatype.name}\n${datatype.description}`, search.trim()),
  )
  return (
    <PickerFrame
      title="Add Datatype Definition"
      subtitle="Select a built-in XSD datatype or define a custom data range expression"
      canConfirm={choice !== ""}
      onConfirm={() => onConfirm(choice, tab)}
      onClose={onClose}
      typedText={expression}
      status={isBuiltin && name && `Selected: ${name}`}
    >
      <Tabs label="Kind of definition" tabs={tabs} selected={tab} onSelect={setTab} />
      {isBuiltin ? (
        <>
          <div className="px-4 py-2">
            <SearchInput placeholder="Search datatypes..." value={search} onChange={setSearch} />
          </div>
          <ChoiceList
            label="Datatype"
            choices={shown.map(({ name, description }) => ({ id: name, label: name, description }))}
            selectedId={name}
            onSelect={({ id }) => setName(id)}
            icon={<EntityTypeIcon type="datatype" />}
            empty="No datatypes match your search"
          />
          <Notice className="mx-4 mt-2 shrink-0" title="Tip:">
            Select a built-in datatype to use as-is, or switch to "Data range expression" tab to create
            restrictions like <span className="font-mono">xsd:integer[&gt;= 0, &lt;= 100]</span>
          </Notice>
        </>
      ) : (
        <div className="flex flex-col gap-3 overflow-y-auto p-4">
          <ExpressionArea
            label="Data Range Expression (Manchester Syntax)"
            placeholder="Enter data range expression..."
            value={expression}
            onChange={setExpression}
          />
          <section aria-labelledby="data-range-examples" className="rounded bg-sunken p-3 text-sm">
            <h3 id="data-range-examples" className="font-medium">
              Examples:
            </h3>
            <dl>
              {examples.map(([heading, sample, explanation]) => (
                <div key={heading} className="pt-2">
                  <dt className="text-muted">{heading}</dt>
                  <dd className="font-mono">{sample}</dd>
                  <dd className="text-faint">{explanation}</dd>
                </div>
              ))}
            </dl>
          </section>
        </div>
      )}
    </PickerFrame>
  )
}

/**
 * Shown as help and not clickable. The heading is the React key of its entry, so two examples must
 * not share one.
 */
const examples = [
  ["Restriction:", "xsd:integer[>= 0, <= 100]", "Integers between 0 and 100"],
  ["Enumeration:", '{ "low" , "medium" , "high" }', "One of three specific values"],
  ["Union:", "xsd:string or xsd:integer", "Either a string or integer"],
  ["Intersection:", "xsd:integer[>= 0] and xsd:integer[<= 100]", "Non-negative integers up to 100"],
] as const
