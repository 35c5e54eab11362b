/*
 * Edits when maintenance takes place: on one whole day, between two moments, or in a daily window.
 * The three kinds exclude each other, so a change to one also clears what marks the others. Which
 * tab is open is local state that starts from the stored kind and follows it when it changes; the
 * values themselves come from `settings` and go out through `save`. Choosing a tab therefore saves
 * nothing until a field is changed or the daily button is pressed.
 */
import { useEffect, useState } from "react"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { Field } from "../../ui/Field.tsx"
import { Select } from "../../ui/Select.tsx"
import { Tabs } from "../../ui/Tabs.tsx"
import { SavedField } from "./SavedField.tsx"
import {
  dailyDefaults,
  type MaintenanceChange,
  type useMaintenanceSettings,
} from "./useMaintenanceSettings.ts"

type MaintenanceScheduleMode = "allday" | "range" | "daily"

const modes = [
  { id: "allday", label: "All day" },
  { id: "range", label: "Time range" },
  { id: "daily", label: "Daily window" },
] as const

/**
 * The first text is the zone name that is saved, the second is only shown.
 */
const timezones = [
  ["Asia/Kolkata", "Asia/Kolkata (IST, UTC+5:30)"],
  ["UTC", "UTC"],
  ["America/New_York", "America/New_York (ET)"],
  ["America/Los_Angeles", "America/Los_Angeles (PT)"],
  ["Europe/London", "Europe/London (GMT/BST)"],
  ["Europe/Berlin", "Europe/Berlin (CET)"],
  ["Asia/Singapore", "Asia/Singapore (SGT)"],
  ["Asia/Tokyo", "Asia/Tokyo (JST)"],
] as const

/** Each kind of schedule ends the others. */
const noDay = { maintenanceAllDayDate: undefined }
/**
 * The keys are present with an undefined value on purpose: spread into a change, they name the
 * fields to clear. Leaving a key out would leave the stored value alone.
 */
const noRange = { maintenanceStartTime: undefined, maintenanceEndTime: undefined }
/**
 * Only the flag is cleared. The daily times and timezone are not touched, so `saveDaily` can take
 * them up again later.
 */
const noDailyWindow = { maintenanceDailyEnabled: false }

interface MaintenanceScheduleProps {
  /**
   * Each field may be missing; the parent passes an empty object while there are no settings.
   */
  readonly settings: MaintenanceChange
  readonly save: ReturnType<typeof useMaintenanceSettings>["saveMaintenanceSettings"]
}

