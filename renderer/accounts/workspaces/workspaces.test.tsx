/*
 * Tests workspace selection, the dashboard's member list and invitations through the rendered
 * screens, with a test server in place of the real one. Each test gives the server its answers,
 * acts as a user would by button names and labels, and then checks the screen, the callbacks or
 * the requests sent. `findFreeName` is the exception and is called directly.
 */
import { render, screen, waitFor, within } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest"
import { AuthProvider } from "../../core/AuthContext.tsx"
import { ApiError } from "../../core/apiClient.ts"
import { ProjectDashboard } from "../projects/ProjectDashboard.tsx"
import { inBrowser, refuse, type TestServer, testServer } from "../testServer.ts"
import { TestSession } from "../testSession.tsx"
import { findFreeName } from "./findFreeName.ts"
import { InviteAcceptPage } from "./InviteAcceptPage.tsx"
import { InviteWorkspaceMemberModal } from "./InviteWorkspaceMemberModal.tsx"
import { WorkspaceSelection } from "./WorkspaceSelection.tsx"

let server: TestServer

/**
 * Serves twice: as the server's answer to selecting `w1`, and as what the callbacks are expected
 * to receive.
 */
const grant = { jwt: "T", workspaceId: "w1", workspaceName: "Lab", role: "MEMBER" }

beforeEach(() => {
  // The hooks log their progress and failures, and several tests provoke failures on purpose;
  // silencing keeps the test output readable.
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  // A new server for every test, so recorded requests and changed answers do not carry over. Tests
  // add or replace answers with `server.answer`.
  server = testServer({ "GET /api/maintenance/status": {}, "POST /api/workspaces/w1/select": grant })
})

afterEach(() => vi.restoreAllMocks())

/**
 * `findByRole` waits for the button, so a click may follow directly on an action that still has to
 * load something.
 */
const click = async (name: string) => userEvent.click(await screen.findByRole("button", { name }))

describe("the choice of a workspace", () => {
  const workspace = (name: string) => ({
    workspaceId: "w1",
    name,
    memberCount: 1,
    members: [{ userId: "ana", email: "ana@lab.org", role: "OWNER", status: "ACTIVE" }],
  })
  // Shared by the tests of this group, which is why `openSelection` clears its calls.
  const onWorkspaceSelected = vi.fn()

  function openSelection(workspaces: readonly object[]) {
    inBrowser({ workspaceId: undefined })
    onWorkspaceSelected.mockClear()
    // Set before rendering, because the list is requested as soon as the screen appears.
    server.answer({ "GET /api/workspaces": { workspaces } })
    render(
      <AuthProvider>
        <WorkspaceSelection username="ana" onWorkspaceSelected={onWorkspaceSelected} onLogout={vi.fn()} />
      </AuthProvider>,
    )
  }

  test("a taken name becomes the next free one, and the new workspace is entered", async () => {
    // Two names are taken, so the search has to go past its first candidate: "Lab" is refused,
    // "Lab (2)" is taken and "Lab (3)" is free.
    const taken = ["Lab", "Lab (2)"]
    openSelection([])
    // The check reads the asked name out of the query string, so each candidate gets its own
    // answer.
    server.answer({
      "GET /api/workspaces/check": ({ url }: { url: string }) => ({
        exists: taken.includes(new URLSearchParams(url.split("?")[1]).get("name") ?? ""),
      }),
      "POST /api/workspaces": { workspace: workspace("Lab (3)") },
    })
    await click("Create Your First Workspace")
    // The spaces around the name must be gone by the time it is checked; otherwise " Lab " would
    // not count as taken and no renaming would be offered.
    await userEvent.type(screen.getByPlaceholderText("My Ontology Workspace"), " Lab ")
    await click("Create")
    await click("Rename")
    const question = await screen.findByRole("alertdialog", { name: "Confirm New Name" })
    expect(question.textContent).toContain('New workspace name will be: "Lab (3)"')
    await userEvent.click(within(question).getByRole("button", { name: "Create" }))
    // The created workspace has the id `w1`, so entering it uses the selection answer set up
    // before every test.
    await waitFor(() => expect(onWorkspaceSelected).toHaveBeenCalledExactlyOnceWith(grant))
    expect(server.bodyOf("POST /api/workspaces")).toEqual({ name: "Lab (3)", description: "" })
  })

  test("the search for a free name ends", async () => {
    const isTaken = vi.fn(async () => true)
    await expect(findFreeName("Lab", isTaken)).rejects.toThrow("choose another one")
    // The numbers 2 to 101 are tried, which makes exactly 100 questions.
    expect(isTaken).toHaveBeenCalledTimes(100)
    // 252 characters and " (2)" make 256, over the limit of 254, so the search stops before
    // asking.
    await expect(findFreeName("x".repeat(252), isTaken)).rejects.toThrow("choose another one")
    // Still 100: the call with the long name added none.
    expect(isTaken).toHaveBeenCalledTimes(100)
  })

  test("somebody who is only invited is asked for an answer, without an error", async () => {
    openSelection([workspace("Lab")])
    // Has no `workspaceId`, so the hook must fall back to the id of the clicked workspace.
    const refusal = {
      requiresInvitationAcceptance: true,
      workspaceName: "Lab",
      invitationToken: "I",
      error: "Only invited",
    }
    server.answer({
      "POST /api/workspaces/w1/select": () => {
        // Thrown with the refusal as its data, which is where `handleSelectWorkspace` looks first.
        throw new ApiError("Only invited", 403, refusal)
      },
      "POST /api/invitations/accept/I": refuse(404, "Cancelled meanwhile"),
    })
    await click("Lab")
    await screen.findByRole("dialog", { name: "Workspace Invitation" })
    // The error text inside the refusal must not appear next to the question.
    expect(screen.queryByRole("alert")).toBeNull()
    await click("Accept")
    await screen.findByText("Cancelled meanwhile")
    // A failed acceptance closes the dialog too; the reason is left on the screen behind it.
    expect(screen.queryByRole("dialog")).toBeNull()
  })

  test("without a token nobody leaves the screen; a failed deletion is told in its dialog", async () => {
    openSelection([workspace("Lab")])
    // An empty answer to the selection is a success without a token, a case apart from a refused
    // request.
    server.answer({ "POST /api/workspaces/w1/select": {}, "DELETE /api/workspaces/w1": refuse(500, "Full") })
    await click("Lab")
    await screen.findByText("No authentication token received from server")
    expect(onWorkspaceSelected).not.toHaveBeenCalled()
    await click("Delete Lab")
    await click("Delete")
    const dialog = screen.getByRole("alertdialog")
    // Searched within the dialog, since the text must appear there and not just somewhere on the
    // screen.
    await within(dialog).findByText("Full")
  })
})

