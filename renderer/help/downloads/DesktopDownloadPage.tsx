/*
 * Shows the installers that the server offers, preselects one for the visitor's system and starts
 * a download by opening its gateway address. useDownloadInfo holds the loaded state: it starts
 * from a guess, then takes over the platforms, versions and, if needed, another selection from the
 * server's answer. PlatformSwitcher and the choice of a Mac processor change that selection, and
 * the texts and the main button follow it. An answer without entries leads to a notice in place of
 * the download part, while a failed request falls back to a built-in release.
 */
import { ArrowLeft, Download, Monitor, Terminal } from "lucide-react"
import { type ReactNode, useEffect, useRef, useState } from "react"
import type { DownloadEntry, DownloadInfo, SystemRequirements } from "../../../protocol/routes/help.ts"
import { routeAddress } from "../../../protocol/routes/routeAddress.ts"
import { resolveGatewayUrl } from "../../core/apiAddress.ts"
import { apiClient } from "../../core/apiClient.ts"
import { isVSCodeWebview } from "../../core/hostEnvironment.ts"
import { VersionBadge } from "../../core/VersionBadge.tsx"
import { formatFileSize } from "../../files/projectFiles.ts"
import { AppLogo } from "../../ui/AppLogo.tsx"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import {
  type DownloadPlatform,
  defaultDownloadPlatform,
  detectClientOs,
  downloadPlatforms,
  furtherLinuxPackages,
  isMac,
} from "./platforms.ts"

/** It was the newest one when this page was written, should the server not know better. */
const fallbackRelease = { "windows-x64": { version: "1.1.0", size: 0, releaseNotes: "" } }
/**
 * Milliseconds for which the main button stays disabled and says that the download is starting.
 * Opening an address reports no progress, so a fixed time has to do.
 */
const startingTime = 3000

/**
 * Each text is also the React key of its list item, so no two may be equal.
 */
const desktopFeatureHighlights = [
  "Full offline editing — no internet required",
  "84,000+ class ontologies (GO-plus tested)",
  "Peer-to-peer sync via Syncthing — no cloud account needed",
  "OWLAPI-powered instant class navigation",
  "All reasoners: HermiT, ELK",
  "SPARQL query interface",
  "Plugin marketplace support",
]

/**
 * Partial, because the server may lack a platform: a lookup can give undefined and has to be
 * checked. The keys are plain strings, since the further Linux packages are not among the
 * DownloadPlatform keys. Only three fields are required, which lets the built-in release stand in
 * for the server's entries.
 */
type Entries = Readonly<Partial<Record<string, Pick<DownloadEntry, "version" | "size" | "releaseNotes">>>>

