import { createHash } from "node:crypto"
import { mkdir, readFile, stat } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { fileURLToPath } from "node:url"
import { sameName } from "../../protocol/ontologyFiles.ts"
import { isMissing } from "../disk/isMissing.ts"
import { replaceFile } from "../disk/replaceFile.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { readOntology } from "../owl/readOntology.ts"
import type { Access } from "../projects/Access.ts"
import { importsIn, lookAgain } from "../projects/filesBeside.ts"
import { lastSegment } from "../projects/names.ts"
import type { Memberships } from "../projects/Project.ts"
import type { ProjectStore } from "../projects/ProjectStore.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import { storeWithinLimit } from "../projects/storedBytes.ts"
import { Refusal } from "../Refusal.ts"
import type { LoadedImport } from "../store/NamedOntology.ts"
import type { OpenOntologies } from "../store/OpenOntologies.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { UnderWay } from "../UnderWay.ts"
import { download } from "./download.ts"
import { figuresOf } from "./figuresOf.ts"
import type { ImportQueue } from "./ImportQueue.ts"
import { ownNames } from "./ownNames.ts"

/** An ontology and what it imports in turn; without `ontology` it is only declared. */
interface ImportNode {
  readonly iri: Iri
  readonly ontology?: Ontology
  readonly reason?: string
  readonly children: readonly ImportNode[]
}

interface ImportOutcome {
  readonly status: "loaded" | "tooLarge" | "declaredOnly" | "failed"
  readonly tripleCount?: number
  readonly reason?: string
}

interface LocalOntology {
  readonly iri: Iri
  readonly content: Buffer
}

interface Resolution {
  readonly nodes: Promise<readonly ImportNode[]>
  /** What there was to find then. */
  readonly state: string
}

interface Surroundings {
  readonly projects: ProjectStore
  readonly access: Access
  readonly imports: ImportQueue
  readonly ontologies: OpenOntologies
  readonly desktopMode: boolean
  readonly underWay: UnderWay
  readonly memberships: Memberships
  readonly storageLimit: number | undefined
}

const sizeLimit = 50 * 1024 * 1024
const timeout = 20_000
/** Milliseconds. The page gives up after 14 s at the earliest. */
const longestWait = 10_000
const accept = "text/turtle, application/rdf+xml, application/owl+xml, application/ld+json;q=0.9, */*;q=0.5"

/**
 * Finds what an ontology imports: an ontology held here, a file of the same project, or a copy that was fetched when
 * the import was declared. Opening an ontology never fetches anything.
 */
export class OntologyImports {
  readonly #surroundings: Surroundings
  readonly #resolved = new WeakMap<OpenOntology, Resolution>()
  /** The ids of ontologies held here that others import. */
  readonly #held = new WeakMap<Ontology, string>()
  /** Why imports could not be fetched since the server's start, by the places of their copies. */
  readonly #failures = new Map<string, string>()
  /** Fetched imports that somebody still has, by the places of their copies. */
  readonly #copies = new Map<string, { readonly writtenAt: number; readonly ontology: WeakRef<Ontology> }>()
  /** Those that need not wait for their imports any more to be shown. */
  readonly #shown = new WeakSet<OpenOntology>()
  /** Those of them that were shown while imports were still being read. */
  readonly #shownEarly = new WeakSet<OpenOntology>()
  readonly #stopped = new AbortController()
  /** What files that nobody has opened yet call themselves, by path. */
  readonly #unread = new Map<string, Promise<ReadonlySet<Iri>>>()

  constructor(surroundings: Surroundings) {
    this.#surroundings = surroundings
  }

  /** Breaks off what is being fetched. */
  stop(): void {
    this.#stopped.abort()
  }

