/*
 * Draws five small stars and fills as many as the rounded count: 3.5 fills four, while the label
 * still says 3.5.
 */
import { Star } from "lucide-react"

export function Stars({ count }: { readonly count: number }) {
  return (
    <span role="img" aria-label={`${count} of 5 stars`} className="inline-flex">
      {[1, 2, 3, 4, 5].map(star => (
        <Star
          key={star}
          size={13}
          className={star <= Math.round(count) ? "fill-current text-warning" : "text-faint"}
        />
      ))}
    </span>
  )
}
