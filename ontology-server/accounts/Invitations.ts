/*
 * Keeps the invitations to workspaces in one table and decides which of them still count. One
 * without an answer stops counting after `daysToAnswer`, although its record stays in the table
 * until it is removed; an answered one does not run out. `get` and `of` hide those that are over,
 * and `pending` narrows `of` further, which `create` uses to turn down a second invitation.
 * `settle` changes just the status: making the invitee a member is left to the caller.
 */
import type { InvitedRole } from "../../protocol/routes/workspaces.ts"
import { sameEmail } from "../projects/Access.ts"
import { newId } from "../projects/ids.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { AccountStore, Invitation } from "./AccountStore.ts"
import { isLongAgo } from "./isLongAgo.ts"
import { RecordTable } from "./RecordTable.ts"
import type { Workspaces } from "./Workspaces.ts"

/** Long enough that nobody guesses one. */
const tokenLength = 32

export const daysToAnswer = 7

/** Who is asked to join a workspace. Only the invited address can accept. */
export class Invitations {
  readonly #table: RecordTable<"invitations">
  readonly #workspaces: Workspaces

  private constructor(table: RecordTable<"invitations">, workspaces: Workspaces) {
    this.#table = table
    this.#workspaces = workspaces
  }

  static async open(store: AccountStore, workspaces: Workspaces): Promise<Invitations> {
    return new Invitations(await RecordTable.open(store, "invitations"), workspaces)
  }

  /**
   * Gives undefined both for an unknown token and for an invitation whose time to answer is over.
   */
  get(token: string): Invitation | undefined {
    const invitation = this.#table.get(token)
    return invitation && !isOver(invitation) ? invitation : undefined
  }

  /** All that were sent for a workspace, but for those that nobody has answered in time. */
  of(workspaceId: string): readonly Invitation[] {
    return this.#table
      .all()
      .filter(invitation => invitation.workspaceId === workspaceId && !isOver(invitation))
  }

  /** Those that wait for an answer. */
  pending(workspaceId: string): readonly Invitation[] {
    // Somebody may have become a member in another way while the invitation stayed PENDING; it is
    // left out here, but `of` still has it.
    return this.of(workspaceId).filter(
      ({ status, email }) => status === "PENDING" && !this.#workspaces.hasMember(workspaceId, email),
    )
  }

  pendingFor(workspaceId: string, { email }: User): Invitation | undefined {
    return this.pending(workspaceId).find(invitation => sameEmail(invitation.email, email))
  }

  create(
    workspaceId: string,
    email: string,
    role: InvitedRole,
    { name, email: from }: User,
  ): Promise<Invitation> {
    // Both checks run inside the callback, with no await between them and the new record.
    // `pending` skips what is over, so an address that was invited ten days ago and never answered
    // can be invited again, even while the old record is there.
    return this.#table.put(() => {
      if (this.#workspaces.hasMember(workspaceId, email))
        throw new Refusal("conflict", `${email} is already a member of this workspace.`)
      if (this.pending(workspaceId).some(invitation => sameEmail(invitation.email, email)))
        throw new Refusal("conflict", `${email} is invited to this workspace already.`)
      return {
        id: newId(tokenLength),
        workspaceId,
        email,
        role,
        status: "PENDING",
        invitedBy: { name, email: from },
        createdAt: new Date().toISOString(),
      }
    })
  }

  async settle(token: string, status: Invitation["status"]): Promise<void> {
    await this.#table.change(token, () => ({ status }))
  }

  /** An invitation goes with whoever sent it. */
  async forget({ email }: User): Promise<void> {
    // Answered invitations stay, whoever sent them.
    for (const { id, status, invitedBy } of this.#table.all())
      if (status === "PENDING" && sameEmail(invitedBy.email, email)) await this.#table.remove(id)
  }

  async removeOld(): Promise<void> {
    // `daysToAnswer` is not passed here: the default span of `isLongAgo` decides when a record
    // goes.
    for (const invitation of this.#table.all())
      if (invitation.status === "PENDING" && isLongAgo(invitation.createdAt))
        await this.#table.remove(invitation.id)
  }

  remove(token: string): Promise<void> {
    return this.#table.remove(token)
  }

  finished(): Promise<void> {
    return this.#table.finished()
  }
}

/** Its link lets nobody in any more. */
function isOver({ status, createdAt }: Invitation): boolean {
  return status === "PENDING" && isLongAgo(createdAt, daysToAnswer)
}
