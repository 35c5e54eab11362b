/*
 * Lets the user choose light, dark or automatic mode and customise five semantic colours for the
 * mode now showing. State and storage of the theme lie behind useTheme, so choices go to the
 * provider at once and the dialog needs no save button. The dialog itself remembers just the open
 * tab and, on the colours tab, whether the question about a full reset is showing. Confirming that
 * question resets the colours and closes the whole settings dialog.
 */
import { Check, Monitor, Moon, Sun } from "lucide-react"
import { useState } from "react"
import { type ThemeMode, useTheme } from "../core/theme/ThemeProvider.tsx"
import { colorComponents, type ThemeColors, toHex } from "../core/theme/themeColors.ts"
import { Badge } from "../ui/Badge.tsx"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Notice } from "../ui/Notice.tsx"
import { Tabs } from "../ui/Tabs.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { SimpleConfirmDialog } from "./SimpleConfirmDialog.tsx"

/**
 * The constant assertion keeps the mode values as literal types, which lets ModeChoice pass them
 * to a callback that expects a ThemeMode.
 */
const modes = [
  { mode: "light", label: "Light", description: "Always use light theme", Icon: Sun },
  { mode: "dark", label: "Dark", description: "Always use dark theme", Icon: Moon },
  { mode: "auto", label: "Auto", description: "Follow system settings", Icon: Monitor },
] as const

/**
 * Typing color as a key of ThemeColors makes the compiler reject a row for a colour that the theme
 * does not have. The same key reads the current value and names the entry to update.
 */
const colorRows: readonly { color: keyof ThemeColors; label: string; description: string }[] = [
  {
    color: "accent",
    label: "Accent",
    description: "Primary brand color (automatically adjusted for readability)",
  },
  { color: "success", label: "Success", description: "Success states and confirmations" },
  { color: "warning", label: "Warning", description: "Warning states and alerts" },
  { color: "error", label: "Error", description: "Error states and destructive actions" },
  { color: "info", label: "Info", description: "Informational messages" },
]

/**
 * The literal ids must match the state type in OpenDialog; a new tab needs its id there and a
 * branch in the panel, which otherwise falls through to the colours.
 */
const tabs = [
  { id: "mode", label: "Theme Mode" },
  { id: "colors", label: "Custom Colors" },
] as const

export const ThemeSettingsDialog = whileOpen(OpenDialog)

function OpenDialog({ onClose }: { readonly onClose: () => void }) {
  // Just the selected tab is mounted, so leaving the colours tab also discards its open question.
  // The colours themselves are kept by the provider.
  const [tab, setTab] = useState<"mode" | "colors">("mode")
  // The mode on screen, not the chosen setting: under Auto the footer still names dark or light,
  // which is the mode that colour edits go to.
  const { actualMode } = useTheme()
  return (
    <DialogFrame
      title="Theme Settings"
      subtitle="Customize your workspace appearance"
      onClose={onClose}
      flush
      footer={
        <>
          <span className="flex-1 text-sm text-muted">
            Currently customizing: {actualMode === "dark" ? "Dark" : "Light"} mode
          </span>
          <Button onClick={onClose}>Close</Button>
        </>
      }
    >
      <Tabs tabs={tabs} selected={tab} onSelect={setTab} label="Theme settings" />
      <div role="tabpanel" className="flex h-96 flex-col gap-3 overflow-y-auto px-4 py-3">
        {tab === "mode" ? <ModeTab /> : <ColorsTab onClose={onClose} />}
      </div>
    </DialogFrame>
  )
}

function ModeTab() {
  // theme.mode is the setting and may be "auto", while actualMode is what that comes to. With Auto
  // on a dark system, the Auto card is marked and the notice reports the dark theme.
  const { theme, actualMode, setThemeMode } = useTheme()
  return (
    <>
      <p className="text-muted">Choose your preferred theme mode. Auto mode follows your system settings.</p>
      <div role="radiogroup" aria-label="Theme mode" className="grid grid-cols-3 gap-2">
        {modes.map(choice => (
          <ModeChoice
            key={choice.mode}
            {...choice}
            isChosen={theme.mode === choice.mode}
            onChoose={setThemeMode}
          />
        ))}
      </div>
      <Notice title="Current Mode">
        {theme.mode === "auto"
          ? `Auto mode is currently showing ${actualMode} theme based on your system settings.`
          : `Using ${actualMode} theme.`}
      </Notice>
    </>
  )
}

