/*
 * Merges an uploaded ontology file into an ontology of a project, in two requests that each send
 * the file. The first analyzes the conflicts and returns a version of the target; the second
 * merges, and refuses to overwrite what has changed since that version if it is sent along. The
 * result is either committed to the target or its draft, or kept for a day as a text of its own,
 * which leaves the target alone. The merging itself runs in a thread, and the download route
 * serves kept texts as well as ordinary ontologies.
 */
import { largestFile } from "../../protocol/ontologyFiles.ts"
import { isValidLocalName } from "../../protocol/ontologyNames.ts"
import type { ConflictAction, ConflictResolutions, MergeStrategy } from "../../protocol/routes/merging.ts"
import { Fields, speakOfDraft } from "../http/Fields.ts"
import { FilesToFetch } from "../http/FilesToFetch.ts"
import type { Router } from "../http/Router.ts"
import { receiveForm } from "../http/receiveForm.ts"
import { sendText } from "../http/startFile.ts"
import { Analysed } from "../merging/Analysed.ts"
import { analyzeFile } from "../merging/analyzeFile.ts"
import { defaultSuffix, type MergeChoices } from "../merging/mergeChanges.ts"
import type { MergedFile, MergeReport, threadTasks } from "../merging/mergeThread.ts"
import { formats, type OntologyFormat } from "../owl/formats.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { newId } from "../projects/ids.ts"
import { lastSegment } from "../projects/names.ts"
import { fileNamed } from "../projects/ProjectStore.ts"
import { refuseWithoutRoom } from "../projects/storedBytes.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { declareInText } from "../store/declareInText.ts"
import { EditedText } from "../texts/EditedText.ts"
import { findCopy } from "./findCopy.ts"
import { whenOpen } from "./whenOpen.ts"

const inThread = tasksOf<typeof threadTasks>(new URL("../merging/mergeThread.ts", import.meta.url))

const keptFor = 24 * 60 * 60 * 1000
const strategies: readonly MergeStrategy[] = [
  "SIMPLE_UNION",
  "REPLACE_DUPLICATES",
  "KEEP_BOTH",
  "MANUAL_RESOLUTION",
]

