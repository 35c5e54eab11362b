/** When the server is closed to all but a few. Dates and times are as the fields of a form give them. */
export interface MaintenanceSettings {
  readonly maintenanceModeEnabled: boolean
  readonly maintenanceMessage: string
  readonly maintenanceAllowedDomains: readonly string[]
  readonly maintenanceAllowedEmails: readonly string[]
  readonly maintenanceScheduleEnabled: boolean
  /** A whole day, "2027-01-31", in the server's time zone like the next two. */
  readonly maintenanceAllDayDate?: string
  /** "2027-01-31T09:00" */
  readonly maintenanceStartTime?: string
  readonly maintenanceEndTime?: string
  readonly maintenanceDailyEnabled: boolean
  /** "09:00" */
  readonly maintenanceDailyStartTime?: string
  readonly maintenanceDailyEndTime?: string
  readonly maintenanceDailyTimezone?: string
  readonly updatedBy?: string
  readonly updatedAt?: string
}

/** Null clears a time; without a `message` the old one stays. */
export interface MaintenanceUpdate {
  readonly enabled: boolean
  readonly message?: string
  readonly allowedDomains: readonly string[]
  readonly allowedEmails: readonly string[]
  readonly scheduleEnabled: boolean
  readonly allDayDate: string | null
  readonly startTime: string | null
  readonly endTime: string | null
  readonly dailyEnabled: boolean
  readonly dailyStartTime: string | null
  readonly dailyEndTime: string | null
  readonly dailyTimezone: string | null
}

export interface ActiveConnections {
  readonly safeToMigrate: boolean
  readonly uniqueUsers: number
  readonly totalConnections: number
  readonly users: readonly {
    readonly userId: string
    readonly username: string
    /** "" for none. */
    readonly projectId: string
    /** In milliseconds since 1970. */
    readonly lastActivity: number
  }[]
}

export interface AdministrationRoutes {
  /** `active` only for somebody who is signed in and shut out. */
  "GET /actuator/health": { answer: { status: "UP" } }
  "GET /api/maintenance/status": { answer: { active: boolean; message: string } }
  "GET /api/admin/settings": { answer: MaintenanceSettings }
  "PATCH /api/admin/settings/maintenance": { body: MaintenanceUpdate; answer: MaintenanceSettings }
  "GET /api/ontology/admin/active-connections": { answer: ActiveConnections }
}