describe("the members on the dashboard", () => {
  // An owner, an administrator, a plain member and an invited person without a user id: one row
  // for each kind of control.
  const members = [
    { userId: "olga", username: "olga", email: "olga@lab.org", role: "OWNER", status: "ACTIVE" },
    { userId: "ana", username: "ana", email: "ana@lab.org", role: "ADMIN", status: "ACTIVE" },
    { userId: "mia", username: "mia", email: "mia@lab.org", role: "MEMBER", status: "ACTIVE" },
    { email: "ben@lab.org", role: "MEMBER", status: "PENDING", invitationToken: "I" },
  ]

  async function openDashboard(role: string) {
    inBrowser({ workspaceRole: role })
    server.answer({
      "GET /api/projects/my": { projects: [] },
      "GET /api/workspaces/w1": { workspaceId: "w1", name: "Lab", ownerId: "olga", members },
      "GET /api/invitations/workspace/w1": { invitations: [] },
    })
    render(
      <TestSession>
        <ProjectDashboard onSelectProject={vi.fn()} />
      </TestSession>,
    )
    // Waits for all four rows, the pending one included, so that the tests do not act on an empty
    // list.
    await screen.findByRole("heading", { name: "Workspace Members (4)" })
  }

  // Names the buttons in one person's row, by `aria-label` where there is one and by their text
  // otherwise.
  const controls = (email: string) =>
    within(screen.getByText(email).closest("li")!)
      .queryAllByRole("button")
      .map(button => button.getAttribute("aria-label") ?? button.textContent)

  test("an administrator removes members and cancels invitations, but hands nothing over", async () => {
    await openDashboard("ADMIN")
    // The owner's row offers nothing, the user's own row offers leaving, and no row offers a
    // transfer of ownership.
    expect(["olga", "ana", "mia", "ben"].map(name => controls(`${name}@lab.org`))).toEqual([
      [],
      ["Leave"],
      ["Remove mia"],
      ["Cancel the invitation for ben@lab.org"],
    ])
  })

  test("leaving the workspace asks first and ends without one", async () => {
    server.answer({ "POST /api/workspaces/w1/leave": {} })
    await openDashboard("ADMIN")
    await click("Leave")
    await click("Leave workspace")
    // The entry that `useWorkspaceSelection` removes when it opens; it is set once leaving has
    // succeeded.
    await waitFor(() => expect(localStorage.getItem("kelvarin_suppress_workspace_auto_open")).toBe("true"))
    expect(server.requests).toContain("POST /api/workspaces/w1/leave")
  })

  // The three ways `findObstacle` can object. The first two write the address in another case than
  // the one typed, and the second has its status in lower case, so both comparisons must ignore
  // case.
  test.each([
    ["who has joined meanwhile", { members: [...members, { ...members[0], email: "Eva@lab.org" }] }, {}],
    ["with an invitation", { members }, { invitations: [{ email: "EVA@lab.org", status: "pending" }] }],
    ["when invitations cannot be read", { members }, refuse(500, "Broken")],
  ])("nobody is invited %s", async (_, workspace, invitations) => {
    // Opened with the old answers first. The new member is thus unknown to the list on screen, and
    // only the fresh request made before sending can find them.
    await openDashboard("ADMIN")
    server.answer({
      "GET /api/workspaces/w1": workspace,
      "GET /api/invitations/workspace/w1": invitations,
      "POST /api/invitations/send": { success: true },
    })
    await click("Invite Member")
    await userEvent.type(screen.getByLabelText(/Email Address/), "eva@lab.org")
    await click("Send Invitation")
    await screen.findByText("No invitation was sent.")
    // The message alone would not prove it; the list of requests does.
    expect(server.requests).not.toContain("POST /api/invitations/send")
  })
})