export function MaintenanceSchedule({ settings, save }: MaintenanceScheduleProps) {
  // Undefined when no kind has been stored yet; the all-day tab is opened then.
  const storedMode = scheduleModeOf(settings)
  const [mode, setMode] = useState<MaintenanceScheduleMode>(storedMode ?? "allday")
  useEffect(() => {
    // Follows the stored kind only when there is one. Emptying the only date makes it undefined,
    // and the tab stays where the user is working. A tab that was merely chosen also stays,
    // because the effect runs only when the stored kind changes.
    if (storedMode) setMode(storedMode)
  }, [storedMode])
  const isOn = settings.maintenanceScheduleEnabled ?? false

  // Saves a complete daily window even when a single field was edited, since the fields may be
  // showing defaults that were never stored. The order of the spreads matters: stored values or
  // defaults come first and `change` replaces its own field. With a change of the start to
  // "22:00", the end and the timezone keep their stored or default values. `||` lets the default
  // stand in for an empty text too, not only for a missing one.
  const saveDaily = (change: MaintenanceChange = {}, success?: string) =>
    save(
      current => ({
        maintenanceDailyStartTime:
          current.maintenanceDailyStartTime || dailyDefaults.maintenanceDailyStartTime,
        maintenanceDailyEndTime: current.maintenanceDailyEndTime || dailyDefaults.maintenanceDailyEndTime,
        maintenanceDailyTimezone: current.maintenanceDailyTimezone || dailyDefaults.maintenanceDailyTimezone,
        ...change,
        maintenanceDailyEnabled: true,
        ...noDay,
        ...noRange,
      }),
      success,
    )

  // The switch sends its flag alone, so turning the schedule off hides the fields but keeps their
  // values for the next time. An emptied date or time is sent as undefined, which clears it. The
  // start and the end of a range are saved separately, and neither change names the other, so one
  // can be set while the other is still missing. The daily button calls `saveDaily` without a
  // change, which stores the defaults on show for a user who edits nothing.
  return (
    <div className="flex flex-col gap-3 rounded border border-line p-3">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h3 className="font-medium">Schedule maintenance window</h3>
        <button
          type="button"
          aria-pressed={isOn}
          onClick={() =>
            void save(
              current => ({ maintenanceScheduleEnabled: !current.maintenanceScheduleEnabled }),
              isOn ? "Schedule disabled" : "Schedule enabled",
            )
          }
        >
          <Badge tone={isOn ? "success" : "neutral"}>{isOn ? "Schedule ON" : "Schedule OFF"}</Badge>
        </button>
      </div>
      {isOn && (
        <>
          <Tabs
            look="segments"
            label="Kind of schedule"
            className="self-start"
            tabs={modes}
            selected={mode}
            onSelect={setMode}
          />
          {mode === "allday" && (
            <SavedField
              label="Maintenance date"
              type="date"
              value={settings.maintenanceAllDayDate ?? ""}
              onSave={date =>
                save(() => ({ ...noRange, ...noDailyWindow, maintenanceAllDayDate: date || undefined }))
              }
            />
          )}
          {mode === "range" && (
            <div className="flex flex-wrap gap-3">
              <SavedField
                label="Start"
                type="datetime-local"
                value={settings.maintenanceStartTime ?? ""}
                onSave={time =>
                  save(() => ({ ...noDay, ...noDailyWindow, maintenanceStartTime: time || undefined }))
                }
              />
              <SavedField
                label="End"
                type="datetime-local"
                value={settings.maintenanceEndTime ?? ""}
                onSave={time =>
                  save(() => ({ ...noDay, ...noDailyWindow, maintenanceEndTime: time || undefined }))
                }
              />
            </div>
          )}
          {mode === "daily" && (
            <>
              <p className="text-muted">
                Maintenance will be active every day between the set times in the configured timezone.
              </p>
              <div className="flex flex-wrap gap-3">
                <SavedField
                  label="Start time (daily)"
                  type="time"
                  value={settings.maintenanceDailyStartTime || dailyDefaults.maintenanceDailyStartTime}
                  onSave={time => saveDaily({ maintenanceDailyStartTime: time })}
                />
                <SavedField
                  label="End time (daily)"
                  type="time"
                  value={settings.maintenanceDailyEndTime || dailyDefaults.maintenanceDailyEndTime}
                  onSave={time => saveDaily({ maintenanceDailyEndTime: time })}
                />
                <Field label="Timezone" className="min-w-40 flex-1">
                  {field => (
                    <Select
                      {...field}
                      value={settings.maintenanceDailyTimezone || dailyDefaults.maintenanceDailyTimezone}
                      onChange={event => void saveDaily({ maintenanceDailyTimezone: event.target.value })}
                    >
                      {timezones.map(([zone, label]) => (
                        <option key={zone} value={zone}>
                          {label}
                        </option>
                      ))}
                    </Select>
                  )}
                </Field>
              </div>
              <Button className="self-start" onClick={() => void saveDaily({}, "Daily window saved")}>
                Save daily window
              </Button>
            </>
          )}
        </>
      )}
    </div>
  )
}

/**
 * Works out the kind from the fields that are set, as no field names it. The order settles
 * overlaps: the daily flag wins over a date, and a date wins over times. With the flag off, no
 * date and a start of "2027-01-31T09:00", the result is "range"; one end of the range is enough.
 */
function scheduleModeOf(settings: MaintenanceChange): MaintenanceScheduleMode | undefined {
  if (settings.maintenanceDailyEnabled) return "daily"
  if (settings.maintenanceAllDayDate) return "allday"
  return settings.maintenanceStartTime || settings.maintenanceEndTime ? "range" : undefined
}
