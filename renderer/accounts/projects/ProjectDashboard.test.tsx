/*
 * Renders the dashboard against a fake server and drives it through roles, labels and visible
 * text, so the hooks behind the page are tested along with it. Before each test the server is
 * built anew with Wine and Law in its list; the two groups then choose the desktop or the browser
 * as host, and single tests replace answers with server.answer before the request that needs them.
 * Assertions read the screen or what the server has recorded. The tests at the end leave the page
 * aside and check the confirm questions, the look of their dialog and the workspace permissions
 * directly.
 */
import { act, render, renderHook, screen, waitFor, within } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest"
import { firePageEvent } from "../../../protocol/pageEvents.ts"
import type { ProjectRole } from "../../../protocol/roles.ts"
import { makeDesktopLocalUser } from "../../core/session.ts"
import {
  attachReasoningJobTopics,
  detachReasoningJobTopics,
} from "../../editing/reasoning/reasoningJobTopics.ts"
import { ConfirmModal } from "../ConfirmModal.tsx"
import { inBrowser, inDesktop, refuse, type TestServer, testServer } from "../testServer.ts"
import { TestSession } from "../testSession.tsx"
import { useDashboardNotices } from "../useDashboardNotices.ts"
import { toMemberRows } from "../workspaces/workspaceMembers.ts"
import { ProjectDashboard } from "./ProjectDashboard.tsx"
import type { ProjectRecord } from "./projects.ts"
import { workspacePermissions } from "./useDashboardPermissions.ts"

/**
 * Method and path together name a request, both for setting its answer and for finding it among
 * the recorded ones. The key has no query string, though a handler still sees the query in its
 * url.
 */
const list = "GET /api/projects/my"

/**
 * The id is the name in lower case, so "Wine" is reached at /api/projects/wine. The rest is spread
 * last and wins over the defaults, as when the browser tests give a project another owner.
 */
const project = (name: string, rest: Partial<ProjectRecord> = {}): ProjectRecord => ({
  projectId: name.toLowerCase(),
  name,
  createdAt: "2026-01-01T00:00:00Z",
  updatedAt: "2026-01-02T00:00:00Z",
  fileCount: 2,
  memberCount: 1,
  ownerId: "desktop-user-local",
  ...rest,
})

/**
 * Replaced before each test, so neither answers nor recorded requests carry over to the next one.
 */
let server: TestServer
const onSelectProject = vi.fn()

beforeEach(() => {
  // Keeps expected failures out of the test output. The spies last until restoreAllMocks in
  // afterEach.
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  server = testServer({ [list]: { projects: [project("Wine", { description: "Grapes" }), project("Law")] } })
})
afterEach(() => {
  // The mock is made once for all tests, so its calls must be cleared here; otherwise the check
  // for exactly one call would also count those of earlier tests.
  onSelectProject.mockReset()
  // The window outlives a single test, so a bridge left on it would still be there for the tests
  // that follow.
  delete window.desktopBridge
  vi.restoreAllMocks()
})

/**
 * The props come after onSelectProject, so a test can add a pending file or replace the callback
 * itself.
 */
const open = (props: Partial<Parameters<typeof ProjectDashboard>[0]> = {}) =>
  render(
    <TestSession>
      <ProjectDashboard onSelectProject={onSelectProject} {...props} />
    </TestSession>,
  )
/**
 * Throws unless exactly one button fits, so each press also checks that the button is there. A
 * string must match the whole name: "Wine" doesn't hit the button "Actions for Wine".
 */
const press = (name: string | RegExp) => userEvent.click(screen.getByRole("button", { name }))
/**
 * The item is awaited because the menu may take a moment to appear after the click that opens it.
 */
const choose = async (projectName: string, action: string) => {
  await press(`Actions for ${projectName}`)
  await userEvent.click(await screen.findByRole("menuitem", { name: action }))
}

