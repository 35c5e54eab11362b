/*
 * Lays out the DL query tab: the class tree, the query with its results, and the choices. The
 * columns do not talk to each other directly but through the editor screen store, where a click in
 * the tree or on an example replaces the text that the query column shows. Executing hands that
 * text to the store, and the state of the run comes back from there. A run is compared with the
 * present text before it is shown, so that an old answer never stands below a new question.
 */
import { Network, Play, Plus, Square } from "lucide-react"
import { type KeyboardEvent, useMemo, useRef, useState } from "react"
import type { EntityName } from "../../../protocol/entities.ts"
import { quotedWhereNeeded } from "../../../protocol/expressionNames.ts"
import { ExpressionField } from "../../expressions/ExpressionField.tsx"
import type { ClassItem } from "../../ontology/classItem.ts"
import { owlThing } from "../../ontology/classItem.ts"
import { flattenTree } from "../../ontology/entityTree.ts"
import { loadMoreId } from "../../ontology/HierarchyNode.ts"
import { TreePicker } from "../../pickers/TreePicker.tsx"
import { Button } from "../../ui/Button.tsx"
import { keyLabel } from "../../ui/command.ts"
import { Notice } from "../../ui/Notice.tsx"
import { isViewOnly } from "../model/access.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { TripleStoreBanner } from "../plugins/TripleStoreNotices.tsx"
import { DlQueryChoices } from "./DlQueryChoices.tsx"
import { DlQueryResults } from "./DlQueryResults.tsx"
import { findExpressionName } from "./expressionNames.ts"
import { SyntaxReference } from "./SyntaxReference.tsx"

/** Asks a reasoner which classes and individuals fit a description. */
export function DlQueryTab() {
  return (
    <div className="flex min-h-0 min-w-0 flex-1 flex-col">
      <TripleStoreBanner />
      <div className="flex min-h-0 flex-1 flex-col max-md:overflow-y-auto md:flex-row">
        <ClassColumn />
        {/* Where three columns find no room, the choices stand below the query. */}
        <div className="flex min-w-0 flex-col md:flex-1 md:overflow-y-auto lg:flex-row lg:overflow-y-visible">
          <QueryColumn />
          <DlQueryChoices />
        </div>
      </div>
    </div>
  )
}

/**
 * Kept outside the component so that every render passes the same object.
 */
const searchWords = { placeholder: "Find class...", nothingFound: "No classes found." }

/** A click, or Enter on the row where the arrow keys have led, makes a class the query. */
function ClassColumn() {
  const store = useEditorScreenStore()
  const tree = useEditorScreen(model => ({
    copy: model.copy,
    tree: model.classHierarchy,
    expandedNodes: model.expandedNodes,
    onToggleNode: model.toggleNode,
  }))
  // Marks the row in the tree. It is separate from the query, which stays as it is while the arrow
  // keys move through the rows.
  const [selected, setSelected] = useState<ClassItem | null>(null)
  // The row that was selected last and has not been used yet. It is a ref because a click selects
  // and takes within one event, before a new render could deliver fresh state.
  const reached = useRef<ClassItem | null>(null)

  // Makes the row that was reached the query. It runs when a click or Enter bubbles up from the
  // tree, so the tree's own handler has already noted the row.
  const take = async () => {
    const entity = reached.current
    // Emptied at once, so that a click which selects nothing, such as one on the search field,
    // does not overwrite the query with an earlier class.
    reached.current = null
    const { copy, replaceDlQuery } = store.getState()
    // The root class and the row that loads more are rows of the tree too, but neither is to
    // become the query.
    if (!entity || !copy.projectId || entity.id === owlThing || entity.id === loadMoreId) return
    // Finding the name takes time, during which another project or copy may be opened.
    const name = await findExpressionName(copy, entity)
    // Compares the object itself: a name found for one copy must not land in the query of another.
    if (store.getState().copy === copy) replaceDlQuery(name)
  }
  return (
    <section
      aria-labelledby="dl-classes"
      className="flex h-64 shrink-0 flex-col border-b border-line md:h-auto md:min-h-0 md:w-72 md:border-r md:border-b-0"
    >
      <h2 id="dl-classes" className="flex items-center gap-1.5 px-3 pt-2.5 font-semibold">
        <Network size={14} aria-hidden className="text-faint" />
        Class Hierarchy
      </h2>
      <p className="px-3 pb-1 text-sm text-faint">Click a class to use it as the query expression.</p>
      <div
        className="flex min-h-0 flex-1 flex-col"
        onClick={() => void take()}
        onKeyDown={event => {
          // The arrow keys pass through here as well and must leave the query alone.
          if (event.key === "Enter") void take()
        }}
      >
        <TreePicker
          kind="Classes"
          countsInstances
          searchWords={searchWords}
          {...tree}
          selected={selected}
          onSelect={node => {
            setSelected(node)
            reached.current = node
          }}
        />
      </div>
    </section>
  )
}

/**
 * Holds the text, the buttons that act on it and what came of the last run. Help is the only state
 * of its own; text and run live in the store and so outlast a change of tab.
 */
