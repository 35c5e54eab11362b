import { fileNameIn, isOntologyFilePath, listExtensions, nameKey } from "../../protocol/ontologyFiles.ts"
import { Refusal } from "../Refusal.ts"

const longestName = 255
/** As in the dialogs. All of them are in memory. */
const longestDescription = 1_000

/** The name under which an ontology file is stored, or a refusal. */
export function ontologyFileName(sent: string): string {
  const name = lastSegment(sent)
  checkName(name, "file")
  if (isOntologyFilePath(name)) return name
  throw new Refusal(
    "invalid",
    `“${shortened(name)}” is no ontology file. Its name must end in one of ${listExtensions()}.`,
  )
}

export function lastSegment(path: string): string {
  return fileNameIn(path).trim()
}

/** The same for a name that somebody has typed: what looks like a path is not cut to its end. */
export function typedFileName(typed: string): string {
  if (/[/\\]/.test(typed)) throw new Refusal("invalid", "A file's name cannot contain “/” or “\\”.")
  return ontologyFileName(typed)
}

/** The name of a project, a workspace or a user, or a refusal. */
export function usableName(sent: string, thing: "project" | "workspace" | "user"): string {
  const name = sent.trim()
  checkName(name, thing)
  return name
}

/** What somebody says about a project or a workspace, or a refusal. */
export function usableDescription(sent: string): string {
  if (sent.length <= longestDescription) return sent
  throw new Refusal(
    "invalid",
    `A description can have up to ${longestDescription.toLocaleString("en")} letters.`,
  )
}

export function emailAddress(sent: string): string {
  const address = sent.trim()
  if (
    address.length <= longestName &&
    /^[^\s@\p{C}<>()[\]\\,;:"]+@[\p{L}\p{M}\p{N}-]+(?:\.[\p{L}\p{M}\p{N}-]+)*$/u.test(address)
  )
    return address
  throw new Refusal("invalid", "This is no e-mail address.")
}

function checkName(name: string, thing: string): void {
  if (nameKey(name) === "") throw new Refusal("invalid", `Please give the ${thing} a name.`)
  if (name.length > longestName)
    throw new Refusal("invalid", `A ${thing}'s name can have up to ${longestName} letters.`)
  // Signs that turn the direction of what follows make “gpj.exe” of “exe.jpg”.
  if (/[\p{Cc}\u202a-\u202e\u2066-\u2069]/u.test(name))
    throw new Refusal("invalid", `The ${thing}'s name contains characters that cannot be shown.`)
}

export function shortened(name: string): string {
  return name.length > 60 ? `${name.slice(0, 59)}…` : name
}
