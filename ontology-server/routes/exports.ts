/*
 * Writes an ontology as a file, either straight into the response or as a background job that is
 * fetched later. A job is registered under a random id, waits for room, makes its text through
 * textOf and hands it to FilesToFetch, from which the download route sends it. The jobs map holds
 * just the progress; the written text is kept by FilesToFetch. A further route tells before an
 * export what the chosen format would lose or which property name may cause trouble.
 */
import { randomUUID } from "node:crypto"
import { predicatesIn } from "../changes/refuseUnwritable.ts"
import type { Fields } from "../http/Fields.ts"
import { FilesToFetch } from "../http/FilesToFetch.ts"
import type { Router } from "../http/Router.ts"
import { sendText } from "../http/startFile.ts"
import type { Iri } from "../owl/axioms.ts"
import { formats, isOntologyFormat, type OntologyFormat } from "../owl/formats.ts"
import { lostStatements } from "../owl/lostStatements.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"
import { isHardToRead, writableName } from "../owl/rdf/rdfXmlWords.ts"
import { writeOntology } from "../owl/writeOntology.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { SharedRoom } from "../SharedRoom.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { EditedText } from "../texts/EditedText.ts"
import { whenOpen } from "./whenOpen.ts"

/**
 * The status goes from QUEUED through PROCESSING to COMPLETED. ERROR can follow either of the
 * first two, and an error text is set just in that case.
 */
interface ExportJob {
  readonly userId: string
  /**
   * A function and not a stored answer, so that access withdrawn after the start takes effect at
   * the next question.
   */
  readonly mayRead: () => boolean
  readonly fileName: string
  readonly format: OntologyFormat
  status: "QUEUED" | "PROCESSING" | "COMPLETED" | "ERROR"
  error?: string
}

/** How long a finished export waits for whoever started it. */
const keptFor = 60 * 60 * 1000

