import { expect, test } from "vitest"
import { isInForce } from "./Maintenance.ts"

const schedule = {
  maintenanceModeEnabled: false,
  maintenanceMessage: "",
  maintenanceAllowedDomains: [],
  maintenanceAllowedEmails: [],
  maintenanceScheduleEnabled: true,
  maintenanceDailyEnabled: false,
}
const daily = (start: string, end: string, zone: string) => ({
  maintenanceDailyEnabled: true,
  maintenanceDailyStartTime: start,
  maintenanceDailyEndTime: end,
  maintenanceDailyTimezone: zone,
})

test.each([
  ["nothing but a schedule without times", {}, false],
  ["switched on", { maintenanceModeEnabled: true, maintenanceScheduleEnabled: false }, true],
  ["the whole day", { maintenanceAllDayDate: "2027-03-10" }, true],
  ["another day", { maintenanceAllDayDate: "2027-03-11" }, false],
  [
    "a day of a schedule that is off",
    { maintenanceAllDayDate: "2027-03-10", maintenanceScheduleEnabled: false },
    false,
  ],
  ["a range", { maintenanceStartTime: "2027-03-10T22:00", maintenanceEndTime: "2027-03-11T02:00" }, true],
  [
    "a range that is over",
    { maintenanceStartTime: "2027-03-10T22:00", maintenanceEndTime: "2027-03-10T22:30" },
    false,
  ],
  ["a range without an end", { maintenanceStartTime: "2027-03-10T22:00" }, false],
  ["each evening", daily("22:00", "23:00", "UTC"), true],
  ["over midnight", daily("22:00", "06:00", "UTC"), true],
  ["over midnight, in the morning of another zone", daily("23:00", "05:00", "Asia/Kolkata"), true],
  ["an hour of another zone", daily("22:00", "23:00", "Asia/Kolkata"), false],
])("on 10 March at 22:30: %s", (_, settings, expected) => {
  const now = new Date(2027, 2, 10, 22, 30)
  const inUtc = new Date("2027-03-10T22:30Z")
  const isDaily = "maintenanceDailyEnabled" in settings
  expect(isInForce({ ...schedule, ...settings }, isDaily ? inUtc : now)).toBe(expected)
})
