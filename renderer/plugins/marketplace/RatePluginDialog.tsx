/*
 * Collects one to five stars, a recommendation and three optional texts, and hands them on as one
 * rating. The whole draft is a single state object, which begins with the user's former rating if
 * there is one and is copied with each edit. Sending needs at least one star. The dialog closes
 * only after the callback has resolved; when it rejects, the draft stays as it is and can be sent
 * again.
 */
import { Star } from "lucide-react"
import { useState } from "react"
import type { PluginRating } from "../../../protocol/routes/plugins.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { countOf } from "../../core/countOf.ts"
import { Button } from "../../ui/Button.tsx"
import { CheckBox } from "../../ui/CheckBox.tsx"
import { classNames } from "../../ui/classNames.ts"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { TextArea } from "../../ui/TextArea.tsx"

interface RatePluginDialogProps {
  readonly pluginName: string
  /** What the user has said before. */
  readonly currentRating: PluginRating | null
  readonly onClose: () => void
  /**
   * Has to reject when the rating was not accepted; only then does the dialog stay open and show
   * why.
   */
  readonly onSubmit: (rating: PluginRating) => Promise<void>
}

/**
 * Drives both the form and the sending, so a further text needs just one more entry. The names
 * must be keys of PluginRating, and "as const" keeps them literal so that they can index the
 * draft.
 */
const texts = [
  { name: "review", label: "Review", rows: 4, placeholder: "Share your experience with this plugin..." },
  { name: "merits", label: "What do you like?", rows: 3, placeholder: "What are the plugin's strengths?" },
  { name: "demerits", label: "What could be improved?", rows: 3, placeholder: "Any areas for improvement?" },
] as const

export function RatePluginDialog({ pluginName, currentRating, onClose, onSubmit }: RatePluginDialogProps) {
  // Zero stars stand for "not chosen yet" and block the sending. The former rating is read on
  // mounting only, so it must be known before the dialog opens.
  const [rating, setRating] = useState<PluginRating>(currentRating ?? { stars: 0, recommended: true })
  // The star under the pointer, or 0 for none. It goes before the chosen number in the drawing:
  // with two chosen and the pointer on the fourth, four are filled, and on leaving it is two
  // again.
  const [pointed, setPointed] = useState(0)
  const [isSubmitting, setSubmitting] = useState(false)
  const [failure, setFailure] = useState("")
  const { stars, recommended } = rating

  const submit = async () => {
    // Drops a second submit while the first is under way, so that one rating is not sent twice.
    if (isSubmitting) return
    // The button is disabled at zero stars too; this check holds for a submit that reaches the
    // form in another way.
    if (stars === 0) return setFailure("Please select a star rating")
    setSubmitting(true)
    setFailure("")
    // Trims the texts and leaves out those with nothing in them. " Fine " as review, spaces as
    // merits and no demerits give just the review "Fine", so a text the user has emptied is absent
    // from the rating, not sent as an empty string.
    const written = texts.map(({ name }) => [name, rating[name]?.trim()]).filter(([, text]) => text)
    try {
      // Built anew instead of spread from the draft, which still holds the untrimmed and the
      // emptied texts.
      await onSubmit({ stars, recommended, ...Object.fromEntries(written) })
      onClose()
    } catch (error) {
      console.error("Failed to submit rating:", error)
      setFailure(`Failed to submit rating. Please try again. ${apiErrorText(error, "Unknown error")}`)
    } finally {
      setSubmitting(false)
    }
  }

  return (
    <DialogFrame
      title={`Rate ${pluginName}`}
      closesOnBackdrop={false}
      onClose={() => isSubmitting || onClose()}
      onSubmit={() => void submit()}
      footer={
        <>
          <Button disabled={isSubmitting} onClick={onClose}>
            Cancel
          </Button>
          <Button look="primary" type="submit" busy={isSubmitting} disabled={stars === 0}>
            {isSubmitting ? "Submitting..." : currentRating ? "Update Rating" : "Submit Rating"}
          </Button>
        </>
      }
    >
      {failure && <Notice tone="error">{failure}</Notice>}
      <fieldset>
        <legend className="text-sm font-medium text-muted">
          Your Rating <span className="text-error">*</span>
        </legend>
        <div className="flex items-center gap-1">
          {[1, 2, 3, 4, 5].map(star => (
            <button
              key={star}
              type="button"
              aria-label={countOf(star, "star")}
              aria-pressed={stars === star}
              onPointerEnter={() => setPointed(star)}
              onPointerLeave={() => setPointed(0)}
              onClick={() => setRating({ ...rating, stars: star })}
              className="rounded p-0.5"
            >
              <Star
                size={24}
                aria-hidden
                className={classNames(
                  star <= (pointed || stars) ? "fill-current text-warning" : "text-faint",
                )}
              />
            </button>
          ))}
          <span className="ml-2 text-muted">{stars === 0 ? "Click to rate" : countOf(stars, "star")}</span>
        </div>
      </fieldset>
      <CheckBox
        label="I would recommend this plugin"
        checked={recommended}
        onChange={event => setRating({ ...rating, recommended: event.target.checked })}
      />
      {texts.map(({ name, label, rows, placeholder }) => (
        <Field key={name} label={`${label} (Optional)`}>
          {attributes => (
            <TextArea
              {...attributes}
              rows={rows}
              placeholder={placeholder}
              value={rating[name] ?? ""}
              onChange={event => setRating({ ...rating, [name]: event.target.value })}
            />
          )}
        </Field>
      ))}
    </DialogFrame>
  )
}
