import { type ReactNode, useState } from "react"
import { SimpleConfirmDialog } from "./SimpleConfirmDialog.tsx"

/** Closes a dialog, after a question when typed text would be lost. Draw the question inside the dialog. */
export function useDiscardQuestion(
  typedText: string,
  onClose: () => void,
): { readonly close: () => void; readonly question: ReactNode } {
  const [isAsking, setAsking] = useState(false)
  return {
    close: () => (typedText.trim() ? setAsking(true) : onClose()),
    question: (
      <SimpleConfirmDialog
        isOpen={isAsking}
        danger
        title="Discard what you typed?"
        message="Your text has not been saved."
        cancelLabel="Keep editing"
        confirmLabel="Discard"
        onConfirm={onClose}
        onClose={() => setAsking(false)}
      />
    ),
  }
}
