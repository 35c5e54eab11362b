import { BookOpen, Code, Diamond, Network, ScanSearch } from "lucide-react"
import type { ComponentType } from "react"
import { BUILT_IN_PLUGIN_IDS, type BuiltInPluginId } from "../../plugins/pluginIds.ts"
import { screenOnDemand } from "../../ui/screenOnDemand.tsx"
import { builtInPlugins } from "../plugins/builtInPlugins.ts"
import { PluginTab } from "../plugins/PluginTab.tsx"
import { EntitiesTab } from "./EntitiesTab.tsx"

interface EditorTab {
  readonly label: string
  readonly icon: ComponentType<{ size?: number }>
  /** Fills the screen below the tab bar; all but the first are loaded on demand. */
  readonly View: ComponentType
}

/** The tab of a plugin stands there from the start; what it shows comes with the plugin's bundle. */
function pluginTab(id: BuiltInPluginId): EditorTab {
  const { label, icon } = builtInPlugins[id]
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each plugin, when the module loads
  return { label, icon, View: () => <PluginTab id={id} /> }
}

/** The tabs of the editor screen. `visibleTabs` of the model says which are shown, and in which order. */
export const editorTabs: Readonly<Record<string, EditorTab>> = {
  ActiveOntology: {
    label: "Active ontology",
    icon: BookOpen,
    View: screenOnDemand(
      async () => (await import("../activeOntology/ActiveOntologyTab.tsx")).ActiveOntologyTab,
    ),
  },
  Entities: { label: "Entities", icon: Network, View: EntitiesTab },
  IndividualsByClass: {
    label: "Individuals by class",
    icon: Diamond,
    View: screenOnDemand(async () => (await import("../individuals/IndividualsTab.tsx")).IndividualsTab),
  },
  DLQuery: {
    label: "DL Query",
    icon: ScanSearch,
    View: screenOnDemand(async () => (await import("../dlQuery/DlQueryTab.tsx")).DlQueryTab),
  },
  CodeView: {
    label: "Code View",
    icon: Code,
    View: screenOnDemand(async () => (await import("../codeView/CodeViewTab.tsx")).CodeViewTab),
  },
  ...Object.fromEntries(BUILT_IN_PLUGIN_IDS.map(id => [builtInPlugins[id].tab, pluginTab(id)])),
}
