import { onPageEvent } from "../../protocol/pageEvents.ts"
import { noteTyped } from "../ui/unfinishedWork.ts"

/**
 * Notes on axioms that are typed and neither saved nor cancelled. Each is there again when its row is, such as after a look at another
 * tab. Keys begin with the ontology and the entity.
 */
const notes = new Map<string, string>()

/** The parts of a key name an ontology, an entity in it, and an axiom there; fewer stand for all that they have in common. */
type NoteKey = readonly (string | undefined)[]

const keyOf = (parts: NoteKey) => parts.map(part => `${part} `).join("")

export function typedNote(key: NoteKey): string {
  return notes.get(keyOf(key)) ?? ""
}

export function keepNote(key: NoteKey, text: string): void {
  notes.set(keyOf(key), text)
  if (!text.trim()) notes.delete(keyOf(key))
  noteTyped(notes, notes.size > 0)
}

export function hasTypedNotes(key: NoteKey): boolean {
  return [...notes.keys()].some(kept => kept.startsWith(keyOf(key)))
}

export function forgetTypedNotes(key: NoteKey = []): void {
  for (const kept of notes.keys()) if (kept.startsWith(keyOf(key))) notes.delete(kept)
  noteTyped(notes, notes.size > 0)
}

onPageEvent("kelvarin:signed-out", () => forgetTypedNotes())
