/*
 * Shows the ontology's prefix mappings as a table with actions on each row, or a short sentence
 * when there are none. The mappings come from the screen model, and adding, editing and deleting
 * go back to it through handlers built by useHeaderEdit. Adding and editing share one dialog,
 * which receives the existing mapping only when editing.
 */
import { Pencil, Trash2 } from "lucide-react"
import { isStandardPrefix } from "../../core/iriNames.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { keepFocusInside } from "../../ui/keepFocusInside.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { PanelHeader } from "./PanelHeader.tsx"
import { useHeaderEdit } from "./useHeaderEdit.ts"

/** The short forms of namespaces, as the ontology's texts write them. */
export function PrefixTable() {
  const prefixes = useEditorScreen(model => model.ontologyPrefixes)
  // Turns an action on the model into a click handler. It is called once while rendering for the
  // add button and again for each row button, so the action itself runs on the click, not here.
  const edit = useHeaderEdit()
  // This element exists for the focus ref and, through its contents class, adds no box to the
  // layout.
  return (
    <div ref={keepFocusInside} className="contents">
      <PanelHeader
        title="Prefix mappings"
        addLabel="Add Prefix"
        onAdd={edit(model => model.openDialog("ontologyPrefix"))}
      />
      {prefixes.length === 0 ? (
        <p className="px-4 py-2 text-faint">No prefix mappings defined</p>
      ) : (
        <table className="max-w-full self-start text-left">
          <thead className="text-sm text-muted">
            <tr>
              <th className="py-0.5 pl-4 font-medium md:min-w-28">Prefix</th>
              <th className="py-0.5 pl-3 font-medium md:pl-8">Namespace IRI</th>
              <th className="py-0.5 pr-4 pl-3 font-medium md:pl-8">Actions</th>
            </tr>
          </thead>
          <tbody>
            {prefixes.map((mapping, index) => {
              // The whole mapping goes to the edit dialog, whereas deleting passes the prefix
              // alone, so the prefix is what identifies a mapping to the model.
              const { prefix, namespace } = mapping
              // Rows are keyed by position, which suits them because they hold no state of their
              // own. The built-in test receives the namespace along with the prefix, so it can
              // judge the pair and not just the short form. A built-in row shows a note where the
              // delete button would be, but keeps its edit button.
              return (
                <tr key={index} className="h-6 hover:bg-hover">
                  <td title={prefix} className="pl-4 font-mono text-sm select-text">
                    {prefix}
                  </td>
                  <td title={namespace} className="pl-3 font-mono text-sm wrap-anywhere select-text md:pl-8">
                    {namespace}
                  </td>
                  <td className="pr-4 pl-3 md:pl-8">
                    <span className="flex items-center gap-0.5">
                      <IconButton
                        size="small"
                        label={`Edit ${prefix}`}
                        tooltip="Edit"
                        icon={<Pencil size={13} />}
                        onClick={edit(model => model.openDialog("ontologyPrefix", { edited: mapping }))}
                      />
                      {isStandardPrefix(prefix, namespace) ? (
                        <span
                          title="Standard prefix, always available"
                          className="text-xs whitespace-nowrap text-faint"
                        >
                          built-in
                        </span>
                      ) : (
                        <IconButton
                          size="small"
                          danger
                          label={`Delete ${prefix}`}
                          tooltip="Delete"
                          icon={<Trash2 size={13} />}
                          onClick={edit(model => model.deleteOntologyPrefix(prefix))}
                        />
                      )}
                    </span>
                  </td>
                </tr>
              )
            })}
          </tbody>
        </table>
      )}
    </div>
  )
}
