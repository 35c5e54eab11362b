/*
 * Shows the editing mode as a coloured label, with at most one control to change it, and offers an
 * owner a second button that decides whether members must work in drafts. syncModeControl derives
 * label, tone and control from the standing; the code here draws that answer and hands presses to
 * the callbacks. No mode is stored, so a switch moves once the caller passes new props.
 */
import { Lock, LockOpen } from "lucide-react"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { type EditingStanding, type SyncModeControl, syncModeControl } from "./syncModeControl.ts"

/**
 * Typed by tone, so a new tone does not compile until it has a class here.
 */
const inks: Readonly<Record<SyncModeControl["tone"], string>> = {
  amber: "text-warning",
  green: "text-success",
  gray: "text-muted",
}

/** Says whether edits are for everybody or for a private draft, and changes it. */
export function DraftModeToggle({
  isProjectShared,
  onToggleSyncMode,
  onSwitchToDraftMode,
  onToggleRequireDraftForMembers,
  ...standing
}: EditingStanding & {
  readonly isProjectShared: boolean
  readonly onToggleSyncMode: () => void
  readonly onSwitchToDraftMode: () => void
  /**
   * Without this callback the requirement cannot be changed here, and its button is left out even
   * for an owner.
   */
  readonly onToggleRequireDraftForMembers?: () => void
}) {
  // The rest of the props, everything but the four named above, is the standing and goes to
  // syncModeControl whole.
  const { isProjectOwner, requireDraftForMembers, syncMode } = standing
  const { label, tone, control } = syncModeControl(standing)
  // The live toggle is offered in both modes, so the control alone does not tell whether edits are
  // public. With "liveToggle" and syncMode "public" the switch is on and leads to the draft; with
  // another syncMode it is off and leads to Public.
  const isLive = control === "liveToggle" && syncMode === "public"
  // A control that matches none of the three branches leaves the label alone. The owner's button
  // appears in a shared project, and in an unshared one as long as drafts are required, so that a
  // requirement set earlier can still be lifted.
  return (
    <div className="flex shrink-0 items-center gap-1.5">
      <Tooltip
        text={
          isLive &&
          `Those who can open this project see your edits at once.${isProjectShared ? "" : " Now that is only you."}`
        }
      >
        <span className={classNames("text-sm font-medium whitespace-nowrap max-lg:sr-only", inks[tone])}>
          {label}
        </span>
      </Tooltip>
      {control === "switchToDraft" && (
        <Tooltip text="Start your private draft copy to make edits">
          <Button size="small" onClick={onSwitchToDraftMode}>
            Switch to Draft Mode
          </Button>
        </Tooltip>
      )}
      {control === "backToPublic" && (
        <ModeSwitch action="Switch back to Public view-only mode" isOn={false} onClick={onToggleSyncMode} />
      )}
      {control === "liveToggle" && (
        <ModeSwitch
          action={isLive ? "Switch to Draft Mode" : "View Public (draft preserved)"}
          isOn={isLive}
          onClick={onToggleSyncMode}
        />
      )}
      {isProjectOwner && (isProjectShared || requireDraftForMembers) && onToggleRequireDraftForMembers && (
        <Tooltip
          text={
            requireDraftForMembers
              ? "Members are locked to Draft Mode — click to allow public editing"
              : "Allow members to edit publicly — click to require Draft Mode for members"
          }
        >
          <Button
            look="quiet"
            size="small"
            icon={
              requireDraftForMembers ? <Lock aria-hidden /> : <LockOpen aria-hidden className="xl:hidden" />
            }
            className={classNames(requireDraftForMembers && "text-warning")}
            onClick={onToggleRequireDraftForMembers}
          >
            <span className="max-xl:sr-only">
              {requireDraftForMembers ? "Draft required" : "Allow public"}
            </span>
          </Button>
        </Tooltip>
      )}
    </div>
  )
}

/** Its name is what a press does; the words beside it say how it stands. */
function ModeSwitch({
  action,
  isOn,
  onClick,
}: {
  readonly action: string
  /**
   * Moves the knob and colours the track, no more; the way back from view-only passes a fixed
   * false.
   */
  readonly isOn: boolean
  readonly onClick: () => void
}) {
  // Forced colours replace the backgrounds, so the border and the ButtonText knob keep the switch
  // visible there.
  return (
    <Tooltip text={action}>
      <button
        type="button"
        aria-label={action}
        onClick={onClick}
        className="flex h-6 items-center rounded px-1 hover:bg-hover"
      >
        <span
          className={classNames(
            "flex h-3.5 w-6 items-center rounded-full px-0.5 forced-colors:border",
            isOn ? "justify-end bg-success" : "bg-faint",
          )}
        >
          <span className="size-2.5 rounded-full bg-surface forced-colors:bg-[ButtonText]" />
        </span>
      </button>
    </Tooltip>
  )
}
