/*
 * Loads the share of one project when the dialog opens, creates it if there is none, and adds or
 * removes e-mail addresses. Requests that change the share run through one helper, which stores
 * the share from the answer or sets the error text, so the list shown is the server's and not a
 * local guess. A second helper marks the time in which work runs, and the form uses that to block
 * further input. Adding and removing do nothing until a share is there, so loading has to come
 * first.
 */
import { X } from "lucide-react"
import { useEffect, useEffectEvent, useState } from "react"
import type { ProjectShare as ShareAnswer } from "../../../protocol/routes/projects.ts"
import { apiClient } from "../../core/apiClient.ts"
import { readField } from "../../core/readField.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { IconButton } from "../../ui/IconButton.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Select } from "../../ui/Select.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { TextInput } from "../../ui/TextInput.tsx"

/**
 * The server wraps the share in an answer object; this is the inner part, while ShareAnswer names
 * the whole.
 */
type ProjectShare = ShareAnswer["share"]
type SharePermission = "view" | "edit"

interface ShareDialogProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  readonly projectId: string
}

const hints: Readonly<Record<SharePermission, string>> = {
  view: "Users can only view the file",
  edit: "Users can view and edit the file",
}

/** Gives people access to a project by their e-mail addresses, and takes it away. No menu opens it yet. */
export function ShareDialog(props: ShareDialogProps) {
  // Nothing of one project may be shown, or sent, for another.
  return <DialogOfProject key={props.projectId} {...props} />
}

/**
 * Keeps its state while closed, as only the drawing stops. On reopening, the share already known
 * stays visible while it is loaded again, because the spinner needs a busy state without a share.
 */
function DialogOfProject({ isOpen, onClose, projectId }: ShareDialogProps) {
  const { share, isBusy, error, addShareEmail, removeShareEmail } = useProjectShare(projectId, isOpen)
  const [email, setEmail] = useState("")
  const [permission, setPermission] = useState<SharePermission>("view")
  if (!isOpen) return null

  // Submitting the form ends here, so the conditions that disable the Add button are checked
  // again. The fields are reset only after success; a mistyped or refused address stays in place
  // to be corrected.
  const add = async () => {
    if (!email || isBusy || !(await addShareEmail(email, permission))) return
    setEmail("")
    setPermission("view")
  }
  const emails = share?.sharedWithEmails ?? []

  return (
    <DialogFrame
      title="Share File"
      onClose={onClose}
      onSubmit={() => void add()}
      footer={
        <Button look="primary" onClick={onClose}>
          Done
        </Button>
      }
    >
      {isBusy && !share ? (
        <Spinner className="mx-auto my-6 text-muted" />
      ) : (
        <>
          <section className="flex flex-col gap-1">
            <h3 className="text-sm font-medium text-muted">Share with specific people</h3>
            <div className="flex gap-2">
              <TextInput
                aria-label="Email address"
                placeholder="Enter email address"
                value={email}
                onChange={event => setEmail(event.target.value)}
              />
              <Select
                aria-label="Permission"
                className="w-28 shrink-0"
                value={permission}
                onChange={event => setPermission(event.target.value === "edit" ? "edit" : "view")}
              >
                <option value="view">Can View</option>
                <option value="edit">Can Edit</option>
              </Select>
              <Button type="submit" disabled={isBusy || !email}>
                Add
              </Button>
            </div>
            <p className="text-sm text-faint">{hints[permission]}</p>
          </section>
          {emails.length > 0 && (
            <section>
              <h3 className="text-sm font-medium text-muted">Shared with ({emails.length})</h3>
              <ul className="max-h-48 overflow-y-auto">
                {emails.map(address => (
                  <li key={address} className="flex h-7 items-center gap-1">
                    <span className="truncate">{address}</span>
                    <IconButton
                      size="small"
                      danger
                      label={`Remove access of ${address}`}
                      tooltip="Remove access"
                      icon={<X size={13} />}
                      disabled={isBusy}
                      onClick={() => void removeShareEmail(address)}
                    />
                  </li>
                ))}
              </ul>
            </section>
          )}
        </>
      )}
      {error && <Notice tone="error">{error}</Notice>}
    </DialogFrame>
  )
}

/** One at sign, and a dot somewhere behind it. */
const emailForm = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

