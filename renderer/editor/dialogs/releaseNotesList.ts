/*
 * Holds the release notes as plain data, one entry for each release and the newest at the top.
 * Order is carried by position alone: nothing here sorts the entries or compares their versions.
 * The web version of the running release is imported, while those of earlier releases are written
 * out. Because everything is readonly, code that wants another order or a selection has to make a
 * copy.
 */
import { webAppVersion } from "../../core/appVersionModule.ts"

/**
 * One release as it is told to users. Only the version, the date and the highlights are sure to be
 * there; whoever shows an entry has to manage without the rest.
 */
export interface ReleaseNoteEntry {
  /** Of the desktop application. */
  readonly version: string
  /**
   * Written without the suffix of the desktop version: 1.2.8 stands beside 1.2.8-beta.1. Entries
   * from 1.1.5-beta.1 downwards have none, so it cannot serve as a key for the whole list;
   * `version` is there in every entry.
   */
  readonly webVersion?: string
  /**
   * Text for display and not a Date. It should not be used for sorting, since all entries share
   * the same value and would tie.
   */
  readonly date: string
  /**
   * Left out where a release is told by its highlights alone, as with 1.2.4-beta.1. A heading
   * therefore needs something else to show, such as the version.
   */
  readonly title?: string
  /**
   * Whole sentences in the order in which they are to be read. Each entry below has at least one,
   * though the type would also accept an empty list.
   */
  readonly highlights: readonly string[]
  /**
   * Optional, so an entry without a video is complete and must not leave an empty player behind.
   */
  readonly videoUrl?: string
  /**
   * Optional on its own: the type allows a video without a poster, and the other way round.
   */
  readonly videoPoster?: string
}

/**
 * Shared by every entry through the shorthand `date`, so changing it here changes the date of all
 * releases at once. To give one release a date of its own, write `date: "..."` in that entry. A
 * new release goes to the top of the list, and the one it replaces then needs its web version
 * written out, because the imported value moves on with the application.
 */
const date = "January 1, 2027"

/** Newest first. The first entry is the running release: its `version` is that of the package. */
export const releaseNotesList: readonly ReleaseNoteEntry[] = [
  {
    version: "1.2.9",
    webVersion: webAppVersion,
    date,
    title: "Working together",
    highlights: [
      "People who work on the same ontology see each other, and each other's edits at once.",
      "Private drafts: work undisturbed, raise a pull request, have it reviewed and publish it.",
      "Undo takes back one change and leaves all others as they are, whoever made them since.",
      "Bring another ontology in: the merge shows where both differ before anything changes.",
      "Ask AI reads your ontology and proposes edits; nothing changes without your yes.",
      "Cite literature from your Zotero library, with DOIs that are checked.",
      "The reasoner shows what follows and explains why.",
      "DL and SPARQL queries have tabs of their own.",
      "A save changes only what you have edited: your file keeps its comments, order and layout.",
      "When git or another program changes your file, the desktop application brings both versions together.",
      "The search finds names in every language and spelling.",
      "Everything can be done on a phone, and by keyboard alone.",
    ],
  },
  {
    version: "1.2.8-beta.1",
    webVersion: "1.2.8",
    date,
    title: "The whole ontology as text",
    highlights: [
      "The Code View shows the ontology in eight formats, with highlighting, folding and search.",
      "Edited text is saved back, and somebody else's edits are never lost.",
    ],
  },
  {
    version: "1.2.7-beta.1",
    webVersion: "1.2.7",
    date,
    title: "Teams work in the browser",
    highlights: [
      "Accounts, workspaces and invitations for a server of your own.",
      "Uploads in pieces, so that large files arrive over slow connections.",
    ],
  },
  {
    version: "1.2.6-beta.1",
    webVersion: "1.2.6",
    date,
    title: "Axioms can be written",
    highlights: [
      "Restrictions are put together from pickers or typed in Manchester syntax, with completion.",
      "Keys, disjoint unions and general class axioms have dialogs of their own.",
    ],
  },
  {
    version: "1.2.5-beta.1",
    webVersion: "1.2.5",
    date,
    title: "Properties, individuals and datatypes",
    highlights: [
      "Each kind of entity has an editor of its own, with everything stated about it and its usages.",
    ],
  },
  {
    version: "1.2.4-beta.1",
    webVersion: "1.2.4",
    date,
    highlights: ["One search finds entities, annotations and axioms: press Ctrl+F."],
  },
  {
    version: "1.2.3-beta.1",
    webVersion: "1.2.3",
    date,
    title: "Files that other programs read",
    highlights: [
      "Exports in every format were compared with other tools and declare all names that they use.",
      "No axiom is lost when a file is opened and saved.",
    ],
  },
  {
    version: "1.2.2-beta.1",
    webVersion: "1.2.2",
    date,
    highlights: ["Folder sync asks for a password and stays quiet until you share a folder."],
  },
  {
    version: "1.2.1-beta.1",
    webVersion: "1.2.1",
    date,
    highlights: ["Local files of more than 100 MB open in a few seconds."],
  },
  {
    version: "1.2.0-beta.1",
    webVersion: "1.2.0",
    date,
    title: "An editor for classes",
    highlights: [
      "Everything that is stated about a class stands beside the tree, inherited conditions included.",
      "Annotations show their language and datatype.",
    ],
  },
  {
    version: "1.1.5-beta.1",
    date,
    highlights: ["Classes can be found, created, renamed and deleted by keyboard alone."],
  },
  {
    version: "1.1.4-beta.1",
    date,
    title: "84,000 classes",
    highlights: ["Large ontologies open in seconds, and their trees load as you expand them."],
  },
  {
    version: "1.1.3-beta.1",
    date,
    highlights: ["Undo and redo reach back through the whole history, also after a restart."],
  },
  {
    version: "1.1.2-beta.1",
    date,
    highlights: ["A file that cannot be read says why, and another try helps."],
  },
  {
    version: "1.1.1-beta.1",
    date,
    highlights: ["Light and dark colours, and colours of your own."],
  },
  {
    version: "1.1.0-beta.1",
    date,
    title: "Projects and their library",
    highlights: ["Ontology files that belong together live in a project."],
  },
  {
    version: "1.0.2-alpha.1",
    date,
    title: "Nothing is lost",
    highlights: ["Every edit is on disk before it is shown as done."],
  },
  {
    version: "1.0.1-alpha.1",
    date,
    highlights: ["The application starts its own backend, watches it and ends it cleanly."],
  },
  {
    version: "1.0.0-alpha.1",
    date,
    title: "The first steps",
    highlights: ["Ontologies in OWL 2 and RDF can be opened and browsed."],
  },
]
