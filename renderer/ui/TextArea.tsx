import type { ComponentProps } from "react"
import { classNames } from "./classNames.ts"
import { controlLook } from "./TextInput.tsx"

export function TextArea({
  mono,
  className,
  rows = 4,
  ...rest
}: ComponentProps<"textarea"> & { readonly mono?: boolean }) {
  return (
    <textarea
      spellCheck={!mono}
      {...rest}
      rows={rows}
      className={classNames(controlLook, "resize-y px-2 py-1", mono && "font-mono text-sm", className)}
    />
  )
}