describe("in the desktop application", () => {
  // Runs after the outer beforeEach, so the server is already there when the host is chosen.
  beforeEach(() => inDesktop())

  test("the local user sees their projects, and nothing of workspaces and sessions", async () => {
    open()
    // Not awaited on purpose: the first load has no older page to leave standing, so the dashboard
    // must show this text from its very first render.
    screen.getByText("Loading dashboard...")
    await screen.findByRole("heading", { name: "My projects" })
    screen.getByRole("heading", { name: "Projects (2)" })
    expect(screen.queryByRole("button", { name: /workspace|logout/i })).toBeNull()
    // Absent buttons alone would not prove it; the server must not have been asked about
    // workspaces either.
    expect(server.requests.filter(request => request.includes("/api/workspaces"))).toEqual([])
  })

  test("a click on a project opens it, with the file that waits for one", async () => {
    // 1,572,864 bytes are 1.5 times 1,048,576, hence the "1.5 MB" expected below.
    open({ pendingFile: { fileName: "pizza.owl", fileContent: "", fileSize: 1_572_864 } })
    await screen.findByText("File Ready to Upload: pizza.owl")
    screen.getByText("Select a project below to upload this file (1.5 MB)")
    await press("Wine")
    // Only the id and the name are reported. The file itself is not handed to the callback.
    expect(onSelectProject).toHaveBeenCalledExactlyOnceWith("wine", "Wine")
  })

  test("a project that was cancelled while the server was slow leaves nothing", async () => {
    // Gets replaced by the resolver of the POST, so the test decides when the slow answer arrives.
    let answer = (_: unknown) => {}
    server.answer({
      "GET /api/projects/check": { exists: false },
      "POST /api/projects": () => new Promise(resolve => (answer = resolve)),
      "DELETE /api/projects/late": {},
    })
    open()
    // Looks the field up anew each time, since the dialog is closed and opened again in between
    // and an element kept from before might no longer be on the page.
    const name = async () => screen.findByLabelText<HTMLInputElement>(/Project Name/)
    await userEvent.click(await screen.findByRole("button", { name: "New Project" }))
    await userEvent.type(await name(), "Beer{Enter}")
    // Cancel must come after the request has left. Pressed earlier, there would be no project on
    // the server to remove.
    await waitFor(() => expect(server.requests).toContain("POST /api/projects"))
    await press("Cancel")
    await press("New Project")
    // The answer arrives when the dialog is already open for the second time. The project "late"
    // must be deleted, and the reopened form must keep what was typed.
    await act(async () => answer({ project: { projectId: "late" } }))
    await waitFor(() => expect(server.requests).toContain("DELETE /api/projects/late"))
    expect((await name()).value).toBe("Beer")
  })

  test("the search also reads descriptions, and says when nothing fits", async () => {
    open()
    const field = await screen.findByPlaceholderText("Search projects...")
    // "GRAPE" is in no name, but it fits the description "Grapes" of Wine once case is ignored, so
    // one of the two projects remains.
    await userEvent.type(field, "GRAPE")
    await screen.findByRole("heading", { name: "Projects (1)" })
    // Typing adds to the field, which now holds "GRAPEx".
    await userEvent.type(field, "x")
    await screen.findByText("No projects found matching your search")
    // A search without results is not an empty workspace, so the offer to create a first project
    // must stay away.
    expect(screen.queryByRole("button", { name: "Create Your First Project" })).toBeNull()
  })

  test("a new project is private, and a taken name creates none", async () => {
    // The "&" ends the name in the query, so only exactly "Wine" counts as taken. "Wine 2"
    // continues after the "e" with an encoded blank and is free.
    server.answer({
      [list]: { projects: [] },
      "GET /api/projects/check": ({ url }: { url: string }) => ({ exists: url.includes("name=Wine&") }),
      "POST /api/projects": {},
    })
    open()
    await userEvent.click(await screen.findByRole("button", { name: "Create Your First Project" }))
    const dialog = within(screen.getByRole("dialog"))
    expect(dialog.queryByText("Share with")).toBeNull()
    await userEvent.type(dialog.getByLabelText(/Project Name/), "Wine{Enter}")
    await dialog.findByText(/^A project named "Wine" already exists in this workspace/)
    expect(server.requests).not.toContain("POST /api/projects")
    // Adds to the "Wine" already in the field, giving "Wine 2 " with a blank at its end. The body
    // below expects "Wine 2", so the name must be trimmed before it is sent.
    await userEvent.type(dialog.getByLabelText(/Project Name/), " 2 {Enter}")
    await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull())
    // shareWith is null because the desktop dialog offers no sharing, as checked above.
    expect(server.bodyOf("POST /api/projects")).toEqual({
      workspaceId: "desktop-workspace-local",
      name: "Wine 2",
      description: "",
      shareWith: null,
    })
  })

  test("a refused new name says why, and can be changed", async () => {
    server.answer({ "PATCH /api/projects/wine/rename": refuse(409, "The name is taken.") })
    open()
    await screen.findByText("Wine")
    await choose("Wine", "Rename")
    const field = screen.getByLabelText(/New Project Name/)
    await userEvent.type(field, "Law{Enter}")
    await screen.findByText("Failed to rename project: The name is taken.")
    // The field found before the refusal is still the one on the page, now marked invalid, so the
    // user can correct the name in place.
    expect(field.getAttribute("aria-invalid")).toBe("true")
  })

  test("a double click deletes once, and the question stays until it is done", async () => {
    // Holds the DELETE open, so that the second click and the Escape key both arrive while it is
    // running.
    let finish: (answer: unknown) => void = () => {}
    server.answer({ "DELETE /api/projects/law": () => new Promise(resolve => (finish = resolve)) })
    open()
    await screen.findByText("Law")
    await choose("Law", "Delete Project")
    const question = within(screen.getByRole("alertdialog"))
    question.getByText(/^Are you sure you want to delete "Law"\?/)
    await userEvent.dblClick(question.getByRole("button", { name: "Delete Project" }))
    await userEvent.keyboard("{Escape}")
    expect(server.requests.filter(request => request.startsWith("DELETE"))).toHaveLength(1)
    await act(async () => finish({}))
    await screen.findByText('Project "Law" has been deleted')
    expect(screen.queryByRole("alertdialog")).toBeNull()
  })

  test("unchanged settings send nothing; a refused description keeps the name that was saved", async () => {
    open()
    await screen.findByText("Wine")
    await choose("Wine", "Project Settings")
    // On the desktop there is nobody to share with, so the settings have no tab for members.
    expect(screen.queryByRole("tab", { name: /Members/ })).toBeNull()
    await press("Save Changes")
    await screen.findByText("Project settings saved successfully")
    expect(server.requests.filter(request => request.startsWith("PATCH"))).toEqual([])

    // The name and the description are saved by two requests. Here the first succeeds and the
    // second fails, which leaves the settings half saved.
    server.answer({
      "PATCH /api/projects/wine/rename": {},
      "PATCH /api/projects/wine": refuse(500, "The disk is full."),
    })
    await choose("Wine", "Project Settings")
    // Typed after "Wine" this gives "Wines ", which is sent trimmed as "Wines".
    await userEvent.type(screen.getByLabelText("Project Name"), "s ")
    await userEvent.type(screen.getByLabelText("Description"), "!")
    await press("Save Changes")
    await waitFor(() =>
      expect(screen.getByLabelText("Description").getAttribute("aria-invalid")).toBe("true"),
    )
    // Only the field whose request failed may be marked; the name has been saved by then.
    expect(screen.getByLabelText("Project Name").getAttribute("aria-invalid")).toBeNull()
    server.answer({ "PATCH /api/projects/wine": {} })
    await press("Save Changes")
    await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull())
    // One rename over both saves: the second one must compare with the name already saved and send
    // the description alone.
    expect(server.requests.filter(request => request.endsWith("/rename"))).toHaveLength(1)
    expect(server.bodyOf("PATCH /api/projects/wine/rename")).toEqual({ name: "Wines" })
  })

  test("an entry that is no project doesn't keep the others from the screen", async () => {
    // Neither null nor an empty object can be read as a project. They are left out of the list and
    // of its count, which is why the heading says 1.
    server.answer({ [list]: { projects: [null, {}, project("Wine")] } })
    open()
    await screen.findByRole("button", { name: "Wine" })
    screen.getByRole("heading", { name: "Projects (1)" })
  })

  test("a failed load offers to try again, and nothing that ends on a sign-in form", async () => {
    server.answer({ [list]: refuse(401, "No valid session.") })
    open()
    await screen.findByText("Couldn't open this workspace")
    screen.getByText("No valid session.")
    // Compares the complete list of buttons, so an added one, such as for signing out or switching
    // the workspace, would fail here.
    expect(screen.getAllByRole("button").map(button => button.textContent)).toEqual(["Retry"])
    server.answer({ [list]: { projects: [] } })
    await press("Retry")
    await screen.findByText("No projects yet")
  })
})

