/*
 * Checks the rules for reading, matching and sorting people and projects that the sharing and
 * settings screens rely on. Two small factories build a valid project and member, and each test
 * overrides just the fields that matter to it. Apart from reading a project, which goes through a
 * test server, the tests call plain functions on such records.
 */
import { afterEach, expect, test, vi } from "vitest"
import { testServer } from "../testServer.ts"
import {
  addableWorkspaceMembers,
  findOwnMember,
  roleBadgeClass,
  toMemberRows,
} from "../workspaces/workspaceMembers.ts"
import {
  listShareCandidates,
  searchShareCandidates,
  shareSelectionFromVisibility,
  withPrivilegedMembers,
} from "./projectSharing.ts"
import {
  canRemoveProjectMember,
  fetchProject,
  filterProjects,
  isWorkspaceLinkedEditor,
  type ProjectRecord,
} from "./projects.ts"

// Undoes spies after each test, so that none carries over into the next.
afterEach(() => vi.restoreAllMocks())

/**
 * The overrides are spread last and win over the defaults. Ana owns the project unless a test says
 * otherwise.
 */
const project = (rest: Partial<ProjectRecord> = {}): ProjectRecord => ({
  projectId: "p",
  name: "Wine",
  createdAt: "",
  updatedAt: "",
  fileCount: 0,
  memberCount: 1,
  ownerId: "ana",
  ...rest,
})
const member = (username: string, rest = {}) => ({
  userId: username,
  username,
  email: `${username}@lab.org`,
  role: "EDITOR" as const,
  ...rest,
})

// Eve has a token and no user id, so her ACTIVE is overruled by PENDING and her row id is built
// from the address.
test("members with a token but no id are invitations, whatever their status says", () => {
  const invited = { email: "eve@lab.org", role: "MEMBER", status: "ACTIVE", invitationToken: "t" }
  expect(toMemberRows([member("ana"), invited])).toMatchObject([
    { id: "ana", status: "ACTIVE", roles: ["EDITOR"] },
    { id: "pending-eve@lab.org", status: "PENDING" },
  ])
})

// Bob carries Ana's address, which separates the steps: id "ana" finds the third entry, and an
// unknown id falls back to the address and finds Bob. The last case guards against undefined
// matching the first entry, which has neither id nor name.
test("the user's own entry is found by id before e-mail before name, never by what is missing", () => {
  const members = [{ email: "x@lab.org" }, member("bob", { email: "ana@lab.org" }), member("ana")]
  expect(findOwnMember(members, { userId: "ana", email: "ana@lab.org" })).toBe(members[2])
  expect(findOwnMember(members, { userId: "gone", email: "ana@lab.org" })).toBe(members[1])
  expect(findOwnMember(members, { username: "bob" })).toBe(members[1])
  expect(findOwnMember(members, { userId: undefined, email: "", username: undefined })).toBeUndefined()
})

// Ana is left out although the project writes her address in capitals, and Eve because she is
// pending. Without a project nobody can be added.
test("only active people who are not on the project can be added to it", () => {
  const rows = toMemberRows([member("ana"), member("bob"), member("eve", { status: "PENDING" })])
  const shared = project({ members: [member("ana", { email: "ANA@lab.org" })] })
  expect(addableWorkspaceMembers(shared, rows).map(row => row.username)).toEqual(["bob"])
  expect(addableWorkspaceMembers(null, rows)).toEqual([])
})

// An administrator's link binds everyone but the workspace's owner. All members here are EDITOR,
// so removable is simply the opposite of locked; the extra rule for a project's OWNER plays no
// part.
test.each([
  ["WORKSPACE_OWNER", true, { locked: true, removable: false }],
  ["WORKSPACE_ADMIN", true, { locked: false, removable: true }],
  ["WORKSPACE_ADMIN", false, { locked: true, removable: false }],
  [undefined, false, { locked: false, removable: true }],
])("a member linked as %s, seen by the workspace's owner: %s", (workspaceEditorLink, isOwner, expected) => {
  const linked = member("bob", { workspaceEditorLink })
  expect({
    locked: isWorkspaceLinkedEditor(linked, isOwner),
    removable: canRemoveProjectMember(linked, isOwner),
  }).toEqual(expected)
})

