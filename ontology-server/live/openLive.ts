import { randomUUID } from "node:crypto"
import type { CommentNews, LiveTopics } from "../../protocol/liveTopics.ts"
import type { PullRequestNews, ShareNotification } from "../../protocol/records.ts"
import type { WebServices } from "../accounts/WebServices.ts"
import type { Drafts } from "../drafts/Drafts.ts"
import type { ImportQueue } from "../imports/ImportQueue.ts"
import { type Access, type Right, sameEmail } from "../projects/Access.ts"
import type { ProjectRecord } from "../projects/Project.ts"
import type { ProjectStore } from "../projects/ProjectStore.ts"
import type { User } from "../projects/User.ts"
import type { Reasoning } from "../reasoning/Reasoning.ts"
import type { OpenOntologies } from "../store/OpenOntologies.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { EditLocks } from "./EditLocks.ts"
import { type EntryRefusal, Live, type LiveSession, type TopicName } from "./Live.ts"
import { OntologyNews } from "./OntologyNews.ts"
import { Presence } from "./Presence.ts"
import { tellImports } from "./tellImports.ts"
import { tellJobs } from "./tellJobs.ts"

/** What pages are told about. */
export interface LiveSources {
  readonly web: WebServices
  readonly projects: ProjectStore
  readonly access: Access
  readonly drafts: Drafts
  readonly ontologies: OpenOntologies
  readonly imports: ImportQueue
  readonly reasoning: Reasoning
}

export interface LiveServices extends Pick<Live, "accept" | "users" | "close"> {
  readonly presence: Presence
  /** Tells of the edits of an ontology or draft that has just come into memory. */
  follow(open: OpenOntology): void
  /** For a page without a live connection: what it would have heard since a version. */
  missedEdits(
    ontologyId: string,
    user: User,
    since: number,
  ): Promise<readonly LiveTopics["/topic/ontology/{pid}"][]>
  /** To whoever made the change that somebody has written about, while they may see it. */
  tellComment(ontologyId: string, authorId: string, comment: CommentNews): void
  tellShare(share: Omit<ShareNotification, "id" | "timestamp">): void
  /** Those of an ontology are not what they were. A decision is told to the author. */
  tellPullRequests(ontologyId: string, decision?: PullRequestNews["decision"], authorId?: string): void
}

