/*
 * Lets the user choose how entities are named and which ontologies are in scope, and writes both
 * straight to the screen's store. Label, ID and scope take effect and close the menu. The
 * annotation choice just folds out a list, and the mode changes once a property is picked there.
 * The custom choice changes the mode at once and keeps the menu open for a template, which stays a
 * local draft until it is applied.
 */
import { useState } from "react"
import { localName } from "../../core/iriNames.ts"
import type { HierarchyDisplayMode } from "../../core/preferencesService.ts"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { MenuDivider, MenuItem } from "../../ui/Menu.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { MenuChoice } from "./MenuChoice.tsx"
import { MenuCaption, MenuPanel } from "./MenuPanel.tsx"
import type { MenuProps } from "./menuPanels.ts"

/**
 * Fills the field when the store's template is empty, and shows as placeholder once the user has
 * cleared the field.
 */
const defaultTemplate = "{label} ({id})"

export function ViewMenu({ close, panels, setPanels }: MenuProps) {
  const store = useEditorScreenStore()
  const view = useEditorScreen(model => ({
    displayMode: model.displayMode,
    annotationPropIri: model.displayAnnotationPropIri,
    customTemplate: model.customTemplate,
    importsScope: model.importsScope,
    annotationProperties: model.annotationProperties,
  }))
  // Read from the store when the menu is mounted, which happens at each opening, so text that was
  // typed but not applied is gone after closing.
  const [template, setTemplate] = useState(view.customTemplate || defaultTemplate)

  // Also the last step of picking an annotation property. The custom choice does not come through
  // here, because it must leave the menu open.
  const choose = (displayMode: HierarchyDisplayMode) => {
    store.setState({ displayMode })
    close()
  }
  // Called by Enter in the field and by the Apply button.
  const applyTemplate = () => {
    // Blanks alone are refused and the menu stays open. Otherwise the text is stored untrimmed, so
    // "  {id}!" keeps its two leading blanks.
    if (!template.trim()) return
    store.setState({ customTemplate: template })
    // The bar keeps the panels after the menu is gone; without this the field would be out again
    // at the next opening.
    setPanels(before => ({ ...before, labelTemplate: false }))
    close()
  }

  return (
    <MenuPanel label="View">
      <MenuCaption>Rendering</MenuCaption>
      <MenuChoice isChosen={view.displayMode === "label"} onClick={() => choose("label")} note="(rdfs:label)">
        Render by label
      </MenuChoice>
      <MenuChoice
        isChosen={view.displayMode === "id"}
        onClick={() => choose("id")}
        note="(local name from IRI)"
      >
        Render by ID
      </MenuChoice>
      <MenuChoice
        isChosen={view.displayMode === "annotation"}
        isExpanded={panels.annotationProperties}
        onClick={() =>
          setPanels(before => ({ ...before, annotationProperties: !before.annotationProperties }))
        }
        note={panels.annotationProperties ? "▾" : "▸"}
      >
        Render by annotation property
      </MenuChoice>
      {panels.annotationProperties && (
        <div className="max-h-52 overflow-y-auto pl-5">
          {view.annotationProperties.length === 0 && (
            <div className="px-2 py-1 text-faint">No annotation properties found</div>
          )}
          {view.annotationProperties.map(property => (
            <MenuItem
              key={property.id}
              className={classNames(
                view.displayMode === "annotation" &&
                  property.id === view.annotationPropIri &&
                  "font-semibold",
              )}
              onClick={() => {
                // The property goes in before choose switches the mode, so that the annotation
                // mode does not start with the property picked before.
                store.setState({ displayAnnotationPropIri: property.id })
                setPanels(before => ({ ...before, annotationProperties: false }))
                choose("annotation")
              }}
            >
              {property.label || localName(property.id)}
            </MenuItem>
          ))}
        </div>
      )}
      <MenuChoice
        isChosen={view.displayMode === "custom"}
        onClick={() => {
          // Names are rendered by the stored template from here on, even if the user never applies
          // a new one.
          store.setState({ displayMode: "custom" })
          // A second press while the field is out also drops the unapplied text and shows the
          // stored template again.
          setTemplate(view.customTemplate || defaultTemplate)
          setPanels(before => ({ ...before, labelTemplate: true }))
        }}
      >
        Custom rendering...
      </MenuChoice>
      {panels.labelTemplate && (
        <div className="flex flex-col gap-1.5 py-1 pr-2 pl-8 text-sm text-faint">
          <span>
            Template — use <code className="font-mono">{"{label}"}</code>,{" "}
            <code className="font-mono">{"{id}"}</code> and <code className="font-mono">{"{iri}"}</code>
          </span>
          <div className="flex gap-1.5">
            <TextInput
              autoFocus
              aria-label="Template"
              placeholder={defaultTemplate}
              value={template}
              onChange={event => setTemplate(event.target.value)}
              onKeyDown={event => {
                if (event.key === "Enter") {
                  // It would press the menu's title, which gets the focus.
                  event.preventDefault()
                  applyTemplate()
                }
                // The bar's key handler passes over keys from text inputs, so Escape folds in the
                // field here and the menu stays open.
                if (event.key === "Escape") setPanels(before => ({ ...before, labelTemplate: false }))
              }}
            />
            <Button onClick={applyTemplate}>Apply</Button>
          </div>
        </div>
      )}
      <MenuDivider />
      <MenuCaption>Ontology Scope</MenuCaption>
      {(
        [
          ["closure", "Show imports closure"],
          ["active", "Show only active ontology"],
        ] as const
      ).map(([importsScope, text]) => (
        <MenuChoice
          key={importsScope}
          isChosen={view.importsScope === importsScope}
          onClick={() => {
            // The "as const" above keeps the two values as literal types; as plain strings they
            // would not fit the store's field.
            store.setState({ importsScope })
            close()
          }}
        >
          {text}
        </MenuChoice>
      ))}
    </MenuPanel>
  )
}
