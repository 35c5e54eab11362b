/*
 * Shows the annotations on the ontology itself as a list of cards, with ways to add, edit and
 * delete them. The section reads the annotations and the access state once and passes both down,
 * so a card does not work out for itself whether it may be edited. Adding and editing open the
 * same dialog, and editing hands it the existing annotation. Deleting goes straight from the card
 * to the model.
 */
import { Pencil, Trash2 } from "lucide-react"
import type { HeaderAnnotation } from "../../../protocol/routes/header.ts"
import { localName, prefixedName } from "../../core/iriNames.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { keepFocusInside } from "../../ui/keepFocusInside.ts"
import { LongName } from "../../ui/LongName.tsx"
import { isViewOnly } from "../model/access.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { PanelHeader } from "./PanelHeader.tsx"

/** What the ontology says about itself as a whole. */
export function OntologyAnnotations() {
  // In view-only mode the add button and the row buttons are left out altogether, not merely
  // disabled, so their handlers need no check of their own here.
  const { annotations, canEdit, openDialog } = useEditorScreen(model => ({
    annotations: model.ontologyAnnotations,
    canEdit: !isViewOnly(model),
    openDialog: model.openDialog,
  }))
  // Cards are keyed by position, because two annotations may share property and value and no id is
  // read from them. After a deletion the later cards take over the earlier positions. That works
  // as long as a card keeps no local state, which would otherwise end up with a different
  // annotation.
  return (
    <section
      ref={keepFocusInside}
      aria-label="Annotations"
      className="flex min-h-30 flex-1 shrink-0 flex-col lg:shrink"
    >
      <PanelHeader
        title="Annotations"
        addLabel="Add"
        onAdd={canEdit ? () => openDialog("ontologyAnnotation") : undefined}
      />
      {annotations.length === 0 ? (
        <p className="px-4 py-2 text-faint">No annotations defined for this ontology</p>
      ) : (
        <ul className="@container min-h-0 flex-1 overflow-y-auto pb-2">
          {annotations.map((annotation, index) => (
            <AnnotationCard
              key={index}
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
  // The model's handler takes the whole annotation, not an index, so the card needs no knowledge
  // of its place in the list.
  const onDelete = useEditorScreen(model => model.handleDeleteOntologyAnnotation)
  const { propertyIri, value, language, datatype } = annotation
  // The short name serves as the heading and in the button labels, so that a screen reader can
  // tell the buttons of different cards apart. The full IRI stands below it, since different
  // namespaces can share a short name.
  const name = localName(propertyIri)
  // The language takes precedence over the datatype: a value with the language "en" shows
  // "Language: en" and not its datatype. Both hang on the datatype being set, so without one the
  // line is absent. The value keeps its line breaks, and dir="auto" lets its own text decide the
  // reading direction.
  return (
    <li className="group gap-2 px-4 py-0.5 focus-within:bg-hover hover:bg-hover @min-[480px]:flex">
      <div className="shrink-0 select-text @min-[480px]:w-52">
        <h3 className="truncate text-muted">{name}</h3>
        <div title={propertyIri} className="flex font-mono text-xs text-faint">
          <LongName text={propertyIri} />
        </div>
      </div>
      <div className="flex min-w-0 items-start gap-2">
        <div className="min-w-0 select-text">
          <p dir="auto" className="w-fit max-w-[90ch] wrap-break-word whitespace-pre-wrap">
            {value}
          </p>
          {datatype && (
            <p className="text-sm text-faint">
              {language ? `Language: ${language}` : `Datatype: ${prefixedName(datatype)}`}
            </p>
          )}
        </div>
        {canEdit && (
          <span className="flex shrink-0 shown-in-row">
            <IconButton
              size="small"
              label={`Edit ${name}`}
              tooltip="Edit"
              icon={<Pencil size={13} />}
              onClick={onEdit}
            />
            <IconButton
              size="small"
              danger
              label={`Delete ${name}`}
              tooltip="Delete"
              icon={<Trash2 size={13} />}
              onClick={() => void onDelete(annotation)}
            />
          </span>
        )}
      </div>
    </li>
  )
}
