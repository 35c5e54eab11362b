import { CircleAlert } from "lucide-react"
import { type ReactNode, useId } from "react"
import { classNames } from "./classNames.ts"

interface FieldAttributes {
  readonly id: string
  readonly "aria-invalid": true | undefined
  readonly "aria-describedby": string | undefined
}

interface FieldProps {
  readonly label: ReactNode
  /** Leaves the label to screen readers, where the control's placeholder says the same. */
  readonly hidesLabel?: boolean | undefined
  readonly hint?: ReactNode
  readonly error?: ReactNode
  readonly required?: boolean
  readonly className?: string
  /** Gives the control the attributes that tie it to its label, hint and error. */
  readonly children: (attributes: FieldAttributes) => ReactNode
}

/** A label above a control, with a hint or the reason why its value does not do. */
export function Field({ label, hidesLabel, hint, error, required, className, children }: FieldProps) {
  const id = useId()
  const note = error ?? hint
  return (
    <div className={classNames("flex flex-col gap-1", className)}>
      <label htmlFor={id} className={hidesLabel ? "sr-only" : "text-sm font-medium text-muted"}>
        {label}
        {required && <span className="text-error"> *</span>}
      </label>
      {children({
        id,
        "aria-invalid": error ? true : undefined,
        "aria-describedby": note ? `${id}-note` : undefined,
      })}
      {note && (
        <div
          id={`${id}-note`}
          role={error ? "alert" : undefined}
          className={classNames("flex items-start gap-1.5 text-sm", error ? "text-error" : "text-faint")}
        >
          {error && <CircleAlert size={13} className="mt-0.5 shrink-0" aria-hidden />}
          <span className="min-w-0 flex-1 wrap-break-word">{note}</span>
        </div>
      )}
    </div>
  )
}
