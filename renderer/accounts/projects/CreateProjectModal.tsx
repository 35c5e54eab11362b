/*
 * Shows the dialog for a new project and carries out its creation. Submitting runs local checks
 * first, then asks the server whether the name is taken, then posts the project; a refusal at any
 * of these steps ends as a notice above the fields. Each attempt has its own abort signal, which
 * closing the dialog trips, and the code looks at it after each server answer to decide whether
 * the result still counts. On success the typed text is cleared before the parent is told and the
 * dialog closes.
 */
import { useEffect, useRef, useState } from "react"
import { useAuth } from "../../core/AuthContext.tsx"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { validateDescription, validateProjectName } from "../../core/inputValidation.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { DescriptionField } from "../DescriptionField.tsx"
import { LengthCounter } from "../LengthCounter.tsx"
import { ProjectShareSelector } from "./ProjectShareSelector.tsx"
import { defaultShareSelection } from "./projectSharing.ts"

interface CreateProjectModalProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  /** Called after a project was created. */
  readonly onSuccess: () => void
}

export function CreateProjectModal({ isOpen, onClose, onSuccess }: CreateProjectModalProps) {
  const { user } = useAuth()
  const [name, setName] = useState("")
  const [description, setDescription] = useState("")
  // Holds both the chosen kind of sharing and the chosen members, so a reset replaces the two
  // together.
  const [selection, setSelection] = useState(defaultShareSelection)
  /** A new record for every refusal, so that the same one shows again. */
  const [error, setError] = useState<{ readonly reason: string } | null>(null)
  const errorPlace = useRef<HTMLDivElement>(null)
  const [isCreating, setIsCreating] = useState(false)
  /** Ends when the dialog is closed, whatever the server answers later. */
  const attempt = useRef<AbortController | null>(null)
  // The desktop app has no sharing: this hides the selector, skips the member check and makes
  // create() send the default selection.
  const isShareable = !isDesktopApp()
  // An empty id counts as missing. The desktop app then falls back to a fixed local id, while
  // elsewhere the value stays undefined and refusal() stops the attempt.
  const workspaceId = user?.workspaceId || (isShareable ? undefined : "desktop-workspace-local")

  // What was typed survives closing; with whom to share is asked anew.
  useEffect(() => {
    if (isOpen) return
    // The signal is not handed to the requests, so they run on; aborting tells create() to discard
    // what they bring. The busy state has to be reset here because an aborted attempt leaves it
    // alone.
    attempt.current?.abort()
    setIsCreating(false)
    setSelection(defaultShareSelection)
    setError(null)
  }, [isOpen])

  // It stands above the fields, and the list of members may be long.
  useEffect(() => {
    if (error) errorPlace.current?.scrollIntoView({ block: "nearest" })
  }, [error])

  // Gives the first reason not to create the project, or undefined when there is none. The order
  // matters: workspace, name, description, then sharing.
  const refusal = (): string | undefined => {
    if (!workspaceId) return "No workspace selected. Please select a workspace before creating a project."
    // Both checks run, but find() stops at the first failure, so a bad name is reported before a
    // bad description.
    const refused = [validateProjectName(name), validateDescription(description)].find(
      check => !check.isValid,
    )
    if (refused) return refused.error
    if (isShareable && selection.shareWith === "specific" && selection.members.length === 0) {
      return "Please select at least one member to share with, or choose a different sharing option."
    }
  }

  const create = async () => {
    // The form can be submitted by other means than the disabled button, so a second run is
    // stopped here too.
    if (isCreating) return
    const reason = refusal()
    // Also removes the notice of an earlier attempt once the local checks pass.
    setError(reason ? { reason } : null)
    if (reason) return
    setIsCreating(true)
    attempt.current = new AbortController()
    // Taken out of the ref because a reopened dialog may put a new controller there while this
    // attempt is still waiting.
    const { signal } = attempt.current
    try {
      const trimmedName = name.trim()
      const isTaken = await isNameTaken(trimmedName, workspaceId)
      // Closed during the name check: nothing has been created yet, so there is nothing to undo.
      if (signal.aborted) return
      if (isTaken) {
        const reason = `A project named "${trimmedName}" already exists in this workspace. Please try a different name.`
        // The return still passes through finally, which makes the button usable again.
        return setError({ reason })
      }
      // In the request, "none" becomes null, and memberAccess is left out when the list of members
      // is empty.
      const { shareWith, members } = isShareable ? selection : defaultShareSelection
      const { project } = await apiClient.request("POST /api/projects", {
        body: {
          workspaceId,
          name: trimmedName,
          description: description.trim(),
          shareWith: shareWith === "none" ? null : shareWith,
          ...(members.length > 0 && { memberAccess: members }),
        },
      })
      // Closed while the project was being created: it exists by now and is deleted again. The
      // await keeps a failed deletion inside this try, where catch drops it silently.
      if (signal.aborted) return await takeBack(project.projectId)
      setName("")
      setDescription("")
      onSuccess()
      onClose()
    } catch (failure) {
      if (signal.aborted) return
      setError({ reason: apiErrorText(failure, "Failed to create project. Please try again.") })
    } finally {
      // After an abort the busy state may already belong to a newer attempt, so this one must not
      // clear it.
      if (!signal.aborted) setIsCreating(false)
    }
  }

  // Returns after all hooks, as React requires. The component stays mounted while closed, which is
  // how the typed name and description survive.
  if (!isOpen) return null
  return (
    <DialogFrame
      title="Create New Project"
      onClose={onClose}
      onSubmit={() => void create()}
      closesOnBackdrop={false}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button look="primary" type="submit" busy={isCreating} disabled={isCreating}>
            {isCreating ? "Creating..." : "Create Project"}
          </Button>
        </>
      }
    >
      {error && (
        <div ref={errorPlace}>
          <Notice tone="error">{error.reason}</Notice>
        </div>
      )}
      <Field label="Project Name" required hint={<LengthCounter text={name} max={255} />}>
        {field => (
          <TextInput
            {...field}
            autoFocus
            required
            maxLength={255}
            placeholder="Enter project name"
            value={name}
            onChange={event => {
              setName(event.target.value)
              // Editing the name removes the notice whatever it was about; the checks run again on
              // the next submit.
              setError(null)
            }}
          />
        )}
      </Field>
      <DescriptionField
        label="Description"
        hint="Describe your project (optional)"
        placeholder="Enter project description"
        value={description}
        onChange={setDescription}
      />
      {isShareable && (
        <fieldset className="flex flex-col gap-2">
          <legend className="mb-1.5 text-sm font-medium text-muted">Share with</legend>
          <ProjectShareSelector
            workspaceId={workspaceId}
            currentUser={user}
            autoIncludePrivileged
            selection={selection}
            onSelectionChange={setSelection}
            noneDescription="Start with a project only you can open"
            allDescriptionSuffix=". People who join the workspace later are added as Viewers too."
          />
        </fieldset>
      )}
    </DialogFrame>
  )
}

/** The user has cancelled while the server was creating the project. */
async function takeBack(projectId: string): Promise<void> {
  await apiClient.request("DELETE /api/projects/{projectId}", { params: { projectId } })
}

/**
 * A failed request throws into create(), so no project is posted without an answer to this
 * question.
 */
async function isNameTaken(name: string, workspaceId: string | undefined): Promise<boolean> {
  const { exists } = await apiClient.request("GET /api/projects/check", { query: { name, workspaceId } })
  return exists
}