describe("in a browser", () => {
  // Three people in the workspace, with eve as its owner. The sharing tests count on these
  // numbers.
  const team = ["ana", "bob", "eve"].map(name => ({
    userId: name,
    username: name,
    email: `${name}@lab.org`,
    role: name === "eve" ? "OWNER" : "MEMBER",
  }))
  // Only ana belongs to this project, which leaves bob and eve to share it with.
  const shared = project("Wine", {
    ownerId: "ana",
    members: [{ userId: "ana", username: "ana", email: "ana@lab.org", role: "OWNER" }],
  })

  beforeEach(() => {
    inBrowser()
    // Secret carries its owner's id alone. The name "bob" in the notice has to be looked up among
    // the workspace's members.
    server.answer({
      [list]: { projects: [shared, project("Secret", { ownerId: "bob", isPrivateRestricted: true })] },
      "GET /api/workspaces/w1": { name: "The lab", ownerId: "eve", members: team },
      "GET /api/projects/wine": { project: shared },
    })
  })

  test("the workspace gives the title, and a restricted project says whom to ask until it is shared", async () => {
    open()
    await screen.findByRole("heading", { name: "The lab" })
    await userEvent.click(screen.getByRole("button", { name: "Secret" }))
    await screen.findByText("“Secret” is private. Ask bob to share it with you.")
    // Neither the arrival of the members nor the click on a restricted project may have read the
    // list a second time.
    expect(server.requests.filter(request => request.startsWith(list))).toHaveLength(1)
    // Set before the event, because the event starts the reload that fetches it. The project now
    // comes without its restriction, so the mark must go.
    server.answer({ [list]: { projects: [project("Secret")] } })
    firePageEvent("workspaceEvent", { type: "PROJECT_RIGHTS_CHANGED" })
    await waitFor(() => expect(screen.queryByText("(private)")).toBeNull())
  })

  test("an ended session signs out", async () => {
    server.answer({ [list]: refuse(401, "expired") })
    open()
    // The removed token shows that the session has ended. The same refusal on the desktop leads to
    // the error screen with its retry instead.
    await waitFor(() => expect(localStorage.getItem("authToken")).toBeNull())
    expect(screen.queryByText("Couldn't open this workspace")).toBeNull()
  })

  test("the list follows what others create and delete, and no other news", async () => {
    open()
    await screen.findByText("Wine")
    // With the new answer already waiting, a reload after the wrong event would replace Wine and
    // be noticed.
    server.answer({ [list]: { projects: [project("New")] } })
    firePageEvent("workspaceEvent", { type: "MEMBER_JOINED" })
    // Lets pending promises and effects run before the screen is checked.
    await act(async () => {})
    screen.getByText("Wine")
    firePageEvent("workspaceEvent", { type: "PROJECT_CREATED" })
    await screen.findByText("New")
    server.answer({ [list]: { projects: [project("Made while offline")] } })
    // Attaching the topics must also cause a reload, since news sent before that moment has not
    // reached this page.
    attachReasoningJobTopics(() => () => {})
    // Registered here rather than called at the end, so that it also runs when the test fails.
    onTestFinished(detachReasoningJobTopics)
    await screen.findByText("Made while offline")
  })

  test("an answer that a newer one has overtaken takes nothing back", async () => {
    open()
    await screen.findByText("Wine")
    // Keeps the first reload unanswered. The second gets "New" at once, and only then does the
    // first arrive with "Old", which must be dropped: the order of the requests counts, not that
    // of the answers.
    let answerLate = (_: unknown) => {}
    server.answer({ [list]: () => new Promise(resolve => (answerLate = resolve)) })
    firePageEvent("workspaceEvent", { type: "PROJECT_CREATED" })
    server.answer({ [list]: { projects: [project("New")] } })
    firePageEvent("workspaceEvent", { type: "PROJECT_CREATED" })
    await screen.findByText("New")
    await act(async () => answerLate({ projects: [project("Old")] }))
    screen.getByText("New")
  })

  test("the projects are read again when somebody joins the workspace", async () => {
    // Only intervals are faked. The timeouts that userEvent and findBy rely on go on running, so
    // those calls don't hang.
    vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] })
    onTestFinished(() => void vi.useRealTimers())
    open()
    await screen.findByText("Wine")
    await choose("Wine", "Project Settings")
    const dan = { userId: "dan", username: "dan", email: "dan@lab.org", role: "MEMBER" }
    server.answer({
      "GET /api/workspaces/w1": { name: "The lab", members: [...team, dan] },
      [list]: { projects: [{ ...shared, members: [...(shared.members ?? []), dan] }, project("With Dan")] },
    })
    // Enough time for the polling of members to run again. It finds dan, and that in turn must
    // read the projects.
    await act(() => vi.advanceTimersByTimeAsync(15_000))
    await screen.findByText("With Dan")
    // The open settings follow the fresh list: ana and dan make 2.
    screen.getByRole("tab", { name: "Members (2)" })
  })

  test("sharing with everybody tells how many were refused", async () => {
    // ana already has access, so bob and eve are asked for. bob's request succeeds and eve's is
    // refused, hence 1 of 2 shared and 1 failed. The function from refuse is called by hand
    // because the choice depends on the body.
    server.answer({
      "POST /api/projects/wine/members": ({ body }: { body: unknown }) =>
        JSON.stringify(body).includes("eve") ? refuse(409, "no")({ url: "", body }) : {},
    })
    open()
    await screen.findByText("Wine")
    await choose("Wine", "Project Settings")
    await userEvent.click(screen.getByRole("tab", { name: "Members (1)" }))
    await press("Share with Members")
    await userEvent.click(await screen.findByRole("radio", { name: /All Workspace Members/ }))
    await press("Share Access")
    await screen.findByText("Shared access with 1 of 2 members. 1 failed.")
  })

  test("the settings stay open while the projects are read again after a change of a role", async () => {
    const bob = { userId: "bob", username: "bob", email: "bob@lab.org", role: "VIEWER" } as const
    const withBob = { ...shared, members: [...(shared.members ?? []), bob] }
    server.answer({ [list]: { projects: [withBob] }, "PATCH /api/projects/wine/members/bob/role": {} })
    open()
    await screen.findByText("Wine")
    await choose("Wine", "Project Settings")
    await userEvent.click(screen.getByRole("tab", { name: "Members (2)" }))
    // This reload never ends, so the page is replaced by the loading text for good, while the
    // settings beside it must remain.
    server.answer({ [list]: () => new Promise(() => {}) })
    await userEvent.selectOptions(screen.getByRole("combobox", { name: "Role of bob" }), "Editor")
    await screen.findByText("Loading dashboard...")
    screen.getByRole("tab", { name: /^Members/ })
  })

  test("people picked for one project are not picked for the next", async () => {
    // Law has the same members as Wine, so a selection left over from Wine would fit there too and
    // be seen.
    server.answer({ [list]: { projects: [shared, { ...shared, projectId: "law", name: "Law" }] } })
    open()
    await screen.findByText("Wine")
    await choose("Wine", "Project Settings")
    await userEvent.click(screen.getByRole("tab", { name: /Members/ }))
    await press("Share with Members")
    await userEvent.click(await screen.findByRole("radio", { name: /Specific Members/ }))
    // The workspace's owner is always among them.
    await screen.findByText("1 selected")
    await press("Close")
    await choose("Law", "Project Settings")
    await userEvent.click(screen.getByRole("tab", { name: /Members/ }))
    // The button is back, so the form for sharing is closed again for the next project.
    screen.getByRole("button", { name: "Share with Members" })
    expect(screen.queryByText("1 selected")).toBeNull()
  })
})

