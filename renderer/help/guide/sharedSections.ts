/*
 * Supplies the parts of the guide that the desktop and the web edition have in common. Text that
 * is the same in both stands as constants, which an edition takes whole or spreads among its own
 * items; where the editions differ, createFile and codeView are functions that put the fitting
 * words in. Nothing here keeps state or draws anything: an edition picks the parts, sets their
 * order and hands them on as data. Names in square brackets are compared with the page's sources
 * by guide.test.tsx, so they must be written exactly as they stand there.
 */
import {
  Bookmark,
  Code,
  Copy,
  DoorOpen,
  Eye,
  FilePlus,
  Files,
  Library,
  ListTree,
  MessageSquareWarning,
  Paperclip,
  Pencil,
  PenLine,
  Search,
  Send,
  Sprout,
} from "lucide-react"
import type { GuideSection } from "./guideContent.ts"

/** The sections that both editions have. */

export const projectPractice = [
  ["Where to start", "Press [New Project] on the start screen."],
  ["Name it", "Give it a name under [Project Name] that tells it apart from the others in a year's time."],
  ["Describe it", "A line under [Description] says what it is for. It stands on the project's card."],
] as const

/**
 * Pairs of a lead and its explanation, as GuideItem wants them. The "as const" matters: without it
 * a pair would be typed as a plain string array, which does not fit the tuple. The cross must come
 * first in the text, since a sign is drawn as an icon at the beginning. The web edition spreads
 * this list and adds two pitfalls, which makes five, so what stands here must be true with and
 * without workspaces.
 */
export const projectPitfalls = [
  ["No name", "❌ A project without a name cannot be created."],
  ["The same name twice", "❌ Two projects of one name look alike in every list."],
  ["A name that says nothing", "❌ “Test” or “New” is of no help to whoever comes next."],
] as const

/**
 * Bare strings instead of pairs, which GuideItem allows for an explanation without a lead. The
 * desktop edition shows these three as they are; the web edition adds two about who may open,
 * rename and delete a project. [Project Settings] is named here for the description and again in
 * the web edition for members, so a new label for it has to be carried to both files.
 */
export const projectPossibilities = [
  "Have as many projects as you like, each with its own files.",
  "Change the name later with [Rename] in the menu of its card, and the description in [Project Settings].",
  "Remove a project with [Delete Project]. Its files go with it.",
] as const

/**
 * Needs "as const" too, for kind would otherwise widen to string and no longer fit the kinds of a
 * GuideBox. Both editions put this box beside their practice items. It has no bracketed names, so
 * the test on names takes nothing from it, and it has to be kept in step with the form by hand.
 */
export const projectExample = {
  kind: "example",
  caption: "Example",
  lines: [
    "Name: Food allergens",
    "Description: Ingredients and what they may trigger",
    "Tags, at the end of the description: food, allergy",
  ],
} as const

/** From a new file to something that nobody has said. The README has these lines, too. */
export const firstOntology = [
  ["Say what there is", "Under [Classes] press [Add the first class] and type Borrower."],
  [
    "Say how things relate",
    "Under [Object properties] add borrows, choose it, and under [Domains (Intersection)] add Borrower: whoever borrows something is one.",
  ],
  ["Name single things", "Under [Individuals] add Ann and Emma, her book."],
  [
    "State a fact",
    "Choose Ann, press the plus sign behind [Object property assertions], choose borrows and type Emma.",
  ],
  [
    "See what follows",
    "Press [Inferred] above the individuals: Ann is a Borrower, though nobody has said so.",
  ],
  ["Pass it on", "[File] and there [Export As…] writes a file that every program for ontologies opens."],
] as const

/**
 * The words of createFile that depend on where edits are kept, by edition. The keys are also the
 * values that createFile accepts, through keyof typeof, so a further edition begins with an entry
 * here, and it needs the same three fields. ownFolder is set behind a finished sentence and a
 * space, and must therefore be made of full sentences itself. pitfalls may be empty, as for the
 * web, since it is spread into a longer list.
 */
const saving = {
  desktop: {
    ownFolder:
      "A save offers to update that file, too, and you are asked when another program has changed it.",
    pitfalls: [["Leaving without saving", "❌ An edit reaches the file when you save."]],
    box: {
      kind: "warning",
      caption: "Save your work",
      lines: [
        "Choose [File] and there [Save], or press Ctrl+S, before you close the application. That saves into the project.",
      ],
    },
  },
  web: {
    ownFolder: "Choose [File] and there [Export As…] to write one for other programs.",
    pitfalls: [],
    box: {
      kind: "information",
      caption: "Nothing to save",
      lines: ["Every edit is kept at once. Only what you type in [Code View] waits for its [Save]."],
    },
  },
} as const

