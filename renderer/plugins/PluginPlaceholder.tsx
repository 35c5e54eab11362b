/*
 * Draws the page that stands in for a plugin's component: a coloured header, the list of features,
 * a status box and one button. It holds no state; the flags and the error decide what is shown,
 * and clicks go back through the two callbacks. The status box takes its icon and words from
 * statusOf, while the button depends on isInstalled and on whether the plugin can be had, so the
 * two are decided separately.
 */
import { Check, CircleAlert, CircleCheck, Download, Play } from "lucide-react"
import type { ReactNode } from "react"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { Spinner } from "../ui/Spinner.tsx"

interface PluginPlaceholderProps {
  readonly pluginId: string
  readonly pluginName: string
  readonly description: string
  /**
   * Drawn inside an element that has the accent colour, which an icon using the current text
   * colour takes on.
   */
  readonly icon: ReactNode
  /**
   * Each text is also the React key of its list item, so no two may be the same.
   */
  readonly features: readonly string[]
  /** Any CSS colour, for the band at the top. */
  readonly accentColor: string
  readonly isInstalled: boolean
  readonly isLoading: boolean
  /** The server does not have it: there is nothing to load or install. */
  readonly isMissing: boolean
  /**
   * An empty text counts as no error.
   */
  readonly error?: string | undefined
  readonly onInstall: () => void
  /**
   * Serves the first load as well as a retry, as both come from the same button of an installed
   * plugin.
   */
  readonly onRetryLoad: () => void
}

/** Fills a plugin's tab until its component is there. */
export function PluginPlaceholder(props: PluginPlaceholderProps) {
  const { isInstalled, isLoading, isMissing, accentColor } = props
  // While a load runs, an earlier finding that the plugin is missing does not count yet. Missing
  // and idle gives false, which fades the ticks and disables the button; missing and loading gives
  // true.
  const canBeHad = !isMissing || isLoading
  const { icon, title, text } = statusOf(props)
  return (
    <div className="flex h-full flex-1 flex-col items-center overflow-auto p-6">
      <article className="my-auto w-full max-w-xl overflow-hidden rounded-lg border border-line bg-surface">
        <header
          className="flex items-center gap-4 border-b border-line p-5"
          style={{ background: `color-mix(in srgb, ${accentColor} 14%, transparent)` }}
        >
          <span style={{ color: accentColor }}>{props.icon}</span>
          <div>
            <h2 className="text-lg font-semibold">{props.pluginName}</h2>
            <p className="text-muted">{props.description}</p>
          </div>
        </header>
        <div className="flex flex-col gap-4 p-5">
          <h3 className="font-medium">Key Features</h3>
          <ul className="grid gap-x-4 gap-y-1.5 sm:grid-cols-2">
            {props.features.map(feature => (
              <li key={feature} className="flex items-start gap-2 text-muted">
                <Check
                  size={13}
                  aria-hidden
                  // What is not there deserves no praise.
                  className={classNames("mt-1 shrink-0", canBeHad ? "text-success" : "text-faint")}
                />
                {feature}
              </li>
            ))}
          </ul>
          <div role="status" className="flex items-start gap-2.5 rounded border border-line bg-sunken p-3">
            <span className="mt-0.5">{icon}</span>
            <div className="min-w-0">
              <div className="font-medium">{title}</div>
              <div className="text-sm break-words text-muted">{text}</div>
            </div>
          </div>
          {isInstalled ? (
            <Button
              look="primary"
              size="large"
              icon={<Play size={14} />}
              busy={isLoading}
              disabled={!canBeHad}
              onClick={props.onRetryLoad}
            >
              {isLoading ? "Loading..." : "Load Plugin"}
            </Button>
          ) : (
            <Button
              look="primary"
              size="large"
              icon={<Download size={14} />}
              disabled={!canBeHad}
              onClick={props.onInstall}
            >
              Install from Marketplace
            </Button>
          )}
        </div>
      </article>
      <p className="mt-3 text-sm text-faint">
        Tip: Access all plugins from the <strong>Tools → Plugin Marketplace</strong>
      </p>
    </div>
  )
}

/**
 * The first case that fits wins, so the order of the checks is the order of importance. With an
 * error and isLoading both set, the box tells of the error while the button shows the load.
 */
function statusOf({ error, isLoading, isMissing, isInstalled }: PluginPlaceholderProps) {
  if (error) {
    return {
      icon: <CircleAlert size={15} aria-hidden className="text-error" />,
      title: "Failed to load plugin",
      text: error,
    }
  }
  if (isLoading) {
    return {
      icon: <Spinner size={15} />,
      title: "Loading plugin...",
      text: "Downloading and initializing components",
    }
  }
  // Checked before isInstalled, since a plugin can be installed here and yet be missing on the
  // server. The box then says that it is not available, above a disabled load button.
  if (isMissing) {
    return {
      icon: <CircleAlert size={15} aria-hidden className="text-faint" />,
      title: "Plugin not available",
      text: "This copy of Kelvarin Studio does not have this plugin.",
    }
  }
  // Only an idle plugin without an error that is not known to be missing gets this far, so whether
  // it is installed is all that is left to tell.
  return isInstalled
    ? {
        icon: <CircleCheck size={15} aria-hidden className="text-success" />,
        title: "Plugin installed but not loaded",
        text: "Click the button below to load the plugin",
      }
    : {
        icon: <Download size={15} aria-hidden className="text-faint" />,
        title: "Plugin not installed",
        text: "Install from the marketplace to unlock these features",
      }
}
