import type { SyncMode } from "../../protocol/routes/personal.ts"
import { apiClient } from "./apiClient.ts"
import { localStore } from "./browserStorage.ts"

export type { SyncMode }

/** What a row of the entity trees and lists reads. */
export type HierarchyDisplayMode = "label" | "id" | "annotation" | "custom"

const displayKeys = {
  mode: "kelvarin_hierarchy_display_mode",
  annotationProperty: "kelvarin_hierarchy_annotation_prop",
  template: "kelvarin_hierarchy_custom_template",
} as const

const displayModes: readonly HierarchyDisplayMode[] = ["label", "id", "annotation", "custom"]

/** The user's stored choices for a project. */
export const preferencesService = {
  /** Null when none is stored. Without an answer nobody may guess where edits belong: it rejects. */
  async getSyncMode(projectId: string): Promise<SyncMode | null> {
    const { syncMode } = await apiClient.request("GET /api/preferences/{id}", { params: { id: projectId } })
    return syncMode === "public" || syncMode === "private" ? syncMode : null
  },

  saveSyncMode(projectId: string, syncMode: SyncMode): void {
    // The choice holds for this session anyway; the next one asks again when it could not be stored.
    apiClient
      .request("PUT /api/preferences/{id}", { params: { id: projectId }, body: { syncMode } })
      .catch(() => {})
  },

  getDisplayMode(): HierarchyDisplayMode {
    const stored = localStore.get(displayKeys.mode)
    return displayModes.find(mode => mode === stored) ?? "label"
  },

  getAnnotationPropIri(): string {
    return localStore.get(displayKeys.annotationProperty) ?? ""
  },

  /** The annotation by whose values the user knows entities; undefined where their labels are shown. */
  getNameProperty(): string | undefined {
    return this.getDisplayMode() === "annotation" ? this.getAnnotationPropIri() : undefined
  },

  getCustomTemplate(): string {
    return localStore.get(displayKeys.template) ?? "{label} ({id})"
  },

  saveDisplayPreferences(mode: HierarchyDisplayMode, annotationPropIri: string, template: string): void {
    localStore.set(displayKeys.mode, mode)
    localStore.set(displayKeys.annotationProperty, annotationPropIri)
    localStore.set(displayKeys.template, template)
  },
}
