/*
 * Lets administrators read and change the maintenance settings and see who else is connected, and
 * tells signed-in people whether maintenance shuts them out. A change goes through `settingsIn`,
 * which checks the request's fields and renames them to the stored ones, and then to
 * `maintenance`, which both settings routes answer from. The routes exist only when the server has
 * both its `web` and its `live` services.
 */
import type { MaintenanceSettings } from "../../protocol/routes/administration.ts"
import type { Fields } from "../http/Fields.ts"
import type { Router } from "../http/Router.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"

export function administrationRoutes(router: Router, { web, live }: Services): void {
  if (!web || !live) return
  const { maintenance } = web

  router.on(
    "GET /api/maintenance/status",
    // Visitors who are not signed in are not told: an administrator must get as far as the sign-in.
    ({ user }) => {
      const active = user.id !== "" && maintenance.shutsOut(user)
      return { active, message: active ? maintenance.message : "" }
    },
    { open: true },
  )

  router.on("GET /api/admin/settings", ({ user }) => {
    requireAdministrator(user)
    return maintenance.settings
  })

  router.on("PATCH /api/admin/settings/maintenance", async ({ body, user }) => {
    requireAdministrator(user)
    // Read before `change` is called, so that one invalid field leaves all settings as they were.
    const sent = settingsIn(body)
    // The stored message comes first, so that one in `sent` replaces it.
    await maintenance.change(({ maintenanceMessage }) => ({
      maintenanceMessage,
      ...sent,
      updatedBy: user.name,
      updatedAt: new Date().toISOString(),
    }))
    return maintenance.settings
  })

  router.on("GET /api/ontology/admin/active-connections", ({ user }) => {
    requireAdministrator(user)
    // Leaves out all pages of the asker, whose own open tabs would otherwise count as others at
    // work.
    const others = live.users.filter(other => other.user.id !== user.id)
    // What presence knows is spread last and can replace the defaults, such as the empty
    // `projectId`.
    const users = others.map(({ page, user: { id, name } }) => ({
      userId: id,
      username: name,
      projectId: "",
      lastActivity: page.since,
      ...live.presence.ofPage(page),
    }))
    // Entries stand for pages, not people: one person with two pages and another with one give 3
    // connections but 2 unique users.
    return {
      safeToMigrate: users.length === 0,
      uniqueUsers: new Set(users.map(({ userId }) => userId)).size,
      totalConnections: users.length,
      users,
    }
  })
}

function requireAdministrator({ isAdministrator }: User): void {
  if (!isAdministrator) throw new Refusal("forbidden", "Only administrators may do this.")
}

/** All settings but the message, which stays when none is sent. */
function settingsIn(body: Fields): Omit<MaintenanceSettings, "maintenanceMessage"> {
  // An empty or absent field yields no key at all, rather than an empty time.
  const time = (field: string, name: string, form: RegExp) => {
    const value = body.text(field, "")
    if (value === "") return {}
    // The pattern alone would let “25:00” through, so the value must also parse. A clock time has
    // five characters and gets a date for this check only; “07:30” is stored as sent.
    if (form.test(value) && !Number.isNaN(Date.parse(value.length === 5 ? `2000-01-01T${value}` : value)))
      return { [name]: value }
    throw new Refusal("invalid", `“${field}” is no date or time.`)
  }
  const dateTime = /^\d{4}-\d\d-\d\dT\d\d:\d\d$/
  const clock = /^\d\d:\d\d$/
  return {
    maintenanceModeEnabled: body.flag("enabled"),
    ...(body.has("message") && { maintenanceMessage: body.text("message") }),
    maintenanceAllowedDomains: body.texts("allowedDomains").map(domain => plain(domain).replace(/^@/, "")),
    maintenanceAllowedEmails: body.texts("allowedEmails", []).map(plain),
    maintenanceScheduleEnabled: body.flag("scheduleEnabled", false),
    ...time("allDayDate", "maintenanceAllDayDate", /^\d{4}-\d\d-\d\d$/),
    ...time("startTime", "maintenanceStartTime", dateTime),
    ...time("endTime", "maintenanceEndTime", dateTime),
    maintenanceDailyEnabled: body.flag("dailyEnabled", false),
    ...time("dailyStartTime", "maintenanceDailyStartTime", clock),
    ...time("dailyEndTime", "maintenanceDailyEndTime", clock),
    ...timeZoneIn(body),
  }
}

function timeZoneIn(body: Fields): Pick<MaintenanceSettings, "maintenanceDailyTimezone"> {
  const timeZone = body.text("dailyTimezone", "")
  if (timeZone === "") return {}
  try {
    // Built only for its check: the constructor throws a `RangeError` for a time zone that it does
    // not know.
    new Intl.DateTimeFormat("en", { timeZone })
    return { maintenanceDailyTimezone: timeZone }
  } catch {
    throw new Refusal("invalid", `There is no time zone “${timeZone}”.`)
  }
}

function plain(text: string): string {
  return text.trim().toLowerCase()
}
