/*
 * Loads the server's maintenance settings, keeps them as React state and writes changes back. The
 * hook does not load by itself: the component using it calls `load`, and until that has succeeded
 * a save returns false without sending anything. A save lays its change over the newest record,
 * turns the result into a request body with `maintenanceUpdate`, and shows the new record once the
 * server has accepted it.
 */
import { useCallback, useRef, useState } from "react"
import type { MaintenanceSettings, MaintenanceUpdate } from "../../../protocol/routes/administration.ts"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"

/** Fields with new values; one without a value is cleared. */
export type MaintenanceChange = {
  readonly [Field in keyof MaintenanceSettings]?: MaintenanceSettings[Field] | undefined
}

/**
 * Any field but the switch itself may be missing, which is why `maintenanceUpdate` has a fallback
 * for the others.
 */
type Settings = MaintenanceChange & Pick<MaintenanceSettings, "maintenanceModeEnabled">

export const dailyDefaults = {
  maintenanceDailyStartTime: "09:00",
  maintenanceDailyEndTime: "19:00",
  maintenanceDailyTimezone: "Asia/Kolkata",
} as const

/**
 * The server's maintenance settings. Each save sends the whole record, so they run one after the other. No control is
 * disabled meanwhile: leaving a field saves it, and the click that did so must not get lost.
 */
export function useMaintenanceSettings(showNotice: (type: "success" | "error", message: string) => void) {
  const [settings, setSettings] = useState<Settings | null>(null)
  const [loading, setLoading] = useState(true)
  // The same record as `settings`, but readable from a save that has waited in line; its closure
  // would still hold the state of an older render.
  const latest = useRef<Settings | null>(null)
  // The end of the queue: the promise of the save that was asked for last.
  const line = useRef<Promise<unknown>>(Promise.resolve())

  const show = useCallback((next: Settings) => {
    latest.current = next
    setSettings(next)
  }, [])

  const load = useCallback(async () => {
    setLoading(true)
    try {
      show(await apiClient.request("GET /api/admin/settings"))
    } catch (error) {
      showNotice("error", apiErrorText(error, "Failed to load settings"))
    } finally {
      setLoading(false)
    }
  }, [show, showNotice])

  /** Whether it was saved; otherwise the user has been told why not. */
  const saveMaintenanceSettings = (
    change: (current: Settings) => MaintenanceChange,
    success?: string,
  ): Promise<boolean> => {
    const save = async () => {
      // Read when the save's turn comes, not when it was asked for, so that of two quick saves the
      // second builds on the first and does not undo it.
      const current = latest.current
      if (!current) return false
      try {
        const next = { ...current, ...change(current) }
        const stored = await apiClient.request("PATCH /api/admin/settings/maintenance", {
          body: maintenanceUpdate(next),
        })
        show({ ...next, updatedBy: stored.updatedBy, updatedAt: stored.updatedAt })
        if (success) showNotice("success", success)
        return true
      } catch (error) {
        showNotice("error", apiErrorText(error, "Save failed"))
        return false
      }
    }
    // `save` catches a failed request and resolves to false, so one failure does not stop the
    // saves queued behind it.
    const saved = line.current.then(save)
    line.current = saved
    return saved
  }

  return { settings, loading, load, saveMaintenanceSettings }
}

/**
 * For times and dates `||` also replaces an empty string: a cleared `maintenanceStartTime` is sent
 * as null, a cleared `maintenanceDailyStartTime` as "09:00".
 */
function maintenanceUpdate(settings: Settings): MaintenanceUpdate {
  const { maintenanceMessage: message } = settings
  return {
    enabled: settings.maintenanceModeEnabled,
    ...(message !== undefined && { message }),
    allowedDomains: settings.maintenanceAllowedDomains ?? [],
    allowedEmails: settings.maintenanceAllowedEmails ?? [],
    scheduleEnabled: settings.maintenanceScheduleEnabled ?? false,
    allDayDate: settings.maintenanceAllDayDate || null,
    startTime: settings.maintenanceStartTime || null,
    endTime: settings.maintenanceEndTime || null,
    dailyEnabled: settings.maintenanceDailyEnabled ?? false,
    dailyStartTime: settings.maintenanceDailyStartTime || dailyDefaults.maintenanceDailyStartTime,
    dailyEndTime: settings.maintenanceDailyEndTime || dailyDefaults.maintenanceDailyEndTime,
    dailyTimezone: settings.maintenanceDailyTimezone || dailyDefaults.maintenanceDailyTimezone,
  }
}
