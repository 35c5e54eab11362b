import { classNames } from "../ui/classNames.ts"

/** How much of a field's length is used; it changes its colour as the end comes near. */
export function LengthCounter({
  text,
  max,
  warnAbove = max,
  tellsMaximum = false,
}: {
  readonly text: string
  readonly max: number
  readonly warnAbove?: number
  readonly tellsMaximum?: boolean
}) {
  const isFull = tellsMaximum && text.length >= max
  return (
    <span
      className={classNames(
        "block shrink-0 text-right tabular-nums",
        isFull ? "text-error" : text.length > warnAbove && "text-warning",
      )}
    >
      {text.length}/{max} characters{isFull && " (Maximum reached)"}
    </span>
  )
}