/** An ontology from a file is brought into another one, or into a copy of it. */
export function mergeRoutes(router: Router, services: Services): void {
  const { projects, access, desktopMode } = services
  /** Merged ontologies that are to become files of their own. */
  const copies = new FilesToFetch(services, "merged", keptFor)
  // Both routes share this one: what analyzing notes here is what executing compares with.
  const analysed = new Analysed()

  /** The ontology that the request means, as the asker may change it, or only read it. */
  const targetOf = async (id: string, query: Fields, form: Fields, user: User, isEdited: boolean) => {
    const project = access.require(projects.projectOf(id), user, "read")
    const fileName = query.text("targetFileName", "")
    // `targetFileName` picks another file of the same project; without it the id in the path is
    // the target.
    const file = fileName === "" ? undefined : fileNamed(project, fileName)
    if (fileName !== "" && !file)
      throw new Refusal("missing", `There is no file “${fileName}” in this project.`)
    const ontologyId = file ? projects.ontologyId(project, file) : id
    const asked = { ontologyId, isDraft: speakOfDraft(query, form) }
    // Reading is enough for an analysis or a new file; only a merge into the target itself asks
    // for the right to edit.
    const { name } = await findCopy(services, asked, user, isEdited ? "edit" : "read")
    return { ontologyId, isOther: ontologyId !== id, open: await whenOpen(services, name) }
  }

  /** Takes the form's file, which is gone when `use` has ended. */
  const withFile = async <Answer>(
    context: Parameters<typeof receiveForm>[0],
    use: (file: MergedFile, form: Fields) => Promise<Answer>,
  ): Promise<Answer> => {
    const received = await projects.receive()
    try {
      const { fields, fileName } = await receiveForm(context, received.path, largestFile)
      if (fileName === undefined) throw new Refusal("invalid", "This upload contains no file.")
      // The `await` matters: without it `finally` would dismiss the file while `use` is still
      // reading it.
      return await use({ path: received.path, name: lastSegment(fileName) }, fields)
    } finally {
      await projects.dismiss(received)
    }
  }

  router.on(
    "POST /api/projects/{id}/merge/analyze",
    ({ params, query, user, request }) => {
      // Checked before the upload is received, so that nobody without access gets a file stored
      // even for a moment.
      access.require(projects.projectOf(params.id), user, "read")
      return withFile({ request, user }, async (file, form) => {
        const { open } = await targetOf(params.id, query, form, user, false)
        // Noted before the analysis starts, so edits made while it runs count as later changes.
        const targetVersion = analysed.note(open)
        return { ...(await analyzeFile(open, file)), targetVersion }
      })
    },
    { reads: true },
  )

  router.on("POST /api/projects/{id}/merge/execute", ({ params, query, user, request }) => {
    access.require(projects.projectOf(params.id), user, "read")
    return withFile({ request, user }, async (file, form) => {
      const startTime = performance.now()
      const answer = (report: MergeReport, targetProjectId: string) => ({
        ...report,
        durationMs: Math.round(performance.now() - startTime),
        reimportSkipped: false as const,
        targetProjectId,
      })
      const choices = readChoices(form)
      // Without a version this is 0, and the check for later changes is skipped.
      const targetVersion = Number(form.text("targetVersion", "0"))
      const outputFileName = query.text("outputFileName", "").trim()
      if (outputFileName !== "") {
        const fileName = freeName(params.id, outputFileName, user)
        const { open } = await targetOf(params.id, query, form, user, false)
        const format = formatOfNew(outputFileName, open.format)
        // The target's present text goes along only if the new file has the same format; it is a
        // copy, so the open ontology keeps its own.
        const own = format === open.format ? await (await open.text()).text.copy() : undefined
        const ontology = open.ontology.pack(false)
        const { text, report } = await inThread(
          "write",
          ontology,
          format,
          file,
          choices,
          own,
          open.shared.mayLackDeclarations,
        )
        const id = newId()
        // Asked when the text is fetched, not now: whoever has lost access to the project
        // meanwhile can no longer get it.
        const mayRead = () => {
          const project = projects.projectOf(params.id)
          return project !== undefined && access.may(project, user, "read")
        }
        // Has to finish before the answer, because the page uses the id as `targetProjectId` to
        // download the text.
        await copies.keep(id, { userId: user.id, fileName, format, mayRead }, text)
        return answer(report, id)
      }
      const { open, ontologyId, isOther } = await targetOf(params.id, query, form, user, true)
      const project = projects.projectOf(ontologyId)
      if (project) await refuseWithoutRoom(services, services.web?.storageLimit, project.record, file)
      // Must be read before the commit, which may itself leave unsaved edits. It tells below
      // whether saving would also write edits somebody made earlier.
      const hadEdits = open.shared.unsavedCount > 0
      let merged: ReturnType<typeof threadTasks.merge> | undefined
      const made = await open.commitLarge(
        async (packed, format) => {
          // This is the shared text even if the target is a draft, because missing declarations
          // are later written into the shared text.
          const { shared } = open
          const own = shared.mayLackDeclarations
            ? await EditedText.of((await shared.storedText()).text).copy()
            : undefined
          merged = await inThread("merge", packed, format, file, choices, own)
          // Throwing here, before the edit is returned, means that nothing of the merge is
          // committed.
          if (targetVersion) analysed.refuseOverwriting(open, targetVersion, merged.edit.ontology)
          return merged.edit
        },
        { user, label: `Merge ${file.name}`, source: "Merge" },
      )
      // Set by the callback above, which has run by the time `commitLarge` is done.
      const { report, declares } = merged!
      // The text of a draft is made anew each time.
      const change = open.isDraft ? made : await declareInText(open.shared, declares, user, made)
      // Nobody has another file of the desktop open, so nobody would save it.
      if (desktopMode && isOther && !hadEdits) await open.shared.save()
      return { ...answer(report, ontologyId), change }
    })
  })

  router.on("GET /api/ontology/files/{id}/download", async ({ params, query, user, request, response }) => {
    // Kept texts are tried first, as their ids belong to no project. If one was sent, the response
    // is finished.
    if (await copies.send(params.id, user.id, request, response)) return undefined
    // A download has no form, so the query stands in for it when the draft is asked for.
    const { open } = await targetOf(params.id, query, query, user, false)
    const fileName = projects.find(params.id)?.name ?? params.id
    const { text } = await open.text()
    await sendText(request, response, { fileName, mediaType: formats[open.format].mediaType }, text)
    return undefined
  })

  /** The name under which the page stores the new file. */
  const freeName = (id: string, fileName: string, user: User): string => {
    const project = access.require(projects.projectOf(id), user, "read")
    // The check below needs the name as it will be stored: “new.jsonld” becomes “new.jsonld.owl”,
    // while “new.ttl” stays.
    const stored = /\.(owl|rdf|ttl|n3)$/i.test(fileName) ? fileName : `${fileName}.owl`
    if (fileNamed(project, stored))
      throw new Refusal("conflict", `This project has a file “${stored}” already. Choose another name.`)
    return stored
  }
}