function QueryColumn() {
  const store = useEditorScreenStore()
  const { copy, run, isReader } = useEditorScreen(model => ({
    copy: model.copy,
    run: model.dlQueryRun,
    isReader: isViewOnly(model),
  }))
  const expression = useDlExpression()
  // Null means that nothing has been typed yet. An empty string is different: the user has cleared
  // the field, and it stays empty.
  const isExample = useEditorScreen(model => model.dlQueryText === null)
  const [isHelpOpen, setHelpOpen] = useState(false)
  // Actions are read once without subscribing; the values that change are selected above.
  const { runDlQuery, stopDlQuery, openDialog, showViewOnlyNotice } = store.getState()
  const isRunning = run.state === "running"
  // A finished run carries its query in the result, a failed one carries it directly. In the other
  // states the present text stands in, so they never count as belonging to another expression, and
  // progress stays visible while the user types on.
  const { query = expression } = run.state === "done" ? run.result : run.state === "failed" ? run : {}
  /** What became of another expression is no answer to this one. */
  const isOther = query.trim() !== expression.trim()
  const hasFailed = run.state === "failed" && !isOther
  // Blocks Execute and Add to Ontology. While a query runs, Execute is left to its busy state even
  // if the text has been cleared.
  const isEmpty = !expression.trim()

  // Ctrl or Cmd with Enter executes. Enter alone passes through, since the field has several lines
  // and may need it.
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey)) return
    // Keeps the browser from also acting on the key in the text field.
    event.preventDefault()
    void runDlQuery(expression)
  }
  return (
    <section
      aria-label="DL Query"
      className="relative flex min-w-0 flex-1 flex-col gap-2.5 px-4 py-2.5 lg:min-h-0"
    >
      <header className="flex items-baseline gap-2">
        <h2 className="font-semibold">DL Query</h2>
        <span className="text-sm text-faint">(Manchester OWL Syntax)</span>
      </header>
      {/* Above the text, since completions open below it. */}
      <div className="flex flex-wrap items-center gap-2">
        <Button
          look="primary"
          icon={<Play size={13} />}
          busy={isRunning}
          disabled={isEmpty && !isRunning}
          onClick={() => void runDlQuery(expression)}
        >
          Execute ({keyLabel("Ctrl+Enter")})
        </Button>
        {isRunning && (
          <Button icon={<Square size={13} />} onClick={stopDlQuery}>
            Stop
          </Button>
        )}
        <Button
          look="quiet"
          icon={<Plus size={13} />}
          disabled={isEmpty}
          onClick={() => (isReader ? showViewOnlyNotice() : openDialog("addDlQueryClass", { expression }))}
        >
          Add to Ontology
        </Button>
        <Button
          look="quiet"
          size="small"
          // In a narrow column it finds room beside the title.
          className="ml-auto max-xl:absolute max-xl:top-2 max-xl:right-3"
          aria-expanded={isHelpOpen}
          onClick={() => setHelpOpen(!isHelpOpen)}
        >
          Syntax Help
        </Button>
      </div>
      {isHelpOpen && <SyntaxReference />}
      <div
        onKeyDown={onKeyDown}
        onFocus={({ target }) => {
          // What is typed first takes the example's place. A click sets its caret only after this.
          if (!isExample || !(target instanceof HTMLTextAreaElement)) return
          // The text is looked at again when the frame comes. If a key was quicker, selecting now
          // would let the next key wipe out what has just been typed.
          requestAnimationFrame(() => store.getState().dlQueryText === null && target.select())
        }}
      >
        <ExpressionField
          copy={copy}
          label="Class expression"
          rows={4}
          placeholder={
            "Enter Manchester OWL class expression...\nExamples: Person, hasChild some Man, Pizza and hasTopping some MozzarellaTopping"
          }
          value={expression}
          isFaultTold={hasFailed}
          onChange={dlQueryText => store.setState({ dlQueryText })}
        />
      </div>
      {hasFailed && (
        <Notice tone="error" title="Query Error">
          {run.error}
        </Notice>
      )}
      {run.state === "done" && !isOther && run.result.downgradedWarning && (
        <Notice tone="warning">{run.result.downgradedWarning}</Notice>
      )}
      <DlQueryResults run={isOther ? { state: "none" } : run} />
    </section>
  )
}

/** What was typed, else the first class of the ontology. */
function useDlExpression(): string {
  // The two are selected one by one, so the memo below depends on nothing but the text and the
  // tree.
  const text = useEditorScreen(model => model.dlQueryText)
  const tree = useEditorScreen(model => model.classHierarchy)
  return useMemo(() => {
    // Tested against null and not for emptiness; otherwise clearing the field would bring the
    // example back at once.
    if (text !== null) return text
    // The root is passed over, as a query about it would say nothing of this ontology.
    const first = flattenTree<ClassItem>(tree).find(({ id }) => id !== owlThing) satisfies
      | EntityName
      | undefined
    // A label such as Ice cream is quoted, as it would otherwise be read as two words. While the
    // tree has no class besides the root, the query is Thing.
    return first ? quotedWhereNeeded(first.label) : "Thing"
  }, [text, tree])
}
