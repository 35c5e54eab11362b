/*
 * Configures the shared `EntityEditor` for datatypes, giving it a description panel and a source
 * for the usage tab. The panel reads the datatype's definitions separately from the entity's own
 * record, through the `readings` handed down by the editor. Adding goes through a picker dialog
 * and deleting through a row's button, and both run as edits through `edits`. View-only mode is
 * checked before either begins.
 */
import type { DatatypeDefinition } from "../../protocol/entities.ts"
import { apiClient } from "../core/apiClient.ts"
import { isBuiltin } from "../ontology/builtinEntities.ts"
import { DatatypeDefinitionDialog } from "../pickers/DatatypeDefinitionDialog.tsx"
import { definitionTypeOf } from "../pickers/dataRanges.ts"
import { useDelayedSpinner } from "../ui/useDelayedSpinner.ts"
import { datatypeDefinitionsApi } from "./datatypeDefinitionsApi.ts"
import { EditorRow } from "./EditorRow.tsx"
import { type DescriptionProps, EntityEditor } from "./EntityEditor.tsx"
import { useEntityReading } from "./EntityReadings.ts"
import type { EntityEditorProps } from "./entityEditorProps.ts"
import { ManchesterText } from "./ManchesterDefinition.tsx"
import { highlightManchesterKeywords } from "./manchesterPieces.ts"
import { ReadingFailureNotice } from "./ReadingFailureNotice.tsx"
import { SectionFrame } from "./SectionFrame.tsx"
import type { UsageSource } from "./UsageTab.tsx"
import { usualTabs } from "./usualTabs.ts"

/** Everything that the ontology says about a datatype. */
export function DatatypeEditor(props: EntityEditorProps) {
  return (
    <EntityEditor
      {...props}
      kind="Datatypes"
      tabs={usualTabs}
      description={DatatypeDefinitionsPanel}
      usage={datatypeUsage}
    />
  )
}

/**
 * Built once for the module, so the usage tab receives the same object on every render.
 */
const datatypeUsage: UsageSource = {
  // The signal is passed on so that the request can be aborted.
  read: (copy, datatypeIri, signal) =>
    apiClient.request("GET /api/ontology/datatypes/usage/{pid}", {
      copy,
      query: { datatypeIri },
      signal,
    }),
  kinds: new Map([
    ["range", "ranges"],
    ["restriction", "restrictions"],
  ]),
  emptyText: "No usages found for this datatype",
}

/** What a datatype of the ontology's own stands for. */
function DatatypeDefinitionsPanel(props: DescriptionProps<"Datatypes">) {
  // `edits` was made from the same `readings` that the definitions are read with, so use these two
  // and not ones created here.
  const { subject, edits, readings, isViewOnly, onViewOnlyAction, onNavigate } = props
  const { copy, iri } = subject
  // What comes with the language is defined there.
  const canBeDefined = !isBuiltin(iri)
  // The answer is nullish until it has come, which differs from an empty list. The section below
  // shows no rows in both cases, but claims that there are none only for a real answer.
  const definitions = useEntityReading(readings, () => datatypeDefinitionsApi.listDefinitions(copy, iri), {
    timeLimit: 30_000,
    context: "The definitions could not be loaded",
  })
  // Until the wait counts as long, the empty message is `false` and the section says nothing; a
  // quick reading shows no flash of loading text.
  const isLong = useDelayedSpinner(definitions.isLoading)
  // In view-only mode the picker stays closed and the caller's action runs instead, if there is
  // one. Otherwise the dialog turns the value and its kind into a definition type, and its
  // confirmation returns the result of the edit, so the dialog can follow it.
  const add = () => {
    if (isViewOnly) return onViewOnlyAction?.()
    props.openPicker((_sources, onClose) => (
      <DatatypeDefinitionDialog
        isOpen
        onConfirm={(value, kind) =>
          edits.edit(() =>
            datatypeDefinitionsApi.createDefinition(copy, iri, value, definitionTypeOf(value, kind)),
          )
        }
        onClose={onClose}
      />
    ))
  }
  // Returns the edit so that `EditorRow` can await it: the row stays dimmed with a spinner and
  // refuses a second deletion until it settles, then gives the focus back. The definition is found
  // by its own id, not by the datatype's IRI.
  const removeDatatypeDefinition = ({ id }: DatatypeDefinition) => {
    if (isViewOnly) return onViewOnlyAction?.()
    const failure = { title: "Delete Failed", text: "Failed to delete datatype definition" }
    return edits.editOrTell(failure, () => datatypeDefinitionsApi.deleteDefinition(copy, id))
  }
  // Built-in datatypes get no add button, as `onAdd` is undefined for them. The rows receive
  // neither `copy` nor `parentEntityIri`, which is why they offer no axiom annotations.
  return (
    <div className="flow-root pt-2 pb-6">
      <ReadingFailureNotice reading={definitions} title="Definitions not ready" />
      <SectionFrame
        title="Datatype Definitions"
        rows={definitions.answer ?? []}
        rowKey={({ id }) => id}
        themeColor="red"
        emptyMessage={
          definitions.answer
            ? canBeDefined
              ? "No datatype definitions. Click + to add a restriction, enumeration, or range."
              : "Built-in datatypes need none."
            : isLong && "Loading datatype definitions..."
        }
        addName="Add datatype definition"
        onAdd={canBeDefined ? add : undefined}
        renderRow={definition => (
          <EditorRow
            mark="datatype"
            iri={definition.expression}
            remove={{ label: "Delete definition", run: () => removeDatatypeDefinition(definition) }}
          >
            <span className="font-mono">
              <ManchesterText
                pieces={highlightManchesterKeywords(definition.expression, definition.names)}
                onNavigate={onNavigate}
              />
            </span>
            <span className="block text-sm text-faint">{definition.definitionType}</span>
          </EditorRow>
        )}
      />
    </div>
  )
}