/** Tells people what concerns them as it happens. */
export function openLive(sources: LiveSources): LiveServices {
  const { web, projects, access, imports, reasoning } = sources
  const { jobs } = reasoning

  const may = (user: User, right: Right, id: string) => {
    const project = projects.projectOf(id)
    return project !== undefined && access.may(project, user, right)
  }

  /** A page may listen by the name of a project before there is an ontology in it. */
  const isThere = (id: string) => projects.find(id) !== undefined || projects.projectOf(id)?.record.id === id

  function enter(token: string): LiveSession {
    const session = web.sessions.follow(token)
    const now = (): User | EntryRefusal => {
      const user = session?.()
      if (!user) return "AUTH_INVALID"
      return web.maintenance.shutsOut(user) ? "MAINTENANCE" : user
    }
    const user = now()
    if (typeof user === "string" || !session) return now
    if (!web.sessions.userOf(token)) return () => "AUTH_EXPIRED"
    const { workspaceId } = user
    const hasLeft = workspaceId !== undefined && !access.workspaceRole(workspaceId, user)
    return hasLeft ? () => "AUTH_INVALID" : now
  }

  function mayHear(user: User, { name, id }: TopicName): boolean {
    switch (name) {
      // Who has it open hears from the refusal that it was deleted.
      case "/topic/ontology/{pid}":
        return may(user, "read", id) && isThere(id)
      case "/topic/presence/{pid}":
      case "/topic/locks/{pid}":
      case "/topic/import/{pid}":
      case "/topic/queue/{pid}":
      case "/topic/pull-requests/{pid}":
        return may(user, "read", id)
      case "/topic/workspace/{workspaceId}":
        return access.workspaceRole(id, user) !== undefined
      case "/topic/dlquery/{jobId}":
      case "/topic/reasoning/{jobId}": {
        const job = jobs.find(id, user.id)
        return job !== undefined && may(user, "read", job.request.ontologyId)
      }
      // What is sent there is for one user, or for everybody.
      case "/topic/queue/stats":
      case "/user/queue/shares":
      case "/user/queue/comments":
      case "/user/queue/errors":
        return true
    }
  }

  const live = new Live({
    enter,
    mayHear,
    greet({ name, id }, user, headers) {
      if (name === "/topic/ontology/{pid}" && headers.since !== undefined)
        return news.missed(id, user, headers)
      if (name === "/topic/locks/{pid}") return () => locks.inForce(id)
      if (name === "/topic/dlquery/{jobId}" || name === "/topic/reasoning/{jobId}") {
        const job = jobs.find(id, user.id)
        // It may have ended before the page has heard of it.
        if (job) setImmediate(tellJob, job)
      }
      return () => []
    },
    hear(page, user, report) {
      if (report.name === "/app/collab/{pid}/presence") presence.report(page, user, report.id, report.message)
      // Whoever may only read would keep others waiting for nothing.
      else if (may(user, "draft", report.id)) locks.report(page, user, report.id, report.message)
    },
    left(page, topic) {
      if (topic && topic.name !== "/topic/ontology/{pid}") return
      presence.leave(page, topic?.id)
      locks.release(page, topic?.id)
    },
  })
  const presence = new Presence((id, message) => live.tell("/topic/presence/{pid}", id, message))
  const locks = new EditLocks((id, message, isFor) => live.tell("/topic/locks/{pid}", id, message, isFor))
  const news = new OntologyNews(sources, live)
  const tellJob = tellJobs(jobs, live)
  tellImports(imports, projects, live)
  projects.follow((before, after) => tellWorkspace(before, after))

  /** Each person hears of the projects that come into their list or leave it, and of a new role in one. */
  function tellWorkspace(before: ProjectRecord | undefined, after: ProjectRecord | undefined): void {
    const record = after ?? before
    if (!record) return
    /** Undefined for whoever does not see the project. */
    const rights = (user: User, record: ProjectRecord | undefined) => {
      const project = record && { record, files: new Map() }
      if (!project || !(access.may(project, user, "read") || access.isRestricted(project, user)))
        return undefined
      return `${access.roleIn(project, user)} ${record.requiresDrafts === true}`
    }
    const tell = (
      type: LiveTopics["/topic/workspace/{workspaceId}"]["type"],
      isFor: (before: string | undefined, after: string | undefined) => boolean,
    ) =>
      live.tell("/topic/workspace/{workspaceId}", record.workspaceId, { type, projectId: record.id }, user =>
        isFor(rights(user, before), rights(user, after)),
      )
    tell("PROJECT_CREATED", (before, after) => !before && after !== undefined)
    tell("PROJECT_DELETED", (before, after) => before !== undefined && !after)
    tell("PROJECT_RIGHTS_CHANGED", (before, after) => Boolean(before && after) && before !== after)
  }

  return {
    accept: socket => live.accept(socket),
    get users() {
      return live.users
    },
    close: () => live.close(),
    presence,
    follow: open => news.follow(open),
    missedEdits: async (id, user, since) => (await news.missed(id, user, { since: String(since) }))(),
    tellPullRequests(projectId, decision, authorId) {
      const isFor = ({ id }: User) => authorId === undefined || id === authorId
      live.tell("/topic/pull-requests/{pid}", projectId, { projectId, decision }, isFor)
    },
    tellComment(ontologyId, authorId, comment) {
      const isFor = (user: User) => user.id === authorId && may(user, "read", ontologyId)
      live.tell("/user/queue/comments", "", comment, isFor)
    },
    tellShare(share) {
      const isFor = ({ email }: User) => sameEmail(email, share.sharedWithEmail ?? "")
      live.tell("/user/queue/shares", "", { ...share, id: randomUUID(), timestamp: Date.now() }, isFor)
    },
  }
}
