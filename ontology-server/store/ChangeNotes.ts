/*
 * Keeps comments and reviews on change sets, per ontology folder, in memory and in a log file. The
 * first call for a folder replays its log into memory, and later calls share that result. New
 * notes go to the log first and then through the same step as replayed ones.
 */
import { join } from "node:path"
import type { ReviewStatus } from "../../protocol/routes/collaboration.ts"
import type { ChangeSet } from "../changes/ChangeSet.ts"
import { AppendLog } from "../disk/AppendLog.ts"
import type { StoredFile } from "../projects/StoredFile.ts"

interface Note {
  /** Of the change set that it is about. */
  readonly id: string
  readonly user: ChangeSet["user"]
  readonly time: string
}

interface Comment extends Note {
  readonly type: "comment"
  readonly text: string
}

interface Review extends Note {
  readonly type: "review"
  readonly status: Exclude<ReviewStatus, "PENDING">
}

interface OntologyNotes {
  readonly log: AppendLog<Comment | Review, never>
  readonly comments: Comment[]
  /** The latest of each change set. */
  readonly reviews: Map<string, Review>
}

/** What people say about the changes of an ontology, in a log of its own beside that of the changes. */
export class ChangeNotes {
  /** By folder. */
  readonly #notes = new Map<string, Promise<OntologyNotes>>()

  /** About one change, or all of them. */
  async comments(file: StoredFile, changeSetId?: string): Promise<readonly Comment[]> {
    const { comments } = await this.#of(file)
    // Without an id this is the live array, which later additions extend; with one it is a new
    // array.
    return changeSetId === undefined ? comments : comments.filter(({ id }) => id === changeSetId)
  }

  async reviews(file: StoredFile): Promise<ReadonlyMap<string, Review>> {
    return (await this.#of(file)).reviews
  }

  async add(file: StoredFile, note: Omit<Comment, "time"> | Omit<Review, "time">): Promise<void> {
    const notes = await this.#of(file)
    // Copies only id and name, so other fields on the user object stay out of the log.
    const said = { ...note, user: { id: note.user.id, name: note.user.name }, time: new Date().toISOString() }
    // If this rejects, memory stays unchanged and shows no note that the log lacks.
    await notes.log.append(said, undefined, () => {})
    keep(notes, said)
  }

  #of({ folder }: StoredFile): Promise<OntologyNotes> {
    const known = this.#notes.get(folder) ?? read(join(folder, "notes.log"))
    // Stores the promise before it settles, so simultaneous first calls open the log once.
    this.#notes.set(folder, known)
    // After a failed read the next call tries again; callers still get the rejection.
    known.catch(() => this.#notes.delete(folder))
    return known
  }
}

async function read(path: string): Promise<OntologyNotes> {
  const { log, entries } = await AppendLog.open<Comment | Review, never>(path)
  const notes: OntologyNotes = { log, comments: [], reviews: new Map() }
  for (const { head } of entries) keep(notes, head)
  return notes
}

function keep({ comments, reviews }: OntologyNotes, note: Comment | Review): void {
  // Comments accumulate in log order, while a second review with the same id replaces the first.
  if (note.type === "comment") comments.push(note)
  else reviews.set(note.id, note)
}