/**
 * A card built around a real radio button that is hidden from sight only. The shared input name
 * gives the group its arrow keys, and because the label wraps the input, a click anywhere on the
 * card chooses the mode. The focus outline is drawn on the label, as the input itself cannot show
 * one.
 */
function ModeChoice({
  mode,
  label,
  description,
  Icon,
  isChosen,
  onChoose,
}: (typeof modes)[number] & { readonly isChosen: boolean; readonly onChoose: (mode: ThemeMode) => void }) {
  return (
    <label
      className={classNames(
        "relative flex flex-col items-center gap-1 rounded border px-2 py-4 text-center",
        "has-focus-visible:outline-2 has-focus-visible:outline-accent",
        isChosen ? "border-accent bg-accent-tint" : "border-line-strong hover:bg-hover",
      )}
    >
      <input
        type="radio"
        name="theme-mode"
        className="sr-only"
        // biome-ignore lint/a11y/noAutofocus: a group of choices is entered at the chosen one
        autoFocus={isChosen}
        checked={isChosen}
        onChange={() => onChoose(mode)}
      />
      {isChosen && <Check size={14} aria-hidden className="absolute top-2 right-2 text-accent" />}
      <Icon size={20} aria-hidden className={isChosen ? "text-accent" : "text-muted"} />
      <span className="font-medium">{label}</span>
      <span className="text-sm text-muted">{description}</span>
    </label>
  )
}

/**
 * Each row is a label around a swatch and a native colour input. That input accepts just the form
 * "#rrggbb", so the stored colour is taken apart and written as hex first; "rgb(250, 204, 21)"
 * corresponds to "#facc15". A change sends a patch with the one colour under its key.
 */
function ColorsTab({ onClose }: { readonly onClose: () => void }) {
  // The two resets differ in reach: resetToDefault clears the colours of the current mode and runs
  // without asking, while resetAllColors clears both modes and therefore goes through the
  // confirmation.
  const { theme, actualMode, updateColors, resetToDefault, resetAllColors } = useTheme()
  const [isAsking, setIsAsking] = useState(false)

  return (
    <>
      <div className="flex items-start gap-3">
        <div className="min-w-0 flex-1">
          <p>Customize semantic colors for the {actualMode} theme.</p>
          <p className="text-sm text-muted">
            Colors are automatically adjusted for optimal contrast and readability.
          </p>
        </div>
        <Button size="small" onClick={resetToDefault}>
          Reset
        </Button>
      </div>
      <ul className="divide-y divide-line rounded border border-line">
        {colorRows.map(({ color, label, description }) => (
          <li key={color}>
            <label className="flex items-center gap-3 px-3 py-2">
              <span
                aria-hidden
                className="size-5 shrink-0 rounded-sm border border-line-strong"
                style={{ background: theme.colors[color] }}
              />
              <span className="min-w-0 flex-1">
                <span className="flex items-center gap-1.5 font-medium">
                  {label}
                  {color === "accent" && <Badge tone="accent">Primary</Badge>}
                </span>
                <span className="block text-sm text-muted">{description}</span>
              </span>
              <input
                type="color"
                aria-label={`${label} color`}
                value={toHex(colorComponents(theme.colors[color]))}
                onChange={event => updateColors({ [color]: event.target.value })}
                className="h-7 w-10 shrink-0 cursor-pointer rounded-sm border border-line-strong bg-transparent p-0.5"
              />
            </label>
          </li>
        ))}
      </ul>
      <Notice title="Smart Color System">
        Colors are saved separately for light and dark modes. The accent color is automatically adjusted for
        optimal visibility.
      </Notice>
      <Button onClick={() => setIsAsking(true)} className="self-start">
        Reset All Customizations (Light & Dark)
      </Button>
      <SimpleConfirmDialog
        isOpen={isAsking}
        title="Reset All Customizations"
        message="Reset all color customizations for both light and dark modes?"
        confirmLabel="Reset All"
        danger
        onConfirm={() => {
          // This onClose belongs to the settings dialog and is not the one given to the
          // confirmation below, which merely takes the question away. Cancelling runs just that
          // one, so the user stays on the colours tab with the colours unchanged.
          resetAllColors()
          onClose()
        }}
        onClose={() => setIsAsking(false)}
      />
    </>
  )
}
