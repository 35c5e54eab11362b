/*
 * Gives out an ontology as text in a chosen format, whole or by lines, and takes text back, either
 * as an edit or as an uploaded file. Both ways of writing end in `change`, which writes the
 * ontology out, checks the new text against that and applies the revision, then drops the kept
 * texts. Only a file for an unreadable ontology goes round it and replaces the stored bytes. Each
 * user can also leave a text or a citation of their own, which the reading routes look up by user
 * id. The last route looks for contradictory classes and remembers its answer by source version.
 */
import { readFile } from "node:fs/promises"
import type { RouteAnswer } from "../../protocol/routes/routes.ts"
import type { UnsatisfiableQuickReply, Unwritable } from "../../protocol/routes/source.ts"
import { readCitation } from "../edits/citing.ts"
import { applySource, checkSource, type EditedSource } from "../edits/editSource.ts"
import type { Fields } from "../http/Fields.ts"
import type { RequestContext, Router } from "../http/Router.ts"
import { receiveFile, takeOntologyFile } from "../http/takeOntologyFile.ts"
import { JsonText } from "../JsonText.ts"
import { inUtf8 } from "../owl/decodeText.ts"
import { isOntologyFormat, type OntologyFormat } from "../owl/formats.ts"
import { formatOf } from "../owl/parseOntology.ts"
import { UnwritableFault } from "../owl/xmlText.ts"
import { refuseWithoutRoom, storeWithinLimit } from "../projects/storedBytes.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import { findClashes } from "../reasoning/findClashes.ts"
import type { Services } from "../Services.ts"
import { damageReasons } from "../store/damage.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { replaceUnread } from "../store/replaceUnread.ts"
import { refuseDamaged } from "./askedByAssistant.ts"
import { done } from "./edits.ts"
import { withImporters } from "./moveImports.ts"
import { whenOpen } from "./whenOpen.ts"

/** Above this many classes the quick look for contradictions would not be quick. */
const mostClasses = 50_000
/** In bytes. Longer texts were brought from elsewhere, as files are. */
const longestTyped = 1024 * 1024

/**
 * Without the unwritable case, because `orUnwritable` adds that one around the callback.
 */
type WholeText = Exclude<RouteAnswer<"GET /api/ontology/{pid}/content">, Unwritable>

