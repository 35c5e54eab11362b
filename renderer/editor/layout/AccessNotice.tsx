/*
 * Shows a dialog whenever the store holds an access notice, and clears that field to close it. One
 * value leads to the offer of a private draft, any other to the explanation for viewers.
 */
import { EyeOff, Lock, UserRound } from "lucide-react"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

/** Tells why an edit was refused and what the user can do. */
export function AccessNotice() {
  const store = useEditorScreenStore()
  const accessNotice = useEditorScreen(model => model.accessNotice)
  const switchToDraftMode = useEditorScreen(model => model.switchToDraftMode)
  // Stands after the hooks, since React needs the same hooks in the same order on each render.
  if (!accessNotice) return null
  const close = () => store.setState({ accessNotice: null })
  // This one flag picks icon, title, text and buttons together, so a further kind of notice would
  // appear as view-only access until it gets a branch of its own.
  const needsDraft = accessNotice === "draftRequired"

  // Closing the frame does the same as "Stay in View Mode" or "Got it": the notice goes and
  // nothing else changes. The switch button calls only the store's action and does not clear the
  // notice itself.
  return (
    <DialogFrame
      width="small"
      onClose={close}
      icon={
        needsDraft ? <Lock size={18} className="text-warning" /> : <EyeOff size={18} className="text-info" />
      }
      title={needsDraft ? "Draft Mode Required" : "View-Only Access"}
      subtitle={
        needsDraft ? "This project requires Draft Mode for editing" : "You are a viewer on this project"
      }
      footer={
        needsDraft ? (
          <>
            <Button onClick={close}>Stay in View Mode</Button>
            <Button look="primary" onClick={() => void switchToDraftMode()}>
              Switch to Draft Mode
            </Button>
          </>
        ) : (
          <Button look="primary" onClick={close}>
            Got it
          </Button>
        )
      }
    >
      {needsDraft ? (
        <p>
          The project owner has configured this project so members must work in <b>Draft Mode</b>. You can{" "}
          <b>browse and explore</b> the shared ontology now — start your <b>private copy</b> to make edits.
        </p>
      ) : (
        <p>
          You can <b>browse and explore</b> this ontology, but editing is restricted to{" "}
          <b>editors and above</b>.
        </p>
      )}
      <p className="flex items-start gap-2 rounded bg-hover px-3 py-2 text-muted">
        <UserRound size={14} aria-hidden className="mt-0.5 shrink-0" />
        {needsDraft ? (
          <span>
            Your edits will be saved to a <b>private copy</b> and won't affect others until you publish.
          </span>
        ) : (
          <span>
            Contact the <b>project owner</b> to request edit permissions.
          </span>
        )}
      </p>
    </DialogFrame>
  )
}
