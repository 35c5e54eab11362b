import type { Done } from "./answers.ts"

/** Reports about the application itself, and the installers of the desktop's. */
export interface HelpRoutes {
  /** Also sent by pages of other servers and of the desktop application. */
  "POST /api/v1/issues/report": { body: FormData; answer: Done }
  "GET /api/downloads/info": { answer: DownloadInfo }
  "GET /api/downloads/{platform}": { query: { clientOs?: string }; answer: Blob }
  "POST /api/downloads/track": {
    query: { platform: string; event: string; clientOs: string }
    answer: Done
  }
  /** What the application's updater reads. */
  "GET /api/downloads/updates/win/{file}": { answer: Blob }
}

export interface DownloadEntry {
  readonly version: string
  readonly filename: string
  /** In bytes. */
  readonly size: number
  readonly releaseNotes: string
  readonly publishedAt: string
  readonly downloadUrl: string
}

export interface SystemRequirements {
  readonly os: string
  readonly ram: string
  readonly disk: string
  readonly java: string
  readonly network: string
  readonly display: string
}

export interface DownloadInfo {
  /** By platform; one without a release is absent. */
  readonly latest: Readonly<Partial<Record<string, DownloadEntry>>>
  readonly systemRequirements?: SystemRequirements | undefined
}
