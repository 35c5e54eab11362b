/*
 * Runs one server over one data folder. The folder is locked and held before anything in it is
 * read, then the stores are opened and wired into the services that the router and the gate use.
 * Several callbacks name constants declared further down, so none of them may run before the
 * wiring is finished; requests can't, as listening comes last. Work that outlives its request goes
 * into `underWay`, which closing waits for. Closing first stops what starts new work, then lets
 * writes end, and gives the folder free at the very end.
 */
import { readFileSync } from "node:fs"
import { mkdir } from "node:fs/promises"
import { createServer } from "node:http"
import { isOwnAccount } from "../protocol/isOwnAccount.ts"
import { openWebServices, type WebSettings } from "./accounts/WebServices.ts"
import type { ManagedProvider } from "./assistant/ManagedProvider.ts"
import { Proposals } from "./assistant/Proposals.ts"
import { Questions } from "./assistant/Questions.ts"
import { FolderHold, whoHolds } from "./disk/FolderHold.ts"
import { isLockCopied, lockFolder } from "./disk/lockFolder.ts"
import { removeUnfinished } from "./disk/replaceFile.ts"
import { Drafts } from "./drafts/Drafts.ts"
import { PullRequests } from "./drafts/PullRequests.ts"
import { Admission } from "./http/Admission.ts"
import { answer, type Gate } from "./http/answer.ts"
import { liveConnections } from "./http/liveConnections.ts"
import { servePage } from "./http/servePage.ts"
import { figuresOf } from "./imports/figuresOf.ts"
import { ImportQueue } from "./imports/ImportQueue.ts"
import { OntologyImports } from "./imports/OntologyImports.ts"
import { openLive } from "./live/openLive.ts"
import { PluginCatalogue } from "./plugins/PluginCatalogue.ts"
import { Access, desktopMemberships } from "./projects/Access.ts"
import { PersonalNotes } from "./projects/PersonalNotes.ts"
import { ProjectStore } from "./projects/ProjectStore.ts"
import { EngineRoom } from "./reasoning/EngineRoom.ts"
import { Konclude } from "./reasoning/konclude/Konclude.ts"
import { OwnEngine } from "./reasoning/OwnEngine.ts"
import { Reasoning } from "./reasoning/Reasoning.ts"
import { findCopy } from "./routes/findCopy.ts"
import { resumeMoves } from "./routes/moveImports.ts"
import { allRoutes } from "./routes/routes.ts"
import type { Services } from "./Services.ts"
import { SparqlQueries } from "./sparql/SparqlQueries.ts"
import { ChangeNotes } from "./store/ChangeNotes.ts"
import { OpenOntologies } from "./store/OpenOntologies.ts"
import { QuietSaves } from "./store/QuietSaves.ts"
import { SourceTexts } from "./store/SourceTexts.ts"
import { UnderWay } from "./UnderWay.ts"

export interface ServerOptions {
  /** Everything the server keeps lies in here. */
  readonly dataFolder: string
  /** 0 (the default) takes a free one. */
  readonly port?: number
  readonly address?: string
  /** One local user without tokens, or, with these, many people who sign in. */
  readonly web?: WebSettings
  /**
   * Setting it also makes the server drop connections that don't come from its own account.
   */
  readonly launchKey?: string
  readonly allowedOrigins?: readonly string[]
  /** A language model for everybody who signs in. */
  readonly managedProvider?: ManagedProvider
  /** Holds the bundles of the plugins that the editor shows as tabs. */
  readonly pluginFolder?: string
}

interface RunningServer {
  /**
   * The port really bound, which is the one to use when 0 was asked for.
   */
  readonly port: number
  /** Every request that it answers, for checks that must leave none out. */
  readonly requests: readonly string[]
  /** Ends when another server has taken over the data folder: whatever is done from then on is lost. */
  readonly lost: Promise<void>
  /** Finishes what is being written and gives the data folder free. */
  close(): Promise<void>
}