/** Offers the desktop application's installers in a browser. */
export function DesktopDownloadPage({ onBack }: { readonly onBack?: () => void }) {
  const { selected, setSelected, available, entries, requirements, isLoading } = useDownloadInfo()
  const [isStarting, setIsStarting] = useState(false)
  // Kept in a ref, as the timer must outlive renders without causing one.
  const started = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Leaving the page within the three seconds cancels the timer, so that it sets no state
  // afterwards.
  useEffect(() => () => clearTimeout(started.current), [])
  const platform = downloadPlatforms.find(({ key }) => key === selected) ?? downloadPlatforms[0]
  // Undefined while loading and for a platform without an entry; the version then reads “…”. A
  // size that is missing or 0 is shown as the word Installer, not as 0 B.
  const entry = entries[selected]
  const version = entry?.version ?? "…"
  const macs = available.filter(isMac)
  // Waiting for the end of loading keeps the notice from flashing up, since entries is empty at
  // first too. After a failed request entries holds the built-in release, so the notice does not
  // appear then.
  const hasNone = !isLoading && Object.keys(entries).length === 0

  // Takes any string, because the buttons for further Linux packages pass keys that cannot be
  // selected as a platform.
  const download = (key: string) => openInstaller(key)
  // The button is disabled while isStarting holds, so a second timer cannot begin before the first
  // one has run out.
  const start = () => {
    setIsStarting(true)
    download(selected)
    started.current = setTimeout(() => setIsStarting(false), startingTime)
  }

  return (
    <div className="flex h-full flex-col overflow-y-auto">
      <header className="sticky top-0 z-10 flex items-center gap-3 border-b border-line bg-canvas px-4 py-2">
        {onBack && (
          <Button look="quiet" icon={<ArrowLeft size={14} />} onClick={onBack}>
            Back to app
          </Button>
        )}
        <span className="flex-1" />
        <VersionBadge variant="header" />
        {!hasNone && <span className="text-muted">Installer v{version}</span>}
        {entry?.releaseNotes && (
          <span className="max-w-64 truncate text-sm text-faint max-lg:hidden">{entry.releaseNotes}</span>
        )}
      </header>

      <main className="mx-auto flex w-full max-w-[760px] flex-1 flex-col items-center gap-5 p-6 text-center">
        <AppLogo size={80} />
        <Badge tone="accent">Desktop Edition{hasNone ? "" : ` — Free Download (${platform.label})`}</Badge>
        <h1 className="text-xl font-semibold">Kelvarin Studio</h1>
        <p className="max-w-[560px] text-muted">
          Full OWL ontology editor — works completely offline. No account required. Import, edit, reason and
          query ontologies up to millions of triples.
        </p>
        {hasNone ? (
          <p className="font-medium">This server offers no installer yet.</p>
        ) : (
          <>
            <p className="text-muted">
              {macs.length > 0
                ? "Available for Windows, Linux and Mac."
                : "Mac builds are coming soon. Windows and Linux are available now."}
            </p>
            <PlatformSwitcher available={available} selected={selected} onSelect={setSelected} />

            <section className="flex w-full flex-col gap-3 rounded-lg border border-line bg-surface p-5">
              <div className="flex items-center justify-center gap-3">
                {selected === "linux-x64" ? (
                  <Terminal size={22} aria-hidden />
                ) : (
                  <Monitor size={22} aria-hidden />
                )}
                <div className="text-left">
                  <div className="text-lg font-semibold">{isMac(selected) ? "Mac" : platform.label}</div>
                  <div className="text-muted">{platform.system}</div>
                </div>
              </div>
              {isMac(selected) && macs.length > 1 && (
                <div role="group" aria-label="Mac processor" className="flex justify-center gap-2">
                  {macs.map(key => (
                    <Choice key={key} isChosen={key === selected} onClick={() => setSelected(key)}>
                      {key === "mac-arm64" ? "Apple Silicon" : "Intel"}
                    </Choice>
                  ))}
                </div>
              )}
              <button
                type="button"
                disabled={isLoading || isStarting}
                onClick={start}
                className="flex items-center gap-3 rounded bg-accent px-4 py-2.5 text-left text-on-accent hover:brightness-110 disabled:opacity-60"
              >
                <Download size={20} aria-hidden />
                <span className="min-w-0 flex-1">
                  <span className="block font-semibold">
                    {isLoading ? "Loading…" : `Download for ${platform.label} (v${version})`}
                  </span>
                  <span className="block text-sm">
                    {entry?.size ? formatFileSize(entry.size) : "Installer"}
                    {/* Only this one updates itself. */}
                    {selected === "windows-x64" && " · In-app updates included"}
                  </span>
                </span>
                <span className="text-sm">{isStarting ? "Starting…" : "Recommended"}</span>
              </button>
              {selected === "linux-x64" &&
                furtherLinuxPackages.map(([key, text]) => {
                  // A package gets its button only if the server names it, with its own version,
                  // which may differ from that of the AppImage.
                  const further = entries[key]
                  return (
                    further && (
                      <Button key={key} onClick={() => download(key)}>
                        {text} (v{further.version})
                      </Button>
                    )
                  )
                })}
              {isMac(selected) && (
                <p className="text-sm text-muted">
                  Not sure which Mac you have? Apple menu → About This Mac: "Chip: Apple M…" means Apple
                  Silicon, "Processor: Intel…" means Intel. The app is not yet signed by Apple, so the first
                  time right-click it and choose Open.
                </p>
              )}
            </section>
            <p className="text-sm text-muted">
              No sign-up required · Free to use · {howToUninstall(selected)}
            </p>

            {requirements && <Requirements requirements={requirements} />}
            <ul className="grid w-full gap-x-6 gap-y-1 text-left sm:grid-cols-2">
              {desktopFeatureHighlights.map(feature => (
                <li key={feature} className="flex gap-2">
                  <span aria-hidden className="text-accent">
                    •
                  </span>
                  {feature}
                </li>
              ))}
            </ul>
            <p className="text-sm text-faint">
              Download counts use a privacy-friendly hashed IP (never stored in plain text) to help us
              understand demand. No personal data is collected from the installer.
            </p>
          </>
        )}
      </main>
    </div>
  )
}

/**
 * A button that stays pressed, for platforms and for Mac processors alike. It keeps no state: the
 * caller says which one is chosen, and aria-pressed tells it to screen readers.
 */
function Choice({
  isChosen,
  onClick,
  children,
}: {
  readonly isChosen: boolean
  readonly onClick: () => void
  readonly children: ReactNode
}) {
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      onClick={onClick}
      className={classNames(
        "h-8 rounded border px-4",
        isChosen ? "border-accent bg-accent-tint text-accent" : "border-line-strong hover:bg-hover",
      )}
    >
      {children}
    </button>
  )
}

/** The two builds for Macs are one choice. */
function PlatformSwitcher({
  available,
  selected,
  onSelect,
}: {
  readonly available: readonly DownloadPlatform[]
  readonly selected: DownloadPlatform
  readonly onSelect: (key: DownloadPlatform) => void
}) {
  // The first available Mac build stands for both. With windows-x64, mac-arm64 and mac-x64
  // available, the choices are windows-x64 and mac-arm64, and the latter is labelled Mac.
  const firstMac = available.find(isMac)
  const choices = available.filter(key => !isMac(key) || key === firstMac)
  // A single choice needs no switch. This also holds when the only builds are the two for Macs,
  // whose processor is chosen elsewhere on the page.
  if (choices.length < 2) return null
  // The Mac choice is pressed for either processor. Clicking it again passes the present selection
  // back, so a visitor who chose Intel is not moved to Apple Silicon.
  return (
    <div role="group" aria-label="Platform" className="flex gap-2">
      {choices.map(key => (
        <Choice
          key={key}
          isChosen={isMac(key) ? isMac(selected) : key === selected}
          onClick={() => onSelect(isMac(key) && isMac(selected) ? selected : key)}
        >
          {isMac(key) ? "Mac" : downloadPlatforms.find(platform => platform.key === key)?.label}
        </Choice>
      ))}
    </div>
  )
}

