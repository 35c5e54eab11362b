import { useCallback, useEffect, useRef, useState } from "react"
import type { DraftSettings } from "../../../protocol/routes/drafts.ts"
import { draftTrackingService } from "./draftTrackingService.ts"

const noSettings: DraftSettings = { requireDraftForMembers: false, isOwner: false, shared: false }

/** Whether the project's members must edit in drafts, whether the user owns it, and whether it is shared. */
export function useDraftSettings(projectId: string | undefined | null) {
  const [settings, setSettings] = useState(noSettings)
  const newestLoad = useRef(0)
  const openProject = useRef(projectId)
  openProject.current = projectId

  const resetDraftSettings = useCallback(() => {
    newestLoad.current++
    setSettings(noSettings)
  }, [])

  const settingsOf = useRef(projectId)
  useEffect(() => {
    // It also runs when the screen comes back from under another.
    if (settingsOf.current !== projectId) resetDraftSettings()
    settingsOf.current = projectId
  }, [projectId, resetDraftSettings])

  const setRequireDraftForMembers = useCallback((requireDraftForMembers: boolean) => {
    // An answer that is on its way may not know of it.
    newestLoad.current++
    setSettings(current => ({ ...current, requireDraftForMembers }))
  }, [])

  /** Gives nothing when the load failed or a newer one or another project has overtaken it. */
  const loadDraftSettings = useCallback(
    async (ofProject: string, userId: string): Promise<DraftSettings | undefined> => {
      const load = ++newestLoad.current
      const loaded = await draftTrackingService.getDraftSettings(ofProject, userId).catch(() => undefined)
      const isCurrent = load === newestLoad.current && ofProject === openProject.current
      if (!isCurrent) return undefined
      setSettings(({ requireDraftForMembers }) => loaded ?? { ...noSettings, requireDraftForMembers })
      return loaded
    },
    [],
  )

  return {
    requireDraftForMembers: settings.requireDraftForMembers,
    isProjectOwner: settings.isOwner,
    isProjectShared: settings.shared,
    setRequireDraftForMembers,
    loadDraftSettings,
    resetDraftSettings,
  }
}
