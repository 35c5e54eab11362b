/*
 * Shows one of three things: a notice about the request that is already open, the form for a new
 * one, or the button that opens this form. The parent holds the typed text, and whether that text
 * exists is what tells an open form from a closed one. Submitting posts the trimmed text, then
 * clears it and reports to the parent.
 */
import { GitPullRequestArrow } from "lucide-react"
import type { DraftPullRequest } from "../../../protocol/routes/pullRequests.ts"
import { apiClient } from "../../core/apiClient.ts"
import { countOf } from "../../core/countOf.ts"
import { useSubmission } from "../../editing/useSubmission.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { TextArea } from "../../ui/TextArea.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { Tooltip } from "../../ui/Tooltip.tsx"
import type { PullRequestDesk } from "./PullRequestCard.tsx"
import { isUpdatable } from "./pullRequestTexts.ts"

/**
 * Kept as typed, spaces included; trimming happens only when the form is sent.
 */
export interface NewPullRequest {
  readonly title: string
  readonly description: string
}

/** Asks for a review of the user's draft, once for each time that it is answered. */
export function RaisePullRequest({
  desk,
  ownRequest,
  draftCount,
  typed,
  onType,
  onRaised,
}: {
  readonly desk: PullRequestDesk
  /** The one that waits for its review. */
  readonly ownRequest: DraftPullRequest | undefined
  readonly draftCount: number
  /** Undefined while the form is closed. */
  readonly typed: NewPullRequest | undefined
  readonly onType: (typed: NewPullRequest | undefined) => void
  readonly onRaised: () => void
}) {
  // Comes before the check of the typed text, so an open request replaces even a half-filled form.
  if (ownRequest) return <OpenRequestNotice request={ownRequest} desk={desk} />
  // A form just opened holds two empty strings, but the object around them is truthy, so it counts
  // as open.
  if (typed)
    return (
      <RaiseForm
        desk={desk}
        {...{ draftCount, typed, onType }}
        onRaised={() => {
          // Clearing the text is what closes the form. It happens only after the request has
          // succeeded, so a failed one keeps what was typed.
          onType(undefined)
          onRaised()
        }}
      />
    )
  // With no draft changes the tooltip gives the reason why the button is off; otherwise it tells
  // how many changes the request would take along.
  const hint =
    draftCount === 0
      ? "Make draft changes before raising a PR"
      : `Raise a PR with ${countOf(draftCount, "draft change")}`
  return (
    <Tooltip text={hint}>
      <Button
        look="primary"
        // A disabled button could not say why.
        aria-disabled={draftCount === 0}
        icon={<GitPullRequestArrow />}
        onClick={() => onType({ title: "", description: "" })}
      >
        Raise Pull Request
        {draftCount > 0 && <Badge className="bg-on-accent/20! text-on-accent!">{draftCount}</Badge>}
      </Button>
    </Tooltip>
  )
}

/**
 * Offers the update only where isUpdatable allows it. The sentence about differences appears when
 * the draft has changed or a copy is needed, and its wording depends on whether the request has a
 * snapshot.
 */
function OpenRequestNotice({
  request,
  desk,
}: {
  readonly request: DraftPullRequest
  readonly desk: PullRequestDesk
}) {
  // The default applies only when the count is undefined; a 0 stays 0 and selects the text about a
  // draft without changes. With a changeCount of 3 and no current count, the notice reads "(3 in
  // the PR, more in your draft now)".
  const { title, draftChanged, needsCopy, snapshotKey, changeCount, currentChangeCount = "more" } = request
  return (
    <Notice
      actions={
        isUpdatable(request) && (
          <Button size="small" aria-disabled={desk.isBusy} onClick={() => desk.updatePullRequest(request)}>
            Update this PR to my current draft
          </Button>
        )
      }
    >
      You have an open pull request: <b>{title}</b>. Wait for it to be reviewed before raising another.
      {(draftChanged || needsCopy) &&
        (snapshotKey
          ? ` ${currentChangeCount === 0 ? "Your draft has no changes any more" : "Your draft has changes that are not in it"} (${changeCount} in the PR, ${currentChangeCount} in your draft now).`
          : " This PR has no saved copy yet, so approving it would publish your whole draft as it is then.")}
    </Notice>
  )
}

function RaiseForm({
  desk: { projectId, userId, username },
  draftCount,
  typed: { title, description },
  onType,
  onRaised,
}: {
  readonly desk: PullRequestDesk
  readonly draftCount: number
  readonly typed: NewPullRequest
  /**
   * Each keystroke hands over both fields, because the parent stores them as one object; passing
   * only the edited one would lose the other. Undefined closes the form.
   */
  readonly onType: (typed: NewPullRequest | undefined) => void
  readonly onRaised: () => void
}) {
  // The callback is empty because raisePullRequest calls onRaised itself; passing onRaised here as
  // well would report the same request twice.
  const { isRunning, failure, submit } = useSubmission(
    () => {},
    "Pull Request Not Raised",
    "Failed to raise pull request",
  )
  // Fields that are blank after trimming are left out: a title of "  " is not sent, while " Soup "
  // goes out as "Soup". When the request fails, the error skips onRaised and its text appears
  // under the description.
  const raisePullRequest = async () => {
    await apiClient.request("POST /api/ontology/{shared}/draft-prs", {
      params: { shared: projectId },
      body: {
        userId,
        username,
        ...(title.trim() && { title: title.trim() }),
        ...(description.trim() && { description: description.trim() }),
      },
    })
    // Also when the list has told of it before, and this form is gone.
    onRaised()
  }

  // The default title is only shown, never sent: with a blank title the body has no title field,
  // and the username beside it is what names the author.
  const placeholder = `Title (default: Draft changes by ${username})`
  return (
    <form
      noValidate
      className="flex flex-col gap-2 rounded border border-line p-2"
      onSubmit={event => {
        // Without this the browser would submit the form itself and load a page, which drops the
        // state of the running app.
        event.preventDefault()
        submit(raisePullRequest)
      }}
    >
      <Field label="Title" hidesLabel>
        {attributes => (
          <TextInput
            {...attributes}
            autoFocus
            maxLength={200}
            placeholder={placeholder}
            value={title}
            onChange={({ target }) => onType({ title: target.value, description })}
          />
        )}
      </Field>
      <Field label="Description" hidesLabel error={failure ?? undefined}>
        {attributes => (
          <TextArea
            {...attributes}
            rows={3}
            maxLength={2000}
            placeholder="Description (optional)"
            value={description}
            onChange={({ target }) => onType({ title, description: target.value })}
          />
        )}
      </Field>
      <div className="flex gap-2">
        <Button type="submit" look="primary" busy={isRunning}>
          {isRunning ? "Submitting…" : `Submit PR (${countOf(draftCount, "change")})`}
        </Button>
        <Button onClick={() => onType(undefined)}>Cancel</Button>
      </div>
    </form>
  )
}
