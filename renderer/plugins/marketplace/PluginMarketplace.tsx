/*
 * Shows the marketplace as a dialog: a searchable, sortable grid of plugin cards, with further
 * dialogs for rating, reviews, past versions and confirming an uninstall. The list is loaded once
 * on mounting and then lives in state as cards. After a successful install, update or uninstall
 * the one card concerned is patched by hand instead of the list being loaded again. The work
 * itself is left to the callbacks from the props, and a card changes only once its callback has
 * resolved. Search, category and sorting are applied to the cards while rendering, so the filtered
 * list is never stored.
 */
import { Blocks, SearchX } from "lucide-react"
import { useEffect, useRef, useState } from "react"
import type { PluginRating } from "../../../protocol/routes/plugins.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { notificationService } from "../../core/notificationService.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { EmptyState } from "../../ui/EmptyState.tsx"
import type { NoticeTone } from "../../ui/Notice.tsx"
import { SearchInput } from "../../ui/SearchInput.tsx"
import { Select } from "../../ui/Select.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { getPluginStats, getUserRating, ratePlugin } from "../pluginService.ts"
import {
  type CardChoice,
  chosenCards,
  loadMarketplaceList,
  type MarketplaceCard,
  marketplaceCategories,
  sortKeys,
} from "./marketplacePlugins.ts"
import { type CardWork, PluginCard } from "./PluginCard.tsx"
import { PluginReviews } from "./PluginReviews.tsx"
import { PluginVersionHistory } from "./PluginVersionHistory.tsx"
import { RatePluginDialog } from "./RatePluginDialog.tsx"

interface PluginMarketplaceProps {
  readonly onClose: () => void
  /** Also replaces an installed version; when that fails, the former one is back. */
  readonly onInstall: (id: string, version?: string) => Promise<void>
  readonly onUninstall: (id: string) => Promise<void>
  /**
   * Read only when the dialog mounts. Later changes of the set do not reach the cards, which keep
   * their own installed state.
   */
  readonly installedPlugins: ReadonlySet<string>
}

/** The next opening begins where the last one ended. */
let lastChoice: CardChoice = { search: "", category: "All", sort: "downloads" }

