/*
 * Lets the user choose with whom to share a project and, for chosen people, in which role. The
 * parent owns the selection; every action here builds a complete new selection and reports it, and
 * the result comes back as a prop. A hook loads the candidates and keeps the search text, and both
 * the radio options and the member list read from that one result. When privileged members are to
 * be included, an effect adds those missing from the selection after the candidates or the choice
 * change.
 */
import { Search, Users } from "lucide-react"
import { type ReactNode, useEffect, useEffectEvent } from "react"
import type { WorkspaceMember } from "../../../protocol/routes/workspaces.ts"
import { countOf } from "../../core/countOf.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { CheckBox } from "../../ui/CheckBox.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import {
  isPrivilegedMember,
  memberSearchThreshold,
  normalizeEmail,
  type ShareSelection,
  searchShareCandidates,
  withPrivilegedMembers,
} from "./projectSharing.ts"
import { ShareMemberRow } from "./ShareMemberRow.tsx"
import { type CurrentUser, useWorkspaceMemberCandidates } from "./useWorkspaceMemberCandidates.ts"

interface ProjectShareSelectorProps {
  readonly workspaceId?: string | undefined
  /**
   * Matters only for who is offered; entries already in the selection are not removed by it.
   */
  readonly excludeEmails?: readonly string[]
  /** The workspace's owner and administrators are always among the chosen, as editors. */
  readonly autoIncludePrivileged?: boolean
  /**
   * Controlled by the parent: unless it stores what onSelectionChange reports, the radios and
   * check boxes do not move.
   */
  readonly selection: ShareSelection
  readonly onSelectionChange: (selection: ShareSelection) => void
  /** Any change loads the members again. */
  readonly refreshKey?: unknown
  /**
   * Shown under "Specific Members" once loading has ended without candidates, which is also when
   * that option is disabled.
   */
  readonly noMembersHint?: string
  readonly noneDescription?: string
  /**
   * Follows the word "Viewer" directly, so a suffix must bring its own leading space or
   * punctuation.
   */
  readonly allDescriptionSuffix?: string
  readonly currentUser?: CurrentUser | null
}

