/*
 * Puts the assistant beside the source and offers the button that opens and closes it. The two
 * components do not know each other: both read askAiPanelOpen from the store, the button flips it
 * and the panel follows. The width is kept in the store as well, so dragging the splitter writes
 * there and the new size comes back with the next render.
 */
import { Sparkles } from "lucide-react"
import { Suspense, useState } from "react"
import { Button } from "../../ui/Button.tsx"
import { Splitter } from "../../ui/Splitter.tsx"
import { screenOnDemand } from "../../ui/screenOnDemand.tsx"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

/**
 * The dynamic import keeps the assistant out of the code that is loaded up front; the Suspense
 * around its use below covers the wait.
 */
const AskAiPanel = screenOnDemand(
  async () => (await import("../../assistant/panel/AskAiPanel.tsx")).AskAiPanel,
)

export function AskAiToggleButton() {
  const store = useEditorScreenStore()
  const isOpen = useEditorScreen(model => model.askAiPanelOpen)
  return (
    <Tooltip text="Ask the AI assistant about this document">
      <Button
        size="small"
        icon={<Sparkles />}
        aria-pressed={isOpen}
        className="aria-pressed:border-accent aria-pressed:bg-accent-tint aria-pressed:text-accent"
        onClick={() => store.setState({ askAiPanelOpen: !isOpen })}
      >
        Ask AI
      </Button>
    </Tooltip>
  )
}

/** The assistant, beside the source that it is asked about. */
export function AskAiSidePanel() {
  const store = useEditorScreenStore()
  const { isOpen, width } = useEditorScreen(model => ({
    isOpen: model.askAiPanelOpen,
    width: model.askAiPanelWidth,
  }))
  // Whoever opens it wants to type; whoever comes back to this tab goes on where they were.
  const [wasOpen] = useState(isOpen)
  // This return has to stay below the hooks, which React needs in the same order on every render.
  // The component stays mounted while the panel is closed, and wasOpen keeps the value from its
  // first render.
  if (!isOpen) return null
  return (
    <>
      <Splitter
        label="Drag to resize"
        reversed
        size={width}
        min={280}
        max={800}
        onResize={askAiPanelWidth => store.setState({ askAiPanelWidth })}
        className="hidden md:block"
      />
      <div
        style={{ "--panel-width": `${width}px` }}
        className="flex min-h-0 w-full shrink-0 max-md:h-[70vh] max-md:border-t max-md:border-line md:w-(--panel-width) md:max-w-[calc(100%-22rem)]"
      >
        <Suspense>
          <AskAiPanel takesFocus={!wasOpen} />
        </Suspense>
      </div>
    </>
  )
}
