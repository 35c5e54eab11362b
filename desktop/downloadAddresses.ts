/** Where installed copies find their updates, and people the newest installer. */
export interface DownloadAddresses {
  readonly updates: string
  readonly installer: string
}

/** As whoever packs a release names them. Nobody sets an environment for an installed copy. */
export function downloadAddresses(environment = process.env): DownloadAddresses {
  const downloads = environment.KELVARIN_DOWNLOADS_URL || "https://downloads.kelvarin.example/api/downloads"
  return {
    updates: environment.KELVARIN_UPDATE_URL || `${downloads}/updates/win`,
    installer: `${downloads}/windows-x64`,
  }
}