describe("an invitation", () => {
  const invitation = { inviteeEmail: "ana@lab.org", workspaceId: "w1", workspaceName: "Lab", role: "MEMBER" }
  const callbacks = {
    onAccepted: vi.fn(),
    onLoginRequired: vi.fn(),
    onSignupRequired: vi.fn(),
    onError: vi.fn(),
  }

  function openInvitation(details: object) {
    // The callbacks are shared by all tests here, and one test opens the page twice, so calls are
    // cleared at each opening.
    for (const callback of Object.values(callbacks)) callback.mockClear()
    server.answer({ "GET /api/invitations/details/I": details })
    render(
      <AuthProvider>
        <InviteAcceptPage token="I" {...callbacks} />
      </AuthProvider>,
    )
  }

  test("a member ends in the workspace, by an accepted link and by a second acceptance", async () => {
    inBrowser({ workspaceId: undefined })
    // Both flags are set to show that an accepted invitation leads in even when it was cancelled
    // as well.
    openInvitation({ invitation, alreadyAccepted: true, cancelled: true })
    await waitFor(() => expect(callbacks.onAccepted).toHaveBeenCalledWith(expect.objectContaining(grant)))

    // Empties the page so that the queries after the second rendering cannot find elements of the
    // first.
    document.body.replaceChildren()
    // The details come without a record around them this time, the other form the hook accepts.
    openInvitation(invitation)
    // The capitals check that the wording is matched in any case. The second way in then needs
    // only the selection, as the acceptance was refused.
    server.answer({ "POST /api/invitations/accept/I": refuse(409, "You are ALREADY a Member here") })
    await click("Accept Invitation")
    await waitFor(() => expect(callbacks.onAccepted).toHaveBeenCalledWith(expect.objectContaining(grant)))
  })

  test("a refusal can be read before the page is left", async () => {
    inBrowser({ workspaceId: undefined })
    openInvitation({ invitation })
    // This wording does not speak of existing membership, so it is shown and not taken for
    // success.
    server.answer({ "POST /api/invitations/accept/I": refuse(403, "This invitation is for somebody else") })
    await click("Accept Invitation")
    await screen.findByText("This invitation is for somebody else")
    // Told too early, the parent could replace the page before anybody has read the reason; the
    // callback has to wait for the click.
    expect(callbacks.onError).not.toHaveBeenCalled()
    await click("Go to Login")
    expect(callbacks.onError).toHaveBeenCalledOnce()
  })

  test("somebody who is signed out is asked to sign up first", async () => {
    openInvitation({ invitation })
    await click("Sign Up & Accept")
    expect(callbacks.onSignupRequired).toHaveBeenCalledExactlyOnceWith("ana@lab.org")
    // For a signed-out user the hook returns before the request, so the invitation is still open
    // after signing up.
    expect(server.requests.filter(request => request.startsWith("POST"))).toEqual([])
  })
})

test("the invitation dialog tells when nothing was sent and refuses whoever is there", async () => {
  // Gives `undefined` at first, as `handleInviteMember` does when it has met an obstacle.
  const onInvite = vi.fn(async (): Promise<{ link?: string } | undefined> => undefined)
  render(
    <InviteWorkspaceMemberModal
      isOpen
      onClose={vi.fn()}
      workspaceName="Lab"
      existingMemberEmails={["ana@lab.org"]}
      onInvite={onInvite}
    />,
  )
  const address = screen.getByLabelText(/Email Address/)
  await userEvent.type(address, "Ana@Lab.org")
  await click("Send Invitation")
  await screen.findByText("This user is already a member of the workspace")
  // The typed address differs from the known one only in case, and the dialog refuses it by itself
  // without calling `onInvite`.
  expect(onInvite).not.toHaveBeenCalled()
  await userEvent.clear(address)
  await userEvent.type(address, "ben@lab.org")
  await click("Send Invitation")
  await screen.findByText("No invitation was sent.")
  expect(screen.queryByText("Invitation sent successfully!")).toBeNull()
  // The address stays in the field after an attempt that sent nothing, which lets the next click
  // try again without typing.
  expect(address).toHaveProperty("value", "ben@lab.org")
  // From here on the same dialog gets an answer with a link, so the second attempt succeeds.
  onInvite.mockResolvedValue({ link: "http://studio.lab/invitation?token=t" })
  await click("Send Invitation")
  const link = await screen.findByLabelText("Invitation link")
  expect(link).toHaveProperty("value", "http://studio.lab/invitation?token=t")
  // The answer holds a link and says nothing of an e-mail, so the dialog must not claim that one
  // was sent.
  expect(screen.queryByText(/An email has been sent/)).toBeNull()
})
