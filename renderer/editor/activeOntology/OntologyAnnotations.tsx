import { Pencil, Trash2 } from "lucide-react"
import type { HeaderAnnotation } from "../../../protocol/routes/header.ts"
import { localName, prefixedName } from "../../core/iriNames.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { isViewOnly } from "../model/access.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { PanelHeader } from "./PanelHeader.tsx"

/** What the ontology says about itself as a whole. */
export function OntologyAnnotations() {
  const { annotations, canEdit, openDialog } = useEditorScreen(model => ({
    annotations: model.ontologyAnnotations,
    canEdit: !isViewOnly(model),
    openDialog: model.openDialog,
  }))
  return (
    <section aria-label="Annotations" className="flex min-h-30 flex-1 shrink-0 flex-col md:shrink">
      <PanelHeader
        title="Annotations"
        addLabel="Add"
        onAdd={canEdit ? () => openDialog("ontologyAnnotation") : undefined}
      />
      {annotations.length === 0 ? (
        <p className="px-4 py-2 text-faint">No annotations defined for this ontology</p>
      ) : (
        <ul className="min-h-0 flex-1 overflow-y-auto">
          {annotations.map(annotation => (
            <AnnotationCard
              key={JSON.stringify(annotation)}
              annotation={annotation}
              canEdit={canEdit}
              onEdit={() => openDialog("ontologyAnnotation", { edited: annotation })}
            />
          ))}
        </ul>
      )}
    </section>
  )
}

function AnnotationCard({
  annotation,
  canEdit,
  onEdit,
}: {
  readonly annotation: HeaderAnnotation
  readonly canEdit: boolean
  readonly onEdit: () => void
}) {
  const onDelete = useEditorScreen(model => model.handleDeleteOntologyAnnotation)
  const { propertyIri, value, datatype } = annotation
  const name = localName(propertyIri)
  return (
    <li className="flex items-start gap-2 border-t border-line px-4 py-2 hover:bg-hover">
      <div className="min-w-0 flex-1 select-text">
        <div className="flex items-baseline gap-2">
          <h3 className="shrink-0 font-medium">{name}</h3>
          <span title={propertyIri} className="truncate font-mono text-xs text-faint">
            {propertyIri}
          </span>
        </div>
        <p className="max-w-[90ch] wrap-break-word whitespace-pre-wrap">{value}</p>
        {datatype && <p className="text-sm text-faint">Datatype: {prefixedName(datatype)}</p>}
      </div>
      {canEdit && (
        <span className="flex shrink-0">
          <IconButton label={`Edit ${name}`} tooltip="Edit" icon={<Pencil size={14} />} onClick={onEdit} />
          <IconButton
            danger
            label={`Delete ${name}`}
            tooltip="Delete"
            icon={<Trash2 size={14} />}
            onClick={() => void onDelete(annotation)}
          />
        </span>
      )}
    </li>
  )
}
