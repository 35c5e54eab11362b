import { createElement, useSyncExternalStore } from "react"
import { type PluginComponent, pluginLoader } from "../../tools/PluginLoader.ts"
import { PluginPlaceholder } from "../../tools/PluginPlaceholder.tsx"
import type { BuiltInPluginId } from "../../tools/pluginIds.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { isTripleStorePreparing } from "../model/tripleStore.ts"
import { pluginCards } from "./pluginCards.tsx"
import { usePluginInputs } from "./pluginInputs.ts"
import { TripleStoreBanner, TripleStorePreparing } from "./TripleStoreNotices.tsx"

/** These show the whole ontology at once and are of no use before it is there. */
const waiting: readonly BuiltInPluginId[] = ["ontology-graph", "fuzzy-ontology"]
const withBanner: readonly BuiltInPluginId[] = ["sparql-editor", "owl-reasoner"]

/** A plugin's component with its inputs, or what stands in for it until it is there. */
export function PluginTab({ id }: { readonly id: BuiltInPluginId }) {
  const component = useSyncExternalStore(
    listener => pluginLoader.subscribe(listener),
    () => pluginLoader.getInstalledPlugins().find(plugin => plugin.id === id)?.component,
  )
  const isPreparing = useEditorScreen(isTripleStorePreparing)
  const projectId = useEditorScreen(model => model.currentProjectId)
  if (isPreparing && waiting.includes(id)) return <TripleStorePreparing />
  if (!component || (!projectId && id !== "owl-reasoner")) return <Placeholder id={id} />
  return (
    <div className="flex h-full min-h-0 min-w-0 flex-1 flex-col">
      {withBanner.includes(id) && <TripleStoreBanner />}
      <div className="min-h-0 flex-1 overflow-auto">
        {/* What a plugin shows of one ontology has no place in the next. */}
        <Plugin key={projectId} id={id} component={component} />
      </div>
    </div>
  )
}

function Plugin({ id, component }: { readonly id: BuiltInPluginId; readonly component: PluginComponent }) {
  return createElement(component, usePluginInputs(id))
}

function Placeholder({ id }: { readonly id: BuiltInPluginId }) {
  const { installPluginTab, loadPluginTab } = useEditorScreenStore().getState()
  const isInstalled = useEditorScreen(model => model.installedPlugins.has(id))
  const state = useEditorScreen(model => model.pluginLoadStates[id])
  const { icon: Icon, label: _, ...card } = pluginCards[id]
  return (
    <PluginPlaceholder
      {...card}
      pluginId={id}
      icon={<Icon size={30} aria-hidden />}
      isInstalled={isInstalled}
      isLoading={state?.loading ?? false}
      isMissing={state?.isMissing ?? false}
      error={state?.error}
      // The notice says why it has failed.
      onInstall={() => void installPluginTab(id).catch(() => undefined)}
      onRetryLoad={() => void loadPluginTab(id)}
    />
  )
}
