/*
 * Asks for a name and a description and creates a workspace from them. Submitting validates both,
 * settles on a free name with up to two questions to the user, posts the result and hands the
 * created record to onCreated. The creating flag spans this whole chain, questions included, and
 * meanwhile locks the fields, the buttons and Escape. A refusal or failure leaves the typed text
 * in place.
 */
import { useState } from "react"
import type { WorkspaceRecord } from "../../../protocol/routes/workspaces.ts"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { validateDescription, validateWorkspaceName } from "../../core/inputValidation.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { DescriptionField } from "../DescriptionField.tsx"
import { LengthCounter } from "../LengthCounter.tsx"
import { findFreeName } from "./findFreeName.ts"

interface CreateWorkspaceDialogProps {
  readonly onClose: () => void
  /** Ends when the user is in the new workspace, or has been told why not. */
  readonly onCreated: (workspace: WorkspaceRecord) => Promise<void>
  /**
   * Resolves to whether the user agreed. settleName waits for it, so a promise that never settles
   * would keep the dialog locked.
   */
  readonly askToConfirm: (title: string, message: string, confirmText: string) => Promise<boolean>
}

export function CreateWorkspaceDialog({ onClose, onCreated, askToConfirm }: CreateWorkspaceDialogProps) {
  const [name, setName] = useState("")
  const [description, setDescription] = useState("")
  const [error, setError] = useState("")
  const [creating, setCreating] = useState(false)

  /** The name to create, which may differ from a taken one; undefined when the user stops here. */
  const settleName = async (typed: string): Promise<string | undefined> => {
    // A free name goes straight through, with no question asked.
    if (!(await isTaken(typed))) return typed
    const renames = await askToConfirm(
      "Workspace Already Exists",
      `A workspace named "${typed}" already exists. Would you like to create a workspace with a different name instead?`,
      "Rename",
    )
    if (!renames) return undefined
    const free = await findFreeName(typed, isTaken)
    // The field takes the free name before the second question, so a user who declines it finds
    // that name ready to edit or submit.
    setName(free)
    const isRight = await askToConfirm("Confirm New Name", `New workspace name will be: "${free}"`, "Create")
    return isRight ? free : undefined
  }

  const handleCreateWorkspace = async () => {
    if (creating) return
    // Both checks run, and the first failing one is reported: a bad name comes before a bad
    // description.
    const refused = [validateWorkspaceName(name), validateDescription(description)].find(
      check => !check.isValid,
    )
    if (refused) return setError(refused.error ?? "")
    setCreating(true)
    setError("")
    try {
      const newName = await settleName(name.trim())
      // The user has stopped at one of the questions. The finally block still runs and unlocks the
      // dialog, and no error is shown.
      if (newName === undefined) return
      console.log("[WorkspaceSelection] Creating a workspace")
      const { workspace } = await apiClient.request("POST /api/workspaces", {
        body: { name: newName, description: description.trim() },
      })
      // Awaited so that the dialog stays locked until onCreated has ended. A rejection from it
      // lands in the catch block like a failed request.
      if (workspace) await onCreated(workspace)
    } catch (failure) {
      setError(apiErrorText(failure, "Failed to create workspace"))
    } finally {
      setCreating(false)
    }
  }

  return (
    <DialogFrame
      title="Create New Workspace"
      width="small"
      closesOnBackdrop={false}
      closesOnEscape={!creating}
      hasCross={false}
      onClose={onClose}
      onSubmit={() => void handleCreateWorkspace()}
      footer={
        <>
          <Button disabled={creating} onClick={onClose}>
            Cancel
          </Button>
          <Button
            look="primary"
            type="submit"
            busy={creating}
            disabled={creating || !name.trim() || name.length >= 255}
          >
            {creating ? "Creating..." : "Create"}
          </Button>
        </>
      }
    >
      {error && <Notice tone="error">{error}</Notice>}
      <Field
        label="Workspace Name"
        required
        hint={<LengthCounter text={name} max={255} warnAbove={240} tellsMaximum />}
      >
        {field => (
          <TextInput
            {...field}
            autoFocus
            required
            maxLength={255}
            placeholder="My Ontology Workspace"
            disabled={creating}
            value={name}
            onChange={event => {
              setName(event.target.value)
              // The last refusal was about the old text, so it goes as soon as the name is edited.
              setError("")
            }}
          />
        )}
      </Field>
      <DescriptionField
        label="Description (Optional)"
        hint="Describe your workspace"
        placeholder="A workspace for my ontology projects..."
        disabled={creating}
        value={description}
        onChange={setDescription}
      />
    </DialogFrame>
  )
}

/**
 * Serves settleName directly and findFreeName as its test for candidates. When the first check
 * fails, the rejection passes through settleName to handleCreateWorkspace, so nothing is posted on
 * an unanswered check.
 */
async function isTaken(name: string): Promise<boolean> {
  const { exists } = await apiClient.request("GET /api/workspaces/check", { query: { name } })
  return exists
}
