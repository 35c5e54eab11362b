import { sameName } from "../../protocol/ontologyFiles.ts"
import type { WorkspaceRole } from "../../protocol/roles.ts"
import { sameEmail } from "../projects/Access.ts"
import { newId } from "../projects/ids.ts"
import { shortened } from "../projects/names.ts"
import type { Memberships, WorkspaceMember } from "../projects/Project.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { AccountStore, Workspace } from "./AccountStore.ts"
import { type Accounts, userOf } from "./Accounts.ts"
import { RecordTable } from "./RecordTable.ts"

/** Who works together. All rights are read from here at each request. */
export class Workspaces implements Memberships {
  readonly #table: RecordTable<"workspaces">
  readonly #accounts: Accounts

  private constructor(table: RecordTable<"workspaces">, accounts: Accounts) {
    this.#table = table
    this.#accounts = accounts
  }

  static async open(store: AccountStore, accounts: Accounts): Promise<Workspaces> {
    return new Workspaces(await RecordTable.open(store, "workspaces"), accounts)
  }

  get(id: string): Workspace | undefined {
    return this.#table.get(id)
  }

  roleIn(workspaceId: string, userId: string): WorkspaceRole | undefined {
    return this.get(workspaceId)?.members.find(member => member.userId === userId)?.role
  }

  members(workspaceId: string): readonly WorkspaceMember[] {
    return (this.get(workspaceId)?.members ?? []).flatMap(({ userId, role }) => {
      const account = this.#accounts.get(userId)
      return account ? [{ user: userOf(account), role }] : []
    })
  }

  workspacesOf({ id }: User): readonly string[] {
    return this.#table
      .all()
      .filter(({ members }) => members.some(({ userId }) => userId === id))
      .map(workspace => workspace.id)
  }

  hasMember(workspaceId: string, email: string): boolean {
    return this.members(workspaceId).some(({ user }) => sameEmail(user.email, email))
  }

  all(): readonly Workspace[] {
    return this.#table.all()
  }

  owner(workspaceId: string): WorkspaceMember | undefined {
    return this.members(workspaceId).find(({ role }) => role === "OWNER")
  }

  isNameTaken(name: string, user: User, except?: string): boolean {
    return this.workspacesOf(user).some(id => id !== except && sameName(this.get(id)?.name ?? "", name))
  }

  create(name: string, description: string, user: User): Promise<Workspace> {
    return this.#table.put(() => {
      this.#refuseName(name, user)
      const now = new Date().toISOString()
      const members = [{ userId: user.id, role: "OWNER" as const, joinedAt: now }]
      return { id: newId(), name, description, members, createdAt: now }
    })
  }

  rename(id: string, name: string, user: User): Promise<Workspace> {
    return this.#table.change(id, () => {
      this.#refuseName(name, user, id)
      return { name }
    })
  }

  #refuseName(name: string, user: User, except?: string): void {
    if (this.isNameTaken(name, user, except))
      throw new Refusal("conflict", `You have a workspace named “${shortened(name)}” already.`)
  }

  async join(id: string, userId: string, role: WorkspaceRole): Promise<void> {
    await this.#table.change(id, ({ members }) => ({
      members: [
        ...members.filter(member => member.userId !== userId),
        { userId, role, joinedAt: new Date().toISOString() },
      ],
    }))
  }

  async leave(id: string, userId: string): Promise<void> {
    await this.#table.change(id, ({ members }) => {
      if (members.some(member => member.userId === userId && member.role === "OWNER"))
        throw new Refusal(
          "conflict",
          "The owner of a workspace cannot leave it. Hand it over first, or delete it.",
        )
      return { members: members.filter(member => member.userId !== userId) }
    })
  }

  /** The old owner stays as administrator. */
  async handOver(id: string, from: User, toUserId: string): Promise<void> {
    await this.#table.change(id, ({ members }) => {
      if (this.roleIn(id, from.id) !== "OWNER")
        throw new Refusal("forbidden", "Only the workspace's owner may hand it over.")
      if (!this.roleIn(id, toUserId))
        throw new Refusal("missing", "This person is no member of the workspace.")
      if (toUserId === from.id) return {}
      const roles = new Map<string, WorkspaceRole>([
        [from.id, "ADMIN"],
        [toUserId, "OWNER"],
      ])
      return {
        members: members.map(member => ({ ...member, role: roles.get(member.userId) ?? member.role })),
      }
    })
  }

  remove(id: string): Promise<void> {
    return this.#table.remove(id)
  }

  finished(): Promise<void> {
    return this.#table.finished()
  }
}
