/*
 * Keeps the editor's plugin tabs in step with `pluginLoader`. The loader knows what is installed
 * and how a load ended; the operations here call it and then copy its answer into the store
 * through `readInstalled` and `outcomeOf`. Tabs are added to `visibleTabs` after a successful
 * install or the automatic load, and taken away on uninstall. A change of project runs the
 * automatic load and the check for updates again.
 */
import { firePageEvent } from "../../../protocol/pageEvents.ts"
import { notificationService } from "../../core/notificationService.ts"
import { pluginLoader } from "../../plugins/PluginLoader.ts"
import { type BuiltInPluginId, isBuiltIn } from "../../plugins/pluginIds.ts"
import { checkPluginUpdates, clearPluginUpdateCache } from "../../plugins/pluginUpdates.ts"
import { builtInPlugins } from "../plugins/builtInPlugins.ts"
import type { ScreenGroup } from "./screenGroup.ts"

/**
 * A plugin without an entry has had no load recorded, which differs from one whose load has ended.
 */
export interface PluginLoadState {
  readonly loading: boolean
  readonly error?: string
  /** The server does not have it. */
  readonly isMissing?: boolean
}

interface PluginGroup {
  readonly ofScreen: {
    readonly installedPlugins: ReadonlySet<string>
    /** One that is missing neither loads nor has failed. */
    readonly pluginLoadStates: Readonly<Record<string, PluginLoadState>>
    readonly hasPluginUpdates: boolean
    /** Which of its own tabs the change assistant was last asked for; it may be drawn only after that. */
    readonly changeAssistantTab: string | undefined
  }
  readonly operations: {
    /**
     * Rejects on failure, after the user has been told and the loader has been put back.
     */
    installPluginTab(id: string, version?: string): Promise<void>
    /**
     * Resolves on an ordinary failed load too; the outcome is in `pluginLoadStates` and in a
     * notice.
     */
    loadPluginTab(id: string): Promise<void>
    /**
     * Rejects when the loader fails, and then leaves the store as it was.
     */
    uninstallPluginTab(id: string): Promise<void>
    /** Gives every installed plugin its tab and loads it. What the server lacks does not count as installed. */
    autoLoadInstalledPlugins(): Promise<void>
    /** Turns to a plugin's tab, also when it can only say that the plugin is not there. */
    showPluginTab(id: BuiltInPluginId): void
    /** Turns to the change assistant, and there to one of its own tabs. */
    showChangeAssistantTab(tab: string): void
  }
}

/** Its tab shows more than what it would be for. */
export function isPluginLoaded(model: PluginGroup["ofScreen"], id: BuiltInPluginId): boolean {
  // The comparison with `false` also rules out a plugin that has no entry yet, where `loading`
  // would be undefined.
  const state = model.pluginLoadStates[id]
  return model.installedPlugins.has(id) && state?.loading === false && !state.error && !state.isMissing
}

/** How the last load has ended. */
function outcomeOf(id: string): PluginLoadState {
  // Fields that do not apply are left out: a plugin that loaded well, or that the loader does not
  // know, gives just `{ loading: false }`.
  const { error, isMissing } = pluginLoader.getPlugin(id) ?? {}
  return { loading: false, ...(error !== undefined && { error }), ...(isMissing && { isMissing }) }
}

/**
 * Only built-in plugins have a tab of their own. For others this is undefined, which `showTabs`
 * skips.
 */
const tabOf = (id: string): string | undefined => (isBuiltIn(id) ? builtInPlugins[id].tab : undefined)