/** With whom a project is shared: nobody, everybody, or chosen people with a role each. */
export function ProjectShareSelector({
  workspaceId,
  excludeEmails = [],
  autoIncludePrivileged = false,
  selection,
  onSelectionChange,
  refreshKey,
  noMembersHint = "Invite another member to the workspace first, or use All Workspace Members.",
  noneDescription = "No one else will be added",
  allDescriptionSuffix = "",
  currentUser = null,
}: ProjectShareSelectorProps) {
  const people = useWorkspaceMemberCandidates(workspaceId, excludeEmails, refreshKey, currentUser)
  const { workspaceMembers: candidates, loadingMembers } = people
  const { shareWith, members } = selection
  // An empty list can also mean that loading is not finished, so the uses below check
  // loadingMembers as well.
  const hasNobody = candidates.length === 0
  // Without autoIncludePrivileged nobody counts as privileged here, and owners and admins can be
  // ticked and unticked like the rest.
  const isPrivileged = (member: WorkspaceMember) => autoIncludePrivileged && isPrivilegedMember(member)

  // An effect event sees the latest members and callback without making them dependencies, so
  // ticking a person does not run the effect again.
  const includePrivileged = useEffectEvent(() => {
    if (!autoIncludePrivileged || shareWith !== "specific") return
    // The same array comes back when nobody is missing, and the identity check then prevents a
    // needless update. With one VIEWER chosen and an ADMIN among the candidates, the result is the
    // ADMIN as EDITOR followed by the VIEWER; on a later run both are present and nothing is
    // reported.
    const complete = withPrivilegedMembers(members, candidates)
    if (complete !== members) onSelectionChange({ shareWith, members: complete })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever may have left somebody out
  useEffect(() => includePrivileged(), [candidates, shareWith, autoIncludePrivileged])

  // The three radios share one name, which makes them a single group. Choosing "none" or "all"
  // empties the members, keeping the rule that only "specific" carries any. Going from "specific"
  // to "all" and back therefore loses the chosen people, and the effect above puts back just the
  // privileged ones.
  const option = (
    choice: ShareSelection["shareWith"],
    label: ReactNode,
    hint: ReactNode,
    disabled = false,
  ) => (
    <CheckBox
      type="radio"
      name="share-with"
      label={label}
      hint={hint}
      disabled={disabled}
      checked={shareWith === choice}
      onChange={() => onSelectionChange({ shareWith: choice, members: choice === "specific" ? members : [] })}
    />
  )

  return (
    <div className="flex flex-col gap-2.5">
      <div role="radiogroup" aria-label="Share with" className="flex flex-col gap-2.5">
        {option("none", "Only me", noneDescription)}
        {option(
          "all",
          <span className="inline-flex items-center gap-1.5">
            <Users size={14} aria-hidden className="text-faint" /> All Workspace Members
          </span>,
          <>
            {loadingMembers ? (
              "Checking active workspace members..."
            ) : hasNobody ? (
              "No other active members to add yet."
            ) : (
              <>
                {countOf(candidates.length, "active workspace member")} will be added as{" "}
                <strong>Viewer</strong>
                {allDescriptionSuffix}
              </>
            )}
            {autoIncludePrivileged && shareWith !== "none" && (
              <span className="block">
                The workspace owner and workspace admins are always given at least <strong>Editor</strong> on
                shared projects. Only the workspace owner can remove them from the project later.
              </span>
            )}
          </>,
        )}
        {option(
          "specific",
          <span className="inline-flex items-center gap-1.5">
            Specific Members
            {shareWith === "specific" && members.length > 0 && (
              <Badge tone="accent">{members.length} selected</Badge>
            )}
          </span>,
          <>
            Choose active workspace members and their project role
            {autoIncludePrivileged && shareWith === "specific" && candidates.some(isPrivilegedMember) && (
              <span className="block">Owner and admins are always included with Editor access.</span>
            )}
            {hasNobody && !loadingMembers && <span className="block">{noMembersHint}</span>}
          </>,
          hasNobody && !loadingMembers,
        )}
      </div>
      {shareWith === "specific" && (
        <MemberChoice
          people={people}
          selection={selection}
          onSelectionChange={onSelectionChange}
          isPrivileged={isPrivileged}
        />
      )}
    </div>
  )
}

/**
 * Shows the candidates with a check box and role each, or in their place a load error or a
 * message.
 */
function MemberChoice({
  people,
  selection: { shareWith, members },
  onSelectionChange,
  isPrivileged,
}: Pick<ProjectShareSelectorProps, "selection" | "onSelectionChange"> & {
  readonly people: ReturnType<typeof useWorkspaceMemberCandidates>
  readonly isPrivileged: (member: WorkspaceMember) => boolean
}) {
  const { workspaceMembers: candidates, loadingMembers, membersLoadError, memberSearch } = people
  // The search narrows only what is displayed. Chosen people who do not match stay in the
  // selection and are still counted in the badge.
  const shown = searchShareCandidates(candidates, memberSearch)
  const change = (next: ShareSelection["members"]) => onSelectionChange({ shareWith, members: next })

  // The order matters: loading comes first, since an empty list means nothing until it ends, and
  // an empty workspace is told apart from a search without matches. With rows to show the value is
  // false, and the list is drawn.
  const message = loadingMembers
    ? "Loading members..."
    : candidates.length === 0
      ? "No other active members are available in this workspace."
      : shown.length === 0 && "No members match your search."

  // The search box depends on the number of all candidates, not of matches. With 6 candidates and
  // 1 match it stays, so the search can be cleared again. An error takes precedence over the
  // message, but during a retry the loading text replaces it.
  return (
    <div className="flex flex-col gap-2 rounded border border-line p-2">
      {candidates.length >= memberSearchThreshold && !loadingMembers && !membersLoadError && (
        <TextInput
          type="search"
          isQuiet
          icon={<Search size={13} />}
          aria-label="Search members"
          placeholder="Search by name or email"
          value={memberSearch}
          onChange={event => people.setMemberSearch(event.target.value)}
        />
      )}
      {membersLoadError && !loadingMembers ? (
        <Notice
          tone="error"
          actions={
            <Button size="small" onClick={() => void people.loadWorkspaceMembers()}>
              Retry
            </Button>
          }
        >
          {membersLoadError}
        </Notice>
      ) : message ? (
        <p className="px-2 py-3 text-center text-muted">{message}</p>
      ) : (
        <ul className="flex max-h-56 flex-col gap-0.5 overflow-y-auto">
          {shown.map(member => {
            const email = normalizeEmail(member.email)
            // Entries and candidates are matched by normalized email, so differences in letter
            // case or surrounding spaces neither hide a choice nor add a person twice.
            const isOwn = (entry: { readonly email: string }) => normalizeEmail(entry.email) === email
            const entry = members.find(isOwn)
            // A privileged member shows as selected even before the effect has added the entry.
            const privileged = isPrivileged(member)
            // Ticking adds the person as VIEWER, and unticking drops the entry together with its
            // role: someone set to EDITOR, unticked and ticked again starts as VIEWER. A role
            // change rewrites the matching entry only and adds none.
            return (
              <ShareMemberRow
                key={email}
                member={member}
                privileged={privileged}
                isSelected={privileged || entry !== undefined}
                role={entry?.role ?? "VIEWER"}
                onToggle={() =>
                  change(
                    entry
                      ? members.filter(other => !isOwn(other))
                      : [...members, { email: member.email.trim(), role: "VIEWER" }],
                  )
                }
                onRoleChange={role =>
                  change(members.map(other => (isOwn(other) ? { ...other, role } : other)))
                }
              />
            )
          })}
        </ul>
      )}
    </div>
  )
}