// fetchProject itself unwraps only "project", so the outer "data" must already be gone when the
// client's answer reaches it.
test.each([{ data: { project: project() } }, { project: project() }, project()])(
  "a project is read from every shape of answer (%#)",
  async answer => {
    testServer({ "GET /api/projects/p": answer })
    expect(await fetchProject("p")).toEqual(project())
  },
)

// One hit comes from the name, one from the description, and "Law" shows that a missing
// description does no harm. An empty query gives back the very same array, not a copy.
test("projects are found by name or description in any letter case", () => {
  const projects = [
    project(),
    project({ name: "Food", description: "Cheese and WINE" }),
    project({ name: "Law" }),
  ]
  expect(filterProjects(projects, "wine")).toHaveLength(2)
  expect(filterProjects(projects, "")).toBe(projects)
})

// Each entry left out has its own reason: Carla is excluded by address, "me" has the user's
// address in another spelling, Eve has no user id, and "old" has left. Álvaro must come before
// bob, which a plain comparison of character codes would reverse.
test("people to share with come sorted by name, without the user and the invited", () => {
  const members = [
    member("Carla"),
    member("bob"),
    member("Álvaro"),
    member("ana"),
    member("me", { email: " ANA@lab.org " }),
    { email: "dan@lab.org", userId: "dan", role: "VIEWER" },
    { email: "eve@lab.org", role: "MEMBER" },
    member("old", { status: "LEFT" }),
  ]
  const found = listShareCandidates(members, "ana", "ana@lab.org", new Set(["carla@lab.org"]))
  expect(found.map(({ username }) => username)).toEqual(["Álvaro", "bob", "dan"])
  expect(listShareCandidates(members, "ana").map(({ username }) => username)).toContain("Carla")
})

// The spaces around the query are ignored. "boba" leads because of the admin role, "x" is found
// through the address alone, and "y" matches nothing.
test("a search lists those who have access anyway first", () => {
  const members = [
    member("Bobby"),
    member("x", { email: "bob@lab" }),
    member("boba", { role: "admin" }),
    member("y"),
  ]
  expect(searchShareCandidates(members, " BOB ").map(({ username }) => username)).toEqual([
    "boba",
    "Bobby",
    "x",
  ])
})

// Eve is added as EDITOR although she is OWNER in the workspace, while Bob keeps the VIEWER chosen
// for him. A second pass has nothing to add and must return the same array.
test("the owner and administrators stand in front of the chosen ones, each once", () => {
  const chosen = [{ email: "bob@lab.org", role: "VIEWER" as const }]
  const owner = member("eve", { role: "OWNER" })
  const complete = withPrivilegedMembers(chosen, [member("bob"), owner])
  expect(complete).toEqual([{ email: "eve@lab.org", role: "EDITOR" }, ...chosen])
  expect(withPrivilegedMembers(complete, [owner])).toBe(complete)
})

// For PRIVATE, the presence of others decides between "specific" and "none". The member list
// starts empty in each case, even when others have access.
test.each([
  ["WORKSPACE", true, "all"],
  ["SPECIFIC", false, "specific"],
  ["PRIVATE", true, "specific"],
  ["PRIVATE", false, "none"],
])("visibility %s with others %s is shared with %s", (visibility, hasOthers, shareWith) => {
  expect(shareSelectionFromVisibility(visibility, hasOthers)).toEqual({ shareWith, members: [] })
})

test("a role outside the four gets the colour of a member", () => {
  expect(roleBadgeClass("guest")).toBe(roleBadgeClass("MEMBER"))
  expect(roleBadgeClass("owner")).not.toBe(roleBadgeClass("MEMBER"))
})
