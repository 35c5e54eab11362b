/*
 * Shows the ratings of one plugin, with their texts, in a dialog. They are fetched when the dialog
 * mounts and again when the plugin id changes, and a spinner shows until the first answer is
 * there. An empty answer is presented as a failure to load. A rating without any text still gets
 * its entry, with name and stars, because only the missing texts are skipped.
 */
import { useEffect, useState } from "react"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { getPluginRatings } from "../pluginService.ts"
import { Stars } from "./Stars.tsx"

interface PluginReviewsProps {
  /**
   * The fetching depends on this alone; the name serves the title.
   */
  readonly pluginId: string
  readonly pluginName: string
  readonly onClose: () => void
}

/** What people who have rated a plugin say about it. */
export function PluginReviews({ pluginId, pluginName, onClose }: PluginReviewsProps) {
  // Takes its type from the service function, so it follows whatever that resolves to. Undefined
  // stands for loading and must stay distinct from the empty list, which has a message of its own.
  const [ratings, setRatings] = useState<Awaited<ReturnType<typeof getPluginRatings>>>()
  useEffect(() => {
    void getPluginRatings(pluginId).then(setRatings)
  }, [pluginId])
  return (
    <DialogFrame
      title={`Reviews — ${pluginName}`}
      onClose={onClose}
      footer={<Button onClick={onClose}>Close</Button>}
    >
      {!ratings && (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner size={14} /> Loading reviews...
        </p>
      )}
      {/* Only plugins that somebody has rated lead here. */}
      {ratings?.length === 0 && (
        <p className="text-muted">The reviews could not be loaded. Try again later.</p>
      )}
      <ul className="flex flex-col gap-2">
        {ratings?.map(({ username, stars, recommended, review, merits, demerits }) => (
          <li key={username} className="rounded border border-line p-2.5">
            <h3 className="flex flex-wrap items-center gap-x-2 font-semibold">
              {username} <Stars count={stars} />
              {recommended && <span className="text-sm font-normal text-success">Recommends it</span>}
            </h3>
            {[
              ["", review],
              ["Likes", merits],
              ["Could be improved", demerits],
            ].map(
              ([heading, text]) =>
                text && (
                  <p key={heading} className="mt-1 whitespace-pre-line">
                    {heading && <span className="text-muted">{heading}: </span>}
                    {text}
                  </p>
                ),
            )}
          </li>
        ))}
      </ul>
    </DialogFrame>
  )
}
