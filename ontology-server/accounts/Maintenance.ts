import type { MaintenanceSettings } from "../../protocol/routes/administration.ts"
import { sameEmail } from "../projects/Access.ts"
import { Refusal } from "../Refusal.ts"
import type { AccountStore } from "./AccountStore.ts"
import { RecordTable } from "./RecordTable.ts"

const firstSettings: MaintenanceSettings = {
  maintenanceModeEnabled: false,
  maintenanceMessage: "",
  maintenanceAllowedDomains: [],
  maintenanceAllowedEmails: [],
  maintenanceScheduleEnabled: false,
  maintenanceDailyEnabled: false,
}

interface Visitor {
  readonly email: string
  readonly isAdministrator: boolean
}

/** When the server is closed, and to whom. */
export class Maintenance {
  readonly #table: RecordTable<"settings">

  private constructor(table: RecordTable<"settings">) {
    this.#table = table
  }

  static async open(store: AccountStore): Promise<Maintenance> {
    return new Maintenance(await RecordTable.open(store, "settings"))
  }

  get settings(): MaintenanceSettings {
    const { id, ...settings } = this.#table.get("maintenance") ?? { id: "maintenance", ...firstSettings }
    return settings
  }

  async change(change: (settings: MaintenanceSettings) => MaintenanceSettings): Promise<void> {
    await this.#table.put(() => ({ ...change(this.settings), id: "maintenance" }))
  }

  shutsOut({ email, isAdministrator }: Visitor): boolean {
    const { settings } = this
    if (isAdministrator || !isInForce(settings, new Date())) return false
    const domain = email.slice(email.lastIndexOf("@") + 1).toLowerCase()
    return (
      !settings.maintenanceAllowedDomains.includes(domain) &&
      !settings.maintenanceAllowedEmails.some(allowed => sameEmail(allowed, email))
    )
  }

  /** The page shows its own screen for this refusal. */
  refuse(visitor: Visitor): void {
    if (this.shutsOut(visitor)) throw new Refusal("notReady", this.message, { maintenance: true })
  }

  get message(): string {
    return this.settings.maintenanceMessage || "System is under maintenance."
  }

  finished(): Promise<void> {
    return this.#table.finished()
  }
}

/** Texts of days and times compare like what they stand for. */
export function isInForce(settings: MaintenanceSettings, now: Date): boolean {
  if (settings.maintenanceModeEnabled) return true
  if (!settings.maintenanceScheduleEnabled) return false
  const {
    maintenanceAllDayDate: day,
    maintenanceStartTime: start,
    maintenanceEndTime: end,
    maintenanceDailyStartTime: dailyStart = "",
    maintenanceDailyEndTime: dailyEnd = "",
  } = settings
  const present = localTime(now)
  if (day && present.startsWith(day)) return true
  // A range that still lacks an end is being typed.
  if (start && end && start <= present && present < end) return true
  if (!settings.maintenanceDailyEnabled || !dailyStart || !dailyEnd) return false
  const clock = localTime(now, settings.maintenanceDailyTimezone).slice(11)
  return dailyStart <= dailyEnd
    ? dailyStart <= clock && clock < dailyEnd
    : dailyStart <= clock || clock < dailyEnd
}

/** As "2027-01-31T09:00", in the server's time zone unless another is named. */
function localTime(time: Date, timeZone?: string): string {
  const words = new Intl.DateTimeFormat("sv", { dateStyle: "short", timeStyle: "short", timeZone }).format(
    time,
  )
  return words.replace(" ", "T")
}
