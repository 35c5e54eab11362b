/*
 * Shows the filterable list of annotation properties, with a toolbar to create one or refresh the
 * list. The selection belongs to the parent: the column reports it through onSelect, and reports
 * through onChosen that the user has settled on it, at which the dialog moves the focus to the
 * value. Arrow keys in the list therefore select without taking the focus away. The search text
 * and the open form are the column's own state.
 */
import { Pencil, Plus, RefreshCw, Trash2 } from "lucide-react"
import { useMemo, useState } from "react"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { bestMatch } from "../hierarchy/hierarchyFilter.ts"
import { ChoiceList } from "../ui/ChoiceList.tsx"
import { classNames } from "../ui/classNames.ts"
import { EntityTypeIcon } from "../ui/EntityTypeIcon.tsx"
import { IconButton } from "../ui/IconButton.tsx"
import { SearchInput } from "../ui/SearchInput.tsx"
import { annotationPropertyChoice, type NamedEntity } from "./annotationPropertyChoice.ts"
import { NewAnnotationPropertyForm } from "./NewAnnotationPropertyForm.tsx"

export interface AnnotationPropertySource {
  /** With it an annotation can also point to what the dialog was not given: a tree has loaded only some of its classes. */
  readonly copy?: OntologyCopy | undefined
  readonly availableProperties: readonly NamedEntity[]
  /**
   * Without it the add button is disabled and the form cannot appear.
   */
  readonly onCreateProperty?: ((iri: string, label: string) => void | Promise<void>) | undefined
  readonly onRefreshProperties?: (() => unknown) | undefined
  /** The namespace of new annotation properties. */
  readonly ontologyNamespace?: string | undefined
}

interface AnnotationPropertyColumnProps extends AnnotationPropertySource {
  readonly selectedIri: string
  readonly onSelect: (iri: string) => void
  /** The user has chosen or created one, and does not only pass it with the arrow keys. */
  readonly onChosen: () => void
}

const defaultNamespace = "http://example.org/annotations#"
/**
 * Milliseconds for which the refresh icon turns. The time is fixed and says nothing about when the
 * new list arrives, as the result of onRefreshProperties is not awaited.
 */
const spinDuration = 600

/** Chooses the property of an annotation, or creates it. */
export function AnnotationPropertyColumn(props: AnnotationPropertyColumnProps) {
  const { availableProperties, onCreateProperty, onRefreshProperties } = props
  const [search, setSearch] = useState("")
  const [isCreating, setCreating] = useState(false)
  const [isRefreshing, setRefreshing] = useState(false)
  const choices = useMemo(
    () => annotationPropertyChoice(availableProperties, search),
    [availableProperties, search],
  )

  const refresh = () => {
    void onRefreshProperties?.()
    setRefreshing(true)
    setTimeout(() => setRefreshing(false), spinDuration)
  }

  return (
    <div className="flex shrink-0 flex-col border-line max-md:h-48 max-md:border-b md:w-60 md:border-r">
      <div role="toolbar" aria-label="Annotation properties" className="flex px-2 pt-1">
        <IconButton
          label={onCreateProperty ? "Add annotation property" : "Not available"}
          icon={<Plus size={15} />}
          disabled={!onCreateProperty}
          pressed={isCreating}
          onClick={() => setCreating(!isCreating)}
        />
        <IconButton
          label="Edit annotation property (select one first)"
          icon={<Pencil size={14} />}
          disabled
        />
        <IconButton
          label="Delete annotation property (use Entities panel)"
          icon={<Trash2 size={14} />}
          disabled
        />
        <IconButton
          label={onRefreshProperties ? "Refresh properties list" : "Not available"}
          icon={<RefreshCw size={14} className={classNames(isRefreshing && "animate-spin")} />}
          disabled={!onRefreshProperties}
          onClick={refresh}
        />
      </div>
      {isCreating && onCreateProperty && (
        <NewAnnotationPropertyForm
          copy={props.copy}
          namespace={props.ontologyNamespace || defaultNamespace}
          availableProperties={availableProperties}
          onCreate={async (iri, label) => {
            // Awaited before the rest, so that a failed creation rejects towards the form and
            // leaves search and selection as they were.
            await onCreateProperty(iri, label)
            void onRefreshProperties?.()
            // A filter left standing could hide the property that was just created and is selected
            // next.
            setSearch("")
            props.onSelect(iri)
            props.onChosen()
          }}
          onClose={() => setCreating(false)}
        />
      )}
      <div className="p-2 pb-1">
        <SearchInput
          placeholder="Search properties..."
          value={search}
          onChange={setSearch}
          onEnter={() => {
            // Looks among the choices already filtered. With a blank search or no match Enter does
            // nothing, so it cannot confirm a property the user did not look for.
            const match = search.trim() && bestMatch(choices, search)
            if (!match) return
            props.onSelect(match.id)
            props.onChosen()
          }}
        />
      </div>
      <div
        className="contents"
        onClick={({ target }) => {
          // Clicks bubble up from the list; those beside an option, on its empty area for
          // instance, must not move the focus.
          if (target instanceof Element && target.closest("[role=option]")) props.onChosen()
        }}
        onKeyDown={event => {
          if (event.key !== "Enter") return
          // onChosen moves the focus while the key is still down. Without this the browser would
          // carry out the Enter in the newly focused text area and begin a new line there.
          event.preventDefault()
          props.onChosen()
        }}
      >
        <ChoiceList
          label="Annotation property"
          choices={choices}
          selectedId={props.selectedIri}
          onSelect={({ id }) => props.onSelect(id)}
          icon={<EntityTypeIcon type="annotationProperty" />}
          empty="No properties found"
        />
      </div>
    </div>
  )
}
