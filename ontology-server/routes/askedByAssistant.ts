import { randomUUID } from "node:crypto"
import { stat } from "node:fs/promises"
import type { IncomingMessage } from "node:http"
import { isProposed } from "../assistant/propose.ts"
import type { Question } from "../assistant/Questions.ts"
import type { Context, ProjectFile } from "../assistant/readContext.ts"
import { assistantRefusal, toldByAssistant } from "../assistant/refusals.ts"
import type { User } from "../projects/User.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { patchers } from "../texts/patchers.ts"
import { type CopyAsked, findCopy } from "./findCopy.ts"
import { whenOpen } from "./whenOpen.ts"

/** The copy of an ontology that the asker means, and its name. */
export async function copyOf(
  services: Services,
  subject: CopyAsked,
  user: User,
  purpose: "read" | "propose" | "edit" = "read",
): Promise<{ readonly name: string; readonly open: OpenOntology }> {
  const { name } = await findCopy(services, subject, user, purpose)
  return { name, open: await whenOpen(services, name) }
}

/** All files that one question reads, in bytes: open ontologies take many times their size. */
const mostRead = 100 * 1024 * 1024

/** The other files of the project as the asker sees them. */
export async function otherFilesOf(
  services: Services,
  { ontologyId, isDraft }: CopyAsked,
  user: User,
): Promise<{ readonly otherFiles: readonly ProjectFile[]; readonly unreadFiles: readonly string[] }> {
  const { projects } = services
  const project = projects.projectOf(ontologyId)
  const otherFiles: ProjectFile[] = []
  const unreadFiles: string[] = []
  let left = mostRead
  const openWithin = async (id: string) => {
    const { size } = await stat(projects.find(id)!.path)
    if (size > left) return undefined
    left -= size
    return (await copyOf(services, { ontologyId: id, isDraft }, user)).open
  }
  for (const file of project?.files.values() ?? []) {
    const id = projects.ontologyId(project!, file)
    if (id === ontologyId) continue
    // Whoever opens a damaged one, or one that is still being read, is told why.
    const open = await openWithin(id).catch(() => undefined)
    if (open) otherFiles.push({ name: file.name, open })
    else unreadFiles.push(file.name)
  }
  return { otherFiles, unreadFiles }
}

/** Nobody proposes changes to what is left of a damaged ontology, before somebody has looked at it. */
export function refuseDamaged(open: OpenOntology): void {
  if (open.shared.damage)
    throw assistantRefusal(
      "PROJECT_RECOVERY_LOCKED",
      "A part of this ontology is damaged. Restore or unlock it first.",
    )
}

/** Refusals as the assistant tells them. */
export async function answered<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  try {
    return await work()
  } catch (error) {
    throw toldByAssistant(error)
  }
}

/** What a question reads: its own texts, and everything else as it stands. */
export function contextOf({ questions, texts }: Services, question: Question, open: OpenOntology): Context {
  const wanted = [question.selectedFormat, texts.shownFormat(open)]
  return {
    open,
    textIn: format => questions.text(question, open, texts, format),
    format: wanted.find(format => format && isProposed(format) && patchers[format]) ?? "turtle",
  }
}

/** The same for a request that is sent again, and for no other. */
export function keyOf(user: User, { headers, url }: IncomingMessage): string {
  return [user.id, url, headers["idempotency-key"] ?? randomUUID()].join(" ")
}
