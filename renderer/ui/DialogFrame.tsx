import { X } from "lucide-react"
import {
  createContext,
  type ReactNode,
  type Ref,
  useContext,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react"
import { createPortal } from "react-dom"
import { Button } from "./Button.tsx"
import { classNames } from "./classNames.ts"
import { IconButton } from "./IconButton.tsx"
import { keepFocusInside, rememberFocus } from "./keepFocusInside.ts"
import { Notice } from "./Notice.tsx"
import { isTypedIn, noteTyped } from "./unfinishedWork.ts"

/** What can be done while the answer to what the user has confirmed does not come. */
export interface LateAnswer {
  wait(): void
  close(): void
}

export interface DialogFrameProps {
  readonly title: ReactNode
  /** The dialog's accessible name, when it is not the title. */
  readonly label?: string | undefined
  readonly subtitle?: ReactNode
  readonly icon?: ReactNode
  readonly onClose: () => void
  /** What the user has typed, where it is worth a question before it goes. A footer's `CancelButton` asks, too. */
  readonly typedText?: string | undefined
  /** Makes the dialog a form: Enter in a field does what the button of type "submit" in the footer does. */
  readonly onSubmit?: () => void
  /** What closes the dialog besides its own buttons. */
  readonly closesOnBackdrop?: boolean
  readonly closesOnEscape?: boolean
  /** At the right end of the head. */
  readonly actions?: ReactNode
  readonly hasCross?: boolean
  readonly crossLabel?: string
  /** The panel's width; the height follows the content up to the window's. */
  readonly width?: "small" | "medium" | "large" | "full"
  /** "alertdialog" for a question that must be answered. */
  readonly role?: "dialog" | "alertdialog"
  readonly footer?: ReactNode
  readonly lateAnswer?: LateAnswer | undefined
  /** Without padding, for content that brings its own scrolling or tabs. */
  readonly flush?: boolean
  readonly className?: string
  readonly panelRef?: Ref<HTMLDivElement>
  readonly children?: ReactNode
}

const widths = { small: "w-[420px]", medium: "w-[560px]", large: "w-[800px]", full: "w-[1200px] h-[86vh]" }

/** Open dialogs, the topmost last: only that one reads the keyboard and holds the focus. */
const openLayers: symbol[] = []

const CloseDialog = createContext(() => {})

/** Closes the dialog around it as its cross does. */
export function CancelButton() {
  return <Button onClick={useContext(CloseDialog)}>Cancel</Button>
}

/** The frame of every dialog. Draw it only while the dialog is open. */
export function DialogFrame({
  title,
  label,
  subtitle,
  icon,
  onClose,
  typedText = "",
  onSubmit,
  closesOnBackdrop = true,
  closesOnEscape = true,
  actions,
  hasCross = true,
  crossLabel = "Close",
  width = "medium",
  role = "dialog",
  footer,
  lateAnswer,
  flush = false,
  className,
  panelRef,
  children,
}: DialogFrameProps) {
  const titleId = useId()
  const panel = useRef<HTMLDivElement>(null)
  const [layer] = useState(() => Symbol("dialog"))
  const [depth, setDepth] = useState(0)
  // Later the focus may be in one of the dialog's own fields.
  const [returnFocus] = useState(rememberFocus)
  const [isAsking, setAsking] = useState(false)
  const isTyped = typedText.trim() !== ""
  const close = () => (panel.current && isTypedIn(panel.current) ? setAsking(true) : onClose())
  const latest = useRef({ close, closesOnEscape })
  latest.current = { close, closesOnEscape }

  useLayoutEffect(() => {
    setDepth(openLayers.push(layer))
    const element = panel.current
    // A field that asked for the focus keeps it.
    if (element && !element.contains(document.activeElement)) (firstField(element) ?? element).focus()
    return () => {
      const isOnTop = openLayers.at(-1) === layer
      openLayers.splice(openLayers.indexOf(layer), 1)
      if (isOnTop) returnFocus()
      // A question that closes together with it gives the focus back to this dialog, which is gone then.
      else queueMicrotask(returnFocus)
    }
  }, [layer, returnFocus])

  // No clean-up: the text is still there when another page covers this one.
  useLayoutEffect(() => {
    if (panel.current) noteTyped(panel.current, isTyped)
  }, [isTyped])

  useEffect(() => {
    const isOnTop = () => openLayers.at(-1) === layer
    const onKeyDown = (event: KeyboardEvent) => {
      if (!isOnTop() || event.defaultPrevented) return
      if (event.key === "Escape" && latest.current.closesOnEscape) {
        event.stopPropagation()
        latest.current.close()
      }
      if (event.key === "Tab" && panel.current) keepTabInside(event, panel.current)
    }
    const onFocusIn = (event: FocusEvent) => {
      const target = event.target
      const left =
        target instanceof HTMLElement && target.closest("#root") && !panel.current?.contains(target)
      if (isOnTop() && left) panel.current?.focus()
    }
    const release = keepFocusInside(panel.current, isOnTop)
    document.addEventListener("keydown", onKeyDown)
    document.addEventListener("focusin", onFocusIn)
    return () => {
      release()
      document.removeEventListener("keydown", onKeyDown)
      document.removeEventListener("focusin", onFocusIn)
    }
  }, [layer])

  const content = (
    <CloseDialog value={close}>
      <div
        className={classNames("flex min-h-0 flex-1 flex-col", !flush && "gap-3 overflow-y-auto px-4 py-2")}
      >
        {children}
      </div>
      {lateAnswer && (
        <Notice tone="warning" title="The server has not answered yet" className="mx-4 mt-2 shrink-0">
          What you confirmed may still be done after you close this.
          <div className="flex gap-2 pt-1.5">
            <Button size="small" onClick={lateAnswer.wait}>
              Keep waiting
            </Button>
            <Button size="small" onClick={lateAnswer.close}>
              Close
            </Button>
          </div>
        </Notice>
      )}
      {footer && (
        <footer className="flex shrink-0 items-center justify-end gap-2 px-4 pt-2 pb-3">{footer}</footer>
      )}
      {isAsking && <DiscardQuestion onKeep={() => setAsking(false)} onDiscard={onClose} />}
    </CloseDialog>
  )

  return createPortal(
    <div
      // It hangs from the top, so that it grows downwards and its first field stays put.
      className="fixed inset-0 flex animate-appear items-start justify-center bg-backdrop px-4 pt-[10vh] pb-4"
      style={{ zIndex: 1000 + depth * 10 }}
      onMouseDown={event => {
        if (closesOnBackdrop && event.button === 0 && event.target === event.currentTarget) close()
      }}
    >
      <div
        ref={element => {
          panel.current = element
          if (typeof panelRef === "function") panelRef(element)
          else if (panelRef) panelRef.current = element
        }}
        role={role}
        aria-modal
        aria-label={label}
        aria-labelledby={label ? undefined : titleId}
        tabIndex={-1}
        className={classNames(
          "flex max-h-full max-w-full flex-col overflow-hidden rounded-lg border border-line-strong bg-raised shadow-raised outline-none",
          widths[width],
          className,
        )}
      >
        <header className="flex shrink-0 items-start gap-2 px-4 pt-3 pb-2">
          {icon && (
            <span className="flex h-[22px] shrink-0 items-center [&_svg]:m-0 [&_svg]:icon-alone">{icon}</span>
          )}
          <div className="min-w-0 flex-1">
            <h2 id={titleId} className="truncate text-lg font-semibold">
              {title}
            </h2>
            {subtitle && <div className="text-muted">{subtitle}</div>}
          </div>
          {actions}
          {hasCross && (
            <IconButton label={crossLabel} icon={<X size={16} />} onClick={close} className="-mr-1.5" />
          )}
        </header>
        {onSubmit ? (
          <form
            noValidate
            className="contents"
            onSubmit={event => {
              event.preventDefault()
              // A dialog that was opened from this one is a form inside it for React.
              event.stopPropagation()
              onSubmit()
            }}
          >
            {content}
          </form>
        ) : (
          content
        )}
      </div>
    </div>,
    document.body,
  )
}

/** Asked before typed text goes. */
export function DiscardQuestion({
  onKeep,
  onDiscard,
}: {
  readonly onKeep: () => void
  readonly onDiscard: () => void
}) {
  return (
    <DialogFrame
      title="Discard what you typed?"
      role="alertdialog"
      width="small"
      hasCross={false}
      onClose={onKeep}
      footer={
        <>
          <Button onClick={onKeep}>Keep editing</Button>
          <Button look="danger" onClick={onDiscard}>
            Discard
          </Button>
        </>
      }
    >
      <p className="text-muted">Your text has not been saved.</p>
    </DialogFrame>
  )
}

const focusable =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), [tabindex]:not([tabindex="-1"])'

function focusables(panel: HTMLElement): HTMLElement[] {
  return [...panel.querySelectorAll<HTMLElement>(focusable)].filter(
    element => element.tabIndex >= 0 && element.checkVisibility(),
  )
}

/** Where typing should go first: a field before any button, and never the cross. */
function firstField(panel: HTMLElement): HTMLElement | undefined {
  const all = focusables(panel)
  return all.find(element => element.matches("input, textarea, select")) ?? all.find(isNoCross)
}

function isNoCross(element: HTMLElement): boolean {
  return element.getAttribute("aria-label") !== "Close"
}

function keepTabInside(event: KeyboardEvent, panel: HTMLElement) {
  const all = focusables(panel)
  const first = all[0]
  const last = all.at(-1)
  if (!first || !last) return event.preventDefault()
  const active = document.activeElement
  if (event.shiftKey && (active === first || active === panel)) {
    event.preventDefault()
    last.focus()
  } else if (!event.shiftKey && active === last) {
    event.preventDefault()
    first.focus()
  }
}
