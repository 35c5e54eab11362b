import type { WorkspaceRole } from "../../protocol/roles.ts"
import type { MaintenanceSettings } from "../../protocol/routes/administration.ts"
import type { InvitedRole, SentInvitation } from "../../protocol/routes/workspaces.ts"

/** Where accounts and workspaces are kept. They are small and few: all are read at the start. */
export interface AccountStore {
  readAll<Kind extends RecordKind>(kind: Kind): Promise<StoredRecords<Kind>>
  /** The record is safe when this resolves. */
  write<Kind extends RecordKind>(kind: Kind, record: AccountRecords[Kind]): Promise<void>
  remove(kind: RecordKind, id: string): Promise<void>
}

interface StoredRecords<Kind extends RecordKind> {
  readonly records: readonly AccountRecords[Kind][]
  /** The ids of those that are damaged. */
  readonly unreadable: readonly string[]
}

export interface AccountRecords {
  readonly accounts: Account
  /** Whose a name and an address are, for when the account itself cannot be read any more. */
  readonly names: Pick<Account, "id" | "name" | "email">
  readonly workspaces: Workspace
  readonly invitations: Invitation
  readonly settings: MaintenanceSettings & { readonly id: "maintenance" }
}

export type RecordKind = keyof AccountRecords

export interface Account {
  readonly id: string
  readonly name: string
  readonly email: string
  readonly passwordHash: string
  readonly isAdministrator: boolean
  /** Whether a mailed link has shown that the address is the user's own. */
  readonly isConfirmed: boolean
  /** Sessions that began before this time are over; in milliseconds since 1970, like `until` below. */
  readonly sessionsSince: number
  /** Sessions that were signed out of, until their last token has run out. */
  readonly endedSessions?: readonly { readonly id: string; readonly until: number }[]
  readonly links: readonly MailedLink[]
  readonly createdAt: string
}

export type LinkPurpose = "confirmAddress" | "resetPassword"

export interface MailedLink {
  readonly purpose: LinkPurpose
  /** Only whoever has the mail has what this was made from. */
  readonly hash: string
  readonly until: number
  /** Its mail has not gone out yet, and is tried until then. */
  readonly unsentUntil?: number
  /**
   * What was chosen in the sign-up that this link confirms. A stranger who signs up with the same address meanwhile
   * does not get an account that its owner confirms.
   */
  readonly chosen?: Pick<Account, "name" | "passwordHash">
}

export interface Workspace {
  readonly id: string
  readonly name: string
  readonly description: string
  readonly members: readonly {
    readonly userId: string
    readonly role: WorkspaceRole
    readonly joinedAt: string
  }[]
  readonly createdAt: string
}

export interface Invitation {
  /** Cannot be guessed: it is what the invitee's link carries. */
  readonly id: string
  readonly workspaceId: string
  readonly email: string
  readonly role: InvitedRole
  readonly status: SentInvitation["status"]
  readonly invitedBy: { readonly name: string; readonly email: string }
  readonly createdAt: string
}