export function PluginMarketplace(props: PluginMarketplaceProps) {
  const { onClose, onInstall, onUninstall, installedPlugins } = props
  const [choice, setChoice] = useState(lastChoice)
  // Written on every render, so the newest choice is there when the dialog unmounts, and useState
  // picks it up on the next mounting. It lives as long as the module: a reload starts again with
  // all categories, sorted by downloads.
  lastChoice = choice
  // Undefined means still loading, while an empty array means loaded with nothing or failed. The
  // rendering tells the spinner from "No plugins found" by this difference.
  const [cards, setCards] = useState<readonly MarketplaceCard[]>()
  // One piece of work at a time. The card with this id is given the kind of work, and the others
  // learn only that something is busy.
  const [busy, setBusy] = useState<{ readonly id: string; readonly work: CardWork }>()
  // The card whose uninstall waits for confirmation. Here as in the three states below, a value
  // opens the dialog and undefined closes it.
  const [removed, setRemoved] = useState<MarketplaceCard>()
  // Set only after the user's former rating has been fetched, because the rating dialog reads its
  // starting values once, when it mounts.
  const [rated, setRated] = useState<{ card: MarketplaceCard; rating: PluginRating | null }>()
  const [reviewed, setReviewed] = useState<MarketplaceCard>()
  // A copy of the card from the moment of the click, which later patches do not touch. The version
  // dialog closes after a successful install, so it need not follow them.
  const [past, setPast] = useState<MarketplaceCard>()

  // Keeps the set of the first render, so a set that changes after an install does not load the
  // whole list anew.
  const installedAtOpening = useRef(installedPlugins)
  useEffect(() => {
    loadMarketplaceList(installedAtOpening.current).then(setCards, error => {
      // Ends the loading state. Without it a failed request would leave the spinner turning
      // forever.
      setCards([])
      tell("error", `Failed to load plugins: ${apiErrorText(error, "Unknown error")}`)
    })
  }, [])

  // Works on the newest list through the updater form, because a late answer with statistics would
  // otherwise put back an older list. While the list is still loading, or when no card has the id,
  // nothing changes.
  const change = (id: string, changes: Partial<MarketplaceCard>) =>
    setCards(before => before?.map(card => (card.pluginId === id ? { ...card, ...changes } : card)))
  // Asks for one plugin's numbers again after an action that may have moved them. Without an
  // answer the card keeps its former numbers.
  const refreshPluginStats = async (id: string) => {
    const stats = await getPluginStats(id)
    if (stats) change(id, { stats })
  }
  // Marks the card at once with the version it is given. The statistics follow whenever they
  // arrive, and no caller waits for them.
  const installed = (id: string, version: string) => {
    change(id, { installed: true, installedVersion: version, hasUpdate: false })
    void refreshPluginStats(id)
  }
  // Sets the busy state before the work starts and clears it however the work ends. Since the work
  // patches the card before it resolves, the card already has its new state when the busy state
  // goes.
  const during = async (id: string, work: CardWork, run: () => Promise<void>) => {
    setBusy({ id, work })
    await run().finally(() => setBusy(undefined))
  }

  // Passes no version on, so the card assumes that the version it lists as the latest is the one
  // now installed.
  const install = ({ pluginId, version }: MarketplaceCard) =>
    during(pluginId, "install", async () => {
      try {
        await onInstall(pluginId)
      } catch (error) {
        return tell("error", `Failed to install plugin: ${apiErrorText(error, "Unknown error")}`)
      }
      installed(pluginId, version)
      tell("success", "Plugin installed successfully!")
    })
  // Updating is installing once more over the present version. A failure returns before the card
  // is patched, in keeping with the promise of onInstall that the former version is then back.
  const update = ({ pluginId, version }: MarketplaceCard) =>
    during(pluginId, "update", async () => {
      try {
        await onInstall(pluginId)
      } catch {
        return tell("error", "Failed to update plugin. Please try again.")
      }
      installed(pluginId, version)
      tell("success", "Plugin updated successfully!")
    })
  const uninstall = ({ pluginId }: MarketplaceCard) =>
    during(pluginId, "uninstall", async () => {
      try {
        await onUninstall(pluginId)
      } catch {
        return tell("error", "Failed to uninstall plugin. Please try again.")
      }
      // The version is set to undefined explicitly, since the spread in change would otherwise
      // keep the old one on the card.
      change(pluginId, { installed: false, installedVersion: undefined, hasUpdate: false })
      void refreshPluginStats(pluginId)
    })
  // Unlike install, it passes the error on after telling it: the version dialog waits for this
  // promise, closes when it resolves and shows the reason when it rejects.
  const installVersion = async ({ pluginId, name }: MarketplaceCard, version: string) => {
    try {
      await onInstall(pluginId, version)
    } catch (error) {
      tell("error", `Failed to install version: ${apiErrorText(error, "Unknown error")}`)
      throw error
    }
    installed(pluginId, version)
    tell("success", `Installed v${version} of ${name}`)
  }
  // Catches nothing, because the rating dialog shows the error itself and stays open with its
  // texts. Statistics and thanks come only after the rating has gone through.
  const rate = async ({ pluginId }: MarketplaceCard, rating: PluginRating) => {
    await ratePlugin(pluginId, rating)
    void refreshPluginStats(pluginId)
    tell("success", "Thank you for your rating!")
  }

  // Worked out on each render, so a patched card is sorted afresh: under the sort by downloads it
  // can move when its new numbers arrive.
  const shown = cards && chosenCards(cards, choice)
  return (
    <DialogFrame
      flush
      width="large"
      title="Plugin Marketplace"
      icon={<Blocks size={18} />}
      closesOnBackdrop={false}
      onClose={onClose}
    >
      <div className="flex flex-wrap items-center gap-2 border-b border-line px-4 pb-2">
        <SearchInput
          className="w-56"
          placeholder="Search plugins..."
          value={choice.search}
          onChange={search => setChoice({ ...choice, search })}
        />
        <fieldset className="order-last flex w-full flex-wrap gap-0.5">
          <legend className="sr-only">Category</legend>
          {marketplaceCategories.map(category => (
            <Button
              key={category}
              size="small"
              look="quiet"
              aria-pressed={choice.category === category}
              className={choice.category === category ? "bg-accent-tint! text-ink!" : undefined}
              onClick={() => setChoice({ ...choice, category })}
            >
              {category}
            </Button>
          ))}
        </fieldset>
        <Select
          isQuiet
          aria-label="Sort"
          className="ml-auto w-44"
          value={choice.sort}
          onChange={event => setChoice({ ...choice, sort: event.target.value as CardChoice["sort"] })}
        >
          {Object.entries(sortKeys).map(([key, name]) => (
            <option key={key} value={key}>
              {name}
            </option>
          ))}
        </Select>
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto p-4">
        {!shown ? (
          <p role="status" className="flex items-center justify-center gap-2 py-10 text-muted">
            <Spinner /> Loading plugins...
          </p>
        ) : shown.length === 0 ? (
          <EmptyState icon={<SearchX />} title="No plugins found">
            Try adjusting your search or filters
          </EmptyState>
        ) : (
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(300px,1fr))] gap-3">
            {shown.map(card => (
              <PluginCard
                key={card.pluginId}
                card={card}
                work={busy?.id === card.pluginId ? busy.work : undefined}
                isAnyBusy={busy !== undefined}
                onInstall={() => void install(card)}
                onUpdate={() => void update(card)}
                onUninstall={() => setRemoved(card)}
                onRate={async () => setRated({ card, rating: await getUserRating(card.pluginId) })}
                onShowReviews={() => setReviewed(card)}
                onShowVersions={() => setPast(card)}
              />
            ))}
          </ul>
        )}
      </div>
      {rated && (
        <RatePluginDialog
          pluginName={rated.card.name}
          currentRating={rated.rating}
          onClose={() => setRated(undefined)}
          onSubmit={rating => rate(rated.card, rating)}
        />
      )}
      {reviewed && (
        <PluginReviews
          pluginId={reviewed.pluginId}
          pluginName={reviewed.name}
          onClose={() => setReviewed(undefined)}
        />
      )}
      {past && (
        <PluginVersionHistory
          pluginId={past.pluginId}
          pluginName={past.name}
          installedVersion={past.installedVersion}
          onClose={() => setPast(undefined)}
          onInstallVersion={(_id, version) => installVersion(past, version)}
        />
      )}
      {removed && (
        <DialogFrame
          role="alertdialog"
          width="small"
          title="Confirm Uninstall"
          hasCross={false}
          onClose={() => setRemoved(undefined)}
          footer={
            <>
              <Button onClick={() => setRemoved(undefined)}>Cancel</Button>
              <Button
                look="danger"
                onClick={() => {
                  // Closes the question first, so that the progress is seen on the card. The
                  // constant in this closure still holds the card for the next line.
                  setRemoved(undefined)
                  void uninstall(removed)
                }}
              >
                Uninstall
              </Button>
            </>
          }
        >
          <p>
            Are you sure you want to uninstall <strong>{removed.name}</strong>? This will remove the plugin
            and its tab from the interface.
          </p>
        </DialogFrame>
      )}
    </DialogFrame>
  )
}

/**
 * The single way to a notification here, which gives them all the same title and duration.
 */
function tell(type: NoticeTone, message: string): void {
  notificationService.notify({ type, title: "Plugin Marketplace", message, duration: 3000 })
}