/**
 * Builds the section anew at each call. The edition reaches three places, all among the pitfalls:
 * the end of the text on one's own folder, the items spread in before the last one, and the box.
 * With desktop the list has 6 + 1 = 7 pitfalls, with web 6 + 0 = 6. The third group shows
 * firstOntology as it is, and the README must say the same. Mind the signs in names: [Export As…]
 * ends in a single ellipsis character and [Open Local File...] in three dots, and the test on
 * names tells them apart.
 */
export const createFile = (edition: keyof typeof saving): GuideSection => ({
  key: "createFile",
  anchorId: "section-file",
  navigationLabel: "Create a New File",
  headerTitle: "How to Create a New File",
  icon: FilePlus,
  content: [
    {
      kind: "practice",
      title: "Ways to a new file",
      groups: [
        {
          icon: Library,
          title: "From the project library",
          items: [
            [
              "Start afresh",
              "Open the project, press [New File] and give it a name. It opens in the editor.",
            ],
            ["Bring a file along", "Press [Upload File], or drop the file on the page."],
          ],
        },
        {
          icon: Pencil,
          title: "From within the editor",
          items: [
            ["Open a file of this project", "Choose [File] and there [Open]."],
            ["Take one from your computer", "Press [Open Local File...] there."],
            ["Start afresh", "Press [Create New File] there."],
          ],
        },
        { icon: Sprout, title: "Your first ontology", items: firstOntology },
      ],
      box: {
        kind: "tip",
        caption: "Tip",
        lines: ["A new file always goes into the project that is open."],
      },
    },
    {
      kind: "pitfalls",
      title: "What goes wrong easily",
      items: [
        [
          "The wrong project",
          "❌ The file is where nobody looks for it. The project's name stands at the top.",
        ],
        [
          "No extension",
          "❌ Without one, such as .owl or .ttl, other programs do not know what the file is.",
        ],
        ["The same name twice", "⚠️ You are asked whether to replace the file that is there or to keep both."],
        [
          "Looking for the changes in your own folder",
          `⚠️ The project holds a copy, and the file that you brought along stays as it was. ${saving[edition].ownFolder}`,
        ],
        ["Characters for folders", "❌ Slashes, colons and question marks cannot stand in a file's name."],
        ...saving[edition].pitfalls,
        ["A format that holds less", "⚠️ OBO cannot hold everything that OWL can say."],
      ],
      box: saving[edition].box,
    },
    {
      kind: "possibilities",
      title: "What is possible",
      items: [
        "A project holds as many files as you like.",
        "Files may be .owl, .rdf, .ttl, .n3, .nt, .jsonld, .omn, .ofn, .owlxml, .owx, .xml or .obo, or a .zip with one of them.",
        "Files lie side by side: there are no folders, so every name is there once.",
        "Bring another ontology into the open one with [File] and there [Merge Ontologies].",
      ],
      box: {
        kind: "recommendation",
        caption: "Which way when",
        lines: [
          "Use the library for several files at once, and the [File] menu while you are at work in one.",
        ],
      },
    },
  ],
})

/**
 * A constant and not a function, as no word in it depends on the edition; both guides hold the
 * very same object, third in the desktop guide and eighth in the web guide. Its number comes from
 * that place, so none is written in the titles. Practice uses groups, each with an icon, where
 * shorter sections use items. The start screen and the editor word their buttons differently,
 * [Request a Feature] and [Request Feature] for one, and the texts must keep them apart.
 */
export const reportIssue: GuideSection = {
  key: "reportIssue",
  anchorId: "section-report",
  navigationLabel: "Report an Issue",
  headerTitle: "How to Report an Issue",
  icon: MessageSquareWarning,
  content: [
    {
      kind: "practice",
      title: "From the problem to the report",
      groups: [
        {
          icon: DoorOpen,
          title: "Open the form",
          items: [
            ["On the start screen", "Press [Report Issue] or [Request a Feature]."],
            ["In the editor", "Choose [Help] and there [Report Bug] or [Request Feature]."],
          ],
        },
        {
          icon: PenLine,
          title: "Fill it in",
          items: [
            ["Kind", "Choose [Report a Bug] or [Request a Feature] at the top."],
            ["Priority", "Under [Priority] say how much it holds you up. A feature request has none."],
            ["Title", "Say it in one line under [Title]."],
            ["Description", "Under [Description] tell what happened and what you had expected."],
            ["Steps", "Under [Steps to Reproduce] list what to press, from the beginning."],
          ],
        },
        {
          icon: Paperclip,
          title: "Attach files",
          items: [
            ["Add them", "Drop them on [Choose files to upload], or press it."],
            ["What is taken", "Pictures, videos, PDF, Word, texts, logs and ontologies."],
            ["Look again", "Each file shows a look into it. [Remove file] takes it away."],
          ],
        },
        {
          icon: Send,
          title: "Send it",
          items: [
            ["Submit", "Press [Submit Bug Report] or [Submit Feature Request]."],
            [
              "Confirmation",
              "The page says that the report has arrived, and takes you back to where you were.",
            ],
          ],
        },
      ],
    },
    {
      kind: "pitfalls",
      title: "What to avoid",
      items: [
        ["“It does not work”", "❌ Nobody can find a fault without knowing what you did."],
        [
          "Several things in one report",
          "❌ One may be mended and the others forgotten. Send a report for each.",
        ],
        ["Secrets", "❌ Passwords in pictures and logs are seen by whoever reads the report."],
      ],
    },
    {
      kind: "possibilities",
      title: "What is possible",
      items: [
        "Go back at any time with [Back to app]. Your ontology stays as you left it.",
        "Report from within a project: its name goes along with the report.",
      ],
      box: {
        kind: "recommendation",
        caption: "What helps most",
        lines: ["A small file that shows the fault, and the steps to it."],
      },
    },
  ],
}

