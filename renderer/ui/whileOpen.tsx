import type { FunctionComponent } from "react"

/** A dialog that is always in its place, and begins anew each time it is opened. */
export function whileOpen<Props extends object>(
  OpenDialog: FunctionComponent<Props>,
): FunctionComponent<Props & { readonly isOpen: boolean }> {
  return props => (props.isOpen ? <OpenDialog {...props} /> : null)
}
