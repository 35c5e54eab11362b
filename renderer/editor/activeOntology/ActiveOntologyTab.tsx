/*
 * Shows the ontology header in one column and the metrics beside it, or below it on narrow
 * screens. The column holds the IRIs, the annotations and a resizable bottom panel that switches
 * between prefixes, imports and general axioms. When loading the metadata has failed, those three
 * parts give way to the failure text and a retry button, but the metrics stay mounted. The chosen
 * panel and its height are kept in the screen store, so they outlast this tab being unmounted.
 */
import { TriangleAlert } from "lucide-react"
import type { ComponentType } from "react"
import { Button } from "../../ui/Button.tsx"
import { EmptyState } from "../../ui/EmptyState.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { Splitter } from "../../ui/Splitter.tsx"
import { Tabs } from "../../ui/Tabs.tsx"
import { useDelayedSpinner } from "../../ui/useDelayedSpinner.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { GeneralAxiomList } from "./GeneralAxiomList.tsx"
import { ImportList } from "./ImportList.tsx"
import { OntologyAnnotations } from "./OntologyAnnotations.tsx"
import { OntologyIris } from "./OntologyIris.tsx"
import { OntologyMetrics } from "./OntologyMetrics.tsx"
import { PrefixTable } from "./PrefixTable.tsx"

/**
 * The order of the entries is the order of the tabs. With satisfies, the keys stay literal, so
 * PanelId follows from this object and a new panel needs only a new entry.
 */
const panels = {
  prefixes: { label: "Ontology Prefixes", View: PrefixTable },
  imports: { label: "Ontology Imports", View: ImportList },
  axioms: { label: "General Class Axioms", View: GeneralAxiomList },
} satisfies Record<string, { readonly label: string; readonly View: ComponentType }>

type PanelId = keyof typeof panels

/**
 * Object.entries types its keys as plain strings; the cast holds because the object is the literal
 * above.
 */
const panelTabs = Object.entries(panels).map(([id, { label }]) => ({ id: id as PanelId, label }))

/** The ontology's front page: what it says about itself, and how large it is. */
export function ActiveOntologyTab() {
  const { failure, retryMetadata } = useEditorScreen(model => ({
    failure: model.metadataFailure,
    retryMetadata: model.retryMetadata,
  }))
  // Only null counts as no failure: an empty failure text would still replace the header with the
  // retry view.
  return (
    <div className="flex min-h-0 min-w-0 flex-1 flex-col overflow-y-auto lg:flex-row">
      <div className="flex min-w-0 flex-col bg-surface max-lg:shrink-0 lg:min-h-0 lg:flex-1 lg:overflow-y-auto">
        <LoadingLine />
        {failure === null ? (
          <>
            <OntologyIris />
            <OntologyAnnotations />
            <BottomPanel />
          </>
        ) : (
          <EmptyState
            icon={<TriangleAlert size={28} className="text-warning" />}
            title="The ontology's header could not be loaded"
            actions={<Button onClick={() => void retryMetadata()}>Retry</Button>}
            className="flex-1"
          >
            {failure}
          </EmptyState>
        )}
      </div>
      <OntologyMetrics />
    </div>
  )
}

function LoadingLine() {
  // The hook gets the loading flag on each render, and its answer, not the flag itself, decides
  // whether the line is drawn.
  const isShown = useDelayedSpinner(useEditorScreen(model => model.isLoadingMetadata))
  return isShown ? (
    <p role="status" className="flex shrink-0 items-center gap-2 px-4 py-1.5 text-muted">
      <Spinner size={13} />
      Loading ontology metadata (IRI, annotations, imports)…
    </p>
  ) : null
}

function BottomPanel() {
  const store = useEditorScreenStore()
  const { selected, height } = useEditorScreen(model => ({
    selected: model.activeOntologyBottomTab,
    height: model.activeOntologyBottomHeight,
  }))
  // There is no fallback for an unknown id, so the store must hold one of the keys of panels.
  const { View, label } = panels[selected]
  // On large screens the height is limited twice: the splitter is given 150 to 600, and the CSS
  // clamp then caps the result at half the container. With a stored height of 400 in a container
  // of 500 pixels, the panel gets 250, while the store keeps 400. In a container of 200, the lower
  // bound itself shrinks to 100. Below the lg breakpoint the stored height is not applied and the
  // content sets the size.
  return (
    <>
      <Splitter
        label="Drag to resize panel"
        orientation="horizontal"
        reversed
        size={height}
        min={150}
        max={600}
        onResize={activeOntologyBottomHeight => store.setState({ activeOntologyBottomHeight })}
      />
      <div
        style={{ "--panel-height": `${height}px` }}
        className="flex shrink-0 flex-col lg:h-[clamp(min(150px,50%),var(--panel-height),50%)]"
      >
        <Tabs
          label="Parts of the ontology header"
          tabs={panelTabs}
          selected={selected}
          onSelect={activeOntologyBottomTab => store.setState({ activeOntologyBottomTab })}
          className="overflow-x-auto overflow-y-hidden"
        />
        <div role="tabpanel" aria-label={label} className="flex min-h-0 flex-1 flex-col overflow-y-auto">
          <View />
        </div>
      </div>
    </>
  )
}