  /** The direct imports with everything below them; an open ontology knows from now on what it imports. */
  of(open: OpenOntology): Promise<readonly ImportNode[]> {
    const known = this.#resolved.get(open)
    if (known?.state === this.#state) return known.nodes
    if (!known)
      open.onChange(({ added, removed }) => {
        const types = new Set([...added, ...removed].map(({ type }) => type))
        if (types.has("Import")) void this.#resolve(open)
        // Others find it by what it says about itself, also while it is not open.
        const isToldOthers = types.has("Import") || types.has("OntologyIri") || types.has("VersionIri")
        if (isToldOthers && !open.isDraft) void this.#surroundings.imports.note(open.file, figuresOf(open))
      })
    return this.#resolve(open)
  }

  /** An ontology that has just been opened is shown with the names that its imports give, unless these take long to read. */
  async whenNamed(open: OpenOntology): Promise<void> {
    if (this.#shown.has(open)) return
    const isNamed = await Promise.race([
      this.of(open).then(() => true),
      wait(longestWait, false, { ref: false }),
    ])
    if (!isNamed) this.#shownEarly.add(open)
    this.#shown.add(open)
  }

  /** Whether a page may have lists of it that lack the names which its imports give. */
  wasShownEarly(open: OpenOntology): boolean {
    return this.#shownEarly.has(open)
  }

  /** Takes back what an ontology has shown of others that not all its readers may see any more. */
  hideClosed(open: OpenOntology): void {
    const { projects, access } = this.#surroundings
    const importing = projects.projectOf(open.id)
    const shown = open.imports.filter(({ ontology }) => {
      const id = this.#held.get(ontology)
      const project = id !== undefined && projects.projectOf(id)
      return !project || !importing || project === importing || access.mayShow(project, importing)
    })
    if (shown.length === open.imports.length) return
    open.imports = shown
    void this.#resolve(open)
  }

  /** Changes when files come and go, and when the IRI of one becomes known. */
  get #state(): string {
    const { projects, imports } = this.#surroundings
    return `${projects.fileChanges} ${imports.notes}`
  }

  #resolve(open: OpenOntology): Promise<readonly ImportNode[]> {
    const resolving = this.#resolveAll(declaredIn(open), open.file, [open.id])
    this.#resolved.set(open, { nodes: resolving, state: this.#state })
    this.#surroundings.underWay.add(resolving)
    resolving.then(
      nodes => {
        // Meanwhile others may have been declared.
        if (this.#resolved.get(open)?.nodes !== resolving) return
        open.imports = loadedIn(nodes, open.shared.ontology)
        open.missingImports = [...new Set(missingIn(nodes))]
      },
      error => console.error("Imports could not be resolved:", error),
    )
    return resolving
  }

  async #resolveAll(iris: readonly Iri[], from: StoredFile, path: readonly string[]): Promise<ImportNode[]> {
    const nodes: ImportNode[] = []
    for (const iri of iris) nodes.push(await this.#resolveOne(iri, from, path))
    return nodes
  }

  async #resolveOne(iri: Iri, from: StoredFile, path: readonly string[]): Promise<ImportNode> {
    try {
      const held = await this.#findHeld(iri, from)
      if (held) {
        const open = await this.#surroundings.ontologies.open(held.ontologyId)
        this.#held.set(open.ontology, held.ontologyId)
        const isCircle = path.includes(held.ontologyId)
        const children = isCircle
          ? []
          : await this.#resolveAll(declaredIn(open), held, [...path, held.ontologyId])
        return { iri, ontology: open.ontology, children }
      }
      const ontology = await this.#readCopy(iri, copyOf(iri, from))
      if (!ontology) {
        const reason = this.#failures.get(copyOf(iri, from))
        return { iri, ...(reason && { reason }), children: [] }
      }
      const declared = [...ontology.axioms("Import")].map(axiom => axiom.iri)
      const children = path.includes(iri) ? [] : await this.#resolveAll(declared, from, [...path, iri])
      return { iri, ontology, children }
    } catch (error) {
      return { iri, reason: reasonOf(error), children: [] }
    }
  }

