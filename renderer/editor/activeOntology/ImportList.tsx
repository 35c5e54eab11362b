/*
 * Lists the ontology's direct imports, each with a badge for how it was resolved, and on request
 * the imports that each one brings in. The list reads the declared IRIs and hands one to each row,
 * and the row looks up its own resolution and closure by that IRI. Whether the closure is shown
 * and which rows are expanded is kept in the screen store, not in the components. Changes to the
 * imports go through handlers built by useHeaderEdit.
 */
import { ChevronRight, FileText, Globe, PackagePlus, Pencil, Trash2 } from "lucide-react"
import type { ImportClosureNode } from "../../../protocol/routes/header.ts"
import { countOf } from "../../core/countOf.ts"
import { Badge } from "../../ui/Badge.tsx"
import { CheckBox } from "../../ui/CheckBox.tsx"
import { classNames } from "../../ui/classNames.ts"
import { EmptyState } from "../../ui/EmptyState.tsx"
import { IconButton } from "../../ui/IconButton.tsx"
import { keepFocusInside } from "../../ui/keepFocusInside.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { importResolutionBadge } from "./importResolutionBadge.ts"
import { PanelHeader } from "./PanelHeader.tsx"
import { useHeaderEdit } from "./useHeaderEdit.ts"

/** The ontologies that this one builds on, and whether their content is there. */
export function ImportList() {
  const store = useEditorScreenStore()
  const { imports, showImportClosure } = useEditorScreen(model => ({
    imports: model.ontologyImports,
    showImportClosure: model.showImportClosure,
  }))
  const edit = useHeaderEdit()
  const count = countOf(imports.length, "import")
  // The wrapper is there to carry the ref. Its contents class gives it no box of its own, so the
  // header and the list take part in the layout of the surrounding panel directly.
  return (
    <div ref={keepFocusInside} className="contents">
      <PanelHeader
        title={imports.length > 0 ? `Ontology Imports (${count})` : "Ontology Imports"}
        addLabel="Add Import"
        onAdd={edit(model => model.openDialog("ontologyImport"))}
      >
        <CheckBox
          label="Show import closure"
          checked={showImportClosure}
          onChange={event => store.setState({ showImportClosure: event.target.checked })}
        />
      </PanelHeader>
      {imports.length === 0 ? (
        <EmptyState icon={<PackagePlus size={28} />} title="No ontology imports" className="py-3">
          Click "Add Import" to import an ontology
        </EmptyState>
      ) : (
        <>
          <ul>
            {imports.map(iri => (
              <ImportRow key={iri} iri={iri} />
            ))}
          </ul>
          <p className="px-4 py-2 text-sm text-faint">
            Imports are owl:imports declarations. Loaded imports are included in the project graph;
            declared-only imports were not resolved on this server. Upload a file with such an IRI to the
            project to load it.
          </p>
        </>
      )}
    </div>
  )
}

function ImportRow({ iri }: { readonly iri: string }) {
  const store = useEditorScreenStore()
  // Expansion is remembered by IRI, not by position, so it stays with an import when others are
  // added or removed. The remembered rows also survive unticking the closure check box: ticking it
  // again shows them expanded as before.
  const { showsClosure, isExpanded, resolution, imported } = useEditorScreen(model => ({
    showsClosure: model.showImportClosure,
    isExpanded: model.expandedImportRows.includes(iri),
    resolution: model.metadata?.importResolution,
    imported: model.importClosure[iri],
  }))
  const edit = useHeaderEdit()
  // The same detail serves twice: as the tooltip of the badge, and for the tone "error" also as
  // visible text, since a tooltip alone is easily missed.
  const { label, tone, detail } = importResolutionBadge(iri, resolution)
  // The name is what follows the last slash: "a/b/pizza.owl" gives "pizza.owl". An IRI ending in a
  // slash would give an empty name, so the whole IRI is used. Without a slash, lastIndexOf returns
  // -1, the slice starts at 0, and the result is again the whole IRI.
  const name = iri.slice(iri.lastIndexOf("/") + 1) || iri
  // This looks only at how the IRI begins, not at whether a file was found. An IRI starting with
  // "urn:" therefore gets the LOCAL badge too, next to the badge for its resolution.
  const isLocal = !/^https?:\/\//.test(iri)
  // The update builds a new array from the store's current rows, so changes made to other rows in
  // the meantime are kept. With rows [A, B], collapsing A leaves [B], and expanding C gives [A, B,
  // C].
  const toggle = () =>
    store.setState(({ expandedImportRows: rows }) => ({
      expandedImportRows: isExpanded ? rows.filter(row => row !== iri) : [...rows, iri],
    }))
  // The closure part needs both the check box and the expanded row. A missing closure entry and an
  // empty one lead to the same sentence about no transitive imports.
  return (
    <li className="group px-4 py-1 focus-within:bg-hover hover:bg-hover">
      <div className="flex items-center gap-2">
        {showsClosure && (
          <IconButton
            size="small"
            label={`Imports of ${name}`}
            aria-expanded={isExpanded}
            icon={<ChevronRight size={13} className={classNames(isExpanded && "rotate-90")} />}
            onClick={toggle}
          />
        )}
        {isLocal ? (
          <FileText size={15} aria-hidden className="shrink-0 text-muted" />
        ) : (
          <Globe size={15} aria-hidden className="shrink-0 text-muted" />
        )}
        <div className="min-w-0 select-text">
          <div className="flex items-center gap-2">
            <span title={name} className="truncate font-medium">
              {name}
            </span>
            {isLocal && <Badge>LOCAL</Badge>}
            <Badge tone={tone} title={detail}>
              {label}
            </Badge>
          </div>
          <div title={iri} className="truncate font-mono text-xs text-faint">
            {iri}
          </div>
          {tone === "error" && <p className="text-sm text-error">{detail}</p>}
        </div>
        <span className="flex shrink-0 shown-in-row">
          <IconButton
            size="small"
            label={`Edit import ${name}`}
            tooltip="Edit import"
            icon={<Pencil size={13} />}
            onClick={edit(model => model.openDialog("ontologyImport", { editedIri: iri }))}
          />
          <IconButton
            size="small"
            danger
            label={`Remove import ${name}`}
            tooltip="Remove import"
            icon={<Trash2 size={13} />}
            onClick={edit(model => model.removeOntologyImport(iri))}
          />
        </span>
      </div>
      {showsClosure && isExpanded && (
        <div className="pl-7 text-sm">
          {imported?.length ? (
            <ImportedOntologies nodes={imported} />
          ) : (
            <p className="text-faint">No transitive imports declared</p>
          )}
        </div>
      )}
    </li>
  )
}

/**
 * Draws one level of the import tree and calls itself for the children, indenting each level a
 * little more. The recursion ends at nodes whose children are empty, so the tree must be finite.
 * Keys need to be unique only among siblings, so the same IRI may appear again in another branch.
 */
function ImportedOntologies({ nodes }: { readonly nodes: readonly ImportClosureNode[] }) {
  return (
    <ul>
      {nodes.map(({ iri, children }) => (
        <li key={iri} className="font-mono text-xs wrap-anywhere select-text">
          {iri}
          {children.length > 0 && (
            <div className="pl-3">
              <ImportedOntologies nodes={children} />
            </div>
          )}
        </li>
      ))}
    </ul>
  )
}
