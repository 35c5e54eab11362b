import { ChevronDown } from "lucide-react"
import type { ComponentProps } from "react"
import { classNames } from "./classNames.ts"
import { controlLook, quietLook } from "./TextInput.tsx"

/** The system's own select, so that keyboard and screen readers work as everywhere; options are children. */
export function Select({
  isQuiet,
  className,
  children,
  ...rest
}: ComponentProps<"select"> & { /** In a toolbar. */ readonly isQuiet?: boolean }) {
  return (
    <div className={classNames("control relative", className)}>
      <select
        {...rest}
        className={classNames(isQuiet ? quietLook : controlLook, "h-7 appearance-none pr-7 pl-2")}
      >
        {children}
      </select>
      <ChevronDown
        size={14}
        aria-hidden
        className="pointer-events-none absolute inset-y-0 right-2 my-auto text-faint"
      />
    </div>
  )
}