  /** The same each time until the copy is replaced: what a reasoner has found out is about that one. */
  async #readCopy(iri: Iri, path: string): Promise<Ontology | undefined> {
    const writtenAt = (await stat(path).catch(() => undefined))?.mtimeMs
    if (writtenAt === undefined) return undefined
    const known = this.#copies.get(path)
    const last = known?.writtenAt === writtenAt ? known.ontology.deref() : undefined
    if (last) return last
    const { ontology } = await readOntology(await readFile(path), undefined, iri)
    await OntologyHeader.prepare(ontology)
    this.#copies.set(path, { writtenAt, ontology: new WeakRef(ontology) })
    return ontology
  }

  /** An ontology of this server with the IRI, else a file of the same project with the name. */
  async #findHeld(iri: Iri, from: StoredFile): Promise<StoredFile | undefined> {
    const { projects, access } = this.#surroundings
    const importing = projects.projectOf(from.ontologyId)
    if (!importing) return undefined
    const others = [...projects.files()].filter(file => file.ontologyId !== from.ontologyId)
    const own = others.filter(file => file.projectId === from.projectId)
    const elsewhere = others.filter(
      file => !own.includes(file) && access.mayShow(projects.projectOf(file.ontologyId), importing),
    )
    for (const files of [own, elsewhere])
      for (const file of files) if ((await this.#namesOf(file)).has(iri)) return file
    return own.find(file => sameName(file.name, fileNameIn(iri)))
  }

  /** The IRIs of an ontology and its version. */
  async #namesOf(file: StoredFile): Promise<ReadonlySet<Iri | undefined>> {
    const record = this.#surroundings.imports.get(file.ontologyId)
    if (record?.state === "done") return new Set([record.figures.ontologyIri, record.figures.versionIri])
    const known = this.#unread.get(file.path)
    if (known) return known
    const reading = ownNames(file.path).catch(() => new Set<Iri>())
    this.#unread.set(file.path, reading)
    return reading
  }

  /** A file of this computer by the IRI that it gives itself, which others understand as well; undefined when it has none. */
  async readLocal(reference: Iri): Promise<LocalOntology | undefined> {
    if (!/^file:/i.test(reference)) return undefined
    try {
      const content = await this.#load(reference)
      const { ontology } = await readOntology(Uint8Array.from(content ?? []), undefined, reference)
      const [header] = ontology.axioms("OntologyIri")
      return content && header && { iri: header.iri, content }
    } catch {
      return undefined // Whoever fetches it is told why.
    }
  }

  /** Gets the content of an import that has just been declared; a file name is only looked for in the project. */
  async fetch(
    open: OpenOntology,
    iri: Iri,
    { isFileName, local }: { readonly isFileName: boolean; readonly local?: LocalOntology | undefined },
  ): Promise<ImportOutcome> {
    const { file } = open
    if (!(await this.#findHeld(iri, file))) {
      try {
        const content = local?.content ?? (isFileName ? undefined : await this.#load(iri))
        if (!content)
          return {
            status: "declaredOnly",
            reason: "There is no file with this name in the project. Upload it there to include its content.",
          }
        // Only what can be read is kept.
        await readOntology(Uint8Array.from(content), undefined, iri)
        await this.#keep(content, copyOf(iri, file), file)
      } catch (error) {
        const isTooLarge = error instanceof Refusal && error.kind === "tooLarge"
        const reason = reasonOf(error)
        this.#failures.set(copyOf(iri, file), reason)
        void this.#resolve(open)
        return { status: isTooLarge ? "tooLarge" : "failed", reason }
      }
    }
    const node = (await this.#resolve(open)).find(node => node.iri === iri)
    if (!node?.ontology) return { status: "failed", reason: node?.reason ?? "Its content could not be read." }
    return { status: "loaded", tripleCount: OntologyHeader.of({ ontology: node.ontology }).tripleCount }
  }

  /** Where many people share a disk, only while there is room. */
  async #keep(content: Buffer, path: string, file: StoredFile): Promise<void> {
    const { projects, storageLimit } = this.#surroundings
    const store = async () => {
      await mkdir(importsIn(file.folder), { recursive: true })
      await replaceFile(path, content)
      lookAgain(file.folder)
    }
    const project = projects.projectOf(file.ontologyId)
    if (project)
      await storeWithinLimit(this.#surroundings, storageLimit, project.record, content.length, store)
  }

  async #load(iri: Iri): Promise<Buffer | undefined> {
    const { desktopMode } = this.#surroundings
    if (/^https?:/i.test(iri))
      return download(iri, {
        accept,
        sizeLimit,
        timeout,
        privateAddresses: desktopMode,
        stopped: this.#stopped.signal,
      })
    if (!desktopMode || !/^file:/i.test(iri)) return undefined
    const path = fileURLToPath(iri)
    const { size } = await stat(path)
    if (size > sizeLimit) throw new Refusal("tooLarge", "The file is larger than 50 MB.")
    return readFile(path)
  }
}

function declaredIn(open: OpenOntology): Iri[] {
  return OntologyHeader.of(open)
    .statements("Import")
    .map(({ iri }) => iri)
}

/** Each ontology once, however many ways lead to it. */
function loadedIn(nodes: readonly ImportNode[], importing: Ontology): LoadedImport[] {
  const loaded = new Map<Ontology, Iri>()
  const collect = ({ iri, ontology, children }: ImportNode) => {
    if (ontology && ontology !== importing && !loaded.has(ontology)) loaded.set(ontology, iri)
    children.forEach(collect)
  }
  nodes.forEach(collect)
  return [...loaded].map(([ontology, iri]) => ({ iri, ontology }))
}

function missingIn(nodes: readonly ImportNode[]): Iri[] {
  return nodes.flatMap(({ iri, ontology, children }) => [...(ontology ? [] : [iri]), ...missingIn(children)])
}

function copyOf(iri: Iri, { folder }: StoredFile): string {
  return join(importsIn(folder), createHash("sha256").update(iri).digest("hex").slice(0, 32))
}

function fileNameIn(iri: Iri): string {
  try {
    return decodeURIComponent(lastSegment(iri))
  } catch {
    return lastSegment(iri)
  }
}

function reasonOf(error: unknown): string {
  if (error instanceof Refusal) return error.message
  if (isMissing(error)) return "The file does not exist."
  return "Its content could not be read."
}