/** The library of references is called otherwise in the two editions. */
export function codeView(library: string): GuideSection {
  // The library is used twice. It stands inside a sentence, so it must bring its article: “the
  // reference library” gives “lists what is in the reference library. Choose a reference there.”
  // It is also compared with one exact phrase to choose the title of the citing group: “the Zotero
  // library” gives “Cite from Zotero”, and whatever else gives “Cite from your references”. As the
  // parameter is a plain string, the compiler does not notice when the argument in webEdition.ts
  // and the phrase here drift apart; the title would then quietly be the general one.
  return {
    key: "codeView",
    anchorId: "section-codeview",
    navigationLabel: "Code View",
    headerTitle: "Code View",
    icon: Code,
    content: [
      {
        kind: "practice",
        title: "Working with the source text",
        groups: [
          {
            icon: Files,
            title: "Open it and choose a format",
            items: [
              ["Open", "Press the tab [Code View] in the editor."],
              [
                "Formats",
                "[Turtle], [RDF/XML], [N-Triples], [OWL/XML], [Manchester], [Functional] and [JSON-LD] show the same ontology, [OBO] as much of it as that can hold.",
              ],
            ],
          },
          {
            icon: Eye,
            title: "Read or edit",
            items: [
              ["Edit", "Press [Edit] to type, and [View] to read again."],
              [
                "Save",
                "Press [Save]. Text with a fault in it is not taken over, and the fault's line is shown.",
              ],
            ],
          },
          {
            icon: Search,
            title: "Find your way",
            items: [
              [
                "Search",
                "Type into [Search in code]; [Next match] and [Previous match] go from one to the next.",
              ],
              ["Capitals", "[Case sensitive] tells “Pizza” from “pizza”."],
              ["All at once", "The list of matches takes you to each line."],
              ["Line", "Type a number after [Go to:] and press [Go]."],
            ],
          },
          {
            icon: ListTree,
            title: "Fold",
            items: [
              [
                "Fold",
                "Where brackets or a tag reach over several lines, the arrow beside the first one hides the others, and shows them again.",
              ],
            ],
          },
          {
            icon: Bookmark,
            title: library === "the Zotero library" ? "Cite from Zotero" : "Cite from your references",
            items: [
              [
                "From the library",
                `[Citation (Tessaly)] lists what is in ${library}. Choose a reference there.`,
              ],
              ["By hand", "[Manual Citation] takes title, authors, year and DOI."],
              ["Insert", "Press the line after which it should stand, then [Save]."],
              ["Remove", "Press [Remove Citation], then one of the marked lines. That is saved at once."],
              ["Open the work", "A DOI in the text is a link."],
            ],
          },
          {
            icon: Copy,
            title: "Take it along",
            items: [
              ["Copy", "[Copy All] puts the whole text on the clipboard."],
              ["Download", "[Download] gives it as a file in the format that is shown."],
              ["Long lines", "[Toggle Word Wrap] breaks them at the window's edge."],
            ],
          },
        ],
      },
      {
        kind: "pitfalls",
        title: "What to avoid",
        items: [
          [
            "Two places at once",
            "⚠️ When the ontology has changed since you began to type, the text is not saved. [Compare] brings both together.",
          ],
          [
            "Half a statement",
            "❌ A text that cannot be read is not saved; what you typed stays where it is.",
          ],
          ["Comments in another format", "⚠️ Only the file's own format keeps them."],
        ],
      },
      {
        kind: "possibilities",
        title: "What is possible",
        items: [
          "Read files of any size: a very large text is shown in pages.",
          "Compare formats: press another one to see how it says the same.",
          "See at a glance which lines are references: they are marked.",
          "Ask a language model about the ontology with [Ask AI]. It can propose edits, and you decide.",
        ],
        box: {
          kind: "recommendation",
          caption: "When to use it",
          lines: [
            "For many edits of one kind, and to see what a form has written. For one class its form is quicker.",
          ],
        },
      },
    ],
  }
}