/** Files that end with ".owl" are in any of the formats that all programs for OWL read: a new one looks like the target. */
function formatOfNew(fileName: string, target: OntologyFormat): OntologyFormat {
  if (/\.(ttl|n3)$/i.test(fileName)) return "turtle"
  // For a Manchester target “a.owl” stays Manchester, “a.rdf” becomes RDF/XML and “a.ttl” Turtle.
  // For an OBO target “a.owl” becomes RDF/XML.
  const isUsual = ["turtle", "owlxml", "functional", "manchester"].includes(target)
  return isUsual && !/\.rdf$/i.test(fileName) ? target : "rdfxml"
}

function readChoices(form: Fields): MergeChoices {
  const strategy = strategies.find(each => each === form.text("strategy", "SIMPLE_UNION"))
  if (!strategy) throw new Refusal("invalid", "This way to merge is not known.")
  return {
    strategy,
    renameSuffix: suffixIn(form),
    resolutions: readResolutions(form.text("conflictResolutions", "{}")),
  }
}

const actions: readonly ConflictAction[] = ["KEEP_SOURCE", "KEEP_TARGET", "MERGE", "RENAME_SOURCE", "SKIP"]

/**
 * Expects a JSON object with one entry per conflict. Entries with an unknown or missing action are
 * dropped: of {"a": {"action": "MERGE"}, "b": {"action": "x"}} only “a” is left.
 */
function readResolutions(text: string): ConflictResolutions {
  try {
    return Object.fromEntries(
      Object.entries(JSON.parse(text)).flatMap(([key, value]) => {
        const choice = new Fields(value)
        const action = actions.find(each => each === choice.text("action", ""))
        return action ? [[key, { action, renameSuffix: suffixIn(choice) }]] : []
      }),
    )
  } catch (error) {
    // A refused suffix keeps its own message; anything else, such as broken JSON, gets the general
    // one.
    if (error instanceof Refusal) throw error
    throw new Refusal("invalid", "The choices for the conflicts cannot be read.")
  }
}

/** It becomes the end of IRIs. */
function suffixIn(sent: Fields): string {
  // Serves the whole form and each single conflict. A blank suffix gives the default, so a
  // conflict without one does not take over the form's.
  const suffix = sent.text("renameSuffix", defaultSuffix).trim()
  if (suffix !== "" && !isValidLocalName(suffix))
    throw new Refusal("invalid", "The suffix for copies can hold letters, digits, “_”, “-” and “.” only.")
  return suffix || defaultSuffix
}
