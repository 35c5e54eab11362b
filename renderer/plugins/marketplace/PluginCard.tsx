/*
 * Draws one plugin of the marketplace as a list item with its versions, figures and the actions
 * that its state allows. It keeps no state: the card says what is installed and whether there is
 * an update, work and isAnyBusy say what is under way, and each click goes to a callback of the
 * owner. Rating draws the stars and turns the figures into a link to the reviews once there are
 * ratings.
 */
import { Blocks, Download, History, Star, Trash2 } from "lucide-react"
import type { PluginStats } from "../../../protocol/routes/plugins.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { TextButton } from "../../ui/TextButton.tsx"
import type { MarketplaceCard } from "./marketplacePlugins.ts"
import { Stars } from "./Stars.tsx"

/**
 * Names the button that shows itself as busy and changes its label, such as "Updating..." for
 * "update".
 */
export type CardWork = "install" | "update" | "uninstall"

interface PluginCardProps {
  readonly card: MarketplaceCard
  /** What is being done to this plugin. */
  readonly work?: CardWork | undefined
  /** One plugin is changed at a time. */
  readonly isAnyBusy: boolean
  readonly onInstall: () => void
  /**
   * Offered only for an installed plugin whose card has hasUpdate set.
   */
  readonly onUpdate: () => void
  readonly onUninstall: () => void
  /**
   * Offered only for an installed plugin, and not in the desktop application.
   */
  readonly onRate: () => void
  readonly onShowReviews: () => void
  /**
   * Offered only for an installed plugin, and disabled while any plugin is being changed.
   */
  readonly onShowVersions: () => void
}

/**
 * The callbacks are gathered in "on", so that they read as on.onInstall and the like.
 */
export function PluginCard({ card, work, isAnyBusy, ...on }: PluginCardProps) {
  // The version is the one on offer, not the one installed. With 1.2.0 installed and 1.3.0 on
  // offer, hasUpdate gives "Installed: v1.2.0", "→ v1.3.0" and a button "Update to v1.3.0". The
  // versions are not compared here; the flag alone decides.
  const { name, version, installed, installedVersion, hasUpdate, stats } = card
  // The button whose work is under way shows as busy and is not disabled by isAnyBusy, while the
  // other install, update and uninstall buttons are. During an update of this plugin, Update is
  // busy and Uninstall is disabled. Without stats the card shows "No ratings yet" and 0 downloads,
  // and the row of active users appears only above zero.
  return (
    <li className="flex flex-col gap-2 rounded-lg border border-line bg-surface p-3">
      <div className="flex items-start gap-2.5">
        {card.icon ? (
          <img src={card.icon} alt="" className="size-8 rounded" />
        ) : (
          <span className="rounded bg-accent-tint p-1.5 text-accent">
            <Blocks size={20} aria-hidden />
          </span>
        )}
        <div className="min-w-0 flex-1">
          <h3 className="font-semibold">{name}</h3>
          <div className="text-sm text-faint">by {card.author}</div>
        </div>
        {card.verified && <Badge tone="success">✓ Verified</Badge>}
      </div>
      <p className="line-clamp-2 text-muted" title={card.description}>
        {card.description}
      </p>
      <div className="flex flex-wrap items-center gap-x-2 text-sm text-muted">
        {installed && installedVersion && <span>Installed: v{installedVersion}</span>}
        {hasUpdate && <span>→ v{version}</span>}
        {!installed && <span>Latest: v{version}</span>}
        {installed && !hasUpdate && <span className="text-success">✓ Up to date</span>}
        {hasUpdate && <Badge tone="info">Update Available</Badge>}
      </div>
      <dl className="grid grid-cols-[auto_1fr] gap-x-3 gap-y-0.5 rounded bg-sunken px-2.5 py-2 text-sm">
        <dt className="text-muted">Rating:</dt>
        <dd>{stats ? <Rating stats={stats} onShowReviews={on.onShowReviews} /> : "No ratings yet"}</dd>
        <dt className="text-muted">Downloads:</dt>
        <dd>{(stats?.totalDownloads ?? 0).toLocaleString()}</dd>
        {stats && stats.activeInstalls > 0 && (
          <>
            <dt className="text-muted">Active Users:</dt>
            <dd>{stats.activeInstalls.toLocaleString()}</dd>
          </>
        )}
      </dl>
      <div className="mt-auto flex flex-wrap gap-1.5 pt-1">
        {!installed ? (
          <Button
            look="primary"
            size="small"
            icon={<Download size={13} />}
            busy={work === "install"}
            disabled={isAnyBusy && !work}
            onClick={on.onInstall}
          >
            {work === "install" ? "Installing..." : "Install"}
          </Button>
        ) : (
          <>
            {hasUpdate && (
              <Button
                look="primary"
                size="small"
                icon={<Download size={13} />}
                busy={work === "update"}
                disabled={isAnyBusy && work !== "update"}
                onClick={on.onUpdate}
              >
                {work === "update" ? "Updating..." : `Update to v${version}`}
              </Button>
            )}
            <Button
              size="small"
              icon={<Trash2 size={13} />}
              busy={work === "uninstall"}
              disabled={isAnyBusy && work !== "uninstall"}
              onClick={on.onUninstall}
            >
              {work === "uninstall" ? "Uninstalling..." : "Uninstall"}
            </Button>
            {/* The desktop application has no account that could rate. */}
            {!isDesktopApp() && (
              <Button size="small" icon={<Star size={13} />} onClick={on.onRate}>
                Rate Plugin
              </Button>
            )}
            <Button
              size="small"
              icon={<History size={13} />}
              disabled={isAnyBusy}
              onClick={on.onShowVersions}
            >
              Version History
            </Button>
          </>
        )}
      </div>
    </li>
  )
}

interface RatingProps {
  readonly stats: PluginStats
  /**
   * Can be called only when there is at least one rating, as there is no link otherwise.
   */
  readonly onShowReviews: () => void
}

function Rating({ stats: { averageRating, totalRatings }, onShowReviews }: RatingProps) {
  // An average of 4.46 from 12 ratings gives "4.5 (12)", and no ratings with an average of 0 give
  // "— (0)". The dash depends on the average, the link below on the number of ratings.
  const figures = `${averageRating === 0 ? "—" : averageRating.toFixed(1)} (${totalRatings})`
  return (
    <span className="inline-flex items-center gap-1">
      <Stars count={averageRating} />
      {totalRatings === 0 ? (
        figures
      ) : (
        <TextButton title="Read the reviews" onClick={onShowReviews}>
          {figures}
        </TextButton>
      )}
    </span>
  )
}
