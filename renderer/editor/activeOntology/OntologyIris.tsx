/*
 * Shows the ontology's IRI and its version IRI from the loaded metadata, with a button that opens
 * the dialog for editing both. Only the ontology IRI is drawn as a link; the version IRI is plain
 * text.
 */
import { Pencil } from "lucide-react"
import type { ReactNode } from "react"
import { safeHref } from "../../core/addresses/safeHref.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { isViewOnly } from "../model/access.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"

/**
 * The sans font is set here because the text lands inside a value cell that is otherwise
 * monospaced.
 */
const notSpecified = <span className="font-sans text-faint">Not specified</span>

/** Which ontology this is, and which version of it. */
export function OntologyIris() {
  // Metadata may be absent, and both IRIs are then undefined. That looks the same as a loaded
  // header without IRIs: "Not specified".
  const { ontologyIri, versionIri, canEdit, openDialog } = useEditorScreen(model => ({
    ontologyIri: model.metadata?.ontologyIRI,
    versionIri: model.metadata?.versionIRI,
    canEdit: !isViewOnly(model),
    openDialog: model.openDialog,
  }))
  // The link target passes through safeHref, while the visible text is the IRI exactly as the
  // metadata has it.
  return (
    <section aria-label="Ontology header" className="shrink-0 border-b border-line px-4 pt-2 pb-3">
      <div className="flex h-7 items-center gap-1">
        <h2 className="font-semibold">Ontology header</h2>
        {canEdit && (
          <IconButton
            size="small"
            label="Edit Ontology IRIs"
            icon={<Pencil size={13} />}
            onClick={() => openDialog("ontologyIris")}
          />
        )}
      </div>
      <dl className="grid gap-x-6 gap-y-1.5 sm:grid-cols-[repeat(2,minmax(0,max-content))]">
        <Iri name="Ontology IRI">
          {ontologyIri ? (
            <a
              href={safeHref(ontologyIri)}
              target="_blank"
              rel="noopener noreferrer"
              className="text-accent underline-offset-2 hover:underline"
            >
              {ontologyIri}
            </a>
          ) : (
            notSpecified
          )}
        </Iri>
        <Iri name="Ontology Version IRI">{versionIri || notSpecified}</Iri>
      </dl>
    </section>
  )
}

/**
 * The div keeps a term and its value together as one cell of the surrounding grid; without it,
 * each would take a cell of its own.
 */
function Iri({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  return (
    <div className="min-w-0">
      <dt className="text-sm text-muted">{name}</dt>
      <dd className="font-mono text-sm wrap-anywhere select-text">{children}</dd>
    </div>
  )
}
