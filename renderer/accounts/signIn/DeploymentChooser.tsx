/*
 * Asks which kind of server to work with and passes the answer up once the user confirms it. The
 * cards are drawn from one constant list, and a click on a card only marks it. The button below
 * stays disabled until a card is marked; pressing it locks the button and, after a short delay,
 * calls `onSelect` with the type of the marked card.
 */
import { Check, Cloud, Server } from "lucide-react"
import { useState } from "react"
import type { DeploymentType } from "../../core/apiAddress.ts"
import { ReportIssueButton } from "../../help/ReportIssueButton.tsx"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { ScreenTitle } from "../../ui/ScreenTitle.tsx"

interface DeploymentChoice {
  readonly type: DeploymentType
  readonly title: string
  readonly text: string
  readonly points: readonly string[]
  readonly Icon: typeof Cloud
  /**
   * Text colour of the card's icon and of the check marks before its points, whether it is chosen
   * or not.
   */
  readonly ink: string
  /**
   * Takes the place of the neutral border while the card is chosen, so the two border colours
   * never compete.
   */
  readonly chosenLook: string
  readonly tick: string
}

/**
 * The cards appear in this order. `type` is the React key, so each type may stand here once.
 */
const choices: readonly DeploymentChoice[] = [
  {
    type: "self-hosted",
    title: "Self-Hosted",
    text: "Connect to your local Kelvarin Studio instance",
    points: ["Full data control", "No internet required", "localhost:80"],
    Icon: Server,
    ink: "text-notable",
    chosenLook: "border-notable ring-1 ring-notable",
    tick: "bg-notable text-surface",
  },
  {
    type: "cloud",
    title: "Cloud",
    text: "Connect to hosted Kelvarin Studio on AWS",
    points: ["Access anywhere", "High availability", "AWS EC2"],
    Icon: Cloud,
    ink: "text-info",
    chosenLook: "border-info ring-1 ring-info",
    tick: "bg-info text-on-info",
  },
]

/** The page that asks which server to work with. */
export function DeploymentChooser({ onSelect }: { readonly onSelect: (type: DeploymentType) => void }) {
  // Holds the very object from `choices`, because the cards are compared with `===`; a copy with
  // equal fields would leave every card unmarked.
  const [chosen, setChosen] = useState<DeploymentChoice | null>(null)
  const [isConnecting, setIsConnecting] = useState(false)

  const connect = () => {
    // The button is disabled without a choice; the check also lets the compiler treat `chosen` as
    // set inside the timer's callback.
    if (!chosen) return
    // Nothing here sets this back, so the button stays locked for as long as the page is mounted.
    setIsConnecting(true)
    // For these 300 ms the button reads "Connecting...". The callback uses the choice as it was
    // when the button was pressed.
    setTimeout(() => onSelect(chosen.type), 300)
  }

  return (
    <main className="flex h-full flex-col items-center overflow-y-auto p-6">
      <div className="my-auto flex w-full max-w-2xl flex-col items-center gap-6">
        <div className="text-center">
          <ScreenTitle className="text-xl">Choose Your Deployment Environment</ScreenTitle>
          <p className="text-muted">Select the environment you want to work with</p>
        </div>
        <div role="radiogroup" aria-label="Deployment" className="grid w-full gap-4 sm:grid-cols-2">
          {choices.map(choice => (
            <ChoiceCard
              key={choice.type}
              choice={choice}
              isChosen={choice === chosen}
              onChoose={() => setChosen(choice)}
            />
          ))}
        </div>
        <div className="flex flex-col items-center gap-2">
          <Button look="primary" size="large" disabled={!chosen || isConnecting} onClick={connect}>
            {isConnecting
              ? "Connecting..."
              : chosen
                ? `Continue with ${chosen.title}`
                : "Select a deployment option"}
          </Button>
          <p className="text-sm text-faint">You can change this later in settings</p>
        </div>
      </div>
      <ReportIssueButton />
    </main>
  )
}

/**
 * Keeps no state: it reports a click and is told whether it is chosen. That shows in three ways
 * that have to agree: `aria-checked` for screen readers, the border, and the tick in the corner.
 */
function ChoiceCard({
  choice: { title, text, points, Icon, ink, chosenLook, tick },
  isChosen,
  onChoose,
}: {
  readonly choice: DeploymentChoice
  readonly isChosen: boolean
  readonly onChoose: () => void
}) {
  return (
    <button
      type="button"
      role="radio"
      aria-checked={isChosen}
      onClick={onChoose}
      className={classNames(
        "relative flex flex-col gap-2 rounded-lg border bg-surface p-5 text-left",
        isChosen ? chosenLook : "border-line hover:border-line-strong",
      )}
    >
      <Icon size={22} aria-hidden className={ink} />
      <span className="text-lg font-semibold">{title}</span>
      <span className="text-muted">{text}</span>
      <span className="mt-1 flex flex-col gap-1">
        {points.map(point => (
          <span key={point} className="flex items-center gap-2">
            <Check size={14} aria-hidden className={ink} />
            {point}
          </span>
        ))}
      </span>
      {isChosen && (
        <span className={classNames("absolute top-3 right-3 flex rounded-full p-1", tick)}>
          <Check size={12} aria-hidden />
        </span>
      )}
    </button>
  )
}