/** The ontology as a file in any format, unsaved edits included. */
export function exportRoutes(router: Router, services: Services): void {
  const files = new FilesToFetch(services, "exports", keptFor)
  const jobs = new Map<string, ExportJob>()
  /** Each text takes memory until it is written. */
  const writing = new SharedRoom({ all: { size: 6 }, each: { size: 2 } })

  const fileNameFor = (pid: string, format: OntologyFormat) => {
    const name = services.projects.find(services.drafts.ontologyOf(pid))?.name ?? pid
    // Just the last ending is replaced: “a.b.ofn” becomes “a.b.ttl” for Turtle. A project that is
    // not found lends its id as the name.
    return `${name.replace(/\.[^.]*$/, "")}.${formats[format].extension}`
  }

  router.on(
    "POST /api/ontology/export-async/{pid}",
    async ({ params: { pid }, query, user }) => {
      // An unknown format is refused here, before a job exists, so the caller hears of it at once
      // and not through the status.
      const format = formatIn(query)
      const jobId = randomUUID()
      const ontologyId = services.drafts.ontologyOf(pid)
      const job: ExportJob = {
        userId: user.id,
        mayRead() {
          const project = services.projects.projectOf(ontologyId)
          return project !== undefined && services.access.may(project, user, "read")
        },
        fileName: fileNameFor(pid, format),
        format,
        status: "QUEUED",
      }
      // The job is stored before it runs, so its status can be asked for as soon as the id
      // arrives, even while it waits for room.
      jobs.set(jobId, job)
      // The id is returned without waiting for the export. Its promise goes to underWay, through
      // which a closing server can wait for work it has begun.
      services.underWay.add(writing.within(user.id, 1, () => run(jobId, job, pid)))
      return { jobId }
    },
    { reads: true },
  )

  async function run(jobId: string, job: ExportJob, pid: string): Promise<void> {
    // Opening is inside the try as well, so a file that cannot be read ends as a job with an error
    // and not as a rejected promise.
    try {
      const open = await services.ontologies.open(pid)
      await open.catchUp()
      job.status = "PROCESSING"
      const text = await textOf(open, job.format)
      // The file must be kept before the status changes, because whoever sees COMPLETED may
      // download right away.
      await files.keep(jobId, job, text.blocks())
      job.status = "COMPLETED"
    } catch (error) {
      job.error = reasonOf(error)
      job.status = "ERROR"
    }
    // The hour starts when the job ends, whether it succeeded or failed. Without unref the timer
    // would keep the process alive for that long.
    setTimeout(() => jobs.delete(jobId), keptFor).unref()
  }

  /** Only for whoever started it, and only while they may still read the ontology. */
  const jobOf = (jobId: string, user: User) => {
    // An unknown id, another user's job and withdrawn access all give undefined, so the answer
    // does not reveal which it was.
    const job = jobs.get(jobId)
    return job?.userId === user.id && job.mayRead() ? job : undefined
  }

  router.on("GET /api/ontology/export-async/status/{jobId}", ({ params, user }) => {
    const job = jobOf(params.jobId, user)
    if (!job) return { status: "ERROR", error: "This export is no longer available." }
    return { status: job.status, ...(job.error !== undefined && { error: job.error }) }
  })

  router.on(
    "GET /api/ontology/export-async/download/{jobId}",
    async ({ params, user, response, request }) => {
      // A file that was sent has already filled the response, so undefined is returned. The
      // refusal is for when nothing could be sent.
      if (!(await files.send(params.jobId, user.id, request, response)))
        throw new Refusal("missing", "This export is no longer available.")
      return undefined
    },
  )

  router.on("GET /api/ontology/export/{pid}", async ({ params: { pid }, query, response, request }) => {
    const open = await whenOpen(services, pid)
    // “own” picks the format of the opened file, which formatIn does not know as a name. Without a
    // format, formatIn chooses RDF/XML.
    const format = query.text("format", "") === "own" ? open.format : formatIn(query)
    const text = await textOf(open, format)
    const file = { fileName: fileNameFor(pid, format), mediaType: formats[format].mediaType }
    await sendText(request, response, file, text)
    return undefined
  })

  router.on("GET /api/ontology/{pid}/rules/export-check", async ({ params, query }) => {
    const format = formatIn(query)
    const { ontology, names } = await whenOpen(services, params.pid)
    // Just the first troublesome property is named, and this warning comes before any count of
    // lost statements.
    const [property] = format === "rdfxml" ? hardToRead(ontology) : []
    if (property !== undefined)
      return {
        title: "Not for every program",
        warning: `Some programs cannot read a file with values of the property “${names.label(property)}”. Give it an IRI that ends in a word of Latin letters, such as “${writableName(property)}”, by “Edit IRI and Label”.`,
      }
    // An empty object means that nothing is lost; the page gets no warning field at all.
    const count = await lostStatements(ontology, format)
    if (count === 0) return {}
    // The wording follows the number: one gives “One statement has … find it”, two give “2
    // statements have … find them”.
    const [are, them] = count === 1 ? ["One statement has", "it"] : [`${count} statements have`, "them"]
    return {
      warning: `${are} no place in this format. Programs that read the exported file will not find ${them}.`,
      hasRules: ontology.count("Rule") > 0,
    }
  })
}

/** The properties by which something is said, though not every program can read them in RDF/XML. */
function hardToRead(ontology: Ontology): Iri[] {
  // A hard name matters just where the property itself serves as a predicate. One that is merely
  // declared is left out, as are statements in which it is the subject or object.
  return entityKinds
    .filter(kind => kind.endsWith("Property"))
    .flatMap(kind => [...ontology.entities(kind)])
    .filter(
      property =>
        isHardToRead(property) &&
        [...predicatesIn(ontology.naming(property))].some(used => used === property),
    )
}

/** In the file's own format with the comments, order and layout that were typed. */
async function textOf(open: OpenOntology, format: OntologyFormat): Promise<EditedText> {
  // The opened text already contains the typed layout, so it is used as it is. Another format has
  // none to keep and is written anew from the ontology.
  return format === open.format
    ? (await open.text()).text
    : EditedText.of(await writeOntology(open.ontology, format, () => {}))
}

function formatIn(query: Fields): OntologyFormat {
  const format = query.text("format", "rdfxml")
  if (isOntologyFormat(format)) return format
  // The refusal lists the known formats, taken from the same table that supplies endings and media
  // types.
  const known = Object.keys(formats).join(", ")
  throw new Refusal("invalid", `“${format}” is not a format for exports: ${known}.`)
}

function reasonOf(error: unknown): string {
  // A Refusal carries words meant for the user, such as the line that could not be read. Other
  // errors are logged in full and reported in general terms.
  if (error instanceof Refusal) return error.message
  console.error("An export failed:", error)
  return "The export failed. Please try again."
}
