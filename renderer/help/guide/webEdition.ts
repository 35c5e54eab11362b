/*
 * Puts together the guide for the web edition, where people share workspaces: nine sections and
 * three short hints. Six of the sections are written out here, the one on projects with shared
 * items mixed in; the other three come whole from sharedSections.ts, two of them by calls that ask
 * for the web wording. It is all fixed data, built once when the module loads. UserGuideDialog
 * shows it when the desktop flags are not set, and numbers the sections by their place in the
 * list.
 */
import {
  AppWindow,
  Building2,
  FolderPlus,
  History,
  MailOpen,
  Pencil,
  UserPlus,
  Users,
  UsersRound,
  Waypoints,
} from "lucide-react"
import type { GuideEdition, GuideSection } from "./guideContent.ts"
import {
  codeView,
  createFile,
  projectExample,
  projectPitfalls,
  projectPossibilities,
  projectPractice,
  reportIssue,
} from "./sharedSections.ts"

/**
 * First in the list, since projects, files and members belong to a workspace. The test on the
 * dialog expects a fresh guide to open with “1. How to Create a Workspace”, a text made from the
 * place in the list and headerTitle, so moving this section or rewording that title means changing
 * the test as well. Of the names in the box, “Workspace Name” stands without brackets and is
 * compared with the page through the practice item that has it in brackets.
 */
const workspace: GuideSection = {
  key: "workspace",
  anchorId: "section-workspace",
  navigationLabel: "Create a Workspace",
  headerTitle: "How to Create a Workspace",
  icon: Building2,
  content: [
    {
      kind: "practice",
      title: "A place for your team",
      items: [
        ["The first one", "After signing up press [Create Your First Workspace]."],
        ["Further ones", "Press [Switch Workspace] on the start screen, then [Create New Workspace]."],
        ["Name it", "Under [Workspace Name] write the name of your organisation or team."],
        ["Describe it", "A description is optional. It stands on the workspace's card."],
        ["One per team", "Keep what belongs to one organisation or team in one workspace."],
        ["Ownership", "Whoever creates a workspace owns it."],
      ],
      box: {
        kind: "example",
        caption: "Example",
        lines: ["Workspace Name: Hospital terminology", "Description: Terms for wards and laboratories"],
      },
    },
    {
      kind: "pitfalls",
      title: "What goes wrong easily",
      items: [
        ["No name", "❌ A workspace needs one."],
        ["Personal and team work together", "❌ Members of a workspace can be given its projects."],
        ["Two accounts", "❌ An e-mail address has one account, which may be in many workspaces."],
        ["Idle workspaces", "⚠️ Delete those that nobody uses, with the bin on their card."],
      ],
    },
    {
      kind: "possibilities",
      title: "What is possible",
      items: [
        "Change between workspaces with [Switch Workspace].",
        "Each workspace has its own projects, files and members.",
      ],
    },
  ],
}

/**
 * The time limit of an invitation is written out as seven days here and twice more in
 * acceptInvitation, once as seven days and once as a week. These are plain words that take no
 * value from elsewhere, so a new limit means changing three sentences. The names of the roles are
 * in brackets among the practice items and thus compared with the page, but the box on who can
 * invite has none; a change of rights must be carried into it by hand.
 */
const inviteMembers: GuideSection = {
  key: "inviteMembers",
  anchorId: "section-invite",
  navigationLabel: "Invite Members",
  headerTitle: "How to Invite Members & Who Can Invite",
  icon: UserPlus,
  content: [
    {
      kind: "practice",
      title: "From the start screen",
      items: [
        ["Invite", "Press [Invite Member]."],
        ["Whom", "Write the address under [Email Address] and choose a [Workspace role]."],
        ["Begin small", "Start people as [Member]. An [Admin] can invite and remove others."],
        ["Follow up", "The member stands as [Pending] until the invitation is accepted."],
      ],
      box: {
        kind: "information",
        caption: "Who can invite",
        lines: [
          "Owner: yes",
          "Workspace admin: yes, where that is enabled",
          "Member: no",
          "Member of a single project only: no",
        ],
      },
    },
    {
      kind: "pitfalls",
      title: "What goes wrong easily",
      items: [
        ["A mistyped address", "❌ The mail reaches nobody, or somebody else."],
        ["Somebody who is in already", "❌ The invitation is refused."],
        ["No permission", "❌ [Invite Member] is greyed for those who may not invite."],
        [
          "Inviting again and again",
          "⚠️ One invitation is enough. Ask whether the mail is in the spam folder.",
        ],
        ["The wrong workspace", "❌ Others than you meant come in. The name stands at the top."],
        ["Old invitations", "⚠️ Cancel those that nobody will accept."],
      ],
      box: {
        kind: "warning",
        caption: "A member sees no project yet",
        lines: ["Which projects a member can open is decided by the sharing of each project."],
      },
    },
    {
      kind: "possibilities",
      title: "What is possible",
      items: [
        "The invited person gets a mail with a link. A server that sends no mails gives you the link to pass on.",
        "An invitation is pending, accepted or expired. It expires after seven days.",
        "Take a pending one back with [Cancel invitation].",
      ],
    },
  ],
}