/** The server keeps one record for each project; it is made when there is none. */
function useProjectShare(projectId: string, isOpen: boolean) {
  const [share, setShare] = useState<ProjectShare | null>(null)
  // Starts as true when the first render is already open, because the effect that loads runs only
  // after that render. Otherwise the form would flash up before the spinner. Without a project id
  // nothing is loaded, so it starts as false.
  const [isBusy, setBusy] = useState(isOpen && projectId !== "")
  const [error, setError] = useState("")

  /** Asks for the share as it is then; false when that fails. */
  async function ask(
    request: () => Promise<ShareAnswer>,
    { log, text, invalid }: FailureTexts,
  ): Promise<boolean> {
    setError("")
    try {
      const answer = await request()
      // Thrown inside the try on purpose: an answer without a share takes the same path as a
      // failed request, and this text becomes the reason shown.
      if (!answer?.share) throw new Error(invalid)
      setShare(answer.share)
      return true
    } catch (failure) {
      console.error(`[ShareDialog] ${log}`, failure)
      // Only creation gets the special text for status 500, and it is recognised by comparing
      // texts. The text of creating must therefore differ from those of adding and removing.
      const isServerFault = text === creating.text && readField(failure, "status") === 500
      setError(text + (isServerFault ? serverFault : reasonOf(failure)))
      return false
    }
  }

  // Clears the flag on success and failure and passes the outcome on. The flag is no counter, so
  // calls must not be nested: the inner one would clear it too early. That is why createShare
  // calls ask directly within loadShare.
  async function whileBusy<Result>(work: () => Promise<Result>): Promise<Result> {
    setBusy(true)
    return work().finally(() => setBusy(false))
  }

  // Reads the share and falls back to creating it. A failed creation inside the try does not reach
  // the catch and start a second one, since ask reports failure as false instead of rejecting.
  async function loadShare(): Promise<void> {
    const createShare = (reason: string) => {
      console.log(`[ShareDialog] ${reason}, creating new one`)
      const body = { projectId, permission: "view" } as const
      return ask(() => apiClient.request("POST /api/shares/create", { body }), creating)
    }
    setError("")
    try {
      const answer = await apiClient.request("GET /api/shares/project/{projectId}", { params: { projectId } })
      if (answer?.share) setShare(answer.share)
      else await createShare("No share found")
    } catch (failure) {
      const status = readField(failure, "status")
      // A status of 500 counts as missing as well. With one record for each project, creating then
      // brings back the existing share with its addresses.
      const isMissing = status === 404 || status === 500 || /not found/i.test(reasonOf(failure))
      if (isMissing) await createShare("Share not found or error occurred")
      else {
        console.error("[ShareDialog] Failed to fetch share data:", failure)
        setError(`Failed to load share data: ${reasonOf(failure)}`)
      }
    }
  }
  const onOpen = useEffectEvent(() => void whileBusy(loadShare))
  useEffect(() => {
    if (isOpen && projectId) onOpen()
  }, [isOpen, projectId])

  return {
    share,
    isBusy,
    error,

    async addShareEmail(email: string, permission: SharePermission): Promise<boolean> {
      if (!share) return false
      if (!emailForm.test(email)) {
        setError("Please enter a valid email address")
        return false
      }
      const body = { projectId, email, permission }
      return whileBusy(() => ask(() => apiClient.request("POST /api/shares/add-email", { body }), adding))
    },

    async removeShareEmail(email: string): Promise<void> {
      if (!share) return
      const body = { projectId, email }
      await whileBusy(() => ask(() => apiClient.request("POST /api/shares/remove-email", { body }), removing))
    },
  }
}

/**
 * The log text goes to the console. The other text is shown to the user with the reason joined
 * directly to it, so it has to end in a space.
 */
interface FailureTexts {
  readonly log: string
  readonly text: string
  /** The answer holds no share. */
  readonly invalid: string
}

const serverFault = "Server error: Please ensure backend services are running"
const creating: FailureTexts = {
  log: "Failed to create share:",
  text: "Failed to create share link: ",
  invalid: "Failed to create share: Invalid response",
}
const adding: FailureTexts = {
  log: "Failed to add email:",
  text: "Failed to add email access: ",
  invalid: "Failed to add email: Invalid response",
}
const removing: FailureTexts = {
  log: "Failed to remove email:",
  text: "Failed to remove email access: ",
  invalid: "Failed to remove email: Invalid response",
}

/**
 * Something thrown that is no Error, or an Error with an empty message, gives "Unknown error".
 */
function reasonOf(failure: unknown): string {
  return (failure instanceof Error && failure.message) || "Unknown error"
}