test("a second question answers the first one with no", async () => {
  const { result } = renderHook(() => useDashboardNotices())
  const answers: boolean[] = []
  // Both questions are asked in one step, so the second comes while the first is open. The first
  // promise must then resolve to false rather than leave its caller waiting forever.
  await act(async () => {
    void result.current.showConfirmDialog("One?", "").then(answer => answers.push(answer))
    void result.current.showConfirmDialog("Two?", "").then(answer => answers.push(answer))
  })
  expect(answers).toEqual([false])
  // Answers the question that is now open, the second one, and closes the dialog.
  await act(() => result.current.confirm())
  expect(answers).toEqual([false, true])
  expect(result.current.confirmModal).toBeNull()
})

test("cross and cancel both refuse; an unknown kind looks like a warning", async () => {
  const onCancel = vi.fn()
  const confirm = (type: string) => (
    <ConfirmModal isOpen type={type} title="Sure?" message="" onConfirm={() => {}} onCancel={onCancel} />
  )
  const { rerender } = render(confirm("odd"))
  // The class of the confirm button stands for the look of the whole kind.
  const look = () => screen.getByRole("button", { name: "Confirm" }).className
  const odd = look()
  rerender(confirm("warning"))
  expect(look()).toBe(odd)
  await press("Close")
  await press("Cancel")
  // One call from the cross and one from the cancel button.
  expect(onCancel).toHaveBeenCalledTimes(2)
})