/**
 * Takes the server's texts as they are. The network text has no cell of its own but stands below
 * the one on Java, and the display text closes the section.
 */
function Requirements({
  requirements: { os, ram, disk, java, network, display },
}: {
  readonly requirements: SystemRequirements
}) {
  // The names serve as React keys, and the one for Java is compared again below to add the network
  // text, so both places must change together.
  const cells = [
    ["Operating system", os],
    ["Memory", ram],
    ["Disk space", disk],
    ["Java & network", java],
  ]
  return (
    <section className="w-full rounded-lg border border-line bg-surface p-5 text-left">
      <h2 className="font-medium">System requirements</h2>
      <dl className="grid gap-3 pt-2 sm:grid-cols-2">
        {cells.map(([name, text]) => (
          <div key={name}>
            <dt className="text-sm text-faint">{name}</dt>
            <dd>{text}</dd>
            {name === "Java & network" && <dd className="text-sm text-muted">{network}</dd>}
          </div>
        ))}
      </dl>
      <p className="pt-2 text-sm text-muted">{display}</p>
    </section>
  )
}

/**
 * Tests Windows and Mac by key; what remains is Linux, whose text covers both the AppImage and the
 * packages.
 */
function howToUninstall(key: DownloadPlatform): string {
  if (key === "windows-x64") return "Uninstall via Windows Settings → Apps"
  return isMac(key)
    ? "Uninstall by dragging the app from Applications to the Bin"
    : "Uninstall by removing the AppImage / package"
}

/** In a context of its own: a service that fails would else replace the application by its error page. */
function openInstaller(platform: string): void {
  // The visitor's system goes along in the query, as it can differ from the platform whose
  // installer is fetched.
  const query = { clientOs: detectClientOs() }
  const url =
    resolveGatewayUrl() + routeAddress("GET /api/downloads/{platform}", { params: { platform }, query })
  // In a VS Code webview the address is handed to the host by a message. Elsewhere a new tab
  // opens, and noopener and noreferrer keep it from reaching this page.
  if (isVSCodeWebview()) window.vscode?.postMessage({ type: "openExternalUrl", url })
  else window.open(url, "_blank", "noopener,noreferrer")
}

/**
 * Loads once, when the page appears. Until then Windows alone is available, and the selection is
 * the guess for the visitor's system.
 */
function useDownloadInfo() {
  const [selected, setSelected] = useState<DownloadPlatform>(defaultDownloadPlatform)
  const [available, setAvailable] = useState<readonly DownloadPlatform[]>(["windows-x64"])
  const [entries, setEntries] = useState<Entries>({})
  const [requirements, setRequirements] = useState<SystemRequirements>()
  const [isLoading, setIsLoading] = useState(true)

  useEffect(() => {
    // Turned off by the cleanup, so that an answer that comes after the page is gone sets no
    // state.
    let isShown = true
    // Worked out anew so that the effect depends on no state and can keep its empty dependency
    // list.
    const preselected = defaultDownloadPlatform()
    void loadDownloadInfo(preselected)
      .then(({ latest, systemRequirements }) => {
        if (!isShown) return
        // Goes through downloadPlatforms and not through the answer, so the order stays fixed and
        // further Linux packages in the answer are left out.
        const found = downloadPlatforms.map(({ key }) => key).filter(key => latest[key])
        setEntries(latest)
        setRequirements(systemRequirements)
        // With none of the main platforms in the answer, the available ones and the selection keep
        // their starting values.
        if (found.length === 0) return
        setAvailable(found)
        // A guess that the server cannot serve gives way to the first platform it has: with only
        // windows-x64 and linux-x64 offered, a Mac visitor gets windows-x64. The list is not empty
        // here, which the line above ensures.
        if (!found.includes(preselected)) setSelected(found[0]!)
      })
      .catch(() => isShown && setEntries(fallbackRelease))
      .finally(() => isShown && setIsLoading(false))
    return () => {
      isShown = false
    }
  }, [])
  return { selected, setSelected, available, entries, requirements, isLoading }
}

/**
 * Sends the count of the page view first and does not wait for it, so neither a slow nor a failed
 * count holds up the information on the installers.
 */
async function loadDownloadInfo(platform: DownloadPlatform): Promise<DownloadInfo> {
  const query = { platform, event: "page_view", clientOs: detectClientOs() }
  apiClient.request("POST /api/downloads/track", { query }).catch(() => {
    // Only a count.
  })
  return apiClient.request("GET /api/downloads/info")
}
