import { LoaderCircle } from "lucide-react"
import { classNames } from "./classNames.ts"

/** Without a label it is decoration beside a text that already says what is going on. */
export function Spinner({
  size = 16,
  label,
  className,
}: {
  readonly size?: number
  readonly label?: string
  readonly className?: string
}) {
  const icon = <LoaderCircle size={size} aria-hidden className={classNames("animate-spin", className)} />
  return label ? (
    <span role="status" aria-label={label} className="inline-flex">
      {icon}
    </span>
  ) : (
    icon
  )
}