/**
 * Goes through the same conversion that the dashboard's members take, so the odd spellings of
 * roles below are tested with it.
 */
const rows = (role: string) => toMemberRows([{ userId: "ana", email: "ana@lab.org", role }])
const user = (workspaceRole: string) => ({ ...makeDesktopLocalUser(), userId: "ana", workspaceRole })
/**
 * bob owns the project, so what ana may do there depends on her role and not on ownership.
 */
const own = (role: ProjectRole) =>
  project("Wine", { ownerId: "bob", members: [{ userId: "ana", username: "", email: "", role }] })

// The role in the member list goes before the one in the token. Without rows the token counts, so
// OWNER may do everything. A VIEWER token with the row " owner " may also do everything, whatever
// the blanks and case. An OWNER token with the row MEMBER may only create, and an unknown role
// gives no rights.
test.each([
  {
    token: "OWNER",
    rows: [],
    owner: undefined,
    may: { own: true, create: true, invite: true, manage: true },
  },
  {
    token: "VIEWER",
    rows: rows(" owner "),
    owner: undefined,
    may: { own: true, create: true, invite: true, manage: true },
  },
  {
    token: "OWNER",
    rows: rows("MEMBER"),
    owner: "bob",
    may: { own: false, create: true, invite: false, manage: false },
  },
  {
    token: "VIEWER",
    rows: rows("odd"),
    owner: "bob",
    may: { own: false, create: false, invite: false, manage: false },
  },
])("rights with token $token and owner $owner (%#)", ({ token, rows, owner, may }) => {
  const permissions = workspacePermissions(user(token), rows, owner)
  // An EDITOR may not manage a project by that role, so a yes for manage can only come from the
  // workspace.
  expect({
    own: permissions.isWorkspaceOwner,
    create: permissions.canCreateProjects,
    invite: permissions.canInviteMembers,
    manage: permissions.canManageProjectRow(own("EDITOR")),
  }).toEqual(may)
})

test("a project's administrator may manage it without rights in the workspace", () => {
  const { canManageProjectRow } = workspacePermissions(user("MEMBER"), rows("MEMBER"), "bob")
  // The first two depend on ana's role in the project. The third has no member list at all, and
  // ana may manage it because she is its owner.
  expect(
    [own("ADMIN"), own("DRAFT_EDITOR"), project("x", { ownerId: "ana" })].map(canManageProjectRow),
  ).toEqual([true, false, true])
})