export const pluginGroup: ScreenGroup<PluginGroup> = {
  ofScreen: {
    installedPlugins: new Set(),
    pluginLoadStates: {},
    hasPluginUpdates: false,
    changeAssistantTab: undefined,
  },
  operations: (set, get) => {
    // Replaces the plugin's whole entry, so an error from an earlier attempt does not outlive the
    // next one.
    const setState = (id: string, state: PluginLoadState) =>
      set(({ pluginLoadStates }) => ({ pluginLoadStates: { ...pluginLoadStates, [id]: state } }))
    // New tabs go to the end and the order of the others stays. An empty change is returned when
    // all are there already.
    const showTabs = (ids: readonly string[]) =>
      set(({ visibleTabs }) => {
        const missing = ids.map(tabOf).filter(tab => tab !== undefined && !visibleTabs.includes(tab))
        return missing.length > 0 ? { visibleTabs: [...visibleTabs, ...(missing as readonly string[])] } : {}
      })
    // Writes the set to the store and also returns the ids, so that callers can go on with the
    // same list.
    const readInstalled = () => {
      const installed = pluginLoader.getInstalledPlugins().filter(({ isMissing }) => !isMissing)
      const ids = installed.map(({ id }) => id)
      set({ installedPlugins: new Set(ids) })
      return ids
    }
    // The flag and the cache go together: after an install or uninstall, both describe a set of
    // plugins that no longer holds.
    const forgetUpdates = () => {
      clearPluginUpdateCache()
      set({ hasPluginUpdates: false })
    }

    return {
      async installPluginTab(id, version) {
        // Has to be read before the install, because it is what a failed update is restored from.
        const former = pluginLoader.getPlugin(id)
        setState(id, { loading: true })
        try {
          await pluginLoader.installPlugin(id, version)
          const isLoaded = await pluginLoader.loadPlugin(id)
          // `loadPlugin` can report failure by its result instead of throwing; this sends both
          // kinds through the one cleanup below.
          if (!isLoaded) throw new Error(outcomeOf(id).error ?? "The server does not have it.")
        } catch (error) {
          const reason = error instanceof Error && error.message
          console.error(`[Dashboard] Failed to install plugin ${id}:`, error)
          // When the former version had a component, no error is recorded, because that version is
          // put back and `isPluginLoaded` should go on accepting it.
          setState(id, { loading: false, ...(!former?.component && { error: reason || "Unknown error" }) })
          notificationService.error(
            "Plugin Installation Failed",
            `Failed to install ${id}. ${reason || "Please check console for details"}`,
          )
          // A failed update leaves what has worked until now.
          if (former) pluginLoader.restore(former)
          else
            await pluginLoader
              .uninstallPlugin(id)
              .catch(failure => console.error("[Dashboard] A failed install left its entry:", failure))
          // Thrown again so that the caller does not take the install for done; the steps below
          // run only on success.
          throw error
        }
        readInstalled()
        setState(id, outcomeOf(id))
        showTabs([id])
        console.log(`[Dashboard] Plugin ${id} installed and loaded`)
        notificationService.success("Plugin Installed", `${id} has been installed successfully`)
        forgetUpdates()
      },

      async loadPluginTab(id) {
        setState(id, { loading: true })
        if (await pluginLoader.loadPlugin(id)) {
          setState(id, { loading: false })
          readInstalled()
          notificationService.success("Plugin Loaded", `${id} has been loaded successfully`)
          return
        }
        const outcome = outcomeOf(id)
        const error =
          outcome.error ??
          (outcome.isMissing ? "The server does not have it." : "Failed to load plugin component")
        console.error(`[Dashboard] Failed to load plugin ${id}:`, error)
        // A missing plugin is recorded as missing and not as an error, though the notice below is
        // shown in both cases.
        setState(id, outcome.isMissing ? outcome : { loading: false, error })
        notificationService.error("Plugin Load Failed", `Failed to load ${id}. ${error}`)
      },

      async uninstallPluginTab(id) {
        try {
          await pluginLoader.uninstallPlugin(id)
        } catch (error) {
          console.error(`[Dashboard] Failed to uninstall plugin ${id}:`, error)
          throw error
        }
        readInstalled()
        const tab = tabOf(id)
        // Leaves the removed tab if it was the open one. The entry in `pluginLoadStates` stays,
        // but `isPluginLoaded` asks `installedPlugins` as well, so the plugin no longer counts as
        // loaded.
        set(({ visibleTabs, activeEditorTab }) => ({
          visibleTabs: visibleTabs.filter(visible => visible !== tab),
          ...(activeEditorTab === tab && { activeEditorTab: "Entities" }),
        }))
        console.log(`[Dashboard] Plugin ${id} uninstalled`)
        forgetUpdates()
      },

      async autoLoadInstalledPlugins() {
        // Storage is read only while the loader holds nothing, since this runs again with each
        // change of project. The defaults come after it, so that they are checked against what
        // storage brought.
        if (pluginLoader.getInstalledPlugins().length === 0) pluginLoader.loadFromStorage()
        pluginLoader.ensureDefaultBuiltInPlugins()
        await Promise.all(
          readInstalled().map(async id => {
            // Only a plugin without a recorded state is marked as loading. On a later run the
            // former outcome stands until the new one is known, so a working tab does not fall
            // back to waiting.
            if (!get().pluginLoadStates[id]) setState(id, { loading: true })
            const component = await pluginLoader.loadPlugin(id)
            // The loader says why one is not there.
            if (component) console.log(`[Dashboard] Auto-loaded plugin: ${id}`)
            setState(id, outcomeOf(id))
          }),
        )
        // Which of them the server has is known only now.
        showTabs(readInstalled())
        console.log("[Dashboard] All plugins loaded in parallel")
      },

      showPluginTab(id) {
        showTabs([id])
        set({ activeEditorTab: builtInPlugins[id].tab })
      },

      showChangeAssistantTab(tab) {
        get().showPluginTab("change-assistant")
        // The event is fired even when `tab` is the one asked for last time; the stored value
        // would not change then, and could not by itself bring the assistant back to that tab.
        set({ changeAssistantTab: tab })
        firePageEvent("change-assistant:show-tab", { tab })
      },
    }
  },
  effects: [
    {
      reads: model => [model.currentProjectId],
      run: model => void model.autoLoadInstalledPlugins(),
    },
    {
      reads: model => [model.currentProjectId],
      run(_model, store) {
        checkPluginUpdates()
          .then(updates => store.setState({ hasPluginUpdates: updates.length > 0 }))
          .catch(() => undefined) // The next start asks again.
      },
    },
  ],
}