/**
 * Told from the side of the invited person, where inviteMembers is told from the side of the one
 * who invites. The practice items follow the way from the mail to the workspace, and the box sums
 * it up in a single string with six numbered stations, so a step added above may need a place
 * there too. [Login & Accept] and [Sign Up & Accept] have a bare ampersand: the test on names
 * looks for that very character in the sources, and an escaped one in the markup would not count.
 */
const acceptInvitation: GuideSection = {
  key: "acceptInvitation",
  anchorId: "section-accept",
  navigationLabel: "Accept Invitation",
  headerTitle: "How to Accept an Invitation",
  icon: MailOpen,
  content: [
    {
      kind: "practice",
      title: "From the mail to the workspace",
      items: [
        ["Find the mail", "It comes from the server that your team uses."],
        ["Check who sent it", "The page behind its link names who invites you."],
        ["Open the link", "In your browser, or in the editor that you work in."],
        [
          "Sign in",
          "Press [Login & Accept], or [Sign Up & Accept] if you have no account: a second mail then confirms your address.",
        ],
        ["Use the invited address", "The invitation holds for that one alone."],
        ["Look through it", "You see the workspace, your role and who invites you."],
        ["Accept", "Press [Accept Invitation]. You arrive in the workspace."],
      ],
      box: {
        kind: "example",
        caption: "The way",
        lines: ["1. Mail → 2. Link → 3. Sign in or up → 4. Look through it → 5. Accept → 6. Workspace"],
      },
    },
    {
      kind: "pitfalls",
      title: "What goes wrong easily",
      items: [
        ["An expired link", "❌ It ends after seven days. Ask for a new one."],
        ["Another account", "❌ The invitation is refused. Sign out, and in with the invited address."],
        ["No mail", "⚠️ Look into the spam folder."],
        ["You are in already", "⚠️ Then simply sign in."],
        ["Waiting too long", "❌ After a week the invitation is gone."],
        ["Pressing again and again", "❌ It does not go any quicker."],
      ],
      box: { kind: "warning", caption: "The link is yours alone", lines: ["Do not pass it on to others."] },
    },
    {
      kind: "possibilities",
      title: "What is possible",
      items: [
        "Be in several workspaces with one account.",
        "Accept or decline later: the invitation also stands on the page [Select a Workspace].",
      ],
    },
  ],
}

/**
 * Takes the place of the project section that the desktop edition writes for itself. Key, anchor
 * and titles are the same, which is no clash, as an edition holds one of the two. The shared items
 * stand in the middle of the practice list: the workspace has to be right before the project is
 * made, and sharing comes after naming, so there are 1 + 3 + 3 = 7 items. The pitfalls and the
 * possibilities put the shared three first and add two, which gives five each. A new item in a
 * shared list appears here without further work.
 */
const project: GuideSection = {
  key: "project",
  anchorId: "section-project",
  navigationLabel: "Create a Project",
  headerTitle: "How to Create a Project",
  icon: FolderPlus,
  content: [
    {
      kind: "practice",
      title: "A good start",
      items: [
        ["The right workspace", "Its name stands at the top. Change it with [Switch Workspace]."],
        ...projectPractice,
        ["Share it", "Under [Share with] choose [Only me], [All Workspace Members] or [Specific Members]."],
        ["Roles", "Each of the chosen members becomes a [Viewer], [Draft Editor] or [Editor]."],
        ["Later", "Members and roles can be changed in [Project Settings]."],
      ],
      box: projectExample,
    },
    {
      kind: "pitfalls",
      title: "What goes wrong easily",
      items: [
        ...projectPitfalls,
        ["The wrong workspace", "❌ Others than you meant can be given the project."],
        ["No right to create", "❌ Those who only view a workspace cannot create projects."],
      ],
      box: {
        kind: "warning",
        caption: "A project stays where it is",
        lines: ["It cannot be moved to another workspace."],
      },
    },
    {
      kind: "possibilities",
      title: "What is possible",
      items: [
        ...projectPossibilities,
        "Only those it is shared with can open a project.",
        "Owners and workspace admins can rename and delete it.",
      ],
    },
  ],
}

/**
 * Comes after the project section, as it begins with the card of an existing project and picks
 * from people who are in the workspace already. The role names stand in that section too, and
 * [Viewer] twice in this one; the test on names collects them in a Set and looks for each once.
 * That shows that the label occurs, not that the rights are described rightly: the box on what
 * each role may do is plain text and has to follow the program by hand.
 */
