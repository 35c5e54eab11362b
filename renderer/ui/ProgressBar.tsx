/*
 * Draws a bar filled to a percentage, or a moving piece of a third of its width when none is
 * known.
 */
import { classNames } from "./classNames.ts"

/** Without a percentage the bar only tells that work goes on. */
export function ProgressBar({
  percent,
  label,
  className,
}: {
  readonly percent?: number | null | undefined
  readonly label: string
  readonly className?: string
}) {
  // Tests the type, not truthiness: 0 is a known value and draws an empty bar, while null and
  // undefined give the moving one and leave out aria-valuenow.
  const known = typeof percent === "number"
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={known ? Math.round(percent) : undefined}
      className={classNames("h-1 overflow-hidden rounded-full bg-line", className)}
    >
      <div
        className={classNames(
          "h-full rounded-full bg-accent",
          known ? "transition-[width] duration-300" : "w-1/3 animate-passing",
        )}
        style={known ? { width: `${Math.min(100, Math.max(0, percent))}%` } : undefined}
      />
    </div>
  )
}