/** The ontology as text: to read, to edit, and with what others put into it. */
export function sourceRoutes(router: Router, services: Services): void {
  const { texts, projects, imports, access, drafts } = services
  // The last answer for each open ontology, good only while its version equals `sourceVersion`.
  // The map is weak, so an entry goes with its ontology and needs no clearing.
  const clashes = new WeakMap<
    OpenOntology,
    { readonly version: number; readonly answer: UnsatisfiableQuickReply }
  >()

  router.on("GET /api/ontology/{pid}/content", async ({ params, query, user }) => {
    const open = await whenOpen(services, params.pid)
    return orUnwritable(async () => {
      // “own” means the format the ontology is kept in. Anything else goes through `formatIn`,
      // where a missing format counts as rdfxml.
      const format = query.text("format", "") === "own" ? open.format : formatIn(query)
      // A forced refresh asks without the user id, so a text this user left in the code view plays
      // no part.
      const { bytes, sourceVersion, isReplaced } = query.flag("forceRefresh", false)
        ? await texts.written(open, format)
        : await texts.shown(open, format, user.id)
      return JsonText.withBytes<WholeText>({
        success: true,
        content: bytes,
        format,
        sourceVersion,
        cached: isReplaced,
        ...(format !== open.format && { losesComments: true }),
      })
    })
  })

  router.on("GET /api/ontology/{pid}/content-page", async ({ params, query, user }) => {
    const open = await whenOpen(services, params.pid)
    // Lines count from 0. A start of -3 becomes 0, and 2.7 becomes 2.
    const startLine = Math.max(0, Math.floor(query.number("startLine", 0)))
    const wanted = Math.max(0, Math.floor(query.number("lineCount", 10_000)))
    return orUnwritable(async () => {
      const format = formatIn(query)
      const shown = await texts.shown(open, format, user.id)
      const { text, total } = await shown.lines(startLine, wanted)
      return {
        success: true as const,
        content: text,
        lineCount: Math.max(0, Math.min(wanted, total - startLine)),
        totalLines: total,
        totalBytes: shown.bytes.length,
        sourceVersion: shown.sourceVersion,
        cached: shown.isReplaced,
        ...(format !== open.format && { losesComments: true }),
      }
    })
  })

  router.on("POST /api/ontology/{pid}/code-view-save", context => save(context), { carriesText: true })
  router.on("POST /api/ontology/{pid}/content", context => save(context), { carriesText: true })

  // Reads the body first, so an unknown format is refused before the ontology is opened. A version
  // that was not sent stays undefined and is not mistaken for a number.
  async function save({ params, body, user }: RequestContext<"/{pid}">) {
    const format = formatIn(body)
    const edited = {
      text: body.largeText("content"),
      format,
      version: body.has("expectedSourceVersion") ? body.number("expectedSourceVersion") : undefined,
      mayLoseMuch: body.flag("confirmLargeReduction", false),
    }
    const open = await whenOpen(services, params.pid)
    refuseDamaged(open)
    return change(open, edited, user, "Edit source", "Code View")
  }

  router.on("POST /api/ontology/{pid}/replace", context => {
    const { params, user, inDraft } = context
    return takeOntologyFile(
      projects,
      path => receiveFile(context, path),
      async (received, name) => {
        // It may have taken an hour to come.
        const shared = projects.projectOf(drafts.ontologyOf(params.pid))
        // Asked once the file is here, because the right may have been taken away meanwhile.
        access.require(shared, user, inDraft ? "draft" : "edit")
        const bytes = await readFile(received.path)
        const stored = projects.find(params.pid)
        const project = projects.projectOf(params.pid)
        // The costly test stands last, as it may have to open the ontology.
        if (stored && project && (await isUnreadable(params.pid))) {
          // What cannot be read can neither be compared nor edited.
          await storeWithinLimit(services, services.web?.storageLimit, project.record, received, () =>
            replaceUnread(stored, bytes),
          )
          // Must come before the next opening: a state of "failed" left behind would make
          // `isUnreadable` condemn the new text as well.
          imports.forget(stored.ontologyId)
          await imports.announce(stored)
          return { ...done(undefined), sourceVersion: (await whenOpen(services, params.pid)).sourceVersion }
        }
        const open = await whenOpen(services, params.pid)
        const text = inUtf8(bytes)
        // The content decides the format, not the file's name. N-Triples is also valid Turtle, so
        // a file found to be turtle is still compared as ntriples where the ontology is kept that
        // way.
        const found = formatOf(text)
        // They have one reader.
        const format = found === "turtle" && open.format === "ntriples" ? open.format : found
        // A file stands for the whole ontology, so it may drop much and may contradict, without
        // the confirmation that `save` takes from the body.
        const edited = { text, format, mayLoseMuch: true, mayContradict: true }
        return change(open, edited, user, `Replace with ${name}`, "File")
      },
    )
  })

  // Decides whether a file may overwrite the stored bytes uncompared. The refusal is recognised by
  // its message alone, so `damageReasons.wholeFile` has to arrive here word for word.
  async function isUnreadable(pid: string): Promise<boolean> {
    if (imports.get(pid)?.state === "failed") return true
    try {
      await whenOpen(services, pid)
      return false
    } catch (error) {
      // Whatever else has failed may work again, and then the text is still there.
      if (error instanceof Refusal && error.message === damageReasons.wholeFile) return true
      throw error
    }
  }

  /** Makes the ontology say what a text says, in one step. */
  async function change(open: OpenOntology, edited: EditedSource, user: User, label: string, source: string) {
    const { text, format } = edited
    // Written without a user id, so the new text is compared with the ontology and not with
    // somebody's unsaved text.
    const shown = await texts.written(open, format)
    const project = projects.projectOf(open.id)
    // Negative when the text shrinks, and then no room is asked for. Growing from 3 MiB to 3.5 MiB
    // passes too, while 3 MiB to 5 MiB is checked.
    const growth = text.length - shown.bytes.length
    // Whoever types is not kept from it.
    if (project && growth > longestTyped)
      await refuseWithoutRoom(services, services.web?.storageLimit, project.record, growth)
    // Runs before anything is changed, so a refusal leaves the ontology as it was. The revision
    // belongs to this `shown`, and `applySource` must get the same one.
    const revision = await checkSource(open, shown, edited)
    const { result: applied } = await withImporters(services, open, user, () =>
      applySource(open, revision, shown, {
        user,
        label,
        source,
        operations: [{ operationType: "editSource", operationData: { format } }],
      }),
    )
    // Only after the edit has succeeded. The version is read afterwards too, so the caller gets
    // the one to send with the next save.
    texts.drop(open)
    return { ...done(applied), sourceVersion: open.sourceVersion }
  }

  router.on(
    "POST /api/ontology/{pid}/code-view-cache",
    async ({ params, body, user }) => {
      const open = await whenOpen(services, params.pid)
      const citation = body.text("citation", "")
      const added = citation ? readCitation(citation, "turtle").axioms : []
      // Content replaces the user's text, a citation alone is added to it, and a request with
      // neither forgets it. An empty citation counts as none.
      if (body.has("content")) texts.replace(open, formatIn(body), contentIn(body), user.id, added)
      else if (citation) texts.add(open, user.id, added)
      else texts.forget(open, user.id)
      return undefined
    },
    { carriesText: true },
  )

  router.on("GET /api/ontology/{pid}/unsatisfiable-classes-quick", async ({ params }) => {
    const open = await whenOpen(services, params.pid)
    if (open.entities.entities("Class").length > mostClasses)
      return { unsatisfiableClasses: [], skipped: true }
    // No edit can come between reading the version and storing the answer, because nothing here is
    // awaited.
    const version = open.sourceVersion
    const known = clashes.get(open)
    if (known?.version === version) return known.answer
    const { classes, isIncomplete } = findClashes(open.ontology)
    // An incomplete search names no classes at all; `skipped` tells this apart from having found
    // none. It is remembered as well, so the search is not repeated until the version changes.
    const answer = { unsatisfiableClasses: isIncomplete ? [] : classes, skipped: isIncomplete }
    clashes.set(open, { version, answer })
    return answer
  })
}

/**
 * Gives bytes with plain line feeds: "a\r\nb" becomes "a\nb". Bytes that have no "\r\n" are passed
 * on without being decoded. The search covers the whole buffer behind them, so a match outside the
 * content only costs the slower way.
 */
function contentIn(body: Fields): Uint8Array {
  const content = body.largeText("content")
  const isReady = typeof content !== "string" && !Buffer.from(content.buffer).includes("\r\n")
  return isReady ? content : Buffer.from(body.text("content").replaceAll("\r\n", "\n"))
}

/**
 * Only a missing format falls back to rdfxml; an unknown one is refused.
 */
export function formatIn(fields: Fields): OntologyFormat {
  const format = fields.text("format", "rdfxml")
  if (isOntologyFormat(format)) return format
  throw new Refusal("invalid", `“${format}” is not a format of ontologies.`)
}

/** Some ontologies do not fit into every format: no failure of the request. */
async function orUnwritable<Answer>(answer: () => Promise<Answer>): Promise<Answer | Unwritable> {
  try {
    // The `await` is needed: a promise returned bare would reject outside this `try`.
    return await answer()
  } catch (error) {
    if (error instanceof UnwritableFault) return { success: false, error: error.message }
    throw error
  }
}
