import type { DialogName, DialogRequests } from "../dialogs/ScreenDialog.ts"
import type { ScreenGroup } from "./screenGroup.ts"

/** A dialog is open as long as there is a request for it. `ScreenDialogs.tsx` lists and draws them. */
interface DialogGroup {
  readonly ofScreen: { readonly dialogs: Partial<DialogRequests> }
  readonly operations: {
    /** A dialog that is open already turns to the new request. */
    openDialog<Name extends DialogName>(name: Name, ...request: RequestArguments<DialogRequests[Name]>): void
    closeDialog(name: DialogName): void
  }
}

/** Dialogs that need not be told anything are opened by their name alone. */
type RequestArguments<Request> = object extends Request ? [request?: Request] : [request: Request]

export const dialogGroup: ScreenGroup<DialogGroup> = {
  ofScreen: { dialogs: {} },
  operations: set => ({
    openDialog: (name, request?) =>
      set(({ dialogs }) => ({ dialogs: { ...dialogs, [name]: request ?? {} } })),
    closeDialog: name => set(({ dialogs: { [name]: _closed, ...dialogs } }) => ({ dialogs })),
  }),
}
