/*
 * Shows one built-in plugin in its tab, choosing between the plugin itself, a notice about the
 * triple store and an install or load card. The choice rests on the plugin loader, on the editor
 * store and on the plugin's entry in `builtInPlugins`, which also tells how the component's inputs
 * are read and put together.
 */
import { createElement, useMemo, useSyncExternalStore } from "react"
import { pluginLoader } from "../../plugins/PluginLoader.ts"
import { PluginPlaceholder } from "../../plugins/PluginPlaceholder.tsx"
import type { PluginComponent } from "../../plugins/PluginRegistry.ts"
import type { BuiltInPluginId } from "../../plugins/pluginIds.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { isTripleStorePreparing } from "../model/tripleStore.ts"
import { builtInPlugins } from "./builtInPlugins.ts"
import { TripleStoreBanner, TripleStorePreparing } from "./TripleStoreNotices.tsx"

/** A plugin's component with its inputs, or what stands in for it until it is there. */
export function PluginTab({ id }: { readonly id: BuiltInPluginId }) {
  // The snapshot is the component itself, so the tab is drawn again when it changes from undefined
  // to a loaded one, not at every event of the loader.
  const component = useSyncExternalStore(
    listener => pluginLoader.subscribe(listener),
    () => pluginLoader.getPlugin(id)?.component,
  )
  const isPreparing = useEditorScreen(isTripleStorePreparing)
  const projectId = useEditorScreen(model => model.currentProjectId)
  const { whilePreparing, worksWithoutOntology } = builtInPlugins[id]
  // This comes before the check for the component: a tab with "notice" shows the preparation even
  // if its plugin isn't loaded yet.
  if (isPreparing && whilePreparing === "notice") return <TripleStorePreparing />
  if (!component || (!projectId && !worksWithoutOntology)) return <Placeholder id={id} />
  return (
    <div className="flex h-full min-h-0 min-w-0 flex-1 flex-col">
      {whilePreparing === "banner" && <TripleStoreBanner />}
      <div className="min-h-0 flex-1 overflow-auto">
        {/* What a plugin shows of one ontology has no place in the next. */}
        <Plugin key={projectId} id={id} component={component} />
      </div>
    </div>
  )
}

/**
 * A component of its own, because its hooks may not follow the early returns of `PluginTab`, and
 * because the key there can then discard all its state when the ontology changes.
 */
function Plugin({ id, component }: { readonly id: BuiltInPluginId; readonly component: PluginComponent }) {
  const { reads, make } = builtInPlugins[id].inputs
  const store = useEditorScreenStore()
  const values = useEditorScreen(reads)
  return createElement(
    component,
    useMemo(() => make(values, store), [make, values, store]),
  )
}

function Placeholder({ id }: { readonly id: BuiltInPluginId }) {
  // Actions are taken once without subscribing; what can change on the card is read through the
  // hooks below.
  const { installPluginTab, loadPluginTab } = useEditorScreenStore().getState()
  const isInstalled = useEditorScreen(model => model.installedPlugins.has(id))
  const state = useEditorScreen(model => model.pluginLoadStates[id])
  const { icon: Icon, card } = builtInPlugins[id]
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
