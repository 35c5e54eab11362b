/*
 * Searches entities while the "Entities" tab is active. Settings, search and collapsed types are
 * held in the store and not in the component, and opening a hit is a store action, too.
 */
import { useEffect, useRef } from "react"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { EntitySearchDialog } from "../../dialogs/EntitySearchDialog.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

export const entitySearch: ScreenDialog<{ readonly seed: string }> = {
  outlivesOntology: true,
  Dialog({ request, onClose }) {
    const { setState, getState } = useEditorScreenStore()
    const { isShown, ...shown } = useEditorScreen(model => ({
      isShown: model.activeEditorTab === "Entities",
      settings: model.entitySearchSettings,
      search: model.entitySearch,
      collapsedTypes: model.collapsedSearchTypes,
    }))
    // The cleanup below belongs to the first render, so it would see only the initial value of a
    // state. A ref gives it the latest one.
    const hasOpened = useRef(false)
    useEffect(
      () => () => {
        // Not back to the button that opened the search: whoever found something goes on there.
        if (hasOpened.current) document.querySelector<HTMLElement>('#root [role="tree"]')?.focus()
      },
      [],
    )
    // This has to follow the hooks, which React needs in the same order on every render. Returning
    // null hides the search but keeps the component mounted, so the focus does not move yet.
    if (!isShown) return null
    return (
      <EntitySearchDialog
        {...shown}
        isSeeded={request.seed !== ""}
        allowClosure={isDesktopApp()}
        onSettingsChange={entitySearchSettings => setState({ entitySearchSettings })}
        onCollapsedTypesChange={collapsedSearchTypes => setState({ collapsedSearchTypes })}
        onNavigate={hit => {
          hasOpened.current = true
          getState().openSearchResult(hit)
        }}
        onClose={onClose}
      />
    )
  },
}
