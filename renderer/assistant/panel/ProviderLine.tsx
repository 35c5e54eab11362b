/*
 * Tells the user which provider and model answer questions and opens the picker for changing them.
 * When the organisation manages the provider, the line is plain text without a picker. Otherwise a
 * button shows a label worked out from the stored key and settings at each render, and the popover
 * exists only while the button's state is open. A key held in session storage mode adds a notice
 * below.
 */
import { ChevronDown } from "lucide-react"
import { useCallback, useEffect, useRef, useState } from "react"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { assistantKeyStorageMode, hasAssistantKey } from "../keyStore.ts"
import { ASSISTANT_PROVIDERS } from "../providers/providers.ts"
import { getAssistantModel, getAssistantProvider, getCachedModels } from "../settings.ts"
import { ModelPickerPopover } from "./ModelPickerPopover.tsx"
import type { Readiness } from "./useProviderReadiness.ts"

/** Which model is asked, and the way to another one. */
export function ProviderLine({ managedProvider }: Pick<Readiness, "managedProvider">) {
  if (managedProvider)
    return (
      <p data-managed-provider className="px-1 text-sm text-muted">
        {`Managed by your organization · ${ASSISTANT_PROVIDERS[managedProvider.provider].label} · ${managedProvider.model}`}
      </p>
    )
  return (
    <>
      <ModelPickerButton />
      {hasAssistantKey() && assistantKeyStorageMode() === "session" && (
        <p data-session-key-notice className="px-1 text-xs text-faint">
          Your API key is kept for this session only. You'll need to enter it again after closing.
        </p>
      )}
    </>
  )
}

function ModelPickerButton() {
  const [isOpen, setIsOpen] = useState(false)
  const frame = useRef<HTMLDivElement>(null)
  const opener = useRef<HTMLButtonElement>(null)
  // Gives focus back to the button, as the focused element may vanish with the popover. The stable
  // identity keeps the effect below from subscribing again at each render.
  const close = useCallback(() => {
    setIsOpen(false)
    opener.current?.focus()
  }, [])
  useEffect(() => {
    if (!isOpen) return
    const closeFromOutside = ({ target }: Event) => {
      // The frame holds the button too, so pressing it while open is not an outside press.
      // Otherwise mousedown would close the popover and the click that follows would open it
      // again. Focus is left where the user has just put it.
      if (target instanceof Node && !frame.current?.contains(target)) setIsOpen(false)
    }
    const onKeyDown = (event: KeyboardEvent) => {
      // An Escape that something else has already handled leaves the popover open.
      if (event.key === "Escape" && !event.defaultPrevented) close()
    }
    document.addEventListener("mousedown", closeFromOutside)
    // Catches leaving by keyboard, which causes no mousedown.
    document.addEventListener("focusin", closeFromOutside)
    document.addEventListener("keydown", onKeyDown)
    return () => {
      document.removeEventListener("mousedown", closeFromOutside)
      document.removeEventListener("focusin", closeFromOutside)
      document.removeEventListener("keydown", onKeyDown)
    }
  }, [isOpen, close])
  return (
    <div ref={frame}>
      <Tooltip text="Switch provider or model">
        <button
          ref={opener}
          type="button"
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          className="flex h-6 max-w-full items-center gap-1 rounded px-1 text-sm text-muted hover:bg-hover hover:text-ink"
          onClick={() => setIsOpen(!isOpen)}
        >
          <span className="truncate">{chosenModel()}</span>
          <ChevronDown size={13} aria-hidden className="shrink-0" />
        </button>
      </Tooltip>
      {isOpen && <ModelPickerPopover onClose={close} />}
    </div>
  )
}

function chosenModel(): string {
  if (!hasAssistantKey()) return "Add API key"
  const provider = getAssistantProvider()
  // A chosen id that the provider's cached list lacks finds nothing, and the label then ends in
  // "no model available".
  const model = getCachedModels(provider).find(({ id }) => id === getAssistantModel())
  return `${ASSISTANT_PROVIDERS[provider].label} · ${model?.label ?? "no model available"}`
}