/** Longer than callers reuse a connection, so that none is closed under a request. */
const idleConnection = 65_000
/** How long requests may take to end when the server closes. */
const lastAnswers = 3_000

/**
 * Resolves once the server listens. It rejects when the folder is in use or any step of the start
 * fails, and by then the folder has been given free again.
 */
export async function startServer(options: ServerOptions): Promise<RunningServer> {
  const { dataFolder, port = 0, address = "127.0.0.1" } = options
  const desktopMode = !options.web
  await mkdir(dataFolder, { recursive: true, mode: 0o700 })
  const unlock = await lockFolder(dataFolder)
  // Without a lock there are two cases to tell apart: a copied folder brought the other server's
  // lock file along, while otherwise a server is at work in this very folder.
  if (!unlock && (await isLockCopied(dataFolder)))
    throw new Error(
      `The data folder ${dataFolder} is a copy of one in which another server is at work. Delete the file “lock” in the copy to use both.`,
    )
  if (!unlock) throw new Error(await whoHolds(dataFolder))
  // The `try` below has not begun yet, so a failure here has to undo the lock by itself.
  const hold = await FolderHold.take(dataFolder).catch(async error => {
    await unlock()
    throw error
  })
  // Gives up in the reverse order of taking: the lock goes last, so nobody can lock the folder
  // while the hold is still there.
  const free = async () => {
    await hold.free()
    await unlock()
  }
  try {
    // Must come after locking, or it could remove what another server is just writing.
    await removeUnfinished(dataFolder)
    const underWay = new UnderWay()
    // Without a page folder nothing is taken for the page, and every request goes on to `answer`.
    const page = options.web?.pageFolder ? await servePage(options.web.pageFolder) : () => false
    const server = createServer((request, response) => {
      if (!page(request, response)) underWay.add(answer(router, gate, request, response))
    })
    // Before the server listens its address is null and this gives the port asked for, perhaps 0.
    // Hence web services get a function that asks anew, not a finished URL.
    const boundPort = () => {
      const bound = server.address()
      return typeof bound === "object" && bound ? bound.port : port
    }
    const [projects, web] = await Promise.all([
      ProjectStore.open(dataFolder),
      options.web && openWebServices(dataFolder, () => `http://localhost:${boundPort()}`, options.web),
    ])
    const memberships = web?.workspaces ?? desktopMemberships
    const access = new Access(memberships)
    const imports = new ImportQueue()
    // Imports that a former run left unfinished. They are only opened again once the server
    // listens.
    const interrupted = await imports.restore(projects.files())
    const drafts = new Drafts(id => projects.find(id))
    const ontologies = new OpenOntologies({
      find: id => projects.find(id),
      drafts,
      async whenItsTurn(file, read) {
        // Else it would be noted as a file that cannot be read.
        await hold.check()
        return imports.run(file, read, figuresOf)
      },
      opened(open) {
        underWay.add(ontologyImports.of(open))
        live?.follow(open)
      },
      // With web accounts, a change that leaves something unsaved also has a quiet save expected.
      // An ontology that isn't open counts as having 0 unsaved changes, so none is expected for
      // it.
      touched: id => {
        projects.touch(id)
        if (!desktopMode && (ontologies.get(id)?.shared.unsavedCount ?? 0) > 0) quietSaves.expect(id)
      },
    })
    // Time passes before a quiet save: the folder may have been lost, which the check finds before
    // anything is written, or the project deleted, and then there is nothing to save.
    const quietSaves = new QuietSaves(async id => {
      await hold.check()
      if (projects.find(id)) await (await ontologies.open(id)).shared.save(true)
    })
    const ontologyImports = new OntologyImports({
      projects,
      access,
      imports,
      ontologies,
      desktopMode,
      underWay,
      memberships,
      storageLimit: web?.storageLimit,
    })
    const pullRequests = new PullRequests(id => projects.find(id))
    const notes = new PersonalNotes(dataFolder)
    const reasoning = new Reasoning({
      engines: new EngineRoom(() => new OwnEngine()),
      konclude: Konclude.find(),
    })
    const sparql = new SparqlQueries()
    const plugins = new PluginCatalogue(dataFolder, options.pluginFolder)
    // Stays undefined in desktop mode, hence the `live?.` elsewhere.
    const live = web && openLive({ web, projects, access, drafts, ontologies, imports, reasoning })
    const services: Services = {
      desktopMode,
      dataFolder,
      projects,
      memberships,
      access,
      imports,
      ontologies,
      drafts,
      changeNotes: new ChangeNotes(),
      pullRequests,
      ontologyImports,
      notes,
      reasoning,
      sparql,
      texts: new SourceTexts(),
      questions: new Questions(),
      proposals: new Proposals(id => projects.find(id)),
      managedProvider: options.web && options.managedProvider,
      plugins,
      underWay,
      // Drafts build on the shared ontology, so they are released before it.
      async release(id) {
        reasoning.release(id)
        imports.forget(id)
        for (const draft of drafts.of(id)) await ontologies.release(draft)
        await ontologies.release(id)
      },
      web,
      live,
    }
    const router = allRoutes(services)
    const gate: Gate = {
      admission: new Admission({
        ...options,
        desktopMode,
        userOfToken: token => web?.sessions.userOf(token),
      }),
      // Open routes stay reachable during maintenance. Without web accounts nobody is refused.
      enter(user, isOpenRoute) {
        if (!isOpenRoute) web?.maintenance.refuse(user)
      },
      hasOntology: id => projects.find(id) !== undefined,
      checkOntology: (id, user, right) => void access.require(projects.projectOf(id), user, right),
      isUnreadable: path => projects.isUnreadable(path),
      checkFolder: () => hold.check(),
      findCopy: (asked, user, purpose) => findCopy(services, asked, user, purpose),
    }
    // The desktop application's server takes everybody for its one user; other accounts of this machine are not.
    if (options.launchKey)
      server.on("connection", socket => void (isOwnAccount(socket, readFileSync) || socket.destroy()))
    // Node hands upgrade requests to this event and not to the request handler above, so they need
    // the admission passed along here.
    server.on("upgrade", liveConnections(gate.admission, live))
    server.keepAliveTimeout = idleConnection
    // Uploads may take hours.
    server.requestTimeout = 0
    // A port already in use, for example, ends in `reject`, and the `catch` below then gives the
    // folder free.
    await new Promise<void>((resolve, reject) => {
      server.once("error", reject).listen(port, address, resolve)
    })
    // When one cannot be read, its record says why.
    for (const file of interrupted) underWay.add(ontologies.open(file.ontologyId))
    // Added to `underWay`, so that the start doesn't wait for it but closing does.
    underWay.add(resumeMoves(services))
    return {
      port: boundPort(),
      requests: router.requests,
      lost: hold.lost,
      // The order matters: first whatever could begin new work stops, then requests end, then the
      // stores finish writing. Freeing the folder any earlier would let another server open files
      // that are still being written.
      async close() {
        reasoning.close()
        sparql.close()
        quietSaves.close()
        imports.stop()
        ontologyImports.stop()
        live?.close()
        // `server.close` waits for open connections, and a long upload could hold it up for hours.
        // After 3 seconds those left are cut.
        const cut = setTimeout(() => server.closeAllConnections(), lastAnswers)
        await new Promise(resolve => server.close(resolve))
        clearTimeout(cut)
        // Cutting a connection doesn't end the work behind it, which may still use the stores
        // closed below.
        await underWay.finished()
        await ontologies.close()
        await imports.finished()
        await projects.close()
        await notes.close()
        await plugins.close()
        await web?.close()
        await free()
      },
    }
  } catch (error) {
    // Else a failed start would keep the folder locked against the next attempt.
    await free()
    throw error
  }
}
