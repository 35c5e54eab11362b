import { randomInt } from "node:crypto"

const letters = "abcdefghijklmnopqrstuvwxyz"
const lettersAndDigits = `${letters}0123456789`

/** Lower-case letters and digits, first a letter: safe in paths, file names and `{projectId}--{fileId}`. */
export function newId(length = 20): string {
  let id = letters.charAt(randomInt(letters.length))
  while (id.length < length) id += lettersAndDigits.charAt(randomInt(lettersAndDigits.length))
  return id
}

/** The id of a project's file as an ontology of its own. */
export function ontologyIdOf(projectId: string, fileId: string): string {
  return `${projectId}--${fileId}`
}
