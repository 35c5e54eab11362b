import { useCallback, useEffect, useState } from "react"
import { apiClient } from "../../core/apiClient.ts"

export interface StorageUsage {
  readonly usedMB: number | string
  /** -1 means no limit. */
  readonly limitGB: number
  readonly usagePercent: number | string
}

/** How much of the workspace's storage is taken; null until it is known. */
export function useStorageUsage(workspaceId: string | undefined) {
  const [usage, setUsage] = useState<StorageUsage | null>(null)
  const loadStorageUsage = useCallback(async () => {
    try {
      setUsage(await apiClient.request("GET /api/projects/storage-usage", { query: { workspaceId } }))
    } catch {
      // The last known figures stay.
    }
  }, [workspaceId])
  useEffect(() => {
    void loadStorageUsage()
  }, [loadStorageUsage])
  return { usage, loadStorageUsage }
}