const assignMembers: GuideSection = {
  key: "assignMembers",
  anchorId: "section-assign",
  navigationLabel: "Assign Project Members",
  headerTitle: "How to Assign Project Members",
  icon: UsersRound,
  content: [
    {
      kind: "practice",
      title: "Who works on what",
      items: [
        ["Open the settings", "Choose [Project Settings] in the menu of the project's card."],
        ["Go to the members", "Press the tab [Members]."],
        ["Choose", "Press [Share with Members], then [Specific Members], and tick people of the workspace."],
        [
          "Give a role",
          "[Viewer], [Editor] or [Draft Editor]. Each member has one. Then press [Share Access].",
        ],
        ["Owner", "Whoever created the project owns it."],
      ],
      box: {
        kind: "information",
        caption: "What each role may do",
        lines: [
          "Owner: everything",
          "Editor: edit the ontology",
          "Draft Editor: edit in a draft; an editor or the owner approves the changes",
          "Viewer: read",
        ],
      },
    },
    {
      kind: "pitfalls",
      title: "What goes wrong easily",
      items: [
        ["People from outside", "❌ They cannot be chosen before they are in the workspace."],
        ["No right to do it", "❌ Only owners and admins can share a project."],
        ["Too much or too little", "⚠️ Whoever only reads needs no more than [Viewer]."],
        ["Too many owners", "❌ An owner can delete the project."],
        ["Those who have left", "⚠️ Take them out again."],
        ["Adding somebody twice", "❌ Whoever is in the list has access already."],
      ],
      box: {
        kind: "warning",
        caption: "Look through the list now and then",
        lines: ["What was right for a month may be wrong for a year."],
      },
    },
    {
      kind: "possibilities",
      title: "What is possible",
      items: [
        "Change a role at any time.",
        "Take somebody out with [Remove member].",
        "See who is at work in the same ontology.",
      ],
    },
  ],
}

/**
 * navigationLabel and headerTitle are the same here, so the test on the dialog has to tell the two
 * buttons “7. Collaboration” apart by where they stand. The number is the section's place in
 * webEdition. Names occur in leads as well as in explanations, as in “Not seeing [Offline]”, and
 * are looked for in both. [Public (Live)] has round brackets, which the test escapes before it
 * builds a pattern from the name. The last group has a single pair and still needs the outer
 * array, as items is a list.
 */
const collaboration: GuideSection = {
  key: "collaboration",
  anchorId: "section-collaboration",
  navigationLabel: "Collaboration",
  headerTitle: "Collaboration",
  icon: Waypoints,
  content: [
    {
      kind: "practice",
      title: "Working on one ontology together",
      groups: [
        {
          icon: Users,
          title: "Who is there",
          items: [
            [
              "The list",
              "[Collaboration] at the top opens a panel. Unfolded it shows who has the ontology open.",
            ],
            ["Pointers", "In a code editor you see the others' pointers move, with their names."],
            ["Connection", "The panel says whether you are connected."],
            ["Where they are", "An eye and a name beside an entity say who is looking at it."],
          ],
        },
        {
          icon: Pencil,
          title: "Editing together",
          items: [
            ["At once", "Whatever anybody changes, in a form or a tree, reaches all others at once."],
            [
              "In a draft",
              "The switch beside [Public (Live)] turns to a copy that only you see. There [PRs] and [Raise Pull Request] hand your changes in for a review.",
            ],
            ["Reviews", "[PRs] also lists what others have handed in."],
          ],
        },
        {
          icon: History,
          title: "What has changed",
          items: [
            ["The feed", "[Activity & Review] lists additions, removals and edits, each in its colour."],
            ["In detail", "Press an entry to see the old and the new value, by whom and when."],
            ["Take it back", "[Rollback] below that takes back this one change."],
            ["Up to date", "The list renews itself. [Refresh] does it at once."],
          ],
        },
        {
          icon: AppWindow,
          title: "The panel itself",
          items: [["Its place", "Drag it where you like. It stays there until you move it again."]],
        },
      ],
    },
    {
      kind: "pitfalls",
      title: "What to avoid",
      items: [
        ["Not looking who is there", "❌ Two people who tidy up the same branch undo each other's work."],
        ["Not seeing [Offline]", "⚠️ While it stands at the top, what others do shows later."],
      ],
    },
    {
      kind: "possibilities",
      title: "What is possible",
      items: [
        "A lost connection comes back by itself.",
        "Many people can work in one ontology.",
        "You see how far the imports of others are.",
        "It does not matter who uses a browser and who a code editor.",
      ],
      box: {
        kind: "recommendation",
        caption: "For larger changes",
        lines: ["Tell the others first, or work in a draft and let them review it."],
      },
    },
  ],
}

/**
 * The order is what numbers the sections, and the test on the dialog leans on it: nine are open
 * after Expand All, with Collaboration as 7 and Code View as 9. A section put in before them moves
 * those numbers, and the test has to follow. createFile gets “web”, the key of its entry in
 * saving; codeView gets the exact phrase that brings the title on Zotero. The hint on good habits
 * differs from the desktop one, which tells the reader to save often, while this one says that
 * edits are saved at once.
 */
export const webEdition: GuideEdition = {
  sections: [
    workspace,
    inviteMembers,
    acceptInvitation,
    project,
    assignMembers,
    createFile("web"),
    collaboration,
    reportIssue,
    codeView("the Zotero library"),
  ],
  quickReference: [
    { caption: "Need help?", text: "Press [Report Issue] on the start screen." },
    {
      caption: "Good habit",
      text: "Give things names that explain themselves. Whatever you edit is saved at once.",
    },
    { caption: "Together", text: "Edits reach everybody at once, and you see who is there." },
  ],
}
