/*
 * Shows what a DL query can ask for, examples to start from and how many entities the ontology
 * has. All three parts read the editor screen store, and the first two also change it: a tick
 * rewrites the chosen query types, and a click on an example replaces the query text. The examples
 * are built from the loaded trees and from a list of classes fetched from the backend, so they can
 * change once that answer arrives. Nothing here runs a query.
 */
import { ChevronDown, ChevronRight } from "lucide-react"
import { useEffect, useMemo, useState } from "react"
import type { EntityName } from "../../../protocol/entities.ts"
import { apiClient } from "../../core/apiClient.ts"
import { listIn } from "../../core/serverAnswers.ts"
import { DL_QUERY_TYPES } from "../../editing/reasoning/dlQueries.ts"
import { flattenTree } from "../../ontology/entityTree.ts"
import { CheckBox } from "../../ui/CheckBox.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { buildExampleDlQueries } from "./buildExampleDlQueries.ts"

/** What the query asks for, and examples of queries. */
export function DlQueryChoices() {
  return (
    <aside className="flex shrink-0 flex-col gap-4 border-line px-3 py-2.5 max-lg:border-t lg:w-72 lg:overflow-y-auto lg:border-l">
      <QueryTypes />
      <Examples />
      <EntityCounts />
    </aside>
  )
}

/**
 * The ticks live in the store and not in this component, so they outlast it. A type that is ticked
 * goes to the end: with subclasses chosen, ticking instances gives subclasses, instances, whatever
 * the order on the screen. Unticking the last one leaves an empty list.
 */
function QueryTypes() {
  const store = useEditorScreenStore()
  const chosen = useEditorScreen(model => model.dlQueryTypes)
  return (
    <fieldset className="flex flex-col gap-1">
      <legend className="mb-1.5 font-semibold">Query For</legend>
      {DL_QUERY_TYPES.map(({ id, label, description }) => (
        <CheckBox
          key={id}
          label={<span title={description}>{label}</span>}
          checked={chosen.includes(id)}
          onChange={({ target }) =>
            store.setState({
              dlQueryTypes: target.checked ? [...chosen, id] : chosen.filter(other => other !== id),
            })
          }
        />
      ))}
    </fieldset>
  )
}

/**
 * Builds the examples from names of this ontology, so that a click gives a query about entities
 * that exist here. The click only replaces the text; running it is left to the user.
 */
function Examples() {
  const [isOpen, setOpen] = useState(true)
  const { classHierarchy, objectProperties, dataProperties, replaceDlQuery } = useEditorScreen(model => ({
    classHierarchy: model.classHierarchy,
    objectProperties: model.objectProperties,
    dataProperties: model.dataProperties,
    replaceDlQuery: model.replaceDlQuery,
  }))
  const further = useClassNames()
  // The classes of the tree come first and the fetched ones after them. A class found in both does
  // no harm, because the builder drops repeated names. The memo spares walking three trees when
  // only the section is folded or unfolded.
  const groups = useMemo(
    () =>
      buildExampleDlQueries(
        [...flattenTree(classHierarchy), ...further],
        flattenTree(objectProperties),
        flattenTree(dataProperties),
      ),
    [classHierarchy, further, objectProperties, dataProperties],
  )
  // Begins with a capital because JSX would take a lower-case name for an HTML element.
  const Chevron = isOpen ? ChevronDown : ChevronRight
  return (
    <section className="flex flex-col gap-2">
      <h3>
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          className="flex w-full items-center gap-1 rounded font-semibold hover:text-accent"
        >
          <Chevron size={14} aria-hidden className="text-faint" />
          Example Queries
        </button>
      </h3>
      {isOpen &&
        groups.map(({ title, queries }) => (
          <div key={title}>
            <h4 className="text-sm text-faint">{title}</h4>
            {queries.map(({ name, expression, description }) => (
              <button
                key={name}
                type="button"
                title={description}
                onClick={() => replaceDlQuery(expression)}
                className="block w-full rounded px-1.5 py-1 text-left hover:bg-hover"
              >
                <span className="block text-sm">{name}</span>
                <code className="block truncate font-mono text-xs text-muted">{expression}</code>
              </button>
            ))}
          </div>
        ))}
    </section>
  )
}

/** Some classes of the whole ontology: the tree may have loaded a single one. */
function useClassNames(): readonly EntityName[] {
  // The count is read only to notice that classes have come or gone; the request itself does not
  // use it.
  const { copy, classCount } = useEditorScreen(model => ({
    copy: model.copy,
    classCount: model.metadata?.classCount,
  }))
  const [names, setNames] = useState<readonly EntityName[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: other classes may have come
  useEffect(() => {
    // Without a project there is nothing to ask for.
    if (!copy.projectId) return
    // Each run of the effect has its own controller, so its cleanup ends just the request that it
    // started.
    const request = new AbortController()
    apiClient
      .request("GET /api/ontology/classes/all/{pid}", {
        copy,
        query: { limit: 100 },
        signal: request.signal,
      })
      .then(
        answer => {
          // An answer may already be on its way to this callback when the request is aborted.
          // Without the check, classes of the previous copy could replace those of the present
          // one. An answer without a list counts as no classes.
          if (!request.signal.aborted) setNames(listIn(answer, "data") ?? [])
        },
        // There are the classes of the tree.
        () => undefined,
      )
    // Runs when the copy or the count changes and when the component goes away.
    return () => request.abort()
  }, [copy, classCount])
  return names
}

/**
 * Takes the numbers of the metadata where there are any. A count of 0 is kept, since `??` passes
 * over only null and undefined. Without metadata, the classes are counted from the loaded tree,
 * which may hold fewer than the ontology.
 */
function EntityCounts() {
  const counts = useEditorScreen(model => ({
    Classes: model.metadata?.classCount ?? flattenTree(model.classHierarchy).length,
    "Obj Props": model.metadata?.objectPropertyCount ?? model.objectProperties.length,
    "Data Props": model.metadata?.dataPropertyCount ?? model.dataProperties.length,
    Individuals: model.metadata?.individualCount ?? model.individuals.length,
  }))
  return (
    <section>
      <h3 className="mb-1 font-semibold">Available Entities</h3>
      <dl className="grid grid-cols-2 gap-x-4 text-sm">
        {Object.entries(counts).map(([name, count]) => (
          <div key={name} className="flex justify-between">
            <dt className="text-muted">{name}</dt>
            <dd className="tabular-nums">{count.toLocaleString()}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
