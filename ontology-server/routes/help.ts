/*
 * Takes problem reports and serves installer downloads, both without a login. A report is gathered
 * in a folder under incoming and moved to reports once it is complete, so a reader of reports does
 * not meet half of one. Downloads get their files from Releases and share one sender, which
 * refuses missing files and answers HEAD without a body. Counting goes to underWay and does not
 * hold up an answer.
 */
import { createReadStream } from "node:fs"
import { mkdir, readdir, rename, rm, stat } from "node:fs/promises"
import type { ServerResponse } from "node:http"
import { join } from "node:path"
import { pipeline } from "node:stream/promises"
import { writeFlushed } from "../disk/replaceFile.ts"
import { clientAddress } from "../http/clientAddress.ts"
import type { Router } from "../http/Router.ts"
import { receiveReport } from "../http/receiveReport.ts"
import { startFile } from "../http/startFile.ts"
import { type ReleasePlatform, Releases, releasePlatforms } from "../plugins/Releases.ts"
import { newId } from "../projects/ids.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"

/** What a server for many people does for the application itself: it takes reports, and hands out the desktop's installers. */
export function helpRoutes(router: Router, { web, dataFolder, underWay }: Services): void {
  // Without web there are no such routes at all, and the code below may rely on web being set.
  if (!web) return
  const releases = new Releases(dataFolder)
  const reports = join(dataFolder, "reports")

  router.on(
    "POST /api/v1/issues/report",
    async ({ request, user }) => {
      // Users who are signed in are told apart by id, others by their address.
      const sender = user.id || clientAddress(request)
      web.brakes.mail(`reports of ${sender}`, sender)
      // Asked before the body is read, so a full server takes in no upload.
      await refuseWhenFull(reports)
      // Colons are not allowed in Windows file names: 03:04:05.678Z becomes 03-04-05.678Z. The id
      // keeps two reports of the same millisecond apart.
      const name = `${new Date().toISOString().replaceAll(":", "-")}-${newId(6)}`
      // Only a whole report is one.
      const incoming = join(dataFolder, "incoming", name)
      await mkdir(incoming, { recursive: true })
      try {
        const { fields, attachments } = await receiveReport(request, incoming)
        // The title is known only after the whole form has been received; throwing here leaves the
        // cleanup to the finally block.
        if (!fields.title?.trim())
          throw new Refusal("invalid", "Please give the report a title.", { success: false })
        // Sent fields come first, so they cannot replace the email of a signed-in user or the list
        // of attachments.
        const record = { ...fields, ...(user.id && { reporter: user.email }), attachments }
        await writeFlushed(join(incoming, "report.json"), `${JSON.stringify(record, undefined, 2)}\n`)
        await mkdir(reports, { recursive: true, mode: 0o700 })
        // Both folders lie in the data folder, so this moves the finished report in one step. It
        // must come after report.json is written.
        await rename(incoming, join(reports, name))
      } finally {
        // After a successful move there is nothing left under this name, which force tolerates;
        // after a failure this removes the partial upload.
        await rm(incoming, { recursive: true, force: true })
      }
    },
    { open: true, anyOrigin: true },
  )

  router.on("GET /api/downloads/info", () => releases.info(), { open: true })

  const send = async (
    file: Awaited<ReturnType<Releases["file"]>>,
    isHead: boolean,
    response: ServerResponse,
  ): Promise<undefined> => {
    if (!file) throw new Refusal("missing", "There is no such download.")
    startFile(response, { fileName: file.name, mediaType: "application/octet-stream" }, file.size)
    // HEAD gets the same headers, size included, but the file is not opened.
    if (isHead) response.end()
    else await pipeline(createReadStream(file.path), response)
    return undefined
  }

  router.on(
    "GET /api/downloads/{platform}",
    async ({ params, request, response }) => {
      // An unknown platform is refused before anything is counted.
      const platform = platformIn(params.platform)
      underWay.add(releases.count(platform, "download"))
      return send(await releases.file(platform), request.method === "HEAD", response)
    },
    { open: true },
  )

  router.on(
    "POST /api/downloads/track",
    ({ query }) => {
      underWay.add(releases.count(platformIn(query.text("platform")), "page_view"))
      return undefined
    },
    { open: true },
  )

  router.on(
    "GET /api/downloads/updates/win/{file}",
    async ({ params, request, response }) =>
      send(await releases.updateFile(params.file), request.method === "HEAD", response),
    { open: true },
  )
}

/** Anybody can send reports, and nobody may fill the disk with them. */
const mostReported = 2 * 1024 ** 3

/**
 * Adds up the files in all report folders, attachments included, and refuses above 2 × 1024³ =
 * 2,147,483,648 bytes; exactly that many still pass. A folder that cannot be read, as before the
 * first report, counts as empty, and a file that vanishes meanwhile as 0 bytes.
 */
async function refuseWhenFull(folder: string): Promise<void> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => [])
  let bytes = 0
  for (const entry of entries)
    if (entry.isFile())
      bytes += (await stat(join(entry.parentPath, entry.name)).catch(() => ({ size: 0 }))).size
  if (bytes > mostReported)
    throw new Refusal("failed", "This server has no room for further reports.", { success: false })
}

/**
 * Looking the text up in the list also gives it the narrower type, without a cast.
 */
function platformIn(sent: string): ReleasePlatform {
  const platform = releasePlatforms.find(each => each === sent)
  if (!platform) throw new Refusal("missing", "There is no such download.")
  return platform
}
