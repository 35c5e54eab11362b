/*
 * Deletes the signed-in account in up to two dialogs: one lists what the account owns and lets the
 * user hand shared items to another member, the other asks for a final yes. The list is fetched
 * anew at each press of the section's button. The step decides which dialog is open, and the
 * chosen receivers become the transfers sent with the deletion. Success ends in onLogout, failure
 * in a message to the parent.
 */
import { useState } from "react"
import type {
  DeletionImpact,
  DeletionResolution,
  OtherMember,
  ThingsOfOthers,
} from "../../../protocol/routes/accounts.ts"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { countOf } from "../../core/countOf.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Select } from "../../ui/Select.tsx"
import { ConfirmModal } from "../ConfirmModal.tsx"
import { thingsOfOthers } from "../thingsOfOthers.ts"
import { keepSessionOn401, sessionFailureText } from "./keepSessionOn401.ts"
import { type SettingsActions, SettingsSection } from "./SettingsSection.tsx"

/** A workspace or project that goes with the account, unless somebody else gets it. */
interface OwnedItem {
  readonly type: DeletionResolution["type"]
  readonly id: string
  readonly name: string
  /**
   * Empty when nobody else is a member, so its length alone decides between a plain badge and a
   * choice of receiver.
   */
  readonly otherMembers: readonly OtherMember[]
  readonly ofOthers?: ThingsOfOthers
}

/**
 * Value of the option that transfers to nobody. ImpactRow turns it into an empty receiver, so it
 * gets neither into the receivers nor into the request.
 */
const confirmation = "DELETE"

export function AccountDeletion({ onMessage, onLogout }: SettingsActions) {
  const [items, setItems] = useState<readonly OwnedItem[]>([])
  /** Who gets an item, by its id. */
  const [receivers, setReceivers] = useState<Readonly<Record<string, string>>>({})
  const [step, setStep] = useState<"closed" | "impact" | "confirmation">("closed")
  const [isBusy, setIsBusy] = useState(false)

  const loadDeletionImpact = async () => {
    setIsBusy(true)
    try {
      const owned = itemsIn(await apiClient.request("GET /api/auth/account/deletion-impact"))
      setItems(owned)
      // Choices made against an earlier list are dropped, so an id that is no longer listed can't
      // linger.
      setReceivers({})
      // With nothing owned there is nothing to decide, so the list is skipped.
      setStep(owned.length > 0 ? "impact" : "confirmation")
    } catch (error) {
      // The step stays closed here, so the confirmation can't be reached without a loaded list.
      onMessage({ type: "error", text: apiErrorText(error, "Failed to check what will be deleted") })
    } finally {
      setIsBusy(false)
    }
  }

  const deleteAccount = async () => {
    // The question closes before the request starts. Progress shows on the section's own button,
    // which stays disabled until the request has settled.
    setStep("closed")
    setIsBusy(true)
    // Items without a receiver are left out instead of getting an action of their own. If
    // workspace w1 goes to mia and project p1 to nobody, the list holds one entry, the transfer of
    // w1.
    const resolutions = items.flatMap(({ type, id }): DeletionResolution[] => {
      const transferToUserId = receivers[id]
      return transferToUserId ? [{ type, id, action: "TRANSFER", transferToUserId }] : []
    })
    try {
      // Meanwhile the client's handler for a 401 only logs, so a refusal ends as a message from
      // the catch below and not as a sign-out.
      await keepSessionOn401("delete-account", () =>
        apiClient.request("POST /api/auth/account/delete", { body: { resolutions } }),
      )
      onLogout()
    } catch (error) {
      onMessage({ type: "error", text: sessionFailureText(error, "Failed to delete account") })
    } finally {
      setIsBusy(false)
    }
  }

  return (
    <SettingsSection
      title="Danger Zone"
      text="Permanently delete your account and all data you solely own. This cannot be undone."
    >
      <Button
        look="danger"
        className="self-start"
        busy={isBusy}
        disabled={isBusy}
        onClick={() => void loadDeletionImpact()}
      >
        Delete Account
      </Button>
      {step === "impact" && (
        <DialogFrame
          title="This is what deleting your account removes"
          onClose={() => setStep("closed")}
          footer={
            <>
              <Button onClick={() => setStep("closed")}>Cancel</Button>
              <Button look="danger" onClick={() => setStep("confirmation")}>
                Continue
              </Button>
            </>
          }
        >
          <p className="text-muted">
            Everything below that you solely own is deleted permanently and immediately — there's no undo. For
            anything other people still have access to, choose to transfer ownership or delete it anyway.
          </p>
          <ul className="flex flex-col gap-2">
            {items.map(item => (
              <ImpactRow
                key={item.id}
                item={item}
                receiver={receivers[item.id] ?? ""}
                onReceiver={userId => setReceivers({ ...receivers, [item.id]: userId })}
              />
            ))}
          </ul>
        </DialogFrame>
      )}
      <ConfirmModal
        isOpen={step === "confirmation"}
        title="Delete Account"
        message="This will permanently delete your account and any projects or workspaces you solely own. This cannot be undone."
        confirmText="Delete Account"
        type="danger"
        onConfirm={() => void deleteAccount()}
        onCancel={() => setStep("closed")}
      />
    </SettingsSection>
  )
}

/**
 * Shows one owned item. It keeps no state: the choice lives in the parent, where an empty receiver
 * means that nobody gets the item, and the select then shows its delete option. The text about
 * things of others disappears once a receiver is chosen.
 */
function ImpactRow({
  item: { type, name, otherMembers, ofOthers },
  receiver,
  onReceiver,
}: {
  readonly item: OwnedItem
  readonly receiver: string
  readonly onReceiver: (userId: string) => void
}) {
  const title = `${type === "workspace" ? "Workspace" : "Project"}: ${name}`
  const count = otherMembers.length
  return (
    <li className="flex flex-col gap-2 rounded border border-line px-3 py-2">
      <div className="flex items-center justify-between gap-3">
        <span className="min-w-0 font-medium wrap-break-word">{title}</span>
        {count > 0 ? (
          <Badge tone="warning">{countOf(count, "other member")}</Badge>
        ) : (
          <Badge tone="error">Will be deleted</Badge>
        )}
      </div>
      {count > 0 && (
        <Select
          aria-label={title}
          value={receiver || confirmation}
          onChange={({ target: { value } }) => onReceiver(value === confirmation ? "" : value)}
        >
          <option value={confirmation}>Delete anyway (removes everyone's access)</option>
          {otherMembers.map(({ userId, username, email }) => (
            <option key={userId} value={userId}>
              {`Transfer to ${username} (${email})`}
            </option>
          ))}
        </Select>
      )}
      {ofOthers && !receiver && <p className="text-muted">{thingsOfOthers(ofOthers)}</p>}
    </li>
  )
}

/**
 * Merges both kinds into one list, workspaces first, and gives the entries a common type and id. A
 * missing list counts as empty. Members are kept only if hasOtherMembers is set, so without that
 * flag the row offers no transfer.
 */
function itemsIn({ workspaces = [], projects = [] }: Partial<DeletionImpact>): readonly OwnedItem[] {
  return [
    ...workspaces.map(item => ({ ...item, type: "workspace" as const, id: item.workspaceId })),
    ...projects.map(item => ({ ...item, type: "project" as const, id: item.projectId })),
  ].map(item => ({ ...item, otherMembers: item.hasOtherMembers ? item.otherMembers : [] }))
}
