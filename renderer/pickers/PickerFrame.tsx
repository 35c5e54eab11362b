import type { KeyboardEvent, MouseEvent, ReactNode } from "react"
import { useSubmission } from "../editing/useSubmission.ts"
import { Button } from "../ui/Button.tsx"
import { CancelButton, DialogFrame, type DialogFrameProps } from "../ui/DialogFrame.tsx"
import { Notice } from "../ui/Notice.tsx"

interface PickerFrameProps
  extends Pick<DialogFrameProps, "title" | "subtitle" | "icon" | "width" | "closesOnBackdrop"> {
  readonly onClose: () => void
  /** Does what the choice is for. When it returns a promise, the picker waits and stays open on failure. */
  readonly onConfirm: () => unknown
  readonly canConfirm: boolean
  readonly confirmLabel?: string
  /** Beside the buttons: what is chosen, or what is still missing. */
  readonly status?: ReactNode
  /** What the user has typed, unless it is only a search: the picker asks before it is lost. */
  readonly typedText?: string
  readonly children: ReactNode
}

/**
 * The frame of every picker. Enter in a list, a double click on a row, Enter in a field and the button all confirm;
 * in a text of several lines it is Ctrl+Enter.
 */
export function PickerFrame(props: PickerFrameProps) {
  const { canConfirm, confirmLabel = "OK", status, typedText, children } = props
  const { isRunning, failure, submit, forgetFailure, lateAnswer } = useSubmission(props.onClose)
  const confirm = () => {
    if (canConfirm) submit(props.onConfirm)
  }

  const onDoubleClick = ({ target }: MouseEvent) => {
    const row = target instanceof Element && target.closest('[role="treeitem"], [role="option"]')
    if (row && !row.matches('[aria-disabled="true"], [aria-multiselectable="true"] *')) confirm()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const { target } = event
    if (event.key !== "Enter" || event.defaultPrevented || !(target instanceof Element)) return
    const isInList = target.matches('[role="tree"], [role="listbox"]')
    if (!isInList && !event.ctrlKey && !event.metaKey) return
    event.preventDefault()
    confirm()
  }

  /** Whoever chooses a tab goes on in it; the arrow keys only pass it. */
  const onClick = ({ target }: MouseEvent) => {
    const tab = target instanceof Element && target.closest('[role="tab"]')
    // The tab's own fields are drawn first, and one may take the focus by itself.
    if (tab) setTimeout(() => document.activeElement === tab && fieldBehind(tab)?.focus())
  }

  return (
    <DialogFrame
      lateAnswer={lateAnswer}
      title={props.title}
      subtitle={props.subtitle}
      icon={props.icon}
      width={props.width ?? "medium"}
      closesOnBackdrop={props.closesOnBackdrop ?? true}
      className="h-[620px] min-h-60 min-w-60 resize"
      flush
      typedText={typedText}
      onClose={props.onClose}
      onSubmit={confirm}
      footer={
        <>
          <div className="min-w-0 flex-1 text-sm text-muted">{status}</div>
          <CancelButton />
          <Button look="primary" type="submit" busy={isRunning} disabled={!canConfirm}>
            {isRunning ? "Saving…" : confirmLabel}
          </Button>
        </>
      }
    >
      <div
        onClick={onClick}
        onDoubleClick={onDoubleClick}
        onKeyDown={onKeyDown}
        // A refusal was about the text as it was.
        onInput={forgetFailure}
        className="flex min-h-0 flex-1 flex-col"
      >
        {children}
      </div>
      {failure && (
        <Notice tone="error" className="mx-4 mt-2 max-h-28 shrink-0 overflow-y-auto">
          {failure}
        </Notice>
      )}
    </DialogFrame>
  )
}

function fieldBehind(tab: Element): HTMLElement | undefined {
  const fields = tab.closest("form, [role=dialog]")?.querySelectorAll<HTMLElement>("input, textarea") ?? []
  return [...fields].find(
    field =>
      tab.compareDocumentPosition(field) & Node.DOCUMENT_POSITION_FOLLOWING &&
      !field.closest('.hidden, [style*="display: none"]'),
  )
}
