import type { WebServices } from "./accounts/WebServices.ts"
import type { ManagedProvider } from "./assistant/ManagedProvider.ts"
import type { Proposals } from "./assistant/Proposals.ts"
import type { Questions } from "./assistant/Questions.ts"
import type { Drafts } from "./drafts/Drafts.ts"
import type { PullRequests } from "./drafts/PullRequests.ts"
import type { ImportQueue } from "./imports/ImportQueue.ts"
import type { OntologyImports } from "./imports/OntologyImports.ts"
import type { LiveServices } from "./live/openLive.ts"
import type { PluginCatalogue } from "./plugins/PluginCatalogue.ts"
import type { Access } from "./projects/Access.ts"
import type { PersonalNotes } from "./projects/PersonalNotes.ts"
import type { Memberships } from "./projects/Project.ts"
import type { ProjectStore, Release } from "./projects/ProjectStore.ts"
import type { Reasoning } from "./reasoning/Reasoning.ts"
import type { SparqlQueries } from "./sparql/SparqlQueries.ts"
import type { ChangeNotes } from "./store/ChangeNotes.ts"
import type { OpenOntologies } from "./store/OpenOntologies.ts"
import type { SourceTexts } from "./store/SourceTexts.ts"
import type { UnderWay } from "./UnderWay.ts"

/** What the routes work with; made once when the server starts. */
export interface Services {
  readonly desktopMode: boolean
  readonly dataFolder: string
  readonly projects: ProjectStore
  readonly memberships: Memberships
  readonly access: Access
  /** The records of what was asked to be read, and who waits for it. */
  readonly imports: ImportQueue
  readonly ontologies: OpenOntologies
  readonly drafts: Drafts
  readonly changeNotes: ChangeNotes
  readonly pullRequests: PullRequests
  /** What ontologies import from each other and from elsewhere. */
  readonly ontologyImports: OntologyImports
  readonly notes: PersonalNotes
  readonly reasoning: Reasoning
  readonly sparql: SparqlQueries
  readonly texts: SourceTexts
  /** What language models are asked, and what they have proposed. */
  readonly questions: Questions
  readonly proposals: Proposals
  /** The language model that everybody here asks; undefined when people bring keys of their own. */
  readonly managedProvider: ManagedProvider | undefined
  readonly plugins: PluginCatalogue
  readonly underWay: UnderWay
  /** Ends everything that works on an ontology whose file is about to be deleted. */
  readonly release: Release
  /** Accounts and workspaces; undefined in the desktop, which has one person. */
  readonly web: WebServices | undefined
  /** Tells pages what happens. There, too, only the web settings have others to hear of. */
  readonly live: LiveServices | undefined
}
