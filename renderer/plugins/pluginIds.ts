/** The plugins that come with the application, in the order of their tabs. */
export const BUILT_IN_PLUGIN_IDS = [
  "swrl-rules",
  "ontology-graph",
  "fuzzy-ontology",
  "change-assistant",
  "sparql-editor",
  "owl-reasoner",
  "spreadsheet-import",
] as const

export type BuiltInPluginId = (typeof BUILT_IN_PLUGIN_IDS)[number]

/** The page-level global that each bundle defines, such as "KelvarinSwrlRules". */
export const PLUGIN_GLOBAL_NAMES: ReadonlyMap<string, string> = new Map(
  BUILT_IN_PLUGIN_IDS.map(id => [
    id,
    `Kelvarin${id
      .split("-")
      .map(word => word.charAt(0).toUpperCase() + word.slice(1))
      .join("")}`,
  ]),
)

export function isBuiltIn(id: string): id is BuiltInPluginId {
  return PLUGIN_GLOBAL_NAMES.has(id)
}
